import { platform } from '@/app/environment'
import { type JobKind, jobKinds } from '@/app/jobKind'
import { isJsonObject, type JsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { mostPixels, type VisionSession } from '@/engine/vision/visionEngine'
import type { Renumbering, Step } from '@/gui_editor/session/editState'
import { nameOf } from '@/platform/filePaths'

/** The canvas shows at most this many pixels until a person looks closer. */
export const screenPixels = 2_000_000

/** Whether a screen shows a picture as it is: then there is no smaller copy of it, and it is worked on only once. */
export const fitsScreen = ({ width, height }: { width: number; height: number }): boolean =>
  width * height <= screenPixels

/** The size of that smaller copy; undefined for a picture that needs none. */
export function smallSize(width: number, height: number): { width: number; height: number } | undefined {
  if (fitsScreen({ width, height })) return undefined
  const scale = Math.sqrt(screenPixels / (width * height))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** What becomes of a photo that is too large to be edited as it is; null for others. */
export function sizesOfLarge({
  width,
  height,
}: {
  width: number
  height: number
}): { from: string; to: string } | null {
  const scale = Math.sqrt(mostPixels / (width * height))
  if (scale >= 1) return null
  const sizeBy = (by: number) => `${Math.floor(width * by)} × ${Math.floor(height * by)}`
  return { from: sizeBy(1), to: sizeBy(scale) }
}

/** Where the files of steps lie: in a project, or while a tool is open in the session's own working folder. */
export class StepFiles {
  constructor(readonly folder: string) {}

  picture = (id: number): string => `${this.folder}${id}.png`
  /** A larger picture as large as a screen needs it: it shows at once, the whole one follows. */
  small = (id: number): string => `${this.folder}small/${id}.webp`
  #record = (id: number): string => `${this.folder}${id}_conf.json`

  /** Writes what is known of a step; what others have written there stays. */
  async writeRecord({ id, tool, distorted, job }: Step): Promise<void> {
    const old = (await readJson(this.#record(id))) ?? {}
    const record = { analyzed: [], ...old, appState: tool ? jobKinds.indexOf(tool) : -1, distorted, job }
    await platform().files.write(this.#record(id), JSON.stringify(record))
  }

  /** Keeps what the engine has made as the picture of a step, with its smaller copy. */
  async keep(vision: VisionSession, id: number): Promise<{ width: number; height: number }> {
    const { codec, files } = platform()
    const size = await vision.keepOutput(this.picture(id))
    if (fitsScreen(size)) await files.remove(this.small(id))
    else await files.write(this.small(id), await codec.encode(await vision.output(screenPixels), 'webp', 0.92))
    return size
  }

  async readRecord(id: number): Promise<Step> {
    // The photo itself is never like what came before it.
    if (id === 0) return { id, tool: null, distorted: true }
    const { appState, distorted, job } = (await readJson(this.#record(id))) ?? {}
    const tool: JobKind | undefined = typeof appState === 'number' ? jobKinds[appState] : undefined
    return { id, tool: tool ?? null, distorted: distorted === true, ...(typeof job === 'string' && { job }) }
  }

  async remove(id: number, { small } = { small: true }): Promise<void> {
    const { files } = platform()
    // The picture goes first: without it the rest is no step.
    for (const path of [this.picture(id), ...(small ? [this.small(id)] : []), this.#record(id)])
      await files.remove(path)
  }

  /** Brings a step here from `from`, its picture last: a step exists once that lies at its place. */
  async take(from: StepFiles, id: number, as: number, how: 'move' | 'copy' = 'move'): Promise<void> {
    const { files } = platform()
    const pairs: [string, string][] = [
      [from.#record(id), this.#record(as)],
      [from.small(id), this.small(as)],
      [from.picture(id), this.picture(as)],
    ]
    for (const [source, target] of pairs) if (files.has(source)) await files[how](source, target)
  }

  /** Forgets all steps. */
  clear(): Promise<void> {
    return platform().files.remove(this.folder)
  }

  async apply({ removed, moved }: Renumbering): Promise<void> {
    for (const id of removed) await this.remove(id)
    for (const [from, to] of moved) await this.take(this, from, to)
  }

  ids(): number[] {
    return platform()
      .files.list(this.folder)
      .flatMap(({ path, folder }) =>
        !folder && /^\d+\.png$/.test(nameOf(path)) ? [Number.parseInt(nameOf(path), 10)] : [],
      )
      .sort((one, other) => one - other)
  }
}

async function readJson(path: string): Promise<JsonObject | null> {
  const { files } = platform()
  if (!files.has(path)) return null
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(await files.read(path)))
    return isJsonObject(value) ? value : null
  } catch (error) {
    logError(`IdHolder.load() failed: ${path}`, error)
    return null
  }
}
