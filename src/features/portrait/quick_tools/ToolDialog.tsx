/*
 * Runs a tool on one photo in a popup, from choosing the photo to saving, sharing or editing what
 * came of it. `start` puts the photo into a project and gets a result in one of two ways: a
 * cut-out made on the device, which answers directly, or a backend job, whose end arrives later
 * through `useJobFeed`. Both ways end in `show`. With `autoStart` the dialog begins by itself and
 * closes when no result will come; otherwise the person picks and starts, and the dialog stays
 * open for another try.
 */
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { isConnectionError } from '@/app/errors'
import type { FeatureKind } from '@/app/features'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { nameOpenTool } from '@/app/logging/eventContext'
import { editorFor, leadsSomewhere } from '@/app/routing/doors'
import { DraftPicture } from '@/features/portrait/quick_tools/DraftPicture'
import { takeFirstUse } from '@/features/portrait/quick_tools/firstUse'
import { LoupeView } from '@/features/portrait/quick_tools/LoupeView'
import { openInEditor } from '@/features/portrait/quick_tools/openInEditor'
import styles from '@/features/portrait/quick_tools/ToolDialog.module.css'
import {
  agreesToPrice,
  type QuickTool,
  removeBackgroundOnDevice,
  startToolJob,
} from '@/features/portrait/quick_tools/toolJobs'
import { GenerateButton } from '@/generate/GenerateButton'
import { JobCover } from '@/generate/JobCover'
import { JobTile } from '@/generate/JobTile'
import { usePictureSize } from '@/generate/pictureShape'
import { StandInNote } from '@/generate/StandInNote'
import { noProject, useJobFeed } from '@/generate/useJobFeed'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useClose } from '@/gui_widgets/routeContext'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { isWorthAnotherTry } from '@/jobs/jobFailure'
import { useTexts } from '@/l10n/useTexts'
import { prepareCutout } from '@/media/faces/subjectCutout'
import { getImage } from '@/media/pick/mediaPicker'
import { saveSingleMedia, shareMedia } from '@/media/pick/saveMedia'
import { createSourceProject } from '@/media/projects/inputProject'
import { deleteProject } from '@/media/projects/projectChanges'
import { ComparisonSlider } from '@/media/views/ComparisonSlider'
import { projectOf, projectResults, sourceOf } from '@/projects/projectFolder'

/** What a tool's dialog is closed with. */
export type PageOutcome = 'completed' | 'failed' | 'userCancelled'

export interface ToolDialogProps {
  tool: QuickTool
  title: string
  /** What is said beside the result. */
  doneText?: string
  /** The start of its events' names. */
  eventKey: string
  /** The feature whose projects hold the photo, and the one that results are saved for. */
  projectFeature: FeatureKind
  resultFeature: FeatureKind
  /**
   * `share` forces the share button. Otherwise the editor is offered, unless none leads anywhere
   * for this result; then sharing takes its place.
   */
  resultAction?: 'openInEditor' | 'share'
  /** A project to go on with: what it has come to shows. */
  project?: string
  /** Begins with a photo at once: this one, or one that the person picks. Else the person picks and starts. */
  autoStart?: { photo: string | null }
}

