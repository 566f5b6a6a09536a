/*
 * Bends a round part of the picture, placed by a box and driven by a slider. Either change goes
 * through one function that builds a single move and hands it to the shared bending, which
 * previews it and reports it to the owner. Without a preview the amount counts as 0, while the box
 * stays where it was.
 */
import { useEffect, useState } from 'react'
import { BoxHandles } from '@/editing/canvas/BoxHandles'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import type { Placement } from '@/engine/vision/visionEngine'
import { useSession } from '@/gui_editor/session/useSession'
import { type BendingProps, useBending } from '@/gui_editor/tools/geometry/bending'
import styles from '@/gui_editor/tools/geometry/geometry.module.css'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

interface BulgePanelProps extends BendingProps {
  kind: 'disc' | 'swell' | 'shrink'
}

/** Swells or shrinks what stands in a round part, which can be moved while it does. */
export function BulgePanel({ kind, ...bending }: BulgePanelProps) {
  const session = useSession()
  const bend = useBending(bending)
  const texts = useTexts('editor')
  const { tool } = useValue(session.state)
  const [box, setBox] = useState<Placement>({ x: 0.5, y: 0.5, width: 0.35, height: 0.35, angle: 0 })
  const [chosen, setChosen] = useState(0)
  const amount = tool?.previews ? chosen : 0

  // Swelling and shrinking share the form ball and differ in sign: 20 becomes -20 for shrink. An
  // amount of 0 gives an empty list, which clears the preview.
  const show = (place: Placement, by: number) =>
    bend(by ? [{ form: kind === 'disc' ? 'disc' : 'ball', ...place, amount: kind === 'shrink' ? -by : by }] : [])
  // Called when the people found change, with the box and amount of that moment; at amount 0 there
  // is nothing to redraw.
  const latest = useLatest(() => amount !== 0 && show(box, amount))
  useEffect(() => {
    void session.drawLive()
  }, [session])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is behind people straightens
  useEffect(() => void latest.current(), [bending.apart, latest])
  return (
    <>
      <BoxHandles
        box={box}
        least={0.06}
        most={1.5}
        mayTurn={kind !== 'disc'}
        label={texts.stretchedPart}
        onChange={(next) => {
          setBox(next)
          if (amount !== 0) show(next, amount)
        }}
      >
        <i className={styles.round} />
      </BoxHandles>
      <OptionSlider
        label={texts.size}
        min={kind === 'disc' ? -50 : 0}
        max={50}
        value={amount}
        onChange={(value) => {
          setChosen(value)
          show(box, value)
        }}
      />
    </>
  )
}
