/*
 * Lets a strip of the picture be moved, resized and stretched along one axis. The strip is kept in
 * shares of the picture from 0 to 1, and the slider turns it into a stretch edit that goes both to
 * the owner and to the session's preview. Taking hold of a stretched strip first settles that
 * stretch, so dragging starts from amount 0 again.
 */
import { type CSSProperties, type PointerEvent, useEffect, useRef, useState } from 'react'
import { OverPicture } from '@/editing/canvas/OverPicture'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import type { Stretch } from '@/engine/vision/lines'
import type { Edit } from '@/gui_editor/session/edits'
import { useEditor } from '@/gui_editor/session/useSession'
import styles from '@/gui_editor/tools/geometry/geometry.module.css'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** The shortest part that can be stretched, as a share of the picture. */
const leastPart = 0.04

interface BandPanelProps {
  along: Stretch['along']
  onEdit: (edit: Edit | null) => void
  /** Keeps what shows, since another part comes next. */
  onSettle: () => Promise<void>
}

/** Makes a strip of the picture longer or shorter: legs, a neck, a room. Nothing in it or beside it bends. */
export function BandPanel({ along, onEdit, onSettle }: BandPanelProps) {
  const { session, overlay } = useEditor()
  const texts = useTexts('editor')
  const { tool } = useValue(session.state)
  const [chosen, setChosen] = useState<Stretch>({ along, from: 0.3, to: 0.7, amount: 0 })
  // Without a preview nothing is stretched, so the slider reads 0 while the strip keeps its place.
  const stretch = tool?.previews ? chosen : { ...chosen, amount: 0 }
  const start = useRef<{ at: number; from: number; to: number } | null>(null)
  const rows = along === 'rows'
  useEffect(() => session.endLive(), [session])

  const change = (amount: number) => {
    const next = { ...stretch, amount }
    const edit: Edit | null = amount === 0 ? null : ['stretch', next]
    setChosen(next)
    onEdit(edit)
    session.preview(edit)
  }

  // The part as it shows: longer than it was, in a picture that is longer, too.
  const growth = ((stretch.to - stretch.from) * stretch.amount) / 100
  // From 0.3 to 0.7 at amount 50, growth is 0.2 and the picture 1.2 times as long, so the strip
  // shows from 0.25 to 0.75.
  const shown = { from: stretch.from / (1 + growth), to: (stretch.to + growth) / (1 + growth) }
  const placeOf = (event: PointerEvent) => {
    const { left, top, width, height } = overlay!.getBoundingClientRect()
    return rows ? (event.clientY - top) / height : (event.clientX - left) / width
  }
  const take = (event: PointerEvent) => {
    // A press on an edge must not reach the strip as well, which would capture the pointer and
    // move both ends.
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    start.current = { at: placeOf(event), ...shown }
    if (stretch.amount === 0) return
    // Once settled, the stretched picture is the new base, so the strip takes over the shares at
    // which it shows now.
    setChosen({ along, ...shown, amount: 0 })
    void onSettle()
  }
  const drag = (event: PointerEvent, part: 'from' | 'to' | 'both') => {
    if (!start.current) return
    const { at, from, to } = start.current
    const by = placeOf(event) - at
    // Moving keeps the length: a strip from 0.3 to 0.7 dragged by 0.5 moves by only 0.3 and stops
    // at 0.6 to 1.
    const moved = clamp(by, -from, 1 - to)
    const next = {
      from: part === 'from' ? clamp(from + by, 0, to - leastPart) : part === 'both' ? from + moved : from,
      to: part === 'to' ? clamp(to + by, from + leastPart, 1) : part === 'both' ? to + moved : to,
    }
    setChosen({ along, ...next, amount: 0 })
  }
  const release = () => {
    start.current = null
  }
  const ends = { onPointerDown: take, onPointerUp: release, onPointerCancel: release }
  return (
    <>
      <OverPicture>
        <div
          className={styles.band}
          data-along={along}
          title={texts.stretchedPart}
          style={{ '--from': shown.from, '--to': shown.to } as CSSProperties}
          onPointerMove={(event) => drag(event, 'both')}
          {...ends}
        >
          {(['from', 'to'] as const).map((side) => (
            <i
              key={side}
              className={styles.edge}
              data-side={side}
              onPointerMove={(event) => {
                // Otherwise the strip's own handler would run next and move both ends.
                event.stopPropagation()
                drag(event, side)
              }}
              {...ends}
            />
          ))}
        </div>
      </OverPicture>
      <OptionSlider
        label={rows ? texts.height : texts.width}
        min={-50}
        max={50}
        value={stretch.amount}
        onChange={change}
      />
    </>
  )
}
