import { projectStore } from '@/app/storage/timedPrefsCache'

/** Results that only stand in for what was asked: pages say so for as long as the file is there. */
const key = 'standInResults'
const kept = 500

const read = (): readonly string[] => projectStore().readCachedTyped(key, 'texts') ?? []

export const isStandInResult = (path: string): boolean => read().includes(path.replace(/^\//, ''))

export const markStandIn = (path: string): Promise<void> =>
  projectStore().writeStored(key, [...read().filter((one) => one !== path), path].slice(-kept))
