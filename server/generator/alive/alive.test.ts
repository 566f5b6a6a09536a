import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { livingPhoto, peopleSheet, studiedForFilm } from '@server/generator/alive/alive'
import { frameOf } from '@server/generator/alive/sheet'
import { personIn } from '@server/generator/faces/knownPerson'
import { mainFace, type Study } from '@server/generator/faces/study'
import { photoWork } from '@server/generator/newFilms'
import { openPicture, within } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { frameMaker } from '@server/generator/video/frameWork'
import { beforeAll, describe, expect, it } from 'vitest'
import type { Pixels } from '@/platform/codec'

const demo = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const frames = 60

/** The mean difference of two frames, in steps of 255; around a point, or everywhere. */
function apart(one: Pixels, other: Pixels, around?: Point, reach = 0): number {
  let [sum, count] = [0, 0]
  for (let at = 0; at < one.width * one.height; at++) {
    const [x, y] = [at % one.width, Math.floor(at / one.width)]
    if (around && Math.hypot(x - around.x, y - around.y) > reach) continue
    for (let channel = 0; channel < 3; channel++)
      sum += Math.abs(one.data[at * 4 + channel]! - other.data[at * 4 + channel]!)
    count += 3
  }
  return sum / count
}

describe('a photo of a person', () => {
  let study: Study
  beforeAll(async () => {
    const { study: close } = await personIn(join(demo, 'sample3.jpg'))
    study = await studiedForFilm(await within(close.picture, 480))
  })

  it('moves, never jumps, and its end leads back to its start', async () => {
    const sheet = await livingPhoto(study, { frames })
    const all = Array.from({ length: frames }, (_, frame) => frameOf(sheet, frame))
    const steps = all.map((frame, index) => apart(frame, all[(index + 1) % frames]!))
    expect(apart(all[0]!, all[Math.floor(frames * 0.4)]!)).toBeGreaterThan(1.5)
    expect(steps.at(-1)).toBeLessThan(Math.max(...steps.slice(0, -1)) + 0.1)
    expect(Math.max(...steps)).toBeLessThan(6)
  })

  it('winks with one eye and leaves the place around the person alone', async () => {
    const sheet = await peopleSheet(study, { frames, act: 'wink' })
    const [start, wink] = [frameOf(sheet, 0), frameOf(sheet, Math.round(frames * 0.5))]
    const face = mainFace(study)!
    const eye = (index: number) => apart(start, wink, face.at(index), face.size * 0.05)
    expect(eye(386)).toBeGreaterThan(eye(159) * 1.5)
    expect(apart(start, wink, { x: 10, y: 10 }, 20)).toBeLessThan(0.5)
  })
})

it('lets two people out of two photos live in one scene', async () => {
  const photos = await Promise.all(['sample3.jpg', 'sample6.jpg'].map((name) => openPicture(join(demo, name))))
  const { work } = await photoWork(photos, 'Two people at the beach', { together: true }, 240)
  const make = frameMaker(work)
  const [first, later] = [await make({ seconds: 0 }), await make({ seconds: 2 })]
  expect(first.width).toBe(240)
  expect(apart(first, later)).toBeGreaterThan(1)
})

it.each([
  ['The person laughs', ['laughs']],
  ['The person smiles', []],
])('tells of somebody with closed lips what "%s" could not show', async (prompt, missing) => {
  const { study } = await personIn(join(demo, 'sample6.jpg'))
  expect((await photoWork([study.picture], prompt, {}, 240)).missing).toEqual(missing)
})
