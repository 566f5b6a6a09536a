import { platform, service } from '@/app/environment'
import { UserFacingError } from '@/app/errors'
import { isJsonObject } from '@/app/json'
import { logError, logWarning } from '@/app/logging/log'
import { mediaKindOf, pathExtension } from '@/app/storage/mediaKind'
import {
  type EditRecordStack,
  editStack,
  editStackFromJson,
  editStackToJson,
  type VintageCamEditRecord,
} from '@/funnel_vintagecam/shots/editRecords'
import { textsOf } from '@/l10n/useTexts'
import { PlatformError } from '@/platform/errors'
import { nextTimeMs } from '@/platform/files'
import { JsonStore } from '@/storage/jsonStore'

/** The vintage camera's own gallery: captures, their rendered versions and their edits. */
export const galleryFolder = 'projects/gallery/'
const mediaFolder = `${galleryFolder}media/`

export type GalleryItemKind = 'photo' | 'video'

export interface GalleryItem {
  readonly id: string
  readonly capturedAt: Date
  readonly kind: GalleryItemKind
  readonly durationSec?: number
  readonly originalPath: string
  /** The version in force: a rendered one, or the original. */
  readonly currentPath: string
  readonly posterPath?: string
}

export class GalleryWriteError extends UserFacingError {
  override name = 'GalleryWriteError'
  get userMessage(): string {
    const { notEnoughSpace, couldNotSaveToYourGallery } = textsOf('common')
    const isFull = this.cause instanceof PlatformError && this.cause.code === 'no-space'
    return isFull ? notEnoughSpace : couldNotSaveToYourGallery
  }
}

/** What was captured, newest first. */
export const galleryStore = service(
  () =>
    new JsonStore<readonly GalleryItem[]>(`${galleryFolder}items.json`, {
      empty: [],
      read(json) {
        if (!Array.isArray(json)) throw new TypeError('The gallery file holds no list')
        return json.map(galleryItemFromJson)
      },
      recover: itemsOfMedia,
      print: (items) => JSON.stringify(items),
    }),
)

const readStacks = (json: unknown, damaged: (id: string, error: unknown) => void) =>
  new Map(
    Object.entries(isJsonObject(json) ? json : {}).flatMap(([id, stack]) => {
      if (!isJsonObject(stack)) return []
      try {
        return [[id, editStackFromJson(stack)] as const]
      } catch (error) {
        damaged(id, error)
        return []
      }
    }),
  )

/** The edits of each capture, by its id. A capture whose edits are damaged starts anew. */
export const galleryEditStore = service(
  () =>
    new JsonStore<ReadonlyMap<string, EditRecordStack>>(`${galleryFolder}edits.json`, {
      empty: new Map(),
      read: (json) => readStacks(json, (id, error) => logError(`The edits of item ${id} are damaged`, error)),
      recover: () => new Map(),
      print: (stacks) =>
        `{${[...stacks].map(([id, stack]) => `${JSON.stringify(id)}:${editStackToJson(stack)}`).join(',')}}`,
    }),
)

function galleryItemFromJson(json: unknown): GalleryItem {
  const { id, capturedAt, kind, durationSec, originalPath, currentPath, posterPath } = isJsonObject(json) ? json : {}
  const time = new Date(typeof capturedAt === 'string' ? capturedAt : Number.NaN)
  if (
    typeof id !== 'string' ||
    Number.isNaN(time.getTime()) ||
    (kind !== 'photo' && kind !== 'video') ||
    typeof originalPath !== 'string' ||
    typeof currentPath !== 'string'
  )
    throw new TypeError(`Not an item of the gallery: ${JSON.stringify(json)}`)
  return {
    id,
    capturedAt: time,
    kind,
    ...(typeof durationSec === 'number' && { durationSec }),
    originalPath,
    currentPath,
    ...(typeof posterPath === 'string' && { posterPath }),
  }
}

/** The list as the files tell it: each bears the id of its capture, which is the time at which it came in. */
function itemsOfMedia(): GalleryItem[] {
  const { files } = platform()
  const paths = files.list(mediaFolder).map(({ path }) => path)
  const posters = new Map(
    paths.flatMap((path) => {
      const [, id] = /\/(\d+)_poster[^/]*$/.exec(path) ?? []
      return id ? [[id, path] as const] : []
    }),
  )
  return paths
    .flatMap((path): GalleryItem[] => {
      const [, id] = /\/(\d+)\.[^/]+$/.exec(path) ?? []
      const kind = mediaKindOf(path) === 'video' ? 'video' : 'photo'
      const posterPath = id && posters.get(id)
      return id
        ? [
            {
              id,
              kind,
              capturedAt: new Date(Number(id)),
              originalPath: path,
              currentPath: path,
              ...(posterPath && { posterPath }),
            },
          ]
        : []
    })
    .sort((one, other) => Number(other.id) - Number(one.id))
}

export const loadGalleryItems = (): Promise<readonly GalleryItem[]> => galleryStore().load()

/** Runs a step that writes into the gallery; its failure has words for the person who took the picture. */
export async function guardGalleryWrite<T>(write: () => Promise<T>): Promise<T> {
  try {
    return await write()
  } catch (error) {
    logError('Gallery store write failed', error)
    throw new GalleryWriteError('The gallery could not be written', { cause: error })
  }
}

