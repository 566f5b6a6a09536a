import { type CSSProperties, useRef, useState } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'

interface CountTimes {
  steps: number
  delayMs: number
  stepMs: number
}

/** How many steps of a count have been taken after `elapsedMs`. */
export function countedSteps(elapsedMs: number, { steps, delayMs, stepMs }: CountTimes): number {
  const all = Math.max(steps, 1)
  if (elapsedMs < delayMs) return 0
  return stepMs > 0 ? Math.min(all, Math.floor((elapsedMs - delayMs) / stepMs) + 1) : all
}

/** The text with its first number on its way from `from` to what it says. */
export function countedText(text: string, from: number, taken: number, steps: number): string {
  const all = Math.max(steps, 1)
  if (taken >= all) return text
  return text.replace(/\d+/, (digits) => {
    const way = (taken * (Number(digits) - from)) / all
    return `${from + Math.sign(way) * Math.round(Math.abs(way))}`
  })
}

interface CountTextProps extends CountTimes {
  text: string
  from: number
  className?: string
  style?: CSSProperties
}

/** A text whose number counts to what it says, once somebody looks. */
export function CountText({ text, from, className, style, ...times }: CountTextProps) {
  const host = useRef<HTMLSpanElement>(null)
  const [taken, setTaken] = useState(0)
  const total = times.delayMs + (Math.max(times.steps, 1) - 1) * Math.max(times.stepMs, 0)
  useClock(host, { durationMs: Math.max(total, 1) }, (t) => {
    const next = t >= 1 ? Math.max(times.steps, 1) : countedSteps(t * total, times)
    if (next !== taken) setTaken(next)
  })
  return (
    <span ref={host} className={className} style={{ fontVariantNumeric: 'tabular-nums', ...style }}>
      {countedText(text, from, taken, times.steps)}
    </span>
  )
}
