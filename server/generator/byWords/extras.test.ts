/*
 * Checks first which sentences ask for things to be put into a photo, and then what some of those
 * things do to its pixels. The sentences are only counted through extrasIn. The later tests put
 * the extras it returns on a Bench with one studio portrait and compare the planes before and
 * after. A fixed seed keeps the results the same from run to run.
 */
import { Bench } from '@server/generator/byWords/bench'
import { extrasIn } from '@server/generator/byWords/extras'
import { setContentFolder } from '@server/generator/contentFolder'
import { headsIn, studied } from '@server/generator/faces/study'
import { openPicture } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

// Must come before the tests open or study a photo.
setContentFolder('public')
const photo = 'tools/content/people/leyla/studio.jpg'

test.each([
  ['give him a santa hat', 1],
  ['make my eyes blue and add a rainbow', 2],
  ['a flower crown please', 1],
  ['put a birthday hat on me', 1],
  ['gib mir einen Partyhut', 1],
  ['mets-moi des fleurs dans les cheveux', 1],
  ['put flowers on the table', 0],
  ['put a santa hat on my dog', 0],
  ['add headphones, a tiara and green eyes', 3],
  ['ponme una corona', 1],
  ['mach meine Augen blau und mach es heller', 1],
  ['gib ihm eine Weihnachtsmütze', 1],
  ['mets-lui une couronne', 1],
  ['надень на него корону', 1],
  ['目を青くして', 1],
  ['눈을 파랗게 해줘', 1],
  ['أضف قوس قزح', 1],
  ['gözlerimi mavi yap', 1],
  ['take off the hat', 0],
  ['quítale la corona', 0],
  ['remove the woman with blue eyes', 0],
  ['make the woman with the crown smile', 0],
  ['rainbow light on my face', 0],
  ['add a hot air balloon', 0],
  ['gib mir einen Cowboyhut', 1],
  ['give me a top hat', 1],
  ['give him a sailor hat', 0],
  ['my eyes are red', 0],
  ['make my hat red', 0],
  ['cambia el color del sombrero a azul', 0],
  ['add a cat on my shoulder', 1],
  ['ajoute un chien à côté de moi', 1],
  ['setz mir eine Katze auf die Schulter', 1],
  ['add a teddy bear next to the house', 1],
  ['put the dog on the beach', 0],
  ['add a cat to the sofa', 0],
  ['add dog ears', 0],
  ['add a bulldozer', 0],
])('"%s" puts %i things on', (sentence, count) => {
  // Only the number is compared, so a wrong thing in place of the right one would pass here.
  expect(extrasIn(sentence)).toHaveLength(count)
})

test('what else a sentence asks for is left to others', () => {
  // The extra carries the part of the sentence it came from, and the background is no extra, so
  // nothing follows the crown.
  const [crown, ...more] = extrasIn('put a crown on her and remove the background')
  expect([crown?.written, more]).toEqual(['put a crown on her', []])
})

test('new eyes change nothing but the eyes, and a crown sits above them', async () => {
  const picture = await openPicture(photo)
  const face = (await headsIn(picture)).faces[0]!
  // Every sentence starts on a new bench with the untouched photo, or the crown would be measured
  // together with the green eyes. Returns the rows in which some red moved by more than 0.05.
  const changedRows = async (sentence: string) => {
    const bench = new Bench(await studied(picture), { seed: 1, others: [] }, 1)
    for (const extra of extrasIn(sentence)) await extra.put(bench)
    const { red } = bench.study.picture
    const rows = new Set<number>()
    for (let at = 0; at < red.length; at++)
      if (Math.abs(red[at]! - picture.red[at]!) > 0.05) rows.add(Math.floor(at / picture.width))
    return rows
  }
  // Rows count downwards, so the upper lid has the smaller number.
  const [lid, under] = [159, 145].map((index) => face.at(index).y) as [number, number]
  const eyes = await changedRows('give me green eyes')
  // An empty list would pass the check for every row below, so there must be changes first.
  expect(eyes.size).toBeGreaterThan(5)
  expect([...eyes].every((row) => row > lid - 20 && row < under + 20)).toBe(true)
  const crown = await changedRows('put a crown on my head')
  expect(crown.size).toBeGreaterThan(50)
  // The crown may reach down to the lid, but no further.
  expect([...crown].filter((row) => row > lid)).toEqual([])
})

