import { smallCopy } from '@server/generator/found'
import { objectMasks } from '@server/generator/models/photos'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { partOf } from '@/engine/vision/trained/colourFit'
import { sumOf } from '@/platform/numbers'

/** A thing may go on beyond what was found of it by so much of its size, to each side. */
const beyond = 0.3
/** The whole thing holds so much of what was found, and is larger by less than this. */
const [holds, mostMore] = [0.92, 0.4]

/** All of a thing that is to go: what was found of a glass may lack its foot, and of a spoon the handle. */
export async function allOf(picture: Picture, found: Values): Promise<Values> {
  const small = await smallCopy(picture)
  const { width, height } = small
  const known = reducedValues(found, picture.width, picture.height, width, height)
  const box = partOf(
    Uint8ClampedArray.from(known, (value) => (value > 0.5 ? 255 : 0)),
    width,
    height,
    0,
  )
  if (!box) return found
  const size = sumOf(known)
  const whole = known.slice()
  for (const [left, top, right, bottom] of [
    [0, 0, 0, 1],
    [0, 1, 0, 0],
    [1, 0, 0, 0],
    [0, 0, 1, 0],
  ] as const) {
    const x = Math.max(0, box.x - left * beyond * box.width)
    const y = Math.max(0, box.y - top * beyond * box.height)
    const until = Math.min(width, box.x + box.width * (1 + right * beyond))
    const end = Math.min(height, box.y + box.height * (1 + bottom * beyond))
    for (const reading of await objectMasks(small, [], { x, y, width: until - x, height: end - y })) {
      const both = reading.reduce((sum, value, at) => sum + Math.min(value, known[at]!), 0)
      if (both < holds * size || sumOf(reading) - both > mostMore * size) continue
      for (let at = 0; at < whole.length; at++) whole[at] = Math.max(whole[at]!, reading[at]!)
      break
    }
  }
  const all = stretchedValues(whole, width, height, picture.width, picture.height)
  return found.map((value, at) => Math.max(value, all[at]!))
}
