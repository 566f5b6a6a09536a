import type { JobKind } from '@/app/jobKind'
import type { ChargeMoment, Tool } from '@/app/tools'

export interface CreditPrice {
  readonly price: number
  readonly moment: ChargeMoment
}

/** Everything that prices are made of. The app and the backend each keep one list, with the same remote values in it. */
export interface PriceList {
  readonly kinds: { readonly [kind in JobKind]?: CreditPrice }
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

export const priceListOf = (tools: Iterable<Tool>): PriceList => ({
  kinds: Object.fromEntries(
    [...tools].flatMap(({ kind, price, charged: moment = 'onApply' }) => (price ? [[kind, { price, moment }]] : [])),
  ),
  image2k: 10,
  videoAudio: 20,
  imagesOnly: 15,
  videoPerSec: 20,
  perSecond: { 'gemini-omni': 20, 'pixverse-modify': 20, 'alibaba-happyhorse-1-0-video-edit': 20 },
})

/** What is asked for, as far as it decides the price. */
export interface Order {
  readonly kind: JobKind
  /** The catalogue item or template that is made; it names a price only where that differs from its kind's. */
  readonly item?: {
    readonly filePath?: string
    readonly credit?: number
    readonly creditPerSec?: number
    readonly model?: string
  }
  /** The length of the longest clip that is worked on. */
  readonly seconds?: number
  readonly resolution?: string
  readonly audio?: boolean
}

/** What a clip of this length costs with this model; `perSecond` replaces the model's price. */
export function perSecondCreditCost(model: string, seconds: number, perSecond: number | undefined, list: PriceList) {
  const rate = perSecond && perSecond > 0 ? perSecond : (list.perSecond[model] ?? 0)
  return Math.max(1, Math.ceil(rate * seconds))
}

/** What can be made with sound, and what in two sizes. */
const newFilms: readonly JobKind[] = ['textAnimate', 'imageAnimate', 'faceAnimate', 'bodyAnimate']
const newPictures: readonly JobKind[] = ['imageGenerate', 'avatar']

/** The one answer to what something costs: for the button, for the job, and for the backend that charges it. */
export function priceIn(list: PriceList, { kind, item, seconds = 0, resolution, audio }: Order): number {
  if (kind === 'aiChatEdit') return seconds > 0 ? Math.ceil(seconds * list.videoPerSec) : list.imagesOnly
  if (kind === 'aiVideoEdit' && seconds > 0)
    return perSecondCreditCost(item?.model ?? 'gemini-omni', seconds, item?.creditPerSec, list)
  const price = item?.credit ?? list.kinds[kind]?.price ?? 0
  if (price < 1) return 0
  if (newFilms.includes(kind) && audio) return price + list.videoAudio
  if (newPictures.includes(kind) && resolution === '2K') return price + list.image2k
  return price
}

interface Bounds {
  most: number
  whole: boolean
}
const amount: Bounds = { most: 100_000, whole: true }
const rate: Bounds = { most: 10_000, whole: false }

const isRecord = (value: unknown): value is Record<string, unknown> =>
  value !== null && typeof value === 'object' && !Array.isArray(value)

/** The list with the prices of a remote text in force; what cannot be used is reported and leaves its price as it is. */
export function withRemotePrices(list: PriceList, text: string, report: (error: Error) => void): PriceList {
  if (!text) return list
  const refuse = (path: string, reason: string, value: unknown) =>
    report(new TypeError(`credit_prices: ${path} ignored, compiled price kept: ${reason} (${JSON.stringify(value)})`))
  let parts: unknown
  try {
    parts = JSON.parse(text)
  } catch {
    parts = text
  }
  if (!isRecord(parts)) {
    refuse('everything', 'not a JSON object', parts)
    return list
  }

  /** Takes over the usable ones of the values that have a price already. */
  const updated = <K extends string>(
    part: string,
    values: Record<string, unknown>,
    known: Readonly<Record<K, number>>,
    boundsOf: (key: string) => Bounds,
    unknown: string,
  ): Record<K, number> => {
    const next: Record<K, number> = { ...known }
    for (const [key, value] of Object.entries(values)) {
      const path = `${part}.${key}`
      const { most, whole } = boundsOf(key)
      const isPrice = typeof value === 'number' && value >= 1 && value <= most && (!whole || Number.isInteger(value))
      if (!Object.hasOwn(known, key)) refuse(path, unknown, value)
      else if (!isPrice) refuse(path, `not a ${whole ? 'whole ' : ''}number from 1 to ${most}`, value)
      else next[key as K] = value
    }
    return next
  }

  let next = list
  for (const [part, values] of Object.entries(parts)) {
    if (!isRecord(values)) refuse(part, 'not a JSON object', values)
    else if (part === 'features') {
      const known = Object.fromEntries(Object.entries(next.kinds).map(([kind, { price }]) => [kind, price]))
      const prices = updated(part, values, known, () => amount, 'not a feature this app prices')
      const kinds = Object.entries(next.kinds).map(([kind, old]) => [kind, { ...old, price: prices[kind]! }])
      next = { ...next, kinds: Object.fromEntries(kinds) }
    } else if (part === 'aiEditPerSec') {
      next = { ...next, perSecond: updated(part, values, next.perSecond, () => rate, 'not a model this app rates') }
    } else if (part === 'aiCreate') {
      const { image2k, videoAudio } = next
      next = { ...next, ...updated(part, values, { image2k, videoAudio }, () => amount, 'unknown price') }
    } else if (part === 'aiChat') {
      const { imagesOnly, videoPerSec } = next
      const boundsOf = (key: string) => (key === 'videoPerSec' ? rate : amount)
      next = { ...next, ...updated(part, values, { imagesOnly, videoPerSec }, boundsOf, 'unknown price') }
    } else refuse(part, 'unknown part', values)
  }
  return next
}
