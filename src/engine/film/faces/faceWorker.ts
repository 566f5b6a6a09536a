import type { FaceJob } from '@/engine/film/faces/covers'
import type { FaceLooker } from '@/engine/film/faces/faceLooker'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import type { LookingWorker } from '@/engine/film/faces/lookingWorker'
import { type Searched, searchFilm } from '@/engine/film/faces/searchFilm'
import { storedJson } from '@/engine/film/faces/storedJson'
import { watched, watchOver } from '@/engine/media/watchPort'
import { callsTo, serveCalls } from '@/platform/browser/workerCalls'
import { writeFile } from '@/platform/browser/workerFiles'

/** More of them would take the memory of a phone. Half of the cores stay free for everything else. */
const mostLookers = 4
/** For fewer frames another one is not worth its start. */
const framesEach = 12

/** Places to a tenth of a pixel, times to a tenth of a millisecond. */
const shortText = (value: unknown): string =>
  JSON.stringify(value, (_, one) => (typeof one === 'number' ? Math.round(one * 1e4) / 1e4 : one))

const handlers = {
  /** Finds all faces of a file, unless that is done. What was known when it ended the last time is not looked for again. */
  async find({ path, facesPath, searchedPath }: FaceJob, port: MessagePort): Promise<FilmFaces> {
    const done = await storedJson<FilmFaces>(facesPath)
    if (done) return done
    const { onProgress } = watchOver(port)
    const first = openLooker(path)
    const film = await first.opened
    const count = Math.min(mostLookers, navigator.hardwareConcurrency >> 1, Math.ceil(film.seconds.length / framesEach))
    const others = Array.from({ length: count - 1 }, () => openLooker(path))
    const lookers = [first, ...others]
    let keeping: Promise<unknown> = Promise.resolve()
    try {
      const faces = await searchFilm(film, lookers, {
        known: await storedJson<Searched>(searchedPath),
        keep(searched) {
          const text = shortText(searched)
          keeping = keeping.then(() => writeFile(searchedPath, text))
          return keeping
        },
        onProgress,
      })
      await writeFile(facesPath, shortText(faces))
      return faces
    } finally {
      for (const { close } of lookers) close()
    }
  },
}

function openLooker(path: string) {
  const worker = new Worker(new URL('./lookingWorker.ts', import.meta.url), { type: 'module' })
  const calls = callsTo<LookingWorker>(worker)
  const opened = calls.open(path)
  // Whoever asks it for something is told, too.
  opened.catch(() => {})
  return {
    opened,
    look: (part, onProgress) => watched({ onProgress }, (port) => calls.look(part, port)),
    judge: (chains) => calls.judge(chains),
    follow: (clues, ways, onProgress) => watched({ onProgress }, (port) => calls.follow(clues, ways, port)),
    close: () => worker.terminate(),
  } satisfies FaceLooker & Record<string, unknown>
}

export type FaceWorker = typeof handlers

serveCalls(handlers)
