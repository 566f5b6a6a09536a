/*
 * Shows one text of the model as a box that can be moved, turned, reshaped and typed into. Outside
 * of typing a canvas shows the text; while typing a textarea takes its place, with the same
 * fitting and colours. Each gesture and keystroke goes to the model at once, and settling at its
 * end or on blur makes one step to take back. The place comes back from the model through the
 * item, so no component here keeps its own copy beyond the start of a drag.
 */
import { type CSSProperties, type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { BoxHandles } from '@/editing/canvas/BoxHandles'
import { lineHeight } from '@/engine/text/fitText'
import { fontFamilies } from '@/engine/text/fonts'
import type { Placement } from '@/engine/vision/visionEngine'
import { useEditor } from '@/gui_editor/session/useSession'
import { fittedText, padding, paintedPlace, paintText } from '@/gui_editor/text/drawText'
import { loadFontsFor } from '@/gui_editor/text/fonts'
import styles from '@/gui_editor/text/TextBox.module.css'
import { shapedBox, slanted, type TextItem, type TextItemsModel } from '@/gui_editor/text/textBoxes'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

const own = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'gui_editor' })
const shared = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'gui_widgets' })

interface TextBoxProps {
  model: TextItemsModel
  item: TextItem
  selected: boolean
  typing: boolean
}

/** A text on the picture: typed in place, moved, turned, and fitted to a box of any shape. */
export function TextBox({ model, item, selected, typing }: TextBoxProps) {
  const common = useTexts('common')
  const { enterText } = useTexts('editor')
  const { place, text } = item
  // The only box is not removed: its delete button empties the text, and is disabled once there is
  // none.
  const only = model.changes.value.items.length < 2
  const fontsReady = useFonts(item)
  const typed = selected && typing
  return (
    <BoxHandles
      box={place}
      onChange={(next) => {
        // The model changes whichever text is selected, so this one must be selected first, or the
        // drag would move another box.
        if (!selected) model.select(item.key)
        model.change({ place: slanted(next) })
      }}
      onEnd={model.settle}
      onTap={() => model.select(item.key, true)}
      least={0.06}
      most={2}
      selected={selected}
      label={text || enterText}
      content={!typed && <PaintedText item={text ? item : { ...item, text: enterText }} ready={fontsReady} />}
    >
      {typed && <TypedText item={item} model={model} />}
      {selected && (
        <>
          <button
            type="button"
            className={styles.corner}
            style={{ left: 0 }}
            aria-label={common.delete}
            disabled={only && !text}
            onPointerDown={stop}
            onClick={() => (only ? model.change({ text: '' }) : model.removeSelected())}
          >
            <AppIcon icon={shared('cancel')} size={16} label="" />
          </button>
          <ShapeHandle place={place} onChange={(next) => model.change({ place: next })} onEnd={model.settle} />
          <div className={styles.actions} data-above={place.y > 0.62 || undefined}>
            <button
              type="button"
              className={styles.action}
              disabled={!text}
              onPointerDown={stop}
              onClick={() => model.addAfterSelected()}
            >
              <AppIcon icon={own('plusIcon')} size={16} label="" />
              {common.add}
            </button>
            <button
              type="button"
              className={styles.action}
              disabled={!text}
              onPointerDown={stop}
              onClick={() => model.finish()}
            >
              <AppIcon icon={shared('done')} size={16} label="" />
              {common.done}
            </button>
          </div>
        </>
      )}
    </BoxHandles>
  )
}

/** Touches on a button do not move the box. */
const stop = (event: PointerEvent) => event.stopPropagation()

/** Counts up once more fonts can be drawn with. */
function useFonts({ text, style }: TextItem): number {
  // The number has no meaning of its own. A new value makes the effect in PaintedText run again
  // and paint with the fonts that have arrived.
  const [ready, setReady] = useState(0)
  const family = style?.name ?? null
  useEffect(() => {
    // Text or family can change while fonts are loading. The cleanup then sets this, and the late
    // load no longer counts.
    let old = false
    void loadFontsFor(text, family).then(() => !old && setReady((count) => count + 1))
    return () => {
      old = true
    }
  }, [text, family])
  return ready
}

/**
 * Lengths are shares of the picture's longer side, and 1cqmax is a hundredth of the container's
 * larger side: 0.5 becomes 50cqmax.
 */
const inPicture = (length: number) => `${length * 100}cqmax`

