import { type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import type { FacePlace, VisionSession } from '@/engine/vision/visionEngine'
import { OverPicture } from '@/gui_editor/canvas/OverPicture'
import { ApplyButtonBar } from '@/gui_editor/panels/ApplyButtonBar'
import styles from '@/gui_editor/panels/panels.module.css'
import { useSession } from '@/gui_editor/session/useSession'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

export type { FacePlace }

interface FacePickerPanelProps {
  /** Whether several faces can be chosen. */
  many?: boolean
  /** The tool's own panel, for the chosen faces. */
  children: (faces: readonly [FacePlace, ...FacePlace[]]) => ReactNode
}

/** Lets a person tap the face that a tool works on. A single one is chosen by itself. */
export function FacePickerPanel({ many = false, children }: FacePickerPanelProps) {
  const session = useSession()
  const common = useTexts('common')
  const texts = useTexts('editor')
  const faces = useLoaded(() => session.ask(findFaces), [session])
  const [chosen, setChosen] = useState<readonly FacePlace[]>([])
  const [done, setDone] = useState(false)
  useEffect(() => {
    if (faces?.length === 1) {
      setChosen(faces)
      setDone(true)
    } else if (faces?.length === 0) {
      void showMessageBar(`${common.noFacesDetected} ${common.pleaseSelectAnotherImage}`)
      void session.abort()
    }
  }, [faces, session, common])

  const [first, ...others] = chosen
  if (done && first) return children([first, ...others])
  if (!faces?.length) return <ProgressRing size={32} className={styles.waiting} />
  const tap = (face: FacePlace) => {
    if (!many) {
      setChosen([face])
      setDone(true)
    } else setChosen(chosen.includes(face) ? chosen.filter((one) => one !== face) : [...chosen, face])
  }
  return (
    <>
      <OverPicture>
        {faces.map((face, index) => (
          <button
            key={index}
            type="button"
            className={styles.face}
            aria-label={texts.faceNumber({ number: index + 1 })}
            aria-pressed={chosen.includes(face)}
            style={boxStyle(face)}
            onClick={() => tap(face)}
          />
        ))}
      </OverPicture>
      <p className={styles.hint}>{many ? texts.tapFaces : texts.tapFace}</p>
      {many && <ApplyButtonBar label={common.apply} disabled={!first} onApply={() => setDone(true)} />}
    </>
  )
}

const percent = (share: number): string => `${share * 100}%`

const boxStyle = ({ x, y, width, height }: FacePlace): CSSProperties => ({
  left: percent(x - width / 2),
  top: percent(y - height / 2),
  width: percent(width),
  height: percent(height),
})

/** Where faces are, in shares of the picture. */
export async function findFaces(vision: VisionSession): Promise<FacePlace[]> {
  const [faces, { width, height }] = [await vision.faces(), await vision.size()]
  return faces.map(
    ({ box }): FacePlace => ({
      x: (box.x + box.width / 2) / width,
      y: (box.y + box.height / 2) / height,
      width: box.width / width,
      height: box.height / height,
    }),
  )
}
