import { windowMeans } from '@/engine/vision/trained/colourFit'
import { filledHoles } from '@/engine/vision/trained/pieces'
import { sumOf } from '@/platform/numbers'

/** Colours are sorted in so many steps for each channel. */
const steps = 12
/** So many of the commonest colours can be that of a title. */
const mostTried = 8
/** A title takes up at least so much of the marks. */
const leastShare = 0.06
/** Around the marks its colour is rarer than inside by this much. */
const rarer = 0.3
/** How far colours of one title lie apart, over all channels together. */
const spread = 0.16
/** Printed colours hardly change from one place to the next. */
const [even, mostlyEven] = [0.03, 0.6]

/** Letters end at once: so many pixels on, the colour differs by so much, nearly everywhere on their outline. */
const [edge, step, mostlyCut] = [3, 0.15, 0.8]
/** What stands on a ground differs from what lies around it by so much. */
const contrast = 0.3

/**
 * Large letters in one even colour that only the marks have: 1 in them, 0 elsewhere. Null when there are none with strokes
 * wider than `stroke`, which is in pixels.
 */
export function titleIn(
  data: Uint8ClampedArray,
  marked: Float32Array,
  width: number,
  height: number,
  stroke: number,
): Float32Array | null {
  const counts = new Map<number, number>()
  const binAt = (at: number) =>
    [0, 1, 2].reduce((bin, channel) => bin * steps + Math.floor((data[at * 4 + channel]! * steps) / 256), 0)
  let area = 0
  for (let at = 0; at < marked.length; at++) {
    if (!marked[at]) continue
    area++
    const bin = binAt(at)
    counts.set(bin, (counts.get(bin) ?? 0) + 1)
  }
  const near = windowMeans(marked, width, height, stroke * 3)
  const beside = near.map((value, at) => (value > 0 && !marked[at] ? 1 : 0))
  const besideArea = sumOf(beside)

  for (const [bin] of [...counts].sort((one, other) => other[1] - one[1]).slice(0, mostTried)) {
    const colour = [0, 0, 0]
    let count = 0
    for (let at = 0; at < marked.length; at++) {
      if (!marked[at] || binAt(at) !== bin) continue
      count++
      for (let channel = 0; channel < 3; channel++) colour[channel]! += data[at * 4 + channel]!
    }
    const away = (at: number, other: (channel: number) => number) =>
      [0, 1, 2].reduce((sum, channel) => sum + Math.abs(data[at * 4 + channel]! - other(channel)), 0) / 255
    let [inside, outside, same] = [0, 0, 0]
    const letters = marked.map((value, at) => {
      if ((!value && !beside[at]) || away(at, (channel) => colour[channel]! / count) > spread) return 0
      if (!value) {
        outside++
        return 0
      }
      inside++
      if (away(at, (channel) => data[at * 4 + 4 + channel] ?? 0) < even) same++
      return 1
    })
    if (inside < area * leastShare || same < inside * mostlyEven) continue
    if (outside / Math.max(1, besideArea) > (rarer * inside) / area) continue
    if (!isCut(data, letters, width, height) || isGround(data, letters, width, height)) continue
    const deep = windowMeans(letters, width, height, Math.max(1, Math.round(stroke / 2)))
    if (deep.filter((value) => value > 0.95).length > inside * 0.1) return letters
  }
  return null
}

/** Whether a shape has a sharp outline, as printed letters have and skin or water never do. */
function isCut(data: Uint8ClampedArray, shape: Float32Array, width: number, height: number): boolean {
  let [outline, sharp] = [0, 0]
  for (let y = edge; y < height - edge; y++) {
    for (let x = edge, at = y * width + edge; x < width - edge; x++, at++) {
      if (!shape[at]) continue
      for (const way of [1, -1, width, -width]) {
        if (shape[at + way]) continue
        outline++
        if (apart(data, at - way, at + way * edge) > step) sharp++
      }
    }
  }
  return sharp > outline * mostlyCut
}

/** Whether a shape is what letters stand on: its holes differ from what surrounds it, where those of letters don't. */
function isGround(data: Uint8ClampedArray, shape: Float32Array, width: number, height: number): boolean {
  const inside = Uint8Array.from(shape)
  const whole = filledHoles(inside, width, height, shape.length)
  const near = windowMeans(Float32Array.from(whole), width, height, edge)
  const meanOf = (part: (at: number) => boolean) => {
    const mean = [0, 0, 0]
    let count = 0
    for (let at = 0; at < shape.length; at++) {
      if (!part(at)) continue
      count++
      for (let channel = 0; channel < 3; channel++) mean[channel]! += data[at * 4 + channel]!
    }
    return count ? mean.map((sum) => sum / count / 255) : null
  }
  const holes = meanOf((at) => !!whole[at] && !inside[at])
  const around = meanOf((at) => !whole[at] && near[at]! > 0)
  return (
    !!holes && !!around && holes.reduce((sum, value, index) => sum + Math.abs(value - around[index]!), 0) > contrast
  )
}

const apart = (data: Uint8ClampedArray, one: number, other: number) =>
  [0, 1, 2].reduce((sum, channel) => sum + Math.abs(data[one * 4 + channel]! - data[other * 4 + channel]!), 0) / 255
