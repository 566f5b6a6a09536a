/*
 * Offers the motion templates that suit the selected project and submits the chosen one as a video
 * job. Templates and project load separately, and an undefined project means not known yet, while
 * null means that none fits. The templates are filtered by the project's faces and by photo or
 * clip, then passed to TemplatesPage with the callbacks that describe an order and start it.
 */
import { useMemo, useState } from 'react'
import type { JobKind } from '@/app/jobKind'
import { logError } from '@/app/logging/log'
import { filteredSections } from '@/catalogue/browseModel'
import { chooseItemProject, withProject } from '@/catalogue/itemProject'
import { parseContentFile } from '@/content/catalogue'
import { itemEnglishTitle } from '@/content/itemTitle'
import { useFilmProject } from '@/features/ai_video/filmProject'
import { TemplatesPage } from '@/features/ai_video/TemplatesPage'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { jobKindOfItem, submitVideoFlowFromProject } from '@/jobs/flowJobs'
import { useTexts } from '@/l10n/useTexts'
import { readPackageContent } from '@/remote_ui/packages/surfaces'

/**
 * A selected project of another feature, such as imageMotion, counts as no project on this page.
 */
const features = ['faceMotion', 'danceMotion'] as const
const kinds: readonly JobKind[] = ['faceAnimate', 'bodyAnimate', 'matchWorkflow', 'aiVideoEdit', 'flow']
/**
 * Reads the same list as the hub, so a title taken from a hub template can be found again here.
 */
const loadTemplates = async () => parseContentFile(await readPackageContent('motion'), 'home').sections

interface MotionResultArguments {
  selectedCategory?: string
  /** The English title of the template that brought the person here. */
  title?: string | null
}

/** Applies motion templates to the photos or the clip of the selected project. */
export function MotionResultPage({ selectedCategory, title }: MotionResultArguments) {
  const common = useTexts('common')
  const { selectATemplateToTransformYourPhoto } = useTexts('homepage')
  const project = useFilmProject(features)
  const [hasFailed, setFailed] = useState(false)
  const all = useLoaded(loadTemplates, [], {
    failed: (error) => {
      logError('Motion result could not read its project or content; the page lists no templates', error)
      setFailed(true)
    },
  })
  // The defaults cover both undefined and null; they decide nothing then, because isKnown lets
  // every template through.
  const { imageType = 'none', isClip = false } = project ?? {}
  // Without a project all templates show what can be done.
  const isKnown = Boolean(project)
  const sections = useMemo(
    () =>
      filteredSections(all ?? [], ({ metadata }) => {
        if (!isKnown) return true
        // A template without imageType counts as 'none', the same default that readFilmProject
        // gives a project. The second half compares two booleans: a clip keeps only templates with
        // inputType 'video', and photos keep only the others.
        return (metadata.imageType ?? 'none') === imageType && (metadata.inputType === 'video') === isClip
      }),
    [all, isKnown, imageType, isClip],
  )
  // Searches all templates, not the filtered ones, and takes the first with this English title. It
  // stays undefined without a title or a match.
  const preset = title
    ? all?.flatMap(({ mediaItems }) => mediaItems).find((item) => itemEnglishTitle(item) === title)
    : undefined
  // The key turns from "false" to "true" once both loads are known, which mounts TemplatesPage
  // anew with the preset resolved. While the project is undefined the list is empty, so unfiltered
  // templates do not flash up.
  return (
    <TemplatesPage
      // What it was opened for is known with the templates.
      key={`${all !== undefined && project !== undefined}`}
      package="motion"
      feature="faceMotion"
      title={common.motion}
      kinds={kinds}
      sections={project === undefined ? [] : sections}
      project={project}
      first={{ section: selectedCategory, template: preset?.filePath }}
      orderOf={(item, { seconds }) => ({ kind: jobKindOfItem(item), item, seconds })}
      onGenerate={(item, texts, { seconds }) =>
        runWithBusyIndicator(() => submitVideoFlowFromProject(item, { texts, seconds }))
      }
      onProjects={() => void chooseItemProject('faceMotion', () => {})}
      onAdd={() => void withProject('faceMotion', () => {})}
      data={(hasOutput) => ({
        state: hasFailed ? 'failed' : all ? 'ready' : 'loading',
        hasOutput,
        selectTemplate: selectATemplateToTransformYourPhoto,
      })}
    />
  )
}
