import type { CSSProperties, ReactNode } from 'react'

/** What is kept clear here needs no room further in. */
const nothingLeft = { '--safe-top': '0px', '--safe-right': '0px', '--safe-left': '0px' } as CSSProperties

/** Keeps its content clear of notches and system bars at the top and the sides, and fills what is kept clear. */
export const ColouredSafeArea = ({ color, children }: { color: string; children: ReactNode }) => (
  <div
    style={{
      blockSize: '100%',
      overflow: 'hidden',
      padding: 'var(--safe-top) var(--safe-right) 0 var(--safe-left)',
      background: color,
    }}
  >
    <div style={{ blockSize: '100%', ...nothingLeft }}>{children}</div>
  </div>
)
