import type { ReactNode } from 'react'

/** Keeps its content clear of notches and system bars at the top and the sides, and fills what is kept clear. */
export const ColouredSafeArea = ({ color, children }: { color: string; children: ReactNode }) => (
  <div
    style={{
      display: 'flex',
      flexDirection: 'column',
      blockSize: '100%',
      overflow: 'hidden',
      padding: 'var(--safe-top) var(--safe-right) 0 var(--safe-left)',
      background: color,
    }}
  >
    {children}
  </div>
)
