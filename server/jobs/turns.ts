export interface Waiting {
  id: string
  uid: string
  receivedMs: number
  /** When the person asked, as the app tells it. */
  startMs: number
  seconds: number
}

/** Longer jobs leave one worker to the shorter ones, whoever they belong to. */
const shortSeconds = 60

/**
 * The waiting jobs in the order in which they will be taken: accounts take turns, and each one's jobs stay in line. The
 * account comes next that has waited longest since its last job was taken, or since it asked.
 */
export function inTurns(waiting: readonly Waiting[], takenMs: ReadonlyMap<string, number>): Waiting[] {
  const rounds = new Map<string, number>()
  const placed = waiting.map((job) => {
    const round = rounds.get(job.uid) ?? 0
    rounds.set(job.uid, round + 1)
    return { job, round, sinceMs: Math.max(job.receivedMs, takenMs.get(job.uid) ?? 0) }
  })
  return placed.sort((one, other) => one.round - other.round || one.sinceMs - other.sinceMs).map(({ job }) => job)
}

/** Whether a job may be taken beside those that run. The last worker is never one account's, nor one for long jobs. */
export function mayBegin(
  job: Pick<Waiting, 'uid' | 'seconds'>,
  running: readonly Pick<Waiting, 'uid' | 'seconds'>[],
  workers: number,
): boolean {
  if (running.length < workers - 1 || workers === 1) return running.length < workers
  const all = [...running, job]
  return (
    running.length < workers &&
    all.some(({ uid }) => uid !== job.uid) &&
    all.some(({ seconds }) => seconds <= shortSeconds)
  )
}
