import { service } from '@/app/environment'
import { appRegistry, creditPriceText } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { isJsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { remoteConfigString, whenRemoteConfigReady } from '@/app/storage/remoteConfig'
import { useValue, ValueNotifier } from '@/platform/notifier'

/** Prices that depend on what is made, beside those of the job kinds. */
export interface AiPrices {
  /** Added for a 2K image in AI create. */
  readonly image2k: number
  /** Added for sound in AI create. */
  readonly videoAudio: number
  /** A turn of the AI chat with photos alone. */
  readonly imagesOnly: number
  readonly videoPerSec: number
  /** Credits per second of clip, by the model that edits it. */
  readonly perSecond: Readonly<Record<string, number>>
}

export const aiPrices = service(
  () =>
    new ValueNotifier<AiPrices>({
      image2k: 10,
      videoAudio: 20,
      imagesOnly: 15,
      videoPerSec: 20,
      perSecond: { 'gemini-omni': 20, 'pixverse-modify': 20, 'alibaba-happyhorse-1-0-video-edit': 20 },
    }),
)

/** What a clip of this length costs with this model; `perSecond` replaces the model's price. */
export function perSecondCreditCost(model: string, seconds: number, perSecond?: number): number {
  const rate = perSecond && perSecond > 0 ? perSecond : (aiPrices().value.perSecond[model] ?? 0)
  return Math.max(1, Math.ceil(rate * seconds))
}

/** The price of a kind as a button shows it; follows the remote configuration. */
export function useCreditPriceText(kind?: JobKind): string {
  useValue(aiPrices())
  return creditPriceText(kind)
}

/** From the first remote values on, their prices count. */
export const watchCreditPrices = (): void =>
  whenRemoteConfigReady(() => void applyCreditPrices(remoteConfigString('credit_prices', '')))

interface Bounds {
  most: number
  whole: boolean
}
const amount: Bounds = { most: 100_000, whole: true }
const rate: Bounds = { most: 10_000, whole: false }

/** Puts the prices of a remote text in force; what cannot be used leaves its price as it is. Answers whether one changed. */
export function applyCreditPrices(text: string): boolean {
  if (!text) return false
  let parts: unknown
  try {
    parts = JSON.parse(text)
  } catch (error) {
    logError('credit_prices: not JSON, every compiled price kept', error)
    return false
  }
  if (!isJsonObject(parts)) {
    reject('credit_prices', 'not a JSON object, every compiled price kept', parts)
    return false
  }

  let changed = false
  /** Takes over the usable ones of the values that have a price already. */
  const update = (
    part: string,
    values: Record<string, unknown>,
    known: Readonly<Record<string, number>>,
    boundsOf: (key: string) => Bounds,
    unknown: string,
  ): Record<string, number> => {
    const next = { ...known }
    for (const [key, value] of Object.entries(values)) {
      const path = `${part}.${key}`
      const { most, whole } = boundsOf(key)
      const isPrice = typeof value === 'number' && value >= 1 && value <= most && (!whole || Number.isInteger(value))
      if (!Object.hasOwn(known, key)) reject(path, unknown, value)
      else if (!isPrice) reject(path, `not a ${whole ? 'whole ' : ''}number from 1 to ${most}`, value)
      else if (value !== known[key]) {
        next[key] = value
        changed = true
      }
    }
    return next
  }

  const prices = aiPrices()
  for (const [part, values] of Object.entries(parts)) {
    if (!isJsonObject(values)) reject(part, 'not a JSON object', values)
    else if (part === 'features') {
      const old = appRegistry().creditPrices
      const known = Object.fromEntries(Object.entries(old).map(([kind, price]) => [kind, price.price]))
      const next = update(part, values, known, () => amount, 'not a feature this app prices')
      appRegistry().creditPrices = Object.fromEntries(
        Object.entries(old).map(([kind, price]) => [kind, { ...price, price: next[kind]! }]),
      )
    } else if (part === 'aiEditPerSec') {
      const perSecond = update(part, values, prices.value.perSecond, () => rate, 'not a model this app rates')
      prices.value = { ...prices.value, perSecond }
    } else if (part === 'aiCreate') {
      const { image2k, videoAudio } = prices.value
      const next = update(part, values, { image2k, videoAudio }, () => amount, 'unknown price')
      prices.value = { ...prices.value, ...next }
    } else if (part === 'aiChat') {
      const { imagesOnly, videoPerSec } = prices.value
      const boundsOf = (key: string) => (key === 'videoPerSec' ? rate : amount)
      const next = update(part, values, { imagesOnly, videoPerSec }, boundsOf, 'unknown price')
      prices.value = { ...prices.value, ...next }
    } else reject(part, 'unknown part', values)
  }
  // Whoever shows the price of a kind listens here as well.
  if (changed) prices.value = { ...prices.value }
  return changed
}

const reject = (path: string, reason: string, value: unknown): void =>
  logError(
    `credit_prices: ${path} ignored, compiled price kept`,
    new TypeError(`${path}: ${reason} (${JSON.stringify(value)})`),
  )
