import { findHeads } from '@/engine/film/faces/bodyLooks'
import {
  bodiesEvery,
  type Chain,
  chainsIn,
  goesOnFrom,
  headChains,
  partedWhereMet,
} from '@/engine/film/faces/faceChains'
import { FaceSearch } from '@/engine/film/faces/faceFinder'
import type { Seen } from '@/engine/film/faces/faceLooks'
import { framesToJudge, isFaceOn, isSmallAndSteady } from '@/engine/film/faces/faceTrust'
import type { FilmFaces, Track } from '@/engine/film/faces/filmFaces'
import { type FilmFrames, FrameStore } from '@/engine/film/faces/filmFrames'
import type { FilmModels } from '@/engine/film/faces/filmModels'
import { coversOf } from '@/engine/film/faces/headCovers'
import { changeBetween, type Grey, greyOf } from '@/engine/film/faces/headMotion'
import { coloursAt, meanColours } from '@/engine/film/faces/lookOf'

/** What the search has found so far, frame by frame. */
export interface Searched {
  readonly found: (readonly Seen[])[]
  /** Frames that begin another scene. */
  readonly cuts: number[]
  /** Heads that are known by bodies, each list with its frame. */
  readonly heads: (readonly [number, readonly Seen[]])[]
}

export interface Finding {
  /** Where an earlier search has stopped. */
  readonly known?: Searched | null
  /** Told now and then what is known by now, so that nothing has to be looked at twice. */
  readonly keep?: (searched: Searched) => Promise<unknown>
  readonly onProgress?: (share: number) => void
}

/** Fainter faces say nothing. */
const leastScore = 0.2
const keepEvery = 45
/** Looking at every frame takes so much of the time. */
const searchShare = 0.6
/** Refused chains that are no longer than this can be a face on its way. */
const briefly = 8

/** Finds every face of a film, and what hides it on each frame. */
export async function searchFilm(film: FilmFrames, models: FilmModels, finding: Finding = {}): Promise<FilmFaces> {
  const { onProgress = () => {} } = finding
  const { found, cuts, heads } = await searched(film, models, finding)
  const store = new FrameStore(film)
  try {
    const scenes = new Set(cuts)
    const faces = await realFaces(chainsIn(found, scenes), new Map(heads), store, models)
    const chains = faces.map(({ chain }) => chain)
    const covers = await coversOf({ store, models, found, chains, cuts: scenes }, (share) =>
      onProgress(searchShare + (1 - searchShare) * share),
    )
    const tracks = faces.map(({ chain, colours }, at): Track => ({ ...chain, colours, covers: covers[at]! }))
    const { width, height, seconds } = film
    return { width, height, seconds, tracks }
  } finally {
    await store.close()
  }
}

async function searched(film: FilmFrames, models: FilmModels, { known, keep, onProgress }: Finding): Promise<Searched> {
  const frames = film.seconds.length
  const searched = known && known.found.length <= frames ? known : { found: [], cuts: [], heads: [] }
  const { found, cuts, heads } = searched
  const search = new FaceSearch(models.finder, leastScore)
  let before: Grey | null = null
  if (found.length === frames) return searched
  // The last frame that is known tells whether the next one begins a scene.
  let isKnown = found.length > 0
  for await (const picture of film.from(Math.max(0, found.length - 1))) {
    const frame = found.length
    const grey = greyOf(picture)
    if (before && changeBetween(before, grey) === 'cut') cuts.push(frame)
    before = grey
    if (isKnown) {
      isKnown = false
      continue
    }
    if (frame % bodiesEvery === 0) heads.push([frame, await findHeads(picture, models.bodies)])
    found.push(await search.find(picture, frame))
    onProgress?.((searchShare * found.length) / frames)
    if (found.length % keepEvery === 0) await keep?.(searched)
  }
  await keep?.(searched)
  return searched
}

interface Face {
  readonly chain: Chain
  /** Of hair, face and clothes. */
  readonly colours: readonly number[]
}

/** The chains that show faces. The film is read once for it. */
async function realFaces(
  all: readonly Chain[],
  heads: ReadonlyMap<number, readonly Seen[]>,
  store: FrameStore,
  models: FilmModels,
): Promise<Face[]> {
  const chains = partedWhereMet(all)
  const real = new Set(chains.filter((chain) => isSmallAndSteady(chain, store.film)))
  const colours = new Map(chains.map((chain): [Chain, number[][]] => [chain, []]))
  const looks = chains
    .flatMap((chain) => framesToJudge(chain).map((frame, at) => ({ chain, frame, isBest: at < 2 })))
    .sort((one, two) => one.frame - two.frame)
  for (const { chain, frame, isBest } of looks) {
    const { picture } = await store.at(frame)
    const seen = chain.seen[frame - chain.from]!
    colours.get(chain)!.push(coloursAt(picture, seen))
    if (!real.has(chain) && (await isFaceOn(picture, seen, models, isBest))) real.add(chain)
  }
  // A few faint sights right before or after a face are that face, on its way.
  const pieces = chains.filter((chain) => !real.has(chain) && chain.seen.length <= briefly)
  for (const face of [...real]) for (const piece of pieces) if (goesOnFrom(piece, face)) real.add(piece)
  const faces = chains.flatMap((chain) => (real.has(chain) ? { chain, colours: meanColours(colours.get(chain)!) } : []))
  for (const chain of headChains(heads, [...real])) {
    const { picture } = await store.at(chain.from)
    faces.push({ chain, colours: coloursAt(picture, chain.seen[0]!) })
  }
  return faces
}
