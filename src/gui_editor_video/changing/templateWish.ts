/*
 * Turns a template of the catalogue and the typed words into the wish for an `aiVideoEdit` job.
 * The template's own steps are used, or else steps built from its English title and reference
 * picture; the words are filled in before the prompt is taken from them.
 */
import type { MediaItem } from '@/content/catalogue'
import { itemEnglishTitle, itemName } from '@/content/itemTitle'
import type { ClipWish } from '@/gui_editor_video/changing/changeClip'
import { buildOmniVideoRequest } from '@/jobs/flowSteps'
import { fillPromptPlaceholders } from '@/jobs/prompts'

/** What a template asks for, with the words that somebody typed for it. */
export function templateWish(template: MediaItem, words: readonly string[], seconds: number): ClipWish {
  const { flowId } = template.metadata
  const steps = fillPromptPlaceholders(
    template.steps ?? buildOmniVideoRequest(itemEnglishTitle(template) ?? '', template.refImage),
    words,
  )
  // The last step speaks for the whole wish. Without steps, or with a prompt that is no text, the
  // wish has none.
  const prompt = steps.at(-1)?.prompt
  return {
    kind: 'aiVideoEdit',
    template: flowId,
    prompt: typeof prompt === 'string' ? prompt : undefined,
    told: { event: 'aivid_asset', values: { asset: itemName(template, 'en') } },
    steps,
    parameters: { flow_id: flowId, words: [...words] },
    order: { item: template, seconds },
  }
}
