import { useEffect, useMemo, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import type { MediaKind } from '@/app/storage/mediaKind'
import { backgroundJobs, isActive, type JobRecord } from '@/jobs/backgroundJobs'
import { procFolderOf, projectResults } from '@/projects/projectFolder'

interface FeedOptions {
  /** Only the jobs of this project. */
  project?: string | null
  /** Gets every finished job once, also one that ended while no page was open. Its result lies at `outputPath`. */
  onFinished?: (job: JobRecord) => void
}

export interface JobFeed {
  readonly running: readonly JobRecord[]
  /** Until the person dismisses them or tries again. */
  readonly failed: readonly JobRecord[]
}

/** The jobs of a page: while it is open, nothing else tells about them. */
export function useJobFeed(kinds: JobKind | readonly JobKind[], { project, onFinished }: FeedOptions = {}): JobFeed {
  const names = [kinds].flat().join(' ')
  const taker = useRef(onFinished)
  useEffect(() => {
    taker.current = onFinished
  })
  const [jobs, setJobs] = useState<readonly JobRecord[]>(() => backgroundJobs().jobs)

  const isOwn = useMemo(() => {
    const folder = project?.replace(/^\//, '')
    return ({ featureName, outputPath }: JobRecord) =>
      names.split(' ').includes(featureName) && (!folder || outputPath.replace(/^\//, '').startsWith(folder))
  }, [names, project])

  useEffect(() => {
    const state = backgroundJobs()
    const own = names.split(' ') as JobKind[]
    state.openJobKinds.push(...own)
    const take = () => {
      for (const job of state.jobs) {
        // Taken before it is told, so that no second page gets it as well.
        if (job.status !== 'completed' || job.pageHandled || !isOwn(job)) continue
        void state.stopTrackingJob(job.id)
        taker.current?.(job)
      }
      setJobs(state.jobs)
    }
    const stop = state.listen(take)
    take()
    return () => {
      stop()
      for (const kind of own) state.openJobKinds.splice(state.openJobKinds.indexOf(kind), 1)
    }
  }, [names, isOwn])

  return useMemo(() => {
    const shown = jobs.filter((job) => !job.pageHandled && isOwn(job))
    return { running: shown.filter(isActive), failed: shown.filter((job) => job.status === 'failed') }
  }, [jobs, isOwn])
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