/** A tool that does one thing to one photo, and shows what came of it. */
export function ToolDialog(props: ToolDialogProps) {
  const { tool, title, doneText, eventKey, projectFeature, resultFeature, resultAction, autoStart } = props
  const texts = useTexts('common')
  const { workingOnYourPhoto: label } = useTexts('io')
  const { openInEditor: openLabel } = useTexts('homepage')
  const close = useClose<PageOutcome>()
  const [project, setProject] = useState<string | null>(props.project ?? null)
  // A given project wins over `autoStart`. Its photo and its last result are read once, in the
  // initializers, so a reopened dialog shows at its first render how far the project has come.
  const [photo, setPhoto] = useState<string | null>(() => (project ? sourceOf(project) : (autoStart?.photo ?? null)))
  const [result, setResult] = useState<string | null>(() => (project && projectResults(project).at(-1)) || null)
  const [hint, setHint] = useState(false)
  /** What a cut-out will look like, until it is there. */
  const [draft, setDraft] = useState<ImageBitmap | null>(null)
  // The result is set before the answer about the hint is awaited, so the picture does not wait
  // for it. Only `enhance` asks, as no other tool shows the lens.
  const show = async (path: string) => {
    setResult(path)
    setDraft(null)
    logAnalyticsEvent(`${eventKey}_proc_done`)
    if (tool === 'enhance') setHint(await takeFirstUse())
  }
  // Jobs are followed by project, which is why `start` sets the project before it sends a job.
  const { running, failed } = useJobFeed(tool, {
    project: project ?? noProject,
    onFinished: (job) => void show(job.outputPath),
  })
  // A running job goes before a failed one, so a new attempt is shown even while an older failure
  // is still listed.
  const job = running[0] ?? failed[0]
  // Answers whether a picture was made, so that a caller can turn to another way. The folder is an
  // argument because `start` calls this right after `setProject`, when `project` in this render
  // still has its old value. `hasFailed` says that the backend was tried in vain; a rough picture
  // goes on the stage as the draft until `show` replaces it.
  const cutOnDevice = async (folder: string, hasFailed = false) => {
    const work = () => removeBackgroundOnDevice(folder, { hasFailed, onRough: setDraft })
    const made = await runWithBusyIndicator(work, { label })
    if (made) await show(made)
    return Boolean(made)
  }
  // What the backend could not do the device can, if not as well.
  const broken = tool === 'backgroundImage' && !result ? failed.find(isWorthAnotherTry) : undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each job that failed
  useEffect(() => {
    // The failed job is let go only after the device has made a picture. If that fails too, the
    // job stays in `failed` and its cover stays on the stage.
    if (!broken || !project) return
    void cutOnDevice(project, true).then((isDone) => {
      if (isDone) void backgroundJobs().stopTrackingJob(broken.id)
    })
  }, [broken?.id])
  // Failed jobs are dropped from tracking on the way out, while running ones are left alone. One
  // failed job is enough to close with `failed` instead of `userCancelled`.
  const leave = () => {
    for (const one of failed) void backgroundJobs().stopTrackingJob(one.id)
    close(failed.length ? 'failed' : 'userCancelled')
  }
  /** Unlike leaving, which lets the job go on: it ends, and what it cost comes back. */
  const cancel = async () => {
    // A single false stops the whole cancelling: with answers of true and false, the dialog and
    // the project both stay for the result to come.
    const ended = await Promise.all(running.map(({ id }) => backgroundJobs().giveUpJob(id)))
    // Its result is on its way already.
    if (ended.includes(false)) return
    // Closing does not end this function: the project is still dealt with below.
    if (autoStart) leave()
    // Nothing has come of the project that it was begun in.
    if (!project || projectOf(photo) === project) return
    // Reached only when the photo lies outside of the project. A project given in the props
    // supplied its own photo, so it is kept; a folder that was made here for a photo from
    // elsewhere goes.
    void deleteProject(project)
    setProject(null)
  }

  /** Runs the tool. Answers how it ended when there will be no result. */
  const start = async (source: string): Promise<PageOutcome | undefined> => {
    // The ways are tried in order: device, backend, then the device again if the connection
    // failed. Undefined means that a result is there or a job is under way. For a cut-out without
    // a connection: the first cut gives false, `begun` gives null and sets `isOffline`, and the
    // second cut decides; if it fails as well, the folder is deleted and the answer is `failed`.
    const folder = await runWithBusyIndicator(() => createSourceProject({ feature: projectFeature, tool }, source), {
      label,
    })
    if (!folder) return 'failed'
    setProject(folder)
    // The device comes before the question about the price, so a cut-out that it manages asks for
    // no consent.
    if (tool === 'backgroundImage' && (await cutOnDevice(folder))) return
    // Its button names no price, since the device mostly does it.
    const agreed = (!autoStart && tool !== 'backgroundImage') || (await agreesToPrice(tool))
    // Set within `begun` and read after it. Only for a cut-out does a lost connection become null,
    // because the device can step in there; other errors are thrown on.
    let isOffline = false
    const begun = async () => {
      try {
        return await startToolJob(tool, folder)
      } catch (error) {
        isOffline = tool === 'backgroundImage' && isConnectionError(error)
        if (!isOffline) throw error
        return null
      }
    }
    // `agreed` is tested first: a refused price sends nothing, leaves `isOffline` false and ends
    // as `userCancelled` once the folder is gone.
    if (agreed && (await runWithBusyIndicator(begun, { label }))) return
    if (isOffline && (await cutOnDevice(folder, true))) return
    setDraft(null)
    await deleteProject(folder)
    return agreed ? 'failed' : 'userCancelled'
  }
  // The way of `autoStart`. Unlike `generate` it closes the dialog with the outcome of `start`;
  // without an outcome the dialog stays open, since a result is there or still to come.
  const begin = async (given: string | null) => {
    const source = given ?? (await getImage())
    if (!source) return close('userCancelled')
    logAnalyticsEvent(`${eventKey}_img_pick`)
    setPhoto(source)
    const outcome = await start(source)
    if (outcome) close(outcome)
  }
  useEffect(() => nameOpenTool(tool), [tool])
  useEffect(() => {
    if (tool === 'backgroundImage') void prepareCutout()
  }, [tool])
  // A ref outlives the second run of effects that React's strict mode makes in development;
  // without it the dialog would begin twice, with two projects and two jobs.
  const hasBegun = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a dialog begins once
  useEffect(() => {
    if (!autoStart || hasBegun.current) return
    hasBegun.current = true
    void begin(autoStart.photo)
  }, [])

  // Clears all that belonged to the former photo, but deletes nothing: the earlier project keeps
  // its files. Without a project, `before` falls back to the new photo.
  const pick = async () => {
    logAnalyticsEvent(`${eventKey}_img_tap`)
    const picked = await getImage()
    if (!picked) return
    logAnalyticsEvent(`${eventKey}_img_pick`)
    setPhoto(picked)
    setProject(null)
    setResult(null)
    setDraft(null)
  }
  // The outcome of `start` is not used, so after a failure or a refused price the dialog stays
  // open with the photo still chosen.
  const generate = (source: string) => {
    logAnalyticsEvent(`${eventKey}_proc_gen`)
    setResult(null)
    void start(source)
  }

  // The photo inside the project goes first; the picked path serves until there is a project, or
  // when it names no source.
  const before = (project && sourceOf(project)) ?? photo
  const size = usePictureSize(before)
  // Width by height, so 1200 × 800 gives 1.5. Until the size is known the stage is square.
  const shape = { '--shape': size ? size.width / size.height : 1 } as CSSProperties
  // The stage shows the first there is of result, draft and photo, and a job lies over it until
  // the result is there. A running job over a draft gets the small tile, which leaves the draft
  // visible; a failed one gets the full cover. The buttons follow the same state: result, then
  // something to cancel, then generate.
  return (
    <PopupCard className={styles.card}>
      <header className={styles.head}>
        <h2 className="textStyle06">
          <KitText>{title}</KitText>
        </h2>
        <IconButton icon="cancel" label={texts.dismiss} size={40} onClick={leave} />
      </header>
      <div className={styles.stage} style={shape}>
        <div className={`${styles.preview} ${result || draft ? styles.checks : ''}`}>
          {result && before ? (
            <ToolResult {...{ tool, before, after: result, hint }} onHintSeen={() => setHint(false)} />
          ) : draft ? (
            <DraftPicture image={draft} />
          ) : (
            <Source photo={photo} onPick={autoStart ? undefined : () => void pick()} />
          )}
          {job && !result && (
            <div className={`${styles.waiting} ${draft ? styles.overDraft : ''}`}>
              {draft && running.length > 0 ? (
                <JobTile job={job} ground="picture" onCancel={null} />
              ) : (
                <JobCover job={job} photo={before} onCancel={null} />
              )}
            </div>
          )}
        </div>
      </div>
      {autoStart && <p className={styles.status}>{result ? doneText : photo && `${texts.processingImage}…`}</p>}
      {result ? (
        <PopupActions>
          <Button
            icon="save"
            onClick={() => {
              logAnalyticsEvent(`${eventKey}_result_download`)
              void saveSingleMedia(resultFeature, result)
            }}
          >
            {texts.download}
          </Button>
          {resultAction === 'share' || !leadsSomewhere(editorFor(result)) ? (
            <Button
              kind="filled"
              icon="share"
              onClick={() => {
                logAnalyticsEvent(`${eventKey}_result_share`)
                void shareMedia(resultFeature, result)
              }}
            >
              {texts.share}
            </Button>
          ) : (
            <Button
              kind="filled"
              icon="edit"
              aria-label={openLabel}
              onClick={() => {
                // The dialog goes first, so that it does not stay open over the editor. When
                // auto-started, the editor gets the feature of the project: `EnhancerDialog` saves
                // under `aiFilters` but opens the editor with `edit`.
                close('completed')
                void openInEditor(autoStart ? projectFeature : resultFeature, result)
              }}
            >
              {texts.edit}
            </Button>
          )}
        </PopupActions>
      ) : autoStart || running.length > 0 ? (
        <Button wide onClick={() => void cancel()}>
          {texts.cancel}
        </Button>
      ) : (
        <GenerateButton
          id={`${eventKey}_generate_button`}
          order={tool === 'backgroundImage' ? null : { kind: tool }}
          onClick={photo ? () => generate(photo) : undefined}
        />
      )}
    </PopupCard>
  )
}

