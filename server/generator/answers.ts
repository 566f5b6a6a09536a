import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { inputOf, type Order } from '@server/generator/request'
import { segmentsOf } from '@server/generator/speech/lines'
import { passagesIn } from '@server/generator/speech/passages'
import { clipRefusals } from '@server/generator/templates/templateFilm'
import type { GenerationRequest, GenerationResult } from '@server/jobs/generator'

async function answered({ outputFolder }: GenerationRequest, answer: object): Promise<GenerationResult> {
  const file = join(outputFolder, 'result.json')
  await writeFile(file, JSON.stringify(answer))
  return { file }
}

/** Tells which templates a clip would be spoilt in, before anybody pays for one. */
export const spoiltTemplates = async ({ request }: Order): Promise<GenerationResult> =>
  answered(request, { refusals: await clipRefusals(request, inputOf(request, 'video')) })

/** Tells what is said in a film, and when. */
export const transcript = async ({ request }: Order): Promise<GenerationResult> =>
  answered(request, { segments: segmentsOf(await passagesIn(inputOf(request, 'audio'), request)) })
