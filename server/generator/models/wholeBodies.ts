import { objectMasks } from '@server/generator/models/photos'
import { bodyModels, visionModels } from '@server/generator/models/visionModels'
import { cropped, type Picture, toPixels, type Values } from '@server/generator/pixels/picture'
import { blurred, merged } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { type Body, findPeopleByBody } from '@/engine/film/faces/bodyLooks'
import type { Box } from '@/engine/vision/seen'
import { wholeOf } from '@/engine/vision/trained/colourFit'
import { sumOf } from '@/platform/numbers'

/** Fingers, hair and shoes go on beyond the joints by so much, in shares of somebody's size; and so much around them is seen. */
const [beyond, around] = [0.08, 0.4]
/** So many of the joints lie on somebody, or so close beside, in shares of their size. */
const [leastHeld, beside] = [0.8, 0.02]
/** A bicycle goes on below its rider by so much, in shares of their height; both together hold the rider, and are not much larger. */
const [ridden, holdsThem, mostMore] = [0.2, 0.92, 1.3]
/** So surely somebody is seen where a head is, or so many places beside it. */
const [surelySomebody, headReach] = [0.85, 4]
/** Two looks at the same person see their hips so near each other, in shares of what is looked at. */
const samePerson = 0.2

interface WholeBody {
  mask: Values
  head: Box
}

/** Everybody whose joints are seen, from the fingers of arms that are held up to the shoes; else those who are tiny. */
export async function wholeBodies(picture: Picture): Promise<WholeBody[]> {
  const found: WholeBody[] = []
  for (const closeBy of [false, true]) {
    for (const body of await bodiesIn(picture, closeBy)) {
      const mask = await maskOf(picture, body)
      const size = Math.max(body.size, 1)
      const { x, y } = body.head
      if (mask) found.push({ mask, head: { x: x - size / 2, y: y - size / 2, width: size, height: size } })
    }
    if (found.length) break
  }
  return found
}

/** Who is seen by the body, and has a head. */
export async function bodiesIn(picture: Picture, closeBy = false): Promise<Body[]> {
  const bodies = await seenTwice(picture, closeBy)
  return closeBy || !bodies.length ? bodies : withHeads(picture, bodies)
}

/** Whether a place still shows a body, and none of `others`: of somebody who was taken away only in part. */
export async function showsBodyOn(picture: Picture, place: Values, others: readonly Values[]): Promise<boolean> {
  const { width, height } = picture
  const near = blurred(place, width, height, Math.max(2, Math.sqrt(sumOf(place)) / 4))
  const isThere = (body: Body) => {
    const places = shownOf(picture, body).map(({ x, y }) => Math.floor(y) * width + Math.floor(x))
    const isOthers = places.filter((at) => others.some((other) => other[at]! > 0.5)).length > places.length / 3
    return !isOthers && places.some((at) => near[at]! > 0.1)
  }
  return (await seenTwice(picture, false)).some(isThere)
}

/** Those of whom at least half is in the picture, and who show in more than one look: a branch passes for somebody only once. */
async function seenTwice(picture: Picture, closeBy: boolean): Promise<Body[]> {
  const looks: Body[][] = []
  for await (const body of findPeopleByBody(toPixels(picture), bodyModels, closeBy)) {
    const { x, y } = body.region
    const same = looks.find(([one]) => Math.hypot(one!.region.x - x, one!.region.y - y) < samePerson * one!.region.size)
    if (same) same.push(body)
    else looks.push([body])
  }
  return looks
    .filter(([body, again]) => again && shownOf(picture, body!).length > body!.joints.length / 2)
    .map(([body]) => body!)
}

/** An armchair has arms, and brown leather the colour of skin; but where its head would be there is none. */
async function withHeads(picture: Picture, bodies: Body[]): Promise<Body[]> {
  const pixels = toPixels(picture)
  const { data, width, height } = await visionModels.findBodies(pixels, wholeOf(pixels))
  const near = (at: number, length: number) =>
    [Math.max(0, at - headReach), Math.min(length - 1, at + headReach)] as const
  return bodies.filter(({ head }) => {
    const [left, right] = near(Math.floor((head.x * width) / picture.width), width)
    const [top, bottom] = near(Math.floor((head.y * height) / picture.height), height)
    for (let y = top; y <= bottom; y++)
      for (let x = left; x <= right; x++) if (data[y * width + x]! > surelySomebody) return true
    return false
  })
}

const isIn = ({ width, height }: Picture, { x, y }: Point) => x >= 0 && y >= 0 && x < width && y < height
const shownOf = (picture: Picture, { joints }: Body): Point[] => joints.filter((joint) => isIn(picture, joint))

async function maskOf(picture: Picture, body: Body): Promise<Values | null> {
  const shown = shownOf(picture, body)
  const sides = (room: number) => {
    const [xs, ys] = [shown.map(({ x }) => x), shown.map(({ y }) => y)]
    const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)]
    const more = room * Math.max(right - left, bottom - top)
    const [x, y] = [Math.max(0, Math.floor(left - more)), Math.max(0, Math.floor(top - more))]
    const [end, low] = [Math.min(picture.width, right + more), Math.min(picture.height, bottom + more)]
    return { x, y, width: Math.ceil(end - x), height: Math.ceil(low - y) }
  }
  const [box, place] = [sides(beyond), sides(around)]
  const part = cropped(picture, place.x, place.y, place.width, place.height)
  const { joints } = body
  const [chest, hips] = [middleOf(joints, 11, 12), middleOf(joints, 23, 24)]
  const taps = [middle(chest, hips), hips]
    .filter((tap) => isIn(picture, tap))
    .map(({ x, y }) => ({ x: x - place.x, y: y - place.y, inside: true }))
  const readings = await objectMasks(part, taps, { ...box, x: box.x - place.x, y: box.y - place.y })
  const reach = Math.max(1, beside * Math.max(box.width, box.height))
  const held = (mask: Values) => {
    const near = blurred(mask, part.width, part.height, reach)
    const isOn = ({ x, y }: Point) => near[Math.floor(y - place.y) * part.width + Math.floor(x - place.x)]! > 0.1
    return shown.filter(isOn).length / shown.length
  }
  const own = readings.find((mask) => held(mask) > leastHeld)
  if (!own || !sumOf(own)) return null
  const lower = { ...box, height: Math.min(picture.height - box.y, box.height * (1 + ridden)) }
  const further = await objectMasks(part, taps, { ...lower, x: lower.x - place.x, y: lower.y - place.y })
  const isMore = (mask: Values) => {
    const both = sumOf(mask.map((value, at) => Math.min(value, own[at]!)))
    return both > holdsThem * sumOf(own) && sumOf(mask) < mostMore * sumOf(own)
  }
  // White shoes may be missing, and the bicycle.
  const all = merged(own, ...[...readings, ...further].filter(isMore))
  const whole = new Float32Array(picture.width * picture.height)
  for (let row = 0; row < part.height; row++)
    whole.set(all.subarray(row * part.width, (row + 1) * part.width), (place.y + row) * picture.width + place.x)
  return whole
}

const middle = (one: Point, other: Point): Point => ({ x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 })
const middleOf = (joints: readonly Point[], one: number, other: number) => middle(joints[one]!, joints[other]!)
