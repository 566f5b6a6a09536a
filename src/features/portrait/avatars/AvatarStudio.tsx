import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import type { PageId } from '@/app/routing/pageId'
import { buildPage, pushPage } from '@/app/routing/pages'
import { avatarContentMap, buildAvatarBrowseModel, loadingBrowseModel } from '@/catalogue/browseModel'
import { withProject } from '@/catalogue/itemProject'
import { logItemPick } from '@/catalogue/openItem'
import { TemplatePopup, TemplatePopupView } from '@/catalogue/popup/TemplatePopup'
import { ChipStrip } from '@/catalogue/strips/ChipStrip'
import { catalogueParts } from '@/catalogue/surface'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { useAvatarResults } from '@/features/portrait/avatars/AvatarResults'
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
import { templateRequest } from '@/features/portrait/avatars/templateRequest'
import { ProjectCarousel } from '@/generate/ProjectCarousel'
import type { ShownResult } from '@/generate/usePortraitRun'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { pickSpecFor } from '@/media/pick/mediaPickSpec'
import { useValue, ValueNotifier } from '@/platform/notifier'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'
import { revealScrollTarget } from '@/remote_ui/widgets/scrollTargets'

/** A portrait feature that shows in place of the results, with what it has made. */
interface Embedded {
  page: PageId
  content: ReactNode
  shown: ShownResult
}

const nothingShown: ShownResult = new ValueNotifier<string | null>(null)

export interface AvatarsArguments {
  avatar_category?: string
  avatar_feature_route?: PageId
  avatar_faceswap_project?: string
}

/** Styles on one side, the selected photo and what became of it on the other. */
export function AvatarStudio(args: AvatarsArguments) {
  const common = useTexts('common')
  const avatars = useTexts('avatars')
  const project = useAvatarProject()
  const latestProject = useRef<AvatarProject | null>(null)
  latestProject.current = project
  const [embedded, setEmbedded] = useState<Embedded | null>(null)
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
  const [opened, setOpened] = useState<number | null>(null)
  const detail = opened === null ? undefined : templates[opened]
  const model = useMemo(
    () => (sections ? buildAvatarBrowseModel(detail ? [detail] : templates) : loadingBrowseModel),
    [sections, detail, templates],
  )
  const [popup] = useState(() => new TemplatePopup())
  const popupShows = useValue(popup.showing) !== null
  const lastTemplate = useRef<MediaItem | null>(null)
  useEffect(() => {
    logScreenView('avatars')
    return () => popup.close()
  }, [popup])

  const openTemplate = (item: MediaItem, section: ContentSection) => {
    logItemPick('avatars', item, section)
    // The second tap on a style closes its popup.
    const isOpen = popup.showing.value !== null && lastTemplate.current === item
    lastTemplate.current = item
    if (isOpen) return popup.close()
    const request = templateRequest(item, section, 'left', () => latestProject.current)
    void popup.renderRemoteSurface({
      ...request,
      onGenerate: (texts) => {
        // What is made now shows among the results.
        setEmbedded(null)
        request.onGenerate(texts)
      },
    })
  }

  const embed = async (page: PageId, more: Record<string, unknown> = {}) => {
    const shown: ShownResult = new ValueNotifier<string | null>(null)
    const content = await buildPage(page, { shownResult: shown, ...more })
    if (content) setEmbedded({ page, content, shown })
  }
  /** Introduces a feature and shows it with the photos that it needs. */
  const openFeature = async (page: PageId) => {
    const feature = embeddedFeatures[page]
    if (!feature) return void pushPage(page)
    const start = async () => {
      if (feature.mode === 'none') return embed(page)
      const photos = await readAvatarProject()
      await embed(page, { initialFacePath: photos?.source, initialFacePath2: photos?.source2 })
    }
    await popup.renderRemoteSurface({
      label: common.tryNow,
      // The feature's own button names the price.
      credit: '',
      inputs: [],
      media: <MediaImage src={feature.introVideo} fit="cover" width="100%" height="100%" muted looping />,
      pointer: 'left',
      onGenerate: () =>
        void (feature.mode === 'none' || latestProject.current?.mode === feature.mode
          ? start()
          : withProject('avatar', start, pickSpecFor(feature.mode))),
    })
  }

  // What the page was opened for happens once, as soon as the styles are there.
  const asked = useRef(args)
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const { avatar_faceswap_project: swap } = asked.current
    if (swap) {
      asked.current = {}
      void embed('page_faceswap', { projectDir: swap })
    }
    if (!sections) return
    const { avatar_category: category, avatar_feature_route: page } = asked.current
    asked.current = {}
    const linked = findLinkedSection(category || undefined, templates)
    if (linked) return setOpened(templates.indexOf(linked))
    if (!page) return
    const banner = banners.find(({ key }) => key === page)
    if (banner) void revealScrollTarget(bannerTarget(banner.routePath))
    void openFeature(page)
  }, [sections])

  const parts = catalogueParts({
    label: 'Avatars browse',
    model,
    onCard: openTemplate,
    onSeeAll: (section) => setOpened(templates.indexOf(section)),
  })
  const closeEmbedded = () => setEmbedded(null)
  return (
    <FeaturePageScaffold
      title={embedded ? embeddedFeatures[embedded.page]?.title() : common.avatar}
      backIcon="back_arrow"
      onBack={embedded ? closeEmbedded : undefined}
      feature="avatar"
      backdrop
      media={{ feature: 'avatar', path: current, onReported: () => embedded && closeEmbedded() }}
      onProjects={() => void changeAvatarPhoto()}
      scrolls={false}
      sidePanel={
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
              chips: () => (
                <ChipStrip page="sections" sections={templates} selected={opened ?? 0} onSelect={setOpened} />
              ),
            }}
            actions={{ ...parts.actions, banner: bannerAction(banners, ({ key }) => void openFeature(key)) }}
          />
        </div>
      }
    >
      {embedded ? (
        <div key={embedded.page} className={styles.embedded}>
          {embedded.content}
        </div>
      ) : (
        <div className={styles.main}>
          {results.count > 0 ? (
            <ProjectCarousel shown={results} portrait={false} />
          ) : (
            !popupShows && (
              <div className={styles.empty}>
                <EmptyState icon="effect" title={avatars.chooseAStyle} text={avatars.avatarTourHint}>
                  {!project && (
                    <Button icon="gallery" onClick={() => void changeAvatarPhoto()}>
                      {common.addPhoto}
                    </Button>
                  )}
                </EmptyState>
              </div>
            )
          )}
          {project?.source && <PhotoBadge project={project} />}
        </div>
      )}
      <TemplatePopupView popup={popup} />
    </FeaturePageScaffold>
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
