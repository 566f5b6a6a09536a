import type { ContentSection, MediaItem } from '@/content/catalogue'
import { type LocalizedText, resolveLanguageCode } from '@/l10n/localizedText'

const hasText = (text: LocalizedText | undefined): text is LocalizedText => Object.keys(text ?? {}).length > 0

/** What an item says: its prompt, else its name; nothing when it has neither. */
const textOfItem = ({ prompt, metadata }: MediaItem): LocalizedText | undefined => [prompt, metadata.name].find(hasText)

/** The same in one language, by default that of the app. */
export const resolveItemTitle = (item: MediaItem, language?: string): string =>
  resolveLanguageCode(textOfItem(item) ?? {}, language)

/** A card's prompt in English, else its name; nothing when it has neither. */
export const itemEnglishTitle = (item: MediaItem): string | null =>
  textOfItem(item) ? resolveItemTitle(item, 'en') : null

/** The name that a card shows; empty for one without. */
export const itemName = ({ metadata }: MediaItem, language?: string): string =>
  resolveLanguageCode(metadata.name ?? {}, language)

/** What a section is called in the app. */
export const sectionTitle = ({ title, name }: ContentSection): string => resolveLanguageCode(title ?? {}) || name

/** The name under which statistics know a section. */
export const sectionEnglishTitle = ({ title, name }: ContentSection): string => title?.en ?? name
