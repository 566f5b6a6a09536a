import { cropped, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { mix, reducedValues, smooth, stretchedValues } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import { compileModel, type Model } from '@/engine/vision/runtime'

/** What a place of a photo shows, in the model's own order. */
const kinds = ['background', 'hair', 'body', 'face', 'clothes', 'things'] as const
type Kind = (typeof kinds)[number]

/** How surely each place of a box shows something; all kinds together make 1. `things` are glasses, hats, headphones. */
export type BodyParts = Record<Kind, Values>

const side = 256
const skinTint = [1, 0.82, 0.7] as const

const opened = new Map<string, Promise<Model>>()

/** The model stays loaded in each process. */
function modelIn(contentFolder: string): Promise<Model> {
  let model = opened.get(contentFolder)
  if (!model) {
    const loadFile = visionFilesIn(contentFolder)
    model = loadFile('body_parts.tflite').then((bytes) => compileModel(bytes, loadFile))
    model.catch(() => opened.delete(contentFolder))
    opened.set(contentFolder, model)
  }
  return model
}

/** Looks at one box of the picture, and answers in the size `width` × `height`. */
export async function bodyPartsIn(
  picture: Picture,
  box: Box,
  width: number,
  height: number,
  contentFolder: string,
): Promise<BodyParts> {
  const part = cropped(picture, box.x, box.y, box.width, box.height)
  const planes = planesOf(part).map((plane) => {
    const [w, h] = [Math.min(side, box.width), Math.min(side, box.height)]
    return stretchedValues(reducedValues(plane, box.width, box.height, w, h), w, h, side, side)
  })
  const input = new Float32Array(side * side * 3)
  for (let at = 0; at < input.length; at++) input[at] = planes[at % 3]![Math.floor(at / 3)]!
  // Without colours it does not know skin.
  const isGrey = input.every((value, at) => at % 3 === 0 || Math.abs(value - input[at - 1]!) < 0.03)
  if (isGrey) for (let at = 0; at < input.length; at++) input[at]! *= skinTint[at % 3]!
  // A black suit in a dark room is nothing to the model, until its shadows are lifted.
  const dark = input.reduce((sum, value) => sum + (value < 0.12 ? 1 : 0), 0) / input.length
  const lift = mix(1, 0.5, smooth(0.08, 0.35, dark))
  if (lift < 1) for (let at = 0; at < input.length; at++) input[at] = Math.max(0, input[at]!) ** lift
  const [answer] = await (await modelIn(contentFolder))(input, [1, side, side, 3])
  const shares = kinds.map(() => new Float32Array(side * side))
  for (let at = 0; at < side * side; at++) {
    let sum = 0
    for (let kind = 0; kind < kinds.length; kind++) {
      const value = Math.exp(answer![at * kinds.length + kind]!)
      shares[kind]![at] = value
      sum += value
    }
    for (const share of shares) share[at]! /= sum
  }
  return Object.fromEntries(
    kinds.map((kind, index) => [kind, stretchedValues(shares[index]!, side, side, width, height)]),
  ) as BodyParts
}
