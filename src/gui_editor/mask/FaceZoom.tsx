import { useEffect, useState } from 'react'
import { OverStage } from '@/editing/canvas/OverPicture'
import { showFace, showWhole } from '@/gui_editor/canvas/faceZoom'
import styles from '@/gui_editor/mask/mask.module.css'
import { findFaces } from '@/gui_editor/panels/FacePickerPanel'
import { useEditor } from '@/gui_editor/session/useSession'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

/** A face that fills more of the picture is close enough to mark a spot on it. */
const largest = 0.4
const icon = { path: 'assets/icons/face.svg', package: 'gui_editor' }

/** Brings one face after the other close, to mark something small there, and then the whole picture again. */
export function FaceZoom() {
  const { session, overlay, zoom } = useEditor()
  const texts = useTexts('editor')
  const faces = useLoaded(() => session.ask(findFaces), [session])?.filter(({ width }) => width < largest)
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
