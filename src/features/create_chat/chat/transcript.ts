import { platform } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logWarning } from '@/app/logging/log'
import type { AiChatState } from '@/features/create_chat/chat/chatState'
import { type ChatMessage, chatMessageFromJson, chatMessageToJson } from '@/features/create_chat/chat/messages'
import { nextTimeMs } from '@/platform/files'

type Transcript = Pick<AiChatState, 'messages' | 'seconds'>

const fileOf = (folder: string) => `${folder}chat.json`

/** Writes the whole chat. A failure is told in the log; the next change writes everything again. */
export async function saveTranscript(folder: string, { messages, seconds }: Transcript): Promise<void> {
  const json = { version: 1, messages: messages.map(chatMessageToJson), videoDurations: seconds }
  try {
    await platform().files.write(fileOf(folder), JSON.stringify(json))
  } catch (error) {
    logWarning('Failed to persist AI chat transcript', error)
  }
}

/** Reads a chat again. A file that makes no sense is set aside, never written over. */
export async function loadTranscript(folder: string): Promise<Transcript> {
  const { files } = platform()
  const path = fileOf(folder)
  if (!files.has(path)) return { messages: [], seconds: {} }
  try {
    const json: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(await files.read(path)))
    if (!isJsonObject(json) || !Array.isArray(json.messages)) throw new TypeError('There are no messages')
    return {
      messages: json.messages.filter(isJsonObject).map((message) => moved(chatMessageFromJson(message), folder)),
      seconds: isJsonObject(json.videoDurations) ? numbersOf(json.videoDurations) : {},
    }
  } catch (error) {
    const aside = `${folder}chat_damaged_${nextTimeMs()}.json`
    logWarning(`Failed to load AI chat transcript; it lies in ${aside} now`, error)
    await files.move(path, aside)
    return { messages: [], seconds: {} }
  }
}

/** All files of a chat lie in its project, whose folder follows its name. */
function moved(message: ChatMessage, folder: string): ChatMessage {
  const here = (path: string) => path.replace(/^\/?projects\/[^/]+\//, folder)
  const { imagePaths, outputPath } = message
  return { ...message, imagePaths: imagePaths.map(here), outputPath: outputPath && here(outputPath) }
}

const numbersOf = (map: Record<string, unknown>): Record<string, number> =>
  Object.fromEntries(Object.entries(map).filter((entry): entry is [string, number] => typeof entry[1] === 'number'))
