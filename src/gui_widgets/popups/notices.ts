import type { ReactElement } from 'react'
import { service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { ValueNotifier } from '@/platform/notifier'

export type NoticeType = 'info' | 'error'
export type BannerPosition = 'top' | 'center' | 'bottom'

export interface BannerRequest {
  /** Its React key tells a repeated request from a new one. */
  content: ReactElement
  /** How long it stays, in milliseconds; without it until it is dismissed. */
  duration?: number
  /** In its place: so long it stays at least, and then until the person touches something else. Some need long to reach it. */
  untouchedMs?: number
  position: BannerPosition
  verticalOffset?: number
  horizontalMargin?: number
  onRemoved?: () => void
}

export type Notice = { readonly id: number; readonly leaving: boolean } & (
  | { readonly kind: 'toast'; readonly text: string; readonly type: NoticeType }
  | { readonly kind: 'banner'; readonly banner: BannerRequest }
)

/** How long a notice takes to leave the screen. */
const leavingMs = 200

/** Keeps the short notices above every page: one at a time, and at most one banner waiting for its turn. */
export class OverlayNoticeManager {
  /** What is drawn: the current notice, and those on their way out. */
  readonly notices = new ValueNotifier<readonly Notice[]>([])
  #current: number | null = null
  #pending: BannerRequest | null = null
  #lastId = 0

  showToast(text: string, duration: number, type: NoticeType): void {
    this.#replaceCurrent()
    this.#show({ kind: 'toast', text, type }, duration)
  }

  showBanner(request: BannerRequest): void {
    const shown = this.#find(this.#current)
    if (shown?.kind === 'banner' && isSameBanner(shown.banner, request)) return
    this.#pending = request
    if (this.#current === null) this.#showPending()
    else this.dismiss(this.#current)
  }

  /** Lets a notice leave; without one, the current one. A notice that has gone already stays gone. */
  dismiss(id = this.#current): void {
    const notice = this.#find(id)
    if (!notice || notice.leaving) return
    this.notices.value = this.notices.value.map((one) => (one === notice ? { ...notice, leaving: true } : one))
    setTimeout(() => this.#remove(notice.id), leavingMs)
  }

  // A toast never waits: an old toast goes at once, a banner leaves beneath the new one.
  #replaceCurrent(): void {
    const current = this.#find(this.#current)
    if (current?.kind === 'toast') this.#remove(current.id, true)
    else this.dismiss()
    this.#current = null
  }

  #show(
    notice: { kind: 'toast'; text: string; type: NoticeType } | { kind: 'banner'; banner: BannerRequest },
    duration?: number,
  ): void {
    const id = ++this.#lastId
    this.#current = id
    this.notices.value = [...this.notices.value, { ...notice, id, leaving: false }]
    if (duration !== undefined)
      setTimeout(() => {
        if (this.#current === id) this.dismiss(id)
      }, duration)
  }

  #showPending(): void {
    const banner = this.#pending
    if (!banner || this.#current !== null) return
    this.#pending = null
    this.#show({ kind: 'banner', banner }, banner.duration)
  }

  #remove(id: number, replaced = false): void {
    const notice = this.#find(id)
    if (!notice) return
    this.notices.value = this.notices.value.filter((one) => one.id !== id)
    if (notice.kind === 'banner') notice.banner.onRemoved?.()
    if (this.#current === id) this.#current = null
    if (!replaced) this.#showPending()
  }

  #find(id: number | null): Notice | undefined {
    return this.notices.value.find((one) => one.id === id)
  }
}

const isSameBanner = (one: BannerRequest, other: BannerRequest) =>
  one.content.key !== null &&
  one.content.key === other.content.key &&
  one.position === other.position &&
  (one.verticalOffset ?? 0) === (other.verticalOffset ?? 0)

export const overlayNotices = service(() => new OverlayNoticeManager())

/** How long a message that goes by itself stays: time to notice it and to read it calmly, more for bad news. */
export const readingMs = (text: string, type: NoticeType): number =>
  Math.max(type === 'error' ? 7000 : 4000, 2000 + text.length * 70)

/** What is said to people who use a screen reader, and seen by nobody. The number tells a repetition from what was said. */
export const spoken = service(() => new ValueNotifier({ text: '', count: 0 }))

export function say(text: string): void {
  const said = { text, count: spoken().value.count + 1 }
  spoken().value = said
  // Whoever reads the page later finds only what is still true.
  setTimeout(
    () => {
      if (spoken().value === said) spoken().value = { ...said, text: '' }
    },
    readingMs(text, 'info'),
  )
}

/** One line above every page, for as long as it takes to read. */
export function showOverlayToast(text: string, { type = 'info' }: { type?: NoticeType } = {}): void {
  logAnalyticsEvent(`toast_${type}`)
  overlayNotices().showToast(text, readingMs(text, type), type)
}

/** A card above every page, which a person can flick away. */
export const showBanner = (request: BannerRequest): void => overlayNotices().showBanner(request)

export const dismissCurrentNotice = (): void => overlayNotices().dismiss()
