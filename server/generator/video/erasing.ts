import { cutsIn } from '@server/generator/motion/cuts'
import { type Lights, lightsIn } from '@server/generator/motion/lights'
import { fromPixels, type Values } from '@server/generator/pixels/picture'
import { blurred, stretchedValues } from '@server/generator/pixels/values'
import { filledIn } from '@server/generator/repair/inpaint'
import { cameraBetween, stay, type Way } from '@server/generator/video/cameraMotion'
import type { Film, FilmFrame } from '@server/generator/video/film'
import { type FilmedPeople, frameIndex, type Part } from '@server/generator/video/filmedPeople'
import { resized } from '@/engine/vision/sampling'
import { windowMeans } from '@/engine/vision/trained/colourFit'
import type { Pixels } from '@/platform/codec'
import type { Watch } from '@/platform/errors'
import { clamp } from '@/platform/numbers'

/** Of 255: what may belong to it goes as well. */
const leastMark = 40
/** So often a finished frame becomes the one that the next ones are filled from. */
const keySeconds = 0.5
/** So far apart are the moments that are searched for what was behind. */
const searchSeconds = 0.3
const mostSearched = 24
/** Painting takes a while: what opens up in between takes the colours around it. */
const paintSeconds = 0.25
/** Where the surroundings change by more than this from moment to moment, of 255, they move by themselves. */
const lively = 5
/** Less than this of a hole is closed by what lies around it. */
const crumb = 0.0004
/** Where the closest surroundings of a place differ by more than this, of 255, something has passed behind it since. */
const mostPassed = 14
/** A camera that moves less, in shares of the frame's width, stands: then nothing has to be sampled anew. */
const standing = 0.00012

/** So far around a hole, in shares of the frame's longer side, codecs smear the thing's colours: they tell nothing of light. */
const hazeReach = 0.006
/** Less light than this, of 255, is noise. From frame to frame it would add up to a stain. */
const leastLight = 1.5

/** What goes, and how far beyond its mask. */
interface Gone extends FilmedPeople {
  rim: number
  /** A title hides the same place all the time: what passes by there shows at no other moment. */
  isTitle: boolean
}

interface Seen {
  pixels: Pixels
  lights: Lights
  small: Pixels
  /** In the size of the small frame how much of each place is taken away. */
  hole: Values
}

/**
 * Takes what the masks show out of a part of a film. What was behind comes from other moments of the film, brought to where
 * the camera looks now and into this moment's light; what never shows is painted.
 */
export async function* erasedFrames(
  film: Film,
  size: { width: number; height: number },
  gone: Gone,
  [from, until]: Part,
  { signal, onProgress }: Required<Watch>,
): AsyncGenerator<FilmFrame> {
  const indexes = new Map(Array.from(gone.seconds, (seconds, index) => [seconds, index]))
  const seenAt = ({ seconds, pixels }: FilmFrame): Seen | null => {
    const index = indexes.get(seconds)
    if (index === undefined) return null
    const small = resized(pixels, gone.width, gone.height)
    return { pixels, small, lights: lightsIn(small), hole: holeIn(gone, index) }
  }
  const sceneOf = await scenesIn(film, [from, until], signal)
  const shifts = shiftsFor(gone, sceneOf)
  const other = new ShiftedFrames(film, size)
  let key: { seconds: number; seen: Seen } | null = null
  let scene: Part = [from, from]
  let [isAlive, paintedAt] = [false, Number.NEGATIVE_INFINITY]
  try {
    for await (const frame of film.frames(size.width, size.height)) {
      signal.throwIfAborted()
      onProgress(clamp((frame.seconds - from) / (until - from)))
      const seen = frame.seconds >= from - 1e-3 && frame.seconds <= until + 1e-3 ? seenAt(frame) : null
      if (!seen?.hole.some((share) => share > 0)) {
        yield frame
        continue
      }
      if (frame.seconds > scene[1]) {
        scene = sceneOf(frame.seconds)
        key = null
        paintedAt = Number.NEGATIVE_INFINITY
      }
      const rest = restOf(seen, size)
      const isClosed = () => rest.left <= crumb * rest.open.length
      if (!key) {
        const changes: number[] = []
        for await (const moment of momentsAround(film, size, frame.seconds, scene)) {
          signal.throwIfAborted()
          const source = seenAt(moment)
          if (source) changes.push(fill(seen, source, rest, gone))
          if (isClosed() && changes.length > 2) break
        }
        isAlive = changes.reduce((sum, change) => sum + change, 0) > lively * changes.length
      } else {
        const shift = isAlive ? shifts[indexes.get(frame.seconds)!]! : 0
        const moment = shift ? await other.at(frame.seconds, shift) : null
        const source = moment && seenAt(moment)
        if (source) fill(seen, source, rest, gone)
        fill(seen, key.seen, rest, gone)
      }
      if (isClosed() || frame.seconds - paintedAt < paintSeconds) close(seen.pixels, rest.open)
      else {
        await paint(seen.pixels, rest.open, signal)
        paintedAt = frame.seconds
      }
      if (!key || frame.seconds - key.seconds >= keySeconds)
        key = { seconds: frame.seconds, seen: { ...seen, hole: new Float32Array(seen.hole.length) } }
      yield frame
    }
  } finally {
    await other.close()
  }
}

