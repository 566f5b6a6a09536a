import { type Cover, coverOf, holdOf, seenOn, shotAround, trackAt } from '@/engine/film/faces/cover'
import { apart, type Seen } from '@/engine/film/faces/faceLooks'
import type { FilmFaces, Track } from '@/engine/film/faces/faceTracks'
import { type Around, HeadFollower, type HeadModels, type Spot, touching } from '@/engine/film/faces/headFollower'
import type { Pixels } from '@/platform/codec'

/** Reads the looked-at frames of a film again. */
export interface FrameReader {
  /** From one frame to another, both included; backwards where the second one is earlier. */
  read(from: number, to: number): AsyncIterable<{ readonly frame: number; readonly picture: Pixels }>
}

/** Weaker answers are looked at again, together with the body. */
const sureScore = 0.7

/** What hides a face on every frame on which it could be seen. `start` is where the person saw it. */
export async function coverPath(
  faces: FilmFaces,
  start: { readonly frame: number; readonly seen: Seen },
  reader: FrameReader,
  models: HeadModels,
  onProgress: (share: number) => void = () => {},
): Promise<Cover[][]> {
  const { tracks, seconds } = faces
  const chosen = trackAt(faces, start.frame, start.seen.x, start.seen.y)
  const own: Track = tracks[chosen] ?? { from: start.frame, seen: [start.seen], colours: [], after: [] }
  const shot = shotAround(faces, start.frame)
  const hold = holdOf(tracks[chosen])
  const later = tracks.filter(({ after }) => after.includes(chosen))
  const others = tracks.filter(
    (track) => track !== own && !later.includes(track) && track.seen.filter((seen) => seen).length >= 4,
  )
  const around = (frame: number): Around => ({
    others: others.flatMap((track) => seenOn(track, frame) ?? []),
    hints: [seenOn(own, frame) ?? []].flat(),
  })
  // Whoever it could have been taken for is covered, too, while they are side by side.
  const mistaken = others.filter((other) => later.some(({ after }) => after.includes(tracks.indexOf(other))))

  const spots: (Spot | null)[] = seconds.map(() => null)
  const extra: Spot[][] = seconds.map(() => [])
  const best = Math.max(...own.seen.map((seen) => seen?.score ?? 0))
  for (const [at, seen] of own.seen.entries()) {
    if (!seen || seen.score < Math.min(best * 0.92, sureScore)) continue
    const frame = own.from + at
    // Where two faces touch, the detector sees something between them.
    const isTouched = around(frame).others.some((other) => apart(other, seen) < 1.3)
    spots[frame] = { ...seen, by: 'face', room: isTouched ? 1.2 : 1 }
  }
  const known = spots.flatMap((spot, frame) => (spot ? frame : []))

  /** Follows the head from a frame on which it is known, up to but without another one. */
  async function follow(from: number, to: number, until = to): Promise<Spot[]> {
    const step = Math.sign(to - from)
    const found: Spot[] = []
    if (!step || to === from + step) return found
    let follower: HeadFollower | null = null
    for await (const { frame, picture } of reader.read(from, to - step)) {
      if (follower) found.push(await follower.next(picture, around(frame)))
      else follower = new HeadFollower(spots[from]!, picture, speedAt(spots, from, step, shot), models)
      if (follower.blind > hold && (until - frame) * step <= 0) break
    }
    return found
  }

  const gaps = known.flatMap((frame, at) => (known[at + 1]! > frame + 1 ? [[frame, known[at + 1]!] as const] : []))
  for (const [at, [from, to]] of gaps.entries()) {
    joinWays(from, await follow(from, to), await follow(to, from), to - from - 1)
    onProgress((at + 1) / (gaps.length + 2))
  }
  const [first, last] = [known[0]!, known.at(-1)!]
  // Where somebody comes back who could be the same, the cover stays until then. From there on the person decides.
  const back = Math.min(...later.flatMap(({ from }) => (from > last ? from : [])))
  for (const [step, spot] of (await follow(first, shot.start - 1, first)).entries()) spots[first - 1 - step] = spot
  const rest = Number.isFinite(back) ? await follow(last, back, back) : await follow(last, shot.end, last)
  for (const [step, spot] of rest.entries()) spots[last + 1 + step] = spot
  onProgress(1)

  return seconds.map((_, frame) => {
    const main = spots[frame]
    if (frame < shot.start || frame >= shot.end) return []
    const all = [...(main ? [calm(spots, frame)] : []), ...extra[frame]!]
    const hint = seenOn(own, frame)
    // A weak answer that the head was not followed to could still be its face.
    if (hint && !all.some((spot) => apart(spot, hint) < 0.4)) all.push({ ...hint, by: 'face', room: 1.1 })
    if (main)
      for (const other of mistaken) {
        const seen = seenOn(other, frame)
        if (seen && apart(seen, main) < touching) all.push({ ...seen, by: 'face', room: 1.1 })
      }
    return all.map(coverOf)
  })

  /** Between two sights both ways count, each the more the nearer it began. Where they differ, both places are covered. */
  function joinWays(from: number, ahead: readonly Spot[], back: readonly Spot[], gap: number): void {
    for (let step = 0; step < gap; step++) {
      const [one, two] = [ahead[step], back[gap - 1 - step]]
      const frame = from + 1 + step
      if (one && two && apart(one, two) < 0.8) spots[frame] = mixed(one, two, (step + 1) / (gap + 1))
      else if (one && two) extra[frame]!.push(one, two)
      else spots[frame] = one ?? two ?? null
    }
  }
}

