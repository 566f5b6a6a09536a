import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'

/** A generator reads no more than about a page, and silently forgets the rest. */
const mostCharacters = 4000

/** Whether a prompt is short enough to be sent. A person whose text is not gets told, and keeps it. */
export function isPromptShortEnough(prompt: string): boolean {
  if (prompt.trim().length <= mostCharacters) return true
  void showMessageBar(textsOf('common').promptTooLong({ count: mostCharacters }))
  return false
}
