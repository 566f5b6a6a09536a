/*
 * Pairs a style browser in the side panel with a main area that shows either the project's results
 * or one embedded portrait feature. While a feature is embedded, its notifier supplies the current
 * path, the style bar is hidden and back closes the feature instead of the page. Filtered
 * catalogue sections become templates and then the browse model that RemoteSurfaceView draws. A
 * card chooses a style and closes the feature, while a banner opens one. Features are built
 * asynchronously, so a shared counter lets only the latest request appear.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import type { PageId } from '@/app/routing/pageId'
import { buildPage, pushPage } from '@/app/routing/pages'
import { avatarContentMap, buildAvatarBrowseModel, loadingBrowseModel } from '@/catalogue/browseModel'
import { logItemPick } from '@/catalogue/openItem'
import { ChipStrip } from '@/catalogue/strips/ChipStrip'
import { catalogueParts } from '@/catalogue/surface'
import { DockedBar } from '@/catalogue/TemplateBar'
import { AvatarResults, useAvatarResults } from '@/features/portrait/avatars/AvatarResults'
import styles from '@/features/portrait/avatars/AvatarStudio.module.css'
import { attachBanners, bannerTarget } from '@/features/portrait/avatars/avatarContent'
import {
  type AvatarProject,
  changeAvatarPhoto,
  readAvatarProject,
  useAvatarProject,
} from '@/features/portrait/avatars/avatarProject'
import { bannerAction, bannerPages, findLinkedSection, useAvatarCatalogue } from '@/features/portrait/avatars/browse'
import { embeddedFeatures } from '@/features/portrait/avatars/embeddedFeatures'
import { FilterChips } from '@/features/portrait/avatars/FilterChips'
import { type ChosenStyle, StyleBar } from '@/features/portrait/avatars/StyleBar'
import type { ShownResult } from '@/generate/usePortraitRun'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { useOpenedFocus } from '@/gui_widgets/useOpenedFocus'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { useValue, ValueNotifier } from '@/platform/notifier'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'
import { revealScrollTarget } from '@/remote_ui/widgets/scrollTargets'

/** A portrait feature that shows in place of the results, with what it has made. */
interface Embedded {
  page: PageId
  content: ReactNode
  /**
   * Handed to the page as shownResult when it is built; the studio reads the path for its media
   * actions from it.
   */
  shown: ShownResult
}

/**
 * Used while nothing is embedded, so that useValue has a notifier on every render and the order of
 * hooks stays the same.
 */
const nothingShown: ShownResult = new ValueNotifier<string | null>(null)

/** What opened the page: a category, a feature, or a project of face swap. Each acts once. */
export interface AvatarsArguments {
  /**
   * A category that matches a section wins over the feature route, and a face swap project makes
   * the studio ignore the other three arguments.
   */
  avatar_category?: string
  avatar_feature_route?: PageId
  avatar_faceswap_project?: string
  /** The style that is chosen at first. */
  template?: string
}

