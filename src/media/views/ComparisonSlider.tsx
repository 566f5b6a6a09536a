import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { placeSplit, SplitGrip, SplitPair } from '@/gui_widgets/animated/SplitPair'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/views/ComparisonSlider.module.css'

interface ComparisonSliderProps {
  /** Shows on the left of the border, the other one on its right. */
  first: ReactNode
  second: ReactNode
  radius?: number
}

/** Two pictures of one size with a border that a finger moves, to compare before and after. It fills its surroundings. */
export function ComparisonSlider({ first, second, radius = 9 }: ComparisonSliderProps) {
  const texts = useTexts('common')
  const host = useRef<HTMLDivElement>(null)
  const [split, setSplit] = useState(0.5)
  useLayoutEffect(() => placeSplit(host.current, split), [split])
  return (
    <div ref={host} className={styles.slider} style={{ borderRadius: radius }}>
      <SplitPair left={first} right={second} divider={<SplitGrip />} />
      <input
        type="range"
        className={styles.input}
        aria-label={texts.compareBeforeAfter}
        min={0}
        max={1}
        step={0.005}
        value={split}
        onChange={(event) => setSplit(event.currentTarget.valueAsNumber)}
      />
    </div>
  )
}
