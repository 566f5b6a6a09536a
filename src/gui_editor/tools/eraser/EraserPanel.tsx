/*
 * Lets the user mark parts of the picture with a choice of four tools and hands the marks,
 * together with the abort signal and the exact flag, to erase, which does the work on the editor's
 * session.
 */
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import type { MarkTool } from '@/editing/marking/marks'
import { useSession } from '@/gui_editor/session/useSession'
import { erase } from '@/gui_editor/tools/eraser/erase'
import { useReadyToFill } from '@/gui_editor/tools/useReadyToFill'
import { useTexts } from '@/l10n/useTexts'

const tools: readonly MarkTool[] = ['brush', 'touch', 'lasso', 'erase']

/** What is marked goes, and the rest of the picture closes over it. */
export function Panel() {
  const session = useSession()
  const texts = useTexts('editor')
  useReadyToFill(session)
  return (
    <MarkupPanel
      tools={tools}
      action={texts.eraseMarked}
      working={texts.erasing}
      afterwards={texts.brushOverTheRest}
      onDone={(marks, signal, exact) => erase(session, marks, signal, exact)}
    />
  )
}
