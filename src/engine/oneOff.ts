import { runMediaJob } from '@/engine/media/mediaClient'
import type { StillClipJob, TrimJob } from '@/engine/media/mediaWorker'
import type { Watch } from '@/platform/errors'
import type { Files } from '@/platform/files'

/** Writes the part of a video between two times as a file of its own. */
export const trimVideoRange = (files: Files, job: TrimJob, watch: Watch = {}): Promise<void> =>
  runMediaJob(files, job.outPath, watch, (calls, port) => calls.trim(job, port))

/** Writes a picture as a silent video of that length. */
export const encodeImageClip = (files: Files, job: StillClipJob, watch: Watch = {}): Promise<void> =>
  runMediaJob(files, job.outPath, watch, (calls, port) => calls.stillClip(job, port))
