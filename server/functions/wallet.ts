import type { Documents } from '@server/documents/documents'
import { balanceOf, balances, type Charge, chargeFor, withCharge } from '@server/functions/credits'
import { isMap, type WireMap } from '@/platform/cloud/wire'

/** What was taken, and from whom: a job can change hands before it gives something back. */
export type Payment = Charge & { payer: string }

export type Wallet = ReturnType<typeof openWallet>

interface Needs {
  documents: Pick<Documents, 'read' | 'write'>
  /** The account that this one was merged into. */
  mergedInto(uid: string): string | null
  /** The gift that every new account begins with. */
  startCredits: number
  /** How many friends count, and what each of them earns. */
  referrals: { most: number; credits: number }
}

type Amount = keyof Charge
const everything: readonly Amount[] = [...balances, 'freePhotos']
/** More free photos than anybody was given. */
const allPhotos = 1_000_000

/** The only way to anybody's credits. Every step belongs to the transaction of its caller. */
export function openWallet({ documents, mergedInto, startCredits, referrals }: Needs) {
  const read = (uid: string): WireMap => documents.read(`userCredit/${uid}`) ?? {}
  const change = (uid: string, fields: WireMap) => documents.write(`userCredit/${uid}`, { ...read(uid), ...fields })
  const give = (uid: string, amounts: Charge) => change(uid, withCharge(read(uid), amounts, 1))

  /** Takes gifts away that somebody had before. What is spent already is owed: it goes off what comes back later. */
  const withhold = (uid: string, gifts: Charge): void => {
    const credit = read(uid)
    const held = (name: Amount) => Math.min(Math.max(0, balanceOf(credit, name)), gifts[name] ?? 0)
    const owed = Object.fromEntries(everything.map((name) => [name, (gifts[name] ?? 0) - held(name)]))
    const taken = Object.fromEntries(everything.map((name) => [name, held(name)]))
    change(uid, { ...withCharge(credit, taken, -1), owed })
  }

  /** Where the credits of a guest went when they signed in. */
  const holderOf = (uid: string): string => {
    const seen = new Set([uid])
    for (let into = mergedInto(uid); into && !seen.has(into); into = mergedInto(into)) seen.add(into)
    return [...seen].at(-1)!
  }

  /** What was taken comes back to whoever has the payer's credits now, less what the payer owes. */
  const giveBack = ({ payer, ...charge }: Payment): void => {
    const credit = documents.read(`userCredit/${payer}`)
    const holder = holderOf(payer)
    if (!credit || !documents.read(`userCredit/${holder}`)) return // the account was deleted
    const owed = isMap(credit.owed) ? credit.owed : {}
    const kept = Object.fromEntries(
      Object.entries(charge).map(([name, amount]) => [name, Math.min(amount, balanceOf(owed, name))]),
    )
    if (Object.values(kept).some(Boolean)) change(payer, { owed: withCharge(owed, kept, -1) })
    give(holder, withCharge(charge, kept, -1))
  }

  return {
    read,
    change,
    give,
    holderOf,

    /**
     * Moves everything but the gifts that both accounts were given, and friends beyond those that count for one person:
     * with the guest's on top, signing out and in again would make credits.
     */
    merge(from: string, into: string): void {
      const [guest, account] = [read(from), read(into)]
      const isFirst = !('owed' in guest) // the app may ask again, and later gains come along as they are
      const isFirstGift = isFirst && 'onboardingGift' in guest && !('onboardingGift' in account)
      const known = balanceOf(account, 'referralCount')
      const friends = Math.min(balanceOf(guest, 'referralCount'), Math.max(0, referrals.most - known))
      if (isFirst)
        withhold(from, {
          pro_gift: startCredits + (isFirstGift ? 0 : balanceOf(guest, 'onboardingGift')),
          pro_referral: (balanceOf(guest, 'referralCount') - friends) * referrals.credits,
          freePhotos: isFirstGift ? 0 : allPhotos,
        })
      const left = read(from)
      const moved = Object.fromEntries(everything.map((name) => [name, balanceOf(left, name)]))
      give(into, moved)
      change(into, { referralCount: known + friends })
      if (isFirstGift) change(into, { onboardingGift: balanceOf(guest, 'onboardingGift') })
      // Whoever goes on as this guest gets no other gift.
      change(from, { ...withCharge(left, moved, -1), referralCount: 0, onboardingGift: 0 })
    },

    /** For an account whose address has had its gifts before. */
    withholdGifts(uid: string): void {
      const gift = balanceOf(read(uid), 'onboardingGift')
      withhold(uid, { pro_gift: startCredits + gift, freePhotos: allPhotos })
      change(uid, { onboardingGift: gift, hasRedeemed: true })
    },

    hasFreePhoto: (uid: string): boolean => balanceOf(read(uid), 'freePhotos') > 0,

    /** Null when the balances do not cover the price. */
    take(uid: string, price: number, mayBeFree = false): Payment | null {
      const credit = read(uid)
      const isFree = mayBeFree && price > 0 && balanceOf(credit, 'freePhotos') > 0
      const charge = isFree ? { freePhotos: 1 } : chargeFor(credit, price)
      if (charge && Object.keys(charge).length) change(uid, withCharge(credit, charge, -1))
      return charge && { ...charge, payer: uid }
    },

    giveBack,

    /** Gives back what was taken beyond a price, in the order that keeps what is spent first. */
    giveBackMore({ payer, ...charge }: Payment, price: number): void {
      const { freePhotos: _, ...credits } = charge
      const kept = chargeFor(credits, price)
      if (kept) giveBack({ ...withCharge(credits, kept, -1), payer })
    },
  }
}
