import { nameOf, trimPath } from '@/platform/filePaths'
import type { Entry } from '@/platform/files'

const stemOf = (name: string) => name.split('.')[0]!
const isWhole = (text: string) => /^-?\d+$/.test(text)

/** Folders first; numbered names by their number, all others by their letters. */
export function compareBrowserEntries(one: Entry, other: Entry): number {
  if (one.folder !== other.folder) return one.folder ? -1 : 1
  const [a, b] = [nameOf(one.path), nameOf(other.path)]
  const difference = isWhole(stemOf(a)) && isWhole(stemOf(b)) ? Number(stemOf(a)) - Number(stemOf(b)) : 0
  return difference || (a < b ? -1 : a > b ? 1 : 0)
}

/** The folder around one; the first folder is empty and has none. */
export const parentOf = (folder: string): string => trimPath(folder).split('/').slice(0, -1).join('/')
