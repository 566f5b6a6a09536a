/*
 * Sends whole sentences through `askedFor` and compares the painter's English that comes out.
 * Nothing is mocked: word lists, learned weights and names of things are the real ones, so a
 * change to any of them can move these results. The cases pin which reader wins in `partsOf`, and
 * none depends on another having run.
 */
import { askedFor } from '@server/generator/words/meaning/asked'
import { expect, it } from 'vitest'

/**
 * Leaves out `missing`, so a wish that can't be done shows up here only as an empty list.
 */
const told = (sentence: string) => askedFor(sentence).parts.map(({ english }) => english)

it.each([
  ['restaura esta foto antigua', 'restore the picture'],
  ['rajeunis-moi de vingt ans', 'make me 20 years younger'],
  ['сделай меня моложе на 10 лет', 'make me 10 years younger'],
  ['geef me een snor', 'give me a moustache'],
  ['usuń tło', 'remove background'],
  ['κάνε τα μαλλιά μου ξανθά', 'make the hair blonde'],
  ['ลบพื้นหลัง', 'remove background'],
  ['תמחק את הרקע', 'remove background'],
  ['hazme sonreír un poco', 'make smile'],
  ["it's way too dark in here", 'make it brighter'],
  ['remove the spots on my face', 'clear the skin'],
  ['Pickel entfernen bitte', 'clear the skin'],
  ['убери прыщи', 'clear the skin'],
  ['rends mes cheveux plus foncés', 'make my hair darker'],
  ['make it look like 1980', 'make it look vintage'],
  ['make the background less messy', 'make the background blurred'],
  ['photo for my resume', 'application photo'],
  ['foto profissional', 'passport photo'],
])('knows what is asked for in every language: %s', (sentence, english) => {
  expect(told(sentence)).toEqual([english])
})

// "Take the pictures off the wall" shows the steps in `thingAsked`: "take" with "off" is read as
// "remove", a picture with "wall" shortly after it becomes a painting, and the plural turns "the"
// into "all".
it.each([
  ['My daughter does not like the man on the left. Please remove him.', 'remove the person on the left'],
  ["I don't need the chair. Can you take it away?", 'remove the chair'],
  ['Hay una mujer a la izquierda. Quítala por favor.', 'remove the person on the left'],
  ['Слева стоит женщина. Убери её.', 'remove the person on the left'],
  ['The trash can on the right is ugly. get rid of it', 'remove the trash can on the right'],
  ['take the pictures off the wall', 'remove all painting'],
  ['entferne das Bild an der Wand', 'remove the painting'],
  ['remove the cocktail glass', 'remove the glass'],
  ['entferne den Radfahrer', 'remove the cyclist'],
  ['remove the photographer', 'remove the photographer'],
  ['togli la bottiglia dal tavolo', 'remove the bottle'],
  ['make me look like my own grandma', 'make me older'],
  ['tolgi gli occhiali', undefined],
])('reads who is meant and what is only a saying: %s', (sentence, english) => {
  expect(told(sentence)).toEqual(english ? [english] : [])
})

it('leaves to the lists what only they can tell', () => {
  for (const wish of ['give her a dark green floral dress', 'put them on a beach with parasols'])
    expect(told(wish)).toEqual([wish])
})

// The sentence is parted at "und" only because each half is sure enough alone and the two ask for
// different abilities; otherwise `missing` would hold the whole sentence or nothing.
it('does what it can of several wishes and names the others in the words of the person', () => {
  const { parts, missing } = askedFor('mach mir blonde Haare und schreib alles Gute drauf')
  expect([parts.map(({ english }) => english), missing]).toEqual([
    ['make me blonde hair'],
    ['schreib alles Gute drauf'],
  ])
})

it('hears a place beside its hour, and keeps the colour of a tie off the suit', () => {
  expect(told('mets moi devant la mer au coucher du soleil').join()).toContain('sea')
  expect(told('make my suit grey and my tie blue')).toEqual(['make my suit grey', 'my tie blue'])
})

it('takes nobody out of a photo who is only mentioned', () => {
  // "But" turns into cutting out only beside a removing verb, and "everything" keeps "make" from
  // painting one thing.
  expect(told('make everything grey but the people').join()).not.toContain('remove')
})

// `exchangeIn` needs exactly two thing words in the translation: the first is the old one, and the
// first colour after it goes to the new one.
it.each([
  'tausche den Hund gegen eine schwarze Katze',
  'remplace le chien par un chat noir',
  'cambia el perro por un gato negro',
  'замени собаку на чёрную кошку',
  '把狗换成黑猫',
])('exchanges one thing for another in every language: %s', (wish) =>
  expect(told(wish)).toEqual(['replace the dog with a black cat']),
)

// "A dog" with a place behind it is something to be brought, so `partsOf` gives up and the wish is
// missing. "The dog" is already in the photo and passes.
it('takes nobody to a place where only a thing was wanted', () => {
  for (const wish of ['mets un chien sur la plage', 'put a dog on the meadow next to me'])
    expect(askedFor(wish)).toEqual({ parts: [], missing: [wish] })
  expect(told('put the dog on a beach')).toEqual(['put the dog on a beach'])
})

// Where the verb ends the sentence, the last thing before it counts: the cup, not the table. With
// "except" behind "delete", the search starts after "except" and the deed becomes "cut out".
it.each([
  ['remove the drum', 'remove the drum'],
  ['entferne die Trommel links', 'remove the drum on the left'],
  ['rimuovi la sedia', 'remove the chair'],
  ['убери машину', 'remove the car'],
  ['テーブルの上のカップを消して', 'remove the cup'],
  ['remove the cups in the background', 'remove all cup in the background'],
  ['remove the dog and the cat', 'remove the dog and the cat'],
  ['streiche den Stuhl rot', 'paint the chair red'],
  ['recorta el perro', 'cut out the dog'],
  ['delete everything except the dog', 'cut out the dog'],
  ['floute la voiture', 'blur the car'],
])('finds the thing that a wish is about: %s', (wish, english) => expect(told(wish)).toEqual([english]))

it('takes neither noise nor a thing away where another word stands', () => {
  expect(told('turn the photo of my dog black and white').join()).not.toContain('paint')
  // "The man" ends the search for things before the guitar is reached, and a hat counts as worn,
  // so neither is named as a thing.
  for (const wish of ['remove the wires', 'remove the man with the guitar', 'remove the glasses', 'remove the hat'])
    expect(told(wish)).toEqual([wish])
})

it('takes nobody to the moon that was only to shine', () => {
  expect(told('make it night with stars and a big moon')).toEqual(['make it night with stars'])
  expect(told('add a huge moon')).toEqual(['make the sky moonlit'])
})
