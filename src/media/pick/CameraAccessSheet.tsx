/*
 * Puts up a sheet with the camera icon, a title and a text from the `io` texts, and one button.
 * The button only closes the sheet: it reports no choice and does not ask for the permission
 * again.
 */
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showSheet } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/pick/CameraAccessSheet.module.css'

/** Tells a person who has refused the camera how to allow it. */
export const showCameraAccessSheet = (): Promise<unknown> => showSheet(<CameraAccess />, 'camera_access')

function CameraAccess() {
  const texts = useTexts('io')
  const { ok } = useTexts('common')
  // Called through an arrow function below, so the click event is not passed on as a result.
  const close = useClose()
  return (
    <div className={styles.sheet}>
      <span className={styles.mark}>
        <AppIcon icon="camera2" size={40} label="" />
      </span>
      <h2 className="textStyle06">{texts.noCameraAccess}</h2>
      <p className="textStyle11">{texts.cameraIsBlocked}</p>
      <Button kind="filled" size="large" wide onClick={() => close()}>
        {ok}
      </Button>
    </div>
  )
}
