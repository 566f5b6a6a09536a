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

/** Looks at one box of the picture, and answers in the size `width` × `height`. `twice` asks the mirrored picture too. */
export async function bodyPartsIn(
  picture: Picture,
  box: Box,
  width: number,
  height: number,
  contentFolder: string,
  twice = false,
): Promise<BodyParts> {
  const part = cropped(picture, box.x, box.y, box.width, box.height)
  const planes = planesOf(part).map((plane) => {
    const [w, h] = [Math.min(side, box.width), Math.min(side, box.height)]
    return stretchedValues(reducedValues(plane, box.width, box.height, w, h), w, h, side, side)
  })
  const model = await modelIn(contentFolder)
  const shares = kinds.map(() => new Float32Array(side * side))
  for (const mirrored of twice ? [false, true] : [false]) {
    const seen = (at: number) => (mirrored ? at - 2 * (at % side) + side - 1 : at)
    const input = new Float32Array(side * side * 3)
    for (let at = 0; at < input.length; at++) input[at] = planes[at % 3]![seen(Math.floor(at / 3))]!
    const [answer] = await model(input, [1, side, side, 3])
    for (let at = 0; at < side * side; at++) {
      const values = kinds.map((_, kind) => Math.exp(answer![at * kinds.length + kind]!))
      const sum = values.reduce((all, value) => all + value, 0) * (twice ? 2 : 1)
      for (const [kind, value] of values.entries()) shares[kind]![seen(at)]! += value / sum
    }
  }
  return Object.fromEntries(
    kinds.map((kind, index) => [kind, stretchedValues(shares[index]!, side, side, width, height)]),
  ) as BodyParts
}
