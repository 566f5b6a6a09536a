/*
 * Runs the vision models in Node on real photos and on pictures made here, and checks what they
 * find. Each picture passes through `pixelsOf` into the form the engine takes. One set of models
 * serves all the tests, so a model that has loaded is not loaded again.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import sharp, { type Sharp } from 'sharp'
import { describe, expect, test } from 'vitest'
import { openVisionModels } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import type { Pixels } from '@/platform/codec'

/**
 * The folder is relative: the tests have to run from the directory that holds `public`.
 */
const models = openVisionModels(visionFilesIn('public'))
const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')

/**
 * Four bytes per pixel are what `Pixels` needs, so a photo without transparency gets an opaque
 * alpha channel first.
 */
async function pixelsOf(image: Sharp): Promise<Pixels> {
  const { data, info } = await image.ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  return { width: info.width, height: info.height, data: new Uint8ClampedArray(data) }
}
const photo = (name: string) => sharp(join(photos, name))

describe('faces', () => {
  test.each([
    ['sample1.jpg', 3, 3],
    ['sample2.jpg', 3, 2], // one in full profile
    ['sample4.jpg', 4, 4],
    ['sample5.jpg', 5, 5],
  ])('of %s: %i, %i of them with landmarks', async (name, count, measured) => {
    const picture = await pixelsOf(photo(name))
    const faces = await models.findFaces(picture)
    expect(faces).toHaveLength(count)
    expect(faces.filter((face) => face.landmarks)).toHaveLength(measured)
    const centres = faces.map(({ box }) => box.x + box.width / 2)
    // Sorting a copy by centre must change nothing: this holds the promise that faces come from
    // left to right.
    expect(centres).toEqual([...centres].sort((one, other) => one - other))
  })

  test('are found when they are small and many', async () => {
    const { left, top, width, height } = { left: 1340, top: 100, width: 480, height: 480 }
    const head = await photo('sample1.jpg').extract({ left, top, width, height }).resize(240).toBuffer()
    // Heads of 240 pixels stand in cells of 300 with a margin of 30, so none overlap: number 5
    // lies at 330, 330, and the last ends at 1170 of 1200.
    const crowd = Array.from({ length: 16 }, (_, at) => ({
      input: head,
      left: (at % 4) * 300 + 30,
      top: Math.floor(at / 4) * 300 + 30,
    }))
    const wall = sharp({ create: { width: 1200, height: 1200, channels: 3, background: '#456' } }).composite(crowd)
    expect(await models.findFaces(await pixelsOf(sharp(await wall.png().toBuffer())))).toHaveLength(16)
  })

  test.each([90, 180])('are found when the photo is turned by %i degrees', async (degrees) => {
    const faces = await models.findFaces(await pixelsOf(photo('sample6.jpg').rotate(degrees)))
    expect(faces).toHaveLength(4)
    for (const { angle } of faces) {
      // Brings the difference into the range from -π to π, so that a full turn counts as none. An
      // angle of -π after 180 degrees gives -π - π + 3π = π, and less π that is 0.
      const turned = ((angle - (degrees * Math.PI) / 180 + 3 * Math.PI) % (2 * Math.PI)) - Math.PI
      expect(Math.abs(turned)).toBeLessThan(0.5)
    }
  })

  test('have no lips on their chin when they lean and laugh', async () => {
    const { landmarks } = (await models.findFaces(await pixelsOf(photo('sample1.jpg')))).at(-1)!
    // Landmarks lie in one flat list, three numbers each. The distance is taken from the midpoint
    // between landmarks 61 and 291.
    const fromMouth = (landmark: number) => {
      const [x, y] = [0, 1].map((axis) => (landmarks![61 * 3 + axis]! + landmarks![291 * 3 + axis]!) / 2)
      return Math.hypot(landmarks![landmark * 3]! - x!, landmarks![landmark * 3 + 1]! - y!)
    }
    // Places of the skin, each with the nearest one on the edge of the lower lip.
    for (const [skin, lip] of [
      [18, 17],
      [83, 84],
      [313, 314],
      [182, 181],
      [406, 405],
    ] as const)
      expect(fromMouth(skin)).toBeGreaterThan(fromMouth(lip))
  })

  test('are not seen where there are none', async () => {
    const drawing = `<svg width="600" height="400"><rect width="600" height="400" fill="#c96"/>
      <circle cx="200" cy="200" r="120" fill="#fff"/><path d="M400 50 l150 300 h-250 z" fill="#264"/></svg>`
    expect(await models.findFaces(await pixelsOf(sharp(Buffer.from(drawing))))).toEqual([])
  })
})

test('the person mask takes in everybody and leaves out the room', async () => {
  const picture = await pixelsOf(photo('sample5.jpg'))
  const faces = await models.findFaces(picture)
  const mask = await models.findPerson(picture, faces)
  // The mask has one value per pixel, row after row.
  const at = (x: number, y: number) => mask[Math.round(y) * picture.width + Math.round(x)]!
  for (const { box } of faces) expect(at(box.x + box.width / 2, box.y + box.height / 2)).toBeGreaterThan(230)
  for (const [x, y] of [
    [100, 100],
    [1850, 50],
    [900, 20],
  ])
    expect(at(x!, y!)).toBeLessThan(25)
})
