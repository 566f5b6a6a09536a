import { engine, platform } from '@/app/environment'
import { InsufficientCreditsError } from '@/app/errors'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { pathExtension } from '@/app/storage/mediaKind'
import { creditPriceFor } from '@/credits/prices'
import { hasEnoughCredits, spendCredits } from '@/credits/wallet'
import type { StillCompositor } from '@/engine/compositor/types'
import type { VisionSession } from '@/engine/vision/visionEngine'
import {
  canStep,
  closed,
  currentStep,
  type EditState,
  hasResult,
  nextId,
  opened,
  renumbered,
  type Step,
  shownStep,
  stepped,
  withStep,
} from '@/gui_editor/session/editState'
import { newestOnly } from '@/gui_editor/session/newest'
import { loadHistory, noteShownStep, StepFiles } from '@/gui_editor/session/stepFiles'
import { newDocumentId } from '@/platform/cloud/documents'
import { nextTimeMs } from '@/platform/files'
import { ValueNotifier } from '@/platform/notifier'
import { createProject, procFolderOf } from '@/projects/projectFolder'

/** The canvas shows at most this many pixels until a person looks closer. */
export const screenPixels = 2_000_000

/** Working folders of open sessions; what a killed page leaves there goes at the next start. */
export const sessionsFolder = 'tmp/'

/**
 * What a tool does to the open picture. It runs on a copy as large as the screen while a person tries it, and on the whole
 * picture when it is kept, so every place, size and radius in it is a share of the picture.
 */
export type Edit = (vision: VisionSession) => Promise<unknown>

/** The picture on the canvas. */
export interface Shown {
  readonly image: ImageBitmap
  /** The size of the whole picture. */
  readonly width: number
  readonly height: number
  /** The whole picture; null while only the canvas has this one. */
  readonly path: string | null
}

export interface SessionOptions {
  /** A project offers saving and sharing; one photo of a collage goes back to it when the session ends. */
  readonly isProject: boolean
}

/**
 * One picture that is being edited: its steps, the open tool, and what shows. Everything that changes steps runs one after
 * the other; the stored files always make up a whole history, also when the page is killed in between.
 */
export class EditSession {
  readonly state: ValueNotifier<EditState>
  readonly shown = new ValueNotifier<Shown | null>(null)
  /** The picture from before, while a person holds the compare button. */
  readonly compared = new ValueNotifier<ImageBitmap | null>(null)
  /** Draws what a tool tries right on the canvas; null while no tool does so. */
  readonly live = new ValueNotifier<StillCompositor | null>(null)
  /** The whole picture. Tools reach it through `preview` and `make`. */
  readonly #whole = engine().vision.openSession()
  /** The copy as large as the screen. */
  readonly #draft = engine().vision.openSession()
  readonly #queue = new FutureStreamer()
  readonly #steps: StepFiles
  readonly #work: StepFiles
  #edit: Edit | null = null
  #wholeBase: string | null = null
  #draftBase: string | null = null

  private constructor(
    readonly folder: string,
    history: EditState['history'],
    readonly options: SessionOptions,
  ) {
    this.state = new ValueNotifier<EditState>({ history, tool: null })
    this.#steps = new StepFiles(procFolderOf(folder))
    this.#work = new StepFiles(`${sessionsFolder}${nextTimeMs()}/`)
  }

