import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { type GenerationJob, jobOwner, jobStatusOf, readGenerationJob } from '@/jobs/generationJob'
import type { Doc } from '@/platform/cloud/documents'
import type { PlatformError } from '@/platform/errors'
import type { Stop } from '@/platform/notifier'

export const currentUserId = (): string | null => platform().cloud.auth.user.value?.uid ?? null

const own = (document: Doc | null, uid: string): GenerationJob | null => {
  const job = document && readGenerationJob(document)
  return job && jobOwner(job) === uid ? job : null
}

/** The job when it exists and belongs to the signed-in person. */
export async function fetchOwnJob(id: string): Promise<GenerationJob | null> {
  const uid = currentUserId()
  return uid ? own(await platform().cloud.documents.get(`jobs/${id}`), uid) : null
}

/** Asks the backend to end a job, and whether that came too late. Without an answer nobody can tell. */
export async function endedBefore(id: string): Promise<boolean> {
  try {
    await platform().cloud.call('job_cancel', { id })
    const job = await fetchOwnJob(id)
    return job !== null && jobStatusOf(job.status) === 'completed'
  } catch {
    return false
  }
}

/** How long a job may take to come along when its person signs in to another account. */
const handOverMs = 30_000

/**
 * Follows a job's document; null stands for a missing one and for somebody else's. When the person signs in to another
 * account, the job goes along, and so does the watch.
 */
export function watchJobDocument(
  id: string,
  onJob: (job: GenerationJob | null) => void,
  onError: (error: PlatformError) => void,
): Stop {
  const { auth, documents } = platform().cloud
  let uid = currentUserId()
  if (!uid) {
    queueMicrotask(() => onJob(null))
    return () => {}
  }
  let waiting: ReturnType<typeof setTimeout> | undefined
  const watch = (owner: string, isHandedOver: boolean) =>
    documents.watch(
      `jobs/${id}`,
      (document) => {
        clearTimeout(waiting)
        const job = own(document, owner)
        if (job || !isHandedOver) onJob(job)
        else waiting = setTimeout(() => onJob(null), handOverMs)
      },
      (error) => {
        if (error.code === 'permission-denied' && currentUserId() !== owner)
          logWarning(`Job ${id} snapshot permission-denied (likely during sign-out/delete)`, error)
        else onError(error)
      },
    )
  let stopWatch = watch(uid, false)
  const stopUser = auth.user.listen((user) => {
    if (!user || user.uid === uid) return
    uid = user.uid
    stopWatch()
    stopWatch = watch(uid, true)
  })
  return () => {
    clearTimeout(waiting)
    stopUser()
    stopWatch()
  }
}

/** Ends when somebody is signed in. Answers false when that takes longer than `seconds`. */
export function waitForSignedInUser(seconds = 10): Promise<boolean> {
  if (currentUserId()) return Promise.resolve(true)
  return new Promise((resolve) => {
    const end = (signedIn: boolean) => {
      clearTimeout(timer)
      stop()
      resolve(signedIn)
    }
    const stop = platform().cloud.auth.user.listen((user) => user && end(true))
    const timer = setTimeout(() => end(false), seconds * 1000)
  })
}
