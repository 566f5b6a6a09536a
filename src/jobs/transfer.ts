import { platform, service } from '@/app/environment'
import { FileDownloadException, JobCancelledException } from '@/app/errors'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { SharedRuns } from '@/app/logging/serialQueue'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { busyStep, endStep } from '@/gui_widgets/popups/runWithBusyIndicator'
import { PlatformError } from '@/platform/errors'
import { sendFile, signedDriver } from '@/storage/drivers'
import { uploadAddresses } from '@/storage/signedAddresses'
import { transfer } from '@/storage/transfer'

/**
 * Uploads files: local path to remote path. All at once; ends when every one has arrived. A person who waits sees how far
 * they are, and may give up.
 */
export async function uploadJobInputs(uploads: ReadonlyMap<string, string>): Promise<void> {
  const absent: [local: string, remote: string][] = []
  for (const one of uploads) if (!(await isThere(...one))) absent.push(one)
  if (!absent.length) return
  await uploadAddresses().of(absent.map(([, remote]) => remote))
  const files = await Promise.all(
    absent.map(async ([local, remote]) => ({ remote, data: await platform().files.blob(local), sent: 0 })),
  )
  const whole = Math.max(1, sum(files.map(({ data }) => data.size)))
  const given = new AbortController()
  // An upload can be a part of something that a person may give up as a whole.
  const around = busyStep().value
  const cancel = () => {
    given.abort()
    around?.cancel()
  }
  const tell = () => {
    busyStep().value = { share: sum(files.map(({ data, sent }) => data.size * sent)) / whole, cancel }
  }
  tell()
  try {
    await Promise.all(
      files.map((file) =>
        sendFile(file.remote, file.data, {
          signal: given.signal,
          onProgress(share) {
            file.sent = share
            tell()
          },
        }),
      ),
    )
  } catch (error) {
    if (given.signal.aborted) throw new JobCancelledException('The upload was cancelled')
    // The other files would go on for nothing.
    given.abort()
    if (files.some(({ remote }) => mediaKindOf(remote) === 'video'))
      logAnalyticsEvent('vid_upload_fail', { reason: error instanceof Error ? error.name : typeof error })
    throw error
  } finally {
    endStep(around)
  }
  for (const one of absent) await noteSent(...one)
}

/** What the last upload left at the backend, by its remote path: which file that was, and how it lies there. */
const sent = service(() => new Map<string, { file: string; there: string }>())

/** Smaller pictures are sent sooner than asked for. */
const worthAsking = 300_000
const isLarge = (path: string): boolean =>
  mediaKindOf(path) === 'video' || (platform().files.entry(path)?.size ?? 0) > worthAsking

/** Names a file as it is now; null for one that is not among the device's own. */
function stateOf(path: string): string | null {
  const entry = platform().files.entry(path)
  return entry && `${path} ${entry.size} ${entry.modifiedMs}`
}

/** Null without an answer: then the file is sent. */
const stateThere = (remote: string): Promise<string | null> =>
  signedDriver.info(remote).then(
    (info) => (info ? `${info.size} ${info.modified.getTime()}` : null),
    () => null,
  )

/** Several jobs ask about the same video or photo, one after the other. Another device may have sent its own meanwhile. */
async function isThere(local: string, remote: string): Promise<boolean> {
  const known = sent().get(remote)
  return known !== undefined && known.file === stateOf(local) && known.there === (await stateThere(remote))
}

async function noteSent(local: string, remote: string): Promise<void> {
  const file = stateOf(local)
  if (!isLarge(local) || !file) return
  const there = await stateThere(remote)
  if (there) sent().set(remote, { file, there })
  else sent().delete(remote)
}

const sum = (numbers: readonly number[]): number => numbers.reduce((one, other) => one + other, 0)

const downloads = service(() => new SharedRuns<string>())

/**
 * Fetches a result into the file where it belongs by then, if anywhere: its project may be renamed or deleted meanwhile. A
 * second call for the same result while one runs joins it.
 */
export function downloadJobResult(url: string, outputPath: () => string | null): Promise<void> {
  return downloads().run(`${outputPath()} ${url}`, async () => {
    const { status, body } = await transfer(url)
    if (status >= 500) throw new PlatformError('unavailable', `The host of results answered ${status}`)
    if (status !== 200)
      throw new FileDownloadException(`Download was refused with status ${status}`, url.split('?')[0]!)
    const path = outputPath()
    if (path) await platform().files.write(path, body)
  })
}
