/*
 * Loads JSON content by path, as a raw object or parsed into sections. The path is pulled first,
 * and a pulled copy that cannot be used gives way to the bundled one.
 */
import { platform } from '@/app/environment'
import type { JsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { type ContentData, parseContentSections } from '@/content/catalogue'
import { bringToDevice } from '@/storage/pull'

/** A content file: the newer copy that was pulled, else the one that came with the app. */
export async function loadContentJson(path: string): Promise<JsonObject> {
  const { files } = platform()
  await bringToDevice(path)
  // Without a bundled copy to fall back on, a failure goes to the caller and nothing is removed.
  if (files.has(path) && files.bundled(path)) {
    try {
      return decode(await files.read(path), path)
    } catch (error) {
      logError(`ContentLoader: synced copy of ${path} could not be read; falling back to the bundled asset`, error)
      // Must come before the read below, which would otherwise meet the same bytes again.
      await files.remove(path)
    }
  }
  return decode(await files.read(path), path)
}

function decode(bytes: Uint8Array, path: string): JsonObject {
  const json: unknown = JSON.parse(new TextDecoder().decode(bytes))
  if (typeof json !== 'object' || json === null || Array.isArray(json)) throw new SyntaxError(`${path} is no object`)
  return json as JsonObject
}

export const loadContentSections = async (path: string): Promise<ContentData> =>
  parseContentSections(path, await loadContentJson(path))
