/*
 * Shows the cookie question as a popup and passes a given answer on to be kept. The popup closes
 * with true for all cookies and false for the necessary ones; the policy link opens a page and
 * leaves the question unanswered.
 */
import { answerCookies } from '@/app/logging/consent'
import { Button } from '@/gui_widgets/controls/Button'
import { KitText } from '@/gui_widgets/controls/KitText'
import { assetUrl } from '@/gui_widgets/images/svgAsset'
import { PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import { openLegalPage } from '@/remote_ui/view/openUrl'
import styles from '@/settings/cookies.module.css'

const cookie = { path: 'assets/images/cookie.svg', package: 'gui_widgets' }

/** Asks whether analytics may set cookies, and keeps the answer. At the start it stays until it is answered. */
export async function askAboutCookies({ again = false } = {}): Promise<void> {
  // Only a repeated question can be dismissed by a tap beside it, because the barrier follows the
  // flag, which is false by default.
  const allowed = await showAppPopup<boolean>(<CookieQuestion />, { routeName: 'cookies', barrierDismissible: again })
  // A refusal is false and has to be kept too, so only undefined, a popup closed without an
  // answer, is passed over.
  if (allowed !== undefined) await answerCookies(allowed)
}

function CookieQuestion() {
  const texts = useTexts('common')
  const answer = useClose<boolean>()
  return (
    <PopupCard className={styles.card}>
      <img src={assetUrl(cookie)} width={112} height={112} alt="" className={styles.picture} />
      <h2>
        <KitText style="textStyle10">{texts.cookieSettings}</KitText>
      </h2>
      <p>{texts.cookiesTellWhatIsUsed}</p>
      <button type="button" className={styles.policy} onClick={() => void openLegalPage('cookies')}>
        {texts.cookiePolicy}
      </button>
      <Button kind="filled" wide onClick={() => answer(true)}>
        {texts.acceptAllCookies}
      </Button>
      <Button kind="filled" wide onClick={() => answer(false)}>
        {texts.acceptOnlyNecessaryCookies}
      </Button>
    </PopupCard>
  )
}
