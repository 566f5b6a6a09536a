import { platform, service } from '@/app/environment'
import { InsufficientCreditsError } from '@/app/errors'
import { logError } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { hasEnoughCredits } from '@/credits/wallet'
import { newResult, wearLook } from '@/funnel_stylmo/editor/generateTryOn'
import { readTryOn, type TryOnDocument, tryOnFile } from '@/funnel_stylmo/editor/tryOnDocument'
import { type Look, lookPrice, operationOf } from '@/funnel_stylmo/looks/look'
import { resolveLook } from '@/funnel_stylmo/looks/savedLooks'
import { projectOfPhoto } from '@/funnel_stylmo/photoProjects'
import { jobKindOfItem } from '@/jobs/flowJobs'
import { whileSending } from '@/jobs/lateResults'
import { nextTimeMs } from '@/platform/files'
import { listProjectsByFeature, procFolderOf, readProjectConfig } from '@/projects/projectFolder'
import { readJsonFile } from '@/storage/storedFiles'

/** Several photos that get the same look at once, at most so many. */
export const mostPhotos = 10

export const batchPrice = (look: Look, photos: number): number => lookPrice(look) * photos

/** Inputs go to the backend one after the other: a second batch waits for the first. */
const submissions = service(() => new FutureStreamer())

/**
 * Puts a look on each of these photos. Each becomes a project of its own, in which the look stands before its picture is
 * asked for. Answers the name that ties the projects together, as soon as they are there.
 */
export async function startBatch(photos: readonly string[], look: Look): Promise<string> {
  const price = batchPrice(look, photos.length)
  if (price > 0 && !(await hasEnoughCredits(price)))
    throw new InsufficientCreditsError(jobKindOfItem(look[0]!.entry.item), price)
  const batch = String(nextTimeMs())
  const operations = look.map(operationOf)
  for (const photo of photos) {
    const folder = await projectOfPhoto(photo, batch)
    const result = newResult()
    const document: TryOnDocument = { tries: [{ operations, result }], at: 0 }
    await platform().files.write(tryOnFile(folder), JSON.stringify(document))
    void submit(folder, look, result)
  }
  return batch
}

const submit = (folder: string, look: Look, result: string): Promise<void> =>
  whileSending(procFolderOf(folder) + result, () =>
    submissions().enqueue(async () => {
      try {
        await wearLook({ folder, look, result, price: lookPrice(look) })
      } catch (error) {
        // Its tile says so, and offers to try again.
        logError('A photo of a batch could not be sent', error)
      }
    }),
  )

/** One photo of a batch, and where its picture will lie. */
export interface BatchTile {
  readonly folder: string
  readonly output: string
  readonly tries: TryOnDocument['tries']
}

export async function readBatch(batch: string): Promise<BatchTile[]> {
  const folders = await listProjectsByFeature(new Set(['stylmo']))
  const tiles: BatchTile[] = []
  for (const folder of folders.toReversed()) {
    if ((await readProjectConfig(folder))?.batch !== batch) continue
    const { tries, at } = readTryOn(await readJsonFile(tryOnFile(folder)))
    const shown = tries[at] ?? tries[0]
    if (shown) tiles.push({ folder, output: procFolderOf(folder) + shown.result, tries })
  }
  return tiles
}

/** Asks again for a picture that never came, such as that of a page that was closed while it sent. */
export async function sendAgain({ folder, output, tries }: BatchTile): Promise<void> {
  const one = tries.find(({ result }) => output.endsWith(result))!
  await submit(folder, await resolveLook(one.operations), one.result)
}
