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
  const seen = new Float32Array(side * side * 3)
  for (let at = 0; at < seen.length; at++) seen[at] = planes[at % 3]![Math.floor(at / 3)]!
  // Without colours it does not know skin.
  const isGrey = seen.every((value, at) => at % 3 === 0 || Math.abs(value - seen[at - 1]!) < 0.03)
  if (isGrey) for (let at = 0; at < seen.length; at++) seen[at]! *= skinTint[at % 3]!
  // A black suit in a dark room is nothing to the model, until its shadows are lifted.
  const dark = seen.reduce((sum, value) => sum + (value < 0.12 ? 1 : 0), 0) / seen.length
  const lift = mix(1, 0.5, smooth(0.08, 0.35, dark))
  if (lift < 1) for (let at = 0; at < seen.length; at++) seen[at] = Math.max(0, seen[at]!) ** lift
  const model = await modelIn(contentFolder)
  const shares = kinds.map(() => new Float32Array(side * side))
  for (const mirrored of twice ? [false, true] : [false]) {
    const place = (at: number) => (mirrored ? at - 2 * (at % side) + side - 1 : at)
    const input = mirrored ? seen.map((_, at) => seen[place(Math.floor(at / 3)) * 3 + (at % 3)]!) : seen
    const [answer] = await model(input, [1, side, side, 3])
    for (let at = 0; at < side * side; at++) {
      const values = kinds.map((_, kind) => Math.exp(answer![at * kinds.length + kind]!))
      const sum = values.reduce((all, value) => all + value, 0) * (twice ? 2 : 1)
      for (const [kind, value] of values.entries()) shares[kind]![place(at)]! += value / sum
    }
  }
  return Object.fromEntries(
    kinds.map((kind, index) => [kind, stretchedValues(shares[index]!, side, side, width, height)]),
  ) as BodyParts
}
