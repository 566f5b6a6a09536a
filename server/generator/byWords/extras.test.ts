import { Bench } from '@server/generator/byWords/bench'
import { extrasIn } from '@server/generator/byWords/extras'
import { setContentFolder } from '@server/generator/contentFolder'
import { headsIn, studied } from '@server/generator/faces/study'
import { openPicture } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

setContentFolder('public')
const photo = 'tools/content/people/leyla/studio.jpg'

test.each([
  ['give him a santa hat', 1],
  ['make my eyes blue and add a rainbow', 2],
  ['take off the hat', 0],
  ['remove the woman with blue eyes', 0],
  ['rainbow light on my face', 0],
])('"%s" puts %i things on', (sentence, count) => {
  expect(extrasIn(sentence)).toHaveLength(count)
})

test('new eyes change nothing but the eyes, and a crown sits above them', async () => {
  const picture = await openPicture(photo)
  const face = (await headsIn(picture)).faces[0]!
  const changedRows = async (sentence: string) => {
    const bench = new Bench(await studied(picture), { seed: 1, others: [] }, 1)
    for (const extra of extrasIn(sentence)) await extra.put(bench)
    const { red } = bench.study.picture
    const rows = new Set<number>()
    for (let at = 0; at < red.length; at++)
      if (Math.abs(red[at]! - picture.red[at]!) > 0.05) rows.add(Math.floor(at / picture.width))
    return rows
  }
  const [lid, under] = [159, 145].map((index) => face.at(index).y) as [number, number]
  const eyes = await changedRows('give me green eyes')
  expect(eyes.size).toBeGreaterThan(5)
  expect([...eyes].every((row) => row > lid - 20 && row < under + 20)).toBe(true)
  const crown = await changedRows('put a crown on my head')
  expect(crown.size).toBeGreaterThan(50)
  expect([...crown].filter((row) => row > lid)).toEqual([])
})
