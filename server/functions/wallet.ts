import type { Documents } from '@server/documents/documents'
import { balanceOf, balances, type Charge, chargeFor, withCharge } from '@server/functions/credits'
import type { WireMap } from '@/platform/cloud/wire'

/** What was taken, and from whom: a job can change hands before it gives something back. */
export type Payment = Charge & { payer: string }

export type Wallet = ReturnType<typeof openWallet>

interface Needs {
  documents: Pick<Documents, 'read' | 'write'>
  /** The account that this one was merged into. */
  mergedInto(uid: string): string | null
  /** The gift that every new account begins with. */
  startCredits: number
}

/** The only way to anybody's credits. Every step belongs to the transaction of its caller. */
export function openWallet({ documents, mergedInto, startCredits }: Needs) {
  const read = (uid: string): WireMap => documents.read(`userCredit/${uid}`) ?? {}
  const change = (uid: string, fields: WireMap) => documents.write(`userCredit/${uid}`, { ...read(uid), ...fields })
  const give = (uid: string, amounts: Charge) => change(uid, withCharge(read(uid), amounts, 1))

  /**
   * Moves everything but the gifts that both accounts were given: with the guest's on top, signing out and in again
   * would make credits. What comes back to the guest later moves by the same count.
   */
  const merge = (from: string, into: string): void => {
    const guest = read(from)
    const held: Charge = Object.fromEntries([...balances, 'freePhotos'].map((name) => [name, balanceOf(guest, name)]))
    const isFirstGift = 'onboardingGift' in guest && !('onboardingGift' in read(into))
    const bound = startCredits + (isFirstGift ? 0 : balanceOf(guest, 'onboardingGift')) - balanceOf(guest, 'leftBehind')
    const left = Math.max(0, Math.min(held.pro_gift!, bound))
    give(into, { ...held, pro_gift: Math.max(0, held.pro_gift! - left), freePhotos: isFirstGift ? held.freePhotos : 0 })
    if (isFirstGift) change(into, { onboardingGift: balanceOf(guest, 'onboardingGift') })
    change(from, {
      ...withCharge(guest, held, -1),
      leftBehind: balanceOf(guest, 'leftBehind') + left,
      ...(isFirstGift ? { onboardingGift: 0 } : {}),
    })
  }

  return {
    read,
    change,
    give,
    merge,

    hasFreePhoto: (uid: string): boolean => balanceOf(read(uid), 'freePhotos') > 0,

    /** Null when the balances do not cover the price. */
    take(uid: string, price: number, mayBeFree = false): Payment | null {
      const credit = read(uid)
      const charge = mayBeFree && balanceOf(credit, 'freePhotos') > 0 ? { freePhotos: 1 } : chargeFor(credit, price)
      if (charge && Object.keys(charge).length) change(uid, withCharge(credit, charge, -1))
      return charge && { ...charge, payer: uid }
    },

    giveBack({ payer, ...charge }: Payment): void {
      if (!documents.read(`userCredit/${payer}`)) return // the account was deleted
      give(payer, charge)
      const seen = new Set([payer])
      for (let from = payer, into = mergedInto(from); into && !seen.has(into); into = mergedInto(from)) {
        merge(from, into)
        seen.add(into)
        from = into
      }
    },
  }
}
