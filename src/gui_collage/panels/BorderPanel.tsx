/*
 * Sets the frame style, the border colour and the border width of the collage. Each control merges
 * its change into the style that shows and passes it to session.show; session.keep follows once
 * the choice is final. For a frame style that is right after loading, for the width it is when the
 * slider is let go, and for the colour ColorStrip sees to it.
 */
import { OptionSlider } from '@/editing/panels/OptionSlider'
import {
  type CollageStyleSettings,
  cellScaleFor,
  plainStyle,
  updateLayoutStyle,
} from '@/gui_collage/layout/collageStyle'
import type { FrameStyle } from '@/gui_collage/paint/frameStyles'
import { frameStyleName } from '@/gui_collage/panels/bundledNames'
import { ColorStrip } from '@/gui_collage/panels/ColorStrip'
import styles from '@/gui_collage/panels/collagePanels.module.css'
import { FrameStyleTile } from '@/gui_collage/panels/FrameStyleTile'
import { PanelFrame } from '@/gui_collage/panels/PanelFrame'
import { collageContent } from '@/gui_collage/session/collageContent'
import { useCollage, useCollageSession, useShownStyle } from '@/gui_collage/session/useCollage'
import { Choices } from '@/gui_widgets/controls/Choices'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

/**
 * The border width at the right end of the slider, which itself counts in percent: a width of 5
 * stands at 25, and 30 on the slider gives 6.
 */
const widest = 20

/** The border of the frames: its style, its colour and its width. */
export function Panel() {
  const texts = useTexts('editor')
  const { session, collage } = useCollage()
  const { style } = collage
  const frameStyles = useLoaded(() => collageContent().frameStyles(), [])
  // Starts from what shows at the moment of the call, so changes that are shown but not yet kept
  // survive.
  const show = (changes: Partial<CollageStyleSettings>) =>
    session.show({ ...session.shown.value, style: updateLayoutStyle(session.shown.value.style, changes) })
  const choose = async (chosen: FrameStyle | null) => {
    // Null is the plain line and needs no loading. A style that fails to load leaves the border as
    // it was.
    if (chosen && !(await session.pictures.loadStyle({ frameStyle: chosen.name }))) return
    // Read after the wait, since the style may have changed while the pictures were loading.
    const { cellScale, borderWidth } = session.shown.value.style
    show({
      frameStyle: chosen?.name ?? null,
      cellScale: cellScaleFor(chosen?.minInsideBorder ?? null, cellScale),
      // Without a width nobody would see what was chosen.
      borderWidth: borderWidth || plainStyle.borderWidth,
    })
    session.keep()
  }
  return (
    <PanelFrame>
      <Choices role="radiogroup" className={styles.strip} aria-label={texts.frame}>
        {[null, ...(frameStyles ?? [])].map((one) => (
          <FrameStyleTile
            key={one?.name ?? ''}
            style={one}
            label={one ? frameStyleName(one.name) : texts.plainLine}
            color={style.borderColor}
            selected={(one?.name ?? null) === style.frameStyle}
            onTap={() => void runWithBusyIndicator(() => choose(one))}
          />
        ))}
      </Choices>
      <ColorStrip label={texts.border} selected={style.borderColor} onShow={(borderColor) => show({ borderColor })} />
      <WidthSlider />
    </PanelFrame>
  )
}

/**
 * Reads the shown style itself, so the slider follows the width during a drag, before anything is
 * kept.
 */
function WidthSlider() {
  const texts = useTexts('editor')
  const session = useCollageSession()
  const style = useShownStyle()
  return (
    <OptionSlider
      label={texts.width}
      value={Math.round((style.borderWidth / widest) * 100)}
      onChange={(value) => {
        const borderWidth = (value / 100) * widest
        session.show({ ...session.shown.value, style: updateLayoutStyle(style, { borderWidth }) })
      }}
      onEnd={() => session.keep()}
    />
  )
}
