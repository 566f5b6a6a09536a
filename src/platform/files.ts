import type { Notifier } from '@/platform/notifier'

export interface Entry {
  path: string
  folder: boolean
  size: number
  modifiedMs: number
}
export interface FileChange {
  path: string
  kind: 'written' | 'removed'
}
export interface Files {
  has(path: string): boolean // has, entry and list answer from the index in memory
  entry(path: string): Entry | null
  list(folder: string, deep?: boolean): Entry[] // sorted by path; a missing folder is empty
  blob(path: string): Promise<Blob> // blob, read and url fall back to the bundled file of that path; readable until it changes
  read(path: string): Promise<Uint8Array>
  url(path: string): Promise<string> // for <img> and <video>, until the file changes
  write(path: string, data: string | Uint8Array | Blob): Promise<void> // makes missing folders
  makeFolder(path: string): Promise<void>
  copy(from: string, to: string): Promise<void> // copy, move and remove take files and whole folders
  move(from: string, to: string): Promise<void>
  remove(path: string): Promise<void> // an absent one is fine
  bundled(path: string): boolean // from the asset list made at build time
  listBundled(folder: string): string[] // every file below the folder
  isLasting(): Promise<boolean> // false where they lie in memory, as in a private window, and go without a word
  refresh(paths: string[]): Promise<void> // for engines: enters what a worker wrote or removed there
  changes: Notifier<FileChange[]> // by engines and other tabs too
}

let lastTimeMs = 0

/** The clock, but never the same number twice: for every new name. */
export function nextTimeMs(): number {
  lastTimeMs = Math.max(Date.now(), lastTimeMs + 1)
  return lastTimeMs
}
