/*
 * Brings the files that a record names onto the graphics card and keeps them there for later
 * frames. Loading is asynchronous and goes through `load`; drawing asks synchronously and gets
 * null for a file that is not there, so a frame never waits. Both sides meet in one map, keyed by
 * kind and path and ordered by last use, from which the oldest entries go once too much is kept.
 * The grid of the moves is held apart from it, one at a time.
 */
import { readCubeLut } from '@/engine/cubeLut'
import type { Layer } from '@/engine/gpu/gpu'
import { kernelText } from '@/engine/gpu/kernelText'
import { longerSide, type Passes } from '@/engine/gpu/passes'
import { type ApartLayers, coverShare } from '@/engine/looks/bend'
import { type Grid, gridOf } from '@/engine/looks/grid'
import type { Apart, ColorTable, Effect, Looks, Move } from '@/engine/looks/looks'
import { bitmapOf, maskPixels } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'

/** What became of a file: a picture or a table on the card, or a text. */
type Content = { layer: Layer } | { table: WebGLTexture } | { text: string }
/**
 * `bytes` is an estimate for the limit below: four per pixel or table entry, and the file's size
 * for a text.
 */
type Kept = Content & { bytes: number }

/** Pictures that looks read may be smaller than the picture, and one layer on every card. */
const mostPixels = 4_000_000
/** So much is kept for looks that may come again. What the newest record needs stays in any case. */
const mostBytes = 50_000_000

/**
 * A layer of 2000 x 2000 counts as 16,000,000 bytes, so three of them fit under `mostBytes` and a
 * fourth does not.
 */
const layerOf = (layer: Layer): Kept => ({ layer, bytes: layer.width * layer.height * 4 })

/** A picture on the card, made smaller when it has more than `most` pixels. Closes it. */
export async function uploadedPicture({ gpu }: Passes, picture: ImageBitmap, most = mostPixels): Promise<Layer> {
  const { width, height } = picture
  // The root is there because the scale applies to both sides: 4000 x 3000 with 4,000,000 allowed
  // gives about 0.577, hence 2309 x 1732. A smaller picture keeps its size, since the scale never
  // exceeds 1.
  const scale = Math.min(1, Math.sqrt(most / (width * height)))
  const bitmap = await createImageBitmap(picture, {
    premultiplyAlpha: 'premultiply',
    ...(scale < 1 && {
      resizeWidth: Math.max(1, Math.round(width * scale)),
      resizeHeight: Math.max(1, Math.round(height * scale)),
      resizeQuality: 'high',
    }),
  })
  // Only now, as the copy above is made from it. Whoever needs the picture again must hand in a
  // copy.
  picture.close()
  const layer = gpu.upload(bitmap)
  bitmap.close()
  return layer
}

/** A mask that lies in memory, for `LooksFrame.people`. */
export const uploadedMask = async (passes: Passes, mask: Pixels): Promise<Layer> =>
  uploadedPicture(passes, await bitmapOf(mask))

/**
 * One reader for each kind. The kind is part of the key as well, so one path can be kept both as a
 * mask and as a cover.
 */
const readers = {
  async text(_passes: Passes, file: Blob): Promise<Kept> {
    return { text: await file.text(), bytes: file.size }
  },
  async table({ gpu }: Passes, file: Blob, path: string): Promise<Kept> {
    const table = readCubeLut(await file.text())
    if (!table) throw new PlatformError('bad-media', `"${path}" is no colour table`)
    return { table: gpu.uploadTable(table.values, table.size), bytes: table.size ** 3 * 4 }
  },
  mask: async (passes: Passes, file: Blob): Promise<Kept> =>
    layerOf(await uploadedMask(passes, await maskPixels(file))),
  // The blur reaches as far as a share of the mask's longer side, so it looks alike at any mask
  // size. The sharp layer made here is only its input; the kind `mask` keeps its own.
  async cover(passes: Passes, file: Blob): Promise<Kept> {
    const mask = await uploadedMask(passes, await maskPixels(file))
    const cover = passes.blurred(mask, longerSide(mask) * coverShare)
    passes.gpu.release(mask)
    return layerOf(cover)
  },
  picture: async (passes: Passes, file: Blob): Promise<Kept> =>
    layerOf(await uploadedPicture(passes, await createImageBitmap(file))),
}
type Kind = keyof typeof readers

/** The files that records name, and the grids that their moves make, on the card of one drawer. */
class LookFiles {
  /** The one that was needed last stands at the end. */
  readonly #kept = new Map<string, Kept>()
  /**
   * Loads under way, so that two records, or two entries of one, that need the same file read it
   * once.
   */
  readonly #coming = new Map<string, Promise<void>>()
  /** What the newest record needs, also while an older one still loads. */
  #newest: readonly string[] = []
  /**
   * The uploaded grid together with the object it came from, which tells whether it still fits.
   */
  #grid: { of: Grid; layer: Layer } | null = null

  constructor(readonly passes: Passes) {}

