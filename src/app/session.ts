import { platform, service } from '@/app/environment'
import type { User } from '@/platform/cloud/auth'
import type { Value } from '@/platform/notifier'

/** The signed-in person as a value to listen to; everybody begins with an anonymous account. */
export const currentUser = (): Value<User | null> => platform().cloud.auth.user

/** Whoever signed up or in; null while the account is anonymous. */
export function registeredUser(): User | null {
  const user = currentUser().value
  return user?.isAnonymous === false ? user : null
}

/** How somebody gets an account before the backend is asked for anything. The accounts enter their way at the start. */
export const signIn = service(() => ({ ensure: async (): Promise<void> => {} }))
