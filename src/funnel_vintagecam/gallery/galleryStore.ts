import { platform, service } from '@/app/environment'
import { UserFacingError } from '@/app/errors'
import { isJsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { pathExtension } from '@/app/storage/mediaKind'
import {
  type EditRecordStack,
  editStack,
  editStackFromJson,
  editStackToJson,
  stableParamsHash,
  type VintageCamEditRecord,
} from '@/funnel_vintagecam/gallery/editRecords'
import { JsonStore } from '@/funnel_vintagecam/gallery/jsonStore'
import { textsOf } from '@/l10n/useTexts'
import { nextTimeMs } from '@/platform/files'

/** The vintage camera's own gallery: captures, their rendered versions and their edits. */
export const galleryFolder = 'projects/gallery/'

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
  readonly userMessage = textsOf('common').couldNotSaveToYourGallery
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
      print: (items) => JSON.stringify(items),
    }),
)

/** The edits of each capture, by its id. */
export const galleryEditStore = service(
  () =>
    new JsonStore<ReadonlyMap<string, EditRecordStack>>(`${galleryFolder}edits.json`, {
      empty: new Map(),
      read: (json) =>
        new Map(
          Object.entries(isJsonObject(json) ? json : {}).flatMap(([id, stack]) =>
            isJsonObject(stack) ? [[id, editStackFromJson(stack)] as const] : [],
          ),
        ),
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

export const loadGalleryItems = (): Promise<readonly GalleryItem[]> => galleryStore().load()

/** Runs a step that writes into the gallery; its failure has words for the person who took the picture. */
export async function guardGalleryWrite<T>(write: () => Promise<T>): Promise<T> {
  try {
    return await write()
  } catch (error) {
    logError('Gallery store write failed', error)
    throw new GalleryWriteError('The gallery could not be written')
  }
}

/** Changes the list of captures and writes it. */
export const writeGalleryItems = (
  change: (items: readonly GalleryItem[]) => readonly GalleryItem[],
): Promise<boolean> => guardGalleryWrite(() => galleryStore().update(change))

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
    throw new GalleryWriteError(`The edits of item ${id} could not be written`)
  }
}

export const galleryVersionsDir = (id: string): string => `${galleryFolder}versions/${id}/`
export const galleryVersionPath = (id: string, hash: string): string => `${galleryVersionsDir(id)}${hash}.png`

interface Capture {
  /** Copied; whoever made these files removes them. */
  path: string
  kind: GalleryItemKind
  durationSec?: number
  poster?: string | null
  /** The picture with its first edit, when that was rendered. */
  rendered?: string | null
  firstEdit?: VintageCamEditRecord | null
}

/** Enters a capture with its files and its first edit. All of it, or nothing and a `GalleryWriteError`. */
export async function addGalleryItem(capture: Capture): Promise<GalleryItem> {
  const { path, kind, durationSec, poster, rendered, firstEdit } = capture
  const id = String(nextTimeMs())
  const originalPath = `${galleryFolder}media/${id}${pathExtension(path)}`
  const posterPath = poster ? `${galleryFolder}media/${id}_poster${pathExtension(poster)}` : undefined
  const version = rendered && firstEdit ? galleryVersionPath(id, stableParamsHash(firstEdit)) : undefined
  const copies = [
    [path, originalPath],
    [poster, posterPath],
    [rendered, version],
  ].filter((pair): pair is [string, string] => Boolean(pair[0] && pair[1]))

  const item: GalleryItem = {
    id,
    capturedAt: new Date(),
    kind,
    ...(durationSec !== undefined && { durationSec }),
    originalPath,
    currentPath: version ?? originalPath,
    ...(posterPath && { posterPath }),
  }
  const { files } = platform()
  return guardGalleryWrite(async () => {
    try {
      for (const [from, to] of copies) await files.copy(from, to)
      if (firstEdit) await writeEditHistory(id, () => editStack([firstEdit]))
      await galleryStore().update((items) => [item, ...items])
      return item
    } catch (error) {
      // A full disk is the usual reason: what nobody can reach must not fill it further.
      for (const [, to] of copies) await files.remove(to).catch(() => {})
      if (firstEdit) await writeEditHistory(id, () => undefined).catch(() => {})
      throw error
    }
  })
}

/** Copies a file to where imports wait for their turn; answers its new path. */
export async function stageGalleryFile(path: string): Promise<string> {
  const staged = `${galleryFolder}staging/${nextTimeMs()}${pathExtension(path)}`
  await platform().files.copy(path, staged)
  return staged
}
