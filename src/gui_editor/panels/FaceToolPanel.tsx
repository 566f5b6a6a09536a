import { type ReactNode, useEffect } from 'react'
import { holdFaceClose } from '@/editing/canvas/faceZoom'
import styles from '@/editing/panels/panels.module.css'
import type { FaceTraits } from '@/engine/vision/visionEngine'
import { FacePickerPanel, type FacePlace } from '@/gui_editor/panels/FacePickerPanel'
import { useEditor } from '@/gui_editor/session/useSession'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

interface FaceToolPanelProps {
  /** What the tool works on, besides the face. */
  needs?: 'eyes' | 'teeth'
  /** The traits are known a moment later than the face. */
  children: (face: FacePlace, traits: FaceTraits | undefined) => ReactNode
}

/** The panel of a tool for one face. Where the face does not show what the tool needs, it says so. */
export const FaceToolPanel = ({ needs, children }: FaceToolPanelProps) => (
  <FacePickerPanel>
    {([face]) => (
      <Shown face={face} needs={needs}>
        {children}
      </Shown>
    )}
  </FacePickerPanel>
)

function Shown({ face, needs, children }: FaceToolPanelProps & { face: FacePlace }) {
  const { session, overlay, zoom } = useEditor()
  const texts = useTexts('editor')
  useEffect(() => (overlay ? holdFaceClose(face, overlay, zoom) : undefined), [face, overlay, zoom])
  const traits = useLoaded(() => session.ask((vision) => vision.faceTraits(face)), [session, face])
  const missing =
    traits &&
    (traits.turnedAway
      ? texts.faceTurnedAway
      : needs === 'eyes' && !traits.eyes
        ? texts.noOpenEyes
        : needs === 'teeth' && !traits.teeth && texts.noTeeth)
  useEffect(() => {
    // What was set meanwhile changes nothing.
    if (missing) session.preview(null)
  }, [missing, session])
  return missing ? <p className={styles.hint}>{missing}</p> : children(face, traits)
}
