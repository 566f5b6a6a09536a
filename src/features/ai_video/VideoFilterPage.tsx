/*
 * Offers looks for a clip on two pages: one to browse them all, one to apply them to a project.
 * Both load the same `styles` sections from the `aivideofilter` package. The browse page turns
 * them into a model for the remote layout and opens whatever is tapped; the result page hands them
 * to `TemplatesPage` along with the price and the job for this feature. What a person may pick is
 * also read from the package, with a built-in fallback.
 */
import { useEffect, useMemo } from 'react'
import { logScreenView } from '@/app/logging/analytics'
import { logError } from '@/app/logging/log'
import { pushPage } from '@/app/routing/pages'
import { avatarContentMap, buildAvatarBrowseModel } from '@/catalogue/browseModel'
import { chooseItemProject, withProject } from '@/catalogue/itemProject'
import { openCatalogueSection, openItem } from '@/catalogue/openItem'
import { catalogueParts } from '@/catalogue/surface'
import { type MediaItem, parseContentFile } from '@/content/catalogue'
import styles from '@/features/ai_video/AiVideoPages.module.css'
import { useFilmProject } from '@/features/ai_video/filmProject'
import { TemplatesPage } from '@/features/ai_video/TemplatesPage'
import { aiVideoFilterOrder, startAiVideoFilterGeneration } from '@/features/ai_video/videoFilterJob'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Skeleton } from '@/gui_widgets/controls/Skeleton'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { activeLanguage } from '@/l10n/languages'
import { useTexts } from '@/l10n/useTexts'
import { refineInputSpec, videoPickSpec } from '@/media/pick/mediaPickSpec'
import { useValue } from '@/platform/notifier'
import { readPackageContent } from '@/remote_ui/packages/surfaces'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

/**
 * Reads the package afresh at each call and keeps only the sections. Errors are passed on, and
 * each page handles them in its own `failed` callback.
 */
const loadStyles = async () => parseContentFile(await readPackageContent('aivideofilter'), 'styles').sections

/** What a person picks who begins without a look. */
async function inputSpec() {
  try {
    // Reading and refining both sit inside the try, so a package that is absent or malformed still
    // leaves a usable spec, and adding a clip goes on working.
    const { input } = await readPackageContent('aivideofilter')
    return refineInputSpec(input as Parameters<typeof refineInputSpec>[0], videoPickSpec, ['video', 'photo'])
  } catch (error) {
    logError('AI Video Filter Add could not read its content; it trims to the built-in window', error)
    return videoPickSpec
  }
}

/**
 * The spec is awaited first, so the chooser opens only once the package has been read or has
 * failed to be.
 */
const chooseProject = async (then: () => unknown): Promise<void> =>
  chooseItemProject('aiVideoFilter', then, await inputSpec())

/** All looks that a clip can get. */
export function VideoFilterBrowsePage() {
  useEffect(() => logScreenView('aivid_init'), [])
  const common = useTexts('common')
  // Needed for the memo of `content`: when the language changes the model stays the same object,
  // and only this dependency makes the texts be built again.
  const language = useValue(activeLanguage)
  const sections = useLoaded(loadStyles, [], {
    failed: (error) =>
      logError('AI Video Filter browse could not read its content; the page stays on its loading body', error),
  })
  // Undefined until the sections arrive, and `content` and `parts` follow it, so neither is built
  // from half-loaded data.
  const model = useMemo(() => sections && buildAvatarBrowseModel(sections), [sections])
  // biome-ignore lint/correctness/useExhaustiveDependencies: its texts are in the language of the app
  const content = useMemo(() => model && avatarContentMap(model), [model, language])
  // Without a model there are no parts and the skeleton is shown, both while loading and after a
  // failed load.
  const parts =
    model &&
    catalogueParts({
      label: 'AI Video Filter browse',
      model,
      onCard: (item, section) => void openItem('aivideofilter', item, section),
      // Gets all the sections as well as the tapped one, whereas a tap on a card passes just the
      // item and its section.
      onSeeAll: (section) => void openCatalogueSection('aivideofilter', model.sections, section),
    })
  // Choosing a project here opens the result page. On the result page the same chooser is given an
  // empty callback, because that page is already open.
  return (
    <TopLevelPageScaffold
      title={common.aiVideo}
      home
      feature="aiVideoFilter"
      onProjects={() => void chooseProject(() => void pushPage('page_result_aivideofilter'))}
    >
      {parts ? (
        <div className={styles.surface}>
          <RemoteSurfaceView
            package="aivideofilter"
            page="browse"
            data={{ page: { topInset: 0, seeAll: `${common.seeAll} >` }, content }}
            {...parts}
          />
        </div>
      ) : (
        <Skeleton className={styles.waiting} />
      )}
    </TopLevelPageScaffold>
  )
}

/**
 * Kept outside the component so that the hook gets the same array on every render; a new one each
 * time would look like a change to anything that compares by identity.
 */
const features = ['aiVideoFilter'] as const
const kinds = ['aiVideoEdit'] as const

/** Renders the project's clip in the looks that a person picks. */
export function VideoFilterResultPage({ selectedMedia }: { selectedMedia?: MediaItem }) {
  useEffect(() => logScreenView('aivid_result'), [])
  const common = useTexts('common')
  const { chooseALookForYourClip } = useTexts('homepage')
  // Passed on as it is, since `TemplatesPage` treats undefined (not known yet) differently from
  // null (no project).
  const project = useFilmProject(features)
  const sections = useLoaded(loadStyles, [], {
    failed: (error) => logError('AI Video Filter result could not read its content; the page shows no styles', error),
  })
  // Until the looks load, or if they fail to, the page gets an empty list and still shows the
  // project. Without `selectedMedia` the first template is undefined, so no look is asked for by
  // path. The project's `seconds` goes into both the order and the job, so the price is worked out
  // for the same length that is rendered.
  return (
    <TemplatesPage
      package="aivideofilter"
      feature="aiVideoFilter"
      title={common.aiVideo}
      kinds={kinds}
      sections={sections ?? []}
      project={project}
      first={{ template: selectedMedia?.filePath }}
      orderOf={(item, { seconds }) => aiVideoFilterOrder(item, seconds)}
      onGenerate={(item, texts, { folder, seconds }) =>
        startAiVideoFilterGeneration(item, texts, { project: folder, seconds })
      }
      onProjects={() => void chooseProject(() => {})}
      onAdd={async () => withProject('aiVideoFilter', () => {}, await inputSpec())}
      data={(output) => ({ output, selectTemplate: chooseALookForYourClip })}
    />
  )
}
