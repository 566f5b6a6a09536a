import { isJsonObject } from '@/app/json'
import { PlatformError } from '@/platform/errors'
import { creditPrices } from '@/startup/appConfig'

const most = 100_000

/** What a kind costs here: the price that "credit_prices" of the remote configuration gives it, else the app's own. */
export function priceOf(kind: unknown, config: Readonly<Record<string, string>>): number {
  const known = Object.entries(creditPrices).find(([name]) => name === kind)?.[1]
  if (!known) throw new PlatformError('invalid-argument', 'This kind has no price')
  const own = configured(config.credit_prices)[kind as string]
  const isPrice = typeof own === 'number' && Number.isInteger(own) && own >= 1 && own <= most
  return isPrice ? own : known.price
}

function configured(text: string | undefined): Record<string, unknown> {
  try {
    const { features } = JSON.parse(text || '{}')
    return isJsonObject(features) ? features : {}
  } catch {
    return {} // the app tells about a text that cannot be read, and keeps its prices too
  }
}
