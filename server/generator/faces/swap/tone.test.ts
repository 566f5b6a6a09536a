import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { headsIn } from '@server/generator/faces/study'
import { inSkinOf } from '@server/generator/faces/swap/tone'
import { type Colour, cropped, openPicture } from '@server/generator/pixels/picture'
import { expect, it } from 'vitest'

const sample = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const personWith = (skin: Colour) =>
  ({ colours: async () => ({ skin }), parts: async () => ({ skinColour: skin }) }) as unknown as KnownPerson
const [fair, dark] = [personWith([0.95, 0.77, 0.66]), personWith([0.62, 0.42, 0.31])]

it('gives a fair head the skin of a dark face, but no dark head that of a fair one', async () => {
  const photo = cropped(await openPicture(join(sample, 'sample6.jpg')), 1130, 180, 420, 460)
  expect(await inSkinOf(fair, dark, photo, undefined)).toBeNull()
  const after = (await inSkinOf(dark, fair, photo, undefined))!
  const face = (await headsIn(photo)).faces[0]!
  const greenAt = ({ green }: typeof photo, { x, y }: { x: number; y: number }) =>
    green[Math.round(y) * photo.width + Math.round(x)]!
  for (const index of [50, 280, 151])
    expect(greenAt(after, face.at(index))).toBeLessThan(greenAt(photo, face.at(index)) * 0.8)
  expect(greenAt(after, { x: 415, y: 5 })).toBe(greenAt(photo, { x: 415, y: 5 }))
})
