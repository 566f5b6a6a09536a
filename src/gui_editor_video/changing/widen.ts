/*
 * Makes a clip larger than its own picture, in two halves that meet at the borders. First
 * `writeFrame` writes one frame of the clip with empty room around it, to be painted. Once the
 * painted picture is there, `writeWider` builds a film with that picture as the ground and the
 * clip on top, and encodes it as a new file. Both halves need the same borders, or the clip would
 * not lie where the painting left room for it.
 */
import { engine, platform } from '@/app/environment'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { newItem, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import type { Borders } from '@/engine/vision/visionEngine'
import { evenFitSize, filmOfPart, sharpSettings } from '@/gui_editor_video/changing/sendPart'
import type { FilePart } from '@/gui_editor_video/film/edits/changePart'
import { isPicture } from '@/gui_editor_video/items/itemFrame'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { withVision } from '@/media/faces/withVision'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
import { PlatformError } from '@/platform/errors'

/** The most that the backend's tools take. */
const sentPixels = 4_194_304
/** More than any film shows. */
const longestSide = 3840

/**
 * The borders are fractions of the clip's own width and height, not pixels: a `left` of 0.25 adds
 * a quarter of the width on that side.
 */
export interface Frame {
  readonly borders: Required<Borders>
  /** Of the file. */
  readonly second: number
}

/** Writes a frame of a clip with room around it, which is then painted. */
export async function writeFrame(
  session: FilmSession,
  item: TimelineItem,
  { borders, second }: Frame,
  path: string,
): Promise<void> {
  const { files } = platform()
  const medium = filmFilePath(session.procFolder, mediumOf(item))
  // A picture serves as its own frame. For a film, the frame is put beside the result for as long
  // as it is needed.
  const frame = isPicture(item) ? medium : `${path}.jpg`
  if (frame !== medium) {
    const bytes = await thumbnailPlayer().encodedFrame(medium, second)
    if (!bytes) {
      logAnalyticsEvent('vid_frame_fail', { reason: 'extract_null', frameIndex: Math.floor(second * item.fps) })
      throw new PlatformError('bad-media', `${medium} has no frame at ${second} s`)
    }
    await files.write(frame, bytes)
  }
  await withVision(async (vision) => {
    await vision.setBase(frame)
    await vision.exportWithBorders(path, borders, sentPixels)
  })
  // The condition matters: for a picture, `frame` is the clip's own file, which must stay.
  if (frame !== medium) await files.remove(frame)
}

interface Wider {
  readonly part: FilePart
  readonly borders: Required<Borders>
  /** The picture that goes around the clip, as the film names it. */
  readonly around: string
}

/** The clip in the middle of the picture that goes on around it. */
export function widerFilm(item: TimelineItem, { part, borders, around }: Wider): VideoProjectDocument {
  const { top, right, bottom, left } = borders
  // The new sides, measured in sides of the clip. With 0.25 on the left and right and nothing
  // above or below, `wide` is 1.5 and `high` is 1, so 1920 × 1080 becomes a canvas of 2880 × 1080.
  const [wide, high] = [1 + left + right, 1 + top + bottom]
  const film = filmOfPart(item, part)
  const [clip] = film.videoClips as [TimelineItem]
  const [canvasWidth, canvasHeight] = [Math.round(item.sourceWidth * wide), Math.round(item.sourceHeight * high)]
  const { durationSec, fps } = clip
  // The painted picture fills the canvas and lasts exactly as long as the part, since it takes
  // duration and frame rate from the clip.
  const ground = newItem({
    ...{ clipId: 'around', label: '', startSec: 0, durationSec, fps },
    ...{ sourceWidth: canvasWidth, sourceHeight: canvasHeight, isImage: true, imageSourcePath: around },
  })
  // The same clip, now as an overlay. Its place is in fractions of the new canvas, hence the
  // divisions: with borders of 0.25 at both sides, it begins at 0.25 / 1.5 ≈ 0.167 and is 1 / 1.5
  // ≈ 0.667 wide.
  const onTop = {
    ...clip,
    isImage: undefined,
    overlayId: clip.clipId,
    isVideoOverlay: !clip.isImage,
    mediaOverlayPath: mediumOf(clip),
    place: { posX: left / wide, posY: top / high, sizeW: 1 / wide, sizeH: 1 / high, rotation: 0 },
  }
  // The ground replaces the clip in `videoClips`; left there too, the clip would be in the film
  // twice.
  return { ...film, canvasWidth, canvasHeight, videoClips: [ground], videoOverlayClips: [onTop] }
}

/** Writes the wider clip while the person goes on. False when the film was closed meanwhile. */
export async function writeWider(
  session: FilmSession,
  item: TimelineItem,
  wider: Wider,
  path: string,
): Promise<boolean> {
  // A result that is opened again finds its file and is not encoded a second time.
  if (platform().files.has(path)) return true
  const { procFolder, operations } = session
  const film = widerFilm(item, wider)
  const { canvasWidth: width, canvasHeight: height } = film
  // Both ways give even sides. A canvas of 5760 × 2160 shrinks to 3840 × 1440; one that fits only
  // loses its lowest bit, so 2881 becomes 2880.
  const size = evenFitSize({ width, height }, longestSide) ?? { width: width & ~1, height: height & ~1 }
  const settings = { ...size, ...sharpSettings, fps: item.fps || 30 }
  const isWritten = await operations.run(async (signal) => {
    await engine().writeFilm(film, procFolder, path, settings, { signal })
    return true
  })
  // Anything but true means that the writing did not come to its end; whoever opens the result
  // then leaves the film unchanged.
  return isWritten === true
}
