import styles from '@/gui_widgets/controls/Skeleton.module.css'

interface SkeletonProps {
  width?: number | string
  height?: number | string
  radius?: number | string
  /** Width divided by height, in place of a height. */
  aspect?: number
  className?: string
}

/** The shape of something that is still on its way. */
export const Skeleton = ({ width = '100%', height, radius = 12, aspect, className = '' }: SkeletonProps) => (
  <span
    aria-hidden
    className={`${styles.skeleton} ${className}`}
    style={{ width, height: height ?? (aspect ? undefined : 16), borderRadius: radius, aspectRatio: aspect }}
  />
)
