import { type FaceJob, faceJobFor } from '@/engine/film/faces/covers'
import type { FaceWorker } from '@/engine/film/faces/faceWorker'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import type { VideoProjectDocument } from '@/engine/film/film'
import { watched } from '@/engine/media/watchPort'
import { callsTo } from '@/platform/browser/workerCalls'
import { PlatformError, type Watch } from '@/platform/errors'
import type { Files } from '@/platform/files'

export async function findFilmFaces(files: Files, job: FaceJob, watch: Watch): Promise<FilmFaces> {
  const { facesPath, searchedPath } = job
  const worker = new Worker(new URL('./faceWorker.ts', import.meta.url), { type: 'module' })
  const { signal } = watch
  // What was found by then is kept, so nobody has to wait for its end.
  const given = new Promise<never>((_, reject) => {
    const giveUp = () => reject(new PlatformError('cancelled', 'Faces are not looked for any longer'))
    signal?.addEventListener('abort', giveUp)
    if (signal?.aborted) giveUp()
  })
  try {
    const found = watched(watch, (port) => callsTo<FaceWorker>(worker).find(job, port))
    const faces = await Promise.race([found, given])
    await files.refresh([facesPath, searchedPath])
    if (files.has(searchedPath)) await files.remove(searchedPath)
    return faces
  } catch (error) {
    await files.refresh([searchedPath])
    throw error
  } finally {
    worker.terminate()
  }
}

/** Finds the faces of all clips of a film in which some are to be hidden, where nobody has done that yet. */
export async function findHidden(
  files: Files,
  { videoClips }: VideoProjectDocument,
  folder: string,
  { signal }: Watch,
): Promise<void> {
  for (const clip of videoClips) {
    const job = faceJobFor(clip, folder)
    if (clip.faceBlurConfig?.targetFaces.length && !files.has(job.facesPath))
      await findFilmFaces(files, job, { signal })
  }
}
