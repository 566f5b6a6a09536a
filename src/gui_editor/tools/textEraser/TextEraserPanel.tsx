/*
 * Lets a person mark writing with the brush or the lasso, then hands the mask to the shared fill.
 * The mask goes in twice: inside the edit and as an argument of its own.
 */
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import type { MarkTool } from '@/editing/marking/marks'
import { useSession } from '@/gui_editor/session/useSession'
import { fill } from '@/gui_editor/tools/eraser/erase'
import { useReadyToFill } from '@/gui_editor/tools/useReadyToFill'
import { useTexts } from '@/l10n/useTexts'

const tools: readonly MarkTool[] = ['brush', 'lasso', 'erase']

/** Takes writing away from under rough strokes. */
export function Panel() {
  const session = useSession()
  const texts = useTexts('editor')
  useReadyToFill(session)
  return (
    <MarkupPanel
      tools={tools}
      action={texts.eraseMarked}
      working={texts.erasing}
      onDone={(mask, signal) => fill(session, ['eraseWriting', mask], mask, signal)}
    />
  )
}
