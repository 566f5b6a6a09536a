import { canon } from '@server/generator/characters/face'
import { leftEye, lips, pointsAt } from '@server/generator/faces/landmarks'
import { faceStudy } from '@server/generator/faces/study'
import { inLightOf } from '@server/generator/faces/swap/light'
import { type Colour, emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { expect, it } from 'vitest'

const side = 240
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)
const all = new Float32Array(side * side).fill(1)
const everywhere = {
  shown: all,
  there: all,
  brought: new Float32Array(side * side),
  eyes: [],
  irises: [0.35, 0.2, 0.12] as Colour,
}
/** As seen on somebody whose skin is the same all over. */
const onSkin = (picture: Picture, skin: Colour) =>
  onHead(
    picture,
    painted(() => skin),
  )
const onHead = (picture: Picture, old: Picture) => inLightOf(picture, face, { old, calm: old, ...everywhere }, all)

function painted(colourAt: (x: number, isLip: boolean) => Colour): Picture {
  const picture = emptyPicture(side, side)
  const red = filled(side, side, pointsAt(face.landmarks, lips))
  for (const [channel, plane] of planesOf(picture).entries())
    for (let at = 0; at < plane.length; at++) plane[at] = colourAt(at % side, red[at]! > 0.5)[channel]!
  return picture
}

const coloursAt = (picture: Picture, index: number) => {
  const { x, y } = face.at(index)
  return planesOf(picture).map((plane) => plane[Math.round(y) * side + Math.round(x)]!)
}

it.each<[string, Colour, Colour, number]>([
  ['a lamp', [0.88, 0.6, 0.45], [0.72, 0.6, 0.58], 1.3],
  // Nobody can tell what is skin there: its lips are as red as any.
  ['several coloured lamps', [0.9, 0.5, 0.25], [0.42, 0.45, 0.8], 1.1],
  ['a photo without colours', [0.7, 0.7, 0.7], [0.6, 0.6, 0.6], 1.1],
])('takes the colour of %s off the skin, but not off the lips', (_name, left, right, redder) => {
  const skin: Colour = [0.8, 0.62, 0.52]
  const isGrey = left[0] === left[2]
  const lamps = painted((x, isLip) =>
    isLip ? (isGrey ? [0.4, 0.4, 0.4] : [0.7, 0.1, 0.12]) : x < side / 2 ? left : right,
  )
  const picture = onSkin(lamps, skin)
  // Both cheeks, the forehead beside its middle, the chin right below the lips.
  for (const place of [205, 425, 69, 299, 201, 421])
    for (const [channel, value] of coloursAt(picture, place).entries())
      expect(Math.abs(value - skin[channel]!)).toBeLessThan(0.1)
  const [red, green] = coloursAt(picture, 85)
  expect(red! / green!).toBeGreaterThan((skin[0] / skin[1]) * redder)
})

it('brings no shade of another lamp onto the cheeks', () => {
  const skin: Colour = [0.45, 0.3, 0.22]
  const dark = painted((x) => (x < side / 2 ? [0.3, 0.25, 0.24] : [0.8, 0.62, 0.52]))
  const result = onSkin(dark, skin)
  for (const place of [205, 425, 101, 330, 117, 346])
    for (const [channel, value] of coloursAt(result, place).entries())
      expect(Math.abs(value - skin[channel]!)).toBeLessThan(0.07)
})

it('gives each place the colour that the head shows where it is as bright', () => {
  const [bright, shaded]: Colour[] = [
    [0.8, 0.72, 0.68],
    [0.5, 0.3, 0.2],
  ]
  // The new face is lit evenly, the old one from one side, where it is pale.
  const old = painted((x) => (x < side / 2 ? bright! : shaded!))
  const even = painted(() => [0.75, 0.55, 0.45])
  const result = onHead(even, old)
  const redness = (index: number) => {
    const [red, , blue] = coloursAt(result, index)
    return red! / blue!
  }
  expect(redness(205)).toBeLessThan(1.5)
  expect(redness(425)).toBeGreaterThan(2)
})

it('gives spotted skin no other colours than the head has', () => {
  const skin: Colour = [0.8, 0.62, 0.52]
  const spotted = painted((x) => (x % 8 < 4 ? [0.9, 0.66, 0.6] : [0.6, 0.32, 0.24]))
  const { x, y } = face.at(205)
  const row = Array.from({ length: 16 }, (_, step) => Math.round(y) * side + Math.round(x) - 8 + step)
  const spreadOf = ({ red, blue }: Picture) => {
    const hues = row.map((at) => red[at]! / blue[at]!)
    return Math.max(...hues) / Math.min(...hues) - 1
  }
  expect(spreadOf(onSkin(spotted, skin))).toBeLessThan(spreadOf(spotted) * 0.4)
})

it('gives reddened eyes white whites and no red irises', () => {
  const skin: Colour = [0.8, 0.62, 0.52]
  const eye = filled(side, side, pointsAt(face.landmarks, leftEye))
  const reddened = painted(() => skin)
  for (const [channel, plane] of planesOf(reddened).entries())
    for (let at = 0; at < plane.length; at++)
      if (eye[at]! > 0.5) plane[at] = (at % side < face.at(159).x ? [0.3, 0.1, 0.08] : [0.95, 0.6, 0.55])[channel]!
  const result = onSkin(reddened, skin)
  const inner = filled(side, side, grown(pointsAt(face.landmarks, leftEye), 0.6))
  const reds = result.red.map((red, at) => (inner[at]! > 0.99 ? red / result.green[at]! : 0))
  expect(Math.max(...reds)).toBeLessThan((1.25 * skin[0]) / skin[1])
})

it('lifts black wells around the eyes and the shadow of a nose towards the skin', () => {
  const skin: Colour = [0.8, 0.62, 0.52]
  const picture = painted(() => skin)
  const wells = [28, 258, 164]
  for (const { x, y } of wells.map(face.at))
    for (const plane of planesOf(picture))
      for (let at = 0; at < plane.length; at++)
        if (Math.hypot((at % side) - x, Math.floor(at / side) - y) < 5) plane[at]! *= 0.12
  const result = onSkin(picture, skin)
  for (const well of wells) expect(coloursAt(result, well)[1]).toBeGreaterThan(skin[1] * 0.33)
})
