/*
 * Opens a dialog over a black backdrop with one picture that can be moved about and enlarged up to
 * 8 times. ZoomedPicture takes its close function from the route context, so it has to be rendered
 * within a route.
 */
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { PanZoomView } from '@/gui_widgets/images/PanZoomView'
import { showAppDialog } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/views/showZoomed.module.css'

/** Shows a picture alone on the whole screen, to be looked at closely. */
export const showZoomed = (path: string): Promise<unknown> =>
  showAppDialog(<ZoomedPicture path={path} />, { routeName: 'zoomed_picture', barrierColor: '#000' })

function ZoomedPicture({ path }: { path: string }) {
  const { dismiss, yourResult } = useTexts('common')
  // The button calls this without arguments, so its click event does not become the dialog's
  // result.
  const close = useClose()
  return (
    <div className={styles.screen}>
      <PanZoomView maxScale={8}>
        <MediaImage src={path} fit="contain" width="100%" height="100%" label={yourResult} />
      </PanZoomView>
      <IconButton icon="cancel" surface="glass" className={styles.close} label={dismiss} onClick={() => close()} />
    </div>
  )
}
