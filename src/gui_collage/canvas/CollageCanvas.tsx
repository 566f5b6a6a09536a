/*
 * Paints the collage on a canvas and lays real page elements over it for the keyboard, the photo
 * editor and lost photos. Painting runs outside React: paintWithChanges listens to the session and
 * repaints on the next screen frame, while React renders only the overlays and grips. Gestures and
 * arrow keys change nothing on the canvas directly; they go through the session, which both sides
 * follow. Overlays are placed in percent of the canvas, so they fit at any size.
 */
import { type CSSProperties, type KeyboardEvent, useEffect, useMemo, useRef } from 'react'
import styles from '@/gui_collage/canvas/CollageCanvas.module.css'
import { followGestures, type Lifted, movableSides, tapFrame } from '@/gui_collage/canvas/gestures'
import { paintDragPreview, paintMarks, photoEditButtonPlacement } from '@/gui_collage/canvas/marks'
import { PhotoLayers } from '@/gui_collage/canvas/photoLayers'
import { type Cell, cellsOf, placeOnCanvas } from '@/gui_collage/layout/cells'
import type { Collage } from '@/gui_collage/layout/collage'
import type { Point } from '@/gui_collage/layout/collageLayout'
import { canvasSizeFor } from '@/gui_collage/layout/collageStyle'
import { moveFrameSide } from '@/gui_collage/layout/dividers'
import { type PaintContext, paintCollage, paintedCells } from '@/gui_collage/paint/painter'
import type { CollageSession } from '@/gui_collage/session/CollageSession'
import { editFrameInEditor, replaceFrameImage } from '@/gui_collage/session/frameActions'
import { useChanges } from '@/gui_collage/session/useCollage'
import { paintable, repaint } from '@/gui_widgets/animated/Painting'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

const liftMs = 150
/** By a key press, as a share of the canvas. */
const sideStep = 0.02

/** The collage, as large as there is room for it, with all that fingers, mouse and keyboard do on it. */
export function CollageCanvas({ session }: { session: CollageSession }) {
  const stage = useRef<HTMLDivElement>(null)
  const canvas = useRef<HTMLCanvasElement>(null)
  const collage = useValue(session.shown)
  const selected = useValue(session.selected)
  const { width, height } = canvasSizeFor(collage.ratio)
  // One string, so that the memo below compares the files by value and not by the identity of an
  // array.
  const files = collage.photos.map(({ file }) => file).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a photo that only moves changes nothing here
  const overlays = useMemo(
    () =>
      cellsOf(collage, collage.style.cellScale).map((cell, index) => (
        <FrameOverlay key={cell.name} session={session} collage={collage} cell={cell} index={index} />
      )),
    [session, collage.layout, collage.ratio, collage.style, files],
  )
  // Depends on the session alone, so a render does not start the listeners again. The function it
  // returns is the cleanup.
  useEffect(() => paintWithChanges(session, stage.current!, canvas.current!), [session])
  return (
    <div ref={stage} className={styles.stage}>
      <div className={styles.collage} style={{ '--ratio': width / height } as CSSProperties}>
        <canvas ref={canvas} className={styles.canvas} data-testid="collage" />
        {overlays}
        {selected !== null && <DividerGrips session={session} collage={collage} frame={selected} />}
      </div>
    </div>
  )
}

