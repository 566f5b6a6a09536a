/*
 * Carries out what a popup's layout asks for when one of its events fires. Each event name maps to
 * one branch, which checks its arguments before it closes or starts anything, and a refusal comes
 * back as a reason that is logged as a warning. Work that outlasts the event, such as opening a
 * page, is started without being awaited.
 */
import { logAnalyticsEvent, relayAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { followLink } from '@/app/routing/links/launchContext'
import { pageIdForRoute, pushPage } from '@/app/routing/pages'
import { popupHooks } from '@/remote_ui/popups/hooks'
import type { Values } from '@/remote_ui/view/liveValues'
import { handleRemoteOpenUrl, isOpenableAddress } from '@/remote_ui/view/openUrl'

/** What a popup closes with: what was done, as analytics name it, and the layout's own result. */
export interface PopupResult {
  readonly action: string
  readonly result?: string
}

type Close = (result: PopupResult) => void

/** Answers an event of a popup's layout. What cannot be done is logged, and the popup stays. */
export function handlePopupEvent(popupId: string, close: Close, name: string, args: Values): void {
  const refused = answer(popupId, close, name, args)
  if (refused) logWarning(`rfw popup "${popupId}" fired ${refused.reason} "${refused.value}"; ignoring it`)
}

/** Does what an event asks for, or says what is wrong with it. */
function answer(popupId: string, close: Close, name: string, args: Values): { reason: string; value: unknown } | null {
  // Only the value true keeps the popup open; a text such as "true" does not. Navigate, action and
  // link honour this, while close, openUrl and rate close regardless.
  const closeUnlessKept = (action: string) => {
    if (args.keepOpen !== true) close({ action })
  }
  switch (name) {
    case 'close': {
      // Results become text: 4 closes with action "4" and result "4". Without a result the action
      // is "close".
      const result = args.result === undefined || args.result === null ? undefined : String(args.result)
      close({ action: result ?? 'close', result })
      return null
    }
    case 'navigate': {
      const { route, appState } = args
      const page = typeof route === 'string' ? pageIdForRoute(route) : null
      if (!page) return { reason: 'navigate to unknown route', value: route }
      // The close comes before the push, so the popup is not asked to close with the new page
      // already above it.
      closeUnlessKept('navigate')
      void pushPage(page, typeof appState === 'string' ? { appState } : {})
      return null
    }
    case 'action': {
      const { actions } = popupHooks()
      const { id } = args
      // Own keys only, so a name such as "toString", which each object inherits, is refused as
      // unknown.
      if (typeof id !== 'string' || !Object.hasOwn(actions, id)) return { reason: 'unknown action', value: id }
      closeUnlessKept(id)
      void actions[id]!(args)
      return null
    }
    case 'link': {
      const { link } = args
      if (typeof link !== 'string' || !URL.canParse(link)) return { reason: 'link that does not parse', value: link }
      closeUnlessKept('link')
      void followLink('popup', link)
      return null
    }
    case 'openUrl': {
      const { url } = args
      if (!isOpenableAddress(url)) return { reason: 'openUrl with an address it cannot open', value: url }
      close({ action: 'url' })
      void handleRemoteOpenUrl(args)
      return null
    }
    case 'rate': {
      const { value } = args
      // A value that is no whole number is left out of analytics, but the rating still goes ahead.
      if (Number.isInteger(value)) logAnalyticsEvent('rateus_stars_pick', { rating: value, source: 'popup' })
      close({ action: 'rate' })
      void popupHooks().rateApp(popupId, 'popup')
      return null
    }
    // This event and the log event leave the popup open.
    case 'permission':
      if (args.kind === 'notifications') void popupHooks().requestNotificationPermission()
      return null
    case 'log':
      relayAnalyticsEvent(args)
      return null
    default:
      return { reason: 'unhandled event', value: name }
  }
}
