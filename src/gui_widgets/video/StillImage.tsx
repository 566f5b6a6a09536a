import { type CSSProperties, useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { isAssetPath } from '@/app/storage/mediaKind'
import styles from '@/gui_widgets/video/MediaImage.module.css'
import { useMediaUrl } from '@/gui_widgets/video/mediaUrl'
import { useValue } from '@/platform/notifier'

export type MediaFit = 'cover' | 'contain' | 'fill' | 'none' | 'scale-down' | 'fitWidth' | 'fitHeight'

/** A smaller picture that ships beside an asset and stands in for it while it loads. */
function assetPosterPath(src: string): string | null {
  const poster = src.replace(/\.[^./]*$/, '.poster.jpg')
  return isAssetPath(src) && poster !== src && platform().files.bundled(poster) ? poster : null
}

export const fitClass = (fit: MediaFit | undefined): string =>
  (fit === undefined
    ? styles.natural
    : fit === 'fitWidth'
      ? styles.fitWidth
      : fit === 'fitHeight'
        ? styles.fitHeight
        : styles.fitted) ?? ''
export const fitStyle = (fit: MediaFit | undefined): CSSProperties =>
  fit === undefined || fit === 'fitWidth' || fit === 'fitHeight' ? {} : { objectFit: fit }

interface StillImageProps {
  src: string
  fit: MediaFit | undefined
  label?: string
}

/** A picture inside a `box` of the style sheet: its own poster first, then itself. */
export function StillImage({ src, fit, label }: StillImageProps) {
  const url = useMediaUrl(src)
  const poster = assetPosterPath(src)
  const [shown, setShown] = useState(false)
  // A file that is written anew gets a new address, and with it another try.
  const [failed, setFailed] = useState<string | null>(null)
  // So does one that was lost with the connection, once that is back.
  const online = useValue(platform().device.online)
  useEffect(() => {
    if (online) setFailed(null)
  }, [online])
  const onError = () => {
    setFailed(url)
    logWarning(`Failed to decode image: ${src}`)
    logAnalyticsEvent('media_image_fail', { bytes: platform().files.entry(src)?.size ?? -1 })
  }
  return (
    <>
      {poster && !shown && (
        <img
          src={`/${poster}`}
          alt=""
          loading="lazy"
          className={`${fitClass(fit)} ${styles.poster}`}
          style={fitStyle(fit)}
        />
      )}
      {!poster && !shown && (url === null || url !== failed || !online) && <span className={styles.loading} />}
      {url && url !== failed && (
        <img
          // A picture that is decoded already shows in its first frame instead of fading in.
          ref={(image) => {
            if (image?.complete && image.naturalWidth > 0) setShown(true)
          }}
          src={url}
          alt={label ?? ''}
          draggable={false}
          decoding="async"
          loading="lazy"
          className={`${fitClass(fit)} ${shown ? styles.shown : styles.hidden}`}
          style={fitStyle(fit)}
          onLoad={() => setShown(true)}
          onError={onError}
        />
      )}
    </>
  )
}
