/*
 * Goes through two stages in one component. While the job has no pictures, a square is placed on
 * the photo and sent off; once the list of pictures fills, they take the place of the square as
 * buttons, and a click hands the path of one to the job.
 */
import { useState } from 'react'
import { BoxHandles } from '@/editing/canvas/BoxHandles'
import { ApplyButtonBar } from '@/editing/panels/ApplyButtonBar'
import type { Borders, Placement } from '@/engine/vision/visionEngine'
import { editorJobs } from '@/gui_editor/jobs/EditorJobs'
import { useSession } from '@/gui_editor/session/useSession'
import { AiTool, useStart } from '@/gui_editor/tools/ai/AiTool'
import { partOf, withinPhoto } from '@/gui_editor/tools/variations/square'
import styles from '@/gui_editor/tools/variations/VariationsPanel.module.css'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Shows a square part of the photo in other ways; the chosen one takes the photo's place. */
export const Panel = () => (
  <AiTool>
    <Variations />
  </AiTool>
)

function Variations() {
  const session = useSession()
  const jobs = editorJobs(session)
  const texts = useTexts('editor')
  const start = useStart('variations')
  const pictures = useValue(jobs.pictures)
  const { width, height } = useValue(session.shown)!
  // Asking for a side of 1 gives the largest square that fits. Sides are shares of the longer side
  // of the photo, so 4000 by 3000 gives 0.75, with the centre left at 0.5.
  const [box, setBox] = useState<Placement>(() =>
    withinPhoto({ x: 0.5, y: 0.5, width: 1, height: 1, angle: 0 }, width, height),
  )
  const [chosen, setChosen] = useState(0)
  const generate = () => {
    // Borders are shares of the photo's own width and height, negative where something is cut off:
    // that same square gives -0.125 left and right and 0 above and below.
    const part: Borders = partOf(box, width, height)
    // An index from an earlier list would mark the wrong picture in the new one.
    setChosen(0)
    start(() => ({ part, parameters: { width, height } }))
  }
  if (pictures.length)
    return (
      <div className={styles.pictures}>
        {pictures.map((path, index) => (
          <button
            key={path}
            type="button"
            className={styles.picture}
            aria-label={texts.variationNumber({ number: index + 1 })}
            aria-pressed={index === chosen}
            onClick={() => {
              // The mark moves at once, before the job has finished with the picture.
              setChosen(index)
              void runWithBusyIndicator(() => jobs.choose(path))
            }}
          >
            <MediaImage src={path} fit="cover" width="100%" height="100%" />
          </button>
        ))}
      </div>
    )
  return (
    <>
      <BoxHandles
        box={box}
        mayTurn={false}
        least={0.2}
        most={1}
        label={texts.variationsHint}
        onChange={(next) => setBox(withinPhoto(next, width, height))}
      >
        <span className={styles.part} />
      </BoxHandles>
      <p className={styles.hint}>{texts.variationsHint}</p>
      <ApplyButtonBar kind="variations" onApply={generate} />
    </>
  )
}
