/*
 * Keeps the prompts that have changed a clip in one JSON file and shows them to the program
 * through a notifier. Both loading and adding go through one queue of the store, and adding also
 * holds a lock between tabs while it reads, compares and writes. The file is read again when its
 * entry is not the one known from the last reading, so what another tab wrote is taken in before a
 * new prompt goes behind it. A file that cannot be read in full is copied under another name
 * first, because the next saving replaces it.
 */
import { platform, service } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logInfo, logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { type Entry, nextTimeMs } from '@/platform/files'
import { localTime } from '@/platform/localTime'
import { ValueNotifier } from '@/platform/notifier'
import { oneTabAtATime } from '@/platform/oneTabAtATime'

/** A sentence that has changed a clip, to be used again. */
export interface SavedPrompt {
  readonly id: string
  readonly name: string
  readonly prompt: string
  readonly createdAt: Date
}

const path = 'profiles/your_filters.json'
const longestName = 30

/** Whole characters: half of an emoji would be none. */
export function nameOfPrompt(prompt: string): string {
  // Spreading a string splits it by code points, where `slice` on the string could cut a surrogate
  // pair in two. A prompt of 30 stays as it is; one of 31 becomes its first 30 and an ellipsis.
  const characters = [...prompt]
  return characters.length > longestName ? `${characters.slice(0, longestName).join('')}…` : prompt
}

const newSavedPromptId = (): string => `${nextTimeMs()}_${Math.floor(Math.random() * 16_777_215)}`

/** Null for a record that cannot be used. */
function readPrompt(json: unknown): SavedPrompt | null {
  if (!isJsonObject(json)) return null
  const { id, prompt, name, createdAt } = json
  // A missing date becomes the text "undefined", which gives an invalid date, so the record is
  // refused below. A missing name is no reason to refuse: it is made from the prompt again.
  const date = new Date(String(createdAt))
  if (typeof id !== 'string' || typeof prompt !== 'string' || Number.isNaN(date.getTime())) return null
  return { id, prompt, name: typeof name === 'string' ? name : nameOfPrompt(prompt), createdAt: date }
}

/** The sentences that have worked, the oldest first. */
export class SavedFiltersStore {
  readonly prompts = new ValueNotifier<readonly SavedPrompt[]>([])
  readonly #changes = new FutureStreamer()
  /** The file as it was read last: another tab may have written it since. */
  #known: Entry | null = null

  loadSavedPrompts(): Promise<readonly SavedPrompt[]> {
    return this.#changes.enqueue(() => this.#load())
  }

  async #load(): Promise<readonly SavedPrompt[]> {
    const { files } = platform()
    const entry = files.entry(path)
    // Entries are compared by identity. Without a file, or with the entry that is known already,
    // the list in memory is the answer.
    if (entry && entry !== this.#known) {
      const bytes = await files.read(path)
      const { prompts, isWhole } = readPrompts(bytes)
      // The next saving writes over it.
      if (!isWhole) await files.copy(path, path.replace('.json', `_${nextTimeMs()}.json`))
      this.prompts.value = prompts
      // Set last: if reading or copying throws, the entry stays unknown and the next call tries
      // again.
      this.#known = entry
    }
    return this.prompts.value
  }

  addSavedPrompt(text: string): Promise<void> {
    const prompt = text.trim()
    const add = async () => {
      // Calls `#load` itself, not `loadSavedPrompts`, because this already runs as a step of the
      // queue.
      const before = await this.#load()
      // Compared after trimming, letter by letter: "Make it snow " is a duplicate of "Make it
      // snow", but "make it snow" is not.
      if (!prompt || before.some((one) => one.prompt === prompt)) return
      const saved = { id: newSavedPromptId(), name: nameOfPrompt(prompt), prompt, createdAt: new Date() }
      const next = [...before, saved]
      const json = next.map((one) => ({ ...one, createdAt: localTime(one.createdAt) }))
      await platform().files.write(path, JSON.stringify(json))
      // Only after the write, so that a failed one leaves the shown list as it was.
      this.prompts.value = next
    }
    return this.#changes.enqueue(() => oneTabAtATime(path, add))
  }
}

function readPrompts(bytes: Uint8Array): { prompts: readonly SavedPrompt[]; isWhole: boolean } {
  try {
    // With `fatal`, broken UTF-8 throws instead of turning into replacement characters, and the
    // file counts as not whole.
    const json: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
    if (!Array.isArray(json)) throw new TypeError('not a list')
    const prompts = json.map(readPrompt).filter((one) => one !== null)
    const lost = json.length - prompts.length
    if (lost) logWarning(`SavedFiltersStore: ${lost} prompts cannot be read`)
    // Of five records with one unusable, four are returned and `isWhole` is false, which makes
    // `#load` copy the file. An empty list is whole.
    return { prompts, isWhole: !lost }
  } catch (error) {
    logInfo(`SavedFiltersStore: starting with empty list (${error})`)
    return { prompts: [], isWhole: false }
  }
}

export const savedPrompts = service(() => new SavedFiltersStore())
