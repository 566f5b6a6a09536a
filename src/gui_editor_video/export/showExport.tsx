import { platform } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import { ExportSheet } from '@/gui_editor_video/export/ExportSheet'
import { exportOf, resumeExport } from '@/gui_editor_video/export/exportFilm'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { showJobEnd } from '@/gui_widgets/popups/JobEndBanner'
import { showSheet } from '@/gui_widgets/popups/showAppPopup'
import { backgroundJobs, isActive, pictureOfJob } from '@/jobs/backgroundJobs'
import { jobFailureText, wasInterrupted } from '@/jobs/jobFailure'
import { textsOf } from '@/l10n/useTexts'
import type { Stop, ValueNotifier } from '@/platform/notifier'

const routeName = 'export'

/** Everything about making a file of the film: its settings, how far it is, and the finished one. */
export function showExport(session: FilmSession, { result = false } = {}): void {
  session.player.pause()
  session.keep()
  void showSheet(<ExportSheet session={session} result={result} />, routeName)
}

/**
 * While a film is open, its page tells how the export goes and ends, and nobody else does. `share` is how much of it is
 * written, null without one.
 */
export function followExport(session: FilmSession, share: ValueNotifier<number | null>): Stop {
  const jobs = backgroundJobs()
  /** The job whose end is still to be told. */
  let awaited: string | null = null
  const look = () => {
    const job = exportOf(session.folder)
    share.value = job && isActive(job) ? (job.progress ?? 0) : null
    // It goes on in a moment.
    if (!job || wasInterrupted(job)) return
    if (!job.pageHandled) {
      // It ended while the film was closed: whoever opens it now comes for that.
      if (!isActive(job)) showExport(session, { result: true })
      else awaited = job.id
      jobs.update(job.id, { pageHandled: true })
    } else if (awaited === job.id && !isActive(job)) {
      awaited = null
      if (navigator().routes.value.some(({ name }) => name === routeName)) return
      // Who is elsewhere would miss the banner, and is in the midst of nothing here.
      if (platform().device.lifecycle.value !== 'resumed') return showExport(session, { result: true })
      const hasFailed = job.status === 'failed'
      showJobEnd({
        id: job.id,
        picture: pictureOfJob(job),
        failure: hasFailed ? jobFailureText(job) : undefined,
        news: textsOf('io').yourVideoIsReady,
        action: hasFailed ? textsOf('editor').exportOptions : textsOf('video').watchFilm,
        onOpen: () => showExport(session, { result: true }),
      })
    }
  }
  // A notice of its end need not open the film that is open.
  const hide = session.tellOf([])
  const stop = jobs.listen(look)
  look()
  void resumeExport(session.folder, session.kept)
  return () => {
    stop()
    hide()
    if (awaited) jobs.update(awaited, { pageHandled: false })
  }
}
