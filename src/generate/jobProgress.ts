import { useSeconds } from '@/gui_widgets/useSeconds'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { clamp } from '@/platform/numbers'

/** Without an estimate after this time, or as long after the expected end, a job counts as late. */
const lateAfterMs = 6000

/** How far a job is, 0 to 1: it moves on also when the backend says nothing, and is full only when the result is there. */
export function jobProgress({ createdAt, expectedEnd }: JobRecord, nowMs: number): { share: number; late: boolean } {
  const startMs = createdAt.getTime()
  if (!expectedEnd) return { share: 0, late: nowMs - startMs > lateAfterMs }
  const endMs = expectedEnd.getTime()
  return {
    share: clamp((nowMs - startMs) / Math.max(1000, endMs - startMs), 0, 0.99),
    late: nowMs - endMs > lateAfterMs,
  }
}

export const useJobProgress = (job: JobRecord) => jobProgress(job, useSeconds())
