import { InsufficientCreditsError } from '@/app/errors'
import type { JobKind } from '@/app/jobKind'
import { creditPriceFor } from '@/credits/prices'
import { hasEnoughCredits } from '@/credits/wallet'

/**
 * Runs `action` when the balance covers the price. Only prices that are taken with the first result are asked for here;
 * the others are taken when the result is saved or confirmed.
 */
export async function runWithCreditCheck<T>(
  kind: JobKind,
  action: () => Promise<T>,
  price = creditPriceFor(kind),
): Promise<T> {
  if (price.moment === 'onApply' && !(await hasEnoughCredits(price.price)))
    throw new InsufficientCreditsError(kind, price.price)
  return action()
}
