/*
 * Turns a message into a card above the page: the link may name a design, the designs are
 * resolved, and a PushCard presents them as a banner, or the attempt is reported as not shown. A
 * tap, the timer or a failed layout sets the card's end and dismisses the banner; when the banner
 * is removed, the end is logged and, for open, the link followed. The card on screen is shared
 * state, so that a newer one can mark it as replaced.
 */
import { service } from '@/app/environment'
import { logAnalyticsEvent, relayAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { followLink } from '@/app/routing/links/launchContext'
import { dismissCurrentNotice, overlayNotices, showBanner } from '@/gui_widgets/popups/notices'
import styles from '@/messaging/pushCard.module.css'
import { PackageLoader } from '@/remote_ui/packages/packageLoader'
import { PopupAttempt } from '@/remote_ui/popups/attempt'
import { isValidSurfaceId, type PopupDesigns, resolvePopupDesigns } from '@/remote_ui/popups/designs'
import type { Values } from '@/remote_ui/view/liveValues'
import { RemoteLayoutView } from '@/remote_ui/view/RemoteLayoutView'
import { useSurroundings } from '@/remote_ui/view/surfaceData'

export interface PushCardMessage {
  id: string
  title?: string
  body?: string
  link?: string
}

type CardEnd = 'open' | 'dismiss' | 'timeout' | 'fail' | 'replaced'

const builtInCard = 'push_card'
const lifetimeMs = 8000

/** The card that the message's link asks for, else the app's own. */
function cardIdOf(link: string | undefined): string {
  const id = link && URL.canParse(link) ? new URL(link).searchParams.get('card') : null
  return id && isValidSurfaceId(id) ? id : builtInCard
}

/** Shows a message that arrives while the app is in front as a card above the page. Without a usable design nothing shows. */
export async function showPushCard(message: PushCardMessage): Promise<void> {
  const { id, title = '', body = '', link = '' } = message
  const cardId = cardIdOf(link)
  const popup = await resolvePopupDesigns(cardId, {
    extra: { notif: { id, title, body, link } },
    loader: cardId === builtInCard ? new PackageLoader(cardId) : undefined,
    singleScreenOnly: true,
  })
  const copies = popup.designs.map((design) => design.copy)
  const attempt = new PopupAttempt(cardId, copies, popup.notes)
  if (copies.length) new PushCard(popup, attempt, id, link).present()
  else attempt.reportNotShown()
}

const current = service((): { card: PushCard | null } => ({ card: null }))
/**
 * Gives each card a key of its own, so React mounts a new view instead of reusing the one of the
 * card before.
 */
let lastKey = 0

/** One card on the screen. It ends once, with the first thing that ends it. */
class PushCard {
  #end: CardEnd | null = null
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    readonly popup: PopupDesigns,
    readonly attempt: PopupAttempt,
    readonly messageId: string,
    readonly link: string,
  ) {}

  present(): void {
    const before = current().card
    // Done before the new banner is shown, because the older card reads its end when it is
    // removed. An end it already has is kept.
    if (before) before.#end ??= 'replaced'
    current().card = this
    logAnalyticsEvent('ui_popup_show', { popup: this.attempt.popupId, source: 'push' })
    showBanner({
      content: <PushCardView key={`push card ${++lastKey}`} card={this} />,
      position: 'bottom',
      onRemoved: () => this.#removed(),
    })
    this.#timer = setTimeout(() => this.dismiss('timeout'), lifetimeMs)
  }

  dismiss(end: CardEnd): void {
    // The first end wins. This also keeps a late call from dismissing a notice that is no longer
    // this card.
    if (this.#end) return
    // Set before the notice goes, so that the removal finds the reason and does not have to infer
    // one.
    this.#end = end
    clearTimeout(this.#timer)
    dismissCurrentNotice()
  }

  /**
   * An arrow function in a field keeps its this when it is handed to the view as a callback. A
   * close counts as open only with the result open and a link to follow; with an empty link it is
   * a dismissal.
   */
  readonly handleEvent = (name: string, args: Values): void => {
    if (name === 'close') this.dismiss(args.result === 'open' && this.link ? 'open' : 'dismiss')
    else if (name === 'log') relayAnalyticsEvent(args)
    else logWarning(`rfw push card "${this.attempt.popupId}" fired unhandled event "${name}"; ignoring it`)
  }

  #removed(): void {
    clearTimeout(this.#timer)
    // A newer card may have taken the place already, and it must stay.
    if (current().card === this) current().card = null
    // Without an end of its own it was flicked away, or another notice took its place.
    const action = this.#end ?? (overlayNotices().notices.value.length ? 'replaced' : 'dismiss')
    // Kept even when it was only inferred, so that a later dismiss does nothing.
    this.#end = action
    logAnalyticsEvent('ui_popup_done', { popup: this.attempt.popupId, action, source: 'push' })
    if (action === 'open') void followLink('remote_notification', this.link, this.messageId)
  }
}

function PushCardView({ card }: { card: PushCard }) {
  const { popup, attempt } = card
  return (
    <div className={styles.card}>
      <RemoteLayoutView
        layouts={popup.designs.map(({ flow }) => flow.screens[0]!)}
        data={popup.dataOf(useSurroundings())}
        onEvent={card.handleEvent}
        fallback={null}
        onChosen={(index, failures) => {
          // An index of null means that none of the designs could be shown. The card then ends as
          // fail, so no empty banner stays until the timer.
          attempt.reportScreens(index, failures)
          if (index !== null) return
          attempt.reportNotShown()
          card.dismiss('fail')
        }}
      />
    </div>
  )
}