/** Tells from when to when the scene goes on that shows at a moment: what another one shows was never behind anything here. */
async function scenesIn(film: Film, [from, until]: Part, signal: AbortSignal): Promise<(seconds: number) => Part> {
  const cuts: number[] = []
  for await (const cut of cutsIn(film, [from, until])) {
    signal.throwIfAborted()
    cuts.push(cut)
  }
  return (seconds) => {
    const next = cuts.find((cut) => cut > seconds + 1e-4)
    return [cuts.findLast((cut) => cut <= seconds + 1e-4) ?? from, next === undefined ? until + 1e-3 : next - 1e-3]
  }
}

/** The film at another moment, which goes on as the film does: so water flows on behind whoever was taken away. */
class ShiftedFrames {
  readonly #film: Film
  readonly #size: { width: number; height: number }
  #frames: AsyncGenerator<FilmFrame> | null = null
  #shift = 0

  constructor(film: Film, size: { width: number; height: number }) {
    this.#film = film
    this.#size = size
  }

  async at(seconds: number, shift: number): Promise<FilmFrame | null> {
    if (shift !== this.#shift) {
      await this.close()
      this.#shift = shift
    }
    this.#frames ??= this.#film.frames(this.#size.width, this.#size.height, seconds + shift)
    for (;;) {
      const { value, done } = await this.#frames.next()
      if (done) return null
      if (value.seconds + value.duration > seconds + shift + 1e-3) return value
    }
  }

  async close(): Promise<void> {
    await this.#frames?.return(undefined)
    this.#frames = null
  }
}

const shiftsTried = [0.7, 1, 1.4, 2, 3, 4.5].flatMap((shift) => [-shift, shift])
const tinySide = 48
/** A change to another moment shows, so it has to be worth so many frames. */
const changeCost = 6

/** For each frame how far away the moment is that best shows what lies behind the hole; 0 where none does. */
function shiftsFor(gone: FilmedPeople, sceneOf: (seconds: number) => Part): number[] {
  const { seconds, width, height } = gone
  const step = Math.max(1, Math.floor(width / tinySide))
  const grids = Array.from(seconds, (_, index) => {
    const places: number[] = []
    for (let y = 0; y < height; y += step)
      for (let x = 0; x < width; x += step)
        if (gone.masks[(index * height + y) * width + x]! > leastMark) places.push(y * width + x)
    return new Set(places)
  })
  const scenes = Array.from(seconds, sceneOf)
  const states = [0, ...shiftsTried]
  const costOf = (index: number, shift: number): number => {
    if (!shift) return 0.8
    const moment = seconds[index]! + shift
    const [begin, end] = scenes[index]!
    if (moment < Math.max(begin, seconds[0]!) || moment > Math.min(end, seconds.at(-1)!)) return 1e3
    const own = grids[index]!
    const there = grids[frameIndex(seconds, moment)]!
    let covered = 0
    for (const place of own) if (there.has(place)) covered++
    return own.size ? covered / own.size : 0
  }
  // The cheapest way through all frames, told backwards.
  const from: number[][] = []
  let costs = states.map((shift) => costOf(0, shift))
  for (let index = 1; index < seconds.length; index++) {
    const best = costs.indexOf(Math.min(...costs))
    const came = costs.map((cost, state) => (cost <= costs[best]! + changeCost ? state : best))
    from.push(came)
    costs = states.map((shift, state) => {
      const before = came[state] === state ? costs[state]! : costs[best]! + changeCost
      return before + costOf(index, shift)
    })
  }
  let state = costs.indexOf(Math.min(...costs))
  const chosen = [states[state]!]
  for (const came of from.reverse()) {
    state = came[state]!
    chosen.push(states[state]!)
  }
  return chosen.reverse()
}

