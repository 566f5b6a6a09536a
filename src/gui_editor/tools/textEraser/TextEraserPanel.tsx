import { MarkupPanel } from '@/gui_editor/mask/MarkupPanel'
import type { MarkTool } from '@/gui_editor/mask/marks'
import { useReadyToFill } from '@/gui_editor/mask/useReadyToFill'
import { useSession } from '@/gui_editor/session/useSession'
import { fill } from '@/gui_editor/tools/eraser/erase'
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