/** What was seen counts more than what was only worked out. */
const worth = { face: 9, body: 3, motion: 1 }

function mixed(one: Spot, two: Spot, share: number): Spot {
  const [a, b] = [worth[one.by] * (1 - share), worth[two.by] * share]
  const mix = (of: (spot: Spot) => number) => (of(one) * a + of(two) * b) / (a + b)
  const { by } = worth[one.by] > worth[two.by] ? one : two
  return {
    x: mix(({ x }) => x),
    y: mix(({ y }) => y),
    size: mix(({ size }) => size),
    angle: mix(({ angle }) => angle),
    by,
    room: Math.min(one.room, two.room) + apart(one, two) * (by === 'face' ? 0 : 0.4),
  }
}

interface Shot {
  readonly start: number
  readonly end: number
}

function speedAt(spots: readonly (Spot | null)[], frame: number, step: number, { start, end }: Shot) {
  const spot = spots[frame]!
  for (const steps of [3, 2, 1]) {
    const at = frame - step * steps
    const earlier = at >= start && at < end ? spots[at] : null
    if (earlier) return { x: (spot.x - earlier.x) / steps, y: (spot.y - earlier.y) / steps }
  }
  return { x: 0, y: 0 }
}

const reach = 6

/** A parabola through the frames around lies where the head is, not behind it; what it misses is added to the cover. */
function calm(spots: readonly (Spot | null)[], frame: number): Spot {
  const spot = spots[frame]!
  let [from, until] = [frame, frame]
  while (frame - from < reach && spots[from - 1]) from--
  while (until - frame < reach && spots[until + 1]) until++
  const around = spots.slice(from, until + 1) as Spot[]
  if (around.length < 5) return spot
  const curve = (of: (spot: Spot) => number, isCurved: boolean) => {
    const sums = new Float64Array(5)
    const values = new Float64Array(3)
    for (const [at, one] of around.entries()) {
      const t = (from + at - frame) / reach
      const weight = Math.exp(-4 * t * t) * (one.by === 'face' ? 1 : 0.4)
      for (let power = 0; power < 5; power++) sums[power]! += weight * t ** power
      for (let power = 0; power < 3; power++) values[power]! += weight * t ** power * of(one)
    }
    const [a, b, c, d, e] = sums as unknown as [number, number, number, number, number]
    const [p, q, r] = values as unknown as [number, number, number]
    if (!isCurved) return (p * c - q * b) / (a * c - b * b)
    const whole = a * (c * e - d * d) - b * (b * e - c * d) + c * (b * d - c * c)
    return (p * (c * e - d * d) - b * (q * e - d * r) + c * (q * d - c * r)) / whole
  }
  const size = curve((one) => one.size, false)
  const [x, y] = [curve((one) => one.x, true), curve((one) => one.y, true)]
  const missed = Math.hypot(x - spot.x, y - spot.y) / spot.size + Math.max(0, spot.size / size - 1)
  const [angle, room] = [curve((one) => one.angle, false), curve((one) => one.room, false) + missed]
  return { x, y, size, angle, by: spot.by, room }
}
