import { PlatformError } from '@/platform/errors'
import { folderOf, isWithin, storagePath, trimPath } from '@/platform/filePaths'
import type { Entry, FileChange, Files } from '@/platform/files'
import { mediaTypeOf } from '@/platform/mediaType'
import { Notifier } from '@/platform/notifier'

/** What stands at a path after an operation; `null` when nothing does any more. */
export interface DiskChange {
  path: string
  entry: Entry | null
}

/** Where the bytes lie. Each operation answers what it changed; missing folders above need no mention. */
export interface Disk {
  file(path: string): Promise<Blob>
  look(paths: string[]): Promise<DiskChange[]>
  write(path: string, data: string | Uint8Array | Blob): Promise<DiskChange[]>
  makeFolder(path: string): Promise<DiskChange[]>
  copy(from: string, to: string): Promise<DiskChange[]>
  move(from: string, to: string): Promise<DiskChange[]>
  remove(path: string): Promise<DiskChange[]>
  isLasting(): Promise<boolean>
}

/** The files that came with the app. */
export interface BundledFiles {
  paths: readonly string[]
  url(path: string): string
  file(path: string): Promise<Blob>
}

const byPath = (a: Entry, b: Entry) => (a.path < b.path ? -1 : a.path > b.path ? 1 : 0)

/** Every path in memory, with the children of each folder. */
class FileIndex {
  readonly #entries = new Map<string, Entry>()
  readonly #children = new Map<string, Set<string>>([['', new Set()]])

  get(path: string): Entry | undefined {
    return this.#entries.get(path)
  }

