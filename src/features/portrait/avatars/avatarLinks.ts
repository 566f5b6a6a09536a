/*
 * Handles two kinds of incoming link. One resets the app to the avatars page with a category; the
 * other fetches a finished order's job, makes a project from its photo, selects that project and
 * hands the result to the background jobs.
 */
import { callCloudFunction } from '@/app/cloudFunctions'
import { platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logInfo, logWarning } from '@/app/logging/log'
import type { IncomingLink } from '@/app/routing/links/launchContext'
import { resetToPage } from '@/app/routing/pages'
import { generalErrorText } from '@/gui_widgets/popups/messages'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { backgroundJobs, newJobRecord } from '@/jobs/backgroundJobs'
import { fetchOwnJob } from '@/jobs/documents'
import type { GenerationJob } from '@/jobs/generationJob'
import { downloadJobResult } from '@/jobs/transfer'
import { createAvatarProject } from '@/media/projects/avatarProjects'
import { nextTimeMs } from '@/platform/files'
import { procFolderOf, setSelectedProject } from '@/projects/projectFolder'

/** A link to a category of avatars. */
export async function openAvatarCategory({ query }: IncomingLink): Promise<boolean> {
  const { avatar_category } = query
  // Only a missing parameter is refused; an empty string still counts as a category.
  if (avatar_category === undefined) return false
  logInfo(`Avatar category deeplink: ${avatar_category}`)
  // Not awaited, so true means that the link was taken, not that the page has opened.
  void resetToPage('page_init_avatars', { avatar_category })
  return true
}

/** Brings an avatar that was ordered on the web into a project here. */
export async function takeWebAvatar({ query: { avatar_job: id } }: IncomingLink): Promise<void> {
  if (id === undefined) return
  const fail = (reason: string) => logAnalyticsEvent('webav_result_fail', { reason })
  try {
    const job = await fetchOwnJob(id)
    if (!job) {
      // This ending and the one without a project are only logged; the toast is kept for
      // exceptions.
      logWarning(`WebfunnelAvatarResult: job ${id} not found or not owned`)
      return fail('not_found')
    }
    const project = await makeProject(job)
    if (!project) return fail('project')
    // The result's path lies in this project's folder, so the project must exist before the job
    // can be tracked.
    await setSelectedProject(project)
    logAnalyticsEvent('webav_result_recv')
    await backgroundJobs().track(newJobRecord(id, 'avatar', `${procFolderOf(project)}${nextTimeMs()}.png`))
  } catch (error) {
    logError(`WebfunnelAvatarResult: failed to deliver job ${id}`, error)
    fail('exception')
    showOverlayToast(generalErrorText(), { type: 'error' })
  }
}

async function makeProject({ metadataIn: { path_in_image: remote } }: GenerationJob): Promise<string | null> {
  // Null here ends the delivery with the reason `project`.
  if (typeof remote !== 'string') return null
  const { urls } = await callCloudFunction('s3_download_url', { paths: [remote], expiry_seconds: 7200 })
  // The photo is only a stopover: the project is created from it, then it is removed.
  const photo = `tmp/webavatar_${nextTimeMs()}_src.png`
  await downloadJobResult(urls[0]!, () => photo)
  try {
    // The `await` matters: with a bare `return` the `finally` block would start removing the photo
    // while the project is still being created from it.
    return await createAvatarProject(photo)
  } finally {
    await platform().files.remove(photo)
  }
}
