/*
 * Drives the account pages in a real browser against a fake platform, with keyboard and clicks,
 * and checks the outcome through the DOM, the names of the open routes and the session. Before
 * each test a new environment is set, the routes are reset to a plain home page and somebody is
 * signed in as a guest, so the tests share nothing but the helpers. Pages are pushed onto the
 * navigator and drawn by one NavigatorView, with pages further down staying in the DOM. That is
 * why several lookups are tied to a route or take the last match. Pushes and gates are mostly not
 * awaited; polling waits for the visible effect instead.
 */
import { beforeEach, expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { authService } from '@/accounts/authService'
import { LoginPage } from '@/accounts/pages/LoginPage'
import { openAuthPage } from '@/accounts/pages/openAuthPage'
import { RegisterPage } from '@/accounts/pages/RegisterPage'
import { upsertUserProfile } from '@/accounts/profile/documents'
import { ProfilePage } from '@/accounts/profile/ProfilePage'
import { runSignInGate, runSignUpRewardedGate } from '@/accounts/sheet/accountGate'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { Deferred } from '@/app/logging/runner'
import { navigator } from '@/app/routing/navigator'
import { pageRegistry } from '@/app/routing/pages'
import { registeredUser } from '@/app/session'
import type { Engine } from '@/engine/engine'
import { NavigatorView } from '@/gui_widgets/NavigatorView'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const password = 'Sunny-day!1'
const names = () => navigator().routes.value.map((route) => route.name)
/**
 * Finds the first input of that name in the whole document. With the login and the register page
 * both open, "email" and "password" exist twice, and this answers the one that comes first.
 */
const field = (name: string) => document.querySelector<HTMLInputElement>(`[name="${name}"]`)!
/**
 * Follows aria-describedby from the input to its note, so a test that reads a message here also
 * proves that the message is tied to its field for screen readers.
 */
const noteOf = (name: string) =>
  document.getElementById(field(name).getAttribute('aria-describedby') ?? '')?.textContent

beforeEach(async () => {
  // The order counts: the environment has to hold the new platform before the services are used,
  // and the guest is there before anything is drawn.
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  navigator().replaceAll({ name: 'home', kind: 'page', content: <p>home</p> })
  await authService().ensureSignedIn()
  await render(<NavigatorView />)
})

async function openLogin() {
  // The push is not awaited. The poll below ends once the email input is in the DOM, which is what
  // the tests need before they focus or fill it.
  void navigator().push({ name: '/page_login', kind: 'page', content: <LoginPage /> })
  await expect.poll(() => field('email')).toBeTruthy()
}

it('signs in by the keyboard alone, and says beside the field what was wrong', async () => {
  // Prepares a confirmed account: the link is taken from the newest mail on the fake server.
  // Signing out and in again as a guest then makes the login start from the state of somebody not
  // registered.
  await platform.cloud.auth.createAccount('ana@example.com', password)
  await authService().sendVerificationEmail()
  await authService().applyVerificationLink(new URL(platform.cloud.server.auth.mails.at(-1)!.link))
  await authService().signOut()
  await authService().ensureSignedIn()
  await openLogin()
  expect([field('email').autocomplete, field('password').autocomplete]).toEqual(['username', 'current-password'])

  field('email').focus()
  // This address has a double n and belongs to nobody. Enter in the first field moves on to the
  // password; Enter in the password submits.
  await userEvent.keyboard('anna@example.com{Enter}')
  expect(document.activeElement).toBe(field('password'))
  await userEvent.keyboard(`${password}{Enter}`)
  await expect.poll(() => noteOf('email')).toContain('No account found')
  expect(document.activeElement).toBe(field('email'))
  await userEvent.clear(field('email'))
  await userEvent.keyboard('ana@example.com{Tab}')
  await userEvent.clear(field('password'))
  // The address is right now and the password is not, so the note has to move to the password
  // field.
  await userEvent.keyboard('Rainy-day!1{Enter}')
  await expect.poll(() => noteOf('password')).toContain('Incorrect password')
  await userEvent.clear(field('password'))
  await userEvent.keyboard(`${password}{Enter}`)
  // A successful login takes its own page off the routes, leaving home.
  await expect.poll(names).toEqual(['home'])
  expect(registeredUser()?.email).toBe('ana@example.com')
})

it('takes what a password manager has filled in without a word', async () => {
  await platform.cloud.auth.createAccount('ana@example.com', password)
  await authService().signOut()
  await openLogin()
  // Writes through the native setter of the prototype and fires no input event, so React's change
  // handlers never hear of the values. The form can pass only if it reads the inputs themselves
  // when it is submitted.
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!
  setValue.call(field('email'), 'ana@example.com')
  setValue.call(field('password'), password)
  field('email').form!.requestSubmit()
  // The address of this account was never confirmed here, so the sign that the submit got through
  // with the filled values is a mail on the fake server, not a closed page.
  await expect.poll(() => platform.cloud.server.auth.mails.length).toBe(1)
})

it('makes an account only when every field is good, and asks to confirm the address', async () => {
  void navigator().push({ name: '/auth_register', kind: 'page', content: <RegisterPage /> })
  await expect.poll(() => field('name')).toBeTruthy()
  field('name').focus()
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => noteOf('name')).toBe('Name must be at least 3 characters')
  // Focus is still in the name after the failed submit. Each value breaks one rule: "Al" has two
  // characters where three are needed, "ana@example" has no ending, and "sunnyday" is lower-case
  // letters alone.
  await userEvent.keyboard('Al{Tab}ana@example{Tab}sunnyday')
  expect(['name', 'email', 'password'].map(noteOf)).toEqual([
    'Name must be at least 3 characters',
    'Invalid email',
    'The password is too weak: See the rules below',
  ])
  await userEvent.keyboard('{Enter}')
  // With three bad fields the focus goes to the first of them, and no account has been made:
  // registeredUser() is null for a guest.
  expect([document.activeElement, registeredUser()]).toEqual([field('name'), null])
  // Tab selects what stands in a field.
  await userEvent.fill(field('name'), 'Alba')
  await userEvent.keyboard(`{Tab}ana@example.com{Tab}${password}{Enter}`)
  // The dialog that asks to confirm the address lies over the register page. The account exists by
  // then, before the dialog is answered.
  await expect.poll(names).toEqual(['home', '/auth_register', 'dialog'])
  expect(registeredUser()).toMatchObject({ email: 'ana@example.com', displayName: 'Alba' })
  // Answers the dialog by keyboard; the register page goes with it.
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.poll(names).toEqual(['home'])
})

