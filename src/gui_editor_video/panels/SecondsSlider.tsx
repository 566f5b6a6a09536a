import styles from '@/editing/panels/panels.module.css'
import { secondsText } from '@/gui_editor_video/timeline/timeTexts'
import { AppSlider } from '@/gui_widgets/controls/AppSlider'

interface SecondsSliderProps {
  label: string
  value: number
  min: number
  max: number
  onChange: (seconds: number) => void
  /** The slider is let go. */
  onEnd: (seconds: number) => void
}

/** Sliders know whole numbers. */
const steps = 100

/** How long something takes, to a hundredth of a second. */
export function SecondsSlider({ label, value, min, max, onChange, onEnd }: SecondsSliderProps) {
  return (
    <div className={styles.slider}>
      <span className={styles.label}>{label}</span>
      <AppSlider
        label={label}
        value={Math.round(value * steps)}
        min={Math.round(min * steps)}
        max={Math.round(max * steps)}
        onChanged={(next) => onChange(next / steps)}
        onChangeEnd={(next) => onEnd(next / steps)}
      />
      <output className={styles.value}>{secondsText(value)}</output>
    </div>
  )
}
