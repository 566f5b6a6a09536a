/*
 * Holds one cut, which the stage, the buttons, the slider and the shape strip all change through
 * the same function. That function stores the cut and gives the session a crop step for confirm,
 * or clears the preview if the cut changes nothing.
 */
import { useState } from 'react'
import { CropStage } from '@/editing/crop/CropStage'
import { type Cut, changesNothing, cropOf, mirroredCut, shaped, turnedRight, wholePicture } from '@/editing/crop/frame'
import { OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import { type Shape, shapes, useShapeOptions } from '@/editing/panels/shapes'
import { Bitmap } from '@/gui_editor/canvas/Bitmap'
import { useSession } from '@/gui_editor/session/useSession'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Below this many pixels a picture is of no use, so no side is cut shorter. */
const leastPixels = 128

const icon = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'gui_editor' })

/** Cuts, turns and mirrors the picture. */
export function Panel() {
  const session = useSession()
  const texts = useTexts('editor')
  const { tool } = useValue(session.state)
  const compared = useValue(session.compared)
  // The picture as it was opened: what is kept shows beneath, cut already.
  const [{ image, width, height }] = useState(() => session.shown.value!)
  const longer = Math.max(width, height)
  // Lengths are parts of the longer side: 4000 by 3000 becomes 1 by 0.75, and the 128 pixels
  // become 0.032. For a picture of 100 by 100 the limit would be 1.28, so it is held down to the
  // side itself, which is 1.
  const sides = { width: width / longer, height: height / longer }
  const [chosen, setChosen] = useState<{ cut: Cut; ratio: Shape }>({ cut: wholePicture(sides), ratio: 'free' })
  // An undo takes everything back.
  const { cut, ratio } =
    tool?.previews || changesNothing(sides, chosen.cut) ? chosen : { cut: wholePicture(sides), ratio: 'free' as const }

  // The picture's own shape swaps with each quarter turn: 4000 by 3000 gives 4/3, and 3/4 after
  // one turn. A null from the table means that the frame is held to no shape.
  const ratioOf = (name: Shape, { turns }: Cut) => {
    const own = turns % 2 ? height / width : width / height
    return name === 'ratio' ? own : shapes[name]
  }
  // The name is stored even if the cut changes nothing, so a shape stays selected in the strip
  // although there is no preview.
  const change = (next: Cut, name = ratio) => {
    setChosen({ cut: next, ratio: name })
    if (changesNothing(sides, next)) session.preview(null)
    else session.keepAtConfirm(['crop', cropOf(sides, next)])
  }
  // After a turn the new cut is handed in as from, because the one in state is still that of
  // before the turn.
  const choose = (name: Shape, from = cut) => {
    const shape = ratioOf(name, from)
    change(shape === null ? from : shaped(sides, from, shape), name)
  }
  // A quarter turn swaps the sides of the frame, so a shape chosen by name has to be fitted again.
  // A free frame and the picture's own shape simply turn along, as ratioOf swaps the latter.
  const turn = () => {
    const next = turnedRight(cut)
    // A shape that was chosen by its name stays as it is called.
    if (ratio === 'free' || ratio === 'ratio') change(next)
    else choose(ratio, next)
  }

  return (
    <div className={styles.panel}>
      <CropStage
        hidden={compared !== null}
        sides={sides}
        cut={cut}
        ratio={ratioOf(ratio, cut)}
        least={Math.min(leastPixels / longer, sides.width, sides.height)}
        onChange={change}
      >
        <Bitmap image={image} />
      </CropStage>
      <div className={styles.turning}>
        <IconButton icon={icon('rotateImage')} label={texts.turnRight} onClick={turn} />
        <OptionSlider
          label={texts.straighten}
          min={-45}
          max={45}
          value={cut.tilt}
          onChange={(tilt) => change({ ...cut, tilt })}
        />
        <IconButton icon={icon('flipImageHorizontal')} label={texts.mirror} onClick={() => change(mirroredCut(cut))} />
      </div>
      <OptionIconStrip options={useShapeOptions()} selected={ratio} onSelect={choose} />
    </div>
  )
}
