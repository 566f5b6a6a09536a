/** One entry of a chat: what a person asked for, or what the assistant answered. */
export interface ChatMessage {
  readonly isAgent: boolean
  /** What the bubble says. */
  readonly text: string
  /** The pictures and videos that a person sent along. */
  readonly imagePaths: readonly string[]
  /** What was asked for, where the bubble says something shorter. */
  readonly prompt?: string
  readonly jobId?: string
  /** Where the job's result goes. Its extension may turn out to be another one. */
  readonly outputPath?: string
  /** The turn ended without a result. */
  readonly failed: boolean
}

export const agentReply = (text: string): ChatMessage => ({ isAgent: true, text, imagePaths: [], failed: false })

/** A message as the file keeps it: only what it has. */
export function chatMessageToJson(message: ChatMessage): Record<string, unknown> {
  const { isAgent, text, imagePaths, prompt, jobId, outputPath, failed } = message
  return {
    isAgent,
    text,
    ...(imagePaths.length && { imagePaths }),
    ...(prompt !== undefined && { prompt }),
    ...(jobId !== undefined && { jobId }),
    ...(outputPath !== undefined && { outputPath }),
    ...(failed && { failed }),
  }
}

/** Reads one message. A value of another kind than it should be throws: the file is damaged. */
export function chatMessageFromJson(json: Readonly<Record<string, unknown>>): ChatMessage {
  const optional = <T>(key: string, isRight: (value: unknown) => value is T): T | undefined => {
    const value = json[key]
    if (value === undefined) return undefined
    if (!isRight(value)) throw new TypeError(`"${key}" of a chat message is ${JSON.stringify(value)}`)
    return value
  }
  const isAgent = optional('isAgent', isTruth) ?? false
  const text = optional('text', isText) ?? ''
  if (isAgent) return agentReply(text)
  return {
    isAgent,
    text,
    imagePaths: optional('imagePaths', isTexts) ?? [],
    prompt: optional('prompt', isText),
    jobId: optional('jobId', isText),
    outputPath: optional('outputPath', isText),
    failed: optional('failed', isTruth) ?? false,
  }
}

const isText = (value: unknown): value is string => typeof value === 'string'
const isTruth = (value: unknown): value is boolean => typeof value === 'boolean'
const isTexts = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText)
