import { apart, type Seen } from '@/engine/film/faces/faceLooks'

/** One face for as long as it can be followed without a doubt: frame by frame, null where it was not found. */
export interface Chain {
  from: number
  seen: (Seen | null)[]
}

/** Above the first a face begins a chain; above the second it goes on with one that is near. */
const [starts, goesOn] = [0.4, 0.2]
/** Such a face is believed to be the expected one also where it is farther away, in its size. */
const [sure, quickly] = [0.5, 1.8]
/** So many frames without the face end a chain. */
const patience = 8
/** Two heads so close to each other can have been taken for each other where one of them was not seen. */
const touching = 0.9

const sizeChange = (one: Seen, other: Seen): number => Math.abs(Math.log(one.size / other.size))

/** How far a sight is from where its face should be, in its own size: so two chains that could go on with it compare alike. */
const wayTo = (seen: Seen, places: readonly Seen[]): number =>
  Math.min(...places.map((place) => Math.hypot(place.x - seen.x, place.y - seen.y))) / seen.size

const endOf = ({ from, seen }: Chain): number => from + seen.length

/** Where a face is on a frame after its last sight, or before its first one: it stays, or goes on as it did. */
function expected({ from, seen }: Chain, frame: number): { places: readonly [Seen, Seen]; lost: number; pace: number } {
  const isLater = frame >= from + seen.length
  const last = isLater ? seen.length - 1 : 0
  const step = isLater ? -1 : 1
  const one = seen[last]!
  const before = seen[last + step] ?? seen[last + 2 * step] ?? one
  const steps = Math.abs(frame - from - last)
  const share = Math.min(steps, 3) / (seen[last + step] ? 1 : 2)
  const [x, y] = [(one.x - before.x) * share, (one.y - before.y) * share]
  return {
    places: [one, { ...one, x: one.x + x, y: one.y + y }],
    lost: steps - 1,
    pace: Math.hypot(x, y) / one.size,
  }
}

function put(chain: Chain, frame: number, seen: Seen): void {
  while (frame < chain.from) {
    chain.seen.unshift(null)
    chain.from--
  }
  while (endOf(chain) <= frame) chain.seen.push(null)
  chain.seen[frame - chain.from] = seen
}

/** Joins what was found on each frame, first forwards, then back from where each chain begins. `cuts` are frames that begin a scene. */
export function chainsIn(found: readonly (readonly Seen[])[], cuts: ReadonlySet<number>): Chain[] {
  const chains: Chain[] = []
  const used = new Set<Seen>()
  let open: Chain[] = []
  /** The nearest pairs first; a faint face counts only right where it is expected. */
  const join = (heads: readonly Chain[], frame: number) => {
    const pairs = heads.flatMap((chain) => {
      const { places, lost, pace } = expected(chain, frame)
      // After one sight nobody knows yet how it moves.
      const room = chain.seen.length > 1 ? 0.3 + 0.5 * pace : 0.8
      return found[frame]!.flatMap((seen) => {
        const far = Math.min(...places.map((place) => apart(place, seen)))
        // After a gap it can be somebody else. Two chains of one face do no harm.
        const reach = seen.score > sure && !lost ? quickly : Math.min(1.2, room + seen.score + 0.05 * lost)
        return !used.has(seen) && seen.score > goesOn && far < reach && sizeChange(places[0], seen) < 0.5
          ? [{ chain, seen, cost: wayTo(seen, places) + sizeChange(places[0], seen) / 2 - 1.5 * seen.score }]
          : []
      })
    })
    const joined = new Set<Chain>()
    for (const { chain, seen } of pairs.sort((one, two) => one.cost - two.cost)) {
      if (joined.has(chain) || used.has(seen)) continue
      put(chain, frame, seen)
      used.add(seen)
      joined.add(chain)
    }
  }
  for (const frame of found.keys()) {
    if (cuts.has(frame)) open = []
    join(open, frame)
    for (const seen of found[frame]!)
      if (seen.score > starts && !used.has(seen)) {
        const chain = { from: frame, seen: [seen] }
        used.add(seen)
        chains.push(chain)
        open.push(chain)
      }
    open = open.filter((chain) => frame - endOf(chain) < patience)
  }
  for (const chain of chains)
    for (let frame = chain.from - 1; frame >= 0 && chain.from - frame <= patience && !cuts.has(frame + 1); frame--)
      join([chain], frame)
  return chains.filter(isLikely)
}

