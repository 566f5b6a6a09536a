import type { CoarseMask } from '@/engine/vision/refinedMask'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import { piecesOf } from '@/engine/vision/trained/pieces'
import { sumOf } from '@/platform/numbers'

/** What is held has at least this share of who holds it: less, away from them, is a scrap of the room. */
const scrap = 0.012
/** An outline is told to this many places. */
const edge = 2

/** The shape without leaves and cushions that only touch somebody. Where `hair` is loose nobody is seen either. */
export function withoutScraps(shape: CoarseMask, nobody: CoarseMask, hair: Float32Array): CoarseMask {
  const { width, height, data } = shape
  const alone = windowMeans(nobody.data, width, height, edge)
  const loose = windowMeans(hair, width, height, 2 * edge)
  const away = Uint8Array.from(data, (value, at) => (value > 0.1 && alone[at]! > 0.99 && loose[at]! < 0.03 ? 1 : 0))
  const scraps = new Float32Array(data.length)
  const most = scrap * sumOf(data)
  for (const piece of piecesOf(away, width, height)) if (piece.length < most) for (const at of piece) scraps[at] = 1
  const near = windowMeans(scraps, width, height, edge)
  return { width, height, data: data.map((value, at) => (near[at]! > 0 && nobody.data[at]! > 0.5 ? 0 : value)) }
}