  /** Everything is tried before the first failure is told. */
  async load({ taken, table, effect, bokeh, apart }: Looks): Promise<void> {
    const wanted: [Kind, string | undefined][] = [
      ['table', taken?.table],
      ['table', table?.path],
      ['text', effect?.path],
      ['text', effect?.hook],
      ['mask', bokeh?.mask],
      ['mask', apart?.people],
      ['cover', apart?.people],
      ['picture', apart?.behind],
    ]
    const files = wanted.flatMap(([kind, path]) => (path ? [{ kind, path }] : []))
    const own = files.map(({ kind, path }) => `${kind} ${path}`)
    // Set before anything is awaited: when an older load ends later, its clean-up spares these
    // files too.
    this.#newest = own
    const results = await Promise.allSettled(files.map(({ kind, path }) => this.#need(kind, path)))
    this.#forget(new Set([...own, ...this.#newest]))
    // The first failure in the order of the list above, not in time. What did load is kept already
    // and can be drawn.
    for (const result of results) if (result.status === 'rejected') throw result.reason
    // Null while a text is missing, so only a complete kernel is tried on the card.
    const kernel = effect && this.kernel(effect)
    if (kernel && !this.passes.gpu.compiles(kernel))
      throw new PlatformError('invalid-argument', `"${effect.path}" cannot be drawn`)
  }

  table({ path }: Pick<ColorTable, 'path'>): WebGLTexture | null {
    const kept = this.#find('table', path)
    return kept && 'table' in kept ? kept.table : null
  }

  kernel({ path, hook }: Effect): string | null {
    // Without a hook `hookText` is undefined, which is fine; null means that the hook is named but
    // not loaded, and then the whole effect is left out.
    const [text, hookText] = [this.#text(path), hook && this.#text(hook)]
    return text === null || hookText === null ? null : kernelText(text, hookText)
  }

  mask(path: string): Layer | null {
    return this.#layer('mask', path)
  }

  apart({ people, behind }: Apart): ApartLayers | null {
    // All three or nothing: a mask without its cover or the picture behind is of no use.
    const layers = [this.#layer('mask', people), this.#layer('cover', people), this.#layer('picture', behind)]
    const [mask, cover, rest] = layers
    return mask && cover && rest ? { people: mask, cover, behind: rest } : null
  }

  grid(moves: readonly Move[], shape: number): Layer {
    const grid = gridOf(moves, shape)
    // Compared by identity: `gridOf` answers the same object while the moves stay the same, so an
    // unchanged list uploads nothing. The layer remains owned here and is released when another
    // grid comes; callers must not release it.
    if (this.#grid?.of !== grid) {
      const { gpu } = this.passes
      if (this.#grid) gpu.release(this.#grid.layer)
      this.#grid = { of: grid, layer: gpu.uploadGrid(grid.values, grid.columns, grid.rows) }
    }
    return this.#grid.layer
  }

  #text(path: string): string | null {
    const kept = this.#find('text', path)
    return kept && 'text' in kept ? kept.text : null
  }

  #layer(kind: Kind, path: string): Layer | null {
    const kept = this.#find(kind, path)
    return kept && 'layer' in kept ? kept.layer : null
  }

  #find(kind: Kind, path: string): Kept | undefined {
    const name = `${kind} ${path}`
    const kept = this.#kept.get(name)
    if (!kept) return undefined
    // A Map keeps the order of insertion, and setting an existing key would leave it in its old
    // position. Taking it out first moves it to the end, away from the next clean-up.
    this.#kept.delete(name)
    this.#kept.set(name, kept)
    return kept
  }

  async #need(kind: Kind, path: string): Promise<void> {
    // Finding it also marks it as just used.
    if (this.#find(kind, path)) return
    const name = `${kind} ${path}`
    const coming =
      this.#coming.get(name) ??
      (async () => {
        try {
          // Stored before the entry in `#coming` goes, so there is no moment at which a finished
          // file is in neither map.
          this.#kept.set(name, await readers[kind](this.passes, await sourceFile(path), path))
        } finally {
          // After a failure too, so that a later load tries the file again instead of meeting the
          // old rejection.
          this.#coming.delete(name)
        }
      })()
    this.#coming.set(name, coming)
    return coming
  }

  /**
   * Goes from the longest unused to the newest and stops as soon as the rest fits: with four
   * layers of 16,000,000 bytes and none needed, one goes and 48,000,000 stay. Needed files are
   * skipped, even if the sum then remains above the limit.
   */
  #forget(needed: ReadonlySet<string>): void {
    let bytes = [...this.#kept.values()].reduce((sum, kept) => sum + kept.bytes, 0)
    for (const [name, kept] of this.#kept) {
      if (bytes <= mostBytes) return
      if (needed.has(name)) continue
      // Layers and tables hold memory on the card that has to be given back explicitly; a text
      // needs only its entry removed.
      if ('layer' in kept) this.passes.gpu.release(kept.layer)
      if ('table' in kept) this.passes.gpu.gl.deleteTexture(kept.table)
      this.#kept.delete(name)
      bytes -= kept.bytes
    }
  }
}

/**
 * Weak, so that the files do not keep a `Passes` alive that nobody else holds. A new `Passes`,
 * such as the one made after the card was lost, starts with nothing kept and has to load again.
 */
const all = new WeakMap<Passes, LookFiles>()

export function filesOf(passes: Passes): LookFiles {
  const files = all.get(passes) ?? new LookFiles(passes)
  all.set(passes, files)
  return files
}
