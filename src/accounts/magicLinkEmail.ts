import { userPreferences } from '@/app/storage/timedPrefsCache'

const key = 'magicLinkEmail'

/** Keeps the address that a sign-in link went to: the link itself does not tell it, and may open the app anew. */
export const rememberMagicLinkEmail = (email: string): Promise<void> =>
  userPreferences().writeStored(key, email.trim().toLowerCase())

/** The address that the last sign-in link went to. It is handed out once. */
export function takePendingMagicLinkEmail(): string | null {
  const email = userPreferences().readShared(key, 'text') ?? null
  if (email) void userPreferences().remove(key)
  return email
}
