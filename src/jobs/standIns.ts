import { projectStore } from '@/app/storage/timedPrefsCache'
import type { Shortfall } from '@/jobs/generationJob'

/** Results that only stand in for what was asked: pages say so for as long as the file is there. */
const key = 'standInResults'
/** What some of them lack, by their path. */
const shortfallsKey = 'standInShortfalls'
const kept = 500

const plain = (path: string) => path.replace(/^\//, '')

export const isStandInResult = (path: string): boolean =>
  projectStore().readCachedTyped(key, 'texts')?.includes(plain(path)) ?? false

export const shortfallAt = (path: string): Shortfall | undefined =>
  projectStore().readCachedTyped(shortfallsKey, 'json')?.[plain(path)] as Shortfall | undefined

export async function markStandIn(path: string, shortfall?: Shortfall): Promise<void> {
  const others = (projectStore().readShared(key, 'texts') ?? []).filter((one) => one !== path)
  const all = [...others, path].slice(-kept)
  const known = { ...projectStore().readShared(shortfallsKey, 'json'), [path]: undefined }
  if (shortfall && (shortfall.missing.length || shortfall.drawing || shortfall.cropped))
    Object.assign(known, { [path]: shortfall })
  const still = Object.entries(known).filter(([one, value]) => value && all.includes(one))
  await projectStore().writeStored(shortfallsKey, Object.fromEntries(still))
  await projectStore().writeStored(key, all)
}
