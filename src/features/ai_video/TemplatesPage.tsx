/*
 * Lays out a project's results together with the templates that can be applied to it, for
 * whichever feature passes its props in. The choice is kept as names and resolved against the
 * current sections on each render; the chosen template then feeds the strip, the side panel and
 * the bar that starts a job. The remote layout places the carousel, the chips and the strip
 * through slots. Prices, jobs and picking are left to the callbacks.
 */
import { useState } from 'react'
import type { FeatureKind } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { usePortraitLayout, useScreenMetrics } from '@/app/screen'
import { pickForItem } from '@/catalogue/openItem'
import { ChipStrip } from '@/catalogue/strips/ChipStrip'
import { TemplateStrip } from '@/catalogue/strips/TemplateStrip'
import { DockedBar, TemplateBar } from '@/catalogue/TemplateBar'
import { TemplateSections } from '@/catalogue/TemplateSections'
import { placeOf, type TemplateChoice } from '@/catalogue/templateChoice'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import type { Order } from '@/credits/priceList'
import styles from '@/features/ai_video/AiVideoPages.module.css'
import type { FilmProject } from '@/features/ai_video/filmProject'
import { ProjectCarousel, useProjectCarousel } from '@/generate/ProjectCarousel'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { isActive } from '@/jobs/backgroundJobs'
import { useTexts } from '@/l10n/useTexts'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

export interface TemplatesPageProps {
  /** The catalogue of the templates, and the package whose page "result" lays them out. */
  package: 'aivideofilter' | 'motion'
  feature: FeatureKind
  title: string
  /** The jobs that it shows. */
  kinds: readonly JobKind[]
  /** The templates that suit the project; none while they load. */
  sections: readonly ContentSection[]
  /** Undefined until it is known. */
  project: FilmProject | null | undefined
  /** What is chosen at first. */
  first?: TemplateChoice
  /**
   * Called while rendering, to show the price before anything is bought, and only once there are
   * both a template and a project.
   */
  orderOf: (item: MediaItem, project: FilmProject) => Order
  /**
   * The texts are what was entered for the template's text inputs.
   */
  onGenerate: (item: MediaItem, texts: readonly string[], project: FilmProject) => unknown
  onProjects: () => void
  /** Takes what a person begins with. */
  onAdd: () => void
  /** What the layout reads besides. */
  data: (hasOutput: boolean) => Readonly<Record<string, string | boolean>>
}

/** What has become of a project's photo or clip, and the templates to go on with. */
export function TemplatesPage(props: TemplatesPageProps) {
  const { feature, sections, project, first = {}, orderOf, onGenerate, onProjects } = props
  const common = useTexts('common')
  const { chooseAPhotoOrClip } = useTexts('homepage')
  const portrait = usePortraitLayout()
  const { usableWidth, usableHeight } = useScreenMetrics()
  // Results and jobs both come from the project's folder; with no project the folder is undefined.
  const shown = useProjectCarousel(project?.folder, props.kinds, { photo: project?.source, media: filmMedia })
  const hasOutput = shown.count > 0

  // Holds a section name and a template path rather than positions, so a choice made before the
  // sections have loaded can still be found afterwards. `first` counts only for the first render;
  // later changes to it have no effect.
  const [choice, choose] = useState(first)
  const { index, items, place } = placeOf(choice, sections)
  // Undefined when the section has no items, for example while the templates load, so every use
  // below allows for that.
  const chosen = items[place]
  // Stores the section without a template, which drops the earlier template from the choice.
  const selectSection = (next: number) => choose({ section: sections[next]?.name })

  // An impatient second tap would buy the same video again.
  const isOnItsWay = shown.jobs.some(
    (job) => isActive(job) && chosen && job.wish?.order?.item?.filePath === chosen.filePath,
  )
  // The path is the key, so another template gets a new bar, and texts entered for the previous
  // one do not carry over. What a tap does depends on the project: undefined gives no action, null
  // leads to picking media for this template, and a project starts the job. The bar is drawn both
  // under the strip and in the side panel.
  const bar = () => (
    <TemplateBar
      key={chosen?.filePath}
      inputs={chosen?.textInputs ?? []}
      order={chosen && project ? orderOf(chosen, project) : null}
      busy={isOnItsWay}
      onGenerate={
        // Whoever has no project yet begins with one, and then sees what it will cost.
        chosen && project !== undefined
          ? (texts) => void (project ? onGenerate(chosen, texts, project) : pickForItem(props.package, chosen))
          : undefined
      }
    />
  )
  // The section is stored along with the template, so the choice stays in the section whose strip
  // was tapped. Both the `styles` and the `templates` slot use this.
  const strip = () => (
    <>
      <TemplateStrip
        items={items}
        selected={place}
        onSelect={(next) => choose({ section: sections[index]?.name, template: items[next]?.filePath })}
        stillPreview
      />
      {bar()}
    </>
  )
  const chips = () => <ChipStrip page="sections" sections={sections} selected={index} onSelect={selectSection} />
  // Results come first, then the photo or clip that the project starts from, then the invitation
  // to add one.
  const carousel = () => {
    if (hasOutput) return <ProjectCarousel shown={shown} portrait={portrait} />
    if (project?.source)
      return (
        <div className={styles.fill}>
          <MediaImage src={project.source} fit="contain" width="100%" height="100%" radius={20} muted looping />
        </div>
      )
    // The invitation needs null, which means there is no project. While that is still unknown the
    // area stays blank, so the invitation does not flash up before a project appears.
    return (
      <div className={styles.fill}>
        {project === null && (
          <EmptyState icon="effect" title={chooseAPhotoOrClip}>
            <Button icon="gallery" onClick={props.onAdd}>
              {common.addPhoto}
            </Button>
          </EmptyState>
        )}
      </div>
    )
  }
  // `beside` is true only in the portrait layout on a low, wide screen: 800 by 400 qualifies,
  // since 400 is below 560 and 800 above 400, while 400 by 800 does not.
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
        <>
          <TemplateSections
            sections={sections}
            onCard={({ filePath: template }, { name: section }) => choose({ section, template })}
            selected={index}
            onSelect={selectSection}
            chosen={chosen}
            stills
          />
          <DockedBar>{bar()}</DockedBar>
        </>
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
    </FeaturePageScaffold>
  )
}

/**
 * Declared after the component but read only when it renders, by which time the module has run.
 * Being a constant, it is the same array on every render.
 */
const filmMedia = ['video', 'image'] as const
