import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { zipped } from '@server/generator/archive'
import { editedByWords, joinsPhotos } from '@server/generator/edits'
import { swapped } from '@server/generator/faces/swap/swap'
import { type FlowMaterial, flows } from '@server/generator/flows'
import { cutSubject, needSubject } from '@server/generator/found'
import { maskOf } from '@server/generator/pixels/mask'
import { openPicture, openPixels, pngBytes, savePixels, within } from '@server/generator/pixels/picture'
import { withoutMarked } from '@server/generator/repair/brushed'
import { enhanced } from '@server/generator/repair/enhance'
import { variationsOf } from '@server/generator/repair/variations'
import { attemptOf, filesFor, inputOf, type Order, requestSeed } from '@server/generator/request'
import { ownWords } from '@server/generator/words/wish'
import type { Edited } from '@server/generator/workshop'
import type { GenerationResult } from '@server/jobs/generator'
import { textOf } from '@server/values'
import type { FlowId } from '@/jobs/flowKinds'
import { clamp } from '@/platform/numbers'

export const changedByFlow = async (flow: FlowId, order: Order): Promise<Edited> => flows[flow](await materialOf(order))

/** As a sentence asks. Of several photos it changes the first, or the one that was just added to the others. */
export async function editedPicture(order: Order): Promise<Edited> {
  const { inputs, parameters } = order.request
  const added = inputs[textOf(parameters.added_input)]
  const isMeant = added !== undefined && !joinsPhotos(ownWords(order.step.prompt))
  const material = await materialOf(isMeant ? { ...order, pictures: [added] } : order)
  return editedByWords(material.picture, material.words, material)
}

async function materialOf(order: Order): Promise<FlowMaterial> {
  const { request, step, pictures } = order
  const { prompt } = step
  const picture = await openPicture(pictures[0] ?? inputOf(request, 'image'))
  const masks = filesFor(order, 'mask')
  const others = pictures.slice(1).filter((file) => !masks.includes(file))
  return {
    picture,
    others: await Promise.all(others.map(openPicture)),
    mask: masks[0] ? await maskOf(masks[0], picture.width, picture.height) : undefined,
    prompt,
    words: ownWords(prompt),
    point: pointIn(prompt),
    seed: requestSeed(request, prompt, textOf(request.parameters.flow_id)),
    attempt: attemptOf(request),
    watch: request,
  }
}

/** "0.5123,0.3870" in a prompt is where the person tapped a face. */
function pointIn(prompt: string): FlowMaterial['point'] {
  const found = prompt.match(/\b([01]\.\d{2,}),\s*([01]\.\d{2,})/)
  return found ? { x: Number(found[1]), y: Number(found[2]) } : undefined
}

/** Everything transparent but what the picture is about. */
export async function cutOutPicture({ pictures }: Order): Promise<Edited> {
  const picture = await openPicture(pictures[0]!)
  return { picture: cutSubject(picture, await needSubject(picture)) }
}

export async function enlargedPicture({ request, step, pictures }: Order): Promise<GenerationResult> {
  const file = join(request.outputFolder, 'result.png')
  const factor = clamp(Number(step.params.upscale_factor) || 2, 1, 4)
  await savePixels(await enhanced(await openPixels(pictures[0]!), factor, request), file)
  return { file }
}

/** Puts the face of one photo onto the chosen people of another. */
export async function swappedFaces({ request }: Order): Promise<Edited> {
  const source = await openPicture(inputOf(request, 'image'))
  const photo = await openPicture(inputOf(request, 'target'))
  const numbers = String(request.parameters.face_center_points ?? '')
    .split(',')
    .map(Number)
    .filter(Number.isFinite)
  const points = Array.from({ length: Math.floor(numbers.length / 2) }, (_, index) => ({
    x: numbers[index * 2]! / photo.width,
    y: numbers[index * 2 + 1]! / photo.height,
  }))
  const onDone = (share: number) => request.onProgress(0.3 + 0.6 * share)
  return { picture: await swapped(source, photo, points.length ? points : [undefined], onDone) }
}

/** Without what was marked. */
export async function erasedPicture({ request }: Order): Promise<Edited> {
  const picture = await openPicture(inputOf(request, 'image'))
  const mask = await maskOf(inputOf(request, 'mask'), picture.width, picture.height)
  return { picture: await withoutMarked(picture, mask, request.signal) }
}

/** The same photo as somebody else might have taken it, several times in one archive. */
export async function variedPicture({ request }: Order): Promise<GenerationResult> {
  const picture = await within(await openPicture(inputOf(request, 'image')), 1600)
  const files = []
  for await (const one of variationsOf(picture, requestSeed(request, 'variations'))) {
    request.signal.throwIfAborted()
    files.push({ name: `${files.length + 1}.png`, data: await pngBytes(one) })
    request.onProgress(0.3 + files.length / 10)
  }
  const file = join(request.outputFolder, 'result.zip')
  await writeFile(file, zipped(files))
  return { file }
}
