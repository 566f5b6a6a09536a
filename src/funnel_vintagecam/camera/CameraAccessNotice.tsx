/*
 * Turns the availability of the camera into a title, an explanation and one button that asks the
 * device camera to open again. It keeps no state, so the notice changes when the parent passes
 * another availability.
 */
import styles from '@/funnel_vintagecam/camera/CameraPage.module.css'
import { type CameraAvailability, deviceCamera } from '@/funnel_vintagecam/camera/deviceCamera'
import { funnelIcon } from '@/funnel_vintagecam/FunnelIcon'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

/** Stands where the picture would be: why there is none, and what to do. */
export function CameraAccessNotice({ availability }: { availability: CameraAvailability }) {
  const texts = useTexts('vintagecam')
  const { cameraIsBlocked } = useTexts('io')
  const { tryAgain, anErrorOccurred } = useTexts('common')
  // Partial, because an availability without an entry gets the general error from the `??` below.
  // `requestable` and `blocked` share their title and differ in the advice.
  const says: Partial<Record<CameraAvailability, readonly [title: string, text: string]>> = {
    requestable: [texts.cameraAccessIsOff, texts.oldCamNeedsYourCamera],
    blocked: [texts.cameraAccessIsOff, cameraIsBlocked],
    missing: [texts.noCameraHere, texts.connectACamera],
    insecure: [texts.cameraNeedsSecurePage, texts.openWithHttps],
    inUse: [texts.cameraIsInUse, texts.closeTheOtherApp],
  }
  const [title, text] = says[availability] ?? [texts.couldNotStartTheCamera, anErrorOccurred]
  return (
    <div className={styles.access} role="status">
      <AppIcon icon={funnelIcon('camera_off')} size={48} label="" />
      <h2>{title}</h2>
      <p>{text}</p>
      <button type="button" className={styles.pill} onClick={() => void deviceCamera().open(true)}>
        {availability === 'requestable' ? texts.allowCameraAccess : tryAgain}
      </button>
    </div>
  )
}
