import { platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { logWarning } from '@/app/logging/log'
import type { VisionSession } from '@/engine/vision/visionEngine'
import { buildEditStep } from '@/jobs/flowSteps'
import { requireFlowTemplate } from '@/jobs/flowTemplates'
import type { GenerationJob } from '@/jobs/generationJob'
import { fillStepPrompts } from '@/jobs/prompts'
import { type ResultRequest, runJobForResult } from '@/jobs/runJob'

/** Working files of the photo editor: "1" is its picture as a tool found it, "2" the tool's result. */
export const tmpImagePath = (name: string | number): string => `tmp/${name}.png`

/** The most that the backend's tools take. */
const mostPixels = 4_194_304

/** Writes the picture that is being edited to the working file "1". */
export const exportWorkingImage = (vision: VisionSession): Promise<void> =>
  vision.exportBase(tmpImagePath(1), mostPixels)

/** The request of a tool that works on the picture in the editor. */
export const workingImage = (vision: VisionSession): ResultRequest => ({
  uploads: { 'image.png': tmpImagePath(1) },
  prepare: () => exportWorkingImage(vision),
})

type OnCreated = (job: GenerationJob) => void | Promise<void>

/** Runs a tool's job and answers its picture. */
export async function runImageToolToImage(
  kind: JobKind,
  request: ResultRequest,
  onCreated?: OnCreated,
): Promise<ImageBitmap> {
  const path = await runJobForResult(kind, request, onCreated)
  const image = await platform().codec.decode(path)
  // Nobody knows the file when nobody named it.
  if (!request.resultPath && !request.outputPath) await platform().files.remove(path)
  return image
}

/** Runs a flow template on the pictures of a request. `values` fill the places in its prompts. */
export async function submitEditStepsJob(
  kind: JobKind,
  templateName: string,
  values: Readonly<Record<string, string>>,
  request: ResultRequest,
  onCreated?: OnCreated,
): Promise<ImageBitmap> {
  const template = await requireFlowTemplate(templateName)
  const steps = fillStepPrompts(template.steps, values)
  const parameters = { flow_id: template.flowId, ...request.parameters }
  return runImageToolToImage(kind, { order: { item: template }, ...request, steps, parameters }, onCreated)
}

export const runColorizeJob = (vision: VisionSession, onCreated?: OnCreated): Promise<ImageBitmap> =>
  submitEditStepsJob('colorize', 'colorize', {}, workingImage(vision), onCreated)

export function runBeautifyJob(vision: VisionSession, onCreated?: OnCreated): Promise<ImageBitmap> {
  const step = buildEditStep({
    model: 'nano-banana-edit',
    prompt: "don't change anything, jus turn the image into a colorful image",
    inputs: [{ source: 'user:image', role: 'image_urls' }],
    params: {
      num_images: 1,
      sync_mode: 'false',
      output_format: 'png',
      aspect_ratio: 'auto',
      limit_generation: 'true',
      image_urls: [],
    },
  })
  return runImageToolToImage('beautify', { ...workingImage(vision), steps: [step] }, onCreated)
}

/** Lays a tool's result over the picture it started from. `intensity` is 0 to 100; null when there is no result. */
export async function postProcessBlend(vision: VisionSession, intensity: number): Promise<ImageBitmap | null> {
  const [before, result] = [tmpImagePath(1), tmpImagePath(2)]
  const { files } = platform()
  if (!files.has(before) || !files.has(result)) {
    logWarning('ControllerEnhance: postProc: image(s) not found')
    return null
  }
  await vision.blend(result, before, intensity / 100)
  return vision.output()
}