/** Paints at most once a frame of the screen, whatever changes. */
function paintWithChanges(session: CollageSession, stage: HTMLElement, canvas: HTMLCanvasElement): () => void {
  const layers = new PhotoLayers()
  // The id of the requested screen frame, or 0 when none is due.
  let waiting = 0
  let lifted: (Lifted & { since: number }) | null = null
  const paint = () => {
    // Reset before painting: `ask` would otherwise take this frame for one still to come, and the
    // growing drag preview would stop after its first step.
    waiting = 0
    const { pictures } = session
    const collage = session.shown.value
    const material = pictures.materialOf(collage)
    repaint(canvas, (context, width) => {
      // From here on all is painted in the units of canvasSizeFor; a canvas half that wide gets a
      // scale of 0.5.
      const scale = width / canvasSizeFor(collage.ratio).width
      context.scale(scale, scale)
      // A finger on its way sees no difference, but a delay.
      context.imageSmoothingQuality = session.isMoving ? 'low' : 'high'
      const paintRange = (target: PaintContext, range?: [number, number]) =>
        paintCollage(target, collage, material, (photo) => pictures.photo(photo) ?? null, range)
      // If the layers do not paint, the whole collage is painted directly, without a range.
      if (!layers.paint(context, session.kept, collage, paintRange)) paintRange(context)
      // Marks come after the photos and the drag preview after the marks, since what is painted
      // later covers what came before.
      paintMarks(context, collage, paintedCells(collage, material.frameStyle), {
        selected: session.selected.value,
        swapSource: session.swapSource.value,
        accent: paintable(canvas, 'var(--accent)'),
      })
      const picture = lifted && pictures.photo(collage.photos[lifted.frame]!)
      if (!lifted || !picture) return
      // The preview grows from 0.8 to full size: 75 ms after the lift, `rise` is 0.5 and the size
      // 0.9.
      const rise = Math.min(1, (performance.now() - lifted.since) / liftMs)
      paintDragPreview(context, collage, lifted, picture, 0.8 + 0.2 * rise)
      // A finger that holds still changes nothing in the session, so the growth has to ask for its
      // own next frame.
      if (rise < 1) ask()
    })
  }
  const ask = () => {
    // While a frame is due, further changes share it.
    waiting ||= requestAnimationFrame(paint)
  }
  const observer = new ResizeObserver(ask)
  observer.observe(canvas)
  // A change of the pictures both drops the layers and asks for a paint. The paint waits for the
  // next screen frame, so it finds the old layers gone.
  const stops = [
    session.pictures.changes.listen(() => layers.forget()),
    ...[session.shown, session.selected, session.swapSource, session.changes, session.pictures.changes].map((one) =>
      (one as { listen(listener: () => void): () => void }).listen(ask),
    ),
    followGestures(session, {
      element: stage,
      // Measured at each call, as the canvas may have moved or changed its size since.
      bounds: () => canvas.getBoundingClientRect(),
      lift: (next) => {
        if (!next && !lifted) return
        // Keeps the first `since` while the photo is dragged, or each move would start the growth
        // again. Null ends the drag.
        lifted = next && { ...next, since: lifted?.since ?? performance.now() }
        ask()
      },
    }),
  ]
  ask()
  return () => {
    // With no frame due this cancels 0, which does nothing.
    cancelAnimationFrame(waiting)
    observer.disconnect()
    for (const stop of stops) stop()
  }
}

/**
 * Three decimals, so a third becomes 33.333%.
 */
const percent = (share: number): string => `${(share * 100).toFixed(3)}%`

const placed = ({ ratio }: Collage, { x, y }: Point): CSSProperties => {
  const { width, height } = canvasSizeFor(ratio)
  return { left: percent(x / width), top: percent(y / height) }
}

interface FrameOverlayProps {
  session: CollageSession
  collage: Collage
  cell: Cell
  index: number
}

/** What lies over a frame: its button for the keyboard, the way into the photo editor, and what to do about a lost photo. */
function FrameOverlay({ session, collage, cell, index }: FrameOverlayProps) {
  const texts = useTexts('editor')
  const common = useTexts('common')
  const isSelected = useValue(session.selected) === index
  // The overlays are memoized and their props stay the same when a picture loads or fails, so each
  // one listens for itself.
  useChanges(session.pictures.changes)
  const { width, height } = canvasSizeFor(collage.ratio)
  const { canvasZoom } = collage.style
  const box = {
    ...placed(collage, placeOnCanvas(collage, cell, { x: 0, y: 0 })),
    width: percent((cell.width * canvasZoom) / width),
    height: percent((cell.height * canvasZoom) / height),
    rotate: `${cell.turn}rad`,
  }
  const name = texts.photoNumber({ number: index + 1 })
  // Only null counts as lost. An undefined picture brings up no message, though the painter gets
  // null for both.
  const isLost = session.pictures.photo(collage.photos[index]!) === null
  return (
    <div className={styles.frame} style={box}>
      <button
        type="button"
        className={styles.choice}
        aria-label={name}
        aria-pressed={isSelected}
        onClick={() => tapFrame(session, index)}
      />
      {isLost && (
        <div className={styles.lost}>
          <span>{texts.photoCannotBeOpened}</span>
          <Button onClick={() => void replaceFrameImage(session, index)}>{common.replace}</Button>
        </div>
      )}
      {isSelected && !isLost && <PhotoEditButton session={session} cell={cell} index={index} />}
    </div>
  )
}

