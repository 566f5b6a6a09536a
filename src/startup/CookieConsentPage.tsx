/*
 * Shows two choices in a popup card and hands the chosen one back as a boolean: false for
 * necessary cookies only, true for all.
 */
import { Button } from '@/gui_widgets/controls/Button'
import { KitText } from '@/gui_widgets/controls/KitText'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'

/** Asks whether analytics may set cookies. Closes with the answer. */
export function CookieConsentPage() {
  const texts = useTexts('common')
  // Nothing is stored here. The boolean goes to whoever opened the popup, and keeping it is up to
  // them.
  const answer = useClose<boolean>()
  return (
    <PopupCard>
      <h2>
        <KitText style="textStyle10">{texts.cookieSettings}</KitText>
      </h2>
      <PopupActions>
        <Button onClick={() => answer(false)}>{texts.acceptOnlyNecessaryCookies}</Button>
        <Button kind="filled" onClick={() => answer(true)}>
          {texts.acceptAllCookies}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}
