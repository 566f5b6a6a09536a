/*
 * Draws the motion hub from the content of one package. The loaded sections, showcase and cards go
 * to a remote surface as data, a video card slot and a table of actions. Taps come back as action
 * names with loosely typed parameters, which are looked up in that same content before anything
 * opens. Openings go through leave, which stops the playing card first and renews the cards
 * afterwards; the card action only stops it.
 */
import { useEffect, useMemo, useState } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import { usePortraitLayout, useScreenMetrics } from '@/app/screen'
import { motionCardSlot } from '@/catalogue/motion/MotionVideoCard'
import { openCatalogueSection } from '@/catalogue/openItem'
import { parseContentFile } from '@/content/catalogue'
import styles from '@/features/ai_video/AiVideoPages.module.css'
import { motionCards, openAiVideoFilters, openCustomMotion, openingOf } from '@/features/ai_video/motion/motionCards'
import { motionHomeContent } from '@/features/ai_video/motion/motionHomeData'
import { openMotionProjects } from '@/features/ai_video/motion/motionProjects'
import { readMotionShowcase, type ShowcaseItem } from '@/features/ai_video/motion/showcase'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { Skeleton } from '@/gui_widgets/controls/Skeleton'
import { AppLogo } from '@/gui_widgets/images/AppLogo'
import { roleColor } from '@/gui_widgets/theme/palette'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { CardVideoRegistry } from '@/gui_widgets/video/cardVideoRegistry'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { readPackageContent } from '@/remote_ui/packages/surfaces'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

/**
 * One read feeds all three results. Card keys hold a section's place in the list, so the cards and
 * the sections drawn must come from the same parse.
 */
async function loadMotionHome() {
  const content = await readPackageContent('motion')
  const { sections } = parseContentFile(content, 'home')
  const showcase = readMotionShowcase(content)
  return { sections, showcase, cards: motionCards(showcase, sections) }
}

/** The hub of everything that moves: templates, and the ways into the other motion features. */
export function MotionHomePage() {
  const common = useTexts('common')
  // Tells a failed load from one still under way: without it the skeleton would stay up after an
  // error.
  const [hasFailed, setFailed] = useState(false)
  const content = useLoaded(loadMotionHome, [], {
    failed: (error) => {
      logError('Motion home could not read its content; the page draws no sections', error)
      setFailed(true)
    },
  })
  return (
    <TopLevelPageScaffold
      title={common.motion}
      titleView={<AppLogo width={116} height={38} />}
      home
      feature="faceMotion"
      onProjects={openMotionProjects}
    >
      {content && <MotionHome {...content} />}
      {!content && !hasFailed && <Skeleton className={styles.waiting} />}
      {hasFailed && <EmptyState icon="videoOff" title={common.partCouldNotLoad} />}
    </TopLevelPageScaffold>
  )
}

function MotionHome({ sections, showcase, cards }: Awaited<ReturnType<typeof loadMotionHome>>) {
  const common = useTexts('common')
  const { describeCustomMotion, customMotion } = useTexts('homepage')
  const palette = useColorScheme()
  const portrait = usePortraitLayout()
  const { usableWidth, usableHeight } = useScreenMetrics()
  // Held in state so that one registry serves every render; the effect below disposes of it when
  // the page goes away.
  const [registry] = useState(() => new CardVideoRegistry())
  // A new generation renders the page again and reaches the layout as videoGeneration.
  const videoGeneration = useValue(registry.generation)
  useEffect(() => () => registry.dispose(), [registry])
  // Memoized so that an ordinary render hands the surface the same slot, not a new one.
  const videoCard = useMemo(() => motionCardSlot('Motion home', cards, registry), [cards, registry])

  /** Leaves the page silent, and gives its cards fresh players afterwards. */
  const leave = async (open: () => Promise<unknown>) => {
    // The order matters: playback stops before the next page appears, and the reset waits for the
    // promise of open, which for showcase destinations ends when the opened page closes.
    registry.stopActiveCardVideo()
    await open()
    registry.resetCardVideos()
  }
  // Answers whether there was something to open, without waiting for it to close. A missing card
  // and a destination that is not there both end in the warning.
  const openShown = (card: ShowcaseItem | undefined, fired: string, options: Parameters<typeof openingOf>[2]) => {
    const open = card && openingOf(card.destination, sections, options)
    if (open) void leave(open)
    else logWarning(`Motion home fired ${fired}, which cannot open here`)
    return Boolean(open)
  }
  // In portrait the hero is 0.625 of the usable width, at most 0.7 of the usable height: 400 by
  // 800 gives 250, as 560 is the larger. The cap takes effect only where the width exceeds 1.12
  // times the height. Otherwise the hero is 340 high.
  return (
    <div className={styles.surface}>
      <RemoteSurfaceView
        package="motion"
        page="home"
        data={{
          page: {
            ...motionHomeContent(sections, showcase),
            bodyTop: 0, // the frame keeps the page clear of its bar
            heroHeight: portrait ? Math.min(usableWidth * 0.625, usableHeight * 0.7) : 340,
            videoGeneration,
            colors: { tertiaryFixed: roleColor(palette, 'tertiaryFixed') },
            tryNow: common.tryNow,
            customMotion,
            describemotion: describeCustomMotion,
            seeAll: `${common.seeAll} >`,
          },
        }}
        slots={{ videoCard }}
        actions={{
          hero: ({ index }) => {
            const heroes = showcase.find(({ name }) => name === 'hero')?.items ?? []
            // The index comes from the layout unchecked. A fraction, a text or a number past the
            // end leaves card undefined, and openShown then warns.
            const card = Number.isInteger(index) ? heroes[index as number] : undefined
            // The tap is logged only when something opens. With fromHero, a seeAll destination
            // uses showCatalogueSection in place of openCatalogueSection.
            if (openShown(card, `hero ${index}`, { fromHero: true }))
              logAnalyticsEvent('home_hero_tap', { index: Number(index) })
          },
          showcase: ({ ref, source }) => {
            // Ids carry their group's name, as in "spring/0", so one search across all groups is
            // enough. The source of the tap takes precedence over the one in the card's own
            // parameters.
            const card = showcase.flatMap(({ items }) => items).find(({ id }) => id === ref)
            openShown(card, `showcase "${ref}"`, { source })
          },
          aiVideo: () => void leave(openAiVideoFilters),
          customMotionTryNow: () => void leave(() => openCustomMotion('try')),
          customMotionButton: () => void leave(() => openCustomMotion('btn')),
          seeAll: ({ section: name }) => {
            // The layout sends a section's name, not its place; an unknown name opens nothing and
            // is logged.
            const section = sections.find((one) => one.name === name)
            if (section) void leave(() => openCatalogueSection('motion', sections, section))
            else logWarning(`Motion home fired seeAll with unknown section "${name}"`)
          },
          card: ({ ref }) => {
            // The layout names a section's card "2/1" while the map has it as "2_1", so the slash
            // is swapped before the lookup.
            const card = typeof ref === 'string' ? cards.get(ref.replace('/', '_')) : undefined
            // Runs before the card is checked, so playback stops for an unknown ref too. The
            // card's open returns nothing to wait for, which is why leave is not used here.
            registry.stopActiveCardVideo()
            if (card) card.open()
            else logWarning(`Motion home fired card with unknown ref "${ref}"`)
          },
        }}
      />
    </div>
  )
}
