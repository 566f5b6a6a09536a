/*
 * Brings what a job has made back into the session's picture, and blends that picture with an
 * earlier one. `takeResult` finds out how the photo was retouched since its copy was sent, does
 * the same to the result and lays it on the base. Both operations leave the base alone and put
 * their picture into `session.output`; `fade` also keeps the earlier picture in `session.before`
 * for its next call.
 */
import { decodedPixels, fittedPixels, scaledPixels } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import { intoPhoto, surrounded } from '@/engine/vision/jobResults'
import { mixed, withBorders, withMostPixels } from '@/engine/vision/pictures'
import { hasShapeOf, type Retouch, retouched, retouchSince } from '@/engine/vision/retouch'
import { keyOf, type SessionState } from '@/engine/vision/session'
import { type Borders, type JobResult, mostPixels } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

export async function takeResult(session: SessionState, job: JobResult, most = mostPixels): Promise<boolean> {
  const base = session.needBase().pixels
  const read = async (path: string) => (await decodedPixels(await sourceFile(path), most)).pixels
  const made = await read(job.result)
  if (job.isOther) {
    session.output = made
    return true
  }
  const sent = await read(job.sent)
  // The picture that was sent includes the borders, the photo does not: they have to go before the
  // two can be compared.
  const copy = job.borders ? withBorders(sent, cutOff(job.borders)) : sent
  /** The photo may have been edited on while the job ran: the same goes for what the job has made. */
  const laidOn = async (photo: Pixels): Promise<Pixels | null> => {
    const retouch = retouchSince(copy, photo)
    if (!retouch) return null
    if (job.borders) return withSurroundings(photo, made, job.borders, retouch, most)
    if (!hasShapeOf(made, photo)) return made
    const whole = job.grows && made.width > photo.width ? await scaledPixels(photo, made) : photo
    // Both get the same retouch, so that only the job's own work differs between them.
    const [before, after] = [retouched(await scaledPixels(sent, made), retouch), retouched(made, retouch)]
    return intoPhoto(whole, before, after, job.grows === true, session.tasks.breathe)
  }
  const now = await laidOn(base)
  session.output = now ?? (job.start ? await laidOn(await read(job.start)) : null) ?? made
  // False also where the photo from the start of the job could take the result: the later edits
  // are then not in the output.
  return now !== null
}

/** What takes added borders away again. */
function cutOff({ top = 0, right = 0, bottom = 0, left = 0 }: Borders): Borders {
  // Borders are shares of the picture they are added to, so the cuts must be shares of the larger
  // one. With 0.25 left and right, `wide` is 1.5 and each cut is 0.25 / 1.5, a sixth: 1.5 × 4/6 is
  // the old width of 1.
  const [wide, high] = [1 + left + right, 1 + top + bottom]
  return { top: -top / high, right: -right / wide, bottom: -bottom / high, left: -left / wide }
}

async function withSurroundings(photo: Pixels, painted: Pixels, borders: Borders, retouch: Retouch, most: number) {
  const canvas = withMostPixels(withBorders(photo, borders), most)
  return surrounded(canvas, retouched(await scaledPixels(painted, canvas), retouch, true), borders)
}

export async function fade(session: SessionState, before: string, share: number): Promise<void> {
  const { pixels } = session.needBase()
  const file = await sourceFile(before)
  const key = keyOf(before, file)
  // The file is decoded and fitted again only if its key has changed, so another `share` needs
  // just the mixing.
  if (session.before?.key !== key) session.before = { key, pixels: await fittedPixels(file, pixels) }
  session.output = mixed(session.before.pixels, pixels, clamp(share))
}
