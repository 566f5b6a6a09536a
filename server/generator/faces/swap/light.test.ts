/*
 * Checks how `inLightOf` relights one painted face to suit the skin of another. Both pictures are
 * painted on the same landmarks, so what differs at a landmark comes from the colours, light and
 * masks that a test chose. The first head passed is the one that changes, the second gives the
 * light, and results are read at single landmarks.
 */
import { canon } from '@server/generator/characters/face'
import { leftEye, lips, pointsAt } from '@server/generator/faces/landmarks'
import { faceStudy } from '@server/generator/faces/study'
import { skinOf } from '@server/generator/faces/swap/areas'
import { inLightOf } from '@server/generator/faces/swap/light'
import { type Colour, emptyPicture, type Picture, planesOf } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { expect, it } from 'vitest'

const side = 240
const face = faceStudy(
  Float32Array.from(canon.points.flatMap(([x, y, z]) => [side / 2 + x * 12, side / 2 - y * 12, -z * 12])),
)
const skin = skinOf(face, side, side)
const eye = filled(side, side, pointsAt(face.landmarks, leftEye), 0)

function painted(colourAt: (at: number) => Colour): Picture {
  const picture = emptyPicture(side, side)
  for (const [channel, plane] of planesOf(picture).entries())
    for (let at = 0; at < plane.length; at++) plane[at] = colourAt(at)[channel]!
  return picture
}
/**
 * Takes the one pixel nearest to a landmark, without averaging, so a painted spot has to cover
 * that rounded place to be seen.
 */
const colourOf = (picture: Picture, index: number) => {
  const { x, y } = face.at(index)
  return planesOf(picture).map((plane) => plane[Math.round(y) * side + Math.round(x)]!)
}

it('takes on the light and the colour of the skin there, and keeps eyes white and freckles dark', () => {
  const [orange, pale]: Colour[] = [
    [0.7, 0.42, 0.2],
    [0.78, 0.62, 0.55],
  ]
  const freckle = face.at(205)
  const isFreckle = (at: number) => Math.hypot((at % side) - freckle.x, Math.floor(at / side) - freckle.y) < 2
  const own = painted((at) =>
    eye[at] ? [0.6, 0.6, 0.6] : (orange!.map((value) => value * (isFreckle(at) ? 0.6 : 1)) as unknown as Colour),
  )
  // Its light falls off to one side.
  const there = painted((at) => pale!.map((value) => value * (1 - (0.3 * (at % side)) / side)) as unknown as Colour)
  const lit = inLightOf({ picture: own, skin }, { picture: there, skin }, face)
  // The light there goes from 1 at the left to 0.7 at the right, so halfway across green should be
  // near 0.62 * 0.85 = 0.527.
  for (const index of [101, 330, 118, 347])
    for (const [channel, value] of colourOf(lit, index).entries())
      expect(Math.abs(value - colourOf(there, index)[channel]!)).toBeLessThan(0.05)
  // Red over blue is 3.5 on the own skin and about 1.42 on the other; the grey eye starts at 1 and
  // may take on only part of that tint.
  const [red, , blue] = colourOf(lit, 159)
  expect(red! / blue!).toBeLessThan(1.25)
  // The freckle was painted at 0.6 of the skin around it, and some of that contrast may be lost,
  // but not most.
  expect(colourOf(lit, 205)[1]! / colourOf(lit, 101)[1]!).toBeLessThan(0.85)
})

it('brings no colours into a grey photo, red lips neither', () => {
  const mouth = filled(side, side, pointsAt(face.landmarks, lips), 0)
  const own = painted((at) => (mouth[at] ? [0.7, 0.2, 0.2] : [0.8, 0.62, 0.52]))
  const lit = inLightOf({ picture: own, skin }, { picture: painted(() => [0.5, 0.5, 0.5]), skin }, face)
  for (const index of [17, 205, 159]) {
    // Red lips start with their channels 0.5 apart, and next to nothing of that may be left.
    const [red, green, blue] = colourOf(lit, index) as [number, number, number]
    expect(Math.max(red, green, blue) - Math.min(red, green, blue)).toBeLessThan(0.02)
  }
})

it('leaves no patch of sun on a cheek, and no veil over the eyes', () => {
  const cheek = face.at(50)
  const isSunny = (at: number) =>
    Math.hypot((at % side) - cheek.x, Math.floor(at / side) - cheek.y) < face.size * 0.12 ? 1.5 : 1
  // Eyes get one fixed grey that `light` doesn't touch, so the patch of sun brightens skin alone.
  const plain = (eyes: number, light: (at: number) => number) =>
    painted((at) => [0.6, 0.45, 0.38].map((value) => (eye[at] ? eyes : value * light(at))) as unknown as Colour)
  const [own, there] = [plain(0.25, isSunny), plain(0.05, () => 1)]
  const lit = inLightOf({ picture: own, skin }, { picture: there, skin }, face)
  expect(colourOf(lit, 50)[1]! / colourOf(lit, 280)[1]!).toBeLessThan(1.3)
  // The eye comes with 0.25 and lies where 0.05 was, so it has to end darker than it came.
  expect(colourOf(lit, 159)[1]!).toBeLessThan(0.22)
})

it('leaves white hairs white and lets nothing glare on fairer skin', () => {
  const lip = face.at(164)
  const isWhite = (at: number) => Math.hypot((at % side) - lip.x, Math.floor(at / side) - lip.y) < face.size * 0.05
  const own = painted((at) => (isWhite(at) ? [0.9, 0.9, 0.9] : [0.6, 0.4, 0.3]))
  const there = { picture: painted(() => [0.6, 0.52, 0.48]), skin }
  const bare = skin.map((value, at) => (isWhite(at) ? 0 : value))
  const [red, green, blue] = colourOf(inLightOf({ picture: own, skin: bare }, there, face), 164)
  // From skin to skin red grows by 0.6 / 0.6 = 1 and blue by 0.48 / 0.3 = 1.6; the same gains on
  // white hair would turn it blue.
  expect(blue! / red!).toBeLessThan(1.03)
  expect(green! / 0.52).toBeGreaterThan(1.2)
  // Green would grow by 0.52 / 0.4 = 1.3, which takes 0.9 to 1.17, beyond white. The hair has to
  // stay brighter than the skin, yet below 0.78.
  expect(green! / 0.52).toBeLessThan(1.5)
})

it('lies on skin of another brightness without a step, though its own light fell off to one side', () => {
  const own = painted(
    (at) => [0.6, 0.45, 0.4].map((value) => value * (1 - (0.5 * (at % side)) / side)) as unknown as Colour,
  )
  const there = painted(() => [0.72, 0.54, 0.48])
  const lit = inLightOf({ picture: own, skin }, { picture: there, skin }, face)
  // Halfway across, the own green is only 0.45 * 0.75 = 0.34, and it falls further to the right;
  // both cheeks must still come near 0.54.
  for (const index of [50, 280, 205, 425]) expect(Math.abs(colourOf(lit, index)[1]! - 0.54)).toBeLessThan(0.08)
})
