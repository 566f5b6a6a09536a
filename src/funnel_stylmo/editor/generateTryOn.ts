import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { TryOnEditorModel } from '@/funnel_stylmo/editor/TryOnEditorModel'
import { type EntrySelection, type Look, type LookOperation, lookPrice, operationOf } from '@/funnel_stylmo/looks/look'
import { lookSteps } from '@/funnel_stylmo/looks/lookSteps'
import type { Point } from '@/gui_widgets/images/panZoom'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { jobKindOfItem } from '@/jobs/flowJobs'
import { startLateJob, whileSending } from '@/jobs/lateResults'
import { nextTimeMs } from '@/platform/files'
import { procFolderOf, sourcePhotoPath } from '@/projects/projectFolder'

/** The name of a picture that is still to be made. */
export const newResult = (): string => `${nextTimeMs()}.png`

interface Wearing {
  readonly folder: string
  readonly look: Look
  readonly result: string
  /** What this look costs on this photo. */
  readonly price: number
  readonly taps?: readonly Point[]
}

/** Has a look put on the photo of a project. Its picture is always made from that photo, whatever was tried before. */
export function wearLook({ folder, look, result, price, taps = [] }: Wearing): Promise<JobRecord | null> {
  const { item } = look.at(-1)!.entry
  return startLateJob(jobKindOfItem(item), {
    project: folder,
    outputPath: procFolderOf(folder) + result,
    uploads: { 'image.png': sourcePhotoPath(folder) },
    steps: lookSteps(look),
    parameters: {
      items: look.map(({ entry }) => entry.item.filePath),
      ...(taps.length > 0 && { taps: taps.map(({ x, y }) => ({ x, y })) }),
    },
    order: { item: { credit: price } },
  })
}

/** The entries, by their catalogue paths, that were paid for on this photo. */
export function paidOn(model: TryOnEditorModel, all: readonly EntrySelection[]): ReadonlySet<string> {
  const worn = new Set(model.finished.flatMap(({ operations }) => operations.map(keyOf)))
  return new Set(all.filter((one) => worn.has(keyOf(operationOf(one)))).map(({ entry }) => entry.item.filePath))
}
const keyOf = ({ area, itemId }: LookOperation): string => `${area}/${itemId}`

export const wearsNails = (look: Look): boolean => look.some(({ category }) => category === 'nails')

/**
 * Tries a look on, and shows it: at once where it was made before, else as soon as it is there. The nails stay as they were
 * tapped.
 */
export async function generateTryOn(
  model: TryOnEditorModel,
  look: Look,
  paid: ReadonlySet<string>,
  tapped = model.shownTry?.taps,
): Promise<void> {
  const operations = look.map(operationOf)
  const taps = wearsNails(look) && tapped?.length ? { taps: tapped } : {}
  if (model.showAgain({ operations, ...taps })) return
  const { category, entry } = look.at(-1)!
  logAnalyticsEvent('sty_item_gen', { item: entry.id, area: category, pro: 0 })
  const planned = { operations, result: newResult(), ...taps }
  const before = model.kept.at
  await whileSending(model.pathOf(planned), async () => {
    await model.add(planned)
    try {
      await wearLook({ folder: model.folder, look, result: planned.result, price: lookPrice(look, paid), ...taps })
    } catch (error) {
      model.remove(planned)
      model.showTry(before)
      throw error
    }
  })
}
