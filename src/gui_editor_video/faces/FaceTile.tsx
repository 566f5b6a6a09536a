import type { ChosenFace } from '@/engine/film/faces/covers'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import styles from '@/gui_editor_video/faces/faces.module.css'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { Painting } from '@/gui_widgets/animated/Painting'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
import { smallPicture } from '@/media/views/thumbnails'

interface FaceTileProps {
  item: TimelineItem
  face: ChosenFace
  label: string
  isChosen: boolean
  onTap: () => void
}

/** Enough for a small face in a wide picture. */
const frameSide = 480
/** What shows of a head, in sizes of its face. */
const around = 1.9

/** A small picture of a face in a clip. */
export function FaceTile({ item, face, label, isChosen, onTap }: FaceTileProps) {
  const { procFolder } = useFilmSession()
  const path = filmFilePath(procFolder, mediumOf(item))
  const { cx, cy, w, t = 0 } = face
  const frame = useLoaded(
    () => (item.isImage ? smallPicture(path, frameSide) : thumbnailPlayer().frame(path, t, frameSide)),
    [path, t],
  )
  return (
    <button type="button" className={styles.tile} aria-label={label} aria-pressed={isChosen} onClick={onTap}>
      {frame && (
        <Painting
          paint={(canvas, width, height) => {
            const side = w * around * frame.width
            const [left, top] = [cx * frame.width - side / 2, cy * frame.height - side * 0.55]
            canvas.drawImage(frame, left, top, side, side, 0, 0, width, height)
          }}
        />
      )}
    </button>
  )
}
