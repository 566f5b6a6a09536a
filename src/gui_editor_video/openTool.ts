import { toolsIn } from '@/app/tools'
import { clipToPlace } from '@/gui_editor_video/film/timeline'
import { clipMenu, type FilmTool } from '@/gui_editor_video/filmMenu'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { itemAtHand } from '@/gui_editor_video/toolActions'

/** Opens the controls of a tool for what shows now, or does at once what it does. */
export function openTool(session: FilmSession, tool: FilmTool): void {
  const { kind, act, isolates, hasRange } = tool
  session.player.pause()
  if (act) {
    void act(session)
    return
  }
  const { kept, selected, playhead } = session
  const alone = isolates && clipToPlace(kept, selected.value, playhead.value)?.clipId
  // A tool for a clip stays with it, wherever the playhead goes.
  if (toolsIn(clipMenu).includes(tool)) selected.value = itemAtHand(session)?.item.clipId ?? null
  session.begin(kind, { alone, hasRange })
}
