/*
 * Draws the catalogue of avatar styles and leads on from it. On the browse page,
 * `useAvatarCatalogue` supplies both the whole content and the part that the chips leave over.
 * That part becomes the model, `attachBanners` joins the banners to its sections, and the remote
 * surface draws the result. Taps come back through the surface's actions and slots: a card opens
 * its item, see-all opens a section, a banner pushes its page, and a chip hands its new state to
 * `setFilters`. The hero starts a project with the category of the picture tapped.
 */
import { useEffect, useMemo, useRef } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { pushPage } from '@/app/routing/pages'
import { usePortraitLayout, useScreenMetrics } from '@/app/screen'
import { avatarContentMap, buildAvatarBrowseModel, loadingBrowseModel } from '@/catalogue/browseModel'
import type { OpenCard } from '@/catalogue/CardGrid'
import { openItem } from '@/catalogue/openItem'
import { openSeeAll } from '@/catalogue/SeeAllPage'
import { catalogueParts } from '@/catalogue/surface'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { sectionTitle } from '@/content/itemTitle'
import { AvatarStudio, type AvatarsArguments } from '@/features/portrait/avatars/AvatarStudio'
import styles from '@/features/portrait/avatars/AvatarsPage.module.css'
import { attachBanners } from '@/features/portrait/avatars/avatarContent'
import { startAvatars } from '@/features/portrait/avatars/avatarProject'
import { bannerAction, bannerPages, findLinkedSection, useAvatarCatalogue } from '@/features/portrait/avatars/browse'
import { FilterChips } from '@/features/portrait/avatars/FilterChips'
import { AppCarousel } from '@/gui_widgets/animated/AppCarousel'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { withAlpha } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

/** The way into the avatars: on wide screens a studio, else the styles to choose from. */
export const AvatarsPage = (args: AvatarsArguments) =>
  usePortraitLayout() ? <BrowsePage category={args.avatar_category} /> : <AvatarStudio {...args} />

function BrowsePage({ category }: { category?: string }) {
  const common = useTexts('common')
  const colors = useColorScheme()
  const { content, filtered, filters, setFilters } = useAvatarCatalogue('Avatars browse', {
    bannerPages,
    withFilters: true,
    withHero: true,
  })
  const { sections, banners, heroItems, filterGroups } = content
  // Keeps its identity until `filtered` changes; while there is no filtered list, the loading
  // model stands in.
  const model = useMemo(() => (filtered ? buildAvatarBrowseModel(filtered) : loadingBrowseModel), [filtered])
  useEffect(() => logScreenView('avatars'), [])

  const start: OpenCard = (item, section) => void openItem('avatars', item, section)
  // Hands over the whole `sections`, not the filtered ones, so the chips do not narrow the list
  // passed on.
  const openSection = (section: ContentSection) =>
    void openSeeAll({
      package: 'avatars',
      // A function, so the text is looked up when it is called; `textsOf` is used because a hook
      // may only run during render.
      title: () => textsOf('common').aiPhoto,
      sections: sections ?? [],
      section,
      onCard: start,
    })

  // Holds the category of the first render; a later change of the prop does not reach it.
  const linked = useRef(category)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a link is followed once, when the styles are there
  useEffect(() => {
    // While `sections` is null nothing is looked up, and the category waits in the ref for the
    // next run.
    const section = sections && findLinkedSection(linked.current, sections)
    // Cleared with the first list whether or not a section matched, so a later list is not
    // searched for the same category again.
    if (sections) linked.current = undefined
    if (section) openSection(section)
  }, [sections])

  const parts = catalogueParts({
    label: 'Avatars browse',
    model,
    onCard: start,
    onSeeAll: openSection,
  })
  return (
    <TopLevelPageScaffold
      title={common.aiPhoto}
      titleIcon={<AppIcon icon={appBarIcon} size={28} label="" />}
      home
      feature="avatar"
      onProjects={() => void startAvatars()}
    >
      <div className={styles.surface}>
        <RemoteSurfaceView
          package="avatars"
          page="browse"
          data={{
            page: {
              // The frame keeps both ends of the page clear.
              topInset: 0,
              bottomInset: 40,
              ovalColor: withAlpha(colors.accent, colors.brightness === 'dark' ? 0.15 : 0.07),
              seeAll: `${common.seeAll} >`,
            },
            content: attachBanners(avatarContentMap(model), banners),
          }}
          slots={{
            ...parts.slots,
            // Stands after the spread, so it wins over a slot of the same name in `parts.slots`.
            // It gets the unfiltered sections, which keeps the page names independent of the
            // chips.
            hero: () => <Hero items={heroItems} sections={sections ?? []} />,
            filters: () => <FilterChips groups={filterGroups} state={filters} onChange={setFilters} />,
            showcase: () => <span id="firstAvatarRow" className={styles.showcase} />,
          }}
          actions={{ ...parts.actions, banner: bannerAction(banners, ({ key }) => void pushPage(key)) }}
        />
      </div>
    </TopLevelPageScaffold>
  )
}

const appBarIcon = { path: 'assets/icons/headshotAppBar.svg', package: 'funnel_avatars' }

/** Large pictures that lead to a category each. */
function Hero({ items, sections }: { items: readonly MediaItem[]; sections: readonly ContentSection[] }) {
  // Read before the early return because hooks must run in every render. The carousel is 16:9 on
  // the width less 30, capped at half the height: 390 by 844 gives min(202.5, 422) = 202.5, while
  // 800 by 600 gives min(433.125, 300) = 300.
  const { width, height } = useScreenMetrics()
  if (!items.length) return null
  return (
    <AppCarousel
      height={Math.min(((width - 30) * 9) / 16, height / 2)}
      radius={20}
      autoPlayMs={6000}
      pages={items.map(({ filePath }) => (
        <MediaImage key={filePath} src={filePath} fit="cover" width="100%" height="100%" />
      ))}
      pageNames={items.map(({ route }) => {
        // The name stays empty while the sections load or when none matches; the tap does not
        // depend on this lookup, as it passes the route's category on directly.
        const section = findLinkedSection(route?.params.category, sections)
        return section ? sectionTitle(section) : ''
      })}
      preload={items.map(({ filePath }) => filePath)}
      pageActions={items.map(
        ({ route }) =>
          () =>
            void startAvatars(route?.params.category),
      )}
      dots={{ size: 6, spacing: 6, color: 'var(--surface3)', activeColor: 'var(--accent-ink)', gap: 10 }}
    />
  )
}
