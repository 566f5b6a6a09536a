import type { JobKind } from '@/app/jobKind'
import { trimPath } from '@/platform/filePaths'

/** A page that tells about jobs, as long as a person sees it. */
export interface JobPage {
  readonly kinds: readonly JobKind[]
  /** The project that it works on: the jobs of others are none of its own. */
  readonly project: string | null
  /** What it began itself. */
  readonly started?: { has(job: string): boolean }
  /** Shows nothing of its own yet, so that a result without a page has its place here. */
  readonly isFree?: boolean
  /** Its place in the stack of pages. */
  readonly layer: number
}

export const isWithin = (path: string, project: string): boolean => trimPath(path).startsWith(`${trimPath(project)}/`)

interface PagedJob {
  readonly id: string
  readonly featureName: string
  readonly outputPath: string
  readonly firstTry?: string
}

/**
 * The page that a job belongs to, of those that are seen: the topmost one that works on its project or began it, else the
 * topmost one that has room for it.
 */
export function pageOfJob(job: PagedJob, pages: readonly JobPage[]): JobPage | undefined {
  const able = pages
    .filter(({ kinds }) => kinds.some((kind) => kind === job.featureName))
    .sort((one, other) => other.layer - one.layer)
  const isOwn = ({ project, started }: JobPage) =>
    project === null ? started?.has(job.firstTry ?? job.id) : isWithin(job.outputPath, project)
  return able.find(isOwn) ?? able.find(({ project, isFree }) => project === null && isFree)
}
