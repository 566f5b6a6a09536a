import { type CutFace, mirrored, type TakenFace } from '@server/generator/faces/cutFace'
import { leftEye, lips, mouth, oval, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import { type FaceStudy, turnOf } from '@server/generator/faces/study'
import { inLightOf } from '@server/generator/faces/swapLight'
import { meshed, triangulated } from '@server/generator/pixels/mesh'
import { mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, luminanceOf, merged } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { irises } from '@/engine/vision/faceDetails'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** A face as another head wears it. */
export interface Laid {
  picture: Picture
  shown: Values
  glasses?: Values
}

/** The taken face in the form and the light of its place. */
export function laidFace(cut: CutFace, place: CutFace, covered: Values): Laid {
  const taken: TakenFace = { ...cut, picture: { ...cut.picture, alpha: shownOf(cut) } }
  const [from, to] = [turnOf(taken.face), turnOf(place.face)]
  // Of a head that looks to the other side the wrong cheek is seen.
  const [first, turn] = from * to < 0 && Math.abs(from - to) > 0.12 ? [mirrored(taken), -from] : [taken, from]
  const main = laidOnce(first, place, covered)
  // How much wider a side has to become; one that is hardly seen is better made of the other one.
  const [left, right] = [(0.5 + to) / (0.5 + turn), (0.5 - to) / (0.5 - turn)]
  if (Math.max(left, right) < 1.5) return main
  const other = laidOnce(mirrored(first), place, covered)
  const half = sideOf(place, left > right)
  const joinedValues = (one: Values, two: Values) => one.map((value, at) => mix(value, two[at]!, half[at]!))
  const [red, green, blue] = planesOf(main.picture).map((plane, channel) =>
    joinedValues(plane, planesOf(other.picture)[channel]!),
  ) as [Values, Values, Values]
  return {
    picture: { ...main.picture, red, green, blue },
    shown: joinedValues(main.shown, other.shown),
    glasses: main.glasses,
  }
}

/** 1 on one side of the face, 0 on the other. */
function sideOf({ picture: { width, height }, face }: CutFace, isLeft: boolean): Values {
  const middle = [10, 151, 9, 8, 168, 6, 197, 195, 5, 4, 1, 2, 164, 0, 17, 18, 200, 199, 175, 152]
  const side = isLeft ? -1.5 : 1.5
  const outline = [
    face.from(10, 0, -1),
    ...pointsAt(face.landmarks, middle),
    face.from(152, 0, 1),
    face.from(152, side, 1),
    face.from(10, side, -1),
  ]
  return filled(width, height, outline, face.size * 0.025)
}

function laidOnce(taken: TakenFace, { picture: like, face, outlines }: CutFace, covered: Values): Laid {
  const { width, height } = like
  const [from, to] = unfolded(meshPoints(taken.face), meshPoints(face))
  const laid = meshed(taken.picture, from, to, width, height)
  const open = combine(laid.alpha!, covered, (value, hidden) => clamp(value) * smoothStep(hidden, 0.3, 0))
  const { picture: lit, seen } = inLightOf(laid, like, face, outlines.eyes, open)
  const cover = blurred(laid.alpha!, width, height, face.size * 0.02)
  const shown = combine(cover, seen, (value, light) => smoothStep(value, 0.55, 1) * light)
  const picture = asFine(lit, like, open)
  if (!taken.glasses) return { picture: filledAround(picture, like), shown }
  const frame = meshed({ ...taken.picture, alpha: taken.glasses }, from, to, width, height).alpha!
  const alpha = merged(laid.alpha!, frame)
  return { picture: filledAround({ ...picture, alpha }, like), shown, glasses: frame }
}

/** What of the taken face can be shown: 0 where hair, a hat or its shadow lies on the forehead. */
function shownOf({ picture, face, outlines, covered }: CutFace): Values {
  const { width, height } = picture
  const hidden = blurred(covered, width, height, face.size * 0.05)
  // Between strands of a fringe there are only scraps of a forehead.
  const fringe = blurred(covered, width, height, face.size * 0.14)
  const brows = blurred(outlines.brows, width, height, face.size * 0.012)
  const open = bareForehead(picture, face)
  const start = face.at(9)
  const shown = hidden.map((value, at) => {
    const above = -(((at % width) - start.x) * face.down.x + (Math.floor(at / width) - start.y) * face.down.y)
    const scraps = smoothStep(above / face.size, -0.02, 0.06) * smoothStep(fringe[at]!, 0.1, 0.25)
    return smoothStep(value, 0.14, 0.01) * open[at]! * (1 - scraps * (1 - smoothStep(brows[at]!, 0, 0.3)))
  })
  // An eye close to hair comes along as a whole: half of it would meet half of the other's.
  const eyes = blurred(outlines.eyes, width, height, face.size * 0.025)
  return combine(blurred(shown, width, height, face.size * 0.015), eyes, (value, eye) =>
    Math.max(value, smoothStep(eye, 0.15, 0.45)),
  )
}

function bareForehead(picture: Picture, face: FaceStudy): Values {
  const { width, height } = picture
  const even = blurred(luminanceOf(picture), width, height, face.size * 0.025)
  const start = face.at(9)
  // Of a face at the border this place can lie outside.
  const usual = even[Math.round(clamp(start.y, 0, height - 1)) * width + Math.round(clamp(start.x, 0, width - 1))]!
  const open = new Float32Array(even.length).fill(1)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const above = -((x - start.x) * face.down.x + (y - start.y) * face.down.y) / face.size
      const at = y * width + x
      if (above > 0.03)
        open[at] = mix(1, smoothStep(even[at]! / (usual + 0.01), 0.6, 0.82), smoothStep(above, 0.03, 0.12))
    }
  }
  return blurred(open, width, height, face.size * 0.03)
}

