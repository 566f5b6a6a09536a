import { logAnalyticsEvent } from '@/app/logging/analytics'
import { isPromptShortEnough } from '@/generate/promptLength'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { buildVeoJobInputs } from '@/jobs/flowSteps'
import { runTrackedJob } from '@/jobs/runJob'
import { projectOf } from '@/projects/projectFolder'

/** Makes a film of a prompt, in a project of its own, and answers its folder. Null when nothing was begun. */
export async function submitCustomMotion(prompt: string, again = false): Promise<string | null> {
  if (!prompt.trim() || !isPromptShortEnough(prompt)) return null
  logAnalyticsEvent(again ? 'custm_regen_tap' : 'custm_new_tap', { prompt })
  const job = await runWithBusyIndicator(() =>
    runTrackedJob('textAnimate', {
      project: { feature: 'customMotion', prompt },
      extension: 'mp4',
      steps: buildVeoJobInputs(prompt, {}),
    }),
  )
  return projectOf(job?.outputPath)
}
