import { type Seen, type Shown, seenSide } from '@/engine/vision/fill/material'
import { small, strangenessIn, strangeSide } from '@/engine/vision/fill/strange'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import { sumOf } from '@/platform/numbers'

const count = seenSide * seenSide

export type Ask = (seen: Shown) => Promise<Float32Array[]>

/** So often what is strange about a fill is thought over. */
const rounds = 2
/** Nobody notices what is less strange than this, and of the rest the stranger half is thought over. */
const unnoticed = 0.047
/** What lies further apart than this is as different as can be. */
const mostApart = 0.24

/** In the dark nothing of a room is seen. */
const black = 0.12
/** Of two thoughts the softer one has to be better by so much. */
const soft = 1.1
/** Doubts of so much, from 0 to 1 in colours, make a fill a guess. */
const guess = 0.17

interface Thought {
  colours: Float32Array[]
  /** How little the thoughts agreed, and how strange the best of them was: from 0 on; above 1 it is a guess. */
  doubt: number
}

/**
 * What the network thinks that the hole shows. Into large holes it also paints things that never were there: each time other
 * ones. So it is asked in several ways, the likeliest thought is kept, and what is still strange about it is asked again.
 */
export async function thoughtOver({ colours, known, wanted }: Seen, ask: Ask): Promise<Thought> {
  const strangenessOf = strangenessIn(known, wanted)
  let [seen, open] = [{ colours, known } as Shown, wanted]
  let doubt = 0
  for (let round = 0; round < rounds; round++) {
    const thoughts = [await ask(seen), await inMirror(seen, ask)]
    for (const times of round ? [] : [1.5, 2.25]) thoughts.push(await fromAfar(seen, ask, times, middleOf(open)))
    const hole = small(open)
    const all = thoughts.map((thought) => ({ thought, strange: strangenessOf(thought), seen: thought.map(small) }))
    const judged = all.map((one) => {
      const apart = all
        .filter((other) => other !== one)
        .map((other) => apartIn(hole, one.seen, other.seen))
        .sort((a, b) => a - b)
      // What is seen from afar is soft.
      const softness = all.indexOf(one) > 1 ? soft : 1
      return { ...one, worth: softness * (1.5 * one.strange.mean + (apart[0]! + (apart[1] ?? apart[0]!)) / 2) }
    })
    const best = judged.reduce((best, one) => (one.worth < best.worth ? one : best))
    // What is black in the end was never worth a thought.
    const light = sumOf(hole.map((value, at) => value * best.seen[1]![at]!)) / (sumOf(hole) + 1e-6)
    if (!round) doubt = best.worth / guess
    else if (light < black) doubt = Math.min(doubt, best.worth / guess)
    const again = openAgain(best.strange.places, wanted)
    seen = { colours: best.thought, known: known.map((value, at) => (value || (wanted[at] && !again[at]) ? 1 : 0)) }
    open = again
    if (!sumOf(again)) break
  }
  return { colours: seen.colours, doubt }
}

/** Of two quick thoughts the one that looks more like the rest of the picture. */
export async function likelierThought({ colours, known, wanted }: Seen, ask: Ask): Promise<Float32Array[]> {
  const strangenessOf = strangenessIn(known, wanted)
  const seen = { colours, known }
  const [one, other] = [await ask(seen), await inMirror(seen, ask)]
  return strangenessOf(other).mean < strangenessOf(one).mean ? other : one
}

function openAgain(strange: Float32Array, wanted: Uint8Array): Uint8Array {
  const inHole = strange.filter((value) => value > 0).sort()
  const least = Math.max(unnoticed, inHole[inHole.length >> 1] ?? 0)
  const near = windowMeans(
    strange.map((value) => (value > least ? 1 : 0)),
    strangeSide,
    strangeSide,
    1,
  )
  const times = seenSide / strangeSide
  return wanted.map((value, at) =>
    value && near[Math.floor(at / seenSide / times) * strangeSide + Math.floor((at % seenSide) / times)]! > 0 ? 1 : 0,
  )
}

function apartIn(hole: Float32Array, one: Float32Array[], other: Float32Array[]): number {
  let [sum, size] = [0, 1e-6]
  for (let at = 0; at < hole.length; at++) {
    if (!hole[at]) continue
    size++
    for (let c = 0; c < 3; c++) sum += Math.min(mostApart, Math.abs(one[c]![at]! - other[c]![at]!)) / 3
  }
  return sum / size
}

async function inMirror({ colours, known }: Shown, ask: Ask) {
  return (await ask({ colours: colours.map(mirrored), known: mirrored(known) })).map(mirrored)
}

function mirrored<Plane extends Float32Array | Uint8Array>(plane: Plane): Plane {
  const result = plane.slice() as Plane
  for (let at = 0; at < result.length; at += seenSide) result.subarray(at, at + seenSide).reverse()
  return result
}

function middleOf(part: Uint8Array): [number, number] {
  let [x, y, size] = [0, 0, 0]
  for (let at = 0; at < part.length; at++)
    if (part[at]) {
      x += at % seenSide
      y += Math.floor(at / seenSide)
      size++
    }
  return size ? [x / size, y / size] : [seenSide / 2, seenSide / 2]
}

/** Seen so many times smaller around the hole, with its own mirror images beyond its borders, the photo has no hole at its edge. */
async function fromAfar({ colours, known }: Shown, ask: Ask, times: number, [x, y]: [number, number]) {
  const fold = (place: number) => {
    const within = ((place % (2 * seenSide)) + 2 * seenSide) % (2 * seenSide)
    return within < seenSide ? within : 2 * seenSide - 1 - within
  }
  const placesFrom = (middle: number) =>
    Array.from({ length: seenSide }, (_, at) => {
      const start = Math.floor(middle + (at - seenSide / 2) * times)
      const end = Math.max(start + 1, Math.floor(middle + (at + 1 - seenSide / 2) * times))
      return Array.from({ length: end - start }, (_, index) => fold(start + index))
    })
  const [columns, rows] = [placesFrom(x), placesFrom(y)]
  const far = { colours: colours.map(() => new Float32Array(count)), known: new Uint8Array(count) }
  for (let at = 0; at < count; at++) {
    const places = rows[Math.floor(at / seenSide)]!.flatMap((row) =>
      columns[at % seenSide]!.map((column) => row * seenSide + column),
    )
    if (!places.every((place) => known[place])) continue
    far.known[at] = 1
    for (const [c, plane] of colours.entries())
      far.colours[c]![at] = places.reduce((sum, place) => sum + plane[place]!, 0) / places.length
  }
  const answer = await ask(far)
  const back = (middle: number) => (place: number) =>
    Math.max(0, Math.min(seenSide - 1.001, (place + 0.5 - middle) / times + seenSide / 2 - 0.5))
  const [across, down] = [back(x), back(y)]
  return answer.map((plane, channel) =>
    plane.map((_, at) => {
      if (known[at]) return colours[channel]![at]!
      const [column, row] = [across(at % seenSide), down(Math.floor(at / seenSide))]
      const [left, top] = [Math.floor(column), Math.floor(row)]
      const place = top * seenSide + left
      const [right, below] = [column - left, row - top]
      const between = (from: number) => plane[from]! + (plane[from + 1]! - plane[from]!) * right
      return between(place) + (between(place + seenSide) - between(place)) * below
    }),
  )
}
