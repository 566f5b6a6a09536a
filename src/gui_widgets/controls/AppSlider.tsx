import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import styles from '@/gui_widgets/controls/AppSlider.module.css'
import type { Notifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

type Report = (value: number) => void | Promise<void>

/** In pixels. */
const thumbSize = 20
/** A finger that moves less than this taps. */
const slop = 4
/** So near to the start value it is caught: nobody hits one number of a hundred. */
const catching = 4
const doubleTapMs = 300

/** A finger or mouse on the slider. */
interface Press {
  pointer: number
  x: number
  y: number
  /** Where the middle of the thumb can be, measured once: reading the layout at every move would cost frames. */
  from: number
  length: number
  /** How far beside the middle of the thumb it was taken. */
  grip: number
  dragging: boolean
  value: number
}

interface AppSliderProps {
  /** The value shown first; a new one moves the thumb. */
  value: number
  min?: number
  max?: number
  /** Whether the filled part begins at the start of the track or in its middle. */
  originMode?: 'startFromBegin' | 'startFromMid'
  /** Called while dragging; changes are dropped while an earlier call still runs. */
  onChanged: Report
  /** Called at the end of every drag, also one that returned to its start or was cut short, and of every key press. */
  onChangeEnd?: Report
  /** A double tap goes back to it, and a finger is softly caught there. */
  startValue?: number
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
  startValue,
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
  const [dragging, setDragging] = useState(false)
  if (given !== lastGiven) {
    setLastGiven(given)
    // An owner that answers late must not pull the thumb from under the finger.
    if (!dragging) setValue(given)
  }
  const report = useDroppingReport(onChanged)
  const latest = useLatest(onChanged)

  useEffect(
    () =>
      valueStream?.listen((next) => {
        setValue(next)
        void latest.current(next)
      }),
    [valueStream, latest],
  )

  const input = useRef<HTMLInputElement>(null)
  const press = useRef<Press | null>(null)
  const lastTap = useRef({ at: Number.NEGATIVE_INFINITY, x: 0 })
  const key = useRef({ down: false, changed: false })

  const shareOf = (one: number) => (max > min ? (clamp(one, min, max) - min) / (max - min) : 0)
  const share = shareOf(value)
  const change = (next: number) => {
    setValue(next)
    report(next)
  }
  const begin = (now: Press) => {
    now.dragging = true
    setDragging(true)
    onDragStart?.()
  }
  const moveTo = (now: Press, next: number) => {
    if (next === now.value) return
    now.value = next
    change(next)
  }
  const follow = (now: Press, x: number) => {
    const along = now.length === 0 ? 0 : clamp((x - now.grip - now.from) / now.length, 0, 1)
    if (startValue !== undefined && Math.abs((along - shareOf(startValue)) * now.length) < catching) {
      if (now.value !== startValue) platform().device.vibrate('light')
      moveTo(now, startValue)
    } else moveTo(now, Math.round(min + along * (max - min)))
  }
  const end = (now: Press) => {
    press.current = null
    if (!now.dragging) return
    setDragging(false)
    void onChangeEnd?.(now.value)
  }

  const pressed = (event: PointerEvent<HTMLElement>) => {
    if (disabled || press.current || event.button !== 0) return
    const { left, right, width } = event.currentTarget.getBoundingClientRect()
    const backwards = getComputedStyle(event.currentTarget).direction === 'rtl'
    const from = backwards ? right - thumbSize / 2 : left + thumbSize / 2
    const length = Math.max(width - thumbSize, 0) * (backwards ? -1 : 1)
    const besideThumb = event.clientX - (from + share * length)
    const grip = Math.abs(besideThumb) <= thumbSize / 2 ? besideThumb : 0
    const { pointerId: pointer, clientX: x, clientY: y } = event
    const now: Press = { pointer, x, y, from, length, grip, dragging: false, value }
    press.current = now
    event.currentTarget.setPointerCapture(pointer)
    input.current?.focus({ preventScroll: true })
    // A finger may be about to scroll the page.
    if (event.pointerType === 'touch') return
    begin(now)
    follow(now, x)
  }
  const moved = (event: PointerEvent) => {
    const now = press.current
    if (now?.pointer !== event.pointerId) return
    const [dx, dy] = [Math.abs(event.clientX - now.x), Math.abs(event.clientY - now.y)]
    if (!now.dragging && (dx < slop || dx < dy)) return
    if (!now.dragging) begin(now)
    follow(now, event.clientX)
  }
  const released = (event: PointerEvent) => {
    const now = press.current
    if (now?.pointer !== event.pointerId) return
    if (!now.dragging) begin(now)
    const tapped = Math.hypot(event.clientX - now.x, event.clientY - now.y) < slop
    const again = event.timeStamp - lastTap.current.at < doubleTapMs && Math.abs(now.x - lastTap.current.x) < thumbSize
    // One or the other: of two changes at once the second would be dropped.
    if (tapped && again && startValue !== undefined) moveTo(now, startValue)
    else follow(now, event.clientX)
    lastTap.current = { at: tapped && !again ? event.timeStamp : Number.NEGATIVE_INFINITY, x: now.x }
    end(now)
  }
  const cancelled = (event: PointerEvent) => {
    if (press.current?.pointer === event.pointerId) end(press.current)
  }
  // A key that is held down changes the value many times, and ends once.
  const keyReleased = () => {
    if (key.current.changed) void onChangeEnd?.(value)
    key.current = { down: false, changed: false }
  }

  const centred = originMode === 'startFromMid'
  const classes = [styles.slider, centred && styles.centred, gradient && styles.gradient, disabled && styles.disabled]
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the input within is what keys and screen readers know
    <div
      className={`${classes.filter(Boolean).join(' ')} ${className}`}
      data-dragging={dragging || undefined}
      onPointerDown={pressed}
      onPointerMove={moved}
      onPointerUp={released}
      onPointerCancel={cancelled}
      onLostPointerCapture={cancelled}
      // Else it would take the focus from the input again, and select text.
      onMouseDown={(event) => event.preventDefault()}
      style={
        {
          '--thumb': `${thumbSize}px`,
          '--share': share,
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
        ref={input}
        type="range"
        className={styles.input}
        aria-label={label}
        min={min}
        max={max}
        value={value}
        disabled={disabled}
        onKeyDown={() => {
          key.current.down = true
        }}
        onKeyUp={keyReleased}
        onBlur={keyReleased}
        onChange={(event) => {
          const next = event.currentTarget.valueAsNumber
          change(next)
          // Without a key it was a screen reader, which changes it in single steps.
          if (key.current.down) key.current.changed = true
          else void onChangeEnd?.(next)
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
