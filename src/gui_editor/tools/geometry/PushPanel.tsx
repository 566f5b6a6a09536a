/*
 * Collects finger strokes as pushes and shows the picture bent by them. The stroke under way lives
 * in a ref and is previewed after the finished ones; at its end it joins the history, whose
 * changes redraw the picture. The editor gets that history while the panel is open and null once
 * it closes.
 */
import { useEffect, useRef, useState } from 'react'
import { StrokeHistory } from '@/editing/canvas/strokeHistory'
import { useStrokes } from '@/editing/canvas/useStrokes'
import { OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import styles from '@/editing/panels/panels.module.css'
import type { Push } from '@/engine/looks/looks'
import { useEditor } from '@/gui_editor/session/useSession'
import { type BendingProps, useBending } from '@/gui_editor/tools/geometry/bending'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { useTexts } from '@/l10n/useTexts'

/** The radius of the brush in pixels of the screen: who zooms in pushes smaller parts. */
const brush = 56
const strengths = { gentle: 0.5, strong: 1 }

/** Pushes parts of the picture with the finger. Strokes can be taken back one by one. */
export function PushPanel(bending: BendingProps) {
  const { session, overlay, setOwnHistory } = useEditor()
  const texts = useTexts('editor')
  const [strength, setStrength] = useState<keyof typeof strengths>('gentle')
  const [pushes] = useState(() => new StrokeHistory<Push>())
  const stroke = useRef<Push | null>(null)

  // The bending function is new in each render; through this holder the listener that was set up
  // once still calls the latest.
  const showing = useLatest(useBending(bending))
  useEffect(() => {
    setOwnHistory(pushes)
    const stop = pushes.changes.listen(() => showing.current(pushes.shown))
    void session.drawLive()
    return () => {
      stop()
      setOwnHistory(null)
    }
  }, [session, pushes, setOwnHistory, showing])

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is behind people straightens
  useEffect(() => {
    // When the people found change, the strokes are drawn again only if a preview is up.
    if (session.state.value.tool?.previews) showing.current(pushes.shown)
  }, [bending.apart, pushes])

  useStrokes({
    start({ x, y }) {
      const { width, height } = overlay!.getBoundingClientRect()
      // On an overlay of 800 by 600 the radius is 56 / 800 = 0.07, a share of the longer side.
      const radius = brush / Math.max(width, height)
      stroke.current = { form: 'push', way: [[x, y]], radius, strength: strengths[strength] }
    },
    move(points) {
      const { current } = stroke
      if (!current) return
      stroke.current = { ...current, way: [...current.way, ...points.map(({ x, y }) => [x, y] as const)] }
      showing.current([...pushes.shown, stroke.current])
    },
    end() {
      const { current } = stroke
      stroke.current = null
      // A press without movement has a way of one point and pushes nothing, so it is not kept.
      if (current && current.way.length > 1) pushes.add(current)
    },
    cancel() {
      stroke.current = null
      // Draws the finished strokes alone, which takes the broken-off one out of the picture.
      showing.current(pushes.shown)
    },
  })
  const options = [
    { key: 'gentle', label: texts.gentle, icon: 'dragModerate' },
    { key: 'strong', label: texts.strong, icon: 'dragAggressive' },
  ] as const
  return (
    <>
      <p className={styles.hint}>{texts.pushHint}</p>
      <OptionIconStrip options={options} selected={strength} onSelect={setStrength} />
    </>
  )
}
