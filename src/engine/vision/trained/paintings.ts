import type { Box } from '@/engine/vision/seen'
import type { NamedThing } from '@/engine/vision/trained/namedThings'
import { likenessAt } from '@/engine/vision/trained/naming'
import type { Sessions } from '@/engine/vision/trained/session'
import { boxAround, everywhere, type Shape, shapesIn, shared } from '@/engine/vision/trained/shapes'
import { answerSizeOf, type SeenPicture } from '@/engine/vision/trained/tapModel'
import type { Pixels } from '@/platform/codec'

/** In shares of the picture. */
const [smallest, largest] = [0.003, 0.3]
/** It fills so much of what its corners span, and reads as one thing so surely. */
const [square, sure] = [0.9, 0.65]
/** What is so surely furniture has corners, too. */
const furnished = 0.3
const mostInside = 0.8
/** With its frame and a white border it is at most so many times larger, and nearly as square. */
const [mostFrame, mostlySquare] = [2.6, 0.8]
const mostUneven = 0.15

/**
 * Pictures on a wall, the largest first. They show anything, so their form tells them from what else hangs or stands there;
 * `furniture` are the kinds that have the same form.
 */
export async function paintingsIn(
  picture: Pixels,
  seenPicture: SeenPicture,
  furniture: ReadonlySet<number>,
  sessions: Sessions,
): Promise<NamedThing[]> {
  const { width, height } = answerSizeOf(seenPicture)
  const scale = picture.width / width
  const found: NamedThing[] = []
  const shapes = await shapesIn(seenPicture, sessions, everywhere(seenPicture))
  for (const shape of shapes.sort((one, other) => other.area - one.area)) {
    if (shape.worth < sure || !isFramed(shape, width, height)) continue
    // What is painted on it is a part of it.
    if (found.some((other) => shared(shape, other) > mostInside)) continue
    const { x, y, width: wide, height: high } = boxAround(shape.inside, width)
    const box = { x: x * scale, y: y * scale, width: wide * scale, height: high * scale }
    if ((await likenessAt(picture, box, furniture, sessions)) < furnished) found.push({ ...shape, like: shape.worth })
  }
  // Something may stand before a corner of the frame.
  return found.map((painting) => {
    const frame = shapes.find(
      (shape) =>
        shape.area > painting.area &&
        shape.area < mostFrame * painting.area &&
        shared(shape, painting) > 0.95 &&
        isAround(boxAround(shape.inside, width), boxAround(painting.inside, width)) &&
        squarenessOf(shape, width) > mostlySquare,
    )
    return frame ? { ...painting, ...frame } : painting
  })
}

/** Whether it has four corners, straight sides, and ends within the picture, except above. */
export function isFramed(shape: Shape, width: number, height: number): boolean {
  const { inside, area } = shape
  if (area < smallest * inside.length || area > largest * inside.length) return false
  const box = boxAround(inside, width)
  if (!box.x || box.x + box.width >= width || box.y + box.height >= height) return false
  return squarenessOf(shape, width) > square
}

/** A frame is as wide on the left as on the right, and above as below. */
function isAround(outer: Box, inner: Box): boolean {
  const isEven = (before: number, after: number, size: number) => Math.abs(before - after) < mostUneven * size
  const [left, top] = [inner.x - outer.x, inner.y - outer.y]
  return (
    isEven(left, outer.width - inner.width - left, inner.width) &&
    isEven(top, outer.height - inner.height - top, inner.height)
  )
}

/** How much of a shape and of what its four corners span is the same. */
function squarenessOf({ inside, area }: Shape, width: number): number {
  const places = Array.from(inside.keys()).filter((at) => inside[at])
  const pointOf = (at: number) => ({ x: at % width, y: Math.floor(at / width) })
  const corner = (right: number, down: number) => {
    const reach = (at: number) => right * pointOf(at).x + down * pointOf(at).y
    return pointOf(places.reduce((one, other) => (reach(other) > reach(one) ? other : one)))
  }
  const corners = [corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)]
  const sides = corners.map((from, index) => ({ from, to: corners[(index + 1) % 4]! }))
  const isWithin = ({ x, y }: { x: number; y: number }) =>
    sides.every(({ from, to }) => (to.x - from.x) * (y - from.y) - (to.y - from.y) * (x - from.x) >= 0)
  const box = boxAround(inside, width)
  let [spanned, both] = [0, 0]
  for (let y = box.y; y < box.y + box.height; y++)
    for (let x = box.x; x < box.x + box.width; x++) {
      if (!isWithin({ x, y })) continue
      spanned++
      both += inside[y * width + x]!
    }
  return both / (area + spanned - both)
}
