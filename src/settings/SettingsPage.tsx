/*
 * Lays out the settings as sections of tappable rows, each of which starts a flow that lives
 * elsewhere: account, language, cookies, feedback, rating, sharing, legal pages. Which rows appear
 * depends on the signed-in user, remote switches and the app's flavour, read anew on each render.
 * Rows share one component that reports a tap, if it has an event name, before it acts. The dark
 * mode row and the sign-up banner are built apart because they don't fit that shape.
 */
import { type ReactNode, useEffect, useId } from 'react'
import { openAccountEntry } from '@/accounts/entry/accountEntry'
import { runSignUpRewardedGate } from '@/accounts/sheet/accountGate'
import { isWelcomeGiftEnabled, welcomeGiftAmount } from '@/accounts/welcomeGift'
import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { cookieAnswer } from '@/app/logging/consent'
import { pushPage } from '@/app/routing/pages'
import { currentUser } from '@/app/session'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { GiftBox } from '@/gui_widgets/popups/RewardIllustrations'
import { activeLanguage } from '@/l10n/languages'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { openLegalPage, openWebViewPage } from '@/remote_ui/view/openUrl'
import { askAboutCookies } from '@/settings/cookies'
import { DarkModeSwitch } from '@/settings/DarkModeSwitch'
import { showFeedbackForm } from '@/settings/feedback/FeedbackForm'
import { chooseAppLanguage, languageNames } from '@/settings/language'
import { maybeShowRatingDialog } from '@/settings/rating/rating'
import styles from '@/settings/SettingsPage.module.css'
import { shareApp } from '@/settings/shareApp'

/** Account, looks, language, and the ways to the people behind the app. */
export function SettingsPage() {
  const texts = useTexts('common')
  const user = useValue(currentUser())
  const language = useValue(activeLanguage)
  // The empty list of dependencies ties the screen view to mounting, so a change of user or
  // language redraws the page without counting another view.
  useEffect(() => logScreenView('set_init'), [])
  // An anonymous user counts as a guest, just like none at all. Where `guest` is false, `user` is
  // therefore known to exist, and the account row relies on that to read its name or email.
  const guest = !user || user.isAnonymous
  // Read from the cache without waiting; if nothing is stored there, the footer shows '?' for the
  // number.
  const version = runtimeStore().readCachedTyped('appVersion', 'text')

  // The cookie row shows if the remote switch says so or if an answer was given before, so whoever
  // has answered can still change it. The account row falls from display name to email to a
  // general word, skipping empty strings too. The links section vanishes with its heading if the
  // flavour has neither address, and each of its rows depends on its own address.
  return (
    <FeaturePageScaffold title={texts.settings} backIcon="back_arrow">
      <div className={styles.page}>
        {guest && isWelcomeGiftEnabled() && <SignUpBanner />}
        <Section title={texts.account}>
          {remoteConfigBool('is_signin_active') && (
            <Row
              icon={guest ? 'signin' : 'profile'}
              label={guest ? texts.signIn : user.displayName || user.email || texts.account}
              strong={!guest}
              onTap={() => void openAccountEntry()}
            />
          )}
          <Row icon="heart" label={texts.profile} onTap={() => void pushPage('page_profile')} />
          <Row
            icon="promo"
            label={texts.inviteFriends}
            event="set_invite_tap"
            onTap={() => void pushPage('page_referral_status')}
          />
          <AppearanceRow />
          <Row icon="language" label={texts.language} onTap={() => void chooseAppLanguage()}>
            {languageNames[language] ?? language}
          </Row>
          {(remoteConfigBool('isEEA') || cookieAnswer() !== undefined) && (
            <Row icon="lock" label={texts.cookieSettings} onTap={() => void askAboutCookies({ again: true })} />
          )}
        </Section>
        <Section title={texts.connect}>
          <Row icon="feedback" label={texts.giveFeedback} event="set_fback_tap" onTap={() => void showFeedbackForm()} />
          <Row
            icon="rate"
            label={texts.rateUs}
            event="set_rate_tap"
            onTap={() => void maybeShowRatingDialog({ fromSettings: true })}
          />
          <Row
            icon="shareButton"
            label={texts.shareApp({ appName: flavour.productName })}
            event="set_share_tap"
            onTap={() => void shareApp()}
          />
        </Section>
        {(flavour.webSite || flavour.storeListing) && (
          <Section title={texts.links}>
            {flavour.webSite && (
              <Row
                icon="website"
                label={texts.website}
                event="set_web_tap"
                onTap={() => void openWebViewPage(texts.website, flavour.webSite)}
              />
            )}
            {flavour.storeListing && (
              <Row
                icon="store"
                label={texts.appStore}
                event="set_store_tap"
                onTap={() => void platform().handover.openUrl(flavour.storeListing)}
              />
            )}
          </Section>
        )}
        <footer className={styles.foot}>
          <div className={styles.legal}>
            <button type="button" onClick={() => void openLegalPage('terms')}>
              {texts.termsOfUse}
            </button>
            <button type="button" onClick={() => void openLegalPage('privacy')}>
              {texts.privacyPolicy}
            </button>
          </div>
          <p>
            {flavour.productName} {texts.versionNumber({ number: version ?? '?' })}
          </p>
        </footer>
      </div>
    </FeaturePageScaffold>
  )
}

