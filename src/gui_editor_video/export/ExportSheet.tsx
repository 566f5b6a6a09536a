/*
 * Shows one of three views of a film's export: its settings, its progress, or the finished file.
 * Which one follows from the film's export job, to which the sheet subscribes, together with a
 * local flag for choosing anew. The settings panel only reports choices upwards; the sheet keeps
 * them and starts the export. From then on nothing is handed over directly: the new job arrives
 * through the subscription and switches the view.
 */
import { type CSSProperties, type ReactNode, useState, useSyncExternalStore } from 'react'
import type { VideoProjectDocument } from '@/engine/film/film'
import { usePictureSize } from '@/generate/pictureShape'
import styles from '@/gui_editor_video/export/ExportSheet.module.css'
import { exportedFilm, exportFilm, exportOf } from '@/gui_editor_video/export/exportFilm'
import {
  computeExportSize,
  type ExportChoice,
  exportBitrates,
  exportBytes,
  exportFrameRates,
  exportResolutions,
  isResolutionAllowed,
  usualChoice,
} from '@/gui_editor_video/export/exportSettings'
import { useUnfinished } from '@/gui_editor_video/results/ClipInWork'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { effectsMade } from '@/gui_editor_video/sound/effectFiles'
import { Button } from '@/gui_widgets/controls/Button'
import { Choices } from '@/gui_widgets/controls/Choices'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { askEither } from '@/gui_widgets/popups/messages'
import { useSeconds } from '@/gui_widgets/useSeconds'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { backgroundJobs, isActive, type JobRecord, pictureOfJob } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { writtenDuration } from '@/jobs/ongoingNotice'
import { useTexts } from '@/l10n/useTexts'
import { saveSingleMedia, shareMedia } from '@/media/pick/saveMedia'
import { Thumbnail } from '@/media/views/Thumbnail'

/** The last export of a film, as it is now. */
const useExport = (session: FilmSession): JobRecord | undefined =>
  useSyncExternalStore(
    (changed) => backgroundJobs().listen(changed),
    () => exportOf(session.folder),
  )

interface ExportSheetProps {
  session: FilmSession
  /** Begins with the finished file, also when the film has changed since. */
  result: boolean
}

/** How the film becomes a file: first its settings, then how far it is, and at last the file itself. */
export function ExportSheet({ session, result }: ExportSheetProps) {
  const job = useExport(session)
  // Read only when the sheet is first drawn: a finished export of another film than the present
  // one opens with the settings, unless `result` asks for the file. The films are compared by
  // reference, and later edits don't move the flag.
  const [choosesAnew, setChoosesAnew] = useState(
    () => job?.status === 'completed' && !result && exportedFilm(job) !== session.kept,
  )
  // Why an earlier try came to nothing may be over by now.
  const [oldFailure] = useState(() => (!result && job?.status === 'failed' ? job.id : null))
  // Whoever cancels or wants other settings goes on from theirs.
  const [choice, setChoice] = useState(() => usualChoice(session.kept))
  const unfinished = useUnfinished(session)
  const { exportAsItIs, wait } = useTexts('video')
  // Who taps without reading waits, and loses nothing that was paid for.
  const goesAsItIs = async (warning: string) =>
    (await askEither(warning, { confirmLabel: wait, cancelLabel: exportAsItIs, harmless: true })) === false
  // Comes before the check of `choosesAnew`, so a running export is shown even to somebody who had
  // asked for other settings.
  if (job && isActive(job)) return <Running job={job} />
  if (job?.status === 'completed' && !choosesAnew)
    return <Finished path={job.outputPath} film={session.kept} onAgain={() => setChoosesAnew(true)} />
  return (
    <ExportSettingsPanel
      film={session.kept}
      choice={choice}
      onChoose={setChoice}
      failure={job?.status === 'failed' && job.id !== oldFailure ? jobFailureText(job) : undefined}
      unfinished={unfinished?.name}
      onExport={async () => {
        // Only an explicit choice to export as it is gets past this. Waiting, or any other answer
        // than false, leaves the settings open.
        if (unfinished && !(await goesAsItIs(unfinished.warning))) return
        // `session.kept` is read below, after both waits, so the export gets the film as it is by
        // then and not as it was when the button was drawn.
        if (!(await session.operations.waitFor(effectsMade))) return
        // Without this, somebody who came here by exporting again would see the settings once more
        // when the new job completes, instead of its file.
        setChoosesAnew(false)
        // Not awaited: progress, end and failure reach the sheet through its job.
        void exportFilm(session.folder, session.kept, choice)
      }}
    />
  )
}

interface SettingsProps {
  film: VideoProjectDocument
  choice: ExportChoice
  onChoose: (choice: ExportChoice) => void
  /** Why the last try came to nothing. */
  failure?: string
  /** What is still on its way into the film. */
  unfinished?: string
  /**
   * Takes no choice along, since the sheet already holds the latest one from `onChoose`.
   */
  onExport: () => void
}

