import { logWarning } from '@/app/logging/log'
import type { TimelineItem } from '@/engine/film/film'
import { fileSecond } from '@/engine/film/times'
import { shownFrame } from '@/gui_editor_video/faces/hiddenPictures'
import { clipAt } from '@/gui_editor_video/film/timeline'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useLoaded } from '@/gui_widgets/useLoaded'

const side = 320

/** A moment of an item, in seconds from its start. */
interface ItemMoment {
  readonly item: TimelineItem
  readonly seconds: number
}

/** What shows under the playhead, for tiles that play over the person's own film. */
const underPlayhead = ({ kept, playhead, selectedItem }: FilmSession): readonly ItemMoment[] => {
  const isSeen = selectedItem?.list === 'videoClips' || selectedItem?.list === 'videoOverlayClips'
  const item = isSeen ? selectedItem.item : clipAt(kept, playhead.value)
  return item ? [{ item, seconds: Math.min(Math.max(playhead.value - item.startSec, 0), item.durationSec) }] : []
}

/** The pictures of these moments, read once. */
export const useClipPictures = (momentsOf = underPlayhead): readonly ImageBitmap[] | undefined => {
  const session = useFilmSession()
  return useLoaded(async () => {
    const pictures = await Promise.all(momentsOf(session).map((moment) => pictureOf(moment, session.procFolder)))
    const found = pictures.filter((picture) => picture !== null)
    return found.length ? found : [await createImageBitmap(new ImageData(1, 1))]
  }, [session])
}

async function pictureOf({ item, seconds }: ItemMoment, folder: string): Promise<ImageBitmap | null> {
  try {
    return await shownFrame(item, folder, fileSecond(item, seconds), side)
  } catch (error) {
    logWarning('Tiles have no picture of the film', error)
    return null
  }
}
