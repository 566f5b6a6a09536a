import { engine, platform, service } from '@/app/environment'
import { logError } from '@/app/logging/log'
import type { VideoProjectDocument } from '@/engine/film/film'
import { expectedEnd, type Reached } from '@/gui_editor_video/expectedEnd'
import { noteExported } from '@/gui_editor_video/export/exportedFilm'
import { type ExportChoice, exportSettingsFor } from '@/gui_editor_video/export/exportSettings'
import { backgroundJobs, isActive, type JobRecord, newJobRecord } from '@/jobs/backgroundJobs'
import { wasInterrupted } from '@/jobs/jobFailure'
import { isWithin } from '@/jobs/jobPages'
import { PlatformError } from '@/platform/errors'
import { nextTimeMs } from '@/platform/files'
import { claim, oneTabAtATime } from '@/platform/oneTabAtATime'
import { listConfiguredProjects, ownCoverOf, procFolderOf } from '@/projects/projectFolder'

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

const filmPath = (project: string): string => `${procFolderOf(project)}export_final.mp4`
const lockOf = (project: string): string => `export ${project}`
const newJob = (project: string, state: Parameters<typeof newJobRecord>[3]): JobRecord =>
  newJobRecord(`on_device_${nextTimeMs()}`, 'videoEdit', filmPath(project), {
    ...state,
    onDevice: true,
    wish: { imagePath: ownCoverOf(project) },
  })

/** Whether an export ended with its page. Another window may still be at it. */
async function isInterrupted(project: string): Promise<boolean> {
  const job = exportOf(project)
  if ((job && !wasInterrupted(job)) || !platform().files.has(choicePath(project))) return false
  const release = await claim(lockOf(project))
  await release?.()
  return release !== null
}

/** After a start: who has closed the app over an export hears of it, and goes on with a tap. */
export async function tellInterrupted(): Promise<void> {
  for (const project of listConfiguredProjects())
    if (!exportOf(project) && (await isInterrupted(project)))
      await backgroundJobs().track(newJob(project, { status: 'failed', errorCode: 'interrupted' }))
}

/** Begins an export anew that ended with its page. Only once, lest it was the export that ended the page. */
export async function resumeExport(project: string, film: VideoProjectDocument): Promise<void> {
  if (!(await isInterrupted(project))) return
  const { files } = platform()
  const path = choicePath(project)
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

  const job = newJob(project, { status: 'processing', progress: 0 })
  const { id } = job
  exportedFilms().set(id, film)
  await jobs.track(job)
  begun()
  const given = new AbortController()
  const stopListening = jobs.listen(() => jobs.job(id) ?? given.abort())
  const letSleep = await platform().device.keepAwake()
  try {
    const watch = { signal: given.signal, onProgress: progressOf(id) }
    await oneTabAtATime(lockOf(project), () =>
      engine().writeFilm(film, procFolderOf(project), filmPath(project), exportSettingsFor(film, choice), watch),
    )
    await noteExported(project, film)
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
  let end: Date | undefined
  let toldMs = 0
  return (share) => {
    const now = { share, atMs: Date.now() }
    if (now.atMs - toldMs < refreshMs) return
    toldMs = now.atMs
    first ??= now
    end = expectedEnd(first, now, end)
    backgroundJobs().update(id, { progress: share, expectedEnd: end })
  }
}
