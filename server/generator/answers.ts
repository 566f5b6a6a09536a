import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { inputOf, type Order } from '@server/generator/request'
import { clipRefusals } from '@server/generator/templates/templateFilm'
import { speechIn } from '@server/generator/video/speech'
import type { GenerationRequest, GenerationResult } from '@server/jobs/generator'

async function answered({ outputFolder }: GenerationRequest, answer: object): Promise<GenerationResult> {
  const file = join(outputFolder, 'result.json')
  await writeFile(file, JSON.stringify(answer))
  return { file }
}

/** Tells which templates a clip would be spoilt in, before anybody pays for one. */
export const spoiltTemplates = async ({ request }: Order): Promise<GenerationResult> =>
  answered(request, { refusals: await clipRefusals(request, inputOf(request, 'video')) })

/** Tells when somebody speaks. */
export const transcript = async ({ request }: Order): Promise<GenerationResult> => ({
  ...(await answered(request, { segments: await speechIn(inputOf(request, 'audio')) })),
  standIn: true,
})
