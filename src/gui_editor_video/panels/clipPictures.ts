import { logWarning } from '@/app/logging/log'
import { isMedia, type TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import { fileSecond } from '@/engine/film/times'
import { asPlayed, playedFrame } from '@/gui_editor_video/cutOut/cutOutPictures'
import { clipAt } from '@/gui_editor_video/film/timeline'
import { isPicture } from '@/gui_editor_video/items/itemFrame'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'

/** The longer side of a picture; frames have 150 pixels along their shorter one. Tiles need no more. */
const side = 320

/** A moment of an item, in seconds from its start. */
interface ItemMoment {
  readonly item: TimelineItem
  readonly seconds: number
}

/** What shows under the playhead, for tiles that play over the person's own film. */
const underPlayhead = ({ kept, playhead, selectedItem }: FilmSession): readonly ItemMoment[] => {
  const item = selectedItem && isMedia(selectedItem.list) ? selectedItem.item : clipAt(kept, playhead.value)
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

/** So far from its moment a frame still tells what a clip shows, in seconds. */
const farthest = 12
/** Each look finds what lies within 0.4 seconds. */
const step = 0.8

/** The nearest frame that the timeline has: reading another one takes longer than a person wants to wait. */
function shownAbout(path: string, item: TimelineItem, seconds: number): ImageBitmap | null {
  for (let away = 0; away <= farthest; away += step)
    for (const moment of [seconds - away, seconds + away]) {
      const isWithin = moment >= 0 && moment <= item.durationSec
      const image = isWithin && thumbnailPlayer().nearest(path, fileSecond(item, moment))
      if (image) return image
    }
  return null
}

async function pictureOf({ item, seconds }: ItemMoment, folder: string): Promise<ImageBitmap | null> {
  try {
    const near = isPicture(item) ? null : shownAbout(filmFilePath(folder, mediumOf(item)), item, seconds)
    if (near) return await asPlayed(item, folder, near, thumbnailPlayer().secondOf(near))
    return await playedFrame(item, folder, fileSecond(item, seconds), side)
  } catch (error) {
    logWarning('Tiles have no picture of the film', error)
    return null
  }
}
