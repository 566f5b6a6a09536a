/*
 * Shows one example large in a dialog and turns the way it is closed into a boolean. The button
 * closes it with true; when it ends without a value, `showInspiration` answers false, so callers
 * need not tell a dismissal from a refusal.
 */
import styles from '@/catalogue/inspirations/showInspiration.module.css'
import type { MediaItem } from '@/content/catalogue'
import { resolveItemTitle } from '@/content/itemTitle'
import { Button } from '@/gui_widgets/controls/Button'
import { KitText } from '@/gui_widgets/controls/KitText'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppDialog } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { MediaImage } from '@/gui_widgets/video/MediaImage'

/** Shows an example with its prompt. Answers whether the person wants to use it. */
export const showInspiration = async (item: MediaItem, applyLabel: string): Promise<boolean> =>
  (await showAppDialog<boolean>(<Inspiration item={item} applyLabel={applyLabel} />, {
    barrierColor: 'rgb(0 0 0 / 54%)',
  })) ?? false

/**
 * Has to be drawn inside the dialog that `showInspiration` opens, because the value given to
 * `close` becomes the answer awaited there. The label comes from the caller, as this dialog does
 * not know what applying means.
 */
function Inspiration({ item, applyLabel }: { item: MediaItem; applyLabel: string }) {
  const close = useClose<boolean>()
  return (
    <PopupCard padded={false}>
      <div className={styles.picture}>
        <MediaImage src={item.filePath} fit="cover" />
      </div>
      <div className={styles.content}>
        <KitText style="textStyle11" align="center" maxLines={6}>
          {resolveItemTitle(item)}
        </KitText>
        <Button kind="filled" wide icon="apply" onClick={() => close(true)}>
          {applyLabel}
        </Button>
      </div>
    </PopupCard>
  )
}
