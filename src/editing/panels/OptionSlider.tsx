import styles from '@/editing/panels/panels.module.css'
import { AppSlider } from '@/gui_widgets/controls/AppSlider'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

interface OptionSliderProps {
  label: string
  value: number
  min?: number
  max?: number
  /** Where it changes nothing: its value leads back there. Null for one without such a place. */
  neutral?: number | null
  /** What the value is called, where that is not its number. */
  text?: string
  /** A CSS gradient that the whole track shows. */
  gradient?: string
  onChange: (value: number) => void
  /** Called once when the slider is let go, after the last change. */
  onEnd?: () => void
}

/** One value of a tool. A tap on the number or a double tap on the track brings it back to where it is neutral. */
export function OptionSlider({
  label,
  value,
  min = 0,
  max = 100,
  neutral = 0,
  text = String(value),
  gradient,
  onChange,
  onEnd,
}: OptionSliderProps) {
  const { reset } = useTexts('common')
  const settle = (last: number) => {
    onChange(last)
    onEnd?.()
  }
  return (
    <div className={styles.slider}>
      <span className={styles.label}>{label}</span>
      <AppSlider
        label={label}
        value={value}
        min={min}
        max={max}
        originMode={min < 0 ? 'startFromMid' : 'startFromBegin'}
        startValue={neutral ?? undefined}
        gradient={gradient}
        onChanged={onChange}
        onChangeEnd={settle}
      />
      {neutral === null ? (
        <output className={styles.value}>
          <bdi dir="ltr">{text}</bdi>
        </output>
      ) : (
        <button
          type="button"
          className={styles.value}
          disabled={value === neutral}
          aria-label={`${label} ${text}: ${reset}`}
          title={reset}
          onClick={() => settle(neutral)}
        >
          <bdi dir="ltr">{text}</bdi>
          <AppIcon icon={{ path: 'assets/icons/reset.svg', package: 'gui_editor' }} size={14} label="" />
        </button>
      )}
    </div>
  )
}
