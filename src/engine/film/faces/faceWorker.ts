import type { FaceJob } from '@/engine/film/faces/covers'
import { openFrames } from '@/engine/film/faces/fileFrames'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import type { FilmFrames } from '@/engine/film/faces/filmFrames'
import { openFilmModels } from '@/engine/film/faces/filmModels'
import { type Searched, searchFilm } from '@/engine/film/faces/searchFilm'
import { storedJson } from '@/engine/film/faces/storedJson'
import { watchOver } from '@/engine/media/watchPort'
import { loadModelFile } from '@/engine/vision/modelFiles'
import { serveCalls } from '@/platform/browser/workerCalls'
import { writeFile } from '@/platform/browser/workerFiles'

/** Places to a tenth of a pixel, times to a tenth of a millisecond. */
const shortText = (value: unknown): string =>
  JSON.stringify(value, (_, one) => (typeof one === 'number' ? Math.round(one * 1e4) / 1e4 : one))

const handlers = {
  /** Finds all faces of a file, unless that is done. After a killed page it goes on where it was. */
  async find({ path, facesPath, searchedPath }: FaceJob, port: MessagePort): Promise<FilmFaces> {
    const done = await storedJson<FilmFaces>(facesPath)
    if (done) return done
    const { signal, onProgress } = watchOver(port)
    const frames = await openFrames(path)
    try {
      const faces = await searchFilm(abortable(frames, signal), await openFilmModels(loadModelFile), {
        known: await storedJson<Searched>(searchedPath),
        keep: (searched) => writeFile(searchedPath, shortText(searched)),
        onProgress,
      })
      await writeFile(facesPath, shortText(faces))
      return faces
    } finally {
      frames.close()
    }
  },
}

const abortable = (film: FilmFrames, signal: AbortSignal): FilmFrames => ({
  ...film,
  async *from(frame) {
    for await (const picture of film.from(frame)) {
      signal.throwIfAborted()
      yield picture
    }
  },
})

export type FaceWorker = typeof handlers

serveCalls(handlers)
