/*
 * Builds the table of callable functions that give, take or move credits, each of which gets the
 * caller and the body of the request. Refusals are thrown as PlatformError. The wallet keeps the
 * balances, while small documents below userCredit remember confirmed steps and the last
 * advertisement, so that a repeat neither pays nor costs twice. Where a check decides on a change
 * of balance, both mostly run inside one transaction, since a second request could otherwise slip
 * in between them.
 */
import type { Accounts, Body } from '@server/accounts/accounts'
import type { AccountTable } from '@server/accounts/accountTable'
import { handOverProfile } from '@server/accounts/guestProfile'
import type { Caller } from '@server/accounts/tokens'
import type { Database } from '@server/database'
import type { Documents } from '@server/documents/documents'
import { balanceOf, balances } from '@server/functions/credits'
import { priceOf } from '@server/functions/prices'
import type { Wallet } from '@server/functions/wallet'
import type { Jobs } from '@server/jobs/jobs'
import { numberOf, textOf } from '@server/values'
import { newDocumentId } from '@/platform/cloud/documents'
import { PlatformError } from '@/platform/errors'

/** What watching one advertisement gives, and how long it takes. */
const creditsOfAd = 2
const shortestViewMs = 5000

interface Needs {
  /**
   * This has to be the database that the other parts write to, else transact would not hold their
   * changes together.
   */
  database: Pick<Database, 'transact'>
  documents: Pick<Documents, 'pathsOf' | 'read' | 'write'>
  accounts: Pick<Accounts, 'anonymousUid' | 'customToken'>
  table: Pick<AccountTable, 'claimGift' | 'markMerged'> & {
    byReferralCode(code: string): { uid: string } | undefined
    hasShownMailbox(uid: string): boolean
  }
  jobs: Pick<Jobs, 'handOver' | 'cancel'>
  wallet: Wallet
  /** The remote configuration. */
  config: Readonly<Record<string, string>>
  isTester(uid: string): boolean
  /** Web-funnel codes with the address that each one signs in. */
  funnelCodes: Record<string, string>
}

