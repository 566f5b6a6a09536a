import { PlatformError } from '@/platform/errors'
import type { Preference, Preferences } from '@/platform/preferences'

// Libraries keep values of their own in the same place.
const prefix = 'tavimo.'

/** Settings in the browser's local storage, one JSON value per key. A damaged value reads as unset. */
export const preferences: Preferences = {
  get(key) {
    try {
      const value: unknown = JSON.parse(localStorage.getItem(prefix + key) ?? 'null')
      return isPreference(value) ? value : undefined
    } catch {
      return undefined
    }
  },
  set(key, value) {
    try {
      localStorage.setItem(prefix + key, JSON.stringify(value))
    } catch (cause) {
      const full = cause instanceof DOMException && cause.name === 'QuotaExceededError'
      throw new PlatformError(full ? 'no-space' : 'failed', `The setting "${key}" cannot be stored`, { cause })
    }
  },
  remove(key) {
    localStorage.removeItem(prefix + key)
  },
  keys() {
    return Object.keys(localStorage)
      .filter((key) => key.startsWith(prefix))
      .map((key) => key.slice(prefix.length))
  },
}

const isPreference = (value: unknown): value is Preference =>
  ['string', 'number', 'boolean'].includes(typeof value) ||
  (Array.isArray(value) && value.every((one) => typeof one === 'string'))
