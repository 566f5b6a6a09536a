/*
 * Places equal dots by calculation and lays one marker over them, which is held by its distances
 * from both ends of the row.
 */
import styles from '@/gui_widgets/animated/WormDots.module.css'

interface WormDotsProps {
  count: number
  active: number
  size?: number
  spacing?: number
  color?: string
  activeColor?: string
}

/** Equal dots with one that crawls from page to page. */
export function WormDots({
  count,
  active,
  size = 8,
  spacing = 6,
  color = 'var(--surface3)',
  activeColor = 'var(--accent)',
}: WormDotsProps) {
  // With size 8 and spacing 6, five dots are 70 - 6 = 64 wide. Dot 1 starts at 14, and its marker
  // ends 42 from the far side, which leaves its 8.
  const place = (index: number) => index * (size + spacing)
  return (
    <div className={styles.dots} style={{ width: place(count) - spacing, height: size }} aria-hidden>
      {Array.from({ length: count }, (_, index) => (
        <span
          key={index}
          className={styles.dot}
          style={{ insetInlineStart: place(index), width: size, background: color }}
        />
      ))}
      <span
        className={styles.worm}
        style={{ insetInlineStart: place(active), insetInlineEnd: place(count - 1 - active), background: activeColor }}
      />
    </div>
  )
}
