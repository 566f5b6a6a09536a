import { logWarning } from '@/app/logging/log'
import type { RouteEntry } from '@/app/routing/routeTable'
import type { CopyFailureNote } from '@/remote_ui/packages/copies'
import { reportSurfaceOutcome } from '@/remote_ui/packages/outcomes'
import {
  checkPageRequest,
  hasCopy,
  loadSurfaceCached,
  mergedSurfaceTexts,
  resolvePageLayouts,
  type ScreenFlowResult,
} from '@/remote_ui/packages/surfaces'
import { checkLayout, type LayoutOffer } from '@/remote_ui/view/checkLayout'
import type { Values } from '@/remote_ui/view/liveValues'
import { type Surroundings, surfaceEnvironment, surroundingsNow } from '@/remote_ui/view/surfaceData'
import { widgetLibraries } from '@/remote_ui/widgets/libraries'
import type { SlotBuilder } from '@/remote_ui/widgets/types'

export type SlotBuilders = Readonly<Record<string, SlotBuilder>>

/** A page that the app shows on demand, by its package and name. */
export interface PageRequest {
  readonly package: string
  readonly page: string
  /** What this page reads beside what every surface does: usually one map under "page". */
  readonly data: Values
  readonly slots?: SlotBuilders
}

/** The data that a page gets: what all surfaces share, and its own over it. */
export const pageSurfaceData = (result: ScreenFlowResult, surroundings: Surroundings, data: Values): Values => ({
  ...surfaceEnvironment({ surroundings, appVersion: result.appVersion, texts: mergedSurfaceTexts(result) }),
  ...data,
})

/**
 * Whether a page can show with this data and these slots, in portrait and in landscape. Asked before a dialog opens: one
 * that could not be drawn does not open at all.
 */
export async function preflightPage(request: PageRequest): Promise<boolean> {
  const entry = checkPageRequest(request.package, request.page)
  const result = await loadSurfaceCached(entry)
  const notes = [...result.notes]
  if (hasCopy(result) && everyLayoutPasses(entry, request, result, notes)) return true
  const { key } = entry
  const isNews = reportSurfaceOutcome({ kind: 'page', design: key, screen: request.page, shown: 'none', notes })
  if (isNews && hasCopy(result)) {
    const reasons = notes.map(({ copy, reason, detail }) => `${copy} ${reason}${detail && ` (${detail})`}`).join(', ')
    logWarning(`rfw page ${key}/${request.page} not shown, no copy passed pre-flight: ${reasons}`)
  }
  return false
}

function everyLayoutPasses(
  entry: RouteEntry,
  { page, data, slots = {} }: PageRequest,
  result: ScreenFlowResult,
  notes: CopyFailureNote[],
): boolean {
  const offer: LayoutOffer = {
    libraries: widgetLibraries,
    slots: Object.keys(slots),
    data: { ...pageSurfaceData(result, surroundingsNow(), data), safeTop: 0, reduceMotion: false },
  }
  const add = (note: CopyFailureNote) => {
    if (!notes.some((one) => JSON.stringify(one) === JSON.stringify(note))) notes.push(note)
  }
  return [false, true].every((landscape) =>
    resolvePageLayouts(result, page, landscape).some(({ text, copy }, index) => {
      const checked = checkLayout(text, offer)
      if ('layout' in checked) return true
      const { reason, detail, message } = checked.fault
      if (reason === 'parse') logWarning(`rfw layout ${index + 1} failed to parse before its route opened`, message)
      add({ copy, reason, detail: reason === 'parse' ? entry.key : detail })
      return false
    }),
  )
}
