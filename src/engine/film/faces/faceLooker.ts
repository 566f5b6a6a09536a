import { findHeads } from '@/engine/film/faces/bodyLooks'
import { bodiesEvery, type Chain } from '@/engine/film/faces/faceChains'
import { FaceSearch } from '@/engine/film/faces/faceFinder'
import type { Seen } from '@/engine/film/faces/faceLooks'
import { framesToJudge, isBallOn, isFaceOn, isSmallAndSteady } from '@/engine/film/faces/faceTrust'
import { type FilmFrames, FrameStore } from '@/engine/film/faces/filmFrames'
import type { FilmModels } from '@/engine/film/faces/filmModels'
import { type Clues, follow, type Spot, type Way } from '@/engine/film/faces/headCovers'
import { changeBetween, type Grey, greyOf } from '@/engine/film/faces/headMotion'
import { coloursAt, meanColours } from '@/engine/film/faces/lookOf'

/** Frames from one up to another one. */
export interface Part {
  readonly from: number
  readonly to: number
}

/** What shows on the frames of a part. */
export interface Looked {
  readonly found: readonly (readonly Seen[])[]
  /** Frames that begin another scene. */
  readonly cuts: readonly number[]
  /** Heads that are known by bodies, each list with its frame. */
  readonly heads: readonly (readonly [number, readonly Seen[]])[]
}

export interface Judged {
  readonly isFace: boolean
  /** Of hair, face and clothes. */
  readonly colours: readonly number[]
}

export type Progress = (share: number) => void

/** Looks at the pictures of one film. Several of them share the work, each in its own thread. */
export interface FaceLooker {
  look(part: Part, onProgress: Progress): Promise<Looked>
  /** Tells chains that show a face from those that show something else. */
  judge(chains: readonly Chain[]): Promise<Judged[]>
  /** Where the heads are before, after and between their sights. */
  follow(clues: Clues, ways: readonly Way[], onProgress: Progress): Promise<Spot[][]>
}

/** Fainter faces say nothing. */
const leastScore = 0.2

export function lookerAt(film: FilmFrames, models: FilmModels): FaceLooker {
  const store = new FrameStore(film)
  return {
    async look({ from, to }, onProgress) {
      const [found, cuts, heads]: [(readonly Seen[])[], number[], [number, Seen[]][]] = [[], [], []]
      const search = new FaceSearch(models.finder, leastScore)
      let before: Grey | null = null
      // The frame before tells whether the first one begins a scene.
      let frame = Math.max(0, from - 1)
      for await (const picture of film.from(frame)) {
        const grey = greyOf(picture)
        const isCut = before !== null && changeBetween(before, grey) === 'cut'
        before = grey
        if (frame >= from) {
          const isNew = isCut || frame === from
          if (isCut) cuts.push(frame)
          if (isNew || frame % bodiesEvery === 0) heads.push([frame, await findHeads(picture, models.bodies)])
          found.push(await search.find(picture, frame, isNew))
          onProgress(found.length / (to - from))
        }
        if (++frame === to) break
      }
      return { found, cuts, heads }
    },

    async judge(chains) {
      const faces = new Set(chains.filter((chain) => isSmallAndSteady(chain, film)))
      const balls = new Map<Chain, number>()
      const colours = new Map(chains.map((chain): [Chain, number[][]] => [chain, []]))
      const looks = chains
        .flatMap((chain) => framesToJudge(chain).map((frame, at) => ({ chain, frame, isBest: at < 2 })))
        .sort((one, two) => one.frame - two.frame)
      for (const { chain, frame, isBest } of looks) {
        const { picture } = await store.at(frame)
        const seen = chain.seen[frame - chain.from]!
        colours.get(chain)!.push(coloursAt(picture, seen))
        if (!faces.has(chain) && (await isFaceOn(picture, seen, models, isBest))) faces.add(chain)
        if (seen.score && (await isBallOn(picture, seen, models))) balls.set(chain, (balls.get(chain) ?? 0) + 1)
      }
      // One frame alone can mislead.
      const isFace = (chain: Chain) => faces.has(chain) && (balls.get(chain) ?? 0) < 2
      return chains.map((chain) => ({ isFace: isFace(chain), colours: meanColours(colours.get(chain)!) }))
    },

    async follow(clues, ways, onProgress) {
      const all: Spot[][] = []
      for (const way of ways) {
        all.push(await follow({ ...clues, store, models }, way))
        onProgress(all.length / ways.length)
      }
      return all
    },
  }
}
