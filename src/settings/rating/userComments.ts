import { type LocalizedText, parseLocalizedText } from '@/l10n/localizedText'

/** What somebody says about the app; shown where it asks for a rating. */
export interface UserComment {
  name: LocalizedText
  title: LocalizedText
  body: LocalizedText
  /** A picture of them. */
  userImage?: string
}

/** Reads the comments of the configuration: {"comments": [{"name", "title", "body", "userImage"}]}. */
export const readUserComments = ({ comments = [] }: { comments?: Record<string, unknown>[] }): readonly UserComment[] =>
  comments.map(({ name, title, body, userImage }) => ({
    name: parseLocalizedText(name),
    title: parseLocalizedText(title),
    body: parseLocalizedText(body),
    ...(typeof userImage === 'string' && { userImage }),
  }))