/** Many faint sights say as much as one that is clear. */
function isLikely({ seen }: Chain): boolean {
  const scores = seen.flatMap((one) => one?.score ?? [])
  const best = Math.max(...scores)
  return best > (scores.length > 3 ? starts : scores.length > 1 ? 0.5 : 0.6)
}

/** Whether one chain goes on where the other ends, before or after it: then both show the same head. Their ends can overlap. */
export function goesOnFrom(one: Chain, other: Chain): boolean {
  const [early, late] = one.from < other.from ? [one, other] : [other, one]
  const [last, first] = [early.seen.at(-1)!, late.seen[0]!]
  const frames = late.from - endOf(early)
  return (
    frames >= -2 &&
    frames < patience &&
    apart(last, first) < 2.5 + Math.max(0, frames) / 4 &&
    sizeChange(last, first) < 0.7
  )
}

/** Heads known by bodies were looked for on every so many frames; nobody is known by one of them. */
export const bodiesEvery = 3
const [bodyPatience, bodyReach] = [20, 1.2]
/** So near to a face, in its size and in frames, a head is the one with that face. */
const [faceReach, faceFrames] = [0.9, 2]

/** Heads of those whose face is in none of the chains. */
export function headChains(heads: ReadonlyMap<number, readonly Seen[]>, faces: readonly Chain[]): Chain[] {
  const isFace = (frame: number, head: Seen) =>
    faces.some(({ from, seen }) =>
      seen
        .slice(Math.max(0, frame - from - faceFrames), Math.max(0, frame - from + faceFrames + 1))
        .some((one) => one && Math.hypot(one.x - head.x, one.y - head.y) < faceReach * Math.max(one.size, head.size)),
    )
  const chains: Chain[] = []
  for (const [frame, found] of heads)
    for (const head of found) {
      if (isFace(frame, head)) continue
      const chain = chains.find((one) => {
        const gap = frame - endOf(one) + 1
        const last = one.seen.at(-1)!
        return (
          gap > 0 && gap <= bodyPatience && apart(last, head) < bodyReach + gap / 10 && sizeChange(last, head) < 0.6
        )
      })
      if (chain) put(chain, frame, head)
      else chains.push({ from: frame, seen: [head] })
    }
  return chains.filter(({ seen }) => seen.length > 1)
}

/**
 * Chains that end where two heads have met while one of them was not seen: whoever is seen from then on can be the other one,
 * and has a chain of their own.
 */
export function partedWhereMet(chains: readonly Chain[]): Chain[] {
  return chains.flatMap((chain) => {
    const parts: Chain[] = []
    let rest = chain
    for (const [at, seen] of chain.seen.entries()) {
      const frame = chain.from + at
      // It comes back after a gap.
      if (!seen || at === 0 || chain.seen[at - 1] || frame === rest.from) continue
      const hadCompany = chains.some((other) => other !== chain && isNearIn(other, chain, frame))
      if (!hadCompany) continue
      const before = rest.seen.slice(0, frame - rest.from)
      while (before.length && !before.at(-1)) before.pop()
      parts.push({ from: rest.from, seen: before })
      rest = { from: frame, seen: rest.seen.slice(frame - rest.from) }
    }
    return [...parts, rest]
  })
}

/** Whether another face was beside it while it was not seen before a frame. */
function isNearIn(other: Chain, chain: Chain, frame: number): boolean {
  const back = chain.seen[frame - chain.from]!
  for (let at = frame - 1; at >= chain.from; at--) {
    const own = chain.seen[at - chain.from]
    const theirs = other.seen[at - other.from]
    if (theirs && (apart(theirs, back) < touching || (own && apart(theirs, own) < touching))) return true
    if (own) return false
  }
  return false
}
