import type { MediaItem } from '@/content/catalogue'
import { type LocalizedText, resolveLanguageCode } from '@/l10n/localizedText'

const hasText = (text: LocalizedText | undefined): text is LocalizedText => Object.keys(text ?? {}).length > 0

/** What an item says: its prompt, else its name; nothing when it has neither. */
export const textOfItem = ({ prompt, metadata }: MediaItem): LocalizedText | undefined =>
  [prompt, metadata.name].find(hasText)

/** The same in one language, by default that of the app. */
export const resolveItemTitle = (item: MediaItem, language?: string): string =>
  resolveLanguageCode(textOfItem(item) ?? {}, language)