test('nothing is seen through a hat', async () => {
  const picture = await openPicture(photo)
  const face = (await headsIn(picture)).faces[0]!
  const bench = new Bench(await studied(picture), { seed: 1, others: [] }, 1)
  for (const extra of extrasIn('give her a yellow cowboy hat')) await extra.put(bench)
  const { red, blue, width } = bench.study.picture
  // Black hair and a grey wall were there.
  for (const right of [-0.25, 0, 0.25]) {
    // Three points across the brow of the hat, to the left, in the middle and to the right.
    const { x, y } = face.from(10, right, -0.28)
    const at = Math.round(y) * width + Math.round(x)
    // Yellow has much red and little blue. Black hair fails the first test, and a grey wall, with
    // red and blue alike, the second.
    expect([red[at]! > 0.5, red[at]! - blue[at]! > 0.2]).toEqual([true, true])
  }
})

test('balloons float behind people, and leave their faces free', async () => {
  const picture = await openPicture(photo)
  const bench = new Bench(await studied(picture), { seed: 1, others: [] }, 1)
  // The mask as it was before the balloons came.
  const { person } = bench.study
  const [balloons] = extrasIn('füge Luftballons hinzu')
  expect(await balloons!.put(bench)).toBe(true)
  const changed = bench.study.picture.red.map((value, at) => (Math.abs(value - picture.red[at]!) > 0.02 ? 1 : 0))
  // How much of a region changed, from 0 to 1. The soft edge of the mask, between 0.02 and 0.98,
  // belongs to neither region below.
  const shareOf = (isInside: (value: number) => boolean) => {
    const places = [...person.keys()].filter((at) => isInside(person[at]!))
    return places.filter((at) => changed[at]).length / places.length
  }
  // Less than one pixel in a thousand on the person may change, but more than a tenth of the
  // background must.
  expect(shareOf((value) => value > 0.98)).toBeLessThan(0.001)
  expect(shareOf((value) => value < 0.02)).toBeGreaterThan(0.1)
})

test('a cat sits on a shoulder, and hides no face', async () => {
  const picture = await openPicture(photo)
  const bench = new Bench(await studied(picture), { seed: 1, others: [] }, 1)
  // Taken before the cat is put on, so the places below are measured from the face in the
  // untouched photo.
  const face = bench.study.faces[0]!
  const [cat] = extrasIn('add a cat on my right shoulder')
  expect(await cat!.put(bench)).toBe(true)
  expect(bench.drawing).toBe(true)
  const changed = [...bench.study.picture.red.keys()].filter(
    (at) => Math.abs(bench.study.picture.red[at]! - picture.red[at]!) > 0.03,
  )
  const places = changed.map((at) => [at % picture.width, Math.floor(at / picture.width)] as const)
  // With a face of 100 pixels, more than 3,000 must have changed.
  expect(changed.length).toBeGreaterThan(face.size ** 2 * 0.3)
  // Nothing may change within 0.4 of the face's size from its centre.
  expect(places.filter(([x, y]) => Math.hypot(x - face.centre.x, y - face.centre.y) < face.size * 0.4)).toEqual([])
  // The lowest changed row: it has to lie under the chin, but less than 1.6 faces under it, as a
  // cat on the floor would.
  const low = places.reduce((most, [, y]) => Math.max(most, y), 0)
  expect(low).toBeGreaterThan(face.chin.y)
  expect(low).toBeLessThan(face.chin.y + face.size * 1.6)
})
