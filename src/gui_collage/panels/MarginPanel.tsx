/*
 * Offers sliders for the outer room, the inner room and the corners. marginsOf turns the shown
 * style into slider values, and styleOfMargins turns them back on each move.
 */
import { OptionSlider } from '@/editing/panels/OptionSlider'
import {
  type Margins,
  marginsOf,
  plainStyle,
  styleOfMargins,
  updateLayoutStyle,
} from '@/gui_collage/layout/collageStyle'
import { PanelFrame } from '@/gui_collage/panels/PanelFrame'
import { useCollage, useShownStyle } from '@/gui_collage/session/useCollage'
import { useTexts } from '@/l10n/useTexts'

const plain = marginsOf(plainStyle)

/** The room around the frames and between them, and their corners. */
export function Panel() {
  const texts = useTexts('editor')
  const { session, collage } = useCollage()
  const style = useShownStyle()
  const margins = marginsOf(style)
  // Called as a plain function, not used as a component: a component created anew in each render
  // would be mounted again in the middle of a drag.
  const slider = (key: keyof Margins, label: string) => (
    <OptionSlider
      label={label}
      min={-50}
      max={50}
      value={margins[key]}
      neutral={plain[key]}
      onChange={(value) => {
        const { canvasZoom, cellScale, cornerRadius } = styleOfMargins({ ...margins, [key]: value })
        // Takes over only the field that belongs to the moved slider; moving the inside slider,
        // for example, changes cellScale and leaves canvasZoom and cornerRadius alone.
        const change = { outside: { canvasZoom }, inside: { cellScale }, radius: { cornerRadius } }[key]
        session.show({ ...session.shown.value, style: updateLayoutStyle(style, change) })
      }}
      onEnd={() => session.keep()}
    />
  )
  return (
    <PanelFrame>
      {slider('outside', texts.outside)}
      {slider('inside', texts.inside)}
      {!collage.layout.isComplex && slider('radius', texts.radius)}
    </PanelFrame>
  )
}
