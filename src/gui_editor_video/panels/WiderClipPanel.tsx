/*
 * Shows a frame of a clip with borders to widen and starts the painting beyond its edges. ClipTool
 * hands over the clip and the start function; Wider loads the frame and, once the borders are
 * applied, gives start the promise of a wish. The wish carries the same second that the frame was
 * taken from.
 */
import { useEffect, useState } from 'react'
import panels from '@/editing/panels/panels.module.css'
import { fileSecond } from '@/engine/film/times'
import { flowRequest } from '@/gui_editor/tools/ai/requests'
import { WiderFrame } from '@/gui_editor/tools/outPaint/WiderFrame'
import { type ClipToChange, ClipTool } from '@/gui_editor_video/changing/ClipTool'
import type { ClipWish } from '@/gui_editor_video/changing/changeClip'
import { withFacesHidden } from '@/gui_editor_video/faces/hiddenPictures'
import { frameToWorkOn } from '@/gui_editor_video/items/itemFrame'
import { useFilmSession } from '@/gui_editor_video/session/useFilm'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

/** Makes a clip go on beyond its edges. */
export const Panel = () => <ClipTool>{(clip) => <Wider key={clip.item.clipId} clip={clip} />}</ClipTool>

const frameSide = 720

/** What is painted goes on from the frame under the playhead. */
function Wider({ clip: { item, start } }: { clip: ClipToChange }) {
  const session = useFilmSession()
  const { procFolder, playhead } = session
  const { widerClipHint } = useTexts('video')
  // Kept from the first render, so a moving playhead changes neither the frame nor the wish. A
  // playhead at 3 before an item that starts at 5 gives 0. Another clip has another key and begins
  // anew.
  const [second] = useState(() => fileSecond(item, Math.max(0, playhead.value - item.startSec)))
  const load = async () => {
    const taken = await frameToWorkOn(item, procFolder, second, frameSide)
    // A missing frame passes through as it is; in one that was found, faces are hidden before it
    // is shown.
    return taken && withFacesHidden(item, procFolder, taken, second)
  }
  const image = useLoaded(load, [item.activeVersion])
  useEffect(() => {
    // Null means that there is no frame to work on, so the tool closes. While loading the value is
    // undefined and the ring shows.
    if (image === null) void session.abort()
  }, [image, session])
  if (!image) return <ProgressRing size={32} className={panels.waiting} />
  return (
    <WiderFrame
      isClip
      picture={{ image, width: item.sourceWidth, height: item.sourceHeight }}
      hint={widerClipHint}
      onApply={(borders) => start(widerWish({ borders, second }))}
    />
  )
}

async function widerWish(around: NonNullable<ClipWish['around']>): Promise<ClipWish> {
  const { steps, parameters, order } = await flowRequest('outPaint')
  return { kind: 'outPaint', steps, parameters, order, around }
}
