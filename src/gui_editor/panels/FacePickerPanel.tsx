/*
 * Finds the faces in the photo, lets one or several be chosen, and then gives its place to the
 * tool's own panel. `chosen` holds the picked faces and `done` says that the choice is final;
 * `children` is called only when both are there. One face found sets both at once, while none
 * found shows a message and aborts the session's tool.
 */
import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react'
import { OverPicture } from '@/editing/canvas/OverPicture'
import { useStrokes } from '@/editing/canvas/useStrokes'
import { ApplyButtonBar } from '@/editing/panels/ApplyButtonBar'
import styles from '@/editing/panels/panels.module.css'
import type { FacePlace } from '@/engine/vision/visionEngine'
import { useNeeded } from '@/gui_editor/panels/useNeeded'
import { findFaces } from '@/gui_editor/session/findFaces'
import { useEditor } from '@/gui_editor/session/useSession'
import type { Point } from '@/gui_widgets/images/panZoom'
import { showMessageBar } from '@/gui_widgets/popups/messages'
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
  const { session, overlay } = useEditor()
  const common = useTexts('common')
  const texts = useTexts('editor')
  const { lookingForFaces } = useTexts('video')
  const { value: faces, waiting } = useNeeded(() => session.ask(findFaces), [session], {
    label: lookingForFaces,
    // Giving up the wait leaves the tool too, since it cannot work without a face.
    cancel: () => void session.abort(),
  })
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

  const hint = many ? texts.tapFaces : texts.tapFace
  const tap = (face: FacePlace) => {
    // With a single choice the tap itself is final; with `many`, taps switch faces on and off
    // until the apply button sets `done`.
    if (!many) {
      setChosen([face])
      setDone(true)
    } else setChosen(chosen.includes(face) ? chosen.filter((one) => one !== face) : [...chosen, face])
  }
  // Small faces are hard to hit: a tap beside one means it as well.
  const touched = useRef<Point>({ x: 0, y: 0 })
  const tapBeside = () => {
    // `faces!` holds because strokes are listened to only while there are faces. The overlay's
    // size gives the aspect, as the touched point and the faces are both in shares of the picture.
    const near = overlay && faceNear(touched.current, faces!, overlay.offsetWidth / overlay.offsetHeight)
    if (near) tap(near)
    else void showMessageBar(hint)
  }
  const start = (at: Point) => {
    touched.current = at
  }
  // Moves are ignored, so a drag counts as a tap where it began. Null once the choice is final, so
  // that strokes over the tool's panel no longer pick faces.
  useStrokes(faces?.length && !done ? { start, move: () => {}, end: tapBeside, cancel: () => {} } : null)

  // Splitting off `first` proves to the type checker that the list given to `children` is not
  // empty.
  const [first, ...others] = chosen
  if (done && first) return children([first, ...others])
  if (!faces?.length) return waiting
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
      <p className={styles.hint}>{hint}</p>
      {many && <ApplyButtonBar label={common.apply} disabled={!first} onApply={() => setDone(true)} />}
    </>
  )
}

/** The face whose middle is nearest, no further away than the face is large. `aspect` is the picture's width by its height. */
export function faceNear(at: Point, faces: readonly FacePlace[], aspect: number): FacePlace | undefined {
  // Shares of the width are multiplied by the aspect, so both directions are measured in picture
  // heights. At aspect 1.5, a face 0.1 wide and 0.12 high reaches max(0.15, 0.12) = 0.15 from its
  // middle.
  const away = ({ x, y }: FacePlace) => Math.hypot((x - at.x) * aspect, y - at.y)
  return faces
    .filter((face) => away(face) < Math.max(face.width * aspect, face.height))
    .toSorted((one, other) => away(one) - away(other))[0]
}

const percent = (share: number): string => `${share * 100}%`

/**
 * A face's `x` and `y` are its middle, while CSS wants the corner: x 0.5 with width 0.2 gives left
 * 40%.
 */
const boxStyle = ({ x, y, width, height }: FacePlace): CSSProperties => ({
  left: percent(x - width / 2),
  top: percent(y - height / 2),
  width: percent(width),
  height: percent(height),
})
