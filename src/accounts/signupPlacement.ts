import { userPreferences } from '@/app/storage/timedPrefsCache'
import type { GateReason } from '@/gui_widgets/popups/signupViews'

/** Why and where somebody has begun to sign up by a mailed link, which may open the app anew. */
export interface SignupPlacement {
  reason: GateReason
  /** The part of the app that asked. */
  source: string
}

const key = 'signupPendingPlacement'
const reasons: readonly string[] = ['signIn', 'signUpFreeCredits', 'signUpRewarded'] satisfies GateReason[]

export const storeSignupPendingPlacement = (placement: SignupPlacement | null): Promise<void> =>
  placement
    ? userPreferences().writeStored(key, `${placement.reason}|${placement.source}`)
    : userPreferences().remove(key)

export function readSignupPendingPlacement(): SignupPlacement | null {
  const text = userPreferences().readShared(key, 'text')
  return text === undefined ? null : parseSignupPendingPlacement(text)
}

/** Reads a stored placement. An unknown reason counts as the free credits that everybody is offered. */
function parseSignupPendingPlacement(text: string): SignupPlacement {
  const bar = text.indexOf('|')
  const reason = text.slice(0, Math.max(bar, 0))
  return {
    reason: reasons.includes(reason) ? (reason as GateReason) : 'signUpFreeCredits',
    source: text.slice(bar + 1),
  }
}
