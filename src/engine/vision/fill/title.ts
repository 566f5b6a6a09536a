import { windowMeans } from '@/engine/vision/trained/colourFit'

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
  const besideArea = beside.reduce((sum, value) => sum + value, 0)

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
    const deep = windowMeans(letters, width, height, Math.max(1, Math.round(stroke / 2)))
    if (deep.filter((value) => value > 0.95).length > inside * 0.1) return letters
  }
  return null
}
