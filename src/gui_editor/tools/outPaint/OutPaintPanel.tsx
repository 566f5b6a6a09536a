/*
 * Connects the frame chooser to the AI tool that paints beyond the photo's edges. `WiderFrame`
 * reports the chosen borders, and these go into the request that `useStart` sends off. Before
 * another shape is chosen, the session steps back until no work is applied, so the new borders are
 * measured on the photo without an earlier result.
 */
import { hasResult } from '@/gui_editor/session/editState'
import { useSession } from '@/gui_editor/session/useSession'
import { AiTool, useStart } from '@/gui_editor/tools/ai/AiTool'
import { flowRequest } from '@/gui_editor/tools/ai/requests'
import { WiderFrame } from '@/gui_editor/tools/outPaint/WiderFrame'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Makes the photo go on beyond its edges. */
export function Panel() {
  return (
    <AiTool>
      <OutPaint />
    </AiTool>
  )
}

function OutPaint() {
  const session = useSession()
  const { widerHint } = useTexts('editor')
  const state = useValue(session.state)
  const shown = useValue(session.shown)!
  const start = useStart('outPaint')
  return (
    <WiderFrame
      picture={shown}
      hint={widerHint}
      done={hasResult(state)}
      onBegin={async () => {
        // After a result it begins anew; redo brings that one back.
        while (session.state.value.tool?.work.at) await session.step(-1)
      }}
      onApply={(borders) => start(async () => ({ ...(await flowRequest('outPaint')), choice: undefined, borders }))}
    />
  )
}
