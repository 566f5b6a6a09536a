/*
 * Paints a grid of coloured cells on one canvas, where they appear one after another and then keep
 * dimming and brightening. The timing is worked out once from the seed when the component mounts;
 * after that, the clock callback turns elapsed time into a colour share and an opacity for each
 * cell and repaints. Blank cells hold their place in the layout but take no turn in the reveal.
 * With reduced motion the cells are painted in full colour.
 */
import { useMemo, useRef, useState } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import { easeInOut } from '@/gui_widgets/animated/curves'
import { type Painter, paintable, repaint } from '@/gui_widgets/animated/Painting'
import { clamp } from '@/platform/numbers'

export interface CellGridProps {
  /** One colour for each cell; a transparent one keeps its place empty. */
  cells: readonly string[]
  columns: number
  columnMajor: boolean
  cellSize: number
  gapX: number
  gapY: number
  radius: number
  baseDelayMs: number
  revealWindowMs: number
  cycleMs: number
  jitterMs: number
  shimmerMinMs: number
  shimmerMaxMs: number
  shimmerDelayMs: number
  seed: number
  run: boolean
  reduceMotion: boolean
}

/** Numbers from 0 up to 1; the same seed gives the same ones on every device. */
export function cellRandom(seed: number): () => number {
  let state = seed >>> 0
  const next = () => {
    // Math.imul keeps the low 32 bits of the product and >>> 0 makes the sum unsigned, so the
    // state stays an exact integer and the result stays below 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
  // Seeds that differ by 1 give first numbers only about 0.0004 apart, so four are thrown away to
  // let the sequences part.
  for (let step = 0; step < 4; step++) next()
  return next
}

export interface GridCell {
  color: string
  blank: boolean
  revealDelay: number
  shimmerStart: number
  cyclesPerMinute: number
}

const isBlank = (color: string) => color === 'transparent' || /^#[0-9a-f]{6}00$/i.test(color)

/** When each cell appears and how fast it breathes: whole cycles in a minute, so that a loop has no seam. */
export function gridCells(props: CellGridProps): GridCell[] {
  const random = cellRandom(props.seed)
  const drawn = props.cells.filter((color) => !isBlank(color)).length
  const perMinute = (ms: number) => Math.max(1, Math.round(60_000 / Math.max(ms, 1)))
  const slowest = perMinute(props.shimmerMaxMs)
  // With shimmerMaxMs 4000 and shimmerMinMs 2000, slowest is 15 and range is 16, which gives 15 to
  // 30 cycles a minute. Swapped limits still leave a range of 1.
  const range = Math.max(1, perMinute(props.shimmerMinMs) - slowest + 1)
  let place = 0
  return props.cells.map((color) => {
    if (isBlank(color)) return { color, blank: true, revealDelay: 0, shimmerStart: 0, cyclesPerMinute: 1 }
    // The order of the random() calls is part of the result: adding, moving or skipping one
    // changes what a given seed looks like.
    const jitter = place === 0 ? 0 : random() * props.jitterMs
    const revealDelay = props.baseDelayMs + (place / drawn) * props.revealWindowMs + jitter
    const shimmerStart = props.cycleMs + random() * props.shimmerDelayMs
    const cyclesPerMinute = slowest + clamp(Math.floor(random() * range), 0, range - 1)
    place++
    return { color, blank: false, revealDelay, shimmerStart, cyclesPerMinute }
  })
}

/** How far a cell has taken its colour, and how clearly it shows. */
export function cellAt(
  cell: GridCell,
  revealMs: number,
  shimmerMs: number,
  cycleMs: number,
): { colored: number; opacity: number } {
  const share = cycleMs > 0 ? clamp((revealMs - cell.revealDelay) / cycleMs) : 1
  // The placeholder stands for the first fifth of cycleMs, then the colour comes in until 55% of
  // it.
  const colored = share <= 0.2 ? 0 : share < 0.55 ? easeInOut((share - 0.2) / 0.35) : 1
  if (revealMs < cell.shimmerStart) return { colored, opacity: 1 }
  // As cyclesPerMinute is whole, wrapping shimmerMs at a minute leaves the phase alone: with a
  // start of 1500 and 15 cycles, 0 ms gives -0.375 turns and 60,000 ms gives 14.625, both phase
  // 0.625.
  const turns = ((shimmerMs - cell.shimmerStart) * cell.cyclesPerMinute) / 60_000
  const phase = turns - Math.floor(turns)
  const dip = phase < 0.5 ? easeInOut(phase / 0.5) : 1 - easeInOut((phase - 0.5) / 0.5)
  return { colored, opacity: 1 - 0.28 * dip }
}

const placeholder = '#ece7f2'
const minute = 60_000

/** Colour cells that appear one after another in a seeded order and then breathe. */
export function CellGrid(props: CellGridProps) {
  const { columns: wantedColumns, columnMajor, cellSize, gapX, gapY, radius, cycleMs, reduceMotion } = props
  const canvas = useRef<HTMLCanvasElement>(null)
  // The timing stays as it was when the grid appeared; only colours follow later changes.
  const [cells] = useState(() => gridCells(props))
  // A cell that the new list no longer has keeps its first colour; cells added later are not
  // drawn, since the count is fixed at mount.
  const colors = useMemo(() => cells.map((cell, index) => props.cells[index] ?? cell.color), [cells, props.cells])
  const columns = Math.max(wantedColumns, 1)
  const rows = Math.max(1, Math.ceil(cells.length / columns))
  // Covers the last reveal as well as the latest shimmerStart, so that capping the elapsed time at
  // it does not keep a cell from breathing.
  const span = Math.max(
    props.baseDelayMs + props.revealWindowMs + props.jitterMs + cycleMs,
    cycleMs + props.shimmerDelayMs,
    1,
  )

  const paint =
    (revealMs: number, shimmerMs: number): Painter =>
    (context) => {
      for (const [index, cell] of cells.entries()) {
        if (cell.blank) continue
        // Ten cells in 4 columns make 3 rows: cell 7 lands in column 2, row 1 when columnMajor,
        // otherwise in column 3, row 1.
        const [column, row] = columnMajor
          ? [Math.floor(index / rows), index % rows]
          : [index % columns, Math.floor(index / columns)]
        const { colored, opacity } = reduceMotion
          ? { colored: 1, opacity: 1 }
          : cellAt(cell, revealMs, shimmerMs, cycleMs)
        context.beginPath()
        context.roundRect(column * (cellSize + gapX), row * (cellSize + gapY), cellSize, cellSize, Math.max(radius, 0))
        context.globalAlpha = opacity
        // The placeholder goes underneath and the colour over it at its share, so the two blend;
        // once fully coloured, the first fill is left out.
        if (colored < 1) {
          context.fillStyle = placeholder
          context.fill()
        }
        context.globalAlpha = opacity * colored
        context.fillStyle = paintable(context.canvas, colors[index]!)
        context.fill()
      }
    }
  useClock(
    canvas,
    { durationMs: minute, repeat: true, run: props.run && !reduceMotion, restAt: 0.9999 },
    (_, elapsedMs) => repaint(canvas.current!, paint(Math.min(elapsedMs, span), elapsedMs % minute)),
  )
  return (
    <canvas
      ref={canvas}
      style={{
        display: 'block',
        flex: 'none',
        width: columns * cellSize + (columns - 1) * gapX,
        height: rows * cellSize + (rows - 1) * gapY,
      }}
      aria-hidden
    />
  )
}
