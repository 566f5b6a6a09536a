import { useEffect, useRef, useState } from 'react'
import panels from '@/editing/panels/panels.module.css'
import { sentSize } from '@/gui_editor/jobs/EditorJobs'
import { FacePickerPanel, type FacePlace } from '@/gui_editor/panels/FacePickerPanel'
import { useSession } from '@/gui_editor/session/useSession'
import { AiTool, ApplyThenAdjust, useStart } from '@/gui_editor/tools/ai/AiTool'
import styles from '@/gui_editor/tools/faceSwap/FaceSwapPanel.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { pickFaceFromGallery } from '@/media/pick/pickFace'
import { useValue } from '@/platform/notifier'

/** How like the sent face another one may be and still be taken for the chosen one. */
const referenceDistance = 1.5

/** A face that changes by less, in steps of a colour, is still the old one. */
const leastChange = 2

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
  const { tool } = useValue(session.state)
  const before = useRef<ImageBitmap | null>(null)
  /** Some of the chosen faces look as before. */
  const [stayed, setStayed] = useState(false)
  const made = tool?.work.at ?? 0
  useEffect(() => {
    const now = session.shown.value?.image
    if (!made || !before.current || !now) return
    const changes = faces.map((face) => changeOf(face, before.current!, now))
    before.current = null
    setStayed(changes.some((change) => change < leastChange))
  }, [made, session, faces])
  const pick = async () => {
    const picked = (await pickFaceFromGallery())?.face
    if (picked) setFace(picked)
  }
  const apply = (source: string) => {
    const { width, height } = sentSize(session.shown.value!)
    const centres = faces.flatMap(({ x, y }) => [x * width, y * height]).map(Math.trunc)
    setApplied(source)
    setStayed(false)
    before.current = session.shown.value!.image
    start(() => ({
      uploads: { 'image.png': source },
      parameters: { face_center_points: centres.join(','), reference_face_distance: referenceDistance },
      choice: source,
    }))
  }
  return (
    <div className={styles.panel}>
      {/* Beside the controls: whoever reads it may want to undo. */}
      <p className={stayed && made ? panels.hint : undefined} role="status">
        {stayed && made ? texts.facesStayed : null}
      </p>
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

/** By how much the middle of a face differs between two pictures, in steps of a colour. */
function changeOf({ x, y, width, height }: FacePlace, ...pictures: [ImageBitmap, ImageBitmap]): number {
  const side = 16
  const [one, other] = pictures.map((image) => {
    const context = new OffscreenCanvas(side, side).getContext('2d')!
    const [wide, high] = [(width * image.width) / 2, (height * image.height) / 2]
    context.drawImage(image, x * image.width - wide / 2, y * image.height - high / 2, wide, high, 0, 0, side, side)
    return context.getImageData(0, 0, side, side).data
  }) as [Uint8ClampedArray, Uint8ClampedArray]
  return one.reduce((sum, value, at) => sum + Math.abs(value - other[at]!), 0) / one.length
}
