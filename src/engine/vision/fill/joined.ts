import type { Seen } from '@/engine/vision/fill/material'
import type { Montage } from '@/engine/vision/fill/montage'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import { clamp } from '@/platform/numbers'

/** Larger jumps in colour are edges of things, not another light. */
const mostLight = 0.06
const rounds = 120
/** Above 1 the light spreads faster. */
const haste = 1.9
/** Far from all seams a part keeps its own light. */
const own = 4e-4
/** A seam with a larger jump than this is seen, and so far around it is painted anew. */
const [seen, mended] = [0.035, 4]

/**
 * Parts from elsewhere stand in another light. It changes softly from one to the next, and where their seams are still seen
 * the result counts as unknown again.
 */
export function joined({ planes, sources }: Montage, { colours, known }: Seen, side: number): Seen {
  const places: number[] = []
  for (let y = 1; y < side - 1; y++)
    for (let x = 1; x < side - 1; x++) if (sources[y * side + x]) places.push(y * side + x)
  const steps = [1, -1, side, -side]
  const open = new Float32Array(known.length)
  const lit = planes.map((plane, channel) => {
    const photo = colours[channel]!
    const jumps = new Float32Array(places.length * 4)
    const weights = new Float32Array(places.length * 4)
    for (const [index, at] of places.entries()) {
      const from = sources[at]!
      for (const [way, step] of steps.entries()) {
        const other = at + step
        if (!sources[other] && !known[other]) continue
        const to = index * 4 + way
        weights[to] = 1
        if (sources[other] === from) continue
        // What each of the two parts shows on the other's side, as far as the photo has it.
        const [here, there] = [at + sources[other]!, other + from]
        const ways = [
          ...(known[there] ? [photo[there]! - plane[other]!] : []),
          ...(sources[other] && known[here] ? [plane[at]! - photo[here]!] : []),
        ]
        const jump = ways.length ? ways.reduce((sum, value) => sum + value, 0) / ways.length : 1
        jumps[to] = jump
        weights[to] = 1 / (1 + (jump / mostLight) ** 2)
        if (Math.max(...ways.map(Math.abs)) > seen) open[at] = 1
      }
    }
    const change = new Float32Array(plane.length)
    for (let round = 0; round < rounds; round++)
      for (let index = 0; index < places.length; index++) {
        const at = places[index]!
        let [sum, total] = [0, own]
        for (let way = 0; way < 4; way++) {
          const weight = weights[index * 4 + way]!
          sum += weight * (change[at + steps[way]!]! - jumps[index * 4 + way]!)
          total += weight
        }
        change[at]! += haste * (sum / total - change[at]!)
      }
    return plane.map((value, at) => (sources[at] ? clamp(value + change[at]!) : value))
  })
  const near = windowMeans(open, side, side, mended)
  const isDone = known.map((isKnown, at) => (isKnown || (sources[at] && !near[at]) ? 1 : 0))
  return { colours: lit, known: isDone, wanted: isDone.map((value) => 1 - value) }
}
