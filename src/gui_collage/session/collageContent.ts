/*
 * Reads the bundled layouts, frame styles and backgrounds of collages, each from the config.json
 * of its own folder. The three methods share one map of promises, filled through #once, so callers
 * that ask at the same time wait for one read. A failure is logged and answered with an empty
 * list, outside the map.
 */
import { service } from '@/app/environment'
import { isJsonObject, type JsonObject } from '@/app/json'
import { logError, logWarning } from '@/app/logging/log'
import { loadContentJson } from '@/content/contentFiles'
import { type CollageLayout, readCollageLayout } from '@/gui_collage/layout/collageLayout'
import {
  type BackgroundImageEntry,
  type FrameStyle,
  readBackgrounds,
  readFrameStyles,
} from '@/gui_collage/paint/frameStyles'

const root = 'packages/gui_collage/assets'

/** What came with the app for collages. What could not be read is asked for again the next time. */
class CollageContent {
  readonly #kept = new Map<string, Promise<unknown>>()

  #once<T>(folder: string, read: (json: JsonObject, folder: string) => T): Promise<T> {
    const known = this.#kept.get(folder) as Promise<T> | undefined
    if (known) return known
    const loading = loadContentJson(`${root}/${folder}/config.json`).then((json) => read(json, `${root}/${folder}`))
    this.#kept.set(folder, loading)
    // Callers get the rejecting promise itself and handle it; this side branch only drops the
    // entry, so that a failed read is not kept and the next call loads again.
    loading.catch(() => this.#kept.delete(folder))
    return loading
  }

  layouts(): Promise<CollageLayout[]> {
    // A manifest without a list of collages counts as read, so its empty result stays in the map.
    return this.#once('collage', ({ collages }) =>
      Array.isArray(collages) ? collages.filter(isJsonObject).map(readCollageLayout) : [],
    ).catch((error) => {
      logError('The collage layouts could not be read; only the free one is offered', error)
      return []
    })
  }

  frameStyles(): Promise<FrameStyle[]> {
    return this.#once('frame', readFrameStyles).catch((error) => {
      logWarning('Could not load the frame style manifest; the Border panel offers the plain line only', error)
      return []
    })
  }

  backgrounds(): Promise<BackgroundImageEntry[]> {
    return this.#once('background', readBackgrounds).catch((error) => {
      logError('Could not load the background manifest; the picker opens with no background images', error)
      return []
    })
  }
}

export const collageContent = service(() => new CollageContent())
