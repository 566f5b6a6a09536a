import type { CSSProperties } from 'react'
import styles from '@/features/portrait/pages/FaceMarkers.module.css'
import { useTexts } from '@/l10n/useTexts'
import type { FaceBox } from '@/media/faces/faceBoxes'

interface FaceMarkersProps {
  faces: readonly FaceBox[]
  selected: readonly number[]
  onToggle: (face: number) => void
}

/** A face higher up than this has its number below it. */
const roomAbove = 0.08

/** Frames the faces of the picture below with numbered brackets. Of faces that overlap, the lower number takes the tap. */
export function FaceMarkers({ faces, selected, onToggle }: FaceMarkersProps) {
  const texts = useTexts('common')
  return (
    <div className={styles.markers}>
      {faces.map(({ x, y, width, height }, index) => (
        <button
          key={index}
          type="button"
          className={`${styles.marker} ${y < roomAbove ? styles.high : ''}`}
          aria-label={texts.faceNumber({ number: index + 1 })}
          aria-pressed={selected.includes(index)}
          style={
            {
              left: `${x * 100}%`,
              top: `${y * 100}%`,
              width: `${width * 100}%`,
              height: `${height * 100}%`,
              zIndex: faces.length - index,
            } as CSSProperties
          }
          onClick={() => onToggle(index)}
        >
          <span className={styles.number}>{index + 1}</span>
        </button>
      ))}
    </div>
  )
}
