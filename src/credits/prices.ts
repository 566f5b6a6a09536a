import { service } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { logError } from '@/app/logging/log'
import { configureAndFetchRemoteConfig, remoteConfigString, whenRemoteConfigReady } from '@/app/storage/remoteConfig'
import { type CreditPrice, type Order, priceIn, priceListOf, withRemotePrices } from '@/credits/priceList'
import { watchFreePhotos } from '@/credits/wallet'
import { useValue, ValueNotifier } from '@/platform/notifier'

/** The prices in force. Whoever shows one draws again when they change. */
export const priceList = service(() => new ValueNotifier(priceListOf(appRegistry().tools.values())))

/** What something costs: the same for its button and for its job. */
export const priceOf = (order: Order): number => priceIn(priceList().value, order)

export const creditPriceFor = (kind: JobKind): CreditPrice =>
  priceList().value.kinds[kind] ?? { price: 0, moment: 'onApply' }

const priceText = (price: number): string => (price > 0 ? String(price) : '')

/** What a button says of a price, empty for what is free. `mayBeFree`: one of the free photos may pay for it. */
export const priceTextOf = (order: Order, mayBeFree = false): string =>
  mayBeFree && watchFreePhotos().value > 0 ? '' : priceText(priceOf(order))

/** The same for what is on the screen: it follows the remote configuration and the person's free photos. */
export function usePriceText(order: Order | null | undefined, mayBeFree = false): string {
  useValue(priceList())
  useValue(watchFreePhotos())
  return order ? priceTextOf(order, mayBeFree) : ''
}

/** Asks for the prices of today: the backend has others than those at hand. */
export async function refreshCreditPrices(): Promise<void> {
  if (await configureAndFetchRemoteConfig()) applyCreditPrices(remoteConfigString('credit_prices', ''))
}

/** From the first remote values on, their prices count. */
export const watchCreditPrices = (): void =>
  whenRemoteConfigReady(() => applyCreditPrices(remoteConfigString('credit_prices', '')))

export function applyCreditPrices(text: string): void {
  priceList().value = withRemotePrices(priceList().value, text, (error) => logError(error.message, error))
}
