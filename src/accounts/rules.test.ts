/*
 * Checks the text rules of the accounts code row by row: an input and the answer it must give. No
 * platform is set up, as the functions under test get plain values.
 */
import { expect, it } from 'vitest'
import { classifyAuthNetworkError } from '@/accounts/accountError'
import { emailActionOf } from '@/accounts/emailActionLink'
import { validateEmail, validatePassword } from '@/accounts/emailRules'
import { sentenceCase } from '@/accounts/sentenceCase'
import { type ErrorCode, PlatformError } from '@/platform/errors'

// A null from validateEmail means no complaint, and the empty text gets null too, so a caller has
// to check for emptiness itself. A space after the address passes, one before it does not.
it.each([
  ['', true],
  ['a@b.c', true],
  ['ana.lopez+app@mail.example.com', true],
  ['ana@my-mail.de', true],
  ['ana@example.com ', true],
  [' ana@example.com', false],
  ['ana@example', false],
  ['ana.example.com', false],
])('takes "%s" as an address: %s', (address, isGood) => expect(validateEmail(address) === null).toBe(isGood))

// Seven letters are too short both ways. With eight, 'Abcdefg1' does for a sign-in but is too weak
// to be chosen, while 'Abcdefg!' passes both without a digit.
it.each([
  ['', null, null],
  ['abcdefg', 'A password needs at least 8 characters', 'A password needs at least 8 characters'],
  ['abcdefgh', null, 'The password is too weak: See the rules below'],
  ['Abcdefg1', null, 'The password is too weak: See the rules below'],
  ['Abcdefg!', null, null],
  ['Abcdefg\\', null, null],
  ['Abcd fg+', null, 'The password is too weak: See the rules below'],
])('judges the password "%s" at a sign-in and when it is chosen', (text, atSignIn, whenChosen) => {
  expect(validatePassword(text, { requireCharacterClasses: false })).toBe(atSignIn)
  expect(validatePassword(text)).toBe(whenChosen)
})

/**
 * Encoding keeps the inner link's & from ending the link parameter; otherwise oobCode would belong
 * to the outer address.
 */
const wrapped = (inner: string) => `https://app.test/__/auth/links?link=${encodeURIComponent(inner)}`
it.each([
  ['https://app.test/?mode=signIn&oobCode=7', { action: 'signIn', code: '7' }],
  [wrapped('https://app.test/?mode=resetPassword&oobCode='), { action: 'resetPassword', code: '' }],
  [
    'https://app.test/links/auth/__/?link=https%3A%2F%2Fa.b%2F%3Fmode%3DverifyEmail%26oobCode%3D7',
    { action: 'verifyEmail', code: '7' },
  ],
  [wrapped('no link'), null],
  ['https://app.test/?mode=signIn', null],
  ['https://app.test/?mode=other&oobCode=7', null],
  // Only the wrapper's own page hands a link on.
  ['https://app.test/?link=https%3A%2F%2Fa.b%2F%3Fmode%3DsignIn%26oobCode%3D7', null],
])('reads the action of %s', (link, action) => expect(emailActionOf(new URL(link))).toEqual(action))

// The split keeps the marks at odd positions: 'one thing', '. ', 'another one', '? ', 'yes'.
it.each([
  ['', ''],
  ['e', 'E'],
  ['one thing. another one? yes', 'One thing. Another one? Yes'],
])('writes "%s" as sentences', (text, sentences) => expect(sentenceCase(text)).toBe(sentences))

// The last row shows that the word 'network' in a message does not make an 'internal' error a
// fault of the connection.
it.each<[ErrorCode, string, string | null]>([
  ['network-request-failed', '', 'socket'],
  ['unknown', 'SSL handshake aborted', 'tls'],
  ['unknown', 'Unable to resolve host', 'socket'],
  ['unknown', 'JSON conversion failed', 'parse'],
  ['unknown', 'whatever', null],
  ['internal', 'network gone', null],
])('counts %s "%s" as a fault of the connection: %s', (code, message, kind) =>
  expect(classifyAuthNetworkError(new PlatformError(code, message))).toBe(kind),
)
