import { centreOf, leftEye, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { stamp } from '@server/generator/pixels/blend'
import { copyOf, cropped, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, luminanceOf, product } from '@server/generator/pixels/values'
import { type Point, readSoft } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The outline of each eye, its corners, and the middle of its iris. */
const eyes = [
  { outline: leftEye, outer: 33, inner: 133, iris: 468 },
  { outline: rightEye, outer: 263, inner: 362, iris: 473 },
] as const
type Eye = (typeof eyes)[number]

/** Where an iris lies on the way from the outer corner of its eye to the inner one. */
function shareOf(face: FaceStudy, { outer, inner, iris }: Eye): number {
  const [start, end, middle] = [face.at(outer), face.at(inner), face.at(iris)]
  const [x, y] = [end.x - start.x, end.y - start.y]
  return ((middle.x - start.x) * x + (middle.y - start.y) * y) / (x * x + y * y)
}

/** How far a face looks to the picture's right, in widths of an eye. */
const asideIn = (face: FaceStudy): number => (shareOf(face, eyes[0]) - shareOf(face, eyes[1])) / 2

/** Eyes that look so much farther aside than those of the head are set anew. */
const mostAside = 0.085
/** An iris is as large on everybody, in widths of an eye. */
const irisRadius = 0.215

/**
 * Whoever looked aside looks where the head looks: an iris that was moved would be torn, and half of it was never seen. Both
 * get their place from the middle of their eyes, so that nobody squints. `laid` lies on the head, whose eyes are in the places
 * of `face`.
 */
export function lookingAs(laid: Picture, face: FaceStudy, from: FaceStudy, to: FaceStudy): Picture {
  if (from.landmarks.length < 478 * 3 || to.landmarks.length < 478 * 3) return laid
  const aside = clamp(asideIn(to), -0.16, 0.16)
  if (Math.abs(asideIn(from) - aside) < mostAside) return laid
  // The rest of the picture would only take time.
  const [one, other] = [face.at(eyes[0].outer), face.at(eyes[1].outer)]
  const around = face.size * 0.2
  const x = Math.max(0, Math.floor(Math.min(one.x, other.x) - around))
  const y = Math.max(0, Math.floor(Math.min(one.y, other.y) - around))
  const width = Math.min(laid.width, Math.ceil(Math.max(one.x, other.x) + around)) - x
  const height = Math.min(laid.height, Math.ceil(Math.max(one.y, other.y) + around)) - y
  const near = faceStudy(face.landmarks.map((value, at) => value - [x, y, 0][at % 3]!))
  const result = copyOf(laid)
  stamp(result, setAnew(cropped(laid, x, y, width, height), near, from, aside), x, y)
  return result
}

function setAnew(laid: Picture, face: FaceStudy, from: FaceStudy, aside: number): Picture {
  const { width, height } = laid
  const seen = eyes.map((eye) => openEye(laid, face, eye, shareOf(from, eye)))
  const colour = irisColour(laid, seen)
  const result = copyOf(laid)
  for (const [index, eye] of seen.entries()) {
    const share = 0.47 + (index ? -aside : aside)
    const white = whiteOf(laid, eye, face)
    const centre = eye.middleAt(share)
    const radius = ((seen[0]!.width + seen[1]!.width) / 2) * irisRadius
    const fibres = noiseFrom(5)
    const size = Math.ceil(eye.width * 0.8)
    const soft = Math.max(0.08, 0.7 / radius)
    for (let y = Math.max(0, Math.floor(eye.centre.y - size)); y < Math.min(height, eye.centre.y + size); y++)
      for (let x = Math.max(0, Math.floor(eye.centre.x - size)); x < Math.min(width, eye.centre.x + size); x++) {
        const at = y * width + x
        const inside = eye.open[at]!
        if (!inside) continue
        const [across, down] = [(x - centre.x) / radius, (y - centre.y) / radius]
        const away = Math.hypot(across, down)
        const iris = smoothStep(away, 1 + soft, 1 - soft)
        // Fibres run from the pupil to the rim, which is darker, and the light from above falls on the lower half.
        const turn = Math.atan2(down, across)
        const fibre = fibres(turn * 9, away * 1.5) - 0.5
        const ring = 1 - 0.5 * smoothStep(away, 0.72, 1)
        const shade = ring * (1 + 0.35 * fibre + 0.3 * down) * mix(0.12, 1, smoothStep(away, 0.34 - soft, 0.42 + soft))
        // A lid and its lashes throw a shade on all below them.
        const lid = mix(0.55, 1, smoothStep(eye.belowLid(x, y), 0, 0.09))
        const gleam = smoothStep(Math.hypot(across + 0.3, down + 0.34), 0.2 + soft, 0.2 - soft) * 0.85
        for (const [channel, plane] of planesOf(result).entries()) {
          const ball = mix(plane[at]!, white[channel]![at]!, eye.old[at]!)
          const own = mix(clamp(colour[channel]! * shade * lid), eye.brightest * 0.95, gleam)
          plane[at] = mix(plane[at]!, mix(ball, own, iris), inside)
        }
      }
  }
  return result
}

interface OpenEye {
  centre: Point
  width: number
  /** What shows between the lids. */
  open: Values
  /** Where the iris was. */
  old: Values
  /** Surely white. */
  white: Values
  brightest: number
  /** The middle between both lids on the way from the outer corner to the inner one. */
  middleAt(share: number): Point
  /** How far a place lies below the upper lid, in widths of the eye. */
  belowLid(x: number, y: number): number
}

function openEye(laid: Picture, face: FaceStudy, { outline, outer, inner }: Eye, share: number): OpenEye {
  const { width, height } = laid
  const [start, end] = [face.at(outer), face.at(inner)]
  const wide = Math.hypot(end.x - start.x, end.y - start.y)
  const points = pointsAt(face.landmarks, outline)
  const along = ({ x, y }: Point) =>
    ((x - start.x) * (end.x - start.x) + (y - start.y) * (end.y - start.y)) / (wide * wide)
  const lids = [outline.slice(0, 9), [outline[0]!, ...outline.slice(8).toReversed()]].map((lid) => lid.map(face.at))
  const lidAt = (lid: number, share: number): Point => {
    const line = lids[lid]!
    const next = clamp(
      line.findIndex((point) => along(point) > share),
      1,
      line.length - 1,
    )
    const [one, other] = [line[next - 1]!, line[next]!]
    const part = clamp((share - along(one)) / (along(other) - along(one) + 1e-6))
    return { x: mix(one.x, other.x, part), y: mix(one.y, other.y, part) }
  }
  const middleAt = (share: number) => {
    const [upper, lower] = [lidAt(0, share), lidAt(1, share)]
    // The upper lid hides more of an iris than the lower one.
    const opening = Math.hypot(lower.x - upper.x, lower.y - upper.y)
    const up = Math.min(irisRadius * wide * 0.96, opening * 0.6)
    return { x: lower.x - face.down.x * up, y: lower.y - face.down.y * up }
  }
  const open = filled(width, height, grown(points, 0.97), Math.max(0.7, wide * 0.02))
  const was = { x: mix(start.x, end.x, share), y: middleAt(share).y }
  const reach = wide * irisRadius * 1.3
  const old = new Float32Array(open.length)
  const white = filled(width, height, grown(points, 0.8), 0)
  for (let at = 0; at < old.length; at++) {
    if (!open[at]) continue
    const away = Math.hypot((at % width) - was.x, Math.floor(at / width) - was.y) / reach
    old[at] = smoothStep(away, 1.1, 0.95)
    if (away < 1.1) white[at] = 0
  }
  const light = luminanceOf(laid)
  const lights = light.filter((_, at) => white[at]! > 0.9).sort()
  const brightest = lights[Math.floor(lights.length * 0.9)] ?? 0.7
  // Lashes and corners are none of it.
  const bright = combine(white, light, (value, own) => value * smoothStep(own / brightest, 0.55, 0.75))
  return {
    ...{ centre: centreOf(points), width: wide, open, old, white: bright, brightest, middleAt },
    belowLid: (x, y) => {
      const lid = lidAt(0, along({ x, y }))
      return ((x - lid.x) * face.down.x + (y - lid.y) * face.down.y) / wide
    },
  }
}

/** The white of an eye goes on where its iris was. In small and dim eyes it passes for skin: it is as bright, but pale. */
function whiteOf(laid: Picture, { white, width: wide, centre, brightest }: OpenEye, face: FaceStudy): Values[] {
  const { width, height } = laid
  const even = (values: Values, spread: number) => blurred(values, width, height, wide * spread)
  const [near, far] = [even(white, 0.08), even(white, 0.3)]
  const planes = planesOf(laid).map((plane) => {
    const known = product(plane, white)
    const [close, broad] = [even(known, 0.08), even(known, 0.3)]
    return plane.map((_, at) =>
      mix(broad[at]! / (far[at]! + 1e-5), close[at]! / (near[at]! + 1e-5), smoothStep(near[at]!, 0.02, 0.2)),
    )
  })
  const cheek = face.from(centre, 0, 0.11)
  const lift = clamp(readSoft(luminanceOf(laid), width, height, cheek.x, cheek.y) / brightest, 1, 1.5)
  return planes.map((plane) =>
    plane.map((value, at) => {
      const [red, green, blue] = [planes[0]![at]!, planes[1]![at]!, planes[2]![at]!]
      const isReddish = smoothStep(red / (blue + 0.01), 1.1, 1.4)
      return clamp(lift * mix(value, (red + green + blue) / 3, 0.8 * isReddish))
    }),
  )
}

/** The middle one of all that both irises show beside pupil and gleams. */
function irisColour(laid: Picture, seen: readonly OpenEye[]): number[] {
  const light = luminanceOf(laid)
  const places = seen.flatMap(({ old, open }) =>
    Array.from(old.keys()).filter((at) => old[at]! > 0.95 && open[at]! > 0.95),
  )
  places.sort((one, other) => light[one]! - light[other]!)
  const middle = places.slice(Math.floor(places.length * 0.4), Math.ceil(places.length * 0.6))
  return planesOf(laid).map((plane) => middle.reduce((sum, at) => sum + plane[at]!, 0) / Math.max(1, middle.length))
}
