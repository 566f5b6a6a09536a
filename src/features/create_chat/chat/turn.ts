import { pathExtension } from '@/app/storage/mediaKind'
import type { JobStep } from '@/content/catalogue'
import type { Order } from '@/credits/priceList'
import { isAddedLater } from '@/features/create_chat/chat/chatFiles'
import {
  type AiChatState,
  isBusy,
  isVideo,
  longestSeconds,
  nextTurnInputs,
  secondsOf,
} from '@/features/create_chat/chat/chatState'
import { textsOf } from '@/l10n/useTexts'

/** At most this many photos, and as many videos, go into one turn. */
const mostOfAKind = 3

const freePlaces = (state: AiChatState) => {
  const inputs = nextTurnInputs(state)
  const videos = inputs.filter(isVideo).length
  return { images: mostOfAKind - (inputs.length - videos), videos: mostOfAKind - videos }
}

export function canAdd(state: AiChatState): boolean {
  const free = freePlaces(state)
  return !isBusy(state) && (free.images > 0 || free.videos > 0)
}

/** Those of the picked files, in their order, for which the next turn still has room. */
export function acceptWithinLimits(state: AiChatState, picked: readonly string[]): string[] {
  const free = freePlaces(state)
  return picked.filter((path) => free[isVideo(path) ? 'videos' : 'images']-- > 0)
}

export const canSend = (state: AiChatState, text: string): boolean =>
  text.trim() !== '' && nextTurnInputs(state).length > 0 && !isBusy(state)

/** What decides the price of a turn: its longest video. Nothing is asked for without inputs. */
export const turnOrder = (inputs: readonly string[], seconds: AiChatState['seconds']): Order | null =>
  inputs.length ? { kind: 'aiChatEdit', seconds: longestSeconds(inputs, seconds) } : null

interface NamedInput {
  path: string
  isVideo: boolean
  /** "image", "image2" and so on; videos count apart. */
  name: string
}

export function nameInputs(inputs: readonly string[]): NamedInput[] {
  const counts = { image: 0, video: 0 }
  return inputs.map((path) => {
    const kind = isVideo(path) ? 'video' : 'image'
    const count = ++counts[kind]
    return { path, isVideo: kind === 'video', name: count > 1 ? `${kind}${count}` : kind }
  })
}

/** The one step of a turn. Beside a video, pictures only show what is meant. */
export function buildChatSteps(prompt: string, inputs: readonly NamedInput[]): JobStep[] {
  const videos = inputs.filter((one) => one.isVideo)
  const images = inputs.filter((one) => !one.isVideo)
  const withRole = (role: string) => (one: NamedInput) => ({ source: `user:${one.name}`, role })
  return [
    {
      engine: videos.length ? 'omni' : 'gemini',
      inputs: videos.length
        ? [...images.map(withRole('refImage')), ...videos.map(withRole('video'))]
        : images.map(withRole('image')),
      prompt,
      outputs: [{}],
    },
  ]
}

/** Everything that the backend has to know of a turn. What is added to a result is what the person speaks of next. */
export function turnParameters(prompt: string, paths: readonly string[], seconds: AiChatState['seconds']) {
  const inputs = nameInputs(paths)
  const added = inputs.slice(1).findLast(({ path }) => isAddedLater(path))
  const videoSeconds = inputs.filter((one) => one.isVideo).reduce((sum, { path }) => sum + secondsOf(path, seconds), 0)
  return {
    steps: buildChatSteps(prompt, inputs),
    uploads: Object.fromEntries(inputs.map(({ path, name }) => [`${name}${pathExtension(path)}`, path])),
    parameters: {
      ...(videoSeconds > 0 && { video_seconds: videoSeconds }),
      ...(added && { added_input: added.name }),
    },
  }
}

/** Whether somebody only wants the last change taken back, in English or with the app's own word for it. */
export function asksToUndo(prompt: string): boolean {
  const text = prompt.toLowerCase().replace(/[.!\s]+$/, '')
  return text === textsOf('common').undo.toLowerCase() || undoing.test(text)
}

const undoing =
  /^(?:please )?(?:undo|revert|take back|go back)(?: (?:it|that|this|(?:the|that|this|my) (?:last )?(?:one|change|edit|step)))?(?: please)?$/
