import { useEffect, useRef } from 'react'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import styles from '@/media/views/Thumbnail.module.css'
import { type ThumbnailSize, useThumbnail } from '@/media/views/thumbnails'

interface ThumbnailProps {
  src: string
  fit?: 'cover' | 'contain'
  size?: ThumbnailSize
  /** Lets a video play, silently, while it can be seen. */
  plays?: boolean
  label?: string
  /** `src` is always the same thing, which can be changed: its old look stays until the new one is there. */
  keeps?: boolean
}

/** A photo or video in a small place. It fills what surrounds it. */
export function Thumbnail({ src, fit = 'cover', size, plays, label, keeps }: ThumbnailProps) {
  const made = useThumbnail(src, size)
  const last = useRef<string | null>(null)
  useEffect(() => {
    if (made) last.current = made
  }, [made])
  const url = made ?? (keeps ? last.current : null)
  const isVideo = mediaKindOf(src) === 'video'
  if (url === 'failed')
    return (
      <span className={styles.broken} role="img" aria-label={label}>
        <AppIcon icon={isVideo ? 'videoOff' : 'brokenImage'} size={24} label="" />
      </span>
    )
  if (url === null) return <span className={styles.waiting} />
  return isVideo && plays ? (
    <MediaImage src={src} poster={url} fit={fit} label={label} />
  ) : (
    <img className={styles.picture} src={url} alt={label ?? ''} style={{ objectFit: fit }} draggable={false} />
  )
}
