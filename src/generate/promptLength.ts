import { showMessageBar } from '@/gui_widgets/popups/messages'
import { longestPrompt } from '@/jobs/longestPrompt'
import { textsOf } from '@/l10n/useTexts'

/** Whether a prompt is short enough to be sent. A person whose text is not gets told, and keeps it. */
export function isPromptShortEnough(prompt: string): boolean {
  if (prompt.trim().length <= longestPrompt) return true
  void showMessageBar(textsOf('common').promptTooLong({ count: longestPrompt }))
  return false
}
