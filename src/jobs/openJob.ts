import { logInfo } from '@/app/logging/log'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { fetchOwnJob } from '@/jobs/documents'
import { openResult } from '@/projects/openProject'

/** Opens what a job has made, or where it can be asked for again. A page that works on it already stays as it is. */
export async function openJobResult(id: string): Promise<void> {
  const state = backgroundJobs()
  // The device forgets a job once a page has its result; the backend knows where that went.
  const path = state.job(id)?.outputPath ?? (await fetchOwnJob(id))?.metadataIn.output_path
  if (typeof path !== 'string') logInfo(`Nothing is known of the job ${id}`)
  else if (!state.isSeen(path)) await openResult(path)
}
