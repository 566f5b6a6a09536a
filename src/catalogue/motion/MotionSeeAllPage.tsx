/*
 * Shows the motion templates of one section at a time in a remote layout, with a strip of chips to
 * change the section. The selected index picks the section, and from it comes the `cards` map that
 * feeds the tiles, the video slots and the tap action, so the refs agree in all three. One video
 * registry is shared by the cards for the life of the page, and what plays is stopped before a
 * card opens or the section changes.
 */
import { useEffect, useMemo, useState } from 'react'
import { logWarning } from '@/app/logging/log'
import { navigator } from '@/app/routing/navigator'
import { videoThumbName } from '@/catalogue/browseModel'
import type { OpenCard } from '@/catalogue/CardGrid'
import styles from '@/catalogue/motion/MotionSeeAllPage.module.css'
import { type MotionCard, motionCardSlot } from '@/catalogue/motion/MotionVideoCard'
import { ChipStrip } from '@/catalogue/strips/ChipStrip'
import type { ContentSection } from '@/content/catalogue'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { CardVideoRegistry } from '@/gui_widgets/video/cardVideoRegistry'
import { activeLanguage } from '@/l10n/languages'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

interface MotionSeeAllProps {
  /**
   * `section` should be one of these very objects, as it is looked up by identity.
   */
  sections: readonly ContentSection[]
  section: ContentSection
  onCard: OpenCard
}

/** Shows all motion templates of a section, with the way to the other sections. Ends when the person has left. */
export const pushMotionSeeAll = (
  sections: readonly ContentSection[],
  section: ContentSection,
  onCard: OpenCard,
): Promise<unknown> =>
  navigator().push({
    name: 'motion/see_all',
    kind: 'page',
    content: <MotionSeeAllPage sections={sections} section={section} onCard={onCard} />,
  })

function MotionSeeAllPage({ sections, section, onCard }: MotionSeeAllProps) {
  // The value is not used; the call redraws the page when the language changes.
  useValue(activeLanguage)
  const { motion } = useTexts('common')
  // The initializer runs once, so redraws and section changes keep the same registry until the
  // effect below disposes of it on leaving.
  const [registry] = useState(() => new CardVideoRegistry())
  useEffect(() => () => registry.dispose(), [registry])
  // A section that is not in the list gives -1, which is raised to 0 and shows the first one.
  const [selected, setSelected] = useState(() => Math.max(0, sections.indexOf(section)))
  const shown = sections[selected]
  // The third card of the second section has the ref "1/2". With the section in the ref, a ref
  // from the section shown before finds nothing instead of a wrong card. Without sections `shown`
  // is undefined and the map is empty, which goes with the `empty` state below.
  const cards = useMemo(
    () =>
      new Map(
        shown?.mediaItems.map((item, index): [string, MotionCard] => [
          `${selected}/${index}`,
          { item, open: () => onCard(item, shown) },
        ]),
      ),
    [shown, selected, onCard],
  )
  return (
    <FeaturePageScaffold title={motion} backIcon="back_arrow">
      <div className={styles.surface}>
        <RemoteSurfaceView
          package="motion"
          page="see_all"
          data={{
            page: {
              state: sections.length ? 'ready' : 'empty',
              topInset: 0, // the frame keeps the page clear of its bar
              tiles: [...cards].map(([ref, { item }], index) => ({
                ref,
                id: `all_video_${index}`,
                preview: videoThumbName(item.filePath),
                animated: item.metadata.animated,
                aspectRatio: item.aspectRatio,
              })),
            },
          }}
          slots={{
            genres: () => (
              <ChipStrip
                page="genres"
                sections={sections}
                selected={selected}
                onSelect={(index) => {
                  // Stopped first, because the next section brings other cards and the playing one
                  // goes away.
                  registry.stopActiveCardVideo()
                  setSelected(index)
                }}
              />
            ),
            videoCard: motionCardSlot('Motion See All', cards, registry, true),
          }}
          actions={{
            card: ({ ref }) => {
              // The ref comes from the layout and may be of any type; a wrong one is logged and
              // opens nothing.
              const card = typeof ref === 'string' ? cards.get(ref) : undefined
              registry.stopActiveCardVideo()
              if (card) card.open()
              else logWarning(`Motion See All fired card with unknown ref "${ref}"`)
            },
          }}
        />
      </div>
    </FeaturePageScaffold>
  )
}
