import type { MediaItem } from '@/content/catalogue'
import type { Order } from '@/credits/priceList'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { buildOmniVideoRequest } from '@/jobs/flowSteps'
import { fillPromptPlaceholders } from '@/jobs/prompts'
import { runTrackedJob } from '@/jobs/runJob'
import { resolveLanguageCode } from '@/l10n/localizedText'
import { nameOf } from '@/platform/filePaths'
import { sourceVideoPath } from '@/projects/projectFolder'

/** What decides the price of a style for a clip of this length. */
export const aiVideoFilterOrder = (item: MediaItem, seconds: number): Order => ({ kind: 'aiVideoEdit', item, seconds })

/** Renders the project's clip in a style. `inputs` are the texts that the style asked for. */
export function startAiVideoFilterGeneration(
  template: MediaItem,
  inputs: readonly string[],
  clip: { project: string; seconds: number },
): Promise<JobRecord | undefined> {
  const { filePath, prompt = {}, refImage, steps } = template
  return runWithBusyIndicator(() =>
    runTrackedJob('aiVideoEdit', {
      project: clip.project,
      extension: 'mp4',
      uploads: { 'video.mp4': sourceVideoPath(clip.project) },
      order: aiVideoFilterOrder(template, clip.seconds),
      steps: fillPromptPlaceholders(
        steps ?? buildOmniVideoRequest(resolveLanguageCode(prompt, 'en'), refImage),
        inputs,
      ),
      parameters: { video_name: nameOf(filePath), ...(clip.seconds > 0 && { video_seconds: clip.seconds }) },
    }),
  )
}
