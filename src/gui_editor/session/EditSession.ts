import { engine, platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer, newestOnly } from '@/app/logging/serialQueue'
import { pathExtension } from '@/app/storage/mediaKind'
import { creditPriceFor } from '@/credits/prices'
import type { Markable } from '@/editing/marking/markable'
import type { LivePhoto } from '@/engine/looks/livePhoto'
import { type Looks, needsPeople } from '@/engine/looks/looks'
import type { FacePlace, VisionSession } from '@/engine/vision/visionEngine'
import { bringLateResult } from '@/gui_editor/jobs/lateResult'
import { finishAsked, forgetAsked, noteAsked } from '@/gui_editor/session/askedSteps'
import { type Debt, owe, pay, requireCredits } from '@/gui_editor/session/debts'
import {
  canStep,
  closed,
  currentStep,
  type EditState,
  type History,
  hasResult,
  madeStep,
  nextId,
  type OpenTool,
  opened,
  renumbered,
  type Step,
  shownStep,
  stepped,
  withStep,
  withStepBehind,
} from '@/gui_editor/session/editState'
import { apply, askedFor, type Edit, looksIn } from '@/gui_editor/session/edits'
import { findFaces } from '@/gui_editor/session/findFaces'
import { loadHistory, noteShownStep, renumberSteps } from '@/gui_editor/session/projectHistory'
import { fitsScreen, StepFiles, screenPixels, sizesOfLarge, smallSize } from '@/gui_editor/session/stepFiles'
import { claimWorkFolder, type WorkFolder } from '@/gui_editor/session/workFolders'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { newDocumentId } from '@/platform/cloud/documents'
import { nextTimeMs } from '@/platform/files'
import { type Stop, type Value, ValueNotifier } from '@/platform/notifier'
import { HeldProject } from '@/projects/heldProject'
import { createProject, procFolderOf, projectMoves, sourceOf } from '@/projects/projectFolder'

/** The picture on the canvas. */
export interface Shown {
  readonly image: ImageBitmap
  /** The size of the whole picture. */
  readonly width: number
  readonly height: number
  /** The whole picture's file; null while only the canvas has what shows. */
  readonly path: string | null
}

export interface SessionOptions {
  /** A project offers saving and sharing; one photo of a collage goes back to it when the session ends. */
  readonly isProject: boolean
  /** Takes the finished picture before the session's files go; null when nothing was changed. */
  readonly handBack?: (picture: string | null) => Promise<void>
}

/**
 * One picture that is being edited: its steps, the open tool, and what shows. A result shows as soon as the small copy has
 * it; the whole picture follows in the background, one change after the other. The stored files always make up a whole
 * history, also when the page is killed in between.
 */
export class EditSession implements Markable {
  readonly state: ValueNotifier<EditState>
  readonly shown = new ValueNotifier<Shown | null>(null)
  /** The picture from before, while a person holds the compare button. */
  readonly compared = new ValueNotifier<ImageBitmap | null>(null)
  /** Draws the looks that a tool tries right on the canvas; null while no tool does so. */
  readonly live = new ValueNotifier<LivePhoto | null>(null)
  /** Whether whole pictures are still being written: closing the window now would lose the last step. */
  readonly storing = new ValueNotifier(false)
  /** The sizes of a photo that was too large to be edited as it is. */
  madeSmaller: { from: string; to: string } | null = null
  /** What the open tool has made. Each has a folder of its own: the one before may still be written. */
  #work: StepFiles
  #tools = 0
  readonly #whole = engine().vision.openSession('patient')
  readonly #draft = engine().vision.openSession()
  /** Work on the whole picture and on stored steps. */
  readonly #queue = new FutureStreamer()
  /** Work on the small copy, and on a picture that needs none. */
  readonly #quick = new FutureStreamer()
  readonly #stopFollowing: Stop
  /** A photo that needs no smaller copy is still being written when it shows. */
  #opening: Promise<unknown> = Promise.resolve()
  #closing: Promise<void> | undefined
  #waiting = 0
  #failures = 0
  #liveCalls = 0
  #toolCalls = 0
  #edit: Edit | null = null
  /** That edit, when it leaves the picture as it was. */
  #unchanged: Edit | null = null
  /** Shows once more what was taken back. */
  #redo = () => {}
  /** Ways back and forth: every tap counts. */
  readonly #ways = new FutureStreamer()
  #comparing = false
  #confirming: Promise<void> | null = null
  /** How that edit shows in a live picture. */
  #looks: Looks | null = null
  /** The live picture that knows where people stand. */
  #knowsPeople: LivePhoto | null = null
  /** The files whose pictures the two engine sessions hold. */
  #wholeBase = ''
  #draftBase = ''

