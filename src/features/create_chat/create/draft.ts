/*
 * Stores the typed prompt and the picture-or-video choice, and builds a page's first form from
 * them; ratio, resolution and style are not stored and start from defaults.
 */
import { logWarning } from '@/app/logging/log'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { optionsFor } from '@/features/create_chat/create/options'
import type { CreateForm } from '@/features/create_chat/create/useCreateForm'

const [promptKey, modeKey] = ['createPrompt', 'createIsVideo']

/** What somebody has typed and not sent yet: a phone may end the page before. */
export function draftForm(): CreateForm {
  const prompt = runtimeStore().readCachedTyped(promptKey, 'text') ?? ''
  // The mode counts only beside a prompt: createJob.ts empties the prompt after a start, so the
  // next form begins as a picture.
  const isVideo = prompt !== '' && runtimeStore().readCachedTyped(modeKey, 'flag') === true
  return { prompt, options: optionsFor(isVideo), style: 0 }
}

export function keepDraft({ prompt, options }: Partial<CreateForm>): void {
  const writes = [
    prompt !== undefined && runtimeStore().writeStored(promptKey, prompt),
    options && runtimeStore().writeStored(modeKey, options.isVideo),
  ]
  Promise.all(writes).catch((error) => logWarning('What is typed for AI create cannot be kept', error))
}
