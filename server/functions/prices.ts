import type { JobKind } from '@/app/jobKind'
import { type PriceList, priceListOf, withRemotePrices } from '@/credits/priceList'
import { PlatformError } from '@/platform/errors'
import { allTools } from '@/startup/allTools'

/** The app's own prices with those of the remote configuration in force. */
export const priceListFor = (config: Readonly<Record<string, string>>): PriceList =>
  withRemotePrices(priceListOf(allTools), config.credit_prices ?? '', (error) => console.error(error.message))

/** What a kind costs that is paid when its result is kept. */
export function priceOf(kind: unknown, config: Readonly<Record<string, string>>): number {
  const { kinds } = priceListFor(config)
  const price = typeof kind === 'string' && Object.hasOwn(kinds, kind) ? kinds[kind as JobKind]?.price : undefined
  if (price === undefined) throw new PlatformError('invalid-argument', 'This kind has no price')
  return price
}