/** Changes the list of captures and writes it. */
export const writeGalleryItems = (
  change: (items: readonly GalleryItem[]) => readonly GalleryItem[],
): Promise<boolean> => guardGalleryWrite(() => galleryStore().update(change))

/** Changes one capture, if it is still there. */
export const updateGalleryItem = (id: string, change: Partial<GalleryItem>): Promise<boolean> =>
  writeGalleryItems((items) =>
    items.some((item) => item.id === id)
      ? items.map((item) => (item.id === id ? { ...item, ...change } : item))
      : items,
  )

/**
 * Changes the edits of one capture. The change gets none for a capture without edits; when it answers what it got,
 * nothing is written and the answer is false.
 */
export async function writeEditHistory(
  id: string,
  change: (stack: EditRecordStack | undefined) => EditRecordStack | undefined,
): Promise<boolean> {
  try {
    return await galleryEditStore().update((stacks) => {
      const old = stacks.get(id)
      const next = change(old)
      if (next === old) return stacks
      const changed = new Map(stacks)
      if (next) changed.set(id, next)
      else changed.delete(id)
      return changed
    })
  } catch (error) {
    logError(`Edit history write failed for item ${id}`, error)
    throw new GalleryWriteError(`The edits of item ${id} could not be written`, { cause: error })
  }
}

/** The edits of a capture; one that has none yet is plain. */
export const historyFor = async (id: string): Promise<EditRecordStack> =>
  (await galleryEditStore().load()).get(id) ?? editStack([])

/** Where the shot with this id lies, whether it is listed or not. */
export const galleryMediaPath = (id: string): string | undefined =>
  platform()
    .files.list(mediaFolder)
    .find(({ path }) => path.startsWith(`${mediaFolder}${id}.`))?.path

export const galleryVersionsDir = (id: string): string => `${galleryFolder}versions/${id}/`
export const galleryVersionPath = (id: string, hash: string): string => `${galleryVersionsDir(id)}${hash}.jpg`

interface Capture {
  /** Chosen before the shutter; a new one without it. */
  id?: string
  path: string
  kind: GalleryItemKind
  /** When it was taken; now without it. */
  capturedAt?: Date
  durationSec?: number
  poster?: string | null
  firstEdit?: VintageCamEditRecord | null
  /** The files become the gallery's own instead of being copied. */
  moves?: boolean
}

export const newGalleryItemId = (): string => String(nextTimeMs())

/** Enters a capture with its files and its first edit. All of it, or nothing and a `GalleryWriteError`. */
export async function addGalleryItem(capture: Capture): Promise<GalleryItem> {
  const { id = newGalleryItemId(), path, kind, capturedAt = new Date(), durationSec, poster, firstEdit } = capture
  const originalPath = `${mediaFolder}${id}${pathExtension(path)}`
  const posterPath = poster ? `${mediaFolder}${id}_poster${pathExtension(poster)}` : undefined
  const places = [
    [path, originalPath],
    [poster, posterPath],
  ].filter((pair): pair is [string, string] => Boolean(pair[0] && pair[1]))

  const item: GalleryItem = {
    id,
    capturedAt,
    kind,
    ...(durationSec !== undefined && { durationSec }),
    originalPath,
    currentPath: originalPath,
    ...(posterPath && { posterPath }),
  }
  const { files } = platform()
  return guardGalleryWrite(async () => {
    const placed: [string, string][] = []
    // First: a damaged list is made anew from the files, among which this one must not be yet.
    await galleryStore().load()
    try {
      for (const [from, to] of places) {
        await (capture.moves ? files.move(from, to) : files.copy(from, to))
        placed.push([from, to])
      }
      if (firstEdit) await writeEditHistory(id, () => editStack([firstEdit]))
      await galleryStore().update((items) => [item, ...items])
      return item
    } catch (error) {
      // A full disk is the usual reason: what nobody can reach must not fill it further, and nothing may get lost.
      for (const [from, to] of placed) await (capture.moves ? files.move(to, from) : files.remove(to)).catch(() => {})
      if (firstEdit) await writeEditHistory(id, () => undefined).catch(() => {})
      throw error
    }
  })
}

/** Takes captures out of the gallery for good, with all that belongs to them. */
export async function deleteGalleryItems(ids: ReadonlySet<string>): Promise<void> {
  await writeGalleryItems((items) =>
    items.some(({ id }) => ids.has(id)) ? items.filter(({ id }) => !ids.has(id)) : items,
  )
  // From here on nobody can see them: what cannot be removed only takes room.
  const { files } = platform()
  const left = (path: string) => (error: unknown) => logWarning(`Gallery media left behind: ${path}`, error)
  for (const { path } of files.list(mediaFolder)) {
    const [, id] = /\/(\d+)[._][^/]*$/.exec(path) ?? []
    if (id && ids.has(id)) await files.remove(path).catch(left(path))
  }
  for (const id of ids) await files.remove(galleryVersionsDir(id)).catch(left(galleryVersionsDir(id)))
  await galleryEditStore()
    .update((stacks) => new Map([...stacks].filter(([id]) => !ids.has(id))))
    .catch(left(`${galleryFolder}edits.json`))
}
