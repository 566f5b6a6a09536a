import { useCallback, useEffect, useRef, useState } from 'react'
import styles from '@/gui_widgets/controls/AppSlider.module.css'
import type { Notifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

type Report = (value: number) => void | Promise<void>

interface AppSliderProps {
  /** The value shown first; a new one moves the thumb. */
  value: number
  min?: number
  max?: number
  /** Whether the filled part begins at the start of the track or in its middle. */
  originMode?: 'startFromBegin' | 'startFromMid'
  /** Called while dragging; changes are dropped while an earlier call still runs. */
  onChanged: Report
  /** Called with every final value. */
  onChangeEnd?: Report
  /** Values pushed from outside; they are passed on to `onChanged`. */
  valueStream?: Notifier<number>
  disabled?: boolean
  activeColor?: string
  inactiveColor?: string
  thumbColor?: string
  /** A CSS gradient that the whole track shows, such as the hues of a colour slider. */
  gradient?: string
  /** What it sets, for people who do not see it. */
  label: string
  onDragStart?: () => void
  className?: string
}

/** A slider over whole numbers. */
export function AppSlider({
  value: given,
  min = 0,
  max = 100,
  originMode = 'startFromBegin',
  onChanged,
  onChangeEnd,
  valueStream,
  disabled = false,
  activeColor,
  inactiveColor,
  thumbColor = activeColor,
  gradient,
  label,
  onDragStart,
  className = '',
}: AppSliderProps) {
  const [value, setValue] = useState(given)
  const [lastGiven, setLastGiven] = useState(given)
  if (given !== lastGiven) {
    setLastGiven(given)
    setValue(given)
  }
  const report = useDroppingReport(onChanged)
  const latest = useRef({ onChanged, onChangeEnd })
  latest.current = { onChanged, onChangeEnd }

  useEffect(
    () =>
      valueStream?.listen((next) => {
        setValue(next)
        void latest.current.onChanged(next)
      }),
    [valueStream],
  )

  // React's onChange is the browser's input event; the end of a drag or key press is its change event.
  const watchEnd = useCallback((input: HTMLInputElement | null) => {
    const ended = () => void latest.current.onChangeEnd?.(Number(input?.value))
    input?.addEventListener('change', ended)
    return () => input?.removeEventListener('change', ended)
  }, [])

  const centred = originMode === 'startFromMid'
  const classes = [styles.slider, centred && styles.centred, gradient && styles.gradient, disabled && styles.disabled]
  return (
    <div
      className={`${classes.filter(Boolean).join(' ')} ${className}`}
      style={
        {
          '--share': max > min ? (clamp(value, min, max) - min) / (max - min) : 0,
          '--origin': centred ? 0.5 : 0,
          '--active': activeColor,
          '--inactive': inactiveColor,
          '--knob': thumbColor,
          '--gradient': gradient,
        } as React.CSSProperties
      }
    >
      <span className={styles.track} />
      <span className={styles.fill} />
      <input
        ref={watchEnd}
        type="range"
        className={styles.input}
        aria-label={label}
        min={min}
        max={max}
        value={value}
        disabled={disabled}
        onPointerDown={onDragStart}
        onChange={(event) => {
          const next = event.currentTarget.valueAsNumber
          setValue(next)
          report(next)
        }}
      />
    </div>
  )
}

/** Passes values on, but none while an earlier call still runs. */
function useDroppingReport(onChanged: Report): (value: number) => void {
  const busy = useRef(false)
  return async (value) => {
    if (busy.current) return
    busy.current = true
    try {
      await onChanged(value)
    } finally {
      busy.current = false
    }
  }
}