/** Everything that gives credits to an account, takes them or moves them, beside the jobs themselves. */
export function creditFunctions(needs: Needs): Record<string, (caller: Caller, body: Body) => unknown> {
  const { database, documents, accounts, table, jobs, wallet, config } = needs
  // Names read without a usual value are those that the remote configuration has built in.
  const configValue = (name: string, usual?: number) => numberOf(config, name, usual)
  const adPath = (uid: string) => `userCredit/${uid}/ads/last`

  return {
    /** The anonymous account is left empty, so a repeat moves nothing. Its jobs, results and profile come along. */
    user_credit_merge(caller, { anonymousIdToken }) {
      // The guest is named by its token and not by a uid, so only somebody who holds that token
      // can empty it.
      const from = accounts.anonymousUid(anonymousIdToken)
      if (from === caller.uid) throw new PlatformError('invalid-argument', 'An account cannot be merged into itself')
      // Credits, jobs, profile and the mark move together, so a fault halfway cannot leave the
      // credits with one account and the jobs with the other.
      database.transact(() => {
        wallet.merge(from, caller.uid)
        jobs.handOver(from, caller.uid)
        handOverProfile(documents, from, caller.uid)
        table.markMerged(from, caller.uid)
      })
      return {}
    },

    job_cancel({ uid }, { id }) {
      jobs.cancel(uid, textOf(id))
      return {}
    },

    /** What the editor takes when a step is confirmed or saved. Whoever got no answer asks again and pays once. */
    credits_spend({ uid }, { kind, step }) {
      const price = priceOf(kind, config)
      // The step becomes the last part of a document path, so slashes and dots are kept out: "a-1"
      // passes, "../x" does not.
      if (typeof step !== 'string' || !/^[\w-]{1,100}$/.test(step))
        throw new PlatformError('invalid-argument', 'A step is named by up to 100 letters, digits, "-" and "_"')
      const path = `userCredit/${uid}/steps/${step}`
      return database.transact(() => {
        const before = documents.read(path)
        // A repeat answers with the amount taken the first time, even if the price has changed
        // since.
        if (before) return { spent: before.spent }
        if (!wallet.take(uid, price)) throw new PlatformError('resource-exhausted', 'There are not enough credits')
        // Written only after the credits were taken: a step refused for want of credits leaves no
        // record and can be tried again.
        documents.write(path, { spent: price })
        return { spent: price }
      })
    },

    /** Avatars bring credits, everything else free photos. */
    onboarding_gift({ uid }, { feature }) {
      return database.transact(() => {
        // The presence of the field counts and not its value, since a gift of free photos records
        // 0 credits.
        if ('onboardingGift' in wallet.read(uid)) return {}
        const isAvatar = feature === 'avatar'
        const credits = isAvatar ? configValue('onb_avatar_gift_credits', 300) : 0
        const freePhotos = isAvatar ? 0 : configValue('onb_free_ai_photo', 3)
        wallet.give(uid, { pro_gift: credits, freePhotos })
        wallet.change(uid, { onboardingGift: credits })
        return isAvatar ? { credits } : { freePhotos }
      })
    },

    /** Only the last one that was begun can be rewarded. */
    ad_begin({ uid }) {
      const day = new Date().toISOString().slice(0, 10)
      const last = documents.read(adPath(uid))
      // The count goes on within one UTC day and starts at 0 on the next. It is carried into the
      // new record, or every new view would reset the daily limit.
      const rewards = last?.day === day ? balanceOf(last, 'rewards') : 0
      // Configuration values are texts, so a plain true in the operator's file arrives here as
      // 'true'.
      if (config.is_rewarded_ads !== 'true') throw new PlatformError('permission-denied', 'There is nothing to watch')
      if (rewards >= configValue('rewarded_ad_max_per_day', 10_000))
        throw new PlatformError('resource-exhausted', 'That was all for today')
      const view = newDocumentId()
      documents.write(adPath(uid), { view, day, rewards, begunMs: Date.now() })
      return { view }
    },

    ad_reward({ uid }, { view }) {
      return database.transact(() => {
        const last = documents.read(adPath(uid))
        // A rewarded view is stored as null, so the first test keeps a request with view null from
        // matching it.
        if (!last?.view || last.view !== view)
          throw new PlatformError('permission-denied', 'This view was not begun here, or it was rewarded before')
        if (Date.now() - balanceOf(last, 'begunMs') < shortestViewMs)
          throw new PlatformError('invalid-argument', 'Nobody has seen all of this yet')
        // Clearing the view in the transaction that gives the credits makes each view pay once.
        documents.write(adPath(uid), { ...last, view: null, rewards: balanceOf(last, 'rewards') + 1 })
        wallet.give(uid, { pro_adReward: creditsOfAd })
        return { creditsEarned: creditsOfAd }
      })
    },

    credits_set({ uid }, { source, value }) {
      if (!needs.isTester(uid)) throw new PlatformError('permission-denied', 'Only testers set their own credits')
      // Only names in the list of balances can be set, so "gift" finds pro_gift while a counter
      // such as referralCount stays out of reach.
      const name = balances.find((one) => one === `pro_${textOf(source)}`)
      if (!name || !Number.isSafeInteger(value))
        throw new PlatformError('invalid-argument', 'A source of credits and a whole number are needed')
      wallet.change(uid, { [name]: value as number })
      return {}
    },

    grant_welcome_credits(caller) {
      const amount = configValue('signup_free_credits')
      // With an amount below 1 nothing is claimed, so the account can still have its gift once the
      // amount is raised.
      if (caller.anonymous || amount < 1) return { granted: false }
      return database.transact(() => {
        if (!table.claimGift(caller.uid)) return { granted: false }
        wallet.give(caller.uid, { pro_gift: amount })
        return { granted: true, creditsEarned: amount }
      })
    },

    referral_redeem(caller, { code }) {
      if (caller.anonymous) throw new PlatformError('permission-denied', 'Sign in with an account of your own first')
      const named = table.byReferralCode(textOf(code).trim().toUpperCase())?.uid
      // The code of a guest who has been merged leads on to the account that holds its wallet now.
      // Comparing after this step also refuses people the codes of their own former guests.
      const owner = named && wallet.holderOf(named)
      if (!owner || owner === caller.uid)
        throw new PlatformError('invalid-argument', 'This is not the code of somebody else')
      // Else one person would be any number of friends.
      if (!table.hasShownMailbox(caller.uid))
        throw new PlatformError('unverified-email', 'Open a link that was sent to your address first')
      return database.transact(() => {
        if (wallet.read(caller.uid).hasRedeemed === true)
          throw new PlatformError('already-exists', 'This account has redeemed a code before')
        // The count belongs to the holder, so codes that came together by merging share one limit.
        // With the built-in 10, the redemption that finds 10 is refused.
        const redemptions = balanceOf(wallet.read(owner), 'referralCount')
        if (redemptions >= configValue('referralMaxRedemptions'))
          throw new PlatformError('resource-exhausted', 'This code was redeemed as often as it can be')
        const earned = configValue('referralCreditsPerReferee')
        // With the built-in values the owner gets 10 and the caller 5.
        wallet.give(owner, { pro_referral: configValue('referralCreditsPerReferral') })
        wallet.change(owner, { referralCount: redemptions + 1 })
        wallet.give(caller.uid, { pro_referral: earned })
        wallet.change(caller.uid, { hasRedeemed: true })
        return { creditsEarned: earned }
      })
    },

    webfunnel_verify_code(_caller, { code }) {
      const known = textOf(code)
      // Only the table's own entries count; a code like "constructor" would otherwise find
      // something inherited.
      if (!Object.hasOwn(needs.funnelCodes, known)) return { success: false }
      return { success: true, ...accounts.customToken(needs.funnelCodes[known]!) }
    },
  }
}
