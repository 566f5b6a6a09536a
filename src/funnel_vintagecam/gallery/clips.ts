/*
 * Reads what playing and exporting a clip need, and joins it with an edit record into one
 * description for the engine. The probe gives size, rate and length; the length then bounds the
 * search for faces, and both results go into the looked clip. Crops and trims are kept as shares
 * and become pixels and seconds only here.
 */
import { engine } from '@/app/environment'
import type { FacesAt, LookedClip } from '@/engine/film/clipScene'
import { encodableSize } from '@/engine/media/frameSize'
import { facesInPicture } from '@/funnel_vintagecam/gallery/darkroom'
import type { GalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'
import type { LookCatalogue } from '@/funnel_vintagecam/shots/catalogue'
import type { VintageCamEditRecord } from '@/funnel_vintagecam/shots/editRecords'
import { facesIn, frameOfShot, looksOfShot } from '@/funnel_vintagecam/shots/shotLooks'
import { PlatformError } from '@/platform/errors'

/** Faces are looked for this often. */
const glanceEverySec = 1.5
const glanceSide = 288

export interface ClipFacts {
  readonly width: number
  readonly height: number
  readonly fps: number
  readonly seconds: number
}

export async function clipFacts({ originalPath }: Pick<GalleryItem, 'originalPath'>): Promise<ClipFacts> {
  const probe = await engine().probe(originalPath)
  // A size that is missing or zero is refused, as the crop is computed from it. Decodability is
  // refused only on an explicit false; a probe that does not say passes.
  if (!probe?.width || !probe.height || probe.isDecodable === false)
    throw new PlatformError('bad-media', `"${originalPath}" cannot be played here`)
  const { width, height, fps = 30, videoDuration, duration } = probe
  return { width, height, fps, seconds: videoDuration ?? duration }
}

/** Where faces are throughout a clip, in shares of its whole picture. */
export async function facesInClip(path: string, seconds: number): Promise<readonly FacesAt[]> {
  // A clip that gives no thumbnails counts as one without faces, not as a failure.
  const thumb = await engine().openThumb(path)
  if (!thumb) return []
  try {
    const found: FacesAt[] = []
    // A clip of 4 seconds is looked at in 0, 1.5 and 3; one of length 0 not at all. Frames are
    // taken one after the other.
    for (let second = 0; second < seconds; second += glanceEverySec) {
      const image = await thumb.request(second, glanceSide)
      // facesInPicture closes the image, so it must not be used afterwards. A moment without a
      // frame is left out, which is why each entry carries its second.
      if (image) found.push({ second, boxes: await facesInPicture(image) })
    }
    return found
  } finally {
    thumb.close()
  }
}

interface ClipParts {
  readonly item: GalleryItem
  readonly record: VintageCamEditRecord
  readonly facts: ClipFacts
  readonly faces: readonly FacesAt[]
  readonly catalogue: LookCatalogue
}

/** A clip with its edits, whole or only the part that the trim leaves. */
export function lookedClip({ item, record, facts, faces, catalogue }: ClipParts, trimmed: boolean): LookedClip {
  const { cropRect: crop, trimStart, trimEnd } = record
  // A left edge of 0.1 and a right edge of 1 leave 0.9 of the width: 1920 becomes 1728.
  const size = { width: facts.width * (crop.right - crop.left), height: facts.height * (crop.bottom - crop.top) }
  const { id, kind, capturedAt, originalPath } = item
  // Light that fell in stays where it was at the start, and off the faces of that moment.
  const looks = looksOfShot(record, { id, kind, capturedAt, faces: faces[0]?.boxes ?? [] }, catalogue)
  const frame = frameOfShot(record, kind)
  return {
    path: originalPath,
    ...(encodableSize(size) ?? facts),
    crop,
    startSec: trimmed ? trimStart * facts.seconds : 0,
    endSec: trimmed ? trimEnd * facts.seconds : facts.seconds,
    looks: { ...looks, ...(frame && { frame }) },
    faces: faces.map(({ second, boxes }) => ({ second, boxes: facesIn(boxes, crop) })),
  }
}
