import { useEffect, useMemo, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import type { MediaKind } from '@/app/storage/mediaKind'
import { useIsSeen, useRoute } from '@/gui_widgets/routeContext'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { type JobPage, pageOfJob } from '@/jobs/jobPages'
import { procFolderOf, projectResults } from '@/projects/projectFolder'

/** No project is called so: a page that has none yet takes no job of others. */
export const noProject = 'none/'

interface FeedOptions extends Partial<Pick<JobPage, 'project' | 'started' | 'isFree'>> {
  /** Gets every finished job of the page once, also one that ended while it was closed. Its result lies at `outputPath`. */
  onFinished?: (job: JobRecord) => void
}

export interface JobFeed {
  readonly running: readonly JobRecord[]
  /** Until the person dismisses them or tries again. */
  readonly failed: readonly JobRecord[]
}

/** The jobs of a page: while it is seen, nothing else tells about them. */
export function useJobFeed(
  kinds: JobKind | readonly JobKind[],
  { project = null, started, isFree = true, onFinished }: FeedOptions = {},
): JobFeed {
  const layer = useRoute()?.key ?? 0
  const isSeen = useIsSeen()
  const names = [kinds].flat().join(' ')
  const page = useMemo<JobPage>(
    () => ({ kinds: names.split(' ') as JobKind[], project, started, isFree, layer }),
    [names, project, started, isFree, layer],
  )
  const taker = useRef(onFinished)
  useEffect(() => {
    taker.current = onFinished
  })
  const [jobs, setJobs] = useState<readonly JobRecord[]>(() => backgroundJobs().jobs)

  useEffect(() => {
    const state = backgroundJobs()
    const finished = () => state.jobs.find((job) => job.status === 'completed' && state.pageOf(job) === page)
    let isTaking = false
    const take = () => {
      if (isTaking) return
      isTaking = true
      for (let job = finished(); job; job = finished()) {
        void state.stopTrackingJob(job.id)
        taker.current?.(job)
      }
      isTaking = false
      setJobs(state.jobs)
    }
    const stop = state.listen(take)
    // Its listeners hear of it, and this page is one of them.
    const hide = isSeen ? state.showPage(page) : undefined
    return () => {
      stop()
      hide?.()
    }
  }, [page, isSeen])

  return useMemo(() => {
    // A covered page looks as it will when it is seen again.
    const isOwn = (job: JobRecord) => (isSeen ? backgroundJobs().pageOf(job) : pageOfJob(job, [page])) === page
    const shown = jobs.filter((job) => !job.pageHandled && isOwn(job))
    return { running: shown.filter(isActive), failed: shown.filter((job) => job.status === 'failed') }
  }, [jobs, page, isSeen])
}

/** The finished files of a project, oldest first. Follows what arrives and what is deleted. */
export function useProjectResults(
  project: string | null | undefined,
  kinds: readonly MediaKind[] = ['image'],
): readonly string[] {
  const wanted = kinds.join(' ')
  const [paths, setPaths] = useState<readonly string[]>([])
  useEffect(() => {
    const folder = project ? procFolderOf(project).replace(/^\//, '') : null
    const list = () => {
      const next = project ? projectResults(project, wanted.split(' ') as MediaKind[]) : []
      setPaths((old) => (old.join() === next.join() ? old : next))
    }
    list()
    return platform().files.changes.listen((changes) => {
      if (folder && changes.some(({ path }) => path.startsWith(folder))) list()
    })
  }, [project, wanted])
  return paths
}
