import { platform, service } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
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
  isSameResult,
  isVideo,
  lastTurn,
  lengthKeyOf,
  nextTurnInputs,
  openTurn,
} from '@/features/create_chat/chat/chatState'
import { agentReply, type ChatMessage } from '@/features/create_chat/chat/messages'
import { type ProbedInput, probeInputs } from '@/features/create_chat/chat/pickInputs'
import { loadTranscript, saveTranscript } from '@/features/create_chat/chat/transcript'
import { canSend, turnOrder, turnParameters } from '@/features/create_chat/chat/turn'
import { generalErrorText, showMessageBar } from '@/gui_widgets/popups/messages'
import { errorPresenter, runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { isWorthAnotherTry, jobFailureText } from '@/jobs/jobFailure'
import { settledPendingJobs } from '@/jobs/pendingJobs'
import { runTrackedJob } from '@/jobs/runJob'
import { textsOf } from '@/l10n/useTexts'
import { folderOf, trimPath } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'
import { type Stop, ValueNotifier } from '@/platform/notifier'
import { procFolderOf, setSelectedProject } from '@/projects/projectFolder'

/** Places of the results of turns that are on their way to the backend: nobody can have heard of their jobs yet. */
const turnsBeingSent = service(() => new Set<string>())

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
    const stop = backgroundJobs().listen(() => void this.#followJobs())
    this.#stopJobs = () => {
      stop()
      this.#hide()
      if (this.state.value.folder) backgroundJobs().openChats.delete(this.state.value.folder)
    }
    this.#announce()
    await this.#followJobs()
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
    const imagePaths = nextTurnInputs(state)
    const turn = { isAgent: false, text: label?.trim() || text, imagePaths, prompt: text, failed: false }
    this.#change({ type: 'asked', turn: { ...turn, outputPath: this.#newOutputPath(imagePaths) } })
    await this.#submit(label ? 'chip' : 'prompt')
  }

  /** Sends the last turn once more, with what it had then. */
  async retry(): Promise<void> {
    const turn = lastTurn(this.state.value)
    if (!turn || !canRetry(this.state.value)) return
    // What only could not be fetched is paid for.
    const paid = this.#jobs().find((job) => job.id === turn.jobId && hasResult(job))
    if (paid) {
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
    turnsBeingSent().add(outputPath)
    await this.#saved
    const start = () =>
      runTrackedJob('aiChatEdit', {
        ...turnParameters(promptOf(turn), turn.imagePaths, seconds),
        outputPath,
        order: turnOrder(turn.imagePaths, seconds) ?? {},
        notice: { title: texts.answerReadyTitle, body: texts.answerReadyBody },
      })
    // What a person could put right, such as a missing sign-in, is tried again once.
    const job = await start().catch(async (error) =>
      (await errorPresenter().present(error)) ? start().catch(() => null) : null,
    )
    turnsBeingSent().delete(outputPath)
    if (job) {
      logAnalyticsEvent('aichat_req_gen', { source })
      this.#change({ type: 'submitted', jobId: job.id })
    } else this.#change({ type: 'failed', outputPath, reply: texts.turnFailed })
    // The page may have been closed and opened again meanwhile, with another session.
    backgroundJobs().notify()
  }

  #jobs(): JobRecord[] {
    const results = procFolderOf(this.state.value.folder!)
    return backgroundJobs().jobs.filter(
      (job) => job.featureName === 'aiChatEdit' && trimPath(job.outputPath).startsWith(results),
    )
  }

  /** Gives every ended job its reply, also those that ended while the chat or the whole app was closed. */
  async #followJobs(): Promise<void> {
    if (!this.state.value.folder || this.#closed || !this.#place.isSeen) return
    const texts = textsOf('aichat')
    for (const job of this.#jobs()) {
      const { id, status, outputPath, standIn } = job
      if (status === 'completed') {
        this.#change({ type: 'answered', outputPath, reply: standIn ? texts.nearestResult : texts.resultReady })
        void backgroundJobs().stopTrackingJob(id)
      } else if (status === 'failed') {
        this.#change({ type: 'failed', outputPath, reply: jobFailureText(job), hopeless: !isWorthAnotherTry(job) })
        if (!hasResult(job)) void backgroundJobs().stopTrackingJob(id)
      }
    }
    const running = this.#jobs().some(isActive)
    this.#change({ type: 'jobRunning', running })
    if (!running) await this.#endLostTurn()
  }

  /** A turn whose job nobody follows any more has its result on the device, or gets none. */
  async #endLostTurn(): Promise<void> {
    const turn = openTurn(this.state.value)
    const outputPath = turn?.outputPath ?? ''
    if (!turn || turnsBeingSent().has(outputPath)) return
    const { folder } = this.state.value
    const texts = textsOf('aichat')
    const result = listOutputs(folder!).find((path) => isSameResult(path, outputPath))
    if (result) return this.#change({ type: 'answered', outputPath: result, reply: texts.resultReady })
    if (await isPending(turn.jobId, outputPath)) return
    if (openTurn(this.state.value) === turn) this.#change({ type: 'failed', outputPath, reply: texts.turnFailed })
  }
}

const promptOf = ({ prompt, text }: ChatMessage): string => (prompt ?? text).trim()

/** Whether a job failed on this device alone: its result is looked for again, at the latest by the next start. */
const hasResult = ({ status, errorStatus }: JobRecord): boolean => status === 'failed' && errorStatus === undefined

/** Whether the next start, or the one that is going on, looks for this job. */
const isPending = async (jobId: string | undefined, outputPath?: string): Promise<boolean> =>
  (await settledPendingJobs()).some(
    (job) => job.jobId === jobId || (outputPath !== undefined && isSameResult(job.outputPath, outputPath)),
  )
