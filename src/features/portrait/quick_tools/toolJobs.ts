import { logWarning } from '@/app/logging/log'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { priceOf } from '@/credits/prices'
import { creditTotal } from '@/credits/wallet'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { buildRemoveBackgroundRequest, buildUpscaleImageRequest } from '@/jobs/flowSteps'
import { flowWish } from '@/jobs/flowTemplates'
import { runTrackedJob, type TrackedJobRequest } from '@/jobs/runJob'
import { textsOf } from '@/l10n/useTexts'
import { cutOutSubject } from '@/media/faces/subjectCutout'
import { nextTimeMs } from '@/platform/files'
import { procFolderOf, sourceOf } from '@/projects/projectFolder'

/** Tools that do one thing to one photo. */
export type QuickTool = 'backgroundImage' | 'enhance' | 'restoreOld' | 'colorize'

/** A face must take this share of a photo for the device to do as well as the backend. */
const leastFaceShare = 0.05

/** Runs a tool as a job, on the photo of a project. */
export async function startToolJob(tool: QuickTool, project: string): Promise<{ job: JobRecord }> {
  const uploads = { 'image.png': photoOf(project) }
  return { job: await runTrackedJob(tool, { project, uploads, ...(await requestOf(tool)) }) }
}

function photoOf(project: string): string {
  const photo = sourceOf(project)
  if (!photo) throw new Error(`${project} has no photo`)
  return photo
}

async function requestOf(tool: QuickTool): Promise<TrackedJobRequest> {
  if (tool === 'enhance') return { steps: buildUpscaleImageRequest() }
  if (tool === 'backgroundImage') return { steps: buildRemoveBackgroundRequest() }
  return flowWish(tool)
}

/**
 * Removes the background of a project's photo without a job, at no cost. Where nobody is seen closely the backend does it
 * better: then this answers null, unless the backend has failed. `onRough` gets a first cut-out whoever makes the fine one.
 */
export async function removeBackgroundOnDevice(
  project: string,
  { hasFailed = false, onRough }: { hasFailed?: boolean; onRough?(image: ImageBitmap): void } = {},
): Promise<string | null> {
  if (remoteConfigBool('is_flask_bg_remove') && !hasFailed) return null
  try {
    const path = `${procFolderOf(project)}${nextTimeMs()}.png`
    const options = { leastFaceShare: hasFailed ? 0 : leastFaceShare, onRough }
    return (await cutOutSubject(photoOf(project), path, options)) ? path : null
  } catch (error) {
    logWarning('The background cannot be removed on this device', error)
    return null
  }
}

/** Tools that begin by themselves have no button with a price, so they ask. Without enough credits the job itself says so. */
export async function agreesToPrice(tool: QuickTool): Promise<boolean> {
  const price = priceOf({ kind: tool })
  const balance = price > 0 ? await creditTotal() : 0
  if (price === 0 || balance < price) return true
  const texts = textsOf('common')
  return showWarningConfirm(texts.thisCostsCredits({ price, balance }), {
    harmless: true,
    confirmLabel: texts.continue,
  })
}