function ExportSettingsPanel({ film, choice, onChoose, failure, unfinished, onExport }: SettingsProps) {
  const texts = useTexts('video')
  const editor = useTexts('editor')
  const { resolution } = useTexts('homepage')
  const { width, height } = computeExportSize(film, choice.resolution)
  // Takes the key first, so that the value must fit that setting: `optionFor('fps')` accepts frame
  // rates only. A tap hands on a whole new choice in which just this key differs. The label is the
  // value itself unless another is given.
  const optionFor =
    <K extends keyof ExportChoice>(key: K) =>
    (value: ExportChoice[K], label = String(value), disabled = false) => (
      // biome-ignore lint/a11y/useSemanticElements: the whole place can be tapped, not a small circle
      <button
        key={value}
        type="button"
        role="radio"
        aria-checked={choice[key] === value}
        disabled={disabled}
        className={styles.option}
        onClick={() => onChoose({ ...choice, [key]: value })}
      >
        {label}
      </button>
    )
  // The first resolution stands by itself and the others share a box below it. Those the film does
  // not allow are still shown, but disabled.
  const [small, ...larger] = exportResolutions.map(({ value, label }) =>
    optionFor('resolution')(value, label, !isResolutionAllowed(film, value)),
  )
  return (
    <div className={styles.sheet}>
      <h2 className={styles.title}>{editor.exportOptions}</h2>
      <Section name={resolution}>
        {small}
        <div className={styles.larger}>{larger}</div>
      </Section>
      <Section name={editor.fps}>{exportFrameRates.map((value) => optionFor('fps')(value))}</Section>
      <Section name={editor.bitrateMbps}>{exportBitrates.map((value) => optionFor('mbps')(value))}</Section>
      <div className={styles.end}>
        {failure && (
          <p role="alert" className={styles.failure}>
            {failure}
          </p>
        )}
        {unfinished && (
          <p role="status" className={styles.note}>
            {unfinished}
          </p>
        )}
        <p className={styles.note}>
          {`${width} × ${height} · `}
          {texts.atMostSize({ size: sizeText(exportBytes(film, choice)) })}
        </p>
        <Button kind="next" size="large" wide icon="save" onClick={onExport}>
          {editor.export}
        </Button>
      </div>
    </div>
  )
}

/**
 * The options carry the role `radio`, so what surrounds them has to be a named `radiogroup` for a
 * screen reader to tell which setting they belong to.
 */
const Section = ({ name, children }: { name: string; children: ReactNode }) => (
  <section className={styles.section}>
    <h3>{name}</h3>
    <Choices role="radiogroup" aria-label={name} className={styles.options}>
      {children}
    </Choices>
  </section>
)

/**
 * Counts in decimal units. Below 1000 megabytes it rounds up to a whole number, so 12,300,000
 * bytes become 13 MB; from there on it shows gigabytes with at most one decimal, so 2,500,000,000
 * bytes become 2.5 GB.
 */
function sizeText(bytes: number): string {
  const megabytes = bytes / 1e6
  const [value, unit] = megabytes < 1000 ? [Math.ceil(megabytes), 'megabyte'] : [megabytes / 1000, 'gigabyte']
  const format = { style: 'unit', unit, maximumFractionDigits: 1 } as const
  // An empty `lang` has to become undefined, which means the default locale, because `Intl` throws
  // a RangeError for an empty language tag.
  return new Intl.NumberFormat(document.documentElement.lang || undefined, format).format(value)
}

function Running({ job }: { job: JobRecord }) {
  const texts = useTexts('video')
  const io = useTexts('io')
  const { cancel } = useTexts('common')
  // A job that has not reported yet counts as 0. The percentage below is rounded down, so 0.996
  // still reads 99 and 100 appears only once the share is 1.
  const { progress = 0, expectedEnd, id } = job
  // In whole seconds, rounded up: 4.2 seconds are shown as 5. Without an expected end the result
  // is far below zero, and the line stays empty just as it does when the expected time has passed.
  const left = Math.ceil(((expectedEnd?.getTime() ?? 0) - useSeconds()) / 1000)
  return (
    <div className={styles.sheet}>
      <div className={styles.running}>
        <span className={styles.picture}>
          <Thumbnail src={pictureOfJob(job) ?? ''} />
        </span>
        <ProgressRing size={144} stroke={5} share={progress} label={io.workingOnYourVideo} className={styles.ring} />
        <strong className={styles.share}>{Math.floor(progress * 100)} %</strong>
      </div>
      <p className={styles.left}>{left > 0 && io.timeLeft.replace('{time}', writtenDuration(left))}</p>
      <p className={styles.note}>{texts.exportGoesOn}</p>
      <Button size="large" wide onClick={() => void backgroundJobs().cancelJob(id)}>
        {cancel}
      </Button>
    </div>
  )
}

interface FinishedProps {
  path: string
  /** Most likely has the shape of the file, until that is known. */
  film: VideoProjectDocument
  /**
   * Only switches the sheet back to the settings; the finished job and its file stay as they are.
   */
  onAgain: () => void
}

function Finished({ path, film, onAgain }: FinishedProps) {
  const texts = useTexts('video')
  const common = useTexts('common')
  const { yourVideoIsReady } = useTexts('io')
  // Only the ratio of the two sides is used, to reserve a place of the right shape. Until the
  // file's own size is known it comes from the film: 2560 × 1440 gives about 1.78.
  const { width, height } = usePictureSize(path) ?? computeExportSize(film, usualChoice(film).resolution)
  return (
    <div className={styles.sheet}>
      <h2 className={styles.title}>{yourVideoIsReady}</h2>
      <div className={styles.film} style={{ '--shape': width / height } as CSSProperties}>
        <MediaImage src={path} fit="contain" muted={false} showPlayButton looping />
      </div>
      <div className={styles.actions}>
        <Button kind="next" size="large" wide icon="save" onClick={() => void saveSingleMedia('videoEdit', path)}>
          {common.save}
        </Button>
        <Button size="large" wide icon="shareButton" onClick={() => void shareMedia('videoEdit', path)}>
          {common.share}
        </Button>
      </div>
      <Button kind="text" onClick={onAgain}>
        {texts.exportAgain}
      </Button>
    </div>
  )
}
