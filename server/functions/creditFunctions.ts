import type { Accounts, Body } from '@server/accounts/accounts'
import type { AccountTable } from '@server/accounts/accountTable'
import type { Caller } from '@server/accounts/tokens'
import type { Database } from '@server/database'
import type { Documents } from '@server/documents/documents'
import { balanceOf, balances, type Charge, withCharge } from '@server/functions/credits'
import type { Jobs } from '@server/jobs/jobs'
import { PlatformError } from '@/platform/errors'

interface Needs {
  database: Pick<Database, 'transact'>
  documents: Pick<Documents, 'read' | 'write' | 'patch'>
  accounts: Pick<Accounts, 'anonymousUid' | 'customToken'>
  table: Pick<AccountTable, 'claimGift' | 'markMerged'> & { byReferralCode(code: string): { uid: string } | undefined }
  jobs: Pick<Jobs, 'handOver'>
  configValue(name: string): number
  /** The gift that every new account begins with. */
  startCredits: number
  /** Web-funnel codes with the address that each one signs in. */
  funnelCodes: Record<string, string>
}

/** Everything that gives credits to an account or moves them. */
export function creditFunctions(needs: Needs): Record<string, (caller: Caller, body: Body) => unknown> {
  const { database, documents, accounts, table, jobs, configValue, startCredits } = needs
  const credit = (uid: string) => documents.read(`userCredit/${uid}`) ?? {}
  const give = (uid: string, amounts: Charge) =>
    documents.write(`userCredit/${uid}`, withCharge(credit(uid), amounts, 1))

  return {
    /** The anonymous account is left empty, so a repeat moves nothing. Its jobs and their results come along. */
    user_credit_merge(caller, { anonymousIdToken }) {
      const from = accounts.anonymousUid(anonymousIdToken)
      if (from === caller.uid) throw new PlatformError('invalid-argument', 'An account cannot be merged into itself')
      database.transact(() => {
        const held: Charge = Object.fromEntries(balances.map((name) => [name, balanceOf(credit(from), name)]))
        // The caller had a start gift too. With the guest's on top, signing out and in again would make credits.
        give(caller.uid, { ...held, pro_gift: Math.max(0, held.pro_gift! - startCredits) })
        documents.write(`userCredit/${from}`, withCharge(credit(from), held, -1))
        jobs.handOver(from, caller.uid)
        table.markMerged(from, caller.uid)
      })
      return {}
    },

    grant_welcome_credits(caller) {
      const amount = configValue('signup_free_credits')
      if (caller.anonymous || amount < 1) return { granted: false }
      return database.transact(() => {
        if (!table.claimGift(caller.uid)) return { granted: false }
        give(caller.uid, { pro_gift: amount })
        return { granted: true, creditsEarned: amount }
      })
    },

    referral_redeem(caller, { code }) {
      if (caller.anonymous) throw new PlatformError('permission-denied', 'Sign in with an account of your own first')
      const owner = table.byReferralCode(String(code).trim().toUpperCase())?.uid
      if (!owner || owner === caller.uid)
        throw new PlatformError('invalid-argument', 'This is not the code of somebody else')
      return database.transact(() => {
        if (credit(caller.uid).hasRedeemed === true)
          throw new PlatformError('already-exists', 'This account has redeemed a code before')
        const redemptions = Number(credit(owner).referralCount ?? 0)
        if (redemptions >= configValue('referralMaxRedemptions'))
          throw new PlatformError('resource-exhausted', 'This code was redeemed as often as it can be')
        const earned = configValue('referralCreditsPerReferee')
        give(owner, { pro_referral: configValue('referralCreditsPerReferral') })
        documents.patch(`userCredit/${owner}`, { referralCount: redemptions + 1 })
        give(caller.uid, { pro_referral: earned })
        documents.patch(`userCredit/${caller.uid}`, { hasRedeemed: true })
        return { creditsEarned: earned }
      })
    },

    webfunnel_verify_code(_caller, { code }) {
      const known = String(code)
      if (!Object.hasOwn(needs.funnelCodes, known)) return { success: false }
      return { success: true, ...accounts.customToken(needs.funnelCodes[known]!) }
    },
  }
}
