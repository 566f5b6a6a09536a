import { platform } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logError } from '@/app/logging/log'
import { type Debt, owe, pay } from '@/gui_editor/session/debts'
import type { Step } from '@/gui_editor/session/editState'
import { type Asked, apply } from '@/gui_editor/session/edits'
import { noteShownStep } from '@/gui_editor/session/projectHistory'
import { StepFiles } from '@/gui_editor/session/stepFiles'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import { withVision } from '@/media/faces/withVision'
import { folderOf as folderOfPath, isWithin, nameOf } from '@/platform/filePaths'
import { procFolderOf, projectsFolder, sourceOf } from '@/projects/projectFolder'

/** A step that shows already while its whole picture is still being made: what it takes to make it. */
export interface AskedStep {
  readonly step: Step
  /** What was done to the step before it, one after the other. */
  readonly edits: readonly Asked[]
  readonly debt?: Debt
}

const parentOf = ({ folder }: StepFiles): string => `${folder}asked/`
const folderOf = (steps: StepFiles, id: number): string => `${parentOf(steps)}${id}/`
const notePath = (folder: string): string => `${folder}step.json`
/** The note while it is finished for the first time. */
const triedPath = (folder: string): string => `${folder}tried.json`

/** Stands in the note where an edit has a picture or a file, which lies beside the note under this name. */
interface Kept {
  readonly kept: 'blob' | 'bitmap' | 'file'
  readonly name: string
  /** Where a file lay. It counts until the copy is there. */
  readonly from?: string
}

const isKept = (value: object): value is Kept => 'kept' in value

/** Notes what was asked for, until the whole picture is stored: a phone may end the page before. */
export async function noteAsked(steps: StepFiles, asked: AskedStep): Promise<void> {
  const { files, codec } = platform()
  const folder = folderOf(steps, asked.step.id)
  if (files.has(folder)) await files.remove(folder)
  let count = 0
  const copies = new Map<string, string>()
  const kept = async (value: unknown): Promise<unknown> => {
    const name = String(count)
    if (value instanceof Blob || (typeof ImageBitmap !== 'undefined' && value instanceof ImageBitmap)) {
      count++
      const isBlob = value instanceof Blob
      await files.write(folder + name, isBlob ? value : await codec.encode(value, 'png'))
      return { kept: isBlob ? 'blob' : 'bitmap', name } satisfies Kept
    }
    if (typeof value === 'string' && files.has(value)) {
      const copy = copies.get(value) ?? `${count++}_${nameOf(value)}`
      copies.set(value, copy)
      return { kept: 'file', name: copy, from: value } satisfies Kept
    }
    if (Array.isArray(value)) return inTurn(value, kept)
    if (typeof value !== 'object' || value === null) return value
    const values = await inTurn(Object.values(value), kept)
    return Object.fromEntries(Object.keys(value).map((key, at) => [key, values[at]]))
  }
  const edits = await kept(asked.edits)
  await files.write(notePath(folder), JSON.stringify({ ...asked, edits }))
  // One edit may write what the next one reads.
  for (const [from, copy] of copies) await files.copy(from, folder + copy)
}

/** Before a working folder goes: copies out of it what notes still need of it. */
export async function keepWhatIsNoted(workFolder: string): Promise<void> {
  const { files } = platform()
  const notes = files.list(projectsFolder, true).filter(({ path }) => /\/asked\/\d+\/(step|tried)\.json$/.test(path))
  for (const { path } of notes) {
    const folder = `${folderOfPath(path)}/`
    for (const { name, from } of keptIn(JSON.parse(new TextDecoder().decode(await files.read(path)))))
      if (from && isWithin(from, workFolder) && files.has(from) && !files.has(folder + name))
        await files.copy(from, folder + name)
  }
}

const keptIn = (value: unknown): Kept[] => {
  if (typeof value !== 'object' || value === null) return []
  return isKept(value) ? [value] : Object.values(value).flatMap(keptIn)
}

async function inTurn(values: readonly unknown[], change: (value: unknown) => Promise<unknown>): Promise<unknown[]> {
  const all: unknown[] = []
  for (const value of values) all.push(await change(value))
  return all
}

/** Without a number all steps are meant. */
export const forgetAsked = (steps: StepFiles, id?: number): Promise<void> =>
  platform().files.remove(id === undefined ? parentOf(steps) : folderOf(steps, id))

async function revived(value: unknown, folder: string): Promise<unknown> {
  const { files, codec } = platform()
  if (Array.isArray(value)) return Promise.all(value.map((one) => revived(one, folder)))
  if (!isJsonObject(value)) return value
  if (isKept(value)) {
    const copy = folder + value.name
    const path = value.from && !files.has(copy) ? value.from : copy
    return value.kept === 'file' ? path : value.kept === 'blob' ? files.blob(path) : codec.decode(path)
  }
  const entries = Object.entries(value).map(async ([key, one]) => [key, await revived(one, folder)] as const)
  return Object.fromEntries(await Promise.all(entries))
}

/** Before a project opens: makes the whole pictures that a killed page has left. */
export async function finishAsked(project: string): Promise<void> {
  const steps = new StepFiles(procFolderOf(project))
  const { files } = platform()
  const ids = files.list(parentOf(steps)).map(({ path }) => Number(nameOf(path)))
  for (const id of ids.sort((one, other) => one - other)) {
    const folder = folderOf(steps, id)
    try {
      await finish(steps, folder, id, sourceOf(project))
    } catch (error) {
      logError(`A step of ${project} could not be finished`, error)
      void showMessageBar(textsOf('editor').lastStepLost)
      // Whatever came after it has nothing to stand on.
      await files.remove(parentOf(steps))
      return files.remove(steps.small(id))
    }
    await noteShownStep(project, null)
    await files.remove(folder)
  }
}

async function finish(steps: StepFiles, folder: string, id: number, source: string | null): Promise<void> {
  const { files } = platform()
  const [note, tried] = [notePath(folder), triedPath(folder)]
  const isFirstTry = files.has(note)
  if (isFirstTry) await files.move(note, tried)
  const text = new TextDecoder().decode(await files.read(tried))
  // People close a page that takes long. What ends it by itself must not do so at every opening.
  if (!isFirstTry) await files.remove(tried)
  const { step, edits, debt } = JSON.parse(text) as AskedStep
  const asked = (await revived(edits, folder)) as Asked[]
  await withVision(async (vision) => {
    const before = steps.picture(id - 1)
    // Of a photo that was opened just now the page may not have come to write even the first step.
    if (id === 1 && source && !files.has(before)) await vision.openPhoto(source, before)
    else await vision.setBase(before)
    for (const [index, edit] of asked.entries()) {
      if (index > 0) await vision.keepOutput(`${folder}whole.png`)
      await apply(edit, vision)
    }
    const size = await vision.size()
    // What could be redone before is gone.
    for (const old of steps.ids().toReversed()) if (old >= id) await steps.remove(old)
    const { width, height } = await steps.keep(vision, id)
    const distorted = step.distorted || width !== size.width || height !== size.height
    await steps.writeRecord({ ...step, distorted })
  })
  if (!debt) return
  await owe(debt)
  void pay(debt)
}
