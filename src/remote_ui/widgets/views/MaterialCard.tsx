import type { ReactNode } from 'react'
import type { Insets } from '@/remote_ui/widgets/arguments'
import { Tap } from '@/remote_ui/widgets/views/taps'

interface MaterialCardProps {
  color: string
  radius: number
  padding: Insets | undefined
  onTap: (() => void) | undefined
  child: ReactNode
}

/** A surface of the app that groups what belongs together, and can be tapped as a whole. */
export const MaterialCard = ({ color, radius, padding, onTap, child }: MaterialCardProps) => (
  <div style={{ display: 'grid', overflow: 'clip', background: color, borderRadius: radius }}>
    <Tap
      ink={onTap !== undefined}
      button
      label={undefined}
      cursor={undefined}
      radius={radius}
      onTap={onTap}
      child={<div style={{ display: 'grid', ...padding }}>{child}</div>}
    />
  </div>
)