it('leads somebody who has an account already to it, with the address that they typed', async () => {
  await platform.cloud.auth.createAccount('ana@example.com', password)
  await authService().signOut()
  await authService().ensureSignedIn()
  await openLogin()
  await page.getByRole('button', { name: 'Create Account' }).click()
  // Looks inside the register route, because the login page below it has inputs of its own. The
  // order is name, email, password, which the loop relies on when it fills them by position.
  const fields = () => [...document.querySelectorAll<HTMLInputElement>('[data-route="/auth_register"] input')]
  await expect.poll(fields).toHaveLength(3)
  for (const [at, value] of ['Ana', 'ana@example.com', password].entries()) await userEvent.fill(fields()[at]!, value)
  await userEvent.keyboard('{Enter}')
  // The address is taken, so registering offers the way to the login. The register page is gone
  // afterwards and the login page already open is used, not a second one.
  await page.getByRole('button', { name: 'Sign in instead' }).click()
  await expect.poll(names).toEqual(['home', '/page_login'])
  expect(field('email').value).toBe('ana@example.com')
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  const forgotten = () => document.querySelector<HTMLInputElement>('[data-route="/auth_forgotPassword"] input')
  await expect.poll(() => forgotten()?.value).toBe('ana@example.com')
})

it('stays after a closed provider window where one signs in, and goes on where one registers', async () => {
  // Takes the last Google button in the document: once the register page lies over the login page
  // both have one, and the upper page comes later.
  const google = () => [...document.querySelectorAll('button')].findLast((one) => one.textContent === 'Google')!
  await openLogin()
  await userEvent.click(google())
  expect(names()).toEqual(['home', '/page_login'])
  void navigator().push({ name: '/auth_register', kind: 'page', content: <RegisterPage /> })
  await expect.poll(() => field('name')).toBeTruthy()
  await userEvent.click(google())
  // From the register page the same closed window removes both account pages, and the person goes
  // on as a guest.
  await expect.poll(names).toEqual(['home'])
  expect(registeredUser()).toBeNull()
})

