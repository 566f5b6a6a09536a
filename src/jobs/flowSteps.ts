import type { JobStep } from '@/content/catalogue'
import type { DataValue } from '@/platform/cloud/documents'

/** What a step's result should be like; what is absent is the engine's choice. */
interface WantedOutput {
  ratio?: string
  resolution?: string
  audio?: boolean
}

const present = (output: WantedOutput): Record<string, DataValue> =>
  Object.fromEntries(Object.entries(output).filter(([, value]) => value !== undefined))

/** Makes a picture from words alone. */
export const buildGeminiImageSteps = (prompt: string, output: Omit<WantedOutput, 'audio'>): JobStep[] => [
  { engine: 'gemini', inputs: [], prompt, outputs: [present(output)] },
]

interface VideoFrames {
  /** Names of uploaded pictures, such as "image" and "image2", that the video begins and ends with. */
  firstFrame?: string
  lastFrame?: string
}

/** Makes a video from words, and from the frames where there are any. */
export const buildVeoJobInputs = (
  prompt: string,
  output: WantedOutput,
  { firstFrame, lastFrame }: VideoFrames = {},
): JobStep[] => [
  {
    engine: 'veo',
    inputs: [
      ...(firstFrame ? [{ source: `user:${firstFrame}`, role: 'firstFrame' }] : []),
      ...(lastFrame ? [{ source: `user:${lastFrame}`, role: 'lastFrame' }] : []),
    ],
    prompt,
    outputs: [present(output)],
  },
]

interface EditStep {
  model: string
  prompt?: string
  params?: Readonly<Record<string, DataValue>>
  inputs?: readonly { source: string; role: string }[]
}

/** One step of a model that edits pictures. */
export const buildEditStep = ({ model, prompt, params, inputs = [] }: EditStep): JobStep => ({
  engine: 'eachlabs',
  model,
  version: '0.0.1',
  ...(params && Object.keys(params).length && { params }),
  ...(prompt && { prompt }),
  inputs: [...inputs],
  outputs: [{}],
})

/** Enlarges a picture to twice its size and sharpens its faces. */
export const buildUpscaleImageRequest = (): JobStep[] => [
  buildEditStep({
    model: 'topaz-upscale-image',
    params: {
      face_enhancement: true,
      face_enhancement_strength: 0.8,
      model: 'Standard V2',
      output_format: 'jpeg',
      subject_detection: 'All',
      upscale_factor: 2,
    },
    inputs: [{ source: 'user:image', role: 'image_url' }],
  }),
]

/** Brings out the colours of a picture. */
export const buildBeautifyRequest = (): JobStep[] => [
  buildEditStep({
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
  }),
]

/** Makes everything transparent but what a picture is about. */
export const buildRemoveBackgroundRequest = (): JobStep[] => [
  buildEditStep({ model: 'rembg', inputs: [{ source: 'user:image', role: 'image' }] }),
]

/** Changes a video after words, and after a picture that ships with the app where there is one. */
export const buildOmniVideoRequest = (prompt: string, refImage?: string): JobStep[] => [
  {
    engine: 'omni',
    inputs: [
      { source: 'user:video', role: 'video' },
      ...(refImage ? [{ source: `asset:${refImage}`, role: 'refImage' }] : []),
    ],
    prompt,
    outputs: [{}],
  },
]
