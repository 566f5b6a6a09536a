import { useMemo, useState } from 'react'
import type { JobKind } from '@/app/jobKind'
import { type EventParameters, logAnalyticsEvent } from '@/app/logging/analytics'
import { useJobFeed } from '@/generate/useJobFeed'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { backgroundJobs, type JobRecord } from '@/jobs/backgroundJobs'
import { textsOf } from '@/l10n/useTexts'
import { useValue, type ValueNotifier } from '@/platform/notifier'

/** The path of the result that a portrait page shows. Whoever frames the page owns it: saving and sharing act on it. */
export type ShownResult = ValueNotifier<string | null>

/** What is known of a job of this visit, until its result is there. */
interface Asked {
  /** What was picked when it began. */
  photos?: string
  parameters?: EventParameters
  onFinished?: (result: string) => Promise<void>
}

/** What starting a portrait comes to: a job, or a result that is there already. */
type Started = ({ readonly job: JobRecord } & Pick<Asked, 'onFinished'>) | { readonly reused: string }

export interface PortraitRun {
  result: string | null
  /** The job that the page waits for, also one of an earlier visit. */
  running: JobRecord | undefined
  failed: JobRecord | undefined
  starting: boolean
  /** Starts a job; the parameters go with the event that tells of its result. */
  start: (run: () => Promise<Started | null>, parameters?: EventParameters) => Promise<void>
}

/** What a page works on. The results of anything else are told by their banners. */
interface Work {
  /** The project that its photos lie in already. */
  project: string | null
  /** The photos that the person has picked. While there are none, the page has room for the result of an earlier visit. */
  photos?: readonly (string | null | undefined)[]
}

/** Runs the jobs of one kind for a page and shows their results, whichever visit of the page began them. */
export function usePortraitRun(
  kind: JobKind,
  doneEvent: string | null,
  shown: ShownResult,
  { project, photos: picked }: Work,
): PortraitRun {
  const [asked] = useState(() => new Map<string, Asked>())
  const [isStarting, setStarting] = useState(false)
  const finish = (path: string, { parameters, onFinished }: Asked = {}) => {
    shown.value = path
    if (doneEvent) logAnalyticsEvent(doneEvent, parameters)
    void onFinished?.(path)
  }
  const photos = picked?.join('\n')
  const started = useMemo(
    () => ({ has: (id: string) => asked.has(id) && asked.get(id)?.photos === photos }),
    [asked, photos],
  )
  const { running, failed } = useJobFeed(kind, {
    project,
    isFree: picked?.every((photo) => !photo),
    started,
    onFinished: (job) => finish(job.outputPath, asked.get(job.firstTry ?? job.id)),
  })
  return {
    result: useValue(shown),
    running: running.at(-1),
    failed: failed.at(-1),
    starting: isStarting,
    async start(run, parameters) {
      // The new attempt takes the place of those that came to nothing.
      for (const job of failed) void backgroundJobs().stopTrackingJob(job.id)
      setStarting(true)
      const started = await runWithBusyIndicator(run, { label: textsOf('io').workingOnYourPhoto })
      setStarting(false)
      if (!started) return
      if ('reused' in started) finish(started.reused, { parameters })
      else {
        asked.set(started.job.id, { photos, parameters, onFinished: started.onFinished })
        // The page is the job's from now on.
        backgroundJobs().notify()
      }
    },
  }
}
