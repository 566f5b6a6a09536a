/*
 * Carries out what an incoming link asks for. A sign-in by mail is handled on its own and at once;
 * any other link waits for home and then goes through an ordered table of steps, each awaited
 * before the next is tried. A step that answers true ends the search, and one that answers false,
 * such as the language step, lets the same link go on. The order of the table therefore decides
 * what happens to a link with several parameters. Larger parts are imported within the step that
 * needs them, so they load when such a link arrives.
 */
import { AccountError } from '@/accounts/accountError'
import { authService } from '@/accounts/authService'
import { type EmailAction, emailActionOf } from '@/accounts/emailActionLink'
import { rememberMagicLinkEmail, takePendingMagicLinkEmail } from '@/accounts/magicLinkEmail'
import { sentenceCase } from '@/accounts/sentenceCase'
import { callCloudFunction } from '@/app/cloudFunctions'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logInfo, logWarning } from '@/app/logging/log'
import { milestones } from '@/app/milestones'
import { type IncomingLink, launchContext, onboardingFeatureOf } from '@/app/routing/links/launchContext'
import { pushPage } from '@/app/routing/pages'
import { registeredUser } from '@/app/session'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { generalErrorText } from '@/gui_widgets/popups/messages'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { changeLanguage, languageCodeFor } from '@/l10n/languages'
import { textsOf } from '@/l10n/useTexts'
import { finishedJobKey } from '@/platform/notices'
import { featureModules } from '@/startup/modules'

/**
 * `run` is called only after `matches` has said yes for the same link. The steps rely on this
 * where they read a parameter with `!`.
 */
interface LinkStep {
  matches(link: IncomingLink): boolean
  /** Answers false when the steps after it are to see the link as well. */
  run(link: IncomingLink): Promise<boolean>
}

/** The splash may still stand over what is shown to somebody whom a link has signed in. */
const longestSplashSeconds = 3

/** Every kind of link that the app follows. The first step that matches and acts ends the search. */
const steps: readonly LinkStep[] = [
  { matches: ({ query }) => query.locale !== undefined, run: showLanguage },
  { matches: ({ query }) => Boolean(query.referral), run: takeReferral },
  { matches: ({ query }) => Boolean(query.code), run: signInFromWeb },
  { matches: ({ query }) => Boolean(query[finishedJobKey]), run: openFinishedJob },
  { matches: () => true, run: askModules },
  { matches: ({ query }) => query.showcase !== undefined, run: showTour },
  { matches: ({ query }) => query.popup !== undefined, run: showPopup },
  { matches: (link) => onboardingFeatureOf(link) !== undefined, run: takeOnboardingGift },
  { matches: isFor('verifyEmail'), run: verifyEmail },
  { matches: isFor('resetPassword'), run: openPasswordReset },
]

/** Does what a link asks for. A sign-in by mail begins at once, everything else once home stands. */
export async function dispatchLink(link: IncomingLink): Promise<void> {
  // Logs the fields that the launch context offers for logging, not the link itself, whose address
  // can carry a sign-in code.
  logInfo(`deepLinkCallback for: ${JSON.stringify(launchContext().logFields)}`)
  // Returning here means that a sign-in link does not reach the steps, so a `locale` in it has no
  // effect.
  if (isFor('signIn')(link)) return signInByMail(link)
  await homeReady(link)
  // With `?locale=de&mode=resetPassword&oobCode=7`, `showLanguage` answers false, the modules are
  // asked, and `openPasswordReset` then answers true. A link that nobody takes ends without a
  // message, and an error thrown by a step goes to the caller.
  for (const step of steps) if (step.matches(link) && (await step.run(link))) return
}

/**
 * Has to stay a function declaration: the table above calls it while the module loads, before a
 * constant at this place would have its value. A link without an email action matches nothing.
 */
function isFor(action: EmailAction) {
  return ({ url }: IncomingLink) => {
    const found = emailActionOf(url)
    return found?.action === action
  }
}

async function homeReady(link: IncomingLink): Promise<void> {
  const start = performance.now()
  await milestones().pageHome.settled()
  // `performance.now()` counts from the start of the page, so one reading serves both numbers.
  // With 1200.4 before and 1850.6 after, the event says 650 for the wait and 1851 since the start.
  const now = performance.now()
  logAnalyticsEvent('dl_wait_done', {
    link: launchContext().logFields.link,
    type: link.source,
    ms_wait_duration: Math.round(now - start),
    ms_since_app_start: Math.round(now),
  })
}

/**
 * An `AccountError` brings a text for the person; anything else gets the general one.
 */
const tellFailure = (error?: unknown): void =>
  showOverlayToast(error instanceof AccountError ? error.userMessage : generalErrorText(), {
    type: 'error',
  })

async function signInByMail(link: IncomingLink): Promise<void> {
  logInfo('Magic link sign-in detected...')
  // Taking the address also uses it up, which is why the failure branch below has to store it
  // again when the network was to blame.
  const known = takePendingMagicLinkEmail()
  const email = known ?? (await askWhoseLink())
  // Whoever closes the prompt without an address ends the sign-in here, without a toast.
  if (!email) return
  try {
    await authService().signInWithEmailLink(email, link.url!.href)
    logInfo('Magic link sign-in successful')
    const { completePostSignIn } = await import('@/accounts/sheet/resumeSignup')
    // True means that the person has already been greeted, so the plain toast is left out. The
    // toast for an unknown address is shown either way.
    const isWelcomed = await completePostSignIn()
    // Whoever has asked for the link in another browser may wait there.
    if (!known) showOverlayToast(textsOf('common').signedInInThisBrowser({ email }))
    else if (!isWelcomed) showOverlayToast(textsOf('common').youreNowSignedIn)
  } catch (error) {
    logError('Magic link sign-in failed', error)
    // Errors of other kinds give null, so they are told once and neither remembered nor tried
    // again. After `invalidEmail` the stored address is gone, so the next round asks for one. The
    // rounds end with a fitting address, another failure or a closed prompt.
    const kind = error instanceof AccountError ? error.kind : null
    // The link is still good: it works once the connection is back.
    if (kind === 'networkError') await rememberMagicLinkEmail(email)
    tellFailure(error)
    // It was sent to another address, which the person may know.
    if (kind === 'invalidEmail') await signInByMail(link)
  }
}

