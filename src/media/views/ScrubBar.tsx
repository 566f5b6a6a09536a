/*
 * Paints a playback bar and puts a native range input in the same box, which takes the drag and
 * tells a screen reader the time. The component keeps no position of its own: a move goes out
 * through onChange as a share from 0 to 1, and the bar follows once the parent passes that share
 * back as value.
 */
import { Painting } from '@/gui_widgets/animated/Painting'
import { playbackBar } from '@/gui_widgets/animated/painters/timeline'
import { cssColor } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/views/ScrubBar.module.css'

interface ScrubBarProps {
  /** The share that has been played. */
  value: number
  /** The length of the medium, in seconds. */
  seconds: number
  onChange: (value: number) => void
}

/**
 * Cuts fractions off instead of rounding, and lets the minutes run past an hour: 65.9 becomes
 * 01:05 and 3600 becomes 60:00.
 */
const clock = (seconds: number): string =>
  [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':')

/** Shows where a medium plays and lets a finger move there. */
export function ScrubBar({ value, seconds, onChange }: ScrubBarProps) {
  const texts = useTexts('common')
  const { surface3, accent, ink } = useColorScheme()
  const colors = { track: cssColor(surface3), range: cssColor(accent), text: cssColor(ink) }
  return (
    <div className={styles.bar}>
      <Painting paint={playbackBar(value * seconds, seconds, colors, clock)} />
      <input
        type="range"
        className={styles.input}
        aria-label={texts.playPosition}
        aria-valuetext={clock(value * seconds)}
        min={0}
        max={1}
        step="any"
        value={value}
        onChange={(event) => onChange(event.currentTarget.valueAsNumber)}
      />
    </div>
  )
}
