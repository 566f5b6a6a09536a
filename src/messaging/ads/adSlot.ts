import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logInfo, logWarning } from '@/app/logging/log'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Ad, AdEvent } from '@/platform/ads'

export type AdFormat = 'interstitial' | 'rewarded'

const minuteMs = 60_000
const pad = (value: number) => String(value).padStart(2, '0')
const dayOf = (date: Date) => `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`

/** Keeps one ad of a format ready, and counts how many a person has seen today. */
export class AdSlot {
  #ad: Ad | null = null
  #isLoading = false

  constructor(
    readonly format: AdFormat,
    /** How many a day; below 0 there is no limit. */
    readonly mostPerDay: () => number,
    readonly pauseMinutes: () => number,
  ) {}

  get isReady(): boolean {
    return this.#ad !== null
  }

  /** A load that fails is not repeated before the next ad is wanted. */
  async load(): Promise<void> {
    if (this.#ad || this.#isLoading) return
    this.#isLoading = true
    try {
      this.#ad = await platform().ads.load(this.format, flavour.adUnits[this.format])
      logInfo(`${this.format} ad: loaded successfully`)
    } catch (error) {
      logWarning(`${this.format} ad failed to load`, error)
    } finally {
      this.#isLoading = false
    }
  }

  /** Why none may show now; null when one may. */
  refusal(): string | null {
    const [most, count] = [this.mostPerDay(), this.#countOfToday()]
    if (!this.#ad) return 'ad not ready'
    if (most >= 0 && count >= most) return `daily limit reached (${count}/${most})`
    const last = runtimeStore().readCachedTyped(`${this.format}AdLastTime`, 'time')
    return last && Date.now() - last.getTime() < this.pauseMinutes() * minuteMs ? 'cooldown active' : null
  }

  /** Shows the ad to its end. True when it was seen, and for a rewarded one when the reward was earned. */
  async show(): Promise<boolean> {
    const ad = this.#ad
    if (!ad) return false
    this.#ad = null
    try {
      return await this.#watch(ad)
    } catch (error) {
      logError(`${this.format} ad show error`, error)
      return false
    } finally {
      ad.close()
      void this.load()
    }
  }

  #watch(ad: Ad): Promise<boolean> {
    return new Promise((resolve) => {
      let isRewarded = this.format === 'interstitial'
      const take = (event: AdEvent) => {
        if (event.kind === 'reward') isRewarded = true
        else if (event.kind === 'paid') this.#logPaid(event)
        else {
          if (event.kind === 'failed') logWarning(`${this.format} ad failed to show: ${event.message}`)
          resolve(event.kind === 'dismissed' && isRewarded)
        }
      }
      ad.events.listen(take)
      ad.show()
    })
  }

  #logPaid({ micros, currency, precision, source }: AdEvent & { kind: 'paid' }): void {
    logAnalyticsEvent('ad_impression', {
      value: micros / 1_000_000,
      currency,
      ad_platform: 'admob',
      ad_format: this.format,
      ad_source: source,
      ad_unit_name: flavour.adUnits[this.format],
      precision,
    })
  }

  /** Notes that one was seen to its end. */
  async count(): Promise<void> {
    const now = new Date()
    const count = this.#countOfToday() + 1
    await runtimeStore().writeStored(`${this.format}AdCount`, count)
    await runtimeStore().writeStored(`${this.format}AdDate`, dayOf(now))
    await runtimeStore().writeStored(`${this.format}AdLastTime`, now)
  }

  #countOfToday(): number {
    const isToday = runtimeStore().readCachedTyped(`${this.format}AdDate`, 'text') === dayOf(new Date())
    return isToday ? (runtimeStore().readCachedTyped(`${this.format}AdCount`, 'integer') ?? 0) : 0
  }
}
