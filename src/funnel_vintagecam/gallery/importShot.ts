/*
 * Brings a photo or film from the device into the gallery under the date it was taken. The pick
 * comes first, then the cut for a film, and only then the busy indicator, under which the date is
 * found and the files are stored. Giving up at the pick or the cut yields null and stores nothing.
 */
import { engine, platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { longestClipSec } from '@/funnel_vintagecam/camera/captureSettings'
import { keepClip } from '@/funnel_vintagecam/gallery/captures'
import { addGalleryItem, type GalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { getMedia } from '@/media/pick/mediaPicker'
import { readPhotoFacts } from '@/media/pick/photoFacts'
import { trimVideoToMax } from '@/media/pick/trimVideo'
import { readMediaBytes } from '@/storage/storedFiles'

/** When a photo was taken, as its camera noted it: on the clock of wherever that was. */
async function notedDate(photo: string): Promise<Date | null> {
  const noted = readPhotoFacts(await readMediaBytes(photo))?.takenAt
  const [, year, month, day, time] = /^(\d{4}):(\d\d):(\d\d) (\d\d:\d\d:\d\d)/.exec(noted ?? '') ?? []
  // '2026:01:31 23:05:00' becomes 2026-01-31T23:05:00, read as local time for want of a zone. A
  // missing or malformed note makes an invalid date, and so null.
  const date = new Date(`${year}-${month}-${day}T${time}`)
  return Number.isNaN(date.getTime()) ? null : date
}

/** Lets a person add a photo or film of the device; a longer film is cut to a minute of their choice. */
export async function importShot(): Promise<GalleryItem | null> {
  const picked = await getMedia()
  if (!picked) {
    logAnalyticsEvent('vin_import_pick', { outcome: 'cancelled', kind: 'none' })
    return null
  }
  const kind = mediaKindOf(picked) === 'video' ? 'video' : 'photo'
  logAnalyticsEvent('vin_import_pick', { outcome: 'picked', kind })
  const clip = kind === 'video' ? await trimVideoToMax(picked, longestClipSec) : null
  if (kind === 'video' && !clip) return null
  const item = await runWithBusyIndicator(
    async () => {
      // A film's date is asked of the picked file, not of the cut one.
      const noted = clip ? (await engine().probe(picked))?.takenAt : await notedDate(picked)
      // The date noted inside the file wins, then the picker's, then the present moment.
      const capturedAt = noted ?? platform().picker.dateOf(picked) ?? new Date()
      // Without `moves` the photo is copied, so the picked file stays.
      return clip ? keepClip(clip.path, { capturedAt }) : addGalleryItem({ path: picked, kind: 'photo', capturedAt })
    },
    { label: textsOf('common').saving },
  )
  if (item) logAnalyticsEvent('vin_import_done', { item_id: item.id, kind })
  return item ?? null
}
