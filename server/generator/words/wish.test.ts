/*
 * Checks how prompts are read, split into parts and searched for an age, using the real word
 * tables, so a changed word or shade there can fail a case here. A wish remembers which words were
 * understood, spent or not done. The order of the calls within a test is therefore part of what it
 * checks.
 */
import { hex } from '@server/generator/pixels/colour'
import { parts, patterns, places, removing, subjects, times, weathers } from '@server/generator/words/vocabulary'
import { ageIn, partsOfWish, readWish } from '@server/generator/words/wish'
import { expect, it } from 'vitest'

/**
 * These must equal the keys of `colours` for "red", "green" and "white".
 */
const [red, green, white] = ['#c8322c', '#3f9a52', '#efece6'].map(hex)

// A colour belongs to a thing up to two words behind it, or if something worn follows the colour:
// "girl" is at 1, "red" at 3 and "hair" at 4.
it.each([
  ['a red fox in a green forest', [red], [green]],
  ['a girl with red hair in the forest', [red], []],
  ['green hills with a white horse and a red car', [white, red], [green]],
  ['a castle above a green valley', [undefined], [green]],
])('knows whose colour it is: %s', (prompt, own, free) => {
  expect(readWish(prompt).coloursOf(subjects)).toEqual({ own, free })
})

it('takes the words of a shade for nothing else', () => {
  const [jacket, suit, scarf] = ['a dark red jacket', 'a navy blue suit', 'a pale blue scarf'].map((text) =>
    readWish(text),
  )
  const [navy, blue] = ['#1e2f5c', '#2f6cc8'].map(hex)
  // `colours` has to be read first: that spends "dark", which would otherwise mean night.
  expect([jacket!.colours[0]![0] < red![0], jacket!.find(times)]).toEqual([true, undefined])
  expect(suit!.colours).toEqual([navy])
  expect(scarf!.colours[0]![0]).toBeGreaterThan(blue![0])
})

it.each([
  'beard',
  'a card',
  'hard skin',
  'caring and staring',
  'eine Bar mit Burger',
  'una casa y te quiero',
  'ma mère',
  'серьга и совет',
  '一辆火车',
  '電車',
])('takes no word for another that only begins like it: %s', (prompt) => {
  const wish = readWish(prompt)
  // "casa" really is a house, so that one finding is allowed.
  expect(wish.all(subjects).filter((found) => found !== 'house')).toEqual([])
})

it.each([
  ['two wolves, three boats and a pony', ['fox', 'boat', 'horse']],
  ['Bären und Schlösser', ['bear', 'castle']],
  ['кошки и лошади', ['cat', 'horse']],
])('knows the forms of its words: %s', (prompt, found) => {
  expect(readWish(prompt).all(subjects)).toEqual(found)
})

it.each([
  ['a cat eating Sushi rolls', ['Sushi rolls']],
  ['eine Katze und ein Gürteltier', ['Gürteltier']],
  ['кошка и зебра', ['зебра']],
  ['猫とシマウマ', ['シマウマ']],
])('names what it did not understand in the words of the person: %s', (prompt, missing) => {
  const wish = readWish(prompt)
  // Marks "cat" and its like as understood; without this call `missing` would list them too.
  wish.find(subjects)
  expect(wish.missing()).toEqual(missing)
})

// The first "and" stands between two colours and no deed follows it, so it does not split.
it('parts a wish where something else is to be done, and nowhere else', () => {
  const asked = partsOfWish('Make the red and blue dress green, remove the beard and give him glasses')
  expect(asked.map((part) => readWish(part).all(parts))).toEqual([['clothes'], ['beard'], ['glasses']])
})

// "without changing my hair" is cut out before the split, or hair would be found as a part to
// change.
it('keeps what belongs together, and what is to stay out of it', () => {
  const asked = partsOfWish('Make the dress blue and the lips red, without changing my hair')
  expect(asked.map((part) => [readWish(part).all(parts), readWish(part).colours.length])).toEqual([
    [['clothes'], 1],
    [['lips'], 1],
  ])
})

// One known word in three makes a prompt English, which "the" and "hair" just manage here. Only
// then are slips looked for.
it.each([
  ['remvoe the baerd', ['beard']],
  ['chnage hair colr', ['hair']],
  ['a bread and a mouse', []],
])('reads what was typed in a hurry: %s', (prompt, found) => {
  const wish = readWish(prompt)
  expect(wish.all(parts)).toEqual(found)
  if (found.length) expect([wish.has(...removing), wish.missing()]).toEqual([prompt.startsWith('rem'), []])
})

it('takes a story for no storm', () => {
  // "story" is "stormy" with one letter missing, and only its place in `realWords` keeps the
  // weather out.
  expect(readWish('The person tells a story').find(weathers)).toBeUndefined()
})

it('names only the words that were not done, and gives each word one meaning', () => {
  const wish = readWish('short red hair and a floral dress in Paris')
  wish.all(parts)
  // "floral" stands at 5 and Paris at 8, so the place would be `flowers` if the pattern had not
  // been spent before.
  expect([wish.colours.length, wish.spend(patterns), wish.find(places)]).toEqual([1, 'flowers', 'city'])
  wish.unmet('short', 'paris')
  // `unmet` outweighs both reasons for silence: "short" is a filler and "paris" was understood.
  expect(wish.missing()).toEqual(['short', 'Paris'])
})

// A number is given back as it stands, also where it counts the years to take off. "my grandma" is
// somebody else, but "my own grandma" is a likeness to take on.
it.each([
  ['restore this old photo of my grandma', undefined],
  ['paint the old car red', undefined],
  ['show me as an old man', 76],
  ['make me look like my own grandma', 76],
  ['mach mich 20 Jahre jünger', 20],
  ['сделай меня моложе на 10 лет', 10],
])('takes only people for old or young: %s', (prompt, age) => {
  expect(ageIn(prompt)).toBe(age)
})

// Other languages are put into English first, so the same sayings serve them.
it.each([
  ['the room is too dark', 'the room is brighter'],
  ['make it less blurry', 'make it sharper'],
  ['take 15 years off my face', '15 years younger my face'],
  ['zdjęcie jest za ciemne', 'picture brighter'],
  ['la foto è troppo chiara', 'the picture darker'],
  ['bilden är suddig', 'sharper'],
])('wishes for the opposite of a complaint: %s', (prompt, part) => {
  expect(partsOfWish(prompt)).toEqual([part])
})

it('reads no English into other languages, and leaves no script out', () => {
  // "hazme" would pass for "haze" with one letter too many if the rules for slips were applied to
  // it.
  expect(readWish('hazme una sonrisa').find(weathers)).toBeUndefined()
  expect(readWish('mets un chat à côté de moi').find(places)).toBeUndefined()
  expect(readWish('დაამატე ქუდი').missing()).toEqual(['დაამატე ქუდი'])
})