interface ToolResultProps {
  tool: QuickTool
  before: string
  after: string
  hint: boolean
  onHintSeen: () => void
}

/** A sharper photo is looked at closely, anything else side by side with what it was. */
function ToolResult({ tool, before, after, hint, onHintSeen }: ToolResultProps) {
  const { yourResult } = useTexts('common')
  // Both pictures of the slider fill their area with `cover`, which shows them whole only because
  // the stage has the shape of the photo; a result of other proportions is cropped at its edges.
  return (
    <>
      {tool === 'enhance' ? (
        <LoupeView before={before} after={after} hint={hint} onHintSeen={onHintSeen} />
      ) : (
        <ComparisonSlider
          radius={0}
          first={<MediaImage src={before} fit="cover" width="100%" height="100%" />}
          second={<MediaImage src={after} fit="cover" width="100%" height="100%" label={yourResult} />}
        />
      )}
      <StandInNote path={after} />
    </>
  )
}

/** The photo before the tool has run; with `onPick` it is also the way to another one. */
function Source({ photo, onPick }: { photo: string | null; onPick?: () => void }) {
  const texts = useTexts('common')
  // The path as key makes React mount a new image for another photo instead of changing the old
  // one.
  const picture = photo && <MediaImage key={photo} src={photo} fit="contain" width="100%" height="100%" />
  // Without `onPick`, as in a dialog that starts by itself, there is no button, and before a photo
  // is chosen nothing is drawn.
  if (!onPick) return picture
  return (
    <button type="button" className={styles.source} aria-label={texts.addPhoto} onClick={onPick}>
      {picture || (
        <>
          <AppIcon icon="imageIcon" size={44} label="" />
          {texts.addPhoto}
        </>
      )}
    </button>
  )
}
