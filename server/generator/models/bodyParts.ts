import { cropped, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { Box } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import { compileModel, type Model } from '@/engine/vision/runtime'

/** What a place of a photo shows, in the model's own order. */
const kinds = ['background', 'hair', 'body', 'face', 'clothes', 'things'] as const
type Kind = (typeof kinds)[number]

/** How surely each place of a box shows something; all kinds together make 1. `things` are glasses, hats, headphones. */
export type BodyParts = Record<Kind, Values>

const side = 256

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
