import { service } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { logError } from '@/app/logging/log'
import { remoteConfigString, whenRemoteConfigReady } from '@/app/storage/remoteConfig'
import { type CreditPrice, type Order, priceIn, priceListOf, withRemotePrices } from '@/credits/priceList'
import { useValue, ValueNotifier } from '@/platform/notifier'

/** The prices in force. Whoever shows one draws again when they change. */
export const priceList = service(() => new ValueNotifier(priceListOf(appRegistry().tools.values())))

/** What something costs: the same for its button and for its job. */
export const priceOf = (order: Order): number => priceIn(priceList().value, order)

export const creditPriceFor = (kind: JobKind): CreditPrice =>
  priceList().value.kinds[kind] ?? { price: 0, moment: 'onApply' }

const priceText = (price: number): string => (price > 0 ? String(price) : '')

/** The price as a button shows it, empty for what is free; follows the remote configuration. */
export function usePriceText(order: Order | null | undefined): string {
  useValue(priceList())
  return order ? priceText(priceOf(order)) : ''
}

/** From the first remote values on, their prices count. */
export const watchCreditPrices = (): void =>
  whenRemoteConfigReady(() => applyCreditPrices(remoteConfigString('credit_prices', '')))

export function applyCreditPrices(text: string): void {
  priceList().value = withRemotePrices(priceList().value, text, (error) => logError(error.message, error))
}
