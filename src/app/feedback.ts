import { platform } from '@/app/environment'
import { LoginRequiredException } from '@/app/errors'
import { flavour } from '@/app/flavour'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logInfo } from '@/app/logging/log'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import type { Write } from '@/platform/cloud/documents'

/** What people tell the makers. */
export interface FeedbackRecord {
  id: string
  userId: string
  /** Where an answer may go. */
  email?: string
  message: string
  createdAt: Date
}

/** Adds a record of whoever is signed in to a collection that only the makers read. Answers its id. */
async function addRecord(collection: 'feedback' | 'reports', userId: string, record: Write): Promise<string> {
  const appVersion = runtimeStore().readCachedTyped('appVersion', 'text')
  return platform().cloud.documents.add(collection, {
    userId,
    ...record,
    platform: 'android', // the records' readers know no other
    appName: flavour.productKey,
    ...(appVersion && { appVersion }),
  })
}

/** Sends feedback. Answers nothing when it did not arrive: the person's text must then be kept. */
export async function createFeedback(email: string | null, message: string): Promise<FeedbackRecord | null> {
  const userId = platform().cloud.auth.user.value?.uid
  if (!userId) {
    logError('Cannot create feedback: User not authenticated', new Error('User not authenticated'))
    return null
  }
  const record = { ...(email && { email }), message, createdAt: new Date() }
  try {
    const id = await addRecord('feedback', userId, record)
    logInfo(`Feedback created: ${id}`)
    return { id, userId, ...record }
  } catch (error) {
    logError('Failed to create feedback', error)
    return null
  }
}

/** Reports a picture that should not have been made. Answers the report's id. */
export async function submitBugReport(imagePath: string): Promise<string> {
  const userId = platform().cloud.auth.user.value?.uid
  if (!userId) throw new LoginRequiredException()
  const id = await addRecord('reports', userId, { imagePath, createdAt: new Date() })
  logInfo(`Report created: ${id}`)
  logAnalyticsEvent('report_bug_submit')
  return id
}
