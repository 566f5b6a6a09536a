import { type Chain, chainsIn, goesOnFrom, headChains, partedWhereMet } from '@/engine/film/faces/faceChains'
import type { FaceLooker, Judged, Looked, Part, Progress } from '@/engine/film/faces/faceLooker'
import type { FilmFaces, Track } from '@/engine/film/faces/filmFaces'
import type { FilmFrames } from '@/engine/film/faces/filmFrames'
import { coversOf, type Way, waysOf } from '@/engine/film/faces/headCovers'

/** What is known so far, part by part; null where nobody has looked yet. */
export type Searched = readonly (Looked | null)[]

export interface Finding {
  /** What an earlier search has left. */
  readonly known?: Searched | null
  /** Told after each part, so that nothing has to be looked at twice. */
  readonly keep?: (searched: Searched) => Promise<unknown>
  readonly onProgress?: Progress
}

/** Looking at every frame takes about so much of the time, doubting what was found so much. */
const [lookingShare, judgingShare] = [0.5, 0.05]
/**
 * Frames of a part: enough that its beginning costs little, and few enough that a short film has some for everybody, and that
 * a closed page loses little.
 */
const [shortestPart, longestPart, fewestParts] = [12, 18, 4]
/** Refused chains that are no longer than this can be a face on its way. */
const briefly = 8

/** Finds every face of a film, and what hides it on each frame. */
export async function searchFilm(
  film: Pick<FilmFrames, 'width' | 'height' | 'seconds'>,
  lookers: readonly FaceLooker[],
  { known, keep, onProgress = () => {} }: Finding = {},
): Promise<FilmFaces> {
  const frames = film.seconds.length
  const parts = partsOf(frames)
  const searched: (Looked | null)[] = known?.length === parts.length ? [...known] : parts.map(() => null)
  const left = parts.flatMap((part, at) => (searched[at] ? [] : { part, at }))
  const looking = (share: number) => onProgress(lookingShare * (1 - (left.length / parts.length) * (1 - share)))
  looking(0)
  await shared(lookers, left, looking, async (looker, { part, at }, onShare) => {
    searched[at] = await looker.look(part, onShare)
    await keep?.(searched)
  })

  const looked = searched.flatMap((one) => one ?? [])
  const found = looked.flatMap((one) => one.found)
  const cuts = new Set(looked.flatMap((one) => one.cuts))
  const heads = new Map(looked.flatMap((one) => one.heads))

  const judge = async (chains: readonly Chain[], from: number): Promise<Judged[]> => {
    const judging = (share: number) => onProgress(lookingShare + judgingShare * (from + share / 2))
    const answers = await shared(lookers, inBlocks(chains, lookers.length), judging, (looker, block) =>
      looker.judge(block),
    )
    return answers.flat()
  }
  const seen = inOrder(partedWhereMet(chainsIn(found, cuts)), ({ from }) => from)
  const judged = new Map<Chain, Judged>()
  const facesAmong = async (all: readonly Chain[], from: number) => {
    for (const [at, answer] of (await judge(all, from)).entries()) judged.set(all[at]!, answer)
    return all.filter((chain) => judged.get(chain)!.isFace)
  }
  const faces = withPieces(seen, await facesAmong(seen, 0))
  const bodies = inOrder(headChains(heads, faces), ({ from }) => from)
  const chains = [...faces, ...(await facesAmong(bodies, 0.5))]

  const clues = { found, chains, cuts }
  const ways = inOrder(waysOf(chains, frames), ({ from }) => from)
  const following = (share: number) => {
    const before = lookingShare + judgingShare
    onProgress(before + (1 - before) * share)
  }
  const blocks = inBlocks<Way>(ways, 3 * lookers.length)
  const spots = await shared(lookers, blocks, following, (looker, block, onShare) =>
    looker.follow(clues, block, onShare),
  )
  const covers = coversOf(chains, ways, spots.flat(), film)
  const tracks = chains.map((chain, at): Track => {
    const { colours } = judged.get(chain)!
    return { ...chain, colours, covers: covers[at]! }
  })
  const { width, height, seconds } = film
  return { width, height, seconds, tracks }
}

/** The same parts each time, since what is known of them is kept. */
function partsOf(frames: number): Part[] {
  const length = Math.min(longestPart, Math.max(shortestPart, Math.ceil(frames / fewestParts)))
  return Array.from({ length: Math.ceil(frames / length) }, (_, at) => ({
    from: at * length,
    to: Math.min(frames, (at + 1) * length),
  }))
}

/** Whoever is free takes the next piece of work. The answers stand in the order of the pieces. */
async function shared<W, A>(
  lookers: readonly FaceLooker[],
  work: readonly W[],
  onProgress: Progress,
  run: (looker: FaceLooker, piece: W, onShare: Progress) => Promise<A>,
): Promise<A[]> {
  const answers: A[] = []
  const shares = work.map(() => 0)
  let next = 0
  const tell = (at: number, share: number) => {
    shares[at] = share
    onProgress(shares.reduce((sum, one) => sum + one, 0) / work.length)
  }
  const help = async (looker: FaceLooker) => {
    while (next < work.length) {
      const at = next++
      answers[at] = await run(looker, work[at]!, (share) => tell(at, share))
      tell(at, 1)
    }
  }
  await Promise.all(lookers.map(help))
  return answers
}

const inOrder = <T>(all: readonly T[], of: (one: T) => number): T[] =>
  [...all].sort((one, other) => of(one) - of(other))

/** Neighbours stay together: they are looked for in the same frames. */
function inBlocks<T>(all: readonly T[], count: number): T[][] {
  const length = Math.ceil(all.length / count)
  return Array.from({ length: length ? Math.ceil(all.length / length) : 0 }, (_, at) =>
    all.slice(at * length, (at + 1) * length),
  )
}

/** A few faint sights right before or after a face are that face, on its way. */
function withPieces(all: readonly Chain[], faces: readonly Chain[]): Chain[] {
  const real = new Set(faces)
  const pieces = all.filter((chain) => !real.has(chain) && chain.seen.length <= briefly)
  for (const face of faces) for (const piece of pieces) if (goesOnFrom(piece, face)) real.add(piece)
  return all.filter((chain) => real.has(chain))
}
