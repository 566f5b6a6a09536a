import styles from '@/gui_editor/panels/panels.module.css'
import { AppSlider } from '@/gui_widgets/controls/AppSlider'

interface OptionSliderProps {
  label: string
  value: number
  min?: number
  max?: number
  /** A CSS gradient that the whole track shows. */
  gradient?: string
  onChange: (value: number) => void
  /** Called once when the slider is let go, after the last change. */
  onEnd?: () => void
}

/** One value of a tool. It is neutral at 0: in the middle where it can go both ways. A double tap brings it back there. */
export const OptionSlider = ({ label, value, min = 0, max = 100, gradient, onChange, onEnd }: OptionSliderProps) => (
  <div className={styles.slider}>
    <span className={styles.label}>{label}</span>
    <AppSlider
      label={label}
      value={value}
      min={min}
      max={max}
      originMode={min < 0 ? 'startFromMid' : 'startFromBegin'}
      startValue={0}
      gradient={gradient}
      onChanged={onChange}
      onChangeEnd={(last) => {
        onChange(last)
        onEnd?.()
      }}
    />
    <output className={styles.value}>
      <bdi dir="ltr">{value}</bdi>
    </output>
  </div>
)
