/*
 * Opens a dialog with one example's picture and prompt text, and turns the way it closes into a
 * yes or no. The button closes the dialog's route with true, which comes out as the answer;
 * closing without a value becomes false through the fallback.
 */
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import type { MediaItem } from '@/backend/content/catalogue'
import { resolveItemTitle } from '@/features/create_chat/create/catalogues'
import styles from '@/features/create_chat/create/ExamplePreview.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { KitText } from '@/gui_widgets/controls/KitText'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppDialog } from '@/gui_widgets/popups/showAppPopup'
import { useRoute } from '@/gui_widgets/routeContext'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

/** Shows an example with its prompt. Answers whether the person wants to use it. */
export const showExamplePreview = async (item: MediaItem): Promise<boolean> =>
  (await showAppDialog<boolean>(<ExamplePreview item={item} />, { barrierColor: 'rgb(0 0 0 / 54%)' })) ?? false

function ExamplePreview({ item }: { item: MediaItem }) {
  const { usePrompt } = useTexts('aicreate')
  // Taken from the context while rendering, since a hook cannot be called inside the tap handler.
  const route = useRoute()
  const use = () => {
    logAnalyticsEvent('ac_inspir_tap')
    // Names this very route rather than whatever lies on top. Without a route there is nothing to
    // close, and the tap is just logged.
    if (route) navigator().close(route, true)
  }
  return (
    <PopupCard padded={false}>
      <div className={styles.picture}>
        <MediaImage src={item.filePath} fit="cover" />
      </div>
      <div className={styles.content}>
        <KitText style="textStyle11" align="center" maxLines={6}>
          {resolveItemTitle(item)}
        </KitText>
        <Button kind="filled" wide icon="apply" onClick={use}>
          {usePrompt}
        </Button>
      </div>
    </PopupCard>
  )
}
