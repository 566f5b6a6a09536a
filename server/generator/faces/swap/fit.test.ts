/*
 * Bends one model face by simple rules, fits such faces onto each other and measures distances
 * between the landmarks that come out. No picture is drawn, as the fit needs landmarks alone. Most
 * bounds are loose, since they ask which way a feature moves and roughly how far.
 */
import { canon } from '@server/generator/characters/face'
import { place } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { fittedOnto, stiffAroundEyes } from '@server/generator/faces/swap/fit'
import { expect, it } from 'vitest'

/**
 * In units of the model, with y pointing up: `faceWith` flips y and z and enlarges by 20, so 1.5
 * here are 30 pixels there.
 */
type Place = readonly [number, number, number]

/** The plain face, changed by a rule. */
const faceWith = (change: (place: Place) => Place): FaceStudy =>
  faceStudy(
    Float32Array.from(
      canon.points.flatMap((point) => change(point as Place)).map((value, at) => (at % 3 ? -value : value) * 20 + 400),
    ),
  )

const plain = faceWith((point) => point)
/**
 * Between landmarks 13 and 14, so that a laugh moves just the lower one and widens the gap by 30
 * pixels.
 */
const lipsY = (canon.points[13]![1] + canon.points[14]![1]) / 2
/** All below the upper lip hangs lower. */
const laughing = faceWith(([x, y, z]) => [x, y < lipsY ? y - 1.5 : y, z])
const gapIn = (places: readonly { y: number }[]) => places[14]!.y - places[13]!.y

it('closes the mouth of a head that laughs, and opens a closed one', () => {
  const gaps = [plain, laughing].map((face) => face.at(14).y - face.at(13).y) as [number, number]
  expect(gapIn(fittedOnto(plain, laughing))).toBeLessThan(gaps[0] + 3)
  expect(gapIn(fittedOnto(laughing, plain))).toBeGreaterThan(gaps[1] * 0.85)
})

it('leaves a head its outline, and spreads the features of a narrow face over a broad one', () => {
  const narrow = faceWith(([x, y, z]) => [x * 0.85, y, z])
  const places = fittedOnto(narrow, plain)
  // On the outline the face's own share falls to zero; zero digits allow less than half a pixel.
  for (const index of [127, 356, place.top, place.leftJaw, place.rightJaw, place.chin]) {
    expect(places[index]!.x).toBeCloseTo(plain.at(index).x, 0)
    expect(places[index]!.y).toBeCloseTo(plain.at(index).y, 0)
  }
  const eyes = (at: (index: number) => { x: number }) => at(place.rightEyeInner).x - at(place.leftEyeInner).x
  expect(eyes((index) => places[index]!)).toBeGreaterThan(eyes(narrow.at) * 1.05)
})

it('leaves a raised brow to the old face', () => {
  const brow = (canon.points[105]![1] + canon.points[52]![1]) / 2
  // One side alone rises, by 16 pixels: `levelled` moves both brows half the difference towards
  // each other.
  const raising = faceWith(([x, y, z]) => [x, x > 0 && Math.abs(y - brow) < 1 ? y + 0.8 : y, z])
  const places = fittedOnto(plain, raising)
  const uneven = (at: (index: number) => { y: number }) => Math.abs(at(105).y - at(334).y)
  expect(uneven((index) => places[index]!)).toBeLessThan(uneven(raising.at) * 0.5)
})

it('leaves the eyes of a face with glasses their distances, however broad the head is', () => {
  const broad = faceWith(([x, y, z]) => [x * 1.3, y, z])
  const places = stiffAroundEyes(plain, fittedOnto(plain, broad))
  const away = (at: (index: number) => { x: number; y: number }, one: number, other: number) =>
    Math.hypot(at(one).x - at(other).x, at(one).y - at(other).y)
  const scales = [
    [33, 263],
    [33, 133],
    [105, 334],
    [159, 6],
  ].map(([one, other]) => away((index) => places[index]!, one!, other!) / away(plain.at, one!, other!))
  // An even enlargement is fine, so the scales are compared with each other and not with 1.
  expect(Math.max(...scales) / Math.min(...scales)).toBeLessThan(1.01)
})