/** A link that opens in another browser than the one that asked for it does not say to whom it was sent. */
async function askWhoseLink(): Promise<string | undefined> {
  logWarning('Magic link received but no pending email found')
  const { promptForEmail } = await import('@/accounts/sheet/prompts')
  const texts = textsOf('common')
  return promptForEmail(texts.linkOpenedElsewhere, sentenceCase(texts.email))
}

async function showLanguage({ query }: IncomingLink): Promise<boolean> {
  const code = languageCodeFor(query.locale!)
  // An unknown language leaves the current one in place. Either way the answer is false, so the
  // rest of the link still counts.
  if (code) {
    await changeLanguage(code)
    await userPreferences().writeStored('selectedLocale', code)
  } else logWarning(`A link asks for the language "${query.locale}", which the app does not have`)
  return false
}

async function takeReferral({ query }: IncomingLink): Promise<boolean> {
  const code = query.referral!
  logInfo(`Referral code found in deeplink: ${code}`)
  logAnalyticsEvent('refer_dl_recv', { code })
  const { storeReferralCode } = await import('@/engagement/referrals/referrals')
  const { inviteToSignUp, redeemPendingReferral } = await import('@/engagement/referrals/rewardDialogs')
  // Has to come before the next line: neither dialog is given the code, and a person without an
  // account may sign up much later. Since this step answers true, a `code` in the same link is not
  // used.
  await storeReferralCode(code)
  await (registeredUser() ? redeemPendingReferral() : inviteToSignUp())
  return true
}

async function signInFromWeb(link: IncomingLink): Promise<boolean> {
  logInfo('Webfunnel auth link detected, verifying code...')
  try {
    const reply = await callCloudFunction('webfunnel_verify_code', { code: link.query.code! })
    // Thrown into the `catch` below, so a refused code ends like a failed call: logged, and told
    // with the general text.
    if (reply.success !== true) throw new Error('Failed to verify webfunnel code')
    await authService().signInWithCustomToken(reply.customToken ?? '')
    logInfo(`Webfunnel auth successful for user: ${reply.email ?? ''}`)
    await milestones().splashAnimation.settled(longestSplashSeconds)
    showOverlayToast(textsOf('common').youreNowSignedIn)
    // The modules are told without waiting for them, so their work may go on after this step has
    // ended.
    for (const module of featureModules) void module.onWebSignInLink?.(link)
  } catch (error) {
    logError('Webfunnel auth failed', error)
    tellFailure(error)
  }
  // True after a failure too: the link was meant for this step, and later ones should not act on
  // it.
  return true
}

async function openFinishedJob({ query }: IncomingLink): Promise<boolean> {
  const { openJobResult } = await import('@/jobs/openJob')
  await openJobResult(query[finishedJobKey]!)
  return true
}

async function askModules(link: IncomingLink): Promise<boolean> {
  // Modules are asked one at a time in the order of `featureModules`, and the first to answer true
  // keeps the link from the rest. They also come before the steps for `showcase` and `popup`.
  for (const module of featureModules) if (await module.handleLaunchLink?.(link)) return true
  return false
}

async function showTour({ query }: IncomingLink): Promise<boolean> {
  const { startSeasonalTour } = await import('@/startup/tours')
  await startSeasonalTour(query.showcase!)
  return true
}

/**
 * Everything in the query except `popup` itself becomes an argument of the popup, with its text
 * run through `parseLinkValue`.
 */
async function showPopup({ query: { popup, ...args } }: IncomingLink): Promise<boolean> {
  const { parseLinkValue, popupHost } = await import('@/remote_ui/popups/popupHost')
  const values = Object.entries(args).map(([key, value]) => [key, parseLinkValue(value)])
  await popupHost().showPopupById(popup!, 'deeplink', Object.fromEntries(values))
  return true
}

async function takeOnboardingGift({ query, source }: IncomingLink): Promise<boolean> {
  const feature = query.feature!
  // 1 when the walkthrough was already over by the time the link could act.
  const late = milestones().walkthrough.isDone ? 1 : 0
  logAnalyticsEvent('onb_funnel_recv', { feature, source, late, app_ms: Math.round(performance.now()) })
  const { grantOnboardingGift } = await import('@/engagement/onboardingGift')
  await grantOnboardingGift(feature, 'deeplink')
  return true
}

async function verifyEmail({ url }: IncomingLink): Promise<boolean> {
  try {
    await authService().applyVerificationLink(url)
    showOverlayToast(textsOf('common').emailVerifiedSuccessfully)
  } catch (error) {
    logError('Error handling email verification link', error)
    showOverlayToast(textsOf('common').emailVerificationFailed, { type: 'error' })
  }
  return true
}

async function openPasswordReset(link: IncomingLink): Promise<boolean> {
  // Not awaited, so the step is done as soon as the page is asked for. The page gets the whole
  // link as its argument.
  void pushPage('page_password_reset', { deepLink: link })
  return true
}
