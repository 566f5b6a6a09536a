import type { CSSProperties, ReactNode } from 'react'
import { useScreenMetrics } from '@/app/screen'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { namedIconFor } from '@/remote_ui/widgets/namedIcons'
import styles from '@/remote_ui/widgets/views/taps.module.css'

interface TapProps {
  label: string | undefined
  cursor: string | undefined
  onTap: (() => void) | undefined
  /** Off, it says that it cannot be pressed now, and can still be found. */
  enabled?: boolean
  child: ReactNode
  /** Shows the touch on its surface. */
  ink: boolean
  /** With "deferToChild" only what the child shows takes taps, without ink; else the whole area. */
  behavior?: string | undefined
  radius: number | undefined
  /** Whether it is read out as a button. */
  button: boolean
}

/** A tap area around anything. Its child may hold buttons of its own, which take their taps first. */
export function Tap({ label, cursor, onTap: action, enabled = true, child, ink, behavior, radius, button }: TapProps) {
  const onTap = enabled ? action : undefined
  const isButton = action !== undefined && button
  const defers = behavior === 'deferToChild' && !ink
  const style: CSSProperties = {
    cursor: cursor === 'basic' ? 'default' : cursor === 'none' || !onTap ? undefined : 'pointer',
    borderRadius: ink ? radius : undefined,
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a button role is set where somebody listens
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: a label comes with a role
    <div
      className={`${styles.tap} ${ink ? styles.ink : ''} ${defers ? styles.defers : ''} ${enabled ? '' : styles.disabled}`}
      style={style}
      role={isButton ? 'button' : label ? 'group' : undefined}
      aria-disabled={enabled ? undefined : true}
      tabIndex={action ? 0 : undefined}
      aria-label={label}
      onClick={
        onTap &&
        ((event) => {
          event.stopPropagation()
          onTap()
        })
      }
      onKeyDown={(event) => {
        if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
        event.preventDefault()
        onTap?.()
      }}
    >
      {child}
    </div>
  )
}

export const IgnorePointer = ({ ignoring, child }: { ignoring: boolean; child: ReactNode }) => (
  <div className={styles.tap} inert={ignoring}>
    {child}
  </div>
)

interface ScreenBoxProps {
  widthFactor: number
  widthOffset: number
  height: number | undefined
  child: ReactNode
}
/** As wide as a share of the screen. */
export function ScreenBox({ widthFactor, widthOffset, height, child }: ScreenBoxProps) {
  const { width } = useScreenMetrics()
  return (
    <div className={styles.tap} style={{ flex: 'none', width: Math.max(0, width * widthFactor + widthOffset), height }}>
      {child}
    </div>
  )
}

interface TiltProps {
  rotateDeg: number
  dx: number
  dy: number
  child: ReactNode
}
export const Tilt = ({ rotateDeg, dx, dy, child }: TiltProps) => (
  <div className={styles.tap} style={{ transform: `translate(${dx}px, ${dy}px) rotate(${rotateDeg}deg)` }}>
    {child}
  </div>
)

interface IconProps {
  name: string
  size: number
  color: string | undefined
  label: string | undefined
}
export const Icon = ({ name, size, color, label }: IconProps) => (
  <AppIcon icon={namedIconFor(name)} size={size} color={color} label={label ?? name} />
)
