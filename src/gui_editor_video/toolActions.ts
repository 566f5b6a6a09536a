import { isMedia } from '@/engine/film/film'
import { endOf, isAt } from '@/engine/film/times'
import { duplicate } from '@/gui_editor_video/film/edits/duplicate'
import { canRemove, remove } from '@/gui_editor_video/film/edits/remove'
import { canSplitAt, itemToSplit, split } from '@/gui_editor_video/film/edits/split'
import { clipAt, type Found, find, newItemIn } from '@/gui_editor_video/film/timeline'
import { itemKinds } from '@/gui_editor_video/items/itemKinds'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { replaceSoundOf } from '@/gui_editor_video/sound/soundActions'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { getOriginals } from '@/media/pick/mediaPicker'

/** What a tool works on: the chosen item, else the clip that shows. */
export function itemAtHand({ kept, selected, playhead }: FilmSession): Found | null {
  return find(kept, selected.value ?? clipAt(kept, playhead.value)?.clipId ?? null)
}

const toSplit = ({ kept, selected, playhead }: FilmSession) => itemToSplit(kept, selected.value, playhead.value)

export function canSplit(session: FilmSession): boolean {
  const item = toSplit(session)
  return item !== undefined && canSplitAt(item, session.playhead.value)
}

/** Cuts at the playhead. The part behind the cut is chosen, since the playhead is there. */
export function splitItem(session: FilmSession): void {
  const item = toSplit(session)
  if (!item) return
  const before = session.kept
  session.change((film) => split(film, item.clipId, session.playhead.value))
  session.selected.value = newItemIn(session.kept, before) ?? session.selected.value
}

export function duplicateItem(session: FilmSession): void {
  const found = itemAtHand(session)
  if (!found) return
  const before = session.kept
  session.change((film) => duplicate(film, found.item.clipId))
  const id = newItemIn(session.kept, before)
  const copy = find(session.kept, id)
  if (!copy) return
  session.selected.value = id
  session.seek(copy.item.startSec)
  // One that only moves into the picture then would be an empty frame.
  if (copy.item.text) session.written.value = id
}

export const canDelete = (session: FilmSession): boolean => canRemove(session.kept, itemAtHand(session))

export function deleteItem(session: FilmSession): void {
  const found = itemAtHand(session)
  if (!found || !canRemove(session.kept, found)) return
  const isInClip = found.list === 'videoClips' && isAt(found.item, session.playhead.value)
  session.change((film) => remove(film, found.item.clipId))
  // One wants to see the new cut, not what has come under the playhead.
  if (isInClip) session.seek(found.item.startSec)
}

/** Looks have no medium of their own: another one comes from their catalogue. */
export const canReplace = (session: FilmSession): boolean => !itemAtHand(session)?.item.tuneValues

export async function replaceItem(session: FilmSession): Promise<void> {
  const found = itemAtHand(session)
  if (found?.list === 'audioClips') return replaceSoundOf(session, found.item.clipId)
  if (found?.list === 'effectClips') return session.begin('addEffect')
  if (found?.list === 'filterClips') return session.begin('addFilter')
  const [picked] = found ? await getOriginals(1) : []
  if (!found || !picked) return
  await runWithBusyIndicator(() => session.media.replace(found, picked))
  // A shorter one may have ended before the playhead, and the person wants to see it.
  if (session.selected.value === found.item.clipId) session.settle()
}

/** Lays a film or a picture from the device over the film. */
export async function layOnTop(session: FilmSession): Promise<void> {
  const [picked] = await getOriginals(1)
  if (picked) await runWithBusyIndicator(() => session.media.addOnTop(picked))
}

/** Pictures stand still at any speed, and nobody hears them. */
export function isPlayed(session: FilmSession): boolean {
  const found = itemAtHand(session)
  return found !== null && itemKinds[found.list].plays(found.item)
}

/** Only clips have versions, and what lies on the film as one. */
export function canChange(session: FilmSession): boolean {
  const found = itemAtHand(session)
  return found !== null && isMedia(found.list)
}

/** The clips that meet at the joint whose transition is being chosen. */
export function clipsAtJoint({ shown, joint }: FilmSession) {
  const { videoClips } = shown.value
  const at = videoClips.findIndex(({ clipId }) => clipId === joint.value)
  return [videoClips[at], videoClips[at + 1]] as const
}

/** So much of the film plays before a transition, where nobody wants to wait, and behind it. */
const [beforeJoint, behindJoint] = [1, 4]

/** Shows how one clip becomes the next. Called in the tap itself. */
export function playJoint(session: FilmSession): void {
  const [clip, next] = clipsAtJoint(session)
  if (!clip || !next) return
  const [from, to] = [next.startSec - beforeJoint, next.startSec + behindJoint]
  session.glimpse(Math.max(clip.startSec, from), Math.min(endOf(next), to))
}
