/*
 * Lets a person mark a region on a still frame of a clip and starts an erasing job with that mask.
 * One component serves two tools, which differ in their marking tools and in whether the job names
 * the marked second. Another clip gets a fresh component through its key, so no marks carry over.
 */
import { useEffect, useState } from 'react'
import { usePriceText } from '@/credits/prices'
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import type { MarkTool } from '@/editing/marking/marks'
import { type ClipToChange, ClipTool } from '@/gui_editor_video/changing/ClipTool'
import { StillFrame } from '@/gui_editor_video/marking/StillFrame'
import { useMarkedSecond } from '@/gui_editor_video/marking/useMarkedSecond'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { useTexts } from '@/l10n/useTexts'

/** Takes something out of a clip: a thing on its whole way, or writing that stands on the picture. */
export const Panel = () => <ClipTool>{(clip) => <Erase key={clip.item.clipId} clip={clip} />}</ClipTool>

const toolsForThings: readonly MarkTool[] = ['brush', 'touch', 'lasso', 'erase']
const toolsForWriting: readonly MarkTool[] = ['brush', 'lasso', 'erase']

function Erase({ clip: { item, start } }: { clip: ClipToChange }) {
  const session = useFilmSession()
  const { eraseMarked } = useTexts('editor')
  // Read once as the tool opens, so the mode can't switch under marks that are already drawn.
  const [isWriting] = useState(() => session.state.value.tool?.kind === 'textEraser')
  const [isMarked, setMarked] = useState(false)
  const price = usePriceText({ kind: 'eraser' })
  // A thing is marked where it shows best, and goes from the whole clip.
  useEffect(() => {
    // Sets the range to the full clip, from 0 to 1, whatever part was chosen before.
    session.range.value = { from: 0, to: 1 }
  }, [session])
  // The marking panel below has this second as its key: another second means another picture, so
  // the panel starts anew and drops its marks.
  const { second, isElsewhere } = useMarkedSecond(item, isMarked)
  return (
    <StillFrame item={item} second={second} hidden={isElsewhere}>
      <MarkupPanel
        key={second}
        tools={isWriting ? toolsForWriting : toolsForThings}
        action={eraseMarked}
        price={price}
        onDone={async (mask) => start({ kind: 'eraser', marks: [{ mask, second: isWriting ? undefined : second }] })}
        onChange={(mask) => setMarked(mask !== null)}
      />
    </StillFrame>
  )
}
