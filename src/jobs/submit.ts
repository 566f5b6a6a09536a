import { platform, service } from '@/app/environment'
import { isAuthError, isConnectionError, LoginRequiredException } from '@/app/errors'
import { flavour } from '@/app/flavour'
import { analytics, logAnalyticsEvent } from '@/app/logging/analytics'
import { mergeEventContext } from '@/app/logging/eventContext'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { runWithCreditCheck } from '@/credits/creditCheck'
import { creditPriceFor, priceOf } from '@/credits/prices'
import { freePhotosLeft } from '@/credits/wallet'
import { countAttempt } from '@/jobs/attempts'
import { currentUserId } from '@/jobs/documents'
import { type GenerationJob, jobRouteKey } from '@/jobs/generationJob'
import type { JobRequest, JobWish } from '@/jobs/jobRequest'
import { inputKeyOf, routeFor } from '@/jobs/paths'
import { addPendingBackgroundJob, removeBackgroundJob } from '@/jobs/pendingJobs'
import { uploadJobInputs } from '@/jobs/transfer'
import { type DataValue, newDocumentId } from '@/platform/cloud/documents'
import { oneTabAtATime } from '@/platform/oneTabAtATime'

type JobFields = Readonly<Record<string, DataValue | undefined>>

const submissions = service(() => new FutureStreamer())

/** Inputs of one person have the same remote names: the next upload waits until the backend has taken the job. */
const inTurn = <T>(submission: () => Promise<T>): Promise<T> =>
  submissions().enqueue(() => oneTabAtATime('submission', submission))

/** Prices, uploads and submits. Answers the job as the backend accepted it. */
export async function submitJob(request: JobRequest): Promise<GenerationJob> {
  const { kind, outputPath, uploads = {}, steps, parameters = {} } = request
  const route = routeFor(kind, request.video)
  if (!route) throw new Error(`The job kind ${kind} has no route`)

  // The backend knows how many are left, and takes one in place of the price.
  const free = request.useFreeRequest === true && (await freePhotosLeft()) > 0
  const price = { ...creditPriceFor(kind), price: priceOf({ kind, ...request.order }) }
  return runWithCreditCheck(
    kind,
    () =>
      inTurn(async () => {
        await request.prepare?.()
        const names = Object.keys(uploads)
        await uploadJobInputs(uploadMap(uploads))
        const fields: JobFields = {
          ...Object.fromEntries(names.map((name) => [inputKeyOf(name), `remote/${name}`])),
          ...parameters,
          steps: steps?.length ? (steps as DataValue) : undefined,
          kind,
          item: request.order?.item?.filePath,
          creditdata: price.price,
          free_request: free || undefined,
          attempt: await countAttempt(request),
          output_path: outputPath,
          notify_title: request.notice?.title,
          notify_body: request.notice?.body,
        }
        return createFollowedJob(route, fields, request)
      }),
    free ? { ...price, price: 0 } : price,
  )
}

/** Notes the job before it exists: whatever becomes of the answer or of this page, the next start finds it. */
async function createFollowedJob(route: string, fields: JobFields, request: JobRequest) {
  const id = newDocumentId()
  await addPendingBackgroundJob(request.kind, id, request.outputPath, wishOf(request))
  try {
    return await createJob(route, fields, id)
  } catch (error) {
    // Without an answer the backend may have it all the same.
    if (!isConnectionError(error)) await removeBackgroundJob(id)
    throw error
  }
}

/** What can be asked for again. The files of a request that makes them first are others by then. */
export function wishOf({ kind: _kind, outputPath: _path, prepare, order, ...wish }: JobRequest): JobWish | undefined {
  if (prepare) return undefined
  const { filePath, credit, creditPerSec, model } = order?.item ?? {}
  return { ...wish, order: order && { ...order, item: order.item && { filePath, credit, creditPerSec, model } } }
}

/** Local path to remote path. One file under two names is a mistake of the caller. */
function uploadMap(uploads: Readonly<Record<string, string>>): Map<string, string> {
  const map = new Map<string, string>()
  for (const [name, local] of Object.entries(uploads)) {
    const other = map.get(local)
    if (other) throw new TypeError(`uploads: ${local} is bound to both ${other.slice('remote/'.length)} and ${name}`)
    map.set(local, `remote/${name}`)
  }
  return map
}

/** Adds the job's document, which is the submission. After an authentication error it tries once more with a new token. */
export async function createJob(route: string, fields: JobFields, id = newDocumentId()): Promise<GenerationJob> {
  const { auth, documents, messaging } = platform().cloud
  const uid = currentUserId()
  if (!uid) throw new LoginRequiredException('User not authenticated')
  const { analytics: own, ...others } = fields
  const context = mergeEventContext((own as Record<string, unknown> | undefined) ?? {}) as Record<string, DataValue>
  const metadataIn = present({
    user_id: uid,
    route: route.startsWith('/') ? route : `/${route}`,
    quantity: 1,
    app_name: flavour.productKey,
    platform: 'android',
    fcm_token: messaging.token.value ?? undefined,
    analytics_app_instance_id: analytics().sinks.find((sink) => sink.name === 'AnalyticsGoogle')?.ids.appInstanceId,
    ...others,
    analytics: Object.keys(context).length ? context : undefined,
  })
  const createdAt = new Date()
  const add = () => documents.add('jobs', { status: 0, createdAt, metadata_in: metadataIn }, id)

  try {
    await add()
  } catch (error) {
    if (!isAuthError(error)) throw error
    logWarning(`Job create: Auth error (${error.code}), refreshing token and retrying`)
    if (!(await auth.idToken(true).catch(() => null))) throw new LoginRequiredException('Session expired')
    await add()
  }
  const job: GenerationJob = { id, status: 0, createdAt, metadataIn }
  logAnalyticsEvent(`job_start_${jobRouteKey(job)}`, context)
  return job
}

const present = (fields: JobFields): Record<string, DataValue> =>
  Object.fromEntries(Object.entries(fields).filter((field): field is [string, DataValue] => field[1] !== undefined))
