import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { openPicture, toPixels, within } from '@server/generator/pixels/picture'
import { inputOf, type Order } from '@server/generator/request'
import { segmentsOf } from '@server/generator/speech/lines'
import { passagesIn } from '@server/generator/speech/passages'
import { profileOf } from '@server/generator/styleProfile/profile'
import { clipRefusals } from '@server/generator/templates/templateFilm'
import { styleRefusals } from '@server/generator/tryOnRefusals'
import type { GenerationRequest, GenerationResult } from '@server/jobs/generator'

async function answered({ outputFolder }: GenerationRequest, answer: object): Promise<GenerationResult> {
  const file = join(outputFolder, 'result.json')
  await writeFile(file, JSON.stringify(answer))
  return { file }
}

/** Tells which templates a clip would be spoilt in, before anybody pays for one. */
export const spoiltTemplates = async ({ request }: Order): Promise<GenerationResult> =>
  answered(request, { refusals: await clipRefusals(request, inputOf(request, 'video')) })

/** Face and colours are measured at this size. */
const measuredSide = 1200

/** Tells what the person in a photo cannot try on, before anybody pays for it, and what their face and colours are like. */
export async function unwearableStyles({ request }: Order): Promise<GenerationResult> {
  const photo = await openPicture(inputOf(request, 'image'))
  const profile = await profileOf(toPixels(await within(photo, measuredSide)))
  return answered(request, { refusals: await styleRefusals(photo), profile })
}

/** Tells what is said in a film, and when; `unclear` when a part of it could not be understood. */
export async function transcript({ request }: Order): Promise<GenerationResult> {
  const { passages, unclear } = await passagesIn(inputOf(request, 'audio'), request)
  return answered(request, { segments: segmentsOf(passages), unclear })
}
