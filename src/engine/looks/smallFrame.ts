import { coloursOf } from '@/engine/looks/planes'
import type { FramePart } from '@/platform/browser/correctedFrame'
import { exposedSignals } from '@/platform/browser/exposure'
import type { FrameCorrection } from '@/platform/camera'

/** One value of each pixel, or of each four but for light; `step` bytes lie from one to the next. */
interface Plane {
  readonly offset: number
  readonly stride: number
  readonly step: number
}

/** Where the three planes of a frame lie in its bytes; null for a frame that lies in no memory, or otherwise. */
export function planesIn(format: string | null, places: readonly PlaneLayout[]): readonly [Plane, Plane, Plane] | null {
  const [light, one, two] = places
  const plane = ({ offset, stride }: PlaneLayout, step = 1, from = 0): Plane => ({
    offset: offset + from,
    stride,
    step,
  })
  if (format === 'I420' && light && one && two) return [plane(light), plane(one), plane(two)]
  if (format === 'NV12' && light && one) return [plane(light), plane(one, 2), plane(one, 2, 1)]
  return null
}

/**
 * Makes a part of a frame small, with red, green and blue: each pixel is the mean of four places that it covers. Where no
 * graphics card does it, browsers give the whole frame its colours first, which takes longer than everything else.
 */
export function smallFrame(
  bytes: Uint8Array,
  [light, blue, red]: readonly [Plane, Plane, Plane],
  colorSpace: Pick<VideoColorSpaceInit, 'matrix' | 'fullRange'>,
  part: FramePart,
  { mirrored, gain }: FrameCorrection,
  { data, width, height }: ImageData,
): void {
  const { colours, black } = coloursOf(colorSpace)
  const [bright, , , , greenOfBlue, blueOfBlue, redOfRed, greenOfRed] = colours as Nine
  const columns = placesAlong(part.x, part.width, width)
  const rows = placesAlong(part.y, part.height, height)
  if (mirrored) columns.reverse()
  let to = 0
  for (let y = 0; y < 2 * height; y += 2) {
    const [upper, lower] = [rows[y]!, rows[y + 1]!]
    const [lights, lightsBelow] = [light.offset + upper * light.stride, light.offset + lower * light.stride]
    const [blues, bluesBelow] = [blue.offset + (upper >> 1) * blue.stride, blue.offset + (lower >> 1) * blue.stride]
    const [reds, redsBelow] = [red.offset + (upper >> 1) * red.stride, red.offset + (lower >> 1) * red.stride]
    for (let x = 0; x < 2 * width; x += 2) {
      const one = columns[x]!
      const other = columns[x + 1]!
      const [tint, otherTint] = [(one >> 1) * blue.step, (other >> 1) * blue.step]
      const sum =
        bytes[lights + one]! + bytes[lights + other]! + bytes[lightsBelow + one]! + bytes[lightsBelow + other]!
      const b = 0.5 * (bytes[blues + tint]! + bytes[bluesBelow + otherTint]!) - 128
      const r = 0.5 * (bytes[reds + tint]! + bytes[redsBelow + otherTint]!) - 128
      const grey = bright * (0.25 * sum - 255 * black[0])
      data[to] = grey + redOfRed * r
      data[to + 1] = grey + greenOfBlue * b + greenOfRed * r
      data[to + 2] = grey + blueOfBlue * b
      data[to + 3] = 255
      to += 4
    }
  }
  if (gain === 1) return
  const exposed = exposedSignals(gain)
  for (let at = 0; at < data.length; at++) if (at % 4 !== 3) data[at] = exposed[data[at]!]!
}
type Nine = [number, number, number, number, number, number, number, number, number]

/** Two places for each pixel along one side. */
const placesAlong = (start: number, length: number, pixels: number): Uint16Array =>
  Uint16Array.from({ length: 2 * pixels }, (_, at) => start + ((at + 0.5) * length) / (2 * pixels))
