import type { MouseEvent } from 'react'
import type { ChosenFace } from '@/engine/film/faces/covers'
import type { TimelineItem } from '@/engine/film/film'
import styles from '@/gui_editor_video/faces/faces.module.css'
import { frameOf } from '@/gui_editor_video/items/itemFrame'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { Painting } from '@/gui_widgets/animated/Painting'
import { useLoaded } from '@/gui_widgets/useLoaded'

interface FaceTileProps {
  item: TimelineItem
  face: ChosenFace
  label: string
  isChosen: boolean
  onTap: (event: MouseEvent) => void
}

/** Enough for a small face in a wide picture. */
const frameSide = 480
/** What shows of a head, in sizes of its face. */
const around = 1.9

/** A small picture of a face in a clip. */
export function FaceTile({ item, face, label, isChosen, onTap }: FaceTileProps) {
  const { procFolder } = useFilmSession()
  const { cx, cy, w, t = 0 } = face
  const frame = useLoaded(() => frameOf(item, procFolder, t, frameSide), [item.activeVersion, t])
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