/** Styles on one side, the selected photo and what became of it on the other. */
export function AvatarStudio(args: AvatarsArguments) {
  const common = useTexts('common')
  const project = useAvatarProject()
  const [embedded, setEmbedded] = useState<Embedded | null>(null)
  // While a feature is embedded, jobs of the portrait pages are left out here, since the embedded
  // page shows its own.
  const results = useAvatarResults(project, embedded !== null)
  const ownResult = useValue(embedded?.shown ?? nothingShown)
  const current = embedded ? ownResult : results.current

  const { content, filtered, filters, setFilters } = useAvatarCatalogue('Avatars browse', {
    bannerPages,
    withFilters: true,
  })
  const { sections, banners, filterGroups } = content
  // Items with a page of their own are features, not styles.
  const templates = useMemo(
    () => (filtered ?? []).filter(({ mediaItems }) => mediaItems.some((item) => !item.route)),
    [filtered],
  )
  // An index into the filtered templates, not into all sections; null means the full list.
  const [opened, setOpened] = useState<number | null>(null)
  // A filter can leave fewer templates than the opened index needs. With index 2 and two templates
  // left, detail is undefined although opened is not null: the model then holds all templates, and
  // the sidebar becomes detail_rows.
  const detail = opened === null ? undefined : templates[opened]
  // The loading model stands in until sections exist, which keeps loading apart from filters that
  // match nothing.
  const model = useMemo(
    () => (sections ? buildAvatarBrowseModel(detail ? [detail] : templates) : loadingBrowseModel),
    [sections, detail, templates],
  )
  const [chosen, choose] = useState<ChosenStyle | null>(null)
  /** Grows with everything that a person opens here: what was asked for before comes too late. */
  const opens = useRef(0)
  // Counting up here also drops a feature that is still being built, which would otherwise appear
  // after the person has closed or left it.
  const closeEmbedded = () => {
    opens.current++
    setEmbedded(null)
  }
  useEffect(() => logScreenView('avatars'), [])

  const embed = async (page: PageId, more: Record<string, unknown> = {}) => {
    // Takes a number before the wait and compares it afterwards. If a first call gets 1 and a
    // second gets 2, the first finds 2 when its page is ready and gives up, whichever finishes
    // first. A page without content also leaves the view as it is.
    const own = ++opens.current
    const shown: ShownResult = new ValueNotifier<string | null>(null)
    const content = await buildPage(page, { shownResult: shown, ...more })
    if (!content || own !== opens.current) return
    setEmbedded({ page, content, shown })
    // Its own button is the next one to press.
    choose(null)
  }
  /** Shows a feature with the selected photos, if it works on such. */
  const openFeature = async (page: PageId) => {
    // Pages that cannot be embedded open as pages of their own, and the studio keeps its state.
    const feature = embeddedFeatures[page]
    if (!feature) return void pushPage(page)
    const photos = await readAvatarProject()
    // The photos go along only if the project's mode is the one the feature works with. Without a
    // project the modes differ too, and the feature starts without photos.
    const suits = photos?.mode === feature.mode
    await embed(page, suits ? { initialFacePath: photos.source, initialFacePath2: photos.source2 } : {})
  }

  // What the page was opened for happens once, as soon as the styles are there.
  const asked = useRef(args)
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const { avatar_faceswap_project: swap } = asked.current
    // Needs no catalogue, so it goes ahead of the check for sections. Emptying the arguments first
    // keeps the second run, when the sections arrive, from opening it again.
    if (swap) {
      asked.current = {}
      void embed('page_faceswap', { projectDir: swap })
    }
    // The first run may come before the catalogue; the arguments then stay in place for the run
    // that follows when sections change.
    if (!sections) return
    const { avatar_category: category, avatar_feature_route: page, template } = asked.current
    // Emptied before they are acted on, so that a later change of the sections does not repeat the
    // choice or reopen the page.
    asked.current = {}
    // Searches the filtered templates, so a style that the present filters hide is not chosen.
    const section = templates.find(({ mediaItems }) => mediaItems.some(({ filePath }) => filePath === template))
    const item = section?.mediaItems.find(({ filePath }) => filePath === template)
    if (item && section) choose({ item, section })
    const linked = findLinkedSection(category || undefined, templates)
    if (linked) return setOpened(templates.indexOf(linked))
    if (!page) return
    const banner = banners.find(({ key }) => key === page)
    // Scrolls the browser to the banner without waiting for it; a feature without a banner opens
    // all the same.
    if (banner) void revealScrollTarget(bannerTarget(banner.routePath))
    void openFeature(page)
  }, [sections])

  const parts = catalogueParts({
    label: 'Avatars browse',
    model,
    // Closing also cancels a feature on its way: embed clears the chosen style when it finishes,
    // so a late one would undo this tap.
    onCard: (item, section) => {
      logItemPick('avatars', item, section)
      choose({ item, section })
      closeEmbedded()
    },
    chosen: chosen?.item,
    onSeeAll: (section) => setOpened(templates.indexOf(section)),
  })
  return (
    <FeaturePageScaffold
      title={embedded ? embeddedFeatures[embedded.page]?.title() : common.aiPhoto}
      backIcon="back_arrow"
      onBack={embedded ? closeEmbedded : undefined}
      feature="avatar"
      backdrop
      media={{ feature: 'avatar', path: current, onReported: () => embedded && closeEmbedded() }}
      onProjects={() => void changeAvatarPhoto()}
      scrolls={false}
      sidePanel={
        <>
          <div className={styles.browse}>
            <RemoteSurfaceView
              package="avatars"
              page="browse"
              data={{
                page: {
                  sidebar: opened === null ? 'list' : detail ? 'detail' : 'detail_rows',
                  seeAll: `${common.seeAll} >`,
                },
                content: attachBanners(avatarContentMap(model), opened === null ? banners : []),
              }}
              slots={{
                ...parts.slots,
                filters: () => <FilterChips groups={filterGroups} state={filters} onChange={setFilters} />,
                back: () => (
                  <Button kind="text" icon="back_arrow" onClick={() => setOpened(null)}>
                    {common.back}
                  </Button>
                ),
                // Gets the same templates that opened points into, so a chip's index can be stored
                // as it is.
                chips: () => (
                  <ChipStrip page="sections" sections={templates} selected={opened ?? 0} onSelect={setOpened} />
                ),
              }}
              actions={{ ...parts.actions, banner: bannerAction(banners, ({ key }) => void openFeature(key)) }}
            />
          </div>
          {!embedded && (
            <DockedBar>
              <StyleBar style={chosen} project={project} />
            </DockedBar>
          )}
        </>
      }
    >
      {embedded ? (
        <EmbeddedFeature key={embedded.page} {...embedded} />
      ) : (
        <div className={styles.main}>
          <AvatarResults project={project} shown={results} portrait={false} style={chosen?.item} />
          {project?.source && (results.count > 0 || project.source2) && <PhotoBadge project={project} />}
        </div>
      )}
    </FeaturePageScaffold>
  )
}

/**
 * Keyed by page where it is used, so another feature mounts afresh. The tabIndex of -1 lets code
 * focus the section without adding a stop for the Tab key.
 */
function EmbeddedFeature({ page, content }: Embedded) {
  const feature = useRef<HTMLElement>(null)
  useOpenedFocus(feature, page)
  return (
    <section ref={feature} tabIndex={-1} aria-label={embeddedFeatures[page]?.title()} className={styles.embedded}>
      {content}
    </section>
  )
}

/** The photo behind the results; a tap chooses another. */
function PhotoBadge({ project: { source, source2 } }: { project: AvatarProject }) {
  const { changePhoto } = useTexts('common')
  return (
    <button
      type="button"
      className={styles.badge}
      aria-label={changePhoto}
      title={changePhoto}
      onClick={() => void changeAvatarPhoto()}
    >
      <MediaImage src={source ?? ''} fit="cover" width={64} height={64} radius={32} />
      {source2 && (
        <span className={styles.second}>
          <MediaImage src={source2} fit="cover" width={32} height={32} radius={16} />
        </span>
      )}
    </button>
  )
}
