/*
 * Lists the layouts that fit the number of photos, each with a small drawing of its frames. A tap
 * passes the layout through suitedLayout, with the photos and the ratio of the collage, and hands
 * the result to session.switchLayout. That does nothing for the layout already in use and brings
 * back an earlier one as the person left it.
 */
import type { CollageLayout } from '@/gui_collage/layout/collageLayout'
import { canvasSizeFor } from '@/gui_collage/layout/collageStyle'
import { getMatchingCollages, suitedLayout } from '@/gui_collage/layout/matching'
import { frameOutlinePath } from '@/gui_collage/layout/outlines'
import { Choice } from '@/gui_collage/panels/Choice'
import styles from '@/gui_collage/panels/collagePanels.module.css'
import { PanelFrame } from '@/gui_collage/panels/PanelFrame'
import { collageContent } from '@/gui_collage/session/collageContent'
import { useCollage } from '@/gui_collage/session/useCollage'
import { Choices } from '@/gui_widgets/controls/Choices'
import { KitText } from '@/gui_widgets/controls/KitText'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

/** The layouts for as many photos as the collage has. */
export function Panel() {
  const texts = useTexts('editor')
  const { session, collage } = useCollage()
  const count = collage.photos.length
  // Depends on the number of photos alone, so switching the layout or the ratio does not load the
  // list again.
  const layouts = useLoaded(async () => getMatchingCollages(await collageContent().layouts(), count), [count])
  return (
    <PanelFrame>
      <Choices role="radiogroup" className={styles.strip} aria-label={texts.layout}>
        {layouts?.map((layout, index) => (
          <Choice
            key={layout.name}
            checked={layout.name === collage.layout.name}
            label={layout.isFree ? texts.free : `${texts.layout} ${index + 1}`}
            className={styles.tile}
            onClick={() => session.switchLayout(suitedLayout(layout, collage.photos, collage.ratio))}
          >
            {layout.isFree ? (
              <span className={styles.free}>
                <KitText mode="fit" minSize={9}>
                  {texts.free}
                </KitText>
              </span>
            ) : (
              <LayoutThumbnail layout={layout} />
            )}
          </Choice>
        ))}
      </Choices>
    </PanelFrame>
  )
}

/**
 * The outlines are computed for a square of this side and the viewBox has the same side, so the
 * points need no scaling. The drawing stays square whatever ratio the collage has.
 */
const { width: side } = canvasSizeFor('ratioSquare')

function LayoutThumbnail({ layout }: { layout: CollageLayout }) {
  // The list shows a word instead of a drawing for a free layout, so this does not come up there;
  // below this line the frames and vertices of the layout are read.
  if (layout.isFree) return null
  return (
    <svg className={styles.layout} viewBox={`0 0 ${side} ${side}`} aria-hidden>
      {layout.frames.map((frame) => (
        <polygon
          key={frame.name}
          vectorEffect="non-scaling-stroke"
          points={frameOutlinePath(frame, layout.vertices, side, side)
            .map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`)
            .join(' ')}
        />
      ))}
    </svg>
  )
}