  private constructor(
    readonly project: HeldProject,
    history: History,
    readonly options: SessionOptions,
    readonly place: WorkFolder,
  ) {
    this.#work = this.#newWork()
    this.state = new ValueNotifier<EditState>({ history, tool: null })
    this.#stopFollowing = projectMoves().listen(({ from, to }) => {
      const moved = (path: string) => (path.startsWith(from) ? to + path.slice(from.length) : path)
      this.#wholeBase = moved(this.#wholeBase)
      this.#draftBase = moved(this.#draftBase)
    })
    project.lost.listen((why) => why === 'reopened' && void this.close())
  }

  /** A project that is renamed meanwhile is followed. */
  get folder(): string {
    return this.project.folder
  }

  /** Makes a project of a photo and opens it. */
  static async create(photo: string, options: SessionOptions = { isProject: true }): Promise<EditSession> {
    const { files, codec } = platform()
    // Nothing is made of what is no picture.
    await codec.size(photo)
    const work = await claimWorkFolder()
    const copySource = (folder: string) => files.copy(photo, `${folder}source${pathExtension(photo) || '.png'}`)
    const folder = options.isProject ? await createProject({ feature: 'edit' }, copySource) : `${work.folder}frame/`
    return HeldProject.open(folder, 'edit', (project) => EditSession.#begin(project, photo, options, work))
  }

  /** The first step of a project. The photo shows before its files are written. */
  static async #begin(project: HeldProject, photo: string, options: SessionOptions, work: WorkFolder) {
    const { files, codec } = platform()
    const { width, height } = await codec.size(photo)
    const image = await codec.decode(photo, smallSize(width, height))
    const first: Step = { id: 0, tool: null, distorted: true }
    const session = new EditSession(project, { steps: [first], at: 0 }, options, work)
    session.shown.value = { image, width, height, path: null }
    session.madeSmaller = sizesOfLarge({ width, height })
    const path = session.#steps.picture(0)
    if (fitsScreen({ width, height })) {
      session.#draftBase = path
      const opening = session.#quick.enqueue(() => session.#draft.openPhoto(photo, path))
      session.#opening = session.#later(async () => session.#showStored(path, await opening))
    } else {
      await files.write(session.#steps.small(0), await codec.encode(image, 'webp', 0.92))
      void session.#later(async () => {
        const opened = await session.#whole.openPhoto(photo, path)
        session.#wholeBase = path
        session.#showStored(path, opened)
      })
    }
    return session
  }

  /** Opens a project where it was left; null when it has no picture. Another window may have it already: that is 'busy'. */
  static open(folder: string, options: SessionOptions = { isProject: true }): Promise<EditSession | null> {
    return HeldProject.open(folder, 'edit', async (project) => {
      await finishAsked(folder)
      await bringLateResult(folder)
      const history = await loadHistory(folder)
      const source = sourceOf(folder)
      if (!history && !source) return null
      const work = await claimWorkFolder()
      // Its window was gone before the first step was written.
      if (!history) return EditSession.#begin(project, source!, options, work)
      const session = new EditSession(project, history, options, work)
      await session.#show()
      return session
    })
  }

  /** Opens a tool. What another one has made until now becomes a step, which can be taken back. */
  async begin(kind: JobKind): Promise<void> {
    const asked = ++this.#toolCalls
    if (this.state.value.tool) await this.end()
    // Another one was tapped meanwhile.
    if (asked !== this.#toolCalls) return
    logAnalyticsEvent('editor_tool_tap', { tool: kind })
    this.#work = this.#newWork()
    this.state.value = opened(this.state.value, kind)
  }

  /**
   * Shows what an edit would make of the picture, and keeps it when the person confirms. Of several calls the newest counts.
   * Looks are drawn on the canvas itself, at every frame, once `drawLive` has begun; else the edit runs on the small copy.
   * `looks` can show already what a function finishes at the confirm.
   */
  preview(edit: Edit | null, looks: Looks | null = looksIn(edit)): void {
    const { tool } = this.state.value
    if (!tool) return
    this.#edit = edit
    this.#looks = looks
    this.#redo = () => this.preview(edit, looks)
    this.#showPreviews(tool, edit !== null)
    if (this.live.value && (looks || !edit)) this.#showLive(this.live.value)
    else void this.#try(edit)
  }

  /**
   * Keeps an edit at confirm that the tool itself shows over the picture meanwhile, such as a thing that is moved. While it
   * `changes` nothing, whoever goes on without a confirm keeps and pays nothing.
   */
  keepAtConfirm(edit: Edit, changes = true): void {
    const { tool } = this.state.value
    if (!tool) return
    this.#edit = edit
    this.#unchanged = changes ? null : edit
    this.#redo = () => this.keepAtConfirm(edit, changes)
    this.#showPreviews(tool, true)
  }

  #showPreviews(tool: OpenTool, previews: boolean): void {
    if (tool.previews !== previews || tool.undone)
      this.state.value = { ...this.state.value, tool: { ...tool, previews, undone: false } }
  }

  readonly #try = newestOnly((edit: Edit | null) =>
    this.#quick.enqueue(async () => {
      // The person has gone on meanwhile.
      if (edit !== this.#edit || !this.shown.value) return
      const shown = edit ? reshaped(this.shown.value, await this.#drafted(edit)) : await this.#shownAt(this.state.value)
      if (edit === this.#edit) this.shown.value = shown
    }),
  )

  /** Starts drawing on the canvas itself, for tools whose looks follow the finger. Where the device cannot, none does. */
  async drawLive(): Promise<void> {
    const asked = ++this.#liveCalls
    const { tool } = this.state.value
    const photo = tool && (await this.#smallOf(shownStep(tool.work)))
    if (!photo) return
    const live = await engine()
      .openLivePhoto(photo)
      .catch((error) => logWarning('No live previews', error))
    // The person has gone on meanwhile.
    if (!live || asked !== this.#liveCalls) return live?.close()
    // What a person has tried while it was made.
    this.#showLive(live)
    this.endLive()
    this.live.value = live
  }

  #showLive(live: LivePhoto): void {
    const looks = (this.#edit && this.#looks) ?? {}
    live.show(looks)
    if (!needsPeople(looks) || this.#knowsPeople === live) return
    this.#knowsPeople = live
    this.ask((vision) => vision.personMask()).then(
      (mask) => live.setPeople(mask),
      (error) => logWarning('People could not be found', error),
    )
  }

  /** How the names of files begin that the open tool's looks need, such as masks. They go with the tool. */
  newFilePrefix(): string {
    return `${this.#work.folder}${nextTimeMs()}-`
  }

  /** Asks the engine about the picture that shows, on the small copy: places in the answer are turned into shares. */
  ask<T>(question: (vision: VisionSession) => Promise<T>): Promise<T> {
    return this.#quick.enqueue(async () => {
      await this.#openDraft()
      return question(this.#draft)
    })
  }

  /** The step that shows, whatever the open tool tries on it. */
  get looked(): Step {
    return currentStep(this.state.value)
  }

  findFaces = (): Promise<FacePlace[]> => this.ask(findFaces)

  /**
   * Makes a step of the open tool at once: a stroke of the eraser, the result of a job. It can be taken back alone. By
   * `signal` a person gives it up while it is tried on the small copy. `from` is another step to begin with than the one that
   * shows. Answers what the engine does.
   */
  async make(edit: Edit, { job, signal, from }: MakeOptions = {}): Promise<unknown> {
    const { tool } = this.state.value
    if (!tool || signal?.aborted) return
    const stop = () => void this.#draft.cancel()
    signal?.addEventListener('abort', stop)
    this.#edit = null
    const work = this.#work
    const start = from ?? shownStep(tool.work)
    const startPath = this.#pathOf(start)
    const id = nextId(tool.work)
    const { width, height } = this.shown.value!
    const made = await this.#quick.enqueue(() => this.#makeQuickly(edit, start, work, id))
    signal?.removeEventListener('abort', stop)
    if (signal?.aborted || !this.state.value.tool || this.#work !== work) return
    const { answer, image, distorted, whole } = made
    const step: Step = { id, tool: tool.kind, distorted, job, edit }
    const gone = tool.work.steps.slice(tool.work.at + 1).map((old) => old.id)
    this.state.value = {
      ...this.state.value,
      tool: { ...tool, work: withStep(tool.work, step), previews: false, undone: false },
    }
    const size = whole ?? (distorted ? { width: image.width, height: image.height } : { width, height })
    this.shown.value = { image, ...size, path: whole ? work.picture(id) : null }
    // At a confirm what is drawn live goes with the tool.
    if (this.live.value && !this.#confirming) void this.drawLive()
    void this.#later(async () => {
      for (const old of gone.filter((one) => one !== id).toReversed()) await work.remove(old)
      if (whole) return
      await this.#openWhole(startPath)
      await apply(edit, this.#whole)
      const path = work.picture(id)
      const kept = await this.#whole.keepOutput(path)
      this.#wholeBase = path
      this.#showStored(path, kept)
    })
    return answer
  }

  /** What a step shows at once. A picture that has no smaller copy is `whole` then, and stored. */
  async #makeQuickly(edit: Edit, start: Step, work: StepFiles, id: number) {
    const isWhole = await this.#openDraft(start)
    const before = await this.#draft.size()
    const answer = await apply(edit, this.#draft)
    const path = isWhole ? work.picture(id) : work.small(id)
    const kept = isWhole ? await work.keep(this.#draft, id) : await this.#draft.keepOutput(path)
    this.#draftBase = path
    const distorted = before.width !== kept.width || before.height !== kept.height
    const image = await this.#draft.output(screenPixels)
    return { answer, image, distorted, whole: isWhole ? { width: kept.width, height: kept.height } : null }
  }

  /** What it costs to keep what the open tool has made. */
  get due(): number {
    const { tool } = this.state.value
    const { price, moment } = creditPriceFor(tool?.kind ?? 'none')
    return moment === 'onConfirm' && hasResult(this.state.value) ? price : 0
  }

  /** What it costs to just go on, which keeps it as well. */
  get dueAtEnd(): number {
    return this.#isChanged ? this.due : 0
  }

  /** The open tool's work becomes one step of the picture, and the tool closes. A second tap meanwhile means the same. */
  confirm(): Promise<void> {
    this.#confirming ??= this.#confirm().finally(() => {
      this.#confirming = null
    })
    return this.#confirming
  }

  async #confirm(): Promise<void> {
    const { tool } = this.state.value
    if (!tool) return
    if (!hasResult(this.state.value)) return this.#leaveTool()
    const { due } = this
    if (due > 0) await requireCredits(tool.kind, due)
    const work = this.#work
    const edit = this.#edit
    const debt = due > 0 ? { kind: tool.kind, name: newDocumentId() } : undefined
    // It was given up meanwhile, or could not be stored, which the person was told.
    const isOver = () => !this.state.value.tool || this.#work !== work
    const id = nextId(this.state.value.history)
    const forget = () => forgetAsked(this.#steps, id)
    try {
      // A phone may end the page at any moment from now on.
      await this.#noteEdits(tool, edit, debt)
      if (edit && !isOver()) await this.make(edit)
    } catch (error) {
      // It still shows: the next tap tries again.
      if (this.#work === work) this.#edit = edit
      await forget()
      throw error
    }
    if (isOver()) return forget()
    await this.#commit(this.state.value.tool!, { debt })
    logAnalyticsEvent('sm_edit_confirm', { name: tool.kind })
  }

  /**
   * Makes a step of the picture of what a tool has made. It shows, and what could be redone is gone; or it is set `aside`,
   * where redo finds it.
   */
  async #commit(tool: OpenTool, { debt, aside = false }: { debt?: Debt; aside?: boolean } = {}): Promise<void> {
    const { history } = this.state.value
    const last = shownStep(tool.work)
    const step = madeStep(history, tool)
    const later = history.steps.slice(history.at + 1).map(({ id }) => id)
    const { history: next, files: changes } = renumbered((aside ? withStepBehind : withStep)(history, step))
    const [steps, work] = [this.#steps, this.#work]
    const isWhole = platform().files.has(work.picture(last.id))
    const isRenumbered = changes.moved.length > 0 || (aside && later.length > 0)
    const store = async () => {
      if (aside) await renumberSteps(this.folder, { removed: [], moved: later.toReversed().map((id) => [id, id + 1]) })
      // Last first: whenever the page is killed, what is left is a whole history.
      else for (const old of later.toReversed()) await steps.remove(old, { small: isWhole || old !== step.id })
      await this.#note(next.at === next.steps.length - 1 ? null : shownStep(next).id)
      await steps.writeRecord(step)
      const [from, to] = [work.picture(last.id), steps.picture(step.id)]
      await steps.take(work, last.id, step.id)
      if (this.#wholeBase === from) this.#wholeBase = to
      if (debt) await owe(debt)
      await forgetAsked(steps, step.id)
      await renumberSteps(this.folder, changes)
      if (isRenumbered) this.#wholeBase = ''
      await work.clear()
      this.#showStored(steps.picture(shownStep(next).id))
      // Asked for after the step is stored, and under a name of its own: nothing is taken twice, or for nothing.
      if (debt) void pay(debt)
    }
    // Where steps get other numbers, the files come first. A picture that lies there already only has to be moved.
    if (isWhole || isRenumbered) {
      if (!(await this.#later(store))) return
    } else {
      // From now on tools read it there: it must not be written again with the others.
      await platform().files.move(work.small(last.id), steps.small(step.id))
      void this.#later(store)
    }
    this.#draftBase = ''
    this.state.value = { history: next, tool: null }
    this.#endTool()
    if (isWhole) this.#showStored(steps.picture(shownStep(next).id))
  }

  /** Notes what it takes to make the step of a confirm: what the tool has done, and what only shows until now. */
  async #noteEdits(tool: OpenTool, shows: Edit | null, debt?: Debt): Promise<void> {
    const step = madeStep(this.state.value.history, tool)
    const made = tool.work.steps.slice(1, tool.work.at + 1).map(({ edit }) => edit)
    const edits = [...made, shows].filter((edit) => edit != null)
    const isThere = !shows && platform().files.has(this.#work.picture(shownStep(tool.work).id))
    // The result of a job comes in again by itself, and a whole picture that costs nothing only has to be moved.
    if (step.job || (isThere && !debt)) return
    const asked = await Promise.all(edits.map((edit) => askedFor(edit, this.shown.value!)))
    await noteAsked(this.#steps, { step, edits: asked, debt })
  }

  /** Copies what the open tool has made to another place, as the step that a confirm would make of it. */
  async copyMade(to: StepFiles): Promise<void> {
    const { tool, history } = this.state.value
    if (!tool?.work.at) return
    const [step, work] = [madeStep(history, tool), this.#work]
    await to.writeRecord(step)
    await to.take(work, shownStep(tool.work).id, step.id, 'copy')
  }

  /** Closes the open tool, and the picture is as it was before. What was paid for can be redone. */
  async abort(): Promise<void> {
    const { tool } = this.state.value
    if (!tool) return
    logAnalyticsEvent('sm_edit_skip', { name: tool.kind })
    await this.#leaveTool()
  }

  /** Closes the open tool as a person means it who just goes on: what it has made stays. */
  end(): Promise<void> {
    return this.#isChanged ? this.confirm() : this.abort()
  }

  get #isChanged(): boolean {
    return hasResult(this.state.value) && (!this.#edit || this.#edit !== this.#unchanged)
  }

  get changes(): Value<EditState> {
    return this.state
  }

  canStep(by: -1 | 1): boolean {
    return canStep(this.state.value, by)
  }

  step(by: -1 | 1): Promise<void> {
    return this.#ways.enqueue(() => this.#step(by))
  }

  async #step(by: -1 | 1): Promise<void> {
    const { value } = this.state
    if (by > 0 && value.tool?.undone) return this.#redo()
    const undoesPreview = by < 0 && value.tool?.previews === true
    const next = undoesPreview
      ? { ...value, tool: { ...value.tool!, previews: false, undone: true } }
      : stepped(value, by)
    // Loaded first: the picture and the buttons change at once.
    const shown = await this.#shownAt(next)
    if (this.state.value !== value) return
    this.#edit = null
    this.state.value = next
    this.shown.value = shown
    if (this.live.value) void this.drawLive()
    const { steps, at } = next.history
    if (next.history !== value.history)
      void this.#later(() => this.#note(at === steps.length - 1 ? null : steps[at]!.id))
  }

  /** Shows the picture as it was before the open tool, or before all edits. */
  async compare(shows: boolean): Promise<void> {
    this.#comparing = shows
    const { history, tool } = this.state.value
    const before = shows ? await this.#smallOf((tool?.work ?? history).steps[0]!) : null
    // After a short tap the finger is gone before the picture is there.
    if (this.#comparing === shows) this.compared.value = before
  }

  /** The whole picture as it shows now, ready to save or share; an open tool is confirmed first. */
  async export(): Promise<string> {
    await this.end()
    return this.stored()
  }

  /** The file of the whole picture, once all of it is stored. */
  async stored(): Promise<string> {
    await this.#queue.idle()
    return this.#pathOf(currentStep(this.state.value))
  }

  /** Ends the session. What a tool has made and nobody has dismissed stays as a step. */
  close(): Promise<void> {
    this.#closing ??= this.#close()
    return this.#closing
  }

  async #close(): Promise<void> {
    if (this.project.lost.value !== 'deleted') await this.end().catch((error) => void errorPresenter().present(error))
    await this.#queue.idle()
    const step = currentStep(this.state.value)
    await this.options.handBack?.(step.id === 0 ? null : this.#pathOf(step))
    this.endLive()
    this.#stopFollowing()
    // The project is whole: whoever opens it again need not wait for the rest.
    await this.project.letGo()
    await Promise.all([this.#whole.close(), this.#draft.close()])
    await platform().files.remove(this.place.folder)
    await this.place.release()
  }

  #newWork(): StepFiles {
    return new StepFiles(`${this.place.folder}tool${++this.#tools}/`)
  }

  get #steps(): StepFiles {
    return new StepFiles(procFolderOf(this.folder))
  }

  /**
   * Does something to the stored steps after all that was asked for before. Answers whether it worked: if not, what is
   * stored counts, and the person was told.
   */
  async #later(work: () => Promise<void>): Promise<boolean> {
    const failures = this.#failures
    this.#waiting++
    this.storing.value = true
    try {
      await this.#queue.enqueue(async () => {
        // What stands on a step that could not be stored has nothing to stand on.
        if (failures !== this.#failures) return
        try {
          await work()
        } catch (error) {
          this.#failures++
          await this.#fallBack()
          void errorPresenter().present(error)
        }
      })
      return failures === this.#failures
    } finally {
      this.storing.value = --this.#waiting > 0
    }
  }

  async #fallBack(): Promise<void> {
    // The next opening would make what the person was told is lost.
    await forgetAsked(this.#steps)
    const history = await loadHistory(this.folder)
    if (!history) return
    this.#endTool()
    this.#wholeBase = this.#draftBase = ''
    this.state.value = { history, tool: null }
    await this.#show()
  }

  /** Where a step lies: above the one that a tool was opened on in the working folder. */
  #filesOf(step: Step, { tool, history } = this.state.value): StepFiles {
    return tool && step.id > shownStep(history).id && tool.work.steps.includes(step) ? this.#work : this.#steps
  }
  #pathOf = (step: Step): string => this.#filesOf(step).picture(step.id)

  async #openWhole(path: string): Promise<void> {
    if (this.#wholeBase === path) return
    await this.#whole.setBase(path)
    this.#wholeBase = path
  }

  /** Answers whether it is the whole picture. */
  async #openDraft(step = currentStep(this.state.value)): Promise<boolean> {
    const files = this.#filesOf(step)
    const isWhole = !platform().files.has(files.small(step.id))
    const path = isWhole ? files.picture(step.id) : files.small(step.id)
    if (this.#draftBase !== path) await this.#draft.setBase(path)
    this.#draftBase = path
    return isWhole
  }

  async #drafted(edit: Edit): Promise<ImageBitmap> {
    await this.#openDraft()
    await apply(edit, this.#draft)
    return this.#draft.output()
  }

  async #leaveTool(): Promise<void> {
    const { tool } = this.state.value
    const paid = tool?.work.steps.findLastIndex(({ job }) => job) ?? -1
    if (tool && paid > 0) await this.#commit({ ...tool, work: { ...tool.work, at: paid } }, { aside: true })
    else {
      this.state.value = closed(this.state.value)
      this.#endTool()
      const work = this.#work
      void this.#later(() => work.clear())
    }
    await this.#show()
  }

  #endTool(): void {
    this.#edit = null
    this.endLive()
  }

  /** Ends live drawing, for what gives the picture another shape. */
  endLive(): void {
    this.#liveCalls++
    this.live.value?.close()
    this.live.value = null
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
    const image = await this.#smallOf(step, state)
    // Until its file is written the small copy tells the shape.
    if (!platform().files.has(path)) return { image, width: image.width, height: image.height, path: null }
    const { width, height } = await platform().codec.size(path)
    return { image, width, height, path }
  }

  /** The whole picture of a step is there now: whoever looks closer gets it. */
  #showStored(path: string, size?: { width: number; height: number }): void {
    const shown = this.shown.value
    if (!shown || this.state.value.tool?.previews || this.#pathOf(currentStep(this.state.value)) !== path) return
    this.shown.value = { ...shown, ...size, path }
  }

  async #smallOf(step: Step, state = this.state.value): Promise<ImageBitmap> {
    const files = this.#filesOf(step, state)
    const { codec, files: stored } = platform()
    if (stored.has(files.small(step.id))) return codec.decode(files.small(step.id))
    const path = files.picture(step.id)
    await this.#opening
    const { width, height } = await codec.size(path)
    return codec.decode(path, smallSize(width, height))
  }
}

interface MakeOptions {
  /** The job whose result it is. */
  readonly job?: string
  readonly signal?: AbortSignal
  readonly from?: Step
}

/** Another result in the place of the one that shows. One of another shape tells its size only when it is kept. */
function reshaped(shown: Shown, image: ImageBitmap): Shown {
  const same = image.width === shown.image.width && image.height === shown.image.height
  const { width, height } = same ? shown : image
  return { image, width, height, path: null }
}