it('offers somebody new an account with a password, and the way to one that exists', async () => {
  // Arguments of a route are untyped, so isNew counts only when it is exactly true.
  pageRegistry().set('page_login', async ({ isNew }) => <LoginPage isNew={isNew === true} />)
  void runSignUpRewardedGate('gate')
  await page.getByRole('button', { name: 'Use a password' }).click()
  // Somebody new gets the register page on top and the login page beneath it, so that leaving the
  // former uncovers the latter.
  await expect.poll(names).toEqual(['home', 'account_sheet', '/page_login', '/auth_register'])
  await page.getByRole('button', { name: 'Sign In', exact: true }).last().click()
  await expect.poll(names).toEqual(['home', 'account_sheet', '/page_login'])
})

it('leads from the account sheet to a password and back to what the person was doing', async () => {
  void navigator().push({ name: '/page_faceswap', kind: 'page', content: <p>a face swap</p> })
  pageRegistry().set('page_login', async () => <LoginPage />)
  // Kept without awaiting: the promise settles when the sheet is finished with, which is the last
  // step of this test.
  const signedIn = runSignInGate('gate')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Use a password').click()
  await button('Create Account').click()
  await expect.poll(() => field('name')).toBeTruthy()
  for (const [name, value] of Object.entries({ name: 'Alba', email: 'alba@example.com', password }))
    await userEvent.fill(document.querySelector(`[data-route="/auth_register"] [name="${name}"]`)!, value)
  await userEvent.keyboard('{Enter}')
  await button('OK').click()
  // Confirming closes the register and the login page but leaves the sheet, which still has to be
  // answered with Continue.
  await expect.poll(names).toEqual(['home', '/page_faceswap', 'account_sheet'])
  await page.getByRole('dialog').getByRole('button', { name: 'Continue' }).click()
  // The gate is awaited first in the array, so the names are read after it has settled.
  expect([await signedIn, names()]).toEqual([true, ['home', '/page_faceswap']])
})

it('opens one page for two quick taps, and none for somebody who has gone on', async () => {
  await openLogin()
  // The first call is left running while the second one starts, like two taps in a row; one
  // register page may come of it.
  void openAuthPage('register')
  await openAuthPage('register')
  expect(names()).toEqual(['home', '/page_login', '/auth_register'])
  // The page is asked for, and the register page is popped before the opening has finished. The
  // late page must then not appear over the login.
  const opening = openAuthPage('forgotPassword')
  navigator().pop()
  await opening
  expect(names()).toEqual(['home', '/page_login'])
})

it('lets nobody edit a profile that is still on its way', async () => {
  // Taken off its object, the method loses its "this", so the replacement hands it back through
  // call. Documents are held until "arrived" completes, while errors pass straight on.
  const { watch } = platform.cloud.documents
  const arrived = new Deferred()
  platform.cloud.documents.watch = (path, onDoc, onError) =>
    watch.call(platform.cloud.documents, path, (document) => void arrived.promise.then(() => onDoc(document)), onError)
  await upsertUserProfile('Ana', 'I like boats')
  void navigator().push({ name: '/page_profile', kind: 'page', content: <ProfilePage /> })
  const edit = page.getByRole('button', { name: 'Edit profile' })
  // The button waits for the first answer about the profile, because an editor opened earlier
  // would start out empty and save that over the stored bio.
  await expect.element(edit).toBeDisabled()
  arrived.complete()
  await edit.click()
  await expect.element(page.getByRole('textbox', { name: 'Bio' })).toHaveValue('I like boats')
})
