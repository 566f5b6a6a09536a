import type { CSSProperties, ReactNode } from 'react'
import styles from '@/generate/FittedFrame.module.css'
import { usePictureSize } from '@/generate/pictureShape'

interface FittedFrameProps {
  /** The picture or video that gives the frame its shape; without one it fills the room. */
  path: string | null
  /** The shortest side, for frames in which something has to be read. */
  least?: number
  children: ReactNode
}

/** As large as the room allows in the medium's own shape, so that its corners are round and what lies over it stays on it. */
export function FittedFrame({ path, least = 0, children }: FittedFrameProps) {
  const size = usePictureSize(path)
  const shape = size && ({ '--shape': size.width / size.height, '--least': `${least}px` } as CSSProperties)
  return (
    <div className={styles.room}>
      <div className={`${styles.frame} ${shape ? styles.fitted : ''}`} style={shape ?? undefined}>
        {children}
      </div>
    </div>
  )
}
