import { bodyKindsIn, bodyKindsSide as side } from '@/engine/vision/bodyKinds'
import type { CoarseMask } from '@/engine/vision/refinedMask'
import type { Model } from '@/engine/vision/runtime'
import { resized } from '@/engine/vision/sampling'
import type { Box } from '@/engine/vision/seen'
import type { Borders } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** How much each place shows somebody, from 0 to 1, and how much of that is hair, or something worn or carried. */
export interface Bodies extends CoarseMask {
  hair: Float32Array
  things: Float32Array
}

/** What a box shows of people, with hat, bag and shoes; nobody's face has to be seen. */
export async function bodiesIn(picture: Pixels, box: Box, model: Model): Promise<Bodies> {
  const { data } = resized(picture, side, side, box)
  const square = Float32Array.from(
    { length: side * side * 3 },
    (_, at) => data[Math.floor(at / 3) * 4 + (at % 3)]! / 255,
  )
  const { background, hair, things } = await bodyKindsIn(square, model)
  return { width: side, height: side, data: background.map((value) => 1 - value), hair, things }
}

/** The same for a box that may hold no people at all. */
export async function findBodies(picture: Pixels, box: Box, model: Model): Promise<Bodies> {
  const seen = await bodiesIn(picture, box, model)
  let [shown, carried] = [0, 0]
  for (const [at, share] of seen.data.entries()) {
    if (share < 0.5) continue
    shown++
    carried += seen.things[at]!
  }
  // Things that nobody wears or carries, such as berries on a plate, show nobody.
  return carried > shown / 3 ? { ...seen, data: seen.data.fill(0) } : seen
}

/** On how much of each side people go on beyond what was looked at. */
export function cutsOf({ width, height, data }: CoarseMask): Required<Borders> {
  const share = (length: number, valueAt: (place: number) => number) =>
    sumOf(Array.from({ length }, (_, place) => (valueAt(place) > 0.5 ? 1 : 0))) / length
  // The outermost places are less sure.
  const row = (y: number) => share(width, (x) => data[y * width + x]!)
  const column = (x: number) => share(height, (y) => data[y * width + x]!)
  return { top: row(1), right: column(width - 2), bottom: row(height - 2), left: column(1) }
}
