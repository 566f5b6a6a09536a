import { useEffect, useRef, useState } from 'react'
import type { FeatureKind } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { usePortraitLayout, useScreenMetrics } from '@/app/screen'
import { TemplatePopup, TemplatePopupView, templatePopupGroup } from '@/catalogue/popup/TemplatePopup'
import { openTemplatePopupById, TemplateChoice } from '@/catalogue/popup/templateChoice'
import { ChipStrip } from '@/catalogue/strips/ChipStrip'
import { TemplateStrip } from '@/catalogue/strips/TemplateStrip'
import { TemplateSections } from '@/catalogue/TemplateSections'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import type { Order } from '@/credits/priceList'
import { priceTextOf } from '@/credits/prices'
import styles from '@/features/ai_video/AiVideoPages.module.css'
import type { FilmProject } from '@/features/ai_video/filmProject'
import { ProjectCarousel, useProjectCarousel } from '@/generate/ProjectCarousel'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

export interface TemplatesPageProps {
  /** The package whose page "result" lays it out. */
  package: 'aivideofilter' | 'motion'
  feature: FeatureKind
  title: string
  /** The jobs that it shows. */
  kinds: readonly JobKind[]
  /** The templates that suit the project; none while they load. */
  sections: readonly ContentSection[]
  project: FilmProject | null | undefined
  /** The section that shows first, and the template whose popup opens, by its file. */
  first?: { section?: string; template?: string }
  orderOf: (item: MediaItem) => Order
  onGenerate: (item: MediaItem, texts: string[]) => unknown
  onProjects: () => void
  /** What the layout reads besides. */
  data: (hasOutput: boolean) => Readonly<Record<string, string | boolean>>
}

/** What has become of a project's photo or clip, and the templates to go on with. */
export function TemplatesPage(props: TemplatesPageProps) {
  const { feature, sections, project, first = {}, onProjects } = props
  const common = useTexts('common')
  const { chooseAPhotoOrClip } = useTexts('homepage')
  const portrait = usePortraitLayout()
  const { usableWidth, usableHeight } = useScreenMetrics()
  const [choice] = useState(() => {
    const own: TemplateChoice = new TemplateChoice(
      new TemplatePopup(() => {
        own.selected.value = -1
      }),
    )
    return own
  })
  const selected = useValue(choice.selected)
  const shown = useProjectCarousel(project?.folder, props.kinds, {
    photo: project?.photo,
    media: filmMedia,
    onPage: () => choice.drop(),
  })
  const hasOutput = shown.count > 0

  const [group, setGroup] = useState<number | null>(null)
  const wanted = Math.max(
    0,
    sections.findIndex(({ name }) => name === first.section),
  )
  const index = Math.min(group ?? wanted, Math.max(0, sections.length - 1))
  const items = sections[index]?.mediaItems ?? []
  const latest = useRef(props)
  latest.current = props
  const open = (item: MediaItem | undefined, place: number) => {
    if (!item) return
    void choice.toggle(place, () => ({
      label: common.generate,
      credit: priceTextOf(latest.current.orderOf(item)),
      inputs: item.textInputs ?? [],
      media: <MediaImage src={item.filePath} fit="cover" width="100%" height="100%" muted looping />,
      pointer: portrait ? 'down' : 'left',
      onGenerate: (texts) => void latest.current.onGenerate(item, texts),
    }))
  }
  const selectGroup = (next: number) => {
    choice.drop()
    setGroup(next)
  }

  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
      choice.drop()
    }
  }, [choice])
  const asked = useRef(first.template)
  const isReady = sections.length > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as soon as the templates are there
  useEffect(() => {
    const { current: template } = asked
    if (!template || !isReady) return
    asked.current = undefined
    void openTemplatePopupById(template, {
      sections: sections.map(({ mediaItems }) => ({ items: mediaItems.map(({ filePath: id }) => ({ id })) })),
      isOpen: () => isOpen.current,
      selectSection: setGroup,
      showPopup: ({ id }, place) =>
        open(
          latest.current.sections.flatMap(({ mediaItems }) => mediaItems).find(({ filePath }) => filePath === id),
          place,
        ),
    })
  }, [isReady])

  const strip = () => (
    <div {...templatePopupGroup}>
      <TemplateStrip items={items} selected={selected} onSelect={(place) => open(items[place], place)} stillPreview />
    </div>
  )
  const chips = () => <ChipStrip page="sections" sections={sections} selected={index} onSelect={selectGroup} />
  const carousel = () => {
    if (hasOutput) return <ProjectCarousel shown={shown} portrait={portrait} />
    if (project?.source)
      return (
        <div className={styles.fill}>
          <MediaImage src={project.source} fit="contain" width="100%" height="100%" radius={20} muted looping />
        </div>
      )
    return (
      <div className={styles.fill}>
        {project === null && (
          <EmptyState icon="effect" title={chooseAPhotoOrClip}>
            <Button icon="gallery" onClick={onProjects}>
              {common.addPhoto}
            </Button>
          </EmptyState>
        )}
      </div>
    )
  }
  return (
    <FeaturePageScaffold
      title={props.title}
      backIcon="back_arrow"
      feature={feature}
      backdrop
      media={{ feature, path: shown.current, onReported: () => {} }}
      onProjects={onProjects}
      scrolls={false}
      sidePanel={
        <div {...templatePopupGroup}>
          <TemplateSections
            sections={sections}
            onCard={(item, section) => open(item, section.mediaItems.indexOf(item))}
            selected={index}
            onSelect={selectGroup}
            stills
          />
        </div>
      }
    >
      <RemoteSurfaceView
        package={props.package}
        page="result"
        data={{
          page: {
            ...props.data(hasOutput),
            // A phone on its side has no room below the results.
            beside: portrait && usableHeight < 560 && usableWidth > usableHeight,
          },
        }}
        slots={{ background: () => null, carousel, groups: chips, styles: strip, templates: strip }}
      />
      <TemplatePopupView popup={choice.popup} />
    </FeaturePageScaffold>
  )
}

const filmMedia = ['video', 'image'] as const
