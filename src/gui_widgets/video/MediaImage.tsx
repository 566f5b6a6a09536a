import type { CSSProperties } from 'react'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import styles from '@/gui_widgets/video/MediaImage.module.css'
import { PooledVideoView } from '@/gui_widgets/video/PooledVideoView'
import type { VideoSettings } from '@/gui_widgets/video/pooledVideo'
import { type MediaFit, StillImage } from '@/gui_widgets/video/StillImage'

export interface MediaImageProps extends VideoSettings {
  /** A path, or an address. An empty one gives a dark box. */
  src: string
  /** Absent keeps the media's own proportions. */
  fit?: MediaFit
  width?: CSSProperties['width']
  height?: CSSProperties['height']
  radius?: number
  /** Shown below a video until it plays. */
  poster?: string
  /** Read out; decoration has none. */
  label?: string
}

/** Shows any picture, animation or video of the app, chosen by its file name. It fills the room it is given. */
export function MediaImage({ src, fit, width, height, radius, poster, label, ...video }: MediaImageProps) {
  const kind = mediaKindOf(src.includes('://') ? src.replace(/[?#].*$/, '') : src)
  const box: CSSProperties = { width, height, borderRadius: radius }
  if (src === '') return <span className={`${styles.box} ${styles.empty}`} style={box} />
  if (kind === 'video')
    return <PooledVideoView key={src} src={src} fit={fit} poster={poster} label={label} box={box} {...video} />
  // An address without a file name, such as a blob's, can only be a picture.
  if (kind === 'unknown' && !src.includes(':'))
    return (
      <span className={`${styles.box} ${styles.broken}`} style={box}>
        <AppIcon icon="brokenImage" size={32} label="" />
      </span>
    )
  return (
    <span className={styles.box} style={box}>
      <StillImage key={src} src={src} fit={fit} label={label} />
    </span>
  )
}
