import { platform, service } from '@/app/environment'
import { JobCancelledException } from '@/app/errors'
import { SharedRuns } from '@/app/logging/serialQueue'
import { busyStep } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { runJobForResult, runTrackedJob } from '@/jobs/runJob'
import type { Watch } from '@/platform/errors'
import { folderOf } from '@/platform/filePaths'

export type TellProgress = (progress: { readonly share?: number; readonly cancel?: () => void }) => void

/** How much of the time the way to the backend takes. */
const sendingShare = 0.3

/** A film that is left and opened again joins what goes on. */
const conversions = service(() => new SharedRuns<string>())

/** Puts a film that this browser can show in place of one that it cannot. The backend's codecs know more. */
export const convertClip = (path: string, tell: TellProgress): Promise<void> =>
  conversions().run(path, async () => {
    const { files } = platform()
    const outputPath = `${folderOf(path)}/converted.mp4`
    // An earlier run of the app may have asked for it.
    if (!files.has(outputPath)) await runConversion(path, outputPath, tell)
    await files.move(outputPath, path)
  })

/** Makes a sound that this browser cannot play into one that it can. */
export async function convertSound(path: string, outputPath: string, watch: Watch): Promise<void> {
  await runJobForResult('convert', { uploads: { 'sound.m4a': path }, outputPath, video: true }, watch)
}

async function runConversion(path: string, outputPath: string, tell: TellProgress): Promise<void> {
  const jobs = backgroundJobs()
  // Clips are sent one after the other, and only the one on its way has news.
  let stopListening = () => {}
  const prepare = async () => {
    stopListening = busyStep().listen((step) => {
      // One with a label tells of this clip itself.
      if (step?.share && !step.label) tell({ share: step.share * sendingShare })
    })
  }
  try {
    const { id } = await runTrackedJob('convert', { prepare, uploads: { 'video.mp4': path }, outputPath, video: true })
    stopListening()
    // The editor tells of it: nobody else needs to.
    jobs.update(id, { pageHandled: true })
    const cancel = () => void jobs.cancelJob(id)
    stopListening = jobs.listen(() => {
      const { progress = 0 } = jobs.job(id) ?? {}
      tell({ share: sendingShare + progress * (1 - sendingShare), cancel })
    })
    if (!(await jobs.finished(id))) throw new JobCancelledException('The conversion was given up')
    await jobs.stopTrackingJob(id)
  } finally {
    stopListening()
  }
}
