import { logWarning } from '@/app/logging/log'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import { fileSecond } from '@/engine/film/times'
import { clipAt } from '@/gui_editor_video/film/timeline'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
import { smallPicture } from '@/media/views/thumbnails'

const side = 320

/** What shows under the playhead, for tiles that play over the person's own film. */
export const useClipPictures = (): readonly ImageBitmap[] | undefined => {
  const session = useFilmSession()
  return useLoaded(() => pictures(session), [session])
}

async function pictures({ kept, playhead, procFolder }: FilmSession): Promise<readonly ImageBitmap[]> {
  const clip = clipAt(kept, playhead.value)
  try {
    const path = clip && filmFilePath(procFolder, mediumOf(clip))
    const second = clip ? fileSecond(clip, playhead.value - clip.startSec) : 0
    const picture =
      path && (await (clip.isImage ? smallPicture(path, side) : thumbnailPlayer().frame(path, second, side)))
    if (picture) return [picture]
  } catch (error) {
    logWarning('Tiles have no picture of the film', error)
  }
  return [await createImageBitmap(new ImageData(1, 1))]
}
