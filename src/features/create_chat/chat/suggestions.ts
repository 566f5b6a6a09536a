import { service } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { loadContentJson } from '@/content/contentFiles'
import { type LocalizedText, parseLocalizedText, resolveLanguageCode } from '@/l10n/localizedText'

/** An idea for a first turn. */
export interface ChatSuggestion {
  readonly id: string
  readonly label: LocalizedText
  readonly prompt: string
}

const file = 'packages/funnel_aichat/assets/suggestions.json'
const kept = service(() => ({ suggestions: [] as readonly ChatSuggestion[] }))

/** The ideas that a new chat offers; none when they cannot be read. */
export async function loadSuggestions(): Promise<readonly ChatSuggestion[]> {
  const known = kept()
  if (!known.suggestions.length)
    try {
      known.suggestions = parseSuggestions(await loadContentJson(file))
    } catch (error) {
      logError('Failed to load AI chat suggestions', error)
    }
  return known.suggestions
}

/** Entries without a label or a prompt are left out. */
export function parseSuggestions({ suggestions }: Readonly<Record<string, unknown>>): ChatSuggestion[] {
  if (!Array.isArray(suggestions)) throw new SyntaxError('suggestions.json has no "suggestions" list')
  return suggestions.flatMap((one) => {
    if (typeof one !== 'object' || one === null) return []
    const { id, label, prompt } = one as Record<string, unknown>
    const suggestion = { id: String(id ?? ''), label: parseLocalizedText(label), prompt: String(prompt ?? '').trim() }
    return resolveLanguageCode(suggestion.label) && suggestion.prompt ? [suggestion] : []
  })
}