/**
 * The mesh and a ring outside it, so that there is something left to blend with. The irises are among them: a head goes on
 * looking where it looks.
 */
function meshPoints(face: FaceStudy): Point[] {
  const outline = pointsAt(face.landmarks, oval)
  const points = Array.from({ length: 468 }, (_, index) => face.at(index))
  const gaze = [irises.right, irises.left].flatMap(([middle, ...rim]) => {
    if (middle! * 3 >= face.landmarks.length) return []
    const { x, y } = face.at(middle!)
    const radius = Math.max(...rim.map((index) => Math.hypot(face.at(index).x - x, face.at(index).y - y)))
    return [-radius, 0, radius].map((by) => ({ x: x + face.right.x * by, y: y + face.right.y * by }))
  })
  return [...points, ...gaze, ...grown(outline, 1.16).filter((_, index) => index % 2 === 0)]
}

/**
 * Places on a nostril or behind a cheek lie among their neighbours in one picture and far from them in the other. They are
 * left out until no part of the mesh is turned over or torn.
 */
function unfolded(from: Point[], to: Point[]): [Point[], Point[]] {
  const length = ([a, b]: Point[]) => Math.hypot(a!.x - b!.x, a!.y - b!.y) + 0.1
  const zoom = length([from[10]!, from[152]!]) / length([to[10]!, to[152]!])
  let kept = to.map((_, index) => index)
  for (;;) {
    const faults = new Int32Array(to.length)
    for (const corners of triangulated(kept.map((index) => to[index]!))) {
      const places = corners.map((corner) => kept[corner]!)
      const [one, other] = [from, to].map((points) => places.map((index) => points[index]!))
      const isTorn = places.some((_, side) => {
        const ends = (points: Point[]) => [points[side]!, points[(side + 1) % 3]!]
        return length(ends(one!)) > 4 * zoom * length(ends(other!))
      })
      const isTurned = areaOf(one!) * areaOf(other!) < 0
      for (const index of places) if (isTurned || (isTorn && !moving.has(index))) faults[index]!++
    }
    const most = Math.max(...faults)
    if (!most) return [kept.map((index) => from[index]!), kept.map((index) => to[index]!)]
    kept = kept.filter((index) => faults[index]! < most)
  }
}

const areaOf = ([a, b, c]: Point[]): number => (b!.x - a!.x) * (c!.y - a!.y) - (c!.x - a!.x) * (b!.y - a!.y)

/** Lids and lips may open and close. */
const moving = new Set([...leftEye, ...rightEye, ...lips, ...mouth])

/** As sharp and as grainy as the photo that it comes into. */
function asFine(picture: Picture, like: Picture, mask: Values): Picture {
  const { width, height } = picture
  const detailOf = (one: Picture) => {
    const light = luminanceOf(one)
    const even = blurred(light, width, height, 1)
    const fine = combine(light, even, (value, soft) => value - soft)
    // The middle one: brows and lashes are sharp in any photo.
    const some = fine
      .filter((_, at) => mask[at]! > 0.9 && at % 3 === 0)
      .map(Math.abs)
      .sort()
    return { fine, amount: some[some.length >> 1] ?? 0 }
  }
  const [here, there] = [detailOf(picture), detailOf(like)]
  if (here.amount > there.amount * 1.25) {
    const share = clamp(1 - there.amount / here.amount, 0, 0.6)
    return mapPlanes(picture, (plane) => combine(plane, here.fine, (value, fine) => value - fine * share))
  }
  if (there.amount < 0.004 || there.amount < here.amount * 1.25) return picture
  const missing = Math.sqrt(there.amount ** 2 - here.amount ** 2) * 1.5
  const random = randomFrom(7)
  const noise = Float32Array.from(here.fine, () => (random() + random() + random() - 1.5) * 2 * missing)
  const soft = blurred(noise, width, height, 0.5)
  return mapPlanes(picture, (plane) => combine(plane, soft, (value, grain) => clamp(value + grain)))
}

function filledAround(top: Picture, bottom: Picture): Picture {
  const alpha = top.alpha!
  const fill = (plane: Values, other: Values) => plane.map((value, at) => mix(other[at]!, value, clamp(alpha[at]!)))
  return {
    ...bottom,
    red: fill(top.red, bottom.red),
    green: fill(top.green, bottom.green),
    blue: fill(top.blue, bottom.blue),
  }
}
