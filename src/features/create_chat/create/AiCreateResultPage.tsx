/*
 * Shows the results and waiting jobs of one project in a carousel, together with a form to ask for
 * more. The form feeds both the remote surface and the side panel, and both end in the same create
 * function. A started job sets the project, the job feed then supplies its card, and on finishing
 * its output path becomes the awaited one, which the carousel turns to once the project's results
 * contain it. What was last asked for is remembered, so that an unchanged form cannot be sent
 * twice unless the job failed or was given up.
 */
import { useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import type { FeatureKind } from '@/app/features'
import { logScreenView } from '@/app/logging/analytics'
import { editorFor, leadsSomewhere, openDoor } from '@/app/routing/doors'
import { usePortraitLayout, useScreenMetrics } from '@/app/screen'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { usePriceText } from '@/credits/prices'
import { AiCreatePromptBox } from '@/features/create_chat/create/AiCreatePromptBox'
import { AiCreatePromptPanel } from '@/features/create_chat/create/AiCreatePromptPanel'
import styles from '@/features/create_chat/create/AiCreateResultPage.module.css'
import { useAiCreateCatalogues } from '@/features/create_chat/create/catalogues'
import { createOrder, runAiCreateJob } from '@/features/create_chat/create/createJob'
import { draftForm } from '@/features/create_chat/create/draft'
import { optionsFor } from '@/features/create_chat/create/options'
import { askedForm, hasAiCreateProjects, openAiCreateProjects } from '@/features/create_chat/create/projects'
import { StyleTileGrid } from '@/features/create_chat/create/StyleTileGrid'
import { type CreateForm, useCreateForm } from '@/features/create_chat/create/useCreateForm'
import { JobCover } from '@/generate/JobCover'
import { ResultCarousel } from '@/generate/ResultCarousel'
import { useJobFeed, useProjectResults } from '@/generate/useJobFeed'
import type { Wheel } from '@/gui_widgets/animated/wheel'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { kitIcon } from '@/gui_widgets/images/svgAsset'
import { isSecondTap } from '@/gui_widgets/secondTaps'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { backgroundJobs, type JobRecord } from '@/jobs/backgroundJobs'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { projectOf } from '@/projects/projectFolder'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

interface AiCreateResultPageProps {
  /** The result that the page opens with; it may still be on its way. */
  resultPath?: string
  /**
   * Goes before the project that could be read from resultPath.
   */
  project?: string
  /** How the newest result was asked for. */
  start?: CreateForm
}

/**
 * Its blank prompt can never equal a form that may be sent, so setting lastRun to this value
 * always unlocks the create button for a prompt with words in it.
 */
const nothingAsked: CreateForm = { prompt: '', options: optionsFor(false), style: 0 }
/** The sheet with the prompt, and how much the opened styles and the choices below the prompt add to it. */
const [sheetHeight, typingHeight, stylesHeight, choicesHeight] = [345, 300, 84, 76]

/** Below this height the results need the room beside the sheet. */
const lowestForSheet = 560

/**
 * Whatever is not a video counts as a picture.
 */
const featureOf = (path: string): FeatureKind => (mediaKindOf(path) === 'video' ? 'textToVideo' : 'textToImage')
/**
 * Compares the written-out forms, so the order of the keys counts too. Copies made by spreading
 * keep that order.
 */
const isSameForm = (one: CreateForm, other: CreateForm) => JSON.stringify(one) === JSON.stringify(other)

/** Everything that one project of AI create has made, and the way to make more of it. */
export function AiCreateResultPage({ resultPath, project: given, start: asked }: AiCreateResultPageProps) {
  useEffect(() => logScreenView('imgen_result'), [])
  const portrait = usePortraitLayout()
  const { usableWidth, usableHeight } = useScreenMetrics()
  // On a phone on its side the sheet would cover the results.
  const beside = portrait && usableHeight < lowestForSheet && usableWidth > usableHeight
  // Room that the carousel leaves free at the bottom. It stays at 345 while styles or choices make
  // the sheet taller, so the results do not jump.
  const covered = portrait && !beside ? sheetHeight : 0
  const texts = useTexts('aicreate')
  const common = useTexts('common')
  const { yourVideoWillAppearHere } = useTexts('homepage')
  const catalogues = useAiCreateCatalogues()
  // Decided once, on the first render. A form that was handed in wins; a page for a known project
  // or result starts blank, and the kept draft is used just when neither is given.
  const [start] = useState(() => asked ?? (given || resultPath ? nothingAsked : draftForm()))
  const { form, set, show, styleName, tryExample, surprise } = useCreateForm(start, catalogues.styles)
  // The price follows the options alone; prompt and style do not change it. An empty text means
  // that no price is shown.
  const credit = usePriceText(createOrder(form.options))
  const [project, setProject] = useState(() => given ?? projectOf(resultPath))
  // When the page opens with a result, the form that asked for it counts as sent already, so the
  // person must change something before creating again.
  const [lastRun, setLastRun] = useState(resultPath ? start : nothingAsked)
  const [stylesExpanded, setStylesExpanded] = useState(false)
  const [choosing, setChoosing] = useState(false)
  const colors = useColorScheme()
  const { keyboard } = useValue(platform().device.metrics)

  // The result that the carousel should turn to. It may be set before the file is among the
  // results; null means that nothing particular is awaited.
  const [awaited, setAwaited] = useState<string | null>(resultPath ?? null)
  const results = useProjectResults(project, ['image', 'video'])
  // Both kinds at once: a page that made pictures may go on with a video.
  const feed = useJobFeed(['imageGenerate', 'textAnimate'], {
    project,
    // A finished job brings its project along, so the results shown are those of the folder that
    // holds the new file.
    onFinished: ({ outputPath }) => {
      setProject(projectOf(outputPath))
      setAwaited(outputPath)
    },
  })
  // After a failure the same request can be sent again.
  const hasFailed = feed.failed.length > 0
  // Clearing lastRun makes the unchanged form differ from it again, which enables the create
  // button.
  useEffect(() => {
    if (hasFailed) setLastRun(nothingAsked)
  }, [hasFailed])
  // Failed and running jobs share one row of cards, oldest first. The spread builds a new array,
  // so sorting leaves the feed's own lists alone.
  const jobs = [...feed.failed, ...feed.running].sort((a, b) => a.createdAt.getTime() - b.createdAt.getTime())
  const count = results.length + jobs.length
  const carousel = useCarousel(results, jobs.length, awaited)
  // Undefined while a job card is in front: with 3 results and 1 job, index 3 lies past the
  // results. The edit button is then missing and the scaffold gets no path.
  const selected = results[carousel.index]

  // Spaces and line breaks alone do not count as a prompt.
  const canCreate = form.prompt.trim() !== '' && !isSameForm(form, lastRun)
  const create = async () => {
    // Stands before everything else, so that a double tap does not start two jobs.
    if (isSecondTap()) return
    setStylesExpanded(false)
    const path = await runAiCreateJob({ ...form, styleName, project, fromResultPage: true })
    // No path means that no job began, as with a blank prompt. Project and lastRun stay as they
    // were, and the form can be sent again.
    if (!path) return
    // This is the form as it was at the tap. Edits made while the job was being started differ
    // from it and can be sent at once.
    setLastRun(form)
    setProject(projectOf(path))
  }
  // What was given up can be asked for again.
  const cancel = async ({ id }: JobRecord) => {
    // The form is unlocked only when the job was really given up; otherwise it still counts as
    // asked for.
    if (await backgroundJobs().giveUpJob(id)) setLastRun(nothingAsked)
  }
  const openProject = async (folder: string) => {
    // The project changes before its form is read, so the results need not wait for it. Dropping
    // the awaited path lets the carousel go to the last result of the new project.
    setProject(folder)
    setAwaited(null)
    show(await askedForm(folder))
  }

  // Undefined together with selected, which keeps the edit button away from job cards.
  const editor = selected && editorFor(selected, featureOf(selected) === 'textToVideo')
  // Job cards come after the results, so positions run from 0 to count - 1, and useCarousel
  // reckons with the same order.
  const pictures = (
    <ResultCarousel
      portrait={portrait}
      controller={carousel.wheel}
      media={results}
      extraCards={jobs.map((job) => <JobCover key={job.id} job={job} onCancel={cancel} />)}
      index={carousel.index}
      onChange={carousel.setIndex}
      previousDisabled={carousel.index === 0}
      nextDisabled={carousel.index + 1 >= count}
      onPrevious={() => carousel.wheel.current?.advance(-1)}
      onNext={() => carousel.wheel.current?.advance(1)}
      action={
        editor &&
        leadsSomewhere(editor) && (
          <IconButton icon="edit" surface="glass" label={common.edit} onClick={() => void openDoor(editor)} />
        )
      }
      bottomReserve={covered}
    />
  )
  // The sheet's height is added up from its parts: 345 at rest, 345 + 84 + 76 = 505 with styles
  // expanded and choices open, and 300 + 76 = 376 with the keyboard up and choices open. The
  // styles add nothing while the keyboard is up, because their slot is empty then. Beside the
  // results the sheet takes 'infinity' instead.
  const surface = (
    <RemoteSurfaceView
      package="aicreate"
      page="result"
      data={{
        page: {
          canClear: form.prompt !== '',
          canCreate,
          clear: common.clear,
          create: common.create,
          credit,
          hasCredit: credit !== '',
          keyboardInset: keyboard,
          beside,
          sheetHeight: beside
            ? 'infinity'
            : (keyboard > 0 ? typingHeight : sheetHeight + (stylesExpanded ? stylesHeight : 0)) +
              (choosing ? choicesHeight : 0),
          icons: Object.fromEntries(['cancel', 'apply', 'lightning'].map((name) => [name, kitIcon(name)])),
          colors: { primaryFixed: colors.success, tertiaryFixed: colors.white },
        },
      }}
      slots={{
        carousel: () =>
          count > 0 ? (
            pictures
          ) : (
            <div className={styles.empty} style={{ paddingBlockEnd: covered }}>
              <EmptyState
                icon="imageIcon"
                title={form.options.isVideo ? yourVideoWillAppearHere : texts.generateImages}
                text={form.options.isVideo ? texts.justDescribeVideo : texts.justDescribeImage}
              />
            </div>
          ),
        // The state setter goes in as onChoices directly; it stays the same between renders, as
        // the effect in the box needs.
        prompt: () => (
          <AiCreatePromptBox
            prompt={form.prompt}
            onPrompt={(prompt) => set({ prompt })}
            options={form.options}
            onOptions={(options) => set({ options })}
            fieldHeight={92}
            onChoices={setChoosing}
          />
        ),
        // The styles make way for the keyboard, in step with the lower sheet height used while
        // typing.
        styles: () =>
          catalogues.styles.length > 0 && keyboard === 0 ? (
            <StyleTileGrid
              items={catalogues.styles}
              selected={form.style}
              onSelect={(style) => set({ style })}
              rows={2}
              expanded={stylesExpanded}
              onExpanded={setStylesExpanded}
            />
          ) : null,
      }}
      actions={{
        // Empties the prompt and leaves options and style as they are.
        clear: () => set({ prompt: '' }),
        create: () => {
          // The surface gets canCreate merely as data, so the condition is checked again when its
          // action arrives.
          if (canCreate) void create()
        },
      }}
    />
  )
  return (
    <FeaturePageScaffold
      backIcon="back_arrow"
      title={portrait ? common.aiCreate : null}
      feature="textToImage"
      media={{
        feature: selected ? featureOf(selected) : 'textToImage',
        path: selected,
        onReported: results.length > 1 ? () => {} : 'close',
      }}
      onProjects={() => openAiCreateProjects((folder) => void openProject(folder))}
      hasProjects={project ? true : hasAiCreateProjects}
      scrolls={false}
      sidePanel={
        <AiCreatePromptPanel
          prompt={form.prompt}
          onPrompt={(prompt) => set({ prompt })}
          options={form.options}
          onOptions={(options) => set({ options })}
          credit={credit}
          canCreate={canCreate}
          onCreate={() => void create()}
          onInspire={() => surprise(catalogues.inspirations)}
          styles={catalogues.styles}
          selectedStyle={form.style}
          onSelectStyle={(style) => set({ style })}
          examples={catalogues.inspirations}
          onPickExample={(example) => void tryExample(example)}
        />
      }
    >
      {surface}
    </FeaturePageScaffold>
  )
}

/** Follows what is new: a job that has begun, a result that has come, another project's newest. */
function useCarousel(results: readonly string[], waiting: number, awaited: string | null) {
  const wheel = useRef<Wheel>(null)
  const [index, setIndex] = useState(0)
  // What the last run of the second effect saw. A ref is enough, as a change to it needs no new
  // render.
  const before = useRef({ waiting: 0, first: '' })
  // Stays at -1 until the awaited file is among the results; the step to a real index is what sets
  // off the effect below.
  const awaitedIndex = awaited === null ? -1 : results.indexOf(awaited)
  useEffect(() => {
    if (awaitedIndex >= 0) wheel.current?.choose(awaitedIndex)
  }, [awaitedIndex])
  // A job more than before moves the wheel to the last card: 2 results and 1 job give index 2.
  // Otherwise a changed first result means another list, and the wheel goes to its last result,
  // unless an awaited one is present and already chosen above. When a job merely ends, neither
  // case applies unless the first result changes as well.
  useEffect(() => {
    const { current: old } = before
    // Stored before the wheel is moved, so that each change is compared with the state just before
    // it. An empty list is kept as '', and its first result therefore counts as new.
    before.current = { waiting, first: results[0] ?? '' }
    if (waiting > old.waiting) wheel.current?.choose(results.length + waiting - 1)
    else if (results[0] !== undefined && results[0] !== old.first && awaitedIndex < 0)
      wheel.current?.choose(results.length - 1)
  }, [results, waiting, awaitedIndex])
  return { wheel, index, setIndex }
}
