/*
 * Shows a card with an icon, a title, a text and one button that closes it. Opening goes through
 * `showAppPopup`, whose promise settles once the card's route is closed.
 */
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

interface Notice {
  icon: string
  title: string
  text: string
}

/** Tells the person something that they have to do outside the app. Completes when it closes. */
export async function showNoticeDialog(notice: Notice): Promise<void> {
  await showAppPopup(<NoticeDialog {...notice} />)
}

function NoticeDialog(notice: Notice) {
  const texts = useTexts('common')
  // The button calls it without arguments, so the click event never becomes the dialog's result.
  const close = useClose()
  return (
    <PopupCard>
      <EmptyState {...notice} />
      <PopupActions>
        <Button kind="filled" onClick={() => close()}>
          {texts.ok}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}
