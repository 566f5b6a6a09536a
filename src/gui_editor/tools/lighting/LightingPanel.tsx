/*
 * Lets a person place a lamp over the photo and set its strength, previewing the light on the
 * chosen face. Strokes, arrow keys and the slider all end in `light`, which stores place and
 * intensity and hands the session a matching preview. The lamp that shows is derived from that
 * stored place and the session's own state, so an undo in the session also removes it from the
 * panel.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { OverPicture } from '@/editing/canvas/OverPicture'
import { useStrokes } from '@/editing/canvas/useStrokes'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import panel from '@/editing/panels/panels.module.css'
import type { FacePlace } from '@/engine/vision/visionEngine'
import { FaceToolPanel } from '@/gui_editor/panels/FaceToolPanel'
import { useEditor } from '@/gui_editor/session/useSession'
import styles from '@/gui_editor/tools/lighting/LightingPanel.module.css'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

interface Place {
  x: number
  y: number
}

/** In pixels, however close the photo is. */
const lampSize = 36
/** How far an arrow key moves the lamp, as a share of the picture. */
const keyStep = 0.02
/**
 * Steps across and down, with y growing downwards as in the picture's shares.
 */
const keys: Readonly<Record<string, readonly [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

export const Panel = () => <FaceToolPanel>{(face) => <Lamp face={face} />}</FaceToolPanel>

/** A lamp that a person moves over the photo. */
function Lamp({ face }: { face: FacePlace }) {
  const { session, zoom } = useEditor()
  const { scale } = useValue(zoom)
  const common = useTexts('common')
  const texts = useTexts('editor')
  const { tool } = useValue(session.state)
  const [placed, setLamp] = useState<Place | null>(null)
  const [intensity, setIntensity] = useState(50)
  // An undo takes the lamp away; one that is turned down stays.
  const lamp = tool?.previews || intensity === 0 ? placed : null
  // The place is clamped before it is stored, so the drawn lamp and the previewed light agree even
  // when a stroke leaves the photo. An intensity of 50 is sent as 0.5. At 0 the preview is
  // withdrawn but the place is kept, and that is why `lamp` also accepts an intensity of 0: the
  // slider stays there to turn it up again.
  const light = ({ x, y }: Place, value: number) => {
    const place = { x: clamp(x), y: clamp(y) }
    setLamp(place)
    setIntensity(value)
    session.preview(value > 0 ? ['lightFace', face, place, value / 100] : null)
  }
  // Two fingers still zoom.
  const before = useRef(lamp)
  useStrokes({
    start(at) {
      // Kept from before the first move, so that a cancelled stroke can bring back the old lamp,
      // or none if there was none.
      before.current = lamp
      light(at, intensity)
    },
    move: (points) => light(points.at(-1)!, intensity),
    end: () => {},
    cancel: () => (before.current ? light(before.current, intensity) : putOut()),
  })
  const putOut = () => {
    setLamp(null)
    session.preview(null)
  }
  const press = (event: KeyboardEvent) => {
    const step = keys[event.key]
    // Other keys keep their usual effect, such as Tab moving the focus.
    if (!step) return
    event.preventDefault()
    // Without a lamp the first press starts at the face: from x 0.5, ArrowRight puts the lamp at
    // 0.52.
    const { x, y } = lamp ?? face
    light({ x: clamp(x + step[0] * keyStep), y: clamp(y + step[1] * keyStep) }, intensity)
  }
  return (
    <div className={panel.panel}>
      <OverPicture>
        <button type="button" className={styles.area} aria-label={texts.lightPosition} onKeyDown={press}>
          {lamp && (
            <svg
              className={styles.lamp}
              style={{ left: `${lamp.x * 100}%`, top: `${lamp.y * 100}%`, inlineSize: lampSize / scale }}
              viewBox="-16 -16 32 32"
              aria-hidden="true"
            >
              <circle r="13" className={styles.ring} />
              {Array.from({ length: 8 }, (_, spoke) => (
                <path key={spoke} d="M10 0H16" className={styles.spoke} transform={`rotate(${spoke * 45})`} />
              ))}
              <circle r="5.5" className={styles.bulb} />
              <circle r="3" className={styles.glow} />
            </svg>
          )}
        </button>
      </OverPicture>
      {lamp ? (
        <OptionSlider label={common.intensity} value={intensity} onChange={(value) => light(lamp, value)} />
      ) : (
        <p className={panel.hint}>{texts.moveTheLight}</p>
      )}
    </div>
  )
}
