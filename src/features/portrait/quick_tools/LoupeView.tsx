import { type CSSProperties, type PointerEvent, useState } from 'react'
import { createPortal } from 'react-dom'
import { screenMetrics } from '@/app/screen'
import styles from '@/features/portrait/quick_tools/LoupeView.module.css'
import { usePictureSize } from '@/generate/pictureShape'
import { LottieView } from '@/gui_widgets/animated/LottieView'
import { KitText } from '@/gui_widgets/controls/KitText'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useMediaUrl } from '@/gui_widgets/video/mediaUrl'
import { useTexts } from '@/l10n/useTexts'
import { clamp } from '@/platform/numbers'

const lensSize = 132
/** The lens stands this far above the finger, measured between the middles. */
const lensLift = 100
/** Two pixels of the screen for one of the result, as long as one still sees what it is. */
const pixelScale = 2
const [leastZoom, mostZoom] = [3, 6]

/** Where the lens stands, and the touched spot as shares of the picture. */
interface Touch {
  left: number
  top: number
  x: number
  y: number
  zoom: number
  width: number
  height: number
}

/** The spot below a finger; null outside of the picture. */
export function touchAt(
  point: { x: number; y: number },
  picture: { left: number; top: number; width: number; height: number },
  screen: { width: number; height: number },
  outputWidth: number,
): Touch | null {
  const { left, top, width, height } = picture
  const [x, y] = [(point.x - left) / width, (point.y - top) / height]
  if (x < 0 || y < 0 || x > 1 || y > 1) return null
  return {
    left: clamp(point.x - lensSize / 2, 0, screen.width - lensSize),
    top: clamp(point.y - lensLift - lensSize / 2, 0, screen.height - lensSize),
    x,
    y,
    zoom: clamp((pixelScale * outputWidth) / width, leastZoom, mostZoom),
    width,
    height,
  }
}

interface LoupeViewProps {
  before: string
  after: string
  /** Explains the lens until the first touch. */
  hint: boolean
  onHintSeen: () => void
}

/** A result under a lens that follows the finger: its left half shows the photo as it was, its right half as it is. */
export function LoupeView({ before, after, hint, onHintSeen }: LoupeViewProps) {
  const { swipeYourFingerToCompareTheResults } = useTexts('homepage')
  const { yourResult } = useTexts('common')
  const size = usePictureSize(after)
  const [touch, setTouch] = useState<Touch | null>(null)
  const follow = (event: PointerEvent<HTMLElement>) => {
    const picture = event.currentTarget.getBoundingClientRect()
    setTouch(size && touchAt({ x: event.clientX, y: event.clientY }, picture, screenMetrics().value, size.width))
  }
  return (
    <div
      className={styles.picture}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId)
        onHintSeen()
        follow(event)
      }}
      onPointerMove={(event) => event.currentTarget.hasPointerCapture(event.pointerId) && follow(event)}
      onPointerUp={() => setTouch(null)}
      onPointerCancel={() => setTouch(null)}
    >
      <MediaImage key={after} src={after} fit="contain" width="100%" height="100%" label={yourResult} />
      {hint && (
        <div className={styles.hint}>
          <LottieView src="packages/gui_widgets/assets/lotties/general/hand_swipe.json" width={160} height={160} />
          <KitText maxLines={2}>{swipeYourFingerToCompareTheResults}</KitText>
        </div>
      )}
      {touch && createPortal(<Lens touch={touch} before={before} after={after} />, document.body)}
    </div>
  )
}

function Lens({ touch, before, after }: { touch: Touch; before: string; after: string }) {
  const { beforeLabel, afterLabel } = useTexts('homepage')
  const { left, top, x, y, zoom, width, height } = touch
  const spot = {
    backgroundSize: `${width * zoom}px ${height * zoom}px`,
    backgroundPosition: `${lensSize / 2 - x * width * zoom}px ${lensSize / 2 - y * height * zoom}px`,
  }
  const [beforeUrl, afterUrl] = [useMediaUrl(before), useMediaUrl(after)]
  const half = (url: string | null): CSSProperties => ({ ...spot, backgroundImage: url ? `url("${url}")` : undefined })
  return (
    <div className={styles.lens} style={{ left, top, width: lensSize, height: lensSize }} aria-hidden>
      <span className={styles.before} style={half(beforeUrl)} />
      <span className={styles.after} style={half(afterUrl)} />
      <span className={styles.names}>
        <span>{beforeLabel}</span>
        <span>{afterLabel}</span>
      </span>
    </div>
  )
}
