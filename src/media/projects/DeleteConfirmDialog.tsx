/*
 * Puts one question to the person in a popup, with a thumbnail of what is at stake above the
 * words. confirmDelete opens the popup and waits, and each button closes it through useClose with
 * a boolean that becomes the awaited answer. Nothing is deleted here; that is left to whoever
 * asked.
 */
import { Button } from '@/gui_widgets/controls/Button'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/projects/DeleteConfirmDialog.module.css'
import { Thumbnail } from '@/media/views/Thumbnail'

interface DeleteQuestion {
  message: string
  /** What would be gone. */
  picture: string
}

/** Asks before something that a person made is deleted, and shows it. */
export const confirmDelete = async (question: DeleteQuestion): Promise<boolean> =>
  (await showAppPopup<boolean>(<DeleteConfirmDialog {...question} />, { routeName: 'confirm_delete' })) ?? false

function DeleteConfirmDialog({ message, picture }: DeleteQuestion) {
  const texts = useTexts('common')
  // Ending the popup without a value counts as false, through the fallback in confirmDelete.
  const answer = useClose<boolean>()
  return (
    <PopupCard>
      <div className={styles.question}>
        <div className={styles.picture}>
          <Thumbnail src={picture} />
        </div>
        <h2 className="textStyle10">{message}</h2>
      </div>
      <PopupActions>
        <Button icon="cancel" onClick={() => answer(false)}>
          {texts.cancel}
        </Button>
        <Button icon="clear" kind="danger" onClick={() => answer(true)}>
          {texts.delete}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}
