import type { WireMap } from '@/platform/cloud/wire'

/** The balances of an account in the order in which they are spent. */
export const balances = ['pro_gift', 'pro_referral', 'pro_consumable', 'pro_subscription', 'pro_adReward'] as const
export type Balance = (typeof balances)[number]
/** Amounts by their source. A free photo is one too: it pays for a whole job. */
export type Charge = Partial<Record<Balance | 'freePhotos', number>>

export const newCreditDocument = (referralCode: string, gift: number): WireMap => ({
  ...Object.fromEntries(balances.map((name) => [name, 0])),
  pro_gift: gift,
  referralCount: 0,
  hasRedeemed: false,
  referralCode,
})

export const balanceOf = (credit: WireMap, name: string): number => {
  const value = credit[name]
  return typeof value === 'number' ? Math.trunc(value) : 0
}

/** What each balance pays of a price; null when they do not cover it together. */
export function chargeFor(credit: WireMap, price: number): Charge | null {
  if (balances.reduce((sum, name) => sum + balanceOf(credit, name), 0) < price) return null
  const charge: Charge = {}
  let left = price
  for (const name of balances) {
    const paid = Math.min(Math.max(0, balanceOf(credit, name)), left)
    if (paid > 0) charge[name] = paid
    left -= paid
  }
  return charge
}

/** The balances after a charge was taken (−1) or given back (1). */
export function withCharge(credit: WireMap, charge: Charge, direction: 1 | -1): WireMap {
  const changed = Object.entries(charge).map(([name, amount]) => [name, balanceOf(credit, name) + direction * amount])
  return { ...credit, ...Object.fromEntries(changed) }
}
