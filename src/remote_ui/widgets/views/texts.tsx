/*
 * Draws plain, fitted, gradient and rich texts and a countdown, all in the look the layout gives.
 * Line limits come from `lineStyle` and `lineClass`, which belong together on one element. Rich
 * text cuts each text span at its marks and draws the pieces in order. The countdown keeps the
 * current time as state, wakes itself at each change of the shown second, and formats what is left
 * with `countdownText`.
 */
import { type CSSProperties, Fragment, type ReactNode, useEffect, useState } from 'react'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { KitText } from '@/gui_widgets/controls/KitText'
import { activeLanguage } from '@/l10n/languages'
import { useValue } from '@/platform/notifier'
import type { TextLook } from '@/remote_ui/widgets/textLook'
import styles from '@/remote_ui/widgets/views/texts.module.css'

type Align = CSSProperties['textAlign']

/**
 * Leaves the clamp out entirely when there is no limit, so it cannot override an earlier style
 * with undefined.
 */
export const lineStyle = (align: Align, maxLines: number | undefined): CSSProperties => ({
  textAlign: align,
  ...(maxLines !== undefined && { WebkitLineClamp: maxLines }),
})
/**
 * Tests for undefined just as `lineStyle` does, so class and clamp change together.
 */
const lineClass = (maxLines: number | undefined) => (maxLines === undefined ? styles.text : styles.limited)

interface TextProps {
  text: string
  look: TextLook
  align: Align
  maxLines: number | undefined
  /**
   * Undefined gives a plain span; the other values are the mode of `KitText`.
   */
  fit: 'clip' | 'fit' | 'slide' | undefined
  minFontSize: number
  overflow: 'ellipsis' | 'clip' | 'fade' | 'visible' | undefined
  semanticLabel: string | undefined
}

export function Text({ text, look, align, maxLines, fit, minFontSize, overflow, semanticLabel }: TextProps) {
  if (!fit)
    return (
      <span
        className={`${look.className} ${lineClass(maxLines)}`}
        style={{ ...look.style, ...lineStyle(align, maxLines) }}
      >
        {text}
      </span>
    )
  // `KitText` gets the line limit itself, so the outer span takes the unlimited class and no
  // clamp. Any overflow but `clip` ends in an ellipsis here.
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: a label comes with its role
    <span
      className={`${look.className} ${styles.text}`}
      style={{ ...look.style, textAlign: align }}
      aria-label={semanticLabel}
      role={semanticLabel && 'img'}
    >
      <KitText
        mode={fit}
        minSize={minFontSize}
        maxLines={maxLines}
        overflow={overflow === 'clip' ? 'clip' : 'ellipsis'}
      >
        {text}
      </KitText>
    </span>
  )
}

interface GradientTextProps {
  text: string
  look: TextLook
  align: Align
  gradient: string
}
/**
 * The outer block aligns the text; the gradient belongs to the box of the inner span.
 */
export const GradientText = ({ text, look, align, gradient }: GradientTextProps) => (
  <span className={look.className} style={{ ...look.style, display: 'block', textAlign: align }}>
    <span className={styles.gradient} style={{ backgroundImage: gradient }}>
      {text}
    </span>
  </span>
)

// Rich text

export interface TextMark {
  /**
   * An empty token matches nothing.
   */
  token: string
  style: CSSProperties | undefined
  /**
   * Takes the place of the token. Without an icon the token itself is drawn, in the mark's style.
   */
  icon: ReactNode
}
export type RichSpan = { text: string; style: CSSProperties | undefined } | { icon: ReactNode }

/** A text cut at the tokens of its marks: the earliest one wins, then the first in the list. */
export function splitByMarks(text: string, marks: readonly TextMark[]): (string | TextMark)[] {
  // With the tokens "#" and "*", "a*b#" gives "a", the mark of "*", "b", the mark of "#". An empty
  // text gives an empty list.
  const parts: (string | TextMark)[] = []
  let rest = text
  while (rest) {
    // Empty tokens must go first: `indexOf` finds them at 0 and `rest` would never get shorter.
    // The sort is stable, so of "a" and "ab" found at the same place the one listed first wins,
    // not the longer one.
    const found = marks
      .filter(({ token }) => token !== '')
      .map((mark) => ({ mark, at: rest.indexOf(mark.token) }))
      .filter(({ at }) => at >= 0)
      .toSorted((a, b) => a.at - b.at)[0]
    if (!found) return [...parts, rest]
    if (found.at > 0) parts.push(rest.slice(0, found.at))
    parts.push(found.mark)
    rest = rest.slice(found.at + found.mark.token.length)
  }
  return parts
}

