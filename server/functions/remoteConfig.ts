import { readFileSync } from 'node:fs'

/** The values that the server itself goes by, and what it can make; the app has its own defaults for everything else. */
const builtIn: Record<string, string> = {
  is_signin_active: 'true',
  signup_free_credits: '50',
  referralCreditsPerReferral: '10',
  referralCreditsPerReferee: '5',
  referralMaxRedemptions: '10',
  is_motion: 'true',
}

/** The remote configuration: what the operator's file says, over the built-in values. */
export function readRemoteConfig(file: string | null): Record<string, string> {
  if (!file) return builtIn
  const own = JSON.parse(readFileSync(file, 'utf8')) as Record<string, unknown>
  const texts = Object.entries(own).map(([key, value]) => [
    key,
    typeof value === 'string' ? value : JSON.stringify(value),
  ])
  return { ...builtIn, ...Object.fromEntries(texts) }
}
