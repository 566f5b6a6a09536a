import { useState } from 'react'
import { sentSize } from '@/gui_editor/jobs/EditorJobs'
import { FacePickerPanel, type FacePlace } from '@/gui_editor/panels/FacePickerPanel'
import { useSession } from '@/gui_editor/session/useSession'
import { AiTool, ApplyThenAdjust, useStart } from '@/gui_editor/tools/ai/AiTool'
import styles from '@/gui_editor/tools/faceSwap/FaceSwapPanel.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { pickFaceFromGallery } from '@/media/pick/pickFace'

/** How like the sent face another one may be and still be taken for the chosen one. */
const referenceDistance = 1.5

/** Puts the face of another photo on the chosen ones. */
export const Panel = () => (
  <AiTool>
    <FacePickerPanel many>{(faces) => <FaceSwap faces={faces} />}</FacePickerPanel>
  </AiTool>
)

function FaceSwap({ faces }: { faces: readonly FacePlace[] }) {
  const session = useSession()
  const texts = useTexts('editor')
  const start = useStart('faceSwap')
  const [face, setFace] = useState<string | null>(null)
  const [applied, setApplied] = useState<string | null>(null)
  const pick = async () => {
    const picked = (await pickFaceFromGallery())?.face
    if (picked) setFace(picked)
  }
  const apply = (source: string) => {
    const { width, height } = sentSize(session.shown.value!)
    const centres = faces.flatMap(({ x, y }) => [x * width, y * height]).map(Math.trunc)
    setApplied(source)
    start(() => ({
      uploads: { 'image.png': source },
      parameters: { face_center_points: centres.join(','), reference_face_distance: referenceDistance },
      choice: source,
    }))
  }
  return (
    <div className={styles.panel}>
      <div className={styles.source}>
        {face && (
          <span className={styles.face}>
            <MediaImage src={face} fit="cover" width="100%" height="100%" />
          </span>
        )}
        <Button icon="imageIcon" onClick={() => void pick()}>
          {face ? texts.otherFace : texts.swapHint}
        </Button>
      </div>
      <ApplyThenAdjust
        key={applied}
        kind="faceSwap"
        applied={face === applied}
        disabled={!face}
        onApply={() => face && apply(face)}
      />
    </div>
  )
}