/** Everything within the rim of a mask, with a soft end. A quick hand leaves a blur where it was and will be. */
function holeIn(gone: Gone, index: number): Values {
  const { width, height } = gone
  const inside = new Float32Array(width * height)
  for (const near of [index - 1, index, index + 1]) {
    const start = clamp(near, 0, gone.seconds.length - 1) * inside.length
    for (let at = 0; at < inside.length; at++) if (gone.masks[start + at]! > leastMark) inside[at] = 1
  }
  const reach = Math.max(2, Math.round(Math.max(width, height) * gone.rim))
  const wide = windowMeans(inside, width, height, reach).map((share) => (share > 0.001 ? 1 : 0))
  return blurred(wide, width, height, 1)
}

interface Rest {
  /** In the frame's own size how much of each pixel still has to be filled. */
  open: Values
  left: number
}

function restOf({ small, hole }: Seen, { width, height }: { width: number; height: number }): Rest {
  const open = stretchedValues(hole, small.width, small.height, width, height)
  return { open, left: open.reduce((sum, share) => sum + (share > 0.01 ? 1 : 0), 0) }
}

/** Other moments of the part, the nearest first. */
async function* momentsAround(
  film: Film,
  { width, height }: { width: number; height: number },
  seconds: number,
  [from, until]: Part,
): AsyncGenerator<FilmFrame> {
  const pause = Math.max(searchSeconds, (until - from) / mostSearched)
  const moments = Array.from({ length: mostSearched }, (_, step) => (step + 1) * pause)
    .flatMap((away) => [seconds + away, seconds - away])
    .filter((moment) => moment >= from && moment <= until)
  for (const moment of moments)
    for await (const frame of film.frames(width, height, moment)) {
      yield frame
      break
    }
}

/** Fills what is still open with what another frame shows there. Answers how much the surroundings have changed since. */
function fill(to: Seen, source: Seen, rest: Rest, { isTitle }: Gone): number {
  const free = to.hole.map((share, at) => (share || source.hole[at]! ? 0 : 1))
  const way = cameraBetween(to.lights, source.lights, free)
  const { width, height, data } = to.pixels
  const { light, change, passed } = lightBetween(to, source, way)
  const changes = isTitle ? passed() : null
  const stands = way.every((value, at) => Math.abs(value - stay[at]!) < standing)
  const [w, h] = [to.small.width, to.small.height]
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      const share = rest.open[at]!
      if (share <= 0.01) continue
      const [u, v] = [x / width, y / width]
      const column = stands ? x : within((way[0] * u + way[1] * v + way[2]) * width, width)
      const row = stands ? y : within((way[3] * u + way[4] * v + way[5]) * width, height)
      if (column < 0 || row < 0) continue
      const place =
        Math.min(h - 1, Math.floor((row * h) / height)) * w + Math.min(w - 1, Math.floor((column * w) / width))
      if (source.hole[place]! > 0.01) continue
      const here = Math.min(h - 1, Math.floor((y * h) / height)) * w + Math.min(w - 1, Math.floor((x * w) / width))
      if (changes && changes[here]! > mostPassed) continue
      for (let channel = 0; channel < 3; channel++) {
        const value = sampled(source.pixels, column, row, channel) + light[channel]![here]!
        data[at * 4 + channel]! += (value - data[at * 4 + channel]!) * share
      }
      rest.open[at] = 0
      rest.left--
    }
  return change
}

/** A place on one side of the picture; −1 beyond it. Its border goes on for a little. */
const within = (place: number, side: number): number =>
  place < -side / 50 || place > side * 1.02 ? -1 : clamp(place, 0, side - 1)

function sampled({ width, height, data }: Pixels, x: number, y: number, channel: number): number {
  const [x0, y0] = [Math.floor(x), Math.floor(y)]
  const [s, t] = [x - x0, y - y0]
  const at = (y0 * width + x0) * 4 + channel
  if (!s && !t) return data[at]!
  const right = x0 < width - 1 ? 4 : 0
  const below = y0 < height - 1 ? width * 4 : 0
  return (
    (data[at]! * (1 - s) + data[at + right]! * s) * (1 - t) +
    (data[at + below]! * (1 - s) + data[at + below + right]! * s) * t
  )
}

