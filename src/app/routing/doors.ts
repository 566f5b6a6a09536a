import { service } from '@/app/environment'
import { appRegistry, type EntranceName, editorTargetOf } from '@/app/features'
import { navigator, type Route } from '@/app/routing/navigator'
import type { PageId } from '@/app/routing/pageId'
import { pageRegistry, pushPage, type RouteArguments } from '@/app/routing/pages'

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

/** The entrances that somebody is on the way through, and what was open when they set out. */
const underWay = service(() => new Map<EntranceName, readonly Route[]>())

/** Opens what is behind a door, once for two quick taps. */
export async function openDoor(door: Door): Promise<unknown> {
  if (typeof door !== 'string') return pushPage(...door)
  const open = navigator().routes.value
  if (underWay().get(door) === open) return
  underWay().set(door, open)
  try {
    return await appRegistry().entrances.get(door)?.()
  } finally {
    if (underWay().get(door) === open) underWay().delete(door)
  }
}
