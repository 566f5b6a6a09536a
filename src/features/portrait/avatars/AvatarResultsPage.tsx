import { useEffect, useRef, useState } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { usePortraitLayout } from '@/app/screen'
import { TemplatePopup, TemplatePopupView, templatePopupGroup } from '@/catalogue/popup/TemplatePopup'
import { openTemplatePopupById, TemplateChoice } from '@/catalogue/popup/templateChoice'
import { ChipStrip } from '@/catalogue/strips/ChipStrip'
import { TemplateStrip } from '@/catalogue/strips/TemplateStrip'
import { useAvatarResults } from '@/features/portrait/avatars/AvatarResults'
import { AvatarStudio } from '@/features/portrait/avatars/AvatarStudio'
import { changeAvatarPhoto, useAvatarProject } from '@/features/portrait/avatars/avatarProject'
import { useAvatarCatalogue } from '@/features/portrait/avatars/browse'
import { templateRequest } from '@/features/portrait/avatars/templateRequest'
import { ProjectCarousel } from '@/generate/ProjectCarousel'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { withAlpha } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

export interface ResultsArguments {
  selectedCategory?: string
  /** The style that brought the person here; its popup opens. */
  template?: string
  _requiresGesture?: boolean
}

/** What a project's photos have become, and the styles to go on with. Wide screens show it in the studio. */
export const AvatarResultsPage = (args: ResultsArguments) =>
  usePortraitLayout() ? <ResultsPage {...args} /> : <AvatarStudio avatar_category={args.selectedCategory} />

function ResultsPage({ selectedCategory = '', template, _requiresGesture: asksForPhotos }: ResultsArguments) {
  const common = useTexts('common')
  const { chooseAStyle } = useTexts('avatars')
  const colors = useColorScheme()
  const project = useAvatarProject()
  const latestProject = useRef(project)
  latestProject.current = project
  const shown = useAvatarResults(project)
  const { current, results } = shown

  const { content } = useAvatarCatalogue('Avatars result', {})
  const sections = (content.sections ?? []).filter(({ mediaItems }) => mediaItems.length > 0)
  const [chip, setChip] = useState<number | null>(null)
  const wanted = sections.findIndex(({ name }) => name.toLowerCase() === selectedCategory.toLowerCase())
  const section = sections[chip ?? Math.max(0, wanted)]

  const [choice] = useState(() => new TemplateChoice(new TemplatePopup()))
  const selected = useValue(choice.selected)
  const open = (index: number, from = section) => {
    const item = from?.mediaItems[index]
    if (item) void choice.toggle(index, () => templateRequest(item, from, 'down', () => latestProject.current))
  }
  const changePhoto = () => void changeAvatarPhoto()

  // biome-ignore lint/correctness/useExhaustiveDependencies: what the page was opened for happens once
  useEffect(() => {
    logScreenView('ps_result')
    if (asksForPhotos === true) changePhoto()
    return () => choice.drop()
  }, [])
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: once the styles are there
  useEffect(() => {
    if (!template || !content.sections) return
    void openTemplatePopupById(template, {
      sections: sections.map(({ mediaItems }) => ({ items: mediaItems.map(({ filePath: id }) => ({ id })) })),
      isOpen: () => isOpen.current,
      selectSection: setChip,
      showPopup: ({ id }, index) =>
        open(
          index,
          sections.find(({ mediaItems }) => mediaItems[index]?.filePath === id),
        ),
    })
  }, [content.sections])

  return (
    <FeaturePageScaffold
      title={common.avatar}
      backIcon="back_arrow"
      feature="avatar"
      media={{ feature: 'avatar', path: current, onReported: results.length > 1 ? () => {} : 'close' }}
      onProjects={changePhoto}
      scrolls={false}
    >
      <RemoteSurfaceView
        package="avatars"
        page="result"
        data={{
          page: {
            results: shown.count > 0 ? 'carousel' : 'empty',
            selectTemplate: chooseAStyle,
            source: project?.source ?? '',
            source2: project?.source2 ?? '',
            badgeRing: withAlpha(colors.white, 0.5),
          },
        }}
        slots={{
          carousel: () => <ProjectCarousel shown={shown} portrait />,
          chips: () => (
            <ChipStrip
              page="sections"
              sections={sections}
              selected={section ? sections.indexOf(section) : 0}
              onSelect={(index) => {
                choice.drop()
                setChip(index)
              }}
            />
          ),
          strip: () => (
            <div {...templatePopupGroup}>
              <TemplateStrip items={section?.mediaItems ?? []} selected={selected} onSelect={(index) => open(index)} />
            </div>
          ),
        }}
        actions={{ projects: changePhoto }}
      />
      <TemplatePopupView popup={choice.popup} />
    </FeaturePageScaffold>
  )
}
