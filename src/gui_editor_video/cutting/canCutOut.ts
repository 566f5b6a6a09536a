import { itemKinds } from '@/gui_editor_video/items/itemKinds'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { itemAtHand } from '@/gui_editor_video/toolActions'

/** Photos are cut out in their own editor. */
export function canCutOut(session: FilmSession): boolean {
  const found = itemAtHand(session)
  return found !== null && itemKinds[found.list].plays(found.item) && found.list !== 'audioClips'
}
