import { type FaceJob, faceJobFor } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/faceTracks'
import type { FaceWorker } from '@/engine/film/faces/faceWorker'
import type { VideoProjectDocument } from '@/engine/film/film'
import { watched } from '@/engine/media/watchPort'
import { callsTo } from '@/platform/browser/workerCalls'
import type { Watch } from '@/platform/errors'
import type { Files } from '@/platform/files'

export async function followFaces(files: Files, job: FaceJob, watch: Watch): Promise<FilmFaces> {
  const worker = new Worker(new URL('./faceWorker.ts', import.meta.url), { type: 'module' })
  try {
    return await watched(watch, (port) => callsTo<FaceWorker>(worker).follow(job, port))
  } finally {
    worker.terminate()
    // What was followed before a failure is there all the same.
    await files.refresh([job.facesPath, ...job.covers.map(({ path }) => path)])
  }
}

/** Follows all hidden faces of a film that nobody has followed yet. */
export async function followHidden(
  files: Files,
  { videoClips }: VideoProjectDocument,
  folder: string,
  { signal }: Watch,
): Promise<void> {
  for (const clip of videoClips) {
    const job = faceJobFor(clip, folder, (path) => !files.has(path))
    if (job.covers.length) await followFaces(files, job, { signal })
  }
}