/**
 * The card wraps whatever rows remain, so a row left out by its condition (false or undefined)
 * leaves no gap.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.section}>
    <h2>{title}</h2>
    <div className={styles.card}>{children}</div>
  </section>
)

interface RowProps {
  /**
   * Name of a drawing known to AppIcon, not an image address.
   */
  icon: string
  label: string
  /** What statistics call a tap on it. */
  event?: string
  /**
   * Its result is not awaited, so handlers that start something asynchronous mark it with `void`.
   */
  onTap: () => void
  strong?: boolean
  /** The value that is chosen now. */
  children?: string
}

/**
 * The whole row is one button, so nothing that can be tapped itself may be put inside it. The
 * value at the end is drawn only when there is text for it, as the language row has.
 */
const Row = ({ icon, label, event, onTap, strong, children }: RowProps) => (
  <button
    type="button"
    className={styles.row}
    onClick={() => {
      // The tap is reported first, so it counts even if the action fails or leaves the page. Rows
      // without an event name, such as the profile row, report nothing here.
      if (event) logAnalyticsEvent(event)
      onTap()
    }}
  >
    <AppIcon icon={icon} size={24} label="" />
    <span className={`${styles.label} ${strong ? styles.strong : ''}`}>{label}</span>
    {children && <span className={styles.value}>{children}</span>}
  </button>
)

/**
 * A plain div rather than a Row, because the switch is a button and buttons must not be nested.
 * Only the switch reacts to a tap, not the rest of the line.
 */
function AppearanceRow() {
  const texts = useTexts('common')
  // Joins the visible word to the switch, which has no text of its own; useId keeps the id unique
  // on the page.
  const id = useId()
  return (
    <div className={styles.row}>
      <AppIcon icon="lightDark" size={24} label="" />
      <span id={id} className={styles.label}>
        {texts.appearance}
      </span>
      <DarkModeSwitch labelledBy={id} />
    </div>
  )
}

/** What a guest gets for signing up. */
function SignUpBanner() {
  const texts = useTexts('common')
  // Reports the tap, then starts the sign-up flow without waiting for it. The banner needs no
  // cleaning up afterwards: the page stops drawing it once the current user is no longer a guest.
  const signUp = () => {
    logAnalyticsEvent('set_signup_tap')
    void runSignUpRewardedGate('settings')
  }
  // The amount in the offer comes from the same module as the condition that shows the banner, so
  // the text follows the configured gift.
  return (
    <button type="button" className={styles.banner} onClick={signUp}>
      <span>
        <strong>{texts.signUpGetRewarded}</strong>
        <span className={styles.offer}>{texts.createAccountGetFreeCredits({ credits: welcomeGiftAmount() })}</span>
      </span>
      <GiftBox />
    </button>
  )
}