const editButtonSize = 34

function PhotoEditButton({ session, cell, index }: Omit<FrameOverlayProps, 'collage'>) {
  const texts = useTexts('common')
  // The place is measured from the middle of the cell, hence the added 0.5: an x of 0 gives 50%
  // from the left, an x of minus half the width gives 0%.
  const { x, y } = photoEditButtonPlacement(cell, editButtonSize)
  return (
    <IconButton
      icon="editPhoto"
      label={texts.editPhoto}
      size={editButtonSize}
      surface="glass"
      className={styles.edit}
      style={{ left: percent(x / cell.width + 0.5), top: percent(y / cell.height + 0.5) }}
      onClick={() => void editFrameInEditor(session, index)}
    />
  )
}

/** A grip on each side of the chosen frame that can be moved. Fingers reach past it; arrow keys move it. */
function DividerGrips({ session, collage, frame }: { session: CollageSession; collage: Collage; frame: number }) {
  // Moves a side by one step in the direction of a key. The layout is read from the session at the
  // time of the press, not from the last render.
  const move = (side: number, { x, y }: Point) => {
    const { layout } = session.shown.value
    if (layout.isFree) return
    // Sides run with the clock: their normals point out of the frame.
    const edge = layout.frames[frame]!.edges[side]!
    const [from, to] = edge.vertices.map((place) => layout.vertices[place]!) as [Point, Point]
    // The normal of a side that runs by (dx, dy) is (dy, -dx), of which only the signs count. A
    // top side runs to the right, so ArrowUp (0, -1) gives 1, a step of 0.02 outwards, and
    // ArrowLeft gives 0. A slanted side answers to both pairs of keys.
    const along = Math.sign(to.y - from.y) * x - Math.sign(to.x - from.x) * y
    const moved = moveFrameSide(layout, frame, side, along * sideStep)
    session.change((now) => ({ ...now, layout: moved }))
  }
  return movableSides(collage, frame).map(({ side, from, to }) => {
    const length = Math.hypot(to.x - from.x, to.y - from.y)
    // Short sides get a shorter grip: a length of 200 or more gives the full 53 pixels, 150 gives
    // 39.75, and 100 or less gives 26.5.
    const share = Math.min(1, Math.max(0.5, length / 200))
    // An upright side moves left and right. Its slider is therefore horizontal to assistive
    // technology, and its value is the x of its start as a share of the width.
    const upright = Math.abs(to.y - from.y) > Math.abs(to.x - from.x)
    const press = (event: KeyboardEvent) => {
      const by = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] }[event.key]
      // Other keys, such as Tab, keep their usual effect; the arrows must not scroll the page as
      // well.
      if (!by) return
      event.preventDefault()
      move(side, { x: by[0]!, y: by[1]! })
    }
    return (
      <div
        key={side}
        role="slider"
        tabIndex={0}
        aria-label={textsOf('editor').border}
        aria-orientation={upright ? 'horizontal' : 'vertical'}
        aria-valuenow={Math.round(
          ((upright ? from.x : from.y) / canvasSizeFor(collage.ratio)[upright ? 'width' : 'height']) * 100,
        )}
        className={styles.grip}
        style={{
          ...placed(collage, { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }),
          width: 53 * share,
          rotate: `${Math.atan2(to.y - from.y, to.x - from.x)}rad`,
        }}
        onKeyDown={press}
      />
    )
  })
}
