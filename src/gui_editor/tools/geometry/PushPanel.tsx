import { useEffect, useRef, useState } from 'react'
import { useStrokes } from '@/editing/canvas/useStrokes'
import { OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import styles from '@/editing/panels/panels.module.css'
import { type Moves, noMoves, pushed } from '@/engine/gpu/moves'
import { useEditor } from '@/gui_editor/session/useSession'
import { type BendingProps, useBending } from '@/gui_editor/tools/geometry/bending'
import { Pushes } from '@/gui_editor/tools/geometry/pushes'
import type { Point } from '@/gui_widgets/images/panZoom'
import { useTexts } from '@/l10n/useTexts'

/** The radius of the brush in pixels of the screen: who zooms in pushes smaller parts. */
const brush = 56
const strengths = { gentle: 0.5, strong: 1 }

/** Pushes parts of the picture with the finger. Strokes can be taken back one by one. */
export function PushPanel(bending: BendingProps) {
  const { session, overlay, setOwnHistory } = useEditor()
  const texts = useTexts('editor')
  const [strength, setStrength] = useState<keyof typeof strengths>('gentle')
  const [pushes] = useState(() => {
    const { width, height } = session.shown.value!
    return new Pushes(noMoves(width / height))
  })
  const stroke = useRef<{ moves: Moves; at: Point; radius: number } | null>(null)

  const bend = useBending(bending)
  const show = (moves: Moves) => bend(moves, moves !== pushes.first)
  const showing = useRef(show)
  showing.current = show
  useEffect(() => {
    setOwnHistory(pushes)
    const stop = pushes.changes.listen(() => showing.current(pushes.shown))
    void session.drawLive().then((still) => still && pushes.canStepBack() && showing.current(pushes.shown))
    return () => {
      stop()
      setOwnHistory(null)
    }
  }, [session, pushes, setOwnHistory])

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is behind people straightens
  useEffect(() => {
    if (session.state.value.tool?.previews) showing.current(pushes.shown)
  }, [bending.apart, pushes])

  useStrokes({
    start(at) {
      const { width, height } = overlay!.getBoundingClientRect()
      stroke.current = { moves: pushes.shown, at, radius: brush / Math.max(width, height) }
    },
    move(points) {
      if (!stroke.current) return
      let { moves, at } = stroke.current
      const { radius } = stroke.current
      for (const point of points) {
        moves = pushed(moves, [at.x, at.y], [point.x, point.y], radius, strengths[strength])
        at = point
      }
      stroke.current = { moves, at, radius }
      show(moves)
    },
    end() {
      const { current } = stroke
      stroke.current = null
      if (current && current.moves !== pushes.shown) pushes.add(current.moves)
    },
    cancel() {
      stroke.current = null
      show(pushes.shown)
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
