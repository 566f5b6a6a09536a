import { cropped, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { type BodyKind, bodyKinds, bodyKindsIn, bodyKindsSide as side } from '@/engine/vision/bodyKinds'
import type { Box } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import { compileModel, type Model } from '@/engine/vision/runtime'

/** How surely each place of a box shows something; all kinds together make 1. */
export type BodyParts = Record<BodyKind, Values>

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
  const model = await modelIn(contentFolder)
  const shares = await bodyKindsIn(seen, model)
  if (twice) {
    const place = (at: number) => at - 2 * (at % side) + side - 1
    const mirrored = await bodyKindsIn(
      seen.map((_, at) => seen[place(Math.floor(at / 3)) * 3 + (at % 3)]!),
      model,
    )
    for (const kind of bodyKinds)
      shares[kind] = shares[kind].map((value, at) => (value + mirrored[kind][place(at)]!) / 2)
  }
  return Object.fromEntries(
    bodyKinds.map((kind) => [kind, stretchedValues(shares[kind], side, side, width, height)]),
  ) as BodyParts
}
