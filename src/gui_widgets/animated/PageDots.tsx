/*
 * Draws a row of dots for a pager and keeps no state: the caller passes the active index and hears
 * taps through `onChoose`. Each dot holds its gradient at all times and shows it by opacity, while
 * its width switches between `size` and `activeWidth`.
 */
import styles from '@/gui_widgets/animated/PageDots.module.css'

interface PageDotsProps {
  count: number
  /**
   * Counts from 0; an index outside the row leaves the dots short and unlit.
   */
  active: number
  size?: number
  activeWidth?: number
  gap?: number
  color?: string
  color0?: string
  color1?: string
  /** Makes the dots buttons. */
  onChoose?: (index: number) => void
}

/** One dot for each page; the active one is longer and coloured. */
export function PageDots({
  count,
  active,
  size = 6,
  activeWidth = 18,
  gap = 8,
  color = 'rgb(255 255 255 / 30%)',
  color0 = '#b06eff',
  color1 = '#ff6fd8',
  onChoose,
}: PageDotsProps) {
  // Without a handler the dots are spans and the row is hidden from screen readers.
  const Dot = onChoose ? 'button' : 'span'
  return (
    <span className={styles.dots} style={{ gap, height: size }} aria-hidden={!onChoose}>
      {Array.from({ length: Math.max(count, 0) }, (_, index) => (
        <Dot
          key={index}
          type={onChoose && 'button'}
          aria-label={onChoose && `${index + 1}`}
          aria-current={onChoose && index === active}
          className={styles.dot}
          style={{ width: index === active ? activeWidth : size, background: color }}
          onClick={onChoose && (() => onChoose(index))}
        >
          <span
            className={styles.fill}
            style={{ background: `linear-gradient(to right, ${color0}, ${color1})`, opacity: index === active ? 1 : 0 }}
          />
        </Dot>
      ))}
    </span>
  )
}