function PaintedText({ item, ready }: { item: TextItem; ready: number }) {
  const { overlay } = useEditor()
  const canvas = useRef<HTMLCanvasElement>(null)
  // The canvas is larger than the box, to leave room for outlines and shadows: a box of 0.5 by
  // 0.25 gets a canvas of 0.625 by 0.375.
  const { width, height } = paintedPlace(item.place)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other fonts draw another picture
  useLayoutEffect(() => {
    // Twice as fine as the screen, so that it stays sharp when a person looks closer.
    const longer = Math.max(overlay!.clientWidth, overlay!.clientHeight) * devicePixelRatio * 2
    paintText(canvas.current!, item, longer)
  }, [item, overlay, ready])
  return (
    <canvas
      ref={canvas}
      className={styles.painted}
      style={{ inlineSize: inPicture(width), blockSize: inPicture(height) }}
    />
  )
}

function TypedText({ item, model }: { item: TextItem; model: TextItemsModel }) {
  const { enterText } = useTexts('editor')
  const field = useRef<HTMLTextAreaElement>(null)
  const { text, style, place } = item
  const family = style?.name ?? null
  // Fitted by the same function that paintText uses, so the letters keep their size when typing
  // ends. An empty text is measured by its placeholder, which gives the field its height.
  const { size, lines } = fittedText(text || enterText, family, place)
  useEffect(() => {
    field.current!.focus({ preventScroll: true })
  }, [])
  // These repeat what paintText draws: an outline of 0.16 of the font size beneath the fill, or
  // else a soft shadow. Change both together, or the text will look different once typing ends.
  const colours: CSSProperties = style?.outlineColour
    ? { WebkitTextStroke: `0.16em ${style.outlineColour}`, paintOrder: 'stroke fill' }
    : { textShadow: '0 0.03em 0.1em rgb(0 0 0 / 54%)' }
  return (
    <textarea
      ref={field}
      dir="auto"
      className={styles.field}
      value={text}
      placeholder={enterText}
      aria-label={enterText}
      spellCheck={false}
      style={{
        insetInline: inPicture(padding * place.height),
        blockSize: inPicture(size * lineHeight * lines.length),
        fontFamily: fontFamilies(text || enterText, family),
        fontSize: inPicture(size),
        lineHeight,
        color: style?.primaryColour ?? '#fff',
        ...(text && colours),
      }}
      onChange={({ target }) => model.change({ text: target.value })}
      onBlur={model.settle}
      onPointerDown={stop}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Escape') model.finish()
      }}
    />
  )
}

/** Makes the box wider or higher; the corner across from it stays where it is. */
function ShapeHandle({
  place,
  onChange,
  onEnd,
}: {
  place: Placement
  onChange: (place: Placement) => void
  onEnd: () => void
}) {
  const { overlay } = useEditor()
  const common = useTexts('common')
  // Holds the pointer and the box as they were at the press; null means that no drag is going on.
  // Measuring from there, and not from the last move, lets the box follow the pointer again after
  // it has been held at a limit.
  const start = useRef<{ x: number; y: number; place: Placement } | null>(null)
  const move = (event: PointerEvent) => {
    if (!start.current) return
    event.stopPropagation()
    const { width, height } = overlay!.getBoundingClientRect()
    // Both sides of a box are shares of the longer side, so both directions are divided by it.
    const longer = Math.max(width, height)
    const from = start.current.place
    const [cos, sin] = [Math.cos(from.angle), Math.sin(from.angle)]
    const [x, y] = [(event.clientX - start.current.x) / longer, (event.clientY - start.current.y) / longer]
    // The pointer's way is turned into the box's own directions, with height counted upwards. At
    // angle 0 and a longer side of 400, dragging 40 right and 20 up makes 0.5 by 0.25 into 0.6 by
    // 0.3.
    const wide = Math.max(0.08, from.width + x * cos + y * sin)
    // Only the proportions of the picture matter to shapedBox, so its size on the screen will do.
    onChange(shapedBox(from, wide, Math.max(0.05, from.height + x * sin - y * cos), { width, height }))
  }
  const end = (event: PointerEvent) => {
    event.stopPropagation()
    start.current = null
    // The moves have already changed the model; this makes them one step. A press without a move
    // adds none of its own.
    onEnd()
  }
  return (
    <span
      className={styles.corner}
      style={{ left: '100%', cursor: 'nesw-resize' }}
      title={common.dragAndResize}
      onPointerDown={(event) => {
        event.stopPropagation()
        // With the capture, moves and the release still arrive here when the pointer leaves the
        // small handle.
        event.currentTarget.setPointerCapture(event.pointerId)
        start.current = { x: event.clientX, y: event.clientY, place }
      }}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
    >
      <AppIcon icon={own('Scale')} size={16} label="" />
    </span>
  )
}
