import { platform, service } from '@/app/environment'
import { logError, logWarning } from '@/app/logging/log'
import { debugSettings } from '@/app/storage/timedPrefsCache'
import { ValueNotifier } from '@/platform/notifier'

export type ConfigValue = boolean | number | string
export type ConfigValues = Readonly<Record<string, ConfigValue>>

const ownDefaults: ConfigValues = {
  appTrackingVariant: 0,
  cameraVariant: 0,
  notificationVariant: 0,
  isEEA: false,
  isHardLogin: false,
  appMinVersion: '1.0.0',
  appCurrentVersion: '1.0.0',
  strictMode: false,
  referralMaxRedemptions: 10,
  referralCreditsPerReferral: 10,
  referralCreditsPerReferee: 5,
  credit_prices: '',
  admob_test_device_ids: '',
}

const overridesKey = 'remoteConfigOverrides'

/**
 * Values that can change without a new version. A read consults the overrides of the debug console, what was fetched,
 * the compiled defaults and the caller's default, and never fails.
 */
class RemoteConfigStore {
  /** True once values have been fetched; never false again. */
  readonly ready = new ValueNotifier(false)
  defaults: ConfigValues = ownDefaults

  /** Lays the defaults of the feature modules over the own ones. */
  addDefaults(more: ConfigValues): void {
    this.defaults = { ...this.defaults, ...more }
  }

  get fetchedValues(): Readonly<Record<string, string>> {
    return platform().cloud.config.value
  }

  get overrides(): Record<string, unknown> | undefined {
    return debugSettings().readCachedTyped(overridesKey, 'json')
  }

  read<T extends ConfigValue>(key: string, kind: 'number' | 'boolean' | 'string', fallback: T): T {
    try {
      const override = this.overrides?.[key]
      if (typeof override === kind) return override as T
      const fetched = this.fetchedValues[key]
      if (fetched !== undefined) return parseValue(fetched, kind) as T
      return (this.defaults[key] ?? fallback) as T
    } catch (error) {
      logError(`RemoteConfig=> can't get ${kind} for key: ${key}`, error)
      const value = this.defaults[key]
      return (typeof value === kind ? value : fallback) as T
    }
  }

  async fetch(): Promise<boolean> {
    try {
      // Throttled means that the values at hand are recent.
      if ((await platform().cloud.fetchConfig()) !== 'failure') this.ready.value = true
    } catch (error) {
      logWarning("RemoteConfig=> can't configure", error)
    }
    return this.ready.value
  }

  async setOverride(key: string, value: ConfigValue | null): Promise<void> {
    const { [key]: _old, ...others } = this.overrides ?? {}
    const next = value === null ? others : { ...others, [key]: value }
    if (Object.keys(next).length) await debugSettings().writeStored(overridesKey, next)
    else await debugSettings().remove(overridesKey)
  }
}

function parseValue(text: string, kind: 'number' | 'boolean' | 'string'): ConfigValue {
  if (kind === 'string') return text
  if (kind === 'boolean') return ['true', '1'].includes(text.toLowerCase())
  return /^[+-]?\d+$/.test(text.trim()) ? Number(text) : 0
}

export const remoteConfig = service(() => new RemoteConfigStore())

export const remoteConfigInt = (key: string, fallback = 0): number => remoteConfig().read(key, 'number', fallback)
export const remoteConfigBool = (key: string, fallback = false): boolean =>
  remoteConfig().read(key, 'boolean', fallback)
export const remoteConfigString = (key: string, fallback = 'null'): string =>
  remoteConfig().read(key, 'string', fallback)
export const remoteConfigDefault = (key: string): ConfigValue | undefined => remoteConfig().defaults[key]

/** The value in the type of its compiled default; without one, nothing. */
export function remoteConfigValueFor(key: string): ConfigValue | undefined {
  const value = remoteConfigDefault(key)
  if (value === undefined) return undefined
  return remoteConfig().read(key, typeof value as 'number' | 'boolean' | 'string', value)
}

export const readRemoteConfigOverrides = () => remoteConfig().overrides
export const hasRemoteConfigOverrides = (): boolean => Object.keys(remoteConfig().overrides ?? {}).length > 0
export const setRemoteConfigOverride = (key: string, value: ConfigValue | null) =>
  remoteConfig().setOverride(key, value)
export const clearRemoteConfigOverrides = () => debugSettings().remove(overridesKey)
export const configureAndFetchRemoteConfig = () => remoteConfig().fetch()

/** Asks again although values are there: maintenance may have ended. */
export async function refetchForMaintenance(): Promise<void> {
  await platform().cloud.fetchConfig()
}

/** Runs `callback` once, now or when the first values have arrived. */
export function whenRemoteConfigReady(callback: () => void): void {
  const { ready } = remoteConfig()
  if (ready.value) {
    callback()
    return
  }
  const stop = ready.listen(() => {
    stop()
    callback()
  })
}
