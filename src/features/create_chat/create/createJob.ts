import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { Order } from '@/credits/priceList'
import { keepDraft } from '@/features/create_chat/create/draft'
import type { CreateOptions } from '@/features/create_chat/create/options'
import { isPromptShortEnough } from '@/generate/promptLength'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { buildGeminiImageSteps, buildVeoJobInputs } from '@/jobs/flowSteps'
import { runTrackedJob } from '@/jobs/runJob'
import { readProjectConfig, writeProjectConfig } from '@/projects/projectFolder'

/** What decides the price of a picture or video. */
export const createOrder = ({ isVideo, resolution, audio }: Omit<CreateOptions, 'ratio'>): Order => ({
  kind: isVideo ? 'textAnimate' : 'imageGenerate',
  resolution,
  audio,
})

interface CreateRequest {
  prompt: string
  /** What the chosen style adds to the prompt. */
  styleName: string
  options: CreateOptions
  /** The project that gets the result; without one a new project begins. */
  project?: string | null
  fromResultPage?: boolean
}

/** Starts a picture or video. Answers where it will lie; nothing when there is no prompt or it could not start. */
export async function runAiCreateJob(request: CreateRequest): Promise<string | null> {
  const { prompt, styleName, options, project, fromResultPage = false } = request
  if (!prompt.trim() || !isPromptShortEnough(prompt)) return null
  const { isVideo, ratio, resolution, audio } = options
  const event = isVideo ? 'ac_video' : 'ac_async'
  const whole = styleName ? `${prompt}, ${styleName}` : prompt
  const job = await runWithBusyIndicator(() => {
    logAnalyticsEvent(`${event}_${fromResultPage ? 'gen' : 'create'}`, { text: prompt, style: styleName })
    return runTrackedJob(isVideo ? 'textAnimate' : 'imageGenerate', {
      project: project ?? { feature: isVideo ? 'textToVideo' : 'textToImage', prompt },
      extension: isVideo ? 'mp4' : 'png',
      order: { resolution, audio },
      steps: isVideo
        ? buildVeoJobInputs(whole, { ratio, resolution, audio })
        : buildGeminiImageSteps(whole, { ratio, resolution }),
      parameters: { project_config: JSON.stringify({ feature: isVideo ? 'textToVideo' : 'textToImage' }) },
    })
  })
  if (!job) return null
  keepDraft({ prompt: '' })
  const config = project && (await readProjectConfig(project))
  if (config) await writeProjectConfig(project, { ...config, prompt })
  return job.outputPath
}
