import { useEffect, useState } from 'react'
import { expectedEndTime } from '@/jobs/follow'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

const graceMs = 3000
const lateAfterMs = 5000
const tickMs = 200

/** How far a job is that began at `startMs` and is expected to end at `endMs`. */
export function computeJobProgress(startMs: number, endMs: number | null, nowMs: number): number {
  if (endMs === null) return 0
  const total = endMs - startMs
  if (total < 1) return nowMs - startMs >= 4000 ? 1 : 0
  return clamp((nowMs - startMs) / total)
}

/** Late is a job that should have ended, and whose progress has been full for a while. */
export function isJobLate(endMs: number | null, fullSinceMs: number | null, nowMs: number): boolean {
  return endMs !== null && fullSinceMs !== null && nowMs >= endMs + graceMs && nowMs - fullSinceMs >= lateAfterMs
}

/** Whether the job that a person waits for is still within its time. */
export function isWithinExpectedEnd(): boolean {
  const end = expectedEndTime().value
  return end !== null && Date.now() < end.getTime() + graceMs
}

/** The progress of the job in front, from the moment the view opened. */
export function useJobProgress(): { progress: number; late: boolean } {
  const end = useValue(expectedEndTime())
  const [startMs, setStart] = useState(Date.now)
  const [started, setStarted] = useState(false)
  const [state, setState] = useState({ progress: 0, late: false })

  if (end && !started) {
    setStarted(true)
    setStart(Date.now())
  }
  useEffect(() => {
    const endMs = end?.getTime() ?? null
    let fullSinceMs: number | null = null
    const refresh = () => {
      const now = Date.now()
      const progress = computeJobProgress(startMs, endMs, now)
      if (progress >= 1) fullSinceMs ??= now
      const late = isJobLate(endMs, fullSinceMs, now)
      setState((old) => (old.progress === progress && old.late === late ? old : { progress, late }))
    }
    refresh()
    const timer = setInterval(refresh, tickMs)
    return () => clearInterval(timer)
  }, [startMs, end])
  return state
}
