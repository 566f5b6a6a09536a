import { flows } from '@server/generator/flows'
import type { FlowId } from '@/jobs/flowKinds'
import { pictureFrom, plateFrom } from './grounds'
import type { Plate } from './plate'

/** What the app's own generator makes of a picture. */
export async function edited(flow: FlowId, plate: Plate, words = ''): Promise<Plate> {
  const { picture } = await flows[flow]({
    ...{ picture: pictureFrom(plate), words, prompt: words },
    ...{ seed: 7, others: [] },
  })
  return plateFrom(picture)
}
