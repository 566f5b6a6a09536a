import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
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
const readUserComments = ({ comments = [] }: { comments?: Record<string, unknown>[] }): readonly UserComment[] =>
  comments.map(({ name, title, body, userImage }) => ({
    name: parseLocalizedText(name),
    title: parseLocalizedText(title),
    body: parseLocalizedText(body),
    ...(typeof userImage === 'string' && { userImage }),
  }))

const path = 'assets/settings/comments/user_comments.json'

/** The comment to feature. The app brings none: only what real people have written may stand there. */
export async function loadFeaturedComment(): Promise<UserComment | null> {
  const { files } = platform()
  if (!files.has(path) && !files.bundled(path)) return null
  try {
    const text = new TextDecoder().decode(await files.read(path))
    return readUserComments(JSON.parse(text))[0] ?? null
  } catch (error) {
    logError('Failed to load user comments', error)
    return null
  }
}
