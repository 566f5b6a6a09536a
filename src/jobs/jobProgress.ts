import { useSeconds } from '@/gui_widgets/useSeconds'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { mix } from '@/platform/numbers'

/** Without an estimate after this time, or as long after the expected end, a job counts as late. */
const lateAfterMs = 6000

/** How far a job is at its expected end. Many take longer than that, and nothing may seem to stand still. */
const atExpectedEnd = 0.85

/** How far a job is after this part of the time that it should take: beyond it ever more slowly. */
const shareAfter = (part: number): number => (part < 1 ? atExpectedEnd * part : 1 - (1 - atExpectedEnd) / part)

/**
 * How far a job is, 0 to 1: it moves on also when the backend says nothing, and is full only when the result is there. Where
 * the end is expected later than before, it goes on more slowly, and never back.
 */
export function jobProgress(
  { createdAt, expectedEnd, reached = { share: 0, atMs: createdAt.getTime() } }: JobRecord,
  nowMs: number,
): { share: number; late: boolean } {
  if (!expectedEnd) return { share: 0, late: nowMs - createdAt.getTime() > lateAfterMs }
  const endMs = expectedEnd.getTime()
  const part = Math.max(0, nowMs - reached.atMs) / Math.max(1000, endMs - reached.atMs)
  return { share: Math.min(mix(reached.share, 1, shareAfter(part)), 0.99), late: nowMs - endMs > lateAfterMs }
}

export const useJobProgress = (job: JobRecord) => jobProgress(job, useSeconds())
