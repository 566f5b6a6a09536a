/*
 * Draws the bar with the gallery tile, the shutter and the button for the camera picker. Mode,
 * recording state and look come from the page, and taps go back to it through callbacks. The bar
 * itself remembers little: which camera picture failed to load. The tile also reads the gallery
 * items, to show the newest one when no fresh shot takes precedence.
 */
import { useEffect, useState } from 'react'
import styles from '@/funnel_vintagecam/camera/CameraPage.module.css'
import { funnelIcon } from '@/funnel_vintagecam/FunnelIcon'
import { ShotThumbnail } from '@/funnel_vintagecam/gallery/ShotThumbnail'
import { useGalleryItems } from '@/funnel_vintagecam/gallery/useGalleryItems'
import { type CameraMode, cameraBodyImageFor, type VintageCamLook } from '@/funnel_vintagecam/shots/catalogue'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { say } from '@/gui_widgets/popups/notices'
import { useTexts } from '@/l10n/useTexts'

interface CameraBottomBarProps {
  mode: CameraMode
  isRecording: boolean
  /** Nothing is recorded yet: the first time that takes a moment, and what happens in it would be missed. */
  isStarting: boolean
  /**
   * Locks the gallery and the picker but not the shutter, which must still end a recording or a
   * countdown.
   */
  isBusy: boolean
  canShoot: boolean
  /** How much of the longest recording has run. */
  share: number
  /**
   * Null shows the general camera icon and leaves the name out of the button's label.
   */
  look: VintageCamLook | null
  /** The shot that was just taken, as it was seen. */
  fresh: { id: string; url: string } | null
  onShutter: () => void
  onGallery: () => void
  onPick: () => void
}

export function CameraBottomBar({
  mode,
  isRecording,
  isStarting,
  isBusy,
  canShoot,
  share,
  look,
  fresh,
  onShutter,
  onGallery,
  onPick,
}: CameraBottomBarProps) {
  const texts = useTexts('vintagecam')
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each photo
  useEffect(() => {
    // A clip sets `fresh` too, hence the check of the mode. Since the id alone is watched,
    // changing the mode later does not repeat the message.
    if (fresh && mode === 'photo') say(texts.photoTaken)
  }, [fresh?.id])
  return (
    <footer className={styles.bottom}>
      <GalleryShortcutTile fresh={fresh} disabled={isBusy} onTap={onGallery} />
      <button
        type="button"
        id="vin_camera_shutter"
        className={styles.shutter}
        data-mode={mode}
        data-recording={isRecording || isStarting || undefined}
        aria-busy={isStarting || undefined}
        aria-label={texts.shutter}
        disabled={!canShoot}
        onClick={onShutter}
      >
        <span className={styles.core} />
        {isStarting && <ProgressRing size={84} stroke={3} className={styles.starting} />}
        {isRecording && (
          <svg className={styles.ring} viewBox="0 0 84 84" aria-hidden="true">
            <circle cx="42" cy="42" r="38" pathLength="1" strokeDasharray={`${share} 1`} />
          </svg>
        )}
      </button>
      <button
        type="button"
        className={styles.picker}
        disabled={isBusy}
        aria-label={look ? `${texts.selectCamera}, ${look.name}` : texts.selectCamera}
        title={look?.name}
        onClick={onPick}
      >
        <CameraBody look={look} />
      </button>
    </footer>
  )
}

/** The picture of a camera, or an icon for one without. */
export function CameraBody({ look, size = 56 }: { look: VintageCamLook | null; size?: number }) {
  const body = look && cameraBodyImageFor(look.id)
  // Holds the path that failed instead of a flag, so the picture of another look is tried without
  // any reset.
  const [missing, setMissing] = useState<string | null>(null)
  if (!body || missing === body)
    return <AppIcon icon={funnelIcon('camera')} size={size * 0.46} label="" color="#c0c0c0" />
  return <img src={`/${body}`} alt="" width={size} height={size} draggable={false} onError={() => setMissing(body)} />
}

function GalleryShortcutTile({
  fresh,
  disabled,
  onTap,
}: {
  fresh: CameraBottomBarProps['fresh']
  disabled: boolean
  onTap: () => void
}) {
  const { gallery } = useTexts('common')
  const { items } = useGalleryItems()
  // Takes the first item as the newest; undefined while there are no items. The ids are then
  // compared as numbers: a fresh 1005 wins over a newest 1005 or 1000, but an item 1010 takes the
  // tile back.
  const newest = items?.[0]
  // What was just taken is there before its file is.
  const isFresh = fresh && (!newest || Number(fresh.id) >= Number(newest.id))
  return (
    <button
      type="button"
      className={styles.gallery}
      disabled={disabled}
      aria-label={gallery}
      title={gallery}
      onClick={onTap}
    >
      {isFresh ? (
        <img key={fresh.id} src={fresh.url} alt="" className={styles.fresh} />
      ) : newest ? (
        <ShotThumbnail item={newest} />
      ) : (
        <AppIcon icon={funnelIcon('camera_thumb')} size={22} label="" />
      )}
    </button>
  )
}