  put(entry: Entry): void {
    const old = this.#entries.get(entry.path)
    this.#entries.set(entry.path, old?.folder && entry.folder && old.modifiedMs > entry.modifiedMs ? old : entry)
    if (entry.folder && !this.#children.has(entry.path)) this.#children.set(entry.path, new Set())
    if (!entry.path) return
    // A folder is as new as the newest file below it; the file system keeps no time of its own for folders.
    const folder = folderOf(entry.path)
    const above = this.#entries.get(folder)
    if (folder && !(above && above.modifiedMs >= entry.modifiedMs))
      this.put({ path: folder, folder: true, size: 0, modifiedMs: entry.modifiedMs })
    this.#children.get(folder)?.add(entry.path)
  }

  /** Forgets the path with all below it; answers what was forgotten. */
  drop(path: string): string[] {
    if (!this.#entries.has(path)) return []
    const below = [...(this.#children.get(path) ?? [])].flatMap((child) => this.drop(child))
    this.#entries.delete(path)
    this.#children.delete(path)
    this.#children.get(folderOf(path))?.delete(path)
    return [...below, path]
  }

  list(folder: string, deep: boolean): Entry[] {
    const found: Entry[] = []
    const collect = (path: string) => {
      for (const child of this.#children.get(path) ?? []) {
        found.push(this.#entries.get(child)!)
        if (deep) collect(child)
      }
    }
    collect(folder)
    return found.sort(byPath)
  }
}

/** The app's files: answers from an index in memory, keeps the bytes on a disk and tells every change. */
export class IndexedFiles implements Files {
  readonly changes = new Notifier<FileChange[]>()
  readonly #disk: Disk
  readonly #bundle: BundledFiles
  readonly #bundled: ReadonlySet<string>
  readonly #tellOthers: (changes: DiskChange[]) => void
  readonly #index = new FileIndex()
  readonly #urls = new Map<string, Promise<string>>()

  constructor(disk: Disk, bundle: BundledFiles, tellOthers: (changes: DiskChange[]) => void = () => {}) {
    this.#disk = disk
    this.#bundle = bundle
    this.#bundled = new Set(bundle.paths)
    this.#tellOthers = tellOthers
  }

  has(path: string): boolean {
    return this.#index.get(trimPath(path)) !== undefined
  }

  entry(path: string): Entry | null {
    return this.#index.get(trimPath(path)) ?? null
  }

  list(folder: string, deep = false): Entry[] {
    return this.#index.list(trimPath(folder), deep)
  }

  async blob(path: string): Promise<Blob> {
    const own = trimPath(path)
    const entry = this.#index.get(own)
    if (entry?.folder) throw new PlatformError('invalid-argument', `"${own}" is a folder`)
    if (!entry && this.#bundled.has(own)) return this.#bundle.file(own)
    if (!entry) throw new PlatformError('not-found', `There is no file "${own}"`)
    const file = await this.#disk.file(own)
    const type = mediaTypeOf(own)
    return type && file.type !== type ? file.slice(0, file.size, type) : file
  }

  async read(path: string): Promise<Uint8Array> {
    for (let attempt = 1; ; attempt++) {
      const blob = await this.blob(path)
      try {
        return new Uint8Array(await blob.arrayBuffer())
      } catch (error) {
        // The file was replaced between opening and reading: the new one holds what was asked for.
        if (attempt === 3) throw new PlatformError('failed', `"${path}" cannot be read`, { cause: error })
      }
    }
  }

  async url(path: string): Promise<string> {
    const own = trimPath(path)
    if (!this.#index.get(own) && this.#bundled.has(own)) return this.#bundle.url(own)
    const made = this.#urls.get(own) ?? this.blob(own).then((blob) => URL.createObjectURL(blob))
    this.#urls.set(own, made)
    made.catch(() => this.#urls.get(own) === made && this.#urls.delete(own))
    const url = await made
    // The file was replaced meanwhile, and this address is gone.
    return this.#urls.get(own) === made ? url : this.url(own)
  }

  async write(path: string, data: string | Uint8Array | Blob): Promise<void> {
    this.#enter(await this.#disk.write(storagePath(path), data))
  }

  async makeFolder(path: string): Promise<void> {
    const own = storagePath(path)
    if (!this.#index.get(own)?.folder) this.#enter(await this.#disk.makeFolder(own))
  }

  async copy(from: string, to: string): Promise<void> {
    const [source, target] = [storagePath(from), storagePath(to)]
    if (source !== target) this.#enter(await this.#disk.copy(source, outside(source, target)))
  }

  async move(from: string, to: string): Promise<void> {
    const [source, target] = [storagePath(from), storagePath(to)]
    if (source !== target) this.#enter(await this.#disk.move(source, outside(source, target)))
  }

  async remove(path: string): Promise<void> {
    this.#enter(await this.#disk.remove(storagePath(path)))
  }

  bundled(path: string): boolean {
    return this.#bundled.has(trimPath(path))
  }

  listBundled(folder: string): string[] {
    const own = trimPath(folder)
    return this.#bundle.paths.filter((path) => isWithin(path, own))
  }

  isLasting(): Promise<boolean> {
    return this.#disk.isLasting()
  }

  async refresh(paths: string[]): Promise<void> {
    this.#enter(await this.#disk.look(paths.map(storagePath)))
  }

  /** Enters what happened on the disk without this object: at the start, or in another tab. */
  takeIn(changes: DiskChange[]): void {
    const told = new Map<string, FileChange>()
    for (const { path, entry } of changes) {
      if (entry) this.#index.put(entry)
      const gone = entry ? [] : this.#index.drop(path)
      for (const one of entry ? [path] : gone) told.set(one, { path: one, kind: entry ? 'written' : 'removed' })
    }
    for (const path of told.keys()) {
      this.#urls.get(path)?.then(URL.revokeObjectURL, () => {})
      this.#urls.delete(path)
    }
    if (told.size) this.changes.notify([...told.values()])
  }

  #enter(changes: DiskChange[]): void {
    this.takeIn(changes)
    if (changes.length) this.#tellOthers(changes)
  }
}

function outside(source: string, target: string): string {
  if (isWithin(target, source))
    throw new PlatformError('invalid-argument', `"${source}" cannot be put into itself ("${target}")`)
  return target
}