interface Difference {
  /** How much brighter this moment is than the other, around the hole and softly into it, for each colour. */
  light: Values[]
  /** How much the surroundings of the whole hole have changed beyond that, and how much those of each place. */
  change: number
  passed(): Values
}

function lightBetween(to: Seen, source: Seen, way: Way): Difference {
  const { width, height, data } = to.small
  const { data: there } = source.small
  const values = () => new Float32Array(width * height)
  const weights = values()
  const off = { red: values(), green: values(), blue: values() }
  const [known, differences] = [values(), values()]
  const haze = blurred(to.hole, width, height, Math.max(width, height) * hazeReach)
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      if (haze[at]! > 0.01) continue
      const [u, v] = [x / width, y / width]
      const column = Math.round((way[0] * u + way[1] * v + way[2]) * width)
      const row = Math.round((way[3] * u + way[4] * v + way[5]) * width)
      if (column < 0 || row < 0 || column >= width || row >= height) continue
      const from = row * width + column
      if (source.hole[from]) continue
      const red = data[at * 4]! - there[from * 4]!
      const green = data[at * 4 + 1]! - there[from * 4 + 1]!
      const blue = data[at * 4 + 2]! - there[from * 4 + 2]!
      known[at] = 1
      differences[at] = green
      // Larger differences are things that move, not light.
      if (Math.max(Math.abs(red), Math.abs(green), Math.abs(blue)) > 40) continue
      weights[at] = 1
      off.red[at] = red
      off.green[at] = green
      off.blue[at] = blue
    }
  const reach = Math.max(width, height) / 24
  const sums = blurred(weights, width, height, reach)
  const light = Object.values(off).map((differences) => {
    const soft = blurred(differences, width, height, reach)
    for (let at = 0; at < soft.length; at++) {
      const value = soft[at]! / (sums[at]! + 0.02)
      soft[at] = Math.sign(value) * Math.max(0, Math.abs(value) - leastLight)
    }
    return soft
  })
  const passed = () => {
    const rests = differences.map(
      (value, at) => Math.min(mostPassed * 4, Math.abs(value - light[1]![at]!)) * known[at]!,
    )
    return nearMean(rests, known, width, height, reach)
  }
  // Around the hole, beyond what the light alone explains.
  const near = blurred(to.hole, width, height, reach)
  let [change, count] = [0, 1]
  for (let at = 0; at < weights.length; at++) {
    if (!weights[at] || near[at]! < 0.02) continue
    change += Math.abs(off.green[at]! - light[1]![at]!)
    count++
  }
  return { light, change: change / count, passed }
}

/** For each place the mean of what is known around it. In the middle of a hole that lies further away. */
function nearMean(values: Values, known: Values, width: number, height: number, reach: number): Values {
  const [sums, counts] = [values, known].map((plane) => {
    const wide = blurred(plane, width, height, reach)
    return blurred(plane, width, height, reach / 3).map((near, at) => near + wide[at]! / 20)
  }) as [Values, Values]
  return sums.map((sum, at) => sum / (counts[at]! + 1e-4))
}

/** What no moment shows is painted as the rest of the frame goes on. */
async function paint(pixels: Pixels, open: Values, signal: AbortSignal): Promise<void> {
  const filled = await filledIn(fromPixels(pixels), open, { signal })
  for (const [channel, plane] of [filled.red, filled.green, filled.blue].entries())
    for (let at = 0; at < open.length; at++) if (open[at]! > 0.01) pixels.data[at * 4 + channel] = plane[at]! * 255
}

/** So far away the colours are taken that close a crumb. */
const crumbReach = 64

/** Crumbs take the colours around them, the more of each the nearer it is. */
function close({ width, height, data }: Pixels, open: Values): void {
  const isOpen = (place: number) => open[place]! > 0.01
  for (let at = 0; at < open.length; at++) {
    if (!isOpen(at)) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    const sides = [
      [-1, x],
      [1, width - 1 - x],
      [-width, y],
      [width, height - 1 - y],
    ] as const
    const colour = [0, 0, 0]
    let weights = 0
    for (const [step, room] of sides) {
      let away = 1
      while (away <= Math.min(room, crumbReach) && isOpen(at + away * step)) away++
      if (away > Math.min(room, crumbReach)) continue
      for (let channel = 0; channel < 3; channel++) colour[channel]! += data[(at + away * step) * 4 + channel]! / away
      weights += 1 / away
    }
    if (weights) for (let channel = 0; channel < 3; channel++) data[at * 4 + channel] = colour[channel]! / weights
  }
}
