import styles from '@/gui_widgets/controls/ProgressRing.module.css'

interface ProgressRingProps {
  size?: number
  stroke?: number
  /** 0 to 1; without it the ring turns. */
  share?: number
  /** Read out while it shows. */
  label?: string
  className?: string
}

/** A ring in the surrounding text colour: turning while the end is unknown, else filled as far as the work is done. */
export function ProgressRing({ size = 24, stroke = 2, share, label, className = '' }: ProgressRingProps) {
  const radius = (size - stroke) / 2
  const around = 2 * Math.PI * radius
  const circle = { cx: size / 2, cy: size / 2, r: radius, strokeWidth: stroke }
  const percent = share === undefined ? undefined : Math.round(share * 100)
  return (
    <span
      {...(label ? { role: 'progressbar', 'aria-label': label, 'aria-valuenow': percent } : { 'aria-hidden': true })}
      className={`${styles.ring} ${share === undefined ? '' : styles.measured} ${className}`}
      style={{ width: size, height: size }}
    >
      <svg width={size} height={size} aria-hidden="true">
        <circle {...circle} className={styles.track} />
        <circle {...circle} strokeDasharray={`${around * (share ?? 0.28)} ${around}`} />
      </svg>
    </span>
  )
}

/** Stands where something is being fetched. What goes on is put into words once it takes longer than a moment. */
export const Fetching = ({ label }: { label: string }) => (
  <span className={styles.fetching}>
    <ProgressRing size={32} label={label} />
    <span aria-hidden>{label}</span>
  </span>
)
