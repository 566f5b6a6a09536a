import { useLayoutEffect, useRef, useState } from 'react'
import styles from '@/gui_widgets/controls/KitText.module.css'
import { useRoute } from '@/gui_widgets/routeContext'
import { rem, type TextStyleName } from '@/gui_widgets/theme/textStyles'

interface KitTextProps {
  children: string
  style?: TextStyleName
  align?: 'start' | 'center' | 'end' | 'justify'
  maxLines?: number
  overflow?: 'ellipsis' | 'clip'
  /** What happens to a text that is too long: it ends early, is drawn smaller, or runs through its place. */
  mode?: 'clip' | 'fit' | 'slide'
  /** Smallest size of a fitted text, in pixels. */
  minSize?: number
  size?: number
  color?: string
  className?: string
}

const pixelsPerSecond = 40

/** A text that keeps to its lines. */
export function KitText({
  children,
  style,
  align,
  maxLines = 1,
  overflow = 'ellipsis',
  mode: wanted = 'clip',
  minSize = 1,
  size,
  color,
  className = '',
}: KitTextProps) {
  const box = useRef<HTMLSpanElement>(null)
  // Dialogs are as wide as their content, so a text there cannot take its size from its width.
  const mode = useRoute()?.kind === 'dialog' ? 'clip' : wanted
  const [lapSeconds, setLapSeconds] = useState(0)
  const running = mode === 'slide' && lapSeconds > 0

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has another width
  useLayoutEffect(() => {
    const element = box.current
    if (!element || mode === 'clip') return
    const measure = () => (mode === 'fit' ? fitInto(element, minSize, size) : setLapSeconds(lapOf(element)))
    measure()
    const observer = new ResizeObserver(measure)
    if (element.parentElement) observer.observe(element.parentElement)
    document.fonts.ready.then(measure)
    return () => observer.disconnect()
  }, [mode, size, minSize, children])

  const classes = [
    style,
    running ? styles.lane : styles.text,
    !running && maxLines === 1 && styles.single,
    overflow === 'clip' && styles.cut,
    mode === 'fit' && styles.fitted,
    className,
  ]
  return (
    <span
      ref={box}
      className={classes.filter(Boolean).join(' ')}
      style={
        {
          textAlign: align,
          fontSize: size && rem(size),
          color,
          '--lines': maxLines,
          '--lap': `${lapSeconds}s`,
        } as React.CSSProperties
      }
    >
      {mode === 'slide' ? <span>{children}</span> : children}
      {running && <span aria-hidden>{children}</span>}
    </span>
  )
}

/** How long the text takes through its place, in seconds; 0 when it fits and stands still. */
function lapOf(element: HTMLElement): number {
  const text = element.firstElementChild
  const width = text?.getBoundingClientRect().width ?? 0
  return width > element.clientWidth || !fits(element) ? width / pixelsPerSecond : 0
}

function fitInto(element: HTMLElement, minSize: number, size?: number): void {
  element.style.fontSize = size ? rem(size) : ''
  const start = Number.parseFloat(getComputedStyle(element).fontSize)
  const fitted = fitTextSize(start, minSize, (next) => {
    element.style.fontSize = `${next}px`
    return fits(element)
  })
  element.style.fontSize = `${fitted}px`
}

/** Scroll sizes are whole pixels, but a tenth of one too much already cuts the text. */
function fits(element: HTMLElement): boolean {
  const text = document.createRange()
  text.selectNodeContents(element)
  const isNarrow = text.getBoundingClientRect().width < element.getBoundingClientRect().width + 0.05
  return isNarrow && element.scrollWidth <= element.clientWidth && element.scrollHeight <= element.clientHeight + 1
}

/** The first size from `start` down in steps of a half that fits; half a step below `min` when none does. */
function fitTextSize(start: number, min: number, fitsAt: (size: number) => boolean): number {
  let size = start
  while (size >= min && !fitsAt(size)) size -= 0.5
  return size
}
