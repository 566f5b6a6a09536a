/*
 * Checks on a flat face that the lips' outer rims move by the share lost while their inner rims
 * stay, within two pixels.
 */
import { plan } from '@server/generator/faces/ages/form'
import { withLips } from '@server/generator/faces/ages/sinking'
import { faceStudy } from '@server/generator/faces/study'
import { shiftAt } from '@server/generator/pixels/warp'
import { expect, it } from 'vitest'
import { mix } from '@/platform/numbers'

const face = faceStudy(Float32Array.from(plan.flatMap(({ x, y }) => [x, y, 0])))

it.each([
  ['thinner', 0.4],
  ['fuller', -0.2],
])('makes both lips %s and leaves the mouth between them as it was', (_, lost) => {
  const warp = withLips(face, 540, 620, lost)
  for (const [rim, inner] of [
    [0, 13],
    [17, 14],
  ] as const) {
    const [from, to] = [face.at(inner), face.at(rim)]
    expect(Math.abs(shiftAt(warp, from.x, from.y).y)).toBeLessThan(2)
    // The shift points back to where a place came from: with 0.4 lost, 60% of the old height must
    // lead to the old rim.
    const now = mix(from.y, to.y, 1 - lost)
    expect(Math.abs(now + shiftAt(warp, to.x, now).y - to.y)).toBeLessThan(2)
  }
})
