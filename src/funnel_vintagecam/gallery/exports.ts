/*
 * Turns shots of the gallery into files that can leave the app, and hands them over.
 * `finishedFile` finds or makes the file of one shot under its current edit record, and
 * `saveShots` runs it for the shots one after another. A single abort signal and a single progress
 * scale span the whole batch, and nothing is handed over until the last file is ready.
 */
import { engine, platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { isLargeScreen } from '@/app/screen'
import { clipFacts, facesInClip, lookedClip } from '@/funnel_vintagecam/gallery/clips'
import { darkroom } from '@/funnel_vintagecam/gallery/darkroom'
import {
  type GalleryItem,
  GalleryWriteError,
  galleryVersionsDir,
  historyFor,
} from '@/funnel_vintagecam/gallery/galleryStore'
import { loadVintageCameraConfig } from '@/funnel_vintagecam/shots/catalogue'
import { isSameRecord, plainEditRecord, stableParamsHash } from '@/funnel_vintagecam/shots/editRecords'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { busyStep, runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { shareFiles } from '@/media/pick/saveMedia'
import type { Watch } from '@/platform/errors'

/** Clean at 1080p, as the recordings are. */
const bitsPerPixel = 0.15
const audioBitrate = 128_000

/** The file that a person takes along: the shot with all its edits. */
export async function finishedFile(item: GalleryItem, watch: Watch = {}): Promise<string> {
  const { records, index } = await historyFor(item.id)
  const record = records[index]!
  if (item.kind === 'photo') return darkroom().develop(item, record)
  if (isSameRecord(record, plainEditRecord)) return item.originalPath
  // The name is the hash of the edits, so the same edits find the film rendered before, and
  // changed edits get a new one.
  const path = `${galleryVersionsDir(item.id)}${stableParamsHash(record)}.mp4`
  if (platform().files.has(path)) return path
  const [facts, catalogue] = await Promise.all([clipFacts(item), loadVintageCameraConfig()])
  const faces = await facesInClip(item.originalPath, facts.seconds)
  const clip = lookedClip({ item, record, facts, faces, catalogue }, true)
  // Whole frames between 12 and 60: 29.97 becomes 30, 8 becomes 12 and 120 becomes 60.
  const fps = Math.min(60, Math.max(12, Math.round(facts.fps)))
  // At 1920 by 1080 and 30 frames this gives 9,331,200 bits a second.
  const bitrate = clip.width * clip.height * fps * bitsPerPixel
  const { width, height } = clip
  // Without its date it would lie among today's films wherever it is taken to.
  const settings = { width, height, fps, bitrate, audioBitrate, takenAt: item.capturedAt }
  await engine().writeClip(clip, path, settings, watch)
  return path
}

/** Hands shots to the device, or on a phone to its share sheet. Answers whether the person has them now. */
export async function saveShots(items: readonly GalleryItem[]): Promise<boolean> {
  const given = new AbortController()
  const step = { label: textsOf('common').saving, cancel: () => given.abort() }
  const tell = (share: number) => {
    if (!given.signal.aborted) busyStep().value = { ...step, share }
  }
  const made = await runWithBusyIndicator(async () => {
    tell(0)
    try {
      const paths: string[] = []
      for (const [at, item] of items.entries()) {
        // Halfway through the second of four shots this is (1 + 0.5) / 4 = 0.375.
        const onProgress = (share: number) => tell((at + share) / items.length)
        paths.push(await finishedFile(item, { signal: given.signal, onProgress }))
        // Developing a photo gets no signal, so a cancel during it takes effect here.
        given.signal.throwIfAborted()
        tell((at + 1) / items.length)
      }
      if (!isLargeScreen()) return paths
      await platform().handover.saveToGallery(paths)
      return 'downloaded'
    } catch (error) {
      // A cancel is told by the signal, not by the kind of error, and ends as a plain false.
      if (given.signal.aborted) return undefined
      logError('VintageCam could not save shots', error)
      throw new GalleryWriteError('Shots could not be saved', { cause: error })
    } finally {
      busyStep().value = null
    }
  })
  if (made === 'downloaded') void showMessageBar(textsOf('common').savedToDownloads, { success: true })
  const saved = Array.isArray(made) ? await shareFiles(made) : made
  return saved === 'downloaded' || saved === 'completed'
}
