import { platform } from '@/app/environment'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { runTrackedJob } from '@/jobs/runJob'
import { folderOf } from '@/platform/filePaths'

/** Puts a film that this browser can show in place of one that it cannot. The backend's codecs know more. */
export async function convertClip(path: string, tell: (share: number) => void): Promise<void> {
  const outputPath = `${folderOf(path)}/converted.mp4`
  const stop = backgroundJobs().listen(() => {
    const progress = backgroundJobs().jobs.find((job) => job.outputPath === outputPath)?.progress
    if (progress !== undefined) tell(progress)
  })
  try {
    const uploads = { 'video.mp4': path }
    await runTrackedJob('convert', { uploads, outputPath, video: true }, { foreground: true })
    await platform().files.move(outputPath, path)
  } finally {
    stop()
  }
}