  /** Makes a project of a photo and opens it. The photo shows before its files are written. */
  static async create(photo: string, options: SessionOptions = { isProject: true }): Promise<EditSession> {
    const { files } = platform()
    const first: Step = { id: 0, tool: null, distorted: true }
    const fill = (folder: string) => files.copy(photo, `${folder}source${pathExtension(photo) || '.png'}`)
    const folder = options.isProject
      ? await createProject({ feature: 'edit' }, fill)
      : `${sessionsFolder}${nextTimeMs()}/`
    const session = new EditSession(folder, { steps: [first], at: 0 }, options)
    const { width, height } = await platform().codec.size(photo)
    session.shown.value = { image: await smallPicture(photo, width, height), width, height, path: null }
    session
      .#inTurn(async () => {
        const path = session.#steps.picture(0)
        await session.#whole.openPhoto(photo, path)
        session.#wholeBase = path
        await session.#writeSmall(session.#steps, 0)
        session.shown.value = session.shown.value && { ...session.shown.value, path }
      })
      .catch(() => {})
    return session
  }

  /** Opens a project where it was left; null when it has no picture. */
  static async open(folder: string, options: SessionOptions = { isProject: true }): Promise<EditSession | null> {
    const history = await loadHistory(folder)
    if (!history) return null
    const session = new EditSession(folder, history, options)
    await session.#show()
    return session
  }

  /** Opens a tool. What another one has made until now becomes a step, which can be taken back. */
  async begin(kind: JobKind): Promise<void> {
    if (this.state.value.tool) await this.end()
    logAnalyticsEvent('editor_tool_tap', { tool: kind })
    this.state.value = opened(this.state.value, kind)
  }

  /**
   * Shows what an edit would make of the picture, and keeps it when the person confirms. Of several calls the newest counts.
   * `live` draws it on the canvas itself, at every frame; without it the edit runs on the small copy.
   */
  preview(edit: Edit | null, live?: (still: StillCompositor) => void): void {
    const { tool } = this.state.value
    if (!tool) return
    this.#edit = edit
    if (tool.previews !== (edit !== null))
      this.state.value = { ...this.state.value, tool: { ...tool, previews: edit !== null } }
    if (live && this.live.value) {
      live(this.live.value)
      this.live.value.process()
    } else void this.#try(edit)
  }

  /** Keeps an edit at confirm that the tool itself shows over the picture meanwhile, such as a thing that is moved. */
  keepAtConfirm(edit: Edit): void {
    const { tool } = this.state.value
    if (!tool) return
    this.#edit = edit
    if (!tool.previews) this.state.value = { ...this.state.value, tool: { ...tool, previews: true } }
  }

  readonly #try = newestOnly(async (edit: Edit | null) => {
    const shown = this.shown.value
    if (!shown) return
    try {
      await this.#openDraft()
      if (edit) await edit(this.#draft)
      // The person has gone on meanwhile.
      if (edit !== this.#edit) return
      this.#showImage(edit ? await this.#draft.output() : await this.#smallOf(currentStep(this.state.value)))
    } catch (error) {
      logWarning('A preview could not be drawn', error)
    }
  })

  /** Starts drawing on the canvas itself, for tools that follow the finger; null where the device cannot. */
  async drawLive(): Promise<StillCompositor | null> {
    const still = await engine()
      .createStillCompositor()
      .catch((error) => {
        logWarning('No live previews', error)
        return null
      })
    const { tool } = this.state.value
    if (!still || !tool || !this.shown.value) {
      still?.destroy()
      return null
    }
    still.setSource(await this.#smallOf(shownStep(tool.work)))
    still.process()
    this.live.value?.destroy()
    this.live.value = still
    return still
  }

  /** Makes a step of the open tool at once: a stroke of the eraser, the result of a job. It can be taken back alone. */
  make(edit: Edit): Promise<void> {
    return this.#inTurn(() => this.#store(edit))
  }

  /** The open tool's work becomes one step of the picture, and the tool closes. */
  confirm(): Promise<void> {
    return this.#inTurn(async () => {
      const { tool } = this.state.value
      if (!tool) return
      if (!hasResult(this.state.value)) return this.#leaveTool()
      const { price, moment } = creditPriceFor(tool.kind)
      const due = moment === 'onConfirm' ? price : 0
      if (!(await hasEnoughCredits(due))) throw new InsufficientCreditsError(tool.kind, due)
      if (this.#edit) await this.#store(this.#edit)
      await this.#commit()
      logAnalyticsEvent('sm_edit_confirm', { name: tool.kind })
      // The step is stored: if this fails, the next confirm of the same step takes nothing twice.
      if (due > 0) await spendCredits(tool.kind, newDocumentId())
    })
  }

  /** Closes the open tool, and the picture is as it was before. */
  abort(): Promise<void> {
    return this.#inTurn(async () => {
      const { tool } = this.state.value
      if (!tool) return
      logAnalyticsEvent('sm_edit_skip', { name: tool.kind })
      await this.#leaveTool()
      await this.#show()
    })
  }

  /** Closes the open tool as a person means it who just goes on: what it has made stays. */
  end(): Promise<void> {
    return hasResult(this.state.value) ? this.confirm() : this.abort()
  }

  canStep(by: -1 | 1): boolean {
    return canStep(this.state.value, by)
  }

  step(by: -1 | 1): Promise<void> {
    return this.#inTurn(async () => {
      const { value } = this.state
      const undoesPreview = by < 0 && value.tool?.previews === true
      const next = undoesPreview ? { ...value, tool: { ...value.tool!, previews: false } } : stepped(value, by)
      // Loaded first: the picture and the buttons change at once.
      const shown = await this.#shownAt(next)
      this.#edit = null
      this.state.value = next
      this.shown.value = shown
      if (this.live.value) void this.drawLive()
      if (next.history !== value.history) await this.#noteShown()
    })
  }

  /** Shows the picture as it was before the open tool, or before all edits. */
  async compare(shows: boolean): Promise<void> {
    if (!shows) {
      this.compared.value = null
      return
    }
    const { history, tool } = this.state.value
    this.compared.value = await this.#smallOf((tool?.work ?? history).steps[0]!)
  }

  /** The whole picture as it shows now, ready to save or share; an open tool is confirmed first. */
  async export(): Promise<string> {
    if (this.state.value.tool) await this.end()
    await this.#queue.idle()
    return this.#pathOf(currentStep(this.state.value))
  }

  /** Ends the session. What a tool has made and nobody has dismissed stays as a step. */
  async close(): Promise<void> {
    await this.end().catch((error) => logWarning('The open tool could not be confirmed', error))
    await this.#queue.idle()
    this.live.value?.destroy()
    this.live.value = null
    await Promise.all([this.#whole.close(), this.#draft.close()])
    await platform().files.remove(this.#work.folder)
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    return this.#queue.enqueue(work)
  }

  /** Where a step lies: above the one that a tool was opened on in the working folder. */
  #filesOf(step: Step, { tool, history } = this.state.value): StepFiles {
    return tool && step.id > shownStep(history).id && tool.work.steps.includes(step) ? this.#work : this.#steps
  }
  #pathOf = (step: Step): string => this.#filesOf(step).picture(step.id)

  async #openWhole(): Promise<void> {
    const path = this.#pathOf(currentStep(this.state.value))
    if (this.#wholeBase === path) return
    await this.#whole.setBase(path)
    this.#wholeBase = path
  }

  async #openDraft(): Promise<void> {
    const step = currentStep(this.state.value)
    const files = this.#filesOf(step)
    const path = platform().files.has(files.small(step.id)) ? files.small(step.id) : files.picture(step.id)
    if (this.#draftBase === path) return
    await this.#draft.setBase(path)
    this.#draftBase = path
  }

  /** Runs an edit on the whole picture and stores the result as the next step of the open tool. */
  async #store(edit: Edit): Promise<void> {
    const { tool } = this.state.value
    if (!tool) return
    await this.#openWhole()
    await edit(this.#whole)
    const id = nextId(tool.work)
    for (const old of tool.work.steps.slice(tool.work.at + 1).toReversed()) await this.#work.remove(old.id)
    const path = this.#work.picture(id)
    const before = this.shown.value
    const { width, height } = await this.#whole.keepOutput(path)
    this.#wholeBase = path
    await this.#writeSmall(this.#work, id)
    const step: Step = { id, tool: tool.kind, distorted: width !== before?.width || height !== before?.height }
    this.#edit = null
    this.state.value = { ...this.state.value, tool: { ...tool, work: withStep(tool.work, step), previews: false } }
    await this.#show()
  }

  async #commit(): Promise<void> {
    const { tool, history } = this.state.value
    const made = shownStep(tool!.work)
    const distorted = tool!.work.steps.slice(1, tool!.work.at + 1).some((step) => step.distorted)
    const step: Step = { id: nextId(history), tool: tool!.kind, distorted }
    // Last first: whenever the page is killed, what is left is a whole history.
    for (const old of history.steps.slice(history.at + 1).toReversed()) await this.#steps.remove(old.id)
    await this.#note(null)
    await this.#steps.writeRecord(step)
    await this.#steps.take(this.#work, made.id, step.id)
    const { history: next, files } = renumbered(withStep(history, step))
    await this.#steps.apply(files)
    this.state.value = { ...this.state.value, history: next }
    this.#wholeBase = this.#draftBase = null
    await this.#leaveTool()
    await this.#show()
  }

  async #leaveTool(): Promise<void> {
    this.#edit = null
    this.state.value = closed(this.state.value)
    this.live.value?.destroy()
    this.live.value = null
    await platform().files.remove(this.#work.folder)
  }

  #noteShown(): Promise<void> {
    const { steps, at } = this.state.value.history
    return this.#note(at === steps.length - 1 ? null : steps[at]!.id)
  }
  #note = async (step: number | null): Promise<void> => {
    if (this.options.isProject) await noteShownStep(this.folder, step)
  }

  async #show(): Promise<void> {
    this.shown.value = await this.#shownAt(this.state.value)
  }

  async #shownAt(state: EditState): Promise<Shown> {
    const step = currentStep(state)
    const path = this.#filesOf(step, state).picture(step.id)
    const [image, { width, height }] = await Promise.all([this.#smallOf(step, state), platform().codec.size(path)])
    return { image, width, height, path }
  }

  #showImage(image: ImageBitmap): void {
    if (this.shown.value) this.shown.value = { ...this.shown.value, image, path: null }
  }

  async #smallOf(step: Step, state = this.state.value): Promise<ImageBitmap> {
    const files = this.#filesOf(step, state)
    const { codec, files: stored } = platform()
    if (stored.has(files.small(step.id))) return codec.decode(files.small(step.id))
    const path = files.picture(step.id)
    if (!stored.has(path) && this.shown.value) return this.shown.value.image
    const { width, height } = await codec.size(path)
    return smallPicture(path, width, height)
  }

  /** Writes the copy that undo and redo show at once. Without it they only take longer. */
  async #writeSmall(files: StepFiles, id: number): Promise<void> {
    try {
      const image = await this.#whole.output(screenPixels)
      await platform().files.write(files.small(id), await platform().codec.encode(image, 'webp', 0.92))
    } catch (error) {
      logWarning(`Step ${id} has no small copy`, error)
    }
  }
}

/** Whether anything can be undone or redone, for the bar of the page. */
export const historyOf = (session: EditSession) => ({
  canStepBack: () => session.canStep(-1),
  canStepForward: () => session.canStep(1),
  stepBack: () => session.step(-1),
  stepForward: () => session.step(1),
  changes: { listen: (listener: () => void) => session.state.listen(() => listener()) },
})

function smallPicture(path: string, width: number, height: number): Promise<ImageBitmap> {
  const scale = Math.min(1, Math.sqrt(screenPixels / (width * height)))
  const size = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
  return platform().codec.decode(path, scale < 1 ? size : undefined)
}
