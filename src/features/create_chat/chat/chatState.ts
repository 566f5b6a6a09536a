import { mediaKindOf } from '@/app/storage/mediaKind'
import { agentReply, type ChatMessage } from '@/features/create_chat/chat/messages'
import { isSameResult } from '@/jobs/paths'
import { nameOf } from '@/platform/filePaths'

/** One chat as the page shows it. Files, jobs and the page change it only through `changeChat`. */
export interface AiChatState {
  /** The chat's project, ending in "/"; a new chat gets one with its first photo or video. */
  readonly folder: string | null
  readonly messages: readonly ChatMessage[]
  /** What the chat began with. */
  readonly sources: readonly string[]
  /** What goes along with the chosen result in the next turn. */
  readonly attachments: readonly string[]
  /** All results, the newest last. */
  readonly outputs: readonly string[]
  /** The result that is shown, and that the next turn changes. */
  readonly selected: number
  /** Lengths of the known videos, by `lengthKeyOf`. */
  readonly seconds: Readonly<Record<string, number>>
  /** Whether the backend works on something for this chat. */
  readonly jobRunning: boolean
}

export const emptyChat: AiChatState = {
  folder: null,
  messages: [],
  sources: [],
  attachments: [],
  outputs: [],
  selected: 0,
  seconds: {},
  jobRunning: false,
}

export type ChatChange =
  | { readonly type: 'opened'; readonly chat: Partial<AiChatState> }
  /** The files that the chat begins with are others than before. */
  | {
      readonly type: 'sourcesChanged'
      readonly folder: string
      readonly sources: readonly string[]
      readonly seconds?: AiChatState['seconds']
    }
  | { readonly type: 'attached'; readonly path: string; readonly seconds: number }
  | { readonly type: 'removed'; readonly path: string }
  | { readonly type: 'selected'; readonly index: number }
  /** A turn whose result is a known video also brings its length. */
  | { readonly type: 'asked'; readonly turn: ChatMessage; readonly seconds?: number }
  /** The last turn starts once more, with a new place for its result. */
  | { readonly type: 'retried'; readonly outputPath: string }
  | { readonly type: 'submitted'; readonly jobId: string }
  | { readonly type: 'jobRunning'; readonly running: boolean }
  | { readonly type: 'answered'; readonly outputPath: string; readonly reply: string }
  /** What is hopeless would fail again, so nobody is asked to try that. */
  | { readonly type: 'failed'; readonly outputPath: string; readonly reply: string; readonly hopeless?: boolean }

/** The whole life of a chat: every change gives a new state. */
export function changeChat(state: AiChatState, change: ChatChange): AiChatState {
  switch (change.type) {
    case 'opened':
      return { ...state, ...change.chat }
    case 'sourcesChanged': {
      const { folder, sources } = change
      return { ...state, folder, sources, seconds: { ...state.seconds, ...change.seconds } }
    }
    case 'attached': {
      const seconds = change.seconds > 0 ? { [lengthKeyOf(change.path)]: change.seconds } : {}
      return {
        ...state,
        attachments: [...state.attachments, change.path],
        seconds: { ...state.seconds, ...seconds },
      }
    }
    case 'removed': {
      const { [lengthKeyOf(change.path)]: _length, ...seconds } = state.seconds
      const without = (paths: readonly string[]) => paths.filter((path) => path !== change.path)
      return { ...state, sources: without(state.sources), attachments: without(state.attachments), seconds }
    }
    case 'selected':
      return change.index === state.selected ? state : { ...state, selected: change.index }
    case 'asked': {
      const { turn, seconds } = change
      const lengths = seconds && turn.outputPath ? { [lengthKeyOf(turn.outputPath)]: seconds } : {}
      return { ...state, messages: [...state.messages, turn], seconds: { ...state.seconds, ...lengths } }
    }
    case 'retried': {
      const index = lastTurnIndex(state)
      if (index < 0) return state
      const turn = { ...state.messages[index]!, failed: false, jobId: undefined, outputPath: change.outputPath }
      // The reply that told of the failure goes with it.
      return { ...state, messages: [...state.messages.slice(0, index), turn] }
    }
    case 'submitted': {
      const index = lastTurnIndex(state)
      const turn = state.messages[index]
      if (!turn) return state
      const length = longestSeconds(turn.imagePaths, state.seconds)
      return {
        ...state,
        messages: state.messages.with(index, { ...turn, jobId: change.jobId }),
        attachments: state.attachments.filter((path) => !turn.imagePaths.includes(path)),
        seconds:
          length && turn.outputPath ? { ...state.seconds, [lengthKeyOf(turn.outputPath)]: length } : state.seconds,
      }
    }
    case 'jobRunning':
      return change.running === state.jobRunning ? state : { ...state, jobRunning: change.running }
    case 'answered': {
      const { outputPath } = change
      const known = state.outputs.includes(outputPath)
      const outputs = known ? state.outputs : [...state.outputs, outputPath]
      const selected = known ? state.selected : outputs.length - 1
      return { ...state, outputs, selected, messages: withReply(state.messages, change, false) }
    }
    case 'failed':
      return { ...state, messages: withReply(state.messages, change, !change.hopeless) }
  }
}

