import { useEffect, useState } from 'react'
import { showFace, showWhole } from '@/editing/canvas/faceZoom'
import { OverStage } from '@/editing/canvas/OverPicture'
import { useMarkable } from '@/editing/marking/markable'
import styles from '@/editing/marking/mask.module.css'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

/** A face that fills more of the picture is close enough to mark a spot on it. */
const largest = 0.4
const icon = { path: 'assets/icons/face.svg', package: 'gui_editor' }

/** Brings one face after the other close, to mark something small there, and then the whole picture again. */
export function FaceZoom() {
  const { picture, overlay, zoom } = useMarkable()
  const texts = useTexts('editor')
  const faces = useLoaded(() => picture.findFaces(), [picture])?.filter(({ width }) => width < largest)
  const [next, setNext] = useState(0)
  const isClose = next > 0
  useEffect(() => (isClose ? () => showWhole(zoom) : undefined), [isClose, zoom])
  if (!faces?.length || !overlay) return null
  const face = faces[next]
  const tap = () => {
    if (face) showFace(face, overlay, zoom)
    setNext(face ? next + 1 : 0)
  }
  return (
    <OverStage>
      <IconButton
        icon={icon}
        surface="glass"
        className={styles.faceZoom}
        label={face ? `${texts.zoomIn}: ${texts.faceNumber({ number: next + 1 })}` : texts.zoomOut}
        active={!face}
        onClick={tap}
      />
    </OverStage>
  )
}
