import { engine, platform, service } from '@/app/environment'
import { logError } from '@/app/logging/log'
import type { VideoProjectDocument } from '@/engine/film/film'
import { type ExportChoice, exportSettingsFor } from '@/gui_editor_video/export/exportSettings'
import { backgroundJobs, isActive, type JobRecord, newJobRecord } from '@/jobs/backgroundJobs'
import { isWithin } from '@/jobs/jobPages'
import { PlatformError } from '@/platform/errors'
import { nextTimeMs } from '@/platform/files'
import { ownCoverOf, procFolderOf } from '@/projects/projectFolder'

/** What each job writes: the film as it was when the person asked for it. */
const exportedFilms = service(() => new Map<string, VideoProjectDocument>())

export const exportedFilm = ({ id }: JobRecord): VideoProjectDocument | undefined => exportedFilms().get(id)

/** The last export of a film since the app was opened: on its way, finished or failed. */
export const exportOf = (project: string): JobRecord | undefined =>
  backgroundJobs().jobs.findLast((job) => job.onDevice && isWithin(job.outputPath, project))

/** The film that is being written now: its files have to stay, whatever becomes of the steps. */
export function filmInWriting(project: string): VideoProjectDocument | undefined {
  const job = exportOf(project)
  return job && isActive(job) ? exportedFilm(job) : undefined
}

/** What was chosen for the export that goes on: a page that is killed meanwhile begins it anew when it is back. */
const choicePath = (project: string): string => `${procFolderOf(project)}export_final.json`

/** Begins an export anew that ended with its page. Only once, lest it was the export that ended the page. */
export async function resumeExport(project: string, film: VideoProjectDocument): Promise<void> {
  const { files } = platform()
  const path = choicePath(project)
  if (exportOf(project) || !files.has(path)) return
  const choice = new TextDecoder().decode(await files.read(path))
  await files.remove(path)
  await writeOut(project, film, JSON.parse(choice))
}

/** So often the progress is told. */
const refreshMs = 250

/**
 * Writes the film as it is now. Editing goes on meanwhile, and the export goes on when the editor is left. Whoever gives it
 * up takes its job away. How it ends stands in the job, too.
 */
export async function exportFilm(project: string, film: VideoProjectDocument, choice: ExportChoice): Promise<void> {
  const { files } = platform()
  const path = choicePath(project)
  let noting: Promise<void> | undefined
  await writeOut(project, film, choice, () => {
    noting = files.write(path, JSON.stringify(choice)).catch(() => {})
  })
  await noting
  // The next one may have begun already. Of a film that was deleted nothing must come back.
  if (!filmInWriting(project) && files.has(path)) await files.remove(path)
}

async function writeOut(
  project: string,
  film: VideoProjectDocument,
  choice: ExportChoice,
  begun = () => {},
): Promise<void> {
  const jobs = backgroundJobs()
  const before = exportOf(project)
  if (before) {
    exportedFilms().delete(before.id)
    await jobs.cancelJob(before.id)
  }

  const folder = procFolderOf(project)
  const path = `${folder}export_final.mp4`
  const id = `on_device_${nextTimeMs()}`
  exportedFilms().set(id, film)
  await jobs.track(
    newJobRecord(id, 'videoEdit', path, {
      status: 'processing',
      progress: 0,
      onDevice: true,
      wish: { imagePath: ownCoverOf(project) },
    }),
  )
  begun()
  const given = new AbortController()
  const stopListening = jobs.listen(() => jobs.job(id) ?? given.abort())
  const letSleep = await platform().device.keepAwake()
  try {
    await engine().writeFilm(film, folder, path, exportSettingsFor(film, choice), {
      signal: given.signal,
      onProgress: progressOf(id),
    })
    jobs.update(id, { status: 'completed', progress: 1, expectedEnd: undefined })
  } catch (error) {
    if (given.signal.aborted) return
    logError('The film could not be exported', error)
    const errorCode = error instanceof PlatformError ? error.code : undefined
    jobs.update(id, { status: 'failed', errorMessage: String(error), errorCode })
  } finally {
    stopListening()
    letSleep()
  }
}

function progressOf(id: string): (share: number) => void {
  let first: Reached | undefined
  let toldMs = 0
  return (share) => {
    const now = { share, atMs: Date.now() }
    if (now.atMs - toldMs < refreshMs) return
    toldMs = now.atMs
    first ??= now
    backgroundJobs().update(id, { progress: share, expectedEnd: expectedEnd(first, now) })
  }
}

interface Reached {
  /** From 0 to 1. */
  readonly share: number
  readonly atMs: number
}

/** Until then nobody can say how fast it goes: files and decoders are opened first. */
const enough = { ms: 500, share: 0.03 }

/** When something ends that goes on as it went between two moments. */
export function expectedEnd(first: Reached, now: Reached): Date | undefined {
  const [done, tookMs] = [now.share - first.share, now.atMs - first.atMs]
  return done < enough.share || tookMs < enough.ms
    ? undefined
    : new Date(now.atMs + Math.round(((1 - now.share) * tookMs) / done))
}
