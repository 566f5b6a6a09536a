/*
 * Builds the host side that a cloud needs, with preferences in a Map and a device that starts out
 * resumed and online.
 */
import type { CloudHost } from '@/platform/cloud/cloud'
import { Notifier, ValueNotifier } from '@/platform/notifier'
import type { Preference, Preferences } from '@/platform/preferences'

export function memoryPreferences(): Preferences {
  const values = new Map<string, Preference>()
  return {
    get: (key) => values.get(key),
    set: (key, value) => void values.set(key, value),
    remove: (key) => void values.delete(key),
    keys: () => [...values.keys()],
  }
}

/**
 * The default is evaluated on each call, so two hosts share preferences only when the same ones
 * are passed in.
 */
export function memoryCloudHost(preferences = memoryPreferences()): CloudHost {
  return {
    preferences,
    notices: { show: async () => true, cancel: async () => {} },
    device: {
      lifecycle: new ValueNotifier<'resumed' | 'hidden' | 'detached'>('resumed'),
      online: new ValueNotifier(true),
      links: new Notifier<string>(),
      firstLink: null,
    },
  }
}
