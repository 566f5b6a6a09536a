/*
 * Shows a picture inside a wider frame and reports how much has to be painted on each side. Only
 * the person's choice is stored; the frame's final place and the borders are worked out from it at
 * each render by the functions in `borders`. `FramedPhoto` turns pointer and key input into a new
 * frame and passes it up, which closes the circle. Nothing reaches `onApply` before the button is
 * pressed.
 */
import { type CSSProperties, type PointerEvent, useRef, useState } from 'react'
import { engine } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { OverStage } from '@/editing/canvas/OverPicture'
import { ApplyButtonBar } from '@/editing/panels/ApplyButtonBar'
import { OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import { type Shape, shapes, writtenShapes } from '@/editing/panels/shapes'
import type { Borders } from '@/engine/vision/visionEngine'
import { Bitmap } from '@/gui_editor/canvas/Bitmap'
import {
  bordersOf,
  dragged,
  type Frame,
  freeSides,
  isEmpty,
  noBorders,
  placeIn,
} from '@/gui_editor/tools/outPaint/borders'
import styles from '@/gui_editor/tools/outPaint/WiderFrame.module.css'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'
import { clamp } from '@/platform/numbers'

interface WiderFrameProps {
  /** The photo, or a frame of the clip, that gets room around it. */
  picture: { readonly image: ImageBitmap; readonly width: number; readonly height: number }
  hint: string
  isClip?: boolean
  /** The result shows already: another shape begins anew. */
  done?: boolean
  onBegin?: () => Promise<void>
  onApply: (borders: Required<Borders>) => void
}

/** Chooses how far a picture goes on beyond its edges. */
export function WiderFrame({ picture, hint, isClip = false, done = false, onBegin, onApply }: WiderFrameProps) {
  const texts = useTexts('editor')
  const { image } = picture
  // How much of each side cuts people. While this is still loading, the helpers fall back to no
  // cuts and the photo stands in the middle.
  const cuts = useLoaded(() => engine().vision.cuts(image), [image])
  // Until somebody moves it, the photo stands where it suits the people in it.
  const [chosen, setFrame] = useState<(Omit<Frame, 'place'> & { place?: number }) | null>(null)
  const photo = picture.width / picture.height
  // Worked out at each render, so cuts that arrive late still move a photo nobody has touched. The
  // size slider writes to `chosen`, which leaves the place open; a drag writes the filled-in frame
  // and so fixes it.
  const frame = chosen && { ...chosen, place: placeIn(chosen.shape, photo, chosen.place, isClip, cuts) }
  const borders = frame ? bordersOf(frame, photo) : noBorders
  const choose = async (shape: Shape) => {
    // Awaited first, so that the caller has gone back to the unpainted picture before the new
    // frame shows.
    await onBegin?.()
    if (shape === 'free') logAnalyticsEvent('sm_opaint_tap', { mode: 'free' })
    else if (shape !== 'ratio') logAnalyticsEvent('sm_opaint_tap', { mode: 'predef', value: '0.00' })
    // Each choice starts without zoom, dragged sides or a place of its own, also when the same
    // shape is chosen again.
    setFrame({ shape, zoom: 0, free: noBorders })
  }
  const names: { readonly [shape in Shape]?: string } = {
    ...writtenShapes,
    ratio: texts.ratio,
    free: texts.freeShape,
    story: texts.story,
    portrait: texts.portrait,
  }
  const keys = Object.keys(shapes) as Shape[]
  return (
    <div className={styles.panel}>
      {frame && !done && (
        <OverStage>
          <FramedPhoto {...{ image, frame, photo, borders }} sides={freeSides(isClip, cuts)} onChange={setFrame} />
        </OverStage>
      )}
      {frame?.shape === 'ratio' && !done ? (
        <OptionSlider label={texts.size} value={frame.zoom} onChange={(zoom) => setFrame({ ...chosen!, zoom })} />
      ) : (
        !frame && <p className={styles.hint}>{hint}</p>
      )}
      <OptionIconStrip
        options={keys.map((key) => ({ key, label: names[key]!, icon: key }))}
        selected={done ? null : (frame?.shape ?? null)}
        onSelect={(shape) => void choose(shape)}
      />
      {frame && !done && (
        <ApplyButtonBar kind="outPaint" disabled={isEmpty(borders)} onApply={() => onApply(borders)} />
      )}
    </div>
  )
}

interface FramedPhotoProps {
  image: ImageBitmap
  frame: Frame
  photo: number
  borders: Required<Borders>
  /** Those that can be dragged. */
  sides: readonly (keyof Borders)[]
  onChange: (frame: Frame) => void
}

/** The photo as small as the frame needs it. A finger moves it in the frame, or in `free` drags the frame's sides. */
function FramedPhoto({ image, frame, photo, borders, sides, onChange }: FramedPhotoProps) {
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const element = useRef<HTMLDivElement>(null)
  const { top, right, bottom, left } = borders
  const isFree = frame.shape === 'free'
  // Without the capture this is mere hovering and is ignored. Pixels become shares of the photo as
  // it is shown, the unit of the borders: 100 pixels across a photo 400 wide are 0.25.
  const drag = (event: PointerEvent<HTMLElement>, move: (across: number, down: number) => Frame) => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
    const { width, height } = element.current!.getBoundingClientRect()
    onChange(move(event.movementX / width, event.movementY / height))
  }
  const hold = (event: PointerEvent<HTMLElement>) => event.currentTarget.setPointerCapture(event.pointerId)
  const moved = (across: number, down: number): Frame => {
    const [wide, high] = [left + right, top + bottom]
    // `place` is the part of the room that lies above or to the left. With 0.5 of room in height,
    // a move down by 0.1 adds 0.2 to it, and the top border grows by just 0.1. Height comes first
    // because in `ratio` the left and right borders are always equal halves. Without any room
    // nothing moves.
    const by = high > 0 ? down / high : wide > 0 ? across / wide : 0
    return { ...frame, place: clamp(frame.place + by, 0, 1) }
  }
  // Multiplied with the movement, these make a pull away from the photo positive on every side:
  // the left handle moved by -0.1 across gives +0.1.
  const outwards = { top: [0, -1], right: [1, 0], bottom: [0, 1], left: [-1, 0] } as const
  const names = { top: common.upLabel, right: texts.right, bottom: texts.downLabel, left: texts.left }
  // The frame's full size in shares of the photo. In `free` it stays at 1.8, the photo plus the
  // largest border of 0.4 on both sides, so the photo keeps its size while a side is dragged. The
  // shift by half the difference centres the frame, not the photo.
  const style = {
    '--photo': photo,
    '--across': isFree ? 1.8 : 1 + left + right,
    '--down': isFree ? 1.8 : 1 + top + bottom,
    translate: isFree ? undefined : `${((left - right) / 2) * 100}% ${((top - bottom) / 2) * 100}%`,
  } as CSSProperties
  // Negative insets let the frame reach outside the photo: a border of 0.25 becomes -25%.
  const percent = (share: number) => `${-share * 100}%`
  return (
    <div className={styles.stage}>
      <div ref={element} className={styles.photo} style={style}>
        <div
          className={styles.frame}
          role="img"
          aria-label={texts.photoInFrame}
          style={{ top: percent(top), right: percent(right), bottom: percent(bottom), left: percent(left) }}
          onPointerDown={hold}
          onPointerMove={(event) => !isFree && drag(event, moved)}
        >
          {isFree &&
            sides.map((side) => (
              <button
                key={side}
                type="button"
                aria-label={names[side]}
                className={`${styles.handle} ${styles[side]}`}
                onPointerDown={(event) => {
                  // Otherwise the frame below would capture the pointer as well, and the handle
                  // would lose it and stop following.
                  event.stopPropagation()
                  hold(event)
                }}
                onPointerMove={(event) =>
                  drag(event, (across, down) => ({
                    ...frame,
                    free: dragged(frame.free, side, across * outwards[side][0] + down * outwards[side][1]),
                  }))
                }
                onKeyDown={({ key }) => {
                  // Up and right widen whichever side has the focus, down and left narrow it; the
                  // direction on the screen does not count here.
                  const by =
                    key === 'ArrowUp' || key === 'ArrowRight'
                      ? 0.02
                      : key === 'ArrowDown' || key === 'ArrowLeft'
                        ? -0.02
                        : 0
                  if (by) onChange({ ...frame, free: dragged(frame.free, side, by) })
                }}
              />
            ))}
        </div>
        <Bitmap image={image} className={styles.picture} />
      </div>
    </div>
  )
}