interface RichTextProps {
  spans: readonly RichSpan[]
  marks: readonly TextMark[]
  look: TextLook
  align: Align
  maxLines: number | undefined
  overflow: 'ellipsis' | 'clip' | 'fade' | 'visible' | undefined
}
export function RichText({ spans, marks, look, align, maxLines, overflow }: RichTextProps) {
  return (
    <span
      className={`${look.className} ${lineClass(maxLines)}`}
      style={{ ...look.style, ...lineStyle(align, maxLines), overflow: overflow === 'visible' ? 'visible' : undefined }}
    >
      {spans.map((span, index) => (
        <Fragment key={index}>
          {'icon' in span
            ? span.icon
            : splitByMarks(span.text, marks).map((part, place) =>
                typeof part === 'string' ? (
                  <span key={place} style={span.style}>
                    {part}
                  </span>
                ) : part.icon ? (
                  <Fragment key={place}>{part.icon}</Fragment>
                ) : (
                  <span key={place} style={{ ...span.style, ...defined(part.style) }}>
                    {part.token}
                  </span>
                ),
              )}
        </Fragment>
      ))}
    </span>
  )
}

/**
 * Spreading `color: undefined` over a span's red would erase the red, so keys without a value are
 * removed before a mark's style is merged.
 */
const defined = (style: CSSProperties | undefined) =>
  Object.fromEntries(Object.entries(style ?? {}).filter(([, value]) => value !== undefined))

// Countdown

export const countdownFormats = ['hms', 'ms', 'dhms'] as const
export type CountdownFormat = (typeof countdownFormats)[number]
export interface CountdownLabels {
  days: string
  hours: string
  minutes: string
  seconds: string
}

/** The time left, rounded up to whole seconds, in the digits of the language. */
export function countdownText(
  leftMs: number,
  format: CountdownFormat,
  labels: CountdownLabels,
  separator: string,
  language: string,
): string {
  // 1900 ms show as 2 seconds. Fractions of a millisecond are cut first, so 2000.4 ms stay 2
  // seconds and do not become 3.
  const left = Math.ceil(Math.trunc(leftMs) / 1000)
  const digits = (value: number, least = 2) =>
    new Intl.NumberFormat(language, { minimumIntegerDigits: least, useGrouping: false }).format(value)
  // These are totals, not remainders: 90,061 seconds give 1501 minutes, 25 hours and 1 day. Each
  // format below takes the remainder for all but its largest unit.
  const [minutes, hours, days] = [60, 3600, 86_400].map((size) => Math.floor(left / size)) as [number, number, number]
  const seconds = digits(left % 60) + labels.seconds
  // The largest unit runs on without a limit: 3725 seconds read 62 minutes and 05 seconds.
  if (format === 'ms') return [digits(minutes) + labels.minutes, seconds].join(separator)
  const rest = [digits(minutes % 60) + labels.minutes, seconds]
  if (format === 'hms') return [digits(hours) + labels.hours, ...rest].join(separator)
  // 90,061 seconds become 1, 01, 01 and 01; days alone are not padded to two digits.
  return [digits(days, 1) + labels.days, digits(hours % 24) + labels.hours, ...rest].join(separator)
}

interface CountdownProps {
  /** Milliseconds since 1970, or none. */
  target: number | undefined
  format: CountdownFormat
  labels: CountdownLabels | undefined
  separator: string
  expiredText: string
  onExpired: (() => void) | undefined
  look: TextLook
  align: Align
  maxLines: number | undefined
}
export function Countdown(props: CountdownProps) {
  const { target, format, labels, separator, expiredText, look, align, maxLines } = props
  const language = useValue(activeLanguage)
  const [now, setNow] = useState(Date.now)
  const onExpired = useLatest(props.onExpired)
  // Without a target the countdown counts as expired and shows `expiredText`, but the effect below
  // reports nothing.
  const left = target === undefined ? 0 : target - now
  const expired = left <= 0

  useEffect(() => {
    if (target === undefined) return
    // Each tick comes right after the shown second has passed.
    let timer: ReturnType<typeof setTimeout>
    // With 1900 ms left the wait is 1899 % 1000 + 1 = 900 ms, which leaves 1000 ms and turns the
    // shown 2 into 1. The wait stays between 1 and 1000 ms, and no timer is set once the target is
    // reached.
    const tick = () => {
      const now = Date.now()
      setNow(now)
      if (now < target) timer = setTimeout(tick, ((target - now - 1) % 1000) + 1)
    }
    // Runs at once, so a new target is not measured against an old `now`.
    tick()
    return () => clearTimeout(timer)
  }, [target])
  // Runs when `expired` or the target changes, not on every tick. A target already past when it
  // arrives is reported too.
  useEffect(() => {
    if (target !== undefined && expired) onExpired.current?.()
  }, [target, expired, onExpired])

  const noLabels = { days: '', hours: '', minutes: '', seconds: '' }
  // `look.style` comes after the equal-width digits and can replace them.
  return (
    <span
      role="timer"
      className={`${look.className} ${lineClass(maxLines)}`}
      style={{ fontVariantNumeric: 'tabular-nums', ...look.style, ...lineStyle(align, maxLines) }}
    >
      {expired ? expiredText : countdownText(left, format, labels ?? noLabels, separator, language)}
    </span>
  )
}