/**
 * Ends the turn that this result belongs to with a reply, once. Only a result that comes after all takes the place of a
 * failure.
 */
function withReply(
  messages: readonly ChatMessage[],
  { outputPath, reply }: { outputPath: string; reply: string },
  failed: boolean,
): readonly ChatMessage[] {
  const index = messages.findLastIndex((one) => !one.isAgent && isSameResult(one.outputPath ?? '', outputPath))
  const turn = messages[index]
  const isAnswered = messages[index + 1]?.isAgent === true
  if (!turn || (isAnswered && (failed || !turn.failed))) return messages
  const after = messages.slice(index + (isAnswered ? 2 : 1))
  return [...messages.slice(0, index), { ...turn, failed }, agentReply(reply), ...after]
}

const lastTurnIndex = ({ messages }: AiChatState): number => messages.findLastIndex((one) => !one.isAgent)
export const lastTurn = (state: AiChatState): ChatMessage | undefined => state.messages[lastTurnIndex(state)]

/** The turn that still waits for its reply. */
export function openTurn({ messages }: AiChatState): ChatMessage | undefined {
  const last = messages.at(-1)
  return last && !last.isAgent && !last.failed ? last : undefined
}

/** While a turn is on its way, nothing can be added, removed or sent. */
export const isBusy = (state: AiChatState): boolean => state.jobRunning || openTurn(state) !== undefined

export const canRetry = (state: AiChatState): boolean => !isBusy(state) && lastTurn(state)?.failed === true

export const selectedOutput = ({ outputs, selected }: AiChatState): string | undefined =>
  outputs[Math.min(selected, outputs.length - 1)]

/** What the next turn works on. */
export function nextTurnInputs(state: AiChatState): readonly string[] {
  const output = selectedOutput(state)
  return output === undefined ? state.sources : [output, ...state.attachments]
}

/** The turn that made a result. */
export const turnOf = ({ messages }: AiChatState, output = ''): ChatMessage | undefined =>
  messages.find(({ isAgent, outputPath }) => !isAgent && outputPath !== undefined && isSameResult(outputPath, output))

/** What the page lists above the prompt. */
export const stripPaths = (state: AiChatState): readonly string[] =>
  state.outputs.length ? state.attachments : state.sources

/** Before the first turn, ideas for it stand in the chat. */
export const showsSuggestions = (state: AiChatState): boolean => state.sources.length > 0 && !lastTurn(state)

export const isVideo = (path: string): boolean => mediaKindOf(path) === 'video'

/** The place of a file in its project, whose folder can change. Two turns may each have an "input_0.mp4". */
export const lengthKeyOf = (path: string): string => path.replace(/^\/?projects\/[^/]+\//, '')

/** The length of a video; 0 for an unknown one. Older chats know theirs by the name alone. */
export const secondsOf = (path: string, seconds: AiChatState['seconds']): number =>
  seconds[lengthKeyOf(path)] ?? seconds[nameOf(path)] ?? 0

export const longestSeconds = (paths: readonly string[], seconds: AiChatState['seconds']): number =>
  Math.max(0, ...paths.filter(isVideo).map((path) => secondsOf(path, seconds)))
