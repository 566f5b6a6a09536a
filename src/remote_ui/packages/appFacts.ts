import { runtimeStore } from '@/app/storage/timedPrefsCache'

const day = 86_400_000

/** The installed version as packages ask for it, "3.2.0+41"; nothing before the first start has stored it. */
export function readGateAppVersion(): string | null {
  const version = runtimeStore().readCachedTyped('appVersion', 'text')
  const build = runtimeStore().readCachedTyped('buildNumber', 'text')
  if (version === undefined) return null
  return build ? `${version}+${build}` : version
}

export interface AppUsageCounters {
  readonly runCount: number
  readonly saveCount: number
  readonly installAgeDays: number
}

export function readAppUsageCounters(now: Date): AppUsageCounters {
  const store = runtimeStore()
  const installed = store.readCachedTyped('appInstallTime', 'time') ?? now
  return {
    runCount: store.readCachedTyped('runCount', 'integer') ?? 0,
    saveCount: store.readCachedTyped('saveCount', 'integer') ?? 0,
    installAgeDays: Math.trunc((now.getTime() - installed.getTime()) / day),
  }
}
