import type { ReactNode } from 'react'
import { service } from '@/app/environment'
import { builtInPopups } from '@/app/routing/routeTable'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { cssColor } from '@/gui_widgets/theme/color'
import type { FailureReason } from '@/remote_ui/packages/copies'
import { PackageLoader } from '@/remote_ui/packages/packageLoader'
import { PopupAttempt } from '@/remote_ui/popups/attempt'
import { isDeclaredPopup, isValidSurfaceId, type PopupDesigns, resolvePopupDesigns } from '@/remote_ui/popups/designs'
import { PopupFrame } from '@/remote_ui/popups/PopupFrame'
import type { PopupResult } from '@/remote_ui/popups/popupEvents'
import { waitForPopupGate } from '@/remote_ui/popups/popupGate'
import type { Values } from '@/remote_ui/view/liveValues'

export interface PopupShowOptions {
  args?: Values
  /** Runs before something appears, and only then. */
  onWillShow?: () => Promise<void>
  /** The app's own popup, for when no layout can show. It closes its route with its result. */
  builtIn?: ReactNode
}

export interface PopupShowOutcome {
  readonly shown: boolean
  /** What the popup closed with, when that was a text. */
  readonly result?: string
}

/** Shows remote popups, one at a time. */
export class PopupHost {
  /** From the request until the popup has closed. */
  showing = false
  readonly #warm = new Map<string, PackageLoader>()

  /** Begins to load the app's own popups, so that the first show of each need not wait for the network. */
  warmDeclaredPopups(): void {
    for (const id of builtInPopups) if (!this.#warm.has(id)) this.#warm.set(id, new PackageLoader(id))
  }

  /** Shows a popup unless one is under way; a refused request is not kept. */
  async showPopup(id: string, source: string, options: PopupShowOptions = {}): Promise<PopupShowOutcome> {
    if (this.showing) {
      reportRefused(id, 'busy')
      return { shown: false }
    }
    this.showing = true
    try {
      return await this.#show(id, source, options)
    } finally {
      this.showing = false
    }
  }

  /** For popups that a link or another part of the app names: waits for a moment in which it may appear. */
  async showPopupById(id: string, source = 'code', args: Values = {}): Promise<boolean> {
    if (!isValidSurfaceId(id)) {
      reportRefused(id, 'download', 'id')
      return false
    }
    if (await waitForPopupGate(() => this.showing)) return (await this.showPopup(id, source, { args })).shown
    reportRefused(id, 'busy')
    return false
  }

  async #show(id: string, source: string, { args, onWillShow, builtIn }: PopupShowOptions): Promise<PopupShowOutcome> {
    const loader = this.#warm.get(id)
    this.#warm.delete(id)
    const popup = await resolvePopupDesigns(id, { args, loader })
    const copies = popup.designs.map((design) => design.copy)
    const attempt = new PopupAttempt(id, copies, popup.notes)
    const [firstCopy] = copies
    if (firstCopy || builtIn) await onWillShow?.()
    if (firstCopy) {
      const closed = await presentRemotePopup(popup, attempt, source)
      if (closed?.action !== 'fail') {
        if (!attempt.shown) attempt.reportShown(firstCopy)
        return { shown: true, result: closed?.result }
      }
    }
    if (builtIn) return showBuiltInPopup(builtIn, attempt, source)
    attempt.reportNotShown()
    return { shown: false }
  }
}

export const popupHost = service(() => new PopupHost())

function reportRefused(id: string, reason: FailureReason, detail = ''): void {
  const copy = isDeclaredPopup(id) ? 'bundled' : 'remote'
  new PopupAttempt(id, [], [{ copy, reason, detail }]).reportNotShown()
}

function presentRemotePopup(popup: PopupDesigns, attempt: PopupAttempt, source: string) {
  const { style, dismissible, barrierColor } = popup.designs[0]!.style
  return showAppPopup<PopupResult>(<PopupFrame popup={popup} attempt={attempt} />, {
    popupName: attempt.popupId,
    extraParams: { source },
    actionNamer: (result) => result?.action,
    useSafeArea: style === 'dialog',
    barrierColor: barrierColor === null ? undefined : cssColor(barrierColor),
    barrierDismissible: dismissible,
    allowsScreenshots: true,
  })
}

async function showBuiltInPopup(content: ReactNode, attempt: PopupAttempt, source: string): Promise<PopupShowOutcome> {
  attempt.reportShown('native')
  const result = await showAppPopup(content, { popupName: attempt.popupId, extraParams: { source } })
  return { shown: true, result: typeof result === 'string' ? result : undefined }
}

/** A value of a link's query, as a popup's layout reads it: truth values and numbers are no texts there. */
export function parseLinkValue(text: string): string | number | boolean {
  const lower = text.toLowerCase()
  if (lower === 'true' || lower === 'false') return lower === 'true'
  if (/^-?\d+$/.test(text)) return Number.isSafeInteger(Number(text)) ? Number(text) : text
  return /^-?\d+\.\d+$/.test(text) ? Number(text) : text
}
