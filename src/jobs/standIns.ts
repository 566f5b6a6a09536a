import { projectStore } from '@/app/storage/timedPrefsCache'

/** Results that only stand in for what was asked: pages say so for as long as the file is there. */
const key = 'standInResults'
const kept = 500

export const isStandInResult = (path: string): boolean =>
  projectStore().readCachedTyped(key, 'texts')?.includes(path.replace(/^\//, '')) ?? false

export function markStandIn(path: string): Promise<void> {
  const others = (projectStore().readShared(key, 'texts') ?? []).filter((one) => one !== path)
  return projectStore().writeStored(key, [...others, path].slice(-kept))
}
