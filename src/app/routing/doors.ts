import { appRegistry, type EntranceName, editorTargetOf } from '@/app/features'
import type { PageId } from '@/app/routing/pageId'
import { onceUnderWay, pageRegistry, pushPage, type RouteArguments } from '@/app/routing/pages'

/** What a control opens: a page, or what a feature offers beside its pages. */
export type Door = EntranceName | readonly [page: PageId, args?: RouteArguments]

/** Whether somebody has registered what is behind a door. Controls whose door leads nowhere are not shown. */
export function leadsSomewhere(door: Door): boolean {
  const { entrances, editors } = appRegistry()
  if (typeof door === 'string') return entrances.has(door)
  const [page, args = {}] = door
  return pageRegistry().has(page) && (page !== 'page_editor_init' || editors.has(editorTargetOf(args)))
}

/** The editor, with a picture or a clip that is there already. */
export const editorFor = (imagePathIn: string, isVideo = false): Door => ['page_editor_init', { imagePathIn, isVideo }]

/** Opens what is behind a door, once for two quick taps. */
export const openDoor = (door: Door): Promise<unknown> =>
  typeof door === 'string' ? onceUnderWay(door, async () => appRegistry().entrances.get(door)?.()) : pushPage(...door)
