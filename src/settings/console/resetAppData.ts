/*
 * Empties the cached stores, the settings, the session and the files one after another, and
 * gathers the names of the steps that failed. A failed step is logged and the next one still runs,
 * so one busy folder does not keep the rest.
 */
import { authService } from '@/accounts/authService'
import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import {
  debugSettings,
  notificationStore,
  projectStore,
  rawFlags,
  runtimeStore,
  syncCache,
  userCreditStore,
  userPreferences,
  usersStore,
} from '@/app/storage/timedPrefsCache'

/** Forgets everything on this device. What belongs to the account stays with it. Answers what could not be done. */
export async function clearAppData(): Promise<string[]> {
  const left: string[] = []
  const step = async (name: string, work: () => unknown) => {
    try {
      // Awaited inside the try, so a rejected promise is caught just like an error thrown at once.
      await work()
    } catch (error) {
      logError(`Failed to clear ${name} during reset`, error)
      left.push(name)
    }
  }
  for (const store of [userCreditStore(), usersStore()]) store.forgetAll()
  const stores = { runtimeStore, userPreferences, projectStore, rawFlags, syncCache, notificationStore, debugSettings }
  for (const store of Object.values(stores)) await step(`the settings "${store().namespace}"`, () => store().clear())
  await step('the session', () => authService().signOut())
  const { files } = platform()
  for (const { path } of files.list('')) await step(`"${path}"`, () => files.remove(path))
  return left
}
