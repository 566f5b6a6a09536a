import type { Scene } from '@/engine/vision/fill/material'
import { reducedMask, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
import type { Sessions } from '@/engine/vision/trained/session'
import { answerSizeOf, answersTo, pieceUnder, seen, worthOf } from '@/engine/vision/trained/tapModel'
import { sumOf } from '@/platform/numbers'

/** So many taps lie side by side in a hole. */
const taps = 3
/** A thing of its own is told so surely, takes up so much of the hole, and lies in it by so much. */
const [sure, leastThing, mostlyInside] = [0.6, 0.02, 0.9]

/** So much of the outline of a shred or a gap was cut; a stone that was copied as a whole has its own. */
const mostlyCut = 0.55

/**
 * How much of a filled hole shows things that end with it, from 0 to 1: whatever is behind something that was taken away goes
 * on beside it, so these are copies, shreds, and gaps in what should be whole. `seams` tell where they may have been cut.
 */
export async function strangersIn(
  { width, height, colours, wanted }: Scene,
  sessions: Sessions,
  seams?: Uint8Array,
): Promise<number> {
  const data = new Uint8ClampedArray(wanted.length * 4).fill(255)
  for (let at = 0; at < wanted.length; at++) for (let c = 0; c < 3; c++) data[at * 4 + c] = colours[at * 3 + c]!
  const picture = { width, height, data }
  const { width: across, height: down } = answerSizeOf(picture)
  const mask = Uint8ClampedArray.from(wanted, (value) => value * 255)
  const hole = reducedMask(mask, width, wholeOf(picture), across, down)
  const size = sumOf(hole)
  const [near, deep] = [windowMeans(hole, across, down, 2), windowMeans(hole, across, down, 3)]
  const step = Math.max(4, Math.sqrt(size) / taps)
  const look = await seen(picture, sessions)
  const cuts = seams && seamsIn(seams, width, height, across, down)
  const strangers = new Uint8Array(hole.length)
  for (let y = step / 2; y < down; y += step)
    for (let x = step / 2; x < across; x += step) {
      const at = Math.floor(y) * across + Math.floor(x)
      if (deep[at]! < 0.9 || strangers[at]) continue
      const point = [{ x: (x * width) / across, y: (y * height) / down, inside: true }]
      const [, ...readings] = await answersTo(look, point, sessions)
      const best = readings.reduce((one, other) => (worthOf(other) > worthOf(one) ? other : one))
      const thing = pieceUnder(best, look, point)
      const area = sumOf(thing)
      const within = thing.reduce((sum, value, place) => sum + (value && near[place]! > 0 ? 1 : 0), 0)
      if (worthOf(best) < sure || area < leastThing * size || within < mostlyInside * area) continue
      if (cuts && cutShare(thing, cuts, across) < mostlyCut) continue
      for (let place = 0; place < strangers.length; place++) strangers[place]! |= thing[place]!
    }
  return size ? sumOf(strangers) / size : 0
}

/** Seams and what is next to them, in the size of the answers. */
function seamsIn(seams: Uint8Array, width: number, height: number, across: number, down: number): Float32Array {
  const all = new Float32Array(across * down)
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++)
      if (seams[at]) all[Math.floor((y * down) / height) * across + Math.floor((x * across) / width)] = 1
  return windowMeans(all, across, down, 1)
}

function cutShare(thing: Uint8Array, cuts: Float32Array, across: number): number {
  let [outline, cut] = [0, 0]
  for (let at = 0; at < thing.length; at++) {
    if (!thing[at] || [at - 1, at + 1, at - across, at + across].every((next) => thing[next])) continue
    outline++
    if (cuts[at]! > 0) cut++
  }
  return cut / Math.max(1, outline)
}
