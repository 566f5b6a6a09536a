import { carried, type Flow, flowBetween, joined } from '@server/generator/motion/flow'
import { type Glance, glancesAt, type Square } from '@server/generator/motion/glances'
import type { Lights } from '@server/generator/motion/lights'
import { type Recent, recognised } from '@server/generator/motion/recognise'
import { type Coarse, extentOf, type StripFrame, squareAround } from '@server/generator/motion/strip'
import type { Subject } from '@server/generator/motion/subject'
import type { Sessions } from '@/engine/vision/trained/session'
import type { Pixels } from '@/platform/codec'

/** Leaves out the largest size of a frame: half of it shows movement as well, in a quarter of the time. */
const finest = 1
/** Whatever moves in a scene, two frames in a row differ by less than this, from 0 to 1. */
const mostChanged = 0.1
const tiles = 2

export interface Followed {
  seconds: number
  mask: Coarse
}

/** What lies between two looks: its frames, the second look among them, and how everything moves to both. */
interface Stretch {
  frames: readonly StripFrame[]
  /** The mask of the first look. */
  from: Coarse
  /** From each frame back to the first look. */
  back: readonly Flow[]
  /** From each frame but the last one on to the second look. */
  on: readonly Flow[]
}

/** Follows a marked thing along `strips`, until they end or another scene begins. */
export async function* followed(
  subject: Subject,
  strips: AsyncIterable<StripFrame[]>,
  sessions: Sessions,
): AsyncGenerator<Followed> {
  const recent: Recent = { looks: [], area: extentOf(subject.mask, subject.small.width).area }
  let light: Lights = subject.lights
  let known = subject.mask
  /** Its end waits for what the next look says. */
  let waiting: Stretch | null = null
  for await (const strip of strips) {
    const cut = strip.findIndex((frame, at) => isCut(at ? strip[at - 1]!.lights : light, frame.lights))
    const scene = cut < 0 ? strip : strip.slice(0, cut)
    // Where everything was in the frame before.
    const steps = scene.map((frame, at) => flowBetween(frame.lights, at ? scene[at - 1]!.lights : light, finest))
    const looks = scene.flatMap((frame, at) => (frame.full ? [at] : []))
    const glances = await glancesOn(scene, looks, known, steps, sessions)
    let start = 0
    for (const [index, look] of looks.entries()) {
      const frames = scene.slice(start, look + 1)
      const back: Flow[] = []
      for (const at of frames.keys()) back.push(at ? joined(steps[start + at]!, back[at - 1]!) : steps[start]!)
      const first = start ? scene[start - 1]!.lights : light
      const [on, whole] = waysOn([first, ...frames.map(({ lights }) => lights)])
      const expected = unclaimedTwice(carried(known, back.at(-1)!), back.at(-1)!, whole)
      const found = await recognised(glances[index]!, frames.at(-1)!, expected, subject, recent, sessions)
      const from: Coarse = waiting ? yield* settled(waiting, known, carried(found, whole)) : known
      waiting = { frames, from, back, on }
      known = found
      start = look + 1
    }
    light = scene.at(-1)?.lights ?? light
    if (cut < 0) continue
    if (waiting) known = yield* settled(waiting, known)
    // Another scene can begin shortly after the last look.
    for (let at = start; at < scene.length; at++) {
      known = carried(known, steps[at]!)
      yield { seconds: scene[at]!.seconds, mask: known }
    }
    return
  }
  if (waiting) yield* settled(waiting, known)
}

/** One run of the encoder for all looks of a strip. */
async function glancesOn(
  scene: readonly StripFrame[],
  looks: readonly number[],
  known: Coarse,
  steps: readonly Flow[],
  sessions: Sessions,
): Promise<Glance[]> {
  let moved = known
  const parts: { picture: Pixels; square: Square }[] = []
  for (const [at, { full, small }] of scene.entries()) {
    moved = carried(moved, steps[at]!)
    if (looks.includes(at)) parts.push({ picture: full!, square: squareAround(moved, small, full!, at + 1) })
  }
  return parts.length ? glancesAt(parts, tiles, sessions) : []
}

/** From each frame but the last one on to the last; the first one's stands alone. */
function waysOn(lights: readonly Lights[]): [between: Flow[], first: Flow] {
  const ways: Flow[] = []
  for (let at = lights.length - 2; at >= 0; at--) {
    const step = flowBetween(lights[at]!, lights[at + 1]!, finest)
    ways.unshift(ways[0] ? joined(step, ways[0]) : step)
  }
  const [first, ...between] = ways
  return [between, first!]
}

/**
 * The masks of a stretch, once the look after it is known: what only one of three looks sees, or misses, is a mistake. The
 * frames between two looks are mixed from both.
 */
function* settled({ frames, from, back, on }: Stretch, seen: Coarse, later?: Coarse): Generator<Followed, Coarse> {
  const earlier = carried(from, back.at(-1)!)
  const found = later ? seen.map((value, at) => middle(earlier[at]!, value, later[at]!)) : seen
  for (const [at, { seconds }] of frames.entries()) {
    if (at === frames.length - 1) break
    const share = (at + 1) / frames.length
    const [before, after] = [carried(from, back[at]!), carried(found, on[at]!)]
    yield { seconds, mask: before.map((value, place) => value * (1 - share) + after[place]! * share) }
  }
  yield { seconds: frames.at(-1)!.seconds, mask: found }
  return found
}

const middle = (a: number, b: number, c: number): number => Math.max(Math.min(a, b), Math.min(Math.max(a, b), c))

/** In the smallest size movement hardly shows, so what differs there is another scene. */
export function isCut(one: Lights, other: Lights): boolean {
  const [a, b] = [one.at(-1)!.values, other.at(-1)!.values]
  return a.reduce((sum, value, at) => sum + Math.abs(value - b[at]!), 0) > mostChanged * a.length
}

/**
 * Where two things of this frame seem to come from the same place of another one, only the one that is also found from
 * there keeps its value.
 */
function unclaimedTwice(values: Coarse, there: Flow, back: Flow): Coarse {
  const [x, y] = [carried(back.x, there), carried(back.y, there)]
  return values.map((value, at) => {
    const off = Math.hypot(there.x[at]! + x[at]!, there.y[at]! + y[at]!)
    return off > 3 + 0.15 * Math.hypot(there.x[at]!, there.y[at]!) ? 0.1 * value : value
  })
}
