import { platform } from '@/app/environment'
import { type JobKind, jobKinds } from '@/app/jobKind'
import { isJsonObject, type JsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { type History, type Renumbering, renumbered, type Step } from '@/gui_editor/session/editState'
import { nameOf } from '@/platform/filePaths'
import { procFolderOf, readProjectConfig, writeProjectConfig } from '@/projects/projectFolder'

/** Where the files of steps lie: in a project, or while a tool is open in the session's own working folder. */
export class StepFiles {
  constructor(readonly folder: string) {}

  picture = (id: number): string => `${this.folder}${id}.png`
  /** The same picture as large as a screen needs it: it shows at once, the whole one follows. */
  small = (id: number): string => `${this.folder}small/${id}.webp`
  #record = (id: number): string => `${this.folder}${id}_conf.json`

  /** Writes what is known of a step; what others have written there stays. */
  async writeRecord({ id, tool, distorted, job }: Step): Promise<void> {
    const old = (await readJson(this.#record(id))) ?? {}
    const record = { analyzed: [], ...old, appState: tool ? jobKinds.indexOf(tool) : -1, distorted, job }
    await platform().files.write(this.#record(id), JSON.stringify(record))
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

/** The steps of a project as they were left, and the one that showed. Null when it has no picture. */
export async function loadHistory(project: string): Promise<History | null> {
  const files = new StepFiles(procFolderOf(project))
  const ids = files.ids()
  if (!ids.length) return null
  const steps = await Promise.all(ids.map((id) => files.readRecord(id)))
  const shown = (await readProjectConfig(project))?.step
  const place = ids.indexOf(typeof shown === 'number' ? shown : -1)
  const loaded = { steps, at: place < 0 ? steps.length - 1 : place }
  // A page that was killed while the oldest step went has left a gap.
  const { history, files: changes } = renumbered(loaded)
  await files.apply(changes)
  return history
}

/** Notes which step shows, for the next time; null is the last one. */
export async function noteShownStep(project: string, step: number | null): Promise<void> {
  const config = await readProjectConfig(project)
  if (!config || (config.step ?? null) === step) return
  const { step: _old, ...others } = config
  await writeProjectConfig(project, step === null ? others : { ...others, step })
}
