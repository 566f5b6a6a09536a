import type { ReactNode } from 'react'
import { service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { ValueNotifier } from '@/platform/notifier'

interface AppPopupOptions<T> {
  /** The name that analytics record; without it nothing is recorded. */
  popupName?: string
  extraParams?: Readonly<Record<string, unknown>>
  /** Names what was done, from the result; else "confirm", or "dismiss" without a result. */
  actionNamer?: (result: T | undefined) => string | undefined
  routeName?: string
  /** Holds back other popups while this one is open. Default true. */
  markDialogOpen?: boolean
  /** Keeps the content away from notches and system bars. Default true. */
  useSafeArea?: boolean
  barrierColor?: string
  /** Whether a tap beside it or the back button closes it. Default true. */
  barrierDismissible?: boolean
  allowsScreenshots?: boolean
  /** Whether it only tells something, also above a page that opens meanwhile. */
  passing?: boolean
}

const markedDialogs = service(() => new ValueNotifier(0))

/** Whether a popup is open that holds back others. */
export const isDialogOpen = (): boolean => markedDialogs().value > 0

/** Opens a dialog above everything; answers with what it is closed with, or nothing when it was dismissed. */
export async function showAppPopup<T = unknown>(
  content: ReactNode,
  {
    popupName,
    extraParams = {},
    actionNamer,
    routeName = popupName ?? 'dialog',
    markDialogOpen = true,
    useSafeArea = true,
    barrierColor,
    barrierDismissible = true,
    allowsScreenshots,
    passing,
  }: AppPopupOptions<T> = {},
): Promise<T | undefined> {
  const open = markedDialogs()
  if (markDialogOpen) open.value++
  if (popupName) logAnalyticsEvent('ui_popup_show', { popup: popupName, ...extraParams })
  const result = await navigator().push<T>({
    name: routeName,
    kind: 'dialog',
    content,
    barrierColor,
    fullBleed: !useSafeArea,
    dismissible: barrierDismissible,
    allowsScreenshots,
    passing,
  })
  if (markDialogOpen) open.value--
  if (popupName) {
    const action = actionNamer?.(result) ?? (result === undefined ? 'dismiss' : 'confirm')
    logAnalyticsEvent('ui_popup_done', { popup: popupName, action, ...extraParams })
  }
  return result
}

/** A plain dialog: recorded nowhere, and no popup waits for it. */
export const showAppDialog = <T = unknown>(
  content: ReactNode,
  options: Pick<AppPopupOptions<T>, 'barrierColor' | 'barrierDismissible' | 'routeName' | 'useSafeArea'> = {},
): Promise<T | undefined> => showAppPopup<T>(content, { ...options, markDialogOpen: false })

/** A sheet that rises from below, on the standard surface. */
export const showSheet = <T = unknown>(content: ReactNode, routeName = 'sheet'): Promise<T | undefined> =>
  navigator().push<T>({ name: routeName, kind: 'sheet', content })
