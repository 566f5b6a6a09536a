import { platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { newestOnly } from '@/app/logging/serialQueue'
import { pathExtension } from '@/app/storage/mediaKind'
import {
  appendSourceInput,
  copyTurnAttachment,
  createChatProject,
  listOutputs,
  listSourceInputs,
  listUnsentAttachments,
  nextTurnFolder,
  removeInputFile,
  removeSourceInput,
} from '@/features/create_chat/chat/chatFiles'
import {
  type AiChatState,
  type ChatChange,
  canRetry,
  changeChat,
  emptyChat,
  isBusy,
  isVideo,
  lastTurn,
  lengthKeyOf,
  nextTurnInputs,
  openTurn,
  secondsOf,
  selectedOutput,
  turnOf,
} from '@/features/create_chat/chat/chatState'
import { agentReply, type ChatMessage } from '@/features/create_chat/chat/messages'
import { type ProbedInput, probeInputs } from '@/features/create_chat/chat/pickInputs'
import { loadTranscript, saveTranscript } from '@/features/create_chat/chat/transcript'
import { asksToUndo, canSend, turnOrder, turnParameters } from '@/features/create_chat/chat/turn'
import { generalErrorText, showMessageBar } from '@/gui_widgets/popups/messages'
import { errorPresenter, runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { isWorthAnotherTry, jobFailureText } from '@/jobs/jobFailure'
import { isPaidFor, jobFor, type LateResult, lateResult, startLateJob, whileSending } from '@/jobs/lateResults'
import { isStandInResult, markStandIn, shortfallAt } from '@/jobs/standIns'
import { textsOf } from '@/l10n/useTexts'
import { folderOf, trimPath } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'
import { type Stop, ValueNotifier } from '@/platform/notifier'
import { procFolderOf, setSelectedProject } from '@/projects/projectFolder'

/** Binds one open chat to its files and to the backend. It lives as long as its page; its jobs outlive it. */
export class AiChatSession {
  readonly state = new ValueNotifier<AiChatState>(emptyChat)
  /** Whether something that was picked is on its way into the chat: a turn that is sent now would go without it. */
  readonly taking = new ValueNotifier(false)
  #saved: Promise<void> = Promise.resolve()
  #stopJobs: Stop = () => {}
  #hide: Stop = () => {}
  #place = { isSeen: true, layer: 0 }
  #closed = false

  /** Opens the chat of a project, or begins a new one. */
  async open(project: string | null): Promise<void> {
    const greeting = agentReply(textsOf('aichat').greeting)
    if (!project) this.#change({ type: 'opened', chat: { messages: [greeting] } })
    else {
      const folder = `${trimPath(project)}/`
      if (!platform().files.has(folder)) throw new Error(`There is no chat in ${folder}`)
      const { messages, seconds } = await loadTranscript(folder)
      const outputs = listOutputs(folder)
      this.#change({
        type: 'opened',
        chat: {
          folder,
          messages: messages.length ? messages : [greeting],
          seconds,
          sources: listSourceInputs(folder),
          attachments: listUnsentAttachments(folder, messages),
          outputs,
          selected: Math.max(outputs.length - 1, 0),
        },
      })
    }
    if (this.#closed) return
    const stop = backgroundJobs().listen(() => void this.#followResults(null))
    this.#stopJobs = () => {
      stop()
      this.#hide()
      if (this.state.value.folder) backgroundJobs().openChats.delete(this.state.value.folder)
    }
    this.#announce()
    await this.#followResults(null)
  }

  close(): void {
    this.#closed = true
    this.#stopJobs()
  }

  /** While nobody sees the chat, others tell how its turns end; it catches up as soon as it is seen again. */
  setPlace(isSeen: boolean, layer: number): void {
    this.#place = { isSeen, layer }
    this.#announce()
  }

  #announce(): void {
    const { folder } = this.state.value
    const { isSeen, layer } = this.#place
    if (!folder || this.#closed) return
    this.#hide()
    backgroundJobs().openChats.add(folder)
    this.#hide = isSeen ? backgroundJobs().showPage({ kinds: ['aiChatEdit'], project: folder, layer }) : () => {}
  }

  /** Every change of what was said is written at once, one after the other. */
  #change(change: ChatChange): void {
    const before = this.state.value
    const next = changeChat(before, change)
    this.state.value = next
    const { folder, messages, seconds } = next
    if (folder && (messages !== before.messages || seconds !== before.seconds))
      this.#saved = saveTranscript(folder, { messages, seconds })
  }

  select(index: number): void {
    this.#change({ type: 'selected', index })
  }

  /** Looks at what was picked, and puts it into the chat. */
  async take(paths: readonly string[]): Promise<void> {
    this.taking.value = true
    try {
      await this.add(await probeInputs(paths))
    } finally {
      this.taking.value = false
    }
  }

  /** Copies media into the chat: for its beginning while there is no result, else for the next turn. */
  async add(inputs: readonly ProbedInput[]): Promise<void> {
    if (!inputs.length || isBusy(this.state.value)) return
    const failed = await runWithBusyIndicator(() =>
      this.state.value.outputs.length ? this.#addAttachments(inputs) : this.#addSources(inputs),
    )
    if (failed) void showMessageBar(generalErrorText())
  }

  /** Answers whether one could not be copied. */
  async #addSources(inputs: readonly ProbedInput[]): Promise<boolean> {
    let { folder } = this.state.value
    const copies: (string | null)[] = []
    if (folder) for (const { path } of inputs) copies.push(await appendSourceInput(folder, path))
    else {
      const made = await createChatProject(inputs.map(({ path }) => path))
      if (!made) return true
      folder = made.folder
      copies.push(...made.copies)
      await setSelectedProject(folder)
    }
    const seconds = Object.fromEntries(
      copies.flatMap((copy, index) =>
        copy && inputs[index]!.seconds > 0 ? [[lengthKeyOf(copy), inputs[index]!.seconds]] : [],
      ),
    )
    this.#change({ type: 'sourcesChanged', folder, sources: listSourceInputs(folder), seconds })
    this.#announce()
    return copies.includes(null)
  }

  async #addAttachments(inputs: readonly ProbedInput[]): Promise<boolean> {
    const { folder, attachments } = this.state.value
    const turnFolder = attachments[0] ? `${folderOf(attachments[0])}/` : nextTurnFolder(folder!)
    let failed = false
    for (const { path, seconds } of inputs) {
      const copy = await copyTurnAttachment(turnFolder, path)
      if (copy) this.#change({ type: 'attached', path: copy, seconds })
      else failed = true
    }
    return failed
  }

  async remove(path: string): Promise<void> {
    const { folder, outputs, attachments } = this.state.value
    if (!folder || isBusy(this.state.value)) return
    if (outputs.length && !attachments.includes(path)) return
    this.#change({ type: 'removed', path })
    await (outputs.length ? removeInputFile(path) : removeSourceInput(folder, path))
  }

  /** Sends a turn. `label` is what the bubble says in place of the prompt. */
  async send(prompt: string, label?: string): Promise<void> {
    const { value: state } = this.state
    if (!canSend(state, prompt)) return
    const text = prompt.trim()
    if (asksToUndo(text)) return this.#undo(text)
    const imagePaths = nextTurnInputs(state)
    const turn = { isAgent: false, text: label?.trim() || text, imagePaths, prompt: text, failed: false }
    this.#change({ type: 'asked', turn: { ...turn, outputPath: this.#newOutputPath(imagePaths) } })
    await this.#submit(label ? 'chip' : 'prompt')
  }

  /** Shows once more, as a new result, what the chosen one was made from. That is free and loses nothing. */
  async #undo(text: string): Promise<void> {
    const { value: state } = this.state
    const { files } = platform()
    const texts = textsOf('aichat')
    const output = selectedOutput(state)
    const maker = turnOf(state, output)
    // What no turn made, such as a result of the editor, followed the one before it.
    const before = maker ? maker.imagePaths[0] : state.outputs[state.outputs.indexOf(output ?? '') - 1]
    const outputPath = `${procFolderOf(state.folder!)}${nextTimeMs()}${pathExtension(before ?? '')}`
    // Taken back again, it goes a further step back.
    const imagePaths = (before && turnOf(state, before)?.imagePaths) || []
    const seconds = before && secondsOf(before, state.seconds)
    this.#change({
      type: 'asked',
      turn: { isAgent: false, text, imagePaths, outputPath, failed: false },
      ...(seconds && { seconds }),
    })
    const fail = (reply: string) => this.#change({ type: 'failed', outputPath, reply, hopeless: true })
    if (!before || !files.has(before)) return fail(texts.nothingToTakeBack)
    await whileSending(outputPath, async () => {
      try {
        await files.copy(before, outputPath)
        if (isStandInResult(before)) await markStandIn(outputPath, shortfallAt(before))
        this.#change({ type: 'answered', outputPath, reply: texts.takenBack })
      } catch (error) {
        logWarning('An AI chat could not take a change back', error)
        fail(texts.turnFailed)
      }
    })
  }

  /** Sends the last turn once more, with what it had then. */
  async retry(): Promise<void> {
    const turn = lastTurn(this.state.value)
    if (!turn || !canRetry(this.state.value)) return
    // What only could not be fetched is paid for.
    const paid = turn.outputPath && jobFor(turn.outputPath)
    if (paid && isPaidFor(paid)) {
      this.#change({ type: 'retried', outputPath: turn.outputPath! })
      this.#change({ type: 'submitted', jobId: paid.id })
      backgroundJobs().fetchAgain(paid.id)
      return
    }
    const { files } = platform()
    if (!promptOf(turn) || !turn.imagePaths.every((path) => files.has(path))) {
      void showMessageBar(generalErrorText())
      return
    }
    this.#change({ type: 'retried', outputPath: this.#newOutputPath(turn.imagePaths) })
    await this.#submit('retry')
  }

  /** The job that the open turn waits for. */
  get job(): JobRecord | undefined {
    return this.state.value.folder ? this.#jobs().find(isActive) : undefined
  }

  /** Gives the open turn up. It can be asked for again; a result that was finished before comes all the same. */
  async cancel(): Promise<void> {
    const { job } = this
    if (!job) return
    this.#change({ type: 'failed', outputPath: job.outputPath, reply: textsOf('io').processCancelled })
    await backgroundJobs().giveUpJob(job.id)
  }

  /** The place of the result is known before the job is: by it a turn finds its job again after a restart. */
  #newOutputPath(inputs: readonly string[]): string {
    return `${procFolderOf(this.state.value.folder!)}${nextTimeMs()}.${inputs.some(isVideo) ? 'mp4' : 'png'}`
  }

  /** Gives the open turn to the backend. The rest of the page stays usable meanwhile. */
  async #submit(source: 'prompt' | 'chip' | 'retry'): Promise<void> {
    const turn = openTurn(this.state.value)!
    const { seconds } = this.state.value
    const texts = textsOf('aichat')
    const outputPath = turn.outputPath!
    const start = () =>
      startLateJob('aiChatEdit', {
        ...turnParameters(promptOf(turn), turn.imagePaths, seconds),
        outputPath,
        order: turnOrder(turn.imagePaths, seconds) ?? {},
        notice: { title: texts.answerReadyTitle, body: texts.answerReadyBody },
      })
    // What a person could put right, such as a missing sign-in, is tried again once.
    const job = await whileSending(outputPath, async () => {
      await this.#saved
      return start().catch(async (error) =>
        (await errorPresenter().present(error)) ? start().catch(() => 'failed' as const) : 'failed',
      )
    })
    if (job === 'failed') this.#change({ type: 'failed', outputPath, reply: texts.turnFailed })
    else {
      logAnalyticsEvent('aichat_req_gen', { source })
      if (job) this.#change({ type: 'submitted', jobId: job.id })
    }
    // The page may have been closed and opened again meanwhile, with another session.
    backgroundJobs().notify()
  }

  #jobs(): JobRecord[] {
    const results = procFolderOf(this.state.value.folder!)
    return backgroundJobs().jobs.filter(
      (job) => job.featureName === 'aiChatEdit' && trimPath(job.outputPath).startsWith(results),
    )
  }

  /** Gives every turn its reply once its result is there or nothing will come, also after the chat or the app was closed. */
  readonly #followResults = newestOnly<null>(async () => {
    if (!this.state.value.folder || this.#closed || !this.#place.isSeen) return
    const open = openTurn(this.state.value)
    // Old chats did not note where its result goes: nobody can find that.
    if (open && !open.outputPath) this.#answer('', { state: 'none' })
    const awaited = new Set([...this.#jobs().map((job) => job.outputPath), open?.outputPath])
    for (const outputPath of awaited) if (outputPath) this.#answer(outputPath, await lateResult(outputPath))
    this.#change({ type: 'jobRunning', running: this.#jobs().some(isActive) })
  })

  #answer(outputPath: string, result: LateResult): void {
    const { state, job } = result
    const texts = textsOf('aichat')
    if (state === 'coming') return
    if (state === 'there')
      this.#change({
        type: 'answered',
        outputPath: result.path,
        reply: isStandInResult(result.path) ? texts.nearestResult : texts.resultReady,
      })
    else {
      const reply = job ? jobFailureText(job) : texts.turnFailed
      this.#change({ type: 'failed', outputPath, reply, hopeless: job && !isWorthAnotherTry(job) })
    }
    // What can be fetched again is followed on.
    if (job && state !== 'unfetched') void backgroundJobs().stopTrackingJob(job.id)
  }
}

const promptOf = ({ prompt, text }: ChatMessage): string => (prompt ?? text).trim()
