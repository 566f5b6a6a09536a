import { readFileSync } from 'node:fs'
import { writingIn } from '@/engine/vision/fill/writing'
import type { FlowId } from '@/jobs/flowKinds'
import { buildBeautifyRequest, buildGeminiImageSteps, buildUpscaleImageRequest } from '@/jobs/flowSteps'
import { fillStepPrompts } from '@/jobs/prompts'
import { pictureStep } from './catalogue'
import { pixelsOf } from './faceTools'
import { generated, type Model, photoFile } from './people'
import { changedBy, drawn, type Plate } from './plate'
import { marks, type Stroke } from './tricks'

interface Size {
  width: number
  height: number
}

/** What one of the app's tools makes of a photo. */
export type Change = (photo: Plate) => Promise<Plate>

/** A photo and what tools make of it, each made of the photo itself and shown in the size of a tile. */
export async function versions({ width, height }: Size, photo: Plate, ...changes: readonly Change[]): Promise<Plate[]> {
  const all = [photo]
  for (const change of changes) all.push(await change(photo))
  return Promise.all(all.map((plate) => changedBy(plate, (image) => image.resize(width, height, { fit: 'fill' }))))
}

/** The upper part of a picture, where a portrait has its face. */
export const upperPart = (plate: Plate, { width, height }: Size): Promise<Plate> =>
  changedBy(plate, (image) => image.resize(width, height, { position: 'top' }))

const flowsFile = 'public/packages/gui_editor/assets/flows/config.json'

/** What the app sends when somebody has chosen this. */
export function requestOf(id: FlowId, prompt = '') {
  const { flowTemplate } = JSON.parse(readFileSync(flowsFile, 'utf8'))[id]
  const steps = fillStepPrompts(flowTemplate.steps, { prompt, face_center_points: '' })
  return { flow_id: flowTemplate.flowId, steps }
}

/** A tool that sends a photo, what a person wants, and what they have marked. */
export const flow =
  (id: FlowId, prompt = '', marked?: Marked): Change =>
  async (photo) =>
    generated({
      parameters: requestOf(id, prompt),
      inputs: { image: photo, ...(marked && { mask: await maskOf(photo, marked) }) },
    })

export const beautified: Change = (photo) =>
  generated({ parameters: { steps: buildBeautifyRequest() }, inputs: { image: photo } })

export const enlarged: Change = (photo) =>
  generated({ parameters: { steps: buildUpscaleImageRequest() }, inputs: { image: photo } })

/** What a finger has marked with a brush, or the white parts of a picture. */
type Marked = readonly Stroke[] | Plate

const maskOf = async (photo: Plate, marked: Marked): Promise<Plate> =>
  'data' in marked
    ? marked
    : drawn(photo.width, photo.height, `<rect width="100%" height="100%"/><g stroke="#fff">${marks(marked, photo)}</g>`)

export const erased =
  (marked: Marked): Change =>
  async (photo) =>
    generated({
      ...{ route: '/image/inpaint', parameters: {} },
      inputs: { image: photo, mask: await maskOf(photo, marked) },
    })

/** The text eraser finds the letters under the strokes, and only they go. */
export const withoutWriting =
  (strokes: readonly Stroke[]): Change =>
  async (photo) => {
    const { width, height, data } = await maskOf(photo, strokes)
    const values = Float32Array.from({ length: width * height }, (_, at) => data[at * 3]! / 255)
    const letters = writingIn(pixelsOf(photo), { width, height, values })
    const mask = Buffer.alloc(letters.values.length * 3)
    for (const [at, value] of letters.values.entries()) mask.fill(value * 255, at * 3, at * 3 + 3)
    return erased({ width: letters.width, height: letters.height, data: mask })(photo)
  }

const ratios = { '3:4': 3 / 4, '1:1': 1, '16:9': 16 / 9 } as const

/** A portrait in one of the styles that the app's catalogue offers. */
export async function portrait(who: Model, prompt: string, size: Size): Promise<Plate> {
  const away = (ratio: keyof typeof ratios) => Math.abs(Math.log((ratios[ratio] * size.height) / size.width))
  const [ratio] = (Object.keys(ratios) as (keyof typeof ratios)[]).sort((one, other) => away(one) - away(other))
  const steps = pictureStep(`Portrait of this person: ${prompt}.`, 1, ratio)
  return upperPart(
    await generated({ route: '/image/avatarize', parameters: { steps }, inputs: { image: photoFile(who) } }),
    size,
  )
}

/** The child that one was, or that two could have. */
export async function childOf([one, other]: readonly [Model, Model?], size: Size): Promise<Plate> {
  const parameters = other ? requestOf('couplechild', 'daughter') : requestOf('agechanger', '7 years old')
  const inputs = { image: photoFile(one), ...(other && { image2: photoFile(other) }) }
  return upperPart(await generated({ parameters, inputs }), size)
}

/** A picture of what a sentence says. */
export const picturedByWords = async (prompt: string, size: Size): Promise<Plate> =>
  upperPart(await generated({ parameters: { steps: buildGeminiImageSteps(prompt, {}) }, inputs: {} }), size)
