/*
 * Lets the person pick a background colour or a background picture for the collage. A colour is
 * only shown through session.show, and ColorStrip does the keeping afterwards. A picture is first
 * loaded into session.pictures and enters the style only when that succeeds, so the painter has it
 * at hand by then. The check marks follow the style of the collage, not the last tap.
 */
import { useState } from 'react'
import { updateLayoutStyle } from '@/gui_collage/layout/collageStyle'
import type { BackgroundImageEntry } from '@/gui_collage/paint/frameStyles'
import { backgroundName } from '@/gui_collage/panels/bundledNames'
import { Choice } from '@/gui_collage/panels/Choice'
import { ColorStrip } from '@/gui_collage/panels/ColorStrip'
import styles from '@/gui_collage/panels/collagePanels.module.css'
import { PanelFrame } from '@/gui_collage/panels/PanelFrame'
import { collageContent } from '@/gui_collage/session/collageContent'
import { useCollage } from '@/gui_collage/session/useCollage'
import { Choices } from '@/gui_widgets/controls/Choices'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useMediaUrl } from '@/gui_widgets/video/mediaUrl'
import { useTexts } from '@/l10n/useTexts'

/** What shows between and behind the frames: a colour or a picture. */
export function Panel() {
  const texts = useTexts('editor')
  const { session, collage } = useCollage()
  // Has no value until the list is there, so the note about missing pictures appears only for a
  // list that loaded empty.
  const backgrounds = useLoaded(() => collageContent().backgrounds(), [])
  const choose = async (backgroundImagePath: string) => {
    // On false the style stays untouched, and the tile that was tapped does not become the checked
    // one.
    if (!(await session.pictures.loadStyle({ backgroundImagePath }))) return
    // Loading takes time, so the new style is built on the collage handed in here rather than on
    // the one from the last render.
    session.change((collage) => ({ ...collage, style: updateLayoutStyle(collage.style, { backgroundImagePath }) }))
  }
  return (
    <PanelFrame>
      <ColorStrip
        label={texts.backgroundLabel}
        selected={collage.style.backgroundColor}
        onShow={(backgroundColor) =>
          session.show({
            ...session.shown.value,
            style: updateLayoutStyle(session.shown.value.style, { backgroundColor }),
          })
        }
      />
      {backgrounds?.length === 0 && <p className={styles.empty}>{texts.noBackgroundImages}</p>}
      <Choices role="radiogroup" className={styles.strip} aria-label={texts.backgroundLabel}>
        {backgrounds?.map(({ image, thumb }) => (
          <Choice
            key={image}
            checked={image === collage.style.backgroundImagePath}
            label={backgroundName(image)}
            className={styles.tile}
            onClick={() => void runWithBusyIndicator(() => choose(image))}
          >
            <BackgroundPicture image={image} thumb={thumb} />
          </Choice>
        ))}
      </Choices>
    </PanelFrame>
  )
}

/** Without its small copy a tile shows the whole picture. */
function BackgroundPicture({ image, thumb }: BackgroundImageEntry) {
  const [lost, setLost] = useState(false)
  // The small copy comes first; without one, or after it failed to load, the full picture takes
  // its place.
  const url = useMediaUrl((!lost && thumb) || image)
  return url && <img src={url} alt="" loading="lazy" className={styles.picture} onError={() => setLost(true)} />
}
