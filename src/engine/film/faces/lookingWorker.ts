/*
 * Serves calls about one film from a worker: open must come first, since it sets the looker that
 * look, judge and follow all wait for.
 */
import type { Chain } from '@/engine/film/faces/faceChains'
import { type FaceLooker, lookerAt, type Part } from '@/engine/film/faces/faceLooker'
import { openFrames } from '@/engine/film/faces/fileFrames'
import type { FilmFrames } from '@/engine/film/faces/filmFrames'
import { openFilmModels } from '@/engine/film/faces/filmModels'
import type { Clues, Way } from '@/engine/film/faces/headCovers'
import { watchOver } from '@/engine/media/watchPort'
import { loadModelFile } from '@/engine/vision/modelFiles'
import { serveCalls } from '@/platform/browser/workerCalls'

// One of several that look at the same film. Whoever starts it ends it, too, with all that it has open.

let looker: Promise<FaceLooker>

const handlers = {
  async open(path: string): Promise<Pick<FilmFrames, 'width' | 'height' | 'seconds'>> {
    const frames = openFrames(path)
    // Set before the first await, so that a call arriving while the film still opens waits for it.
    // If opening fails, later calls fail with the same error.
    looker = frames.then((film) => lookerAt(film, openFilmModels(loadModelFile)))
    const { width, height, seconds } = await frames
    return { width, height, seconds }
  },
  // A function can't be posted to a worker, so progress goes through a port.
  look: async (part: Part, port: MessagePort) => (await looker).look(part, watchOver(port).onProgress),
  judge: async (chains: readonly Chain[]) => (await looker).judge(chains),
  follow: async (clues: Clues, ways: readonly Way[], port: MessagePort) =>
    (await looker).follow(clues, ways, watchOver(port).onProgress),
}

export type LookingWorker = typeof handlers

serveCalls(handlers)
