/*
 * Pairs a slider with a reset button and keeps the number itself, so the caller hears of changes
 * but cannot set the value. The digits change before the caller's callback runs, and what that
 * returns is handed on to the slider.
 */
import { useState } from 'react'
import styles from '@/gui_editor/panels/ValueSlider.module.css'
import { AppSlider } from '@/gui_widgets/controls/AppSlider'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'

interface ValueSliderProps {
  onChanged: (value: number) => void | Promise<void>
  onChangeEnd: (value: number) => void | Promise<void>
  onReset: () => void | Promise<void>
  label: string
}

/** A slider from 0 to 100 that shows its value in large digits while it is dragged, with a way back to 0 beside it. */
export function ValueSlider({ onChanged, onChangeEnd, onReset, label }: ValueSliderProps) {
  const texts = useTexts('common')
  const [value, setValue] = useState(0)
  const [dragging, setDragging] = useState(false)
  return (
    <div className={styles.slider}>
      <output className={`${styles.value} ${dragging ? styles.shown : ''}`}>{value}</output>
      <div className={styles.row}>
        <AppSlider
          label={label}
          value={value}
          onDragStart={() => setDragging(true)}
          onChanged={(next) => {
            setValue(next)
            return onChanged(next)
          }}
          onChangeEnd={(next) => {
            // The large digits go at the release, without waiting for a slow `onChangeEnd`.
            setDragging(false)
            setValue(next)
            return onChangeEnd(next)
          }}
        />
        <IconButton
          icon="refresh"
          label={texts.reset}
          onClick={() => {
            // Calls neither `onChanged` nor `onChangeEnd`: the caller has to bring its own side
            // back in `onReset`.
            setValue(0)
            void onReset()
          }}
        />
      </div>
    </div>
  )
}
