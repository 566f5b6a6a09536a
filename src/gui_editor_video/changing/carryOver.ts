import { engine, platform } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logWarning } from '@/app/logging/log'
import { facesFile } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import { newItem, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { filmFilePath, versionFolder } from '@/engine/film/filmFiles'
import { evenFitSize, sharpSettings } from '@/gui_editor_video/changing/sendPart'
import { type CutOutRecord, recordOf } from '@/gui_editor_video/cutOut/cutOutRecord'
import { faceKeeper } from '@/gui_editor_video/faces/FaceKeeper'
import {
  type Carrying,
  carriedFaces,
  carrierFor,
  inPlace,
  isInPlace,
  joined,
  type NewMattes,
} from '@/gui_editor_video/film/edits/carried'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { nextTimeMs } from '@/platform/files'

/** A version of a clip's medium that was made of another one. */
export interface Made {
  readonly version: number
  /** The one that it was made of. */
  readonly of: number
  readonly carrying: Carrying
  readonly seconds: number
  readonly width: number
  readonly height: number
}

const madePath = ({ procFolder }: FilmSession, item: TimelineItem, version: number): string =>
  `${procFolder}${versionFolder(item, version)}made.json`

/** Notes beside a version how it was made: results about the old one can still be on their way. */
export const noteMade = (session: FilmSession, item: TimelineItem, made: Made): Promise<unknown> =>
  platform().files.write(madePath(session, item, made.version), JSON.stringify(made))

/** Where a version lies in the one that an item shows now; null where nothing has moved. */
export async function madeSince(session: FilmSession, item: TimelineItem, version: number): Promise<Made | null> {
  const { files } = platform()
  const steps: Made[] = []
  for (let at = item.activeVersion; at !== version; at = steps.at(-1)!.of) {
    const path = madePath(session, item, at)
    if (!files.has(path)) break
    steps.push(JSON.parse(new TextDecoder().decode(await files.read(path))))
  }
  const carrying = steps.reduce((then, made) => joined(made.carrying, then), inPlace)
  return isInPlace(carrying) ? null : { ...steps[0]!, carrying }
}

/** Grey films need no more. */
const longestMatte = 1280

/** Takes along who was found in the old pictures, and what hides them: not for a moment a hidden face may show. */
export async function carryFaces(session: FilmSession, item: TimelineItem, { version, carrying }: Made): Promise<void> {
  const { files } = platform()
  const [from, to] = [item, { ...item, thumbnailVersion: version }].map((one) =>
    filmFilePath(session.procFolder, facesFile(one)),
  ) as [string, string]
  // Where somebody was hidden is told by the old file only.
  if (item.faceBlurConfig && !files.has(from)) await faceKeeper(session).find(item)
  if (!files.has(from) || files.has(to)) return
  const faces: FilmFaces = JSON.parse(new TextDecoder().decode(await files.read(from)))
  await files.write(to, JSON.stringify(carriedFaces(faces, carrying)))
}

/** Makes the outlines of these items anew where the old ones would lie beside the pictures. */
export async function carryMattes(
  session: FilmSession,
  items: readonly TimelineItem[],
  made: Made,
): Promise<NewMattes> {
  const mattes = new Map<string, string>()
  if (isInPlace(made.carrying)) return mattes
  for (const item of items) {
    const path = item.cutOut?.mattePath
    if (!path || mattes.has(path)) continue
    try {
      const next = `${versionFolder(item, made.version)}cut_${nextTimeMs()}.mp4`
      await writeMatte(session, item, path, made, next)
      mattes.set(path, next)
      await carryMarks(session, path, made, next)
    } catch (error) {
      logWarning(`The outline ${path} cannot be used on with all that belongs to it`, error)
    }
  }
  return mattes
}

/** The old outline where its picture lies in the new one. All around is cut away. */
function matteFilm(item: TimelineItem, path: string, made: Made): VideoProjectDocument {
  const { fps, contentOffsetSec, contentDurationSec } = item
  const { width: canvasWidth, height: canvasHeight, seconds } = made
  const { from, box } = made.carrying
  const [wide, high] = [box.right - box.left, box.bottom - box.top]
  const [sourceWidth, sourceHeight] = [canvasWidth * wide, canvasHeight * high]
  const isPhoto = !path.endsWith('.mp4')
  const clip = newItem({
    ...{ clipId: 'matte', label: '', startSec: 0, durationSec: seconds, fps, sourceWidth, sourceHeight },
    ...{ trimStartSec: isPhoto ? 0 : from, contentDurationSec: contentOffsetSec + contentDurationSec },
    ...(isPhoto ? { isImage: true, imageSourcePath: path } : { mediaOverlayPath: path, isVideoOverlay: true }),
  })
  const transform = {
    ...clip.transform,
    dx: (box.left + box.right) / 2 - 0.5,
    dy: (box.top + box.bottom) / 2 - 0.5,
    // 1 fits into the canvas.
    scale: Math.max(wide, high),
  }
  return { ...emptyFilm(), canvasWidth, canvasHeight, videoClips: [{ ...clip, transform }] }
}

async function writeMatte(session: FilmSession, item: TimelineItem, path: string, made: Made, next: string) {
  const film = matteFilm(item, path, made)
  const { width, height } = made
  const size = evenFitSize({ width, height }, longestMatte) ?? { width: width & ~1, height: height & ~1 }
  const settings = { ...size, ...sharpSettings, fps: item.fps || 30 }
  const { procFolder, operations } = session
  await operations.run((signal) => engine().writeFilm(film, procFolder, procFolder + next, settings, { signal }))
}

/** The marks that somebody was cut out with lie beside the outline. */
async function carryMarks({ procFolder }: FilmSession, path: string, { version, carrying }: Made, next: string) {
  const { files } = platform()
  const from = procFolder + recordOf(path)
  if (!path.endsWith('.mp4') || !files.has(from)) return
  const record: unknown = JSON.parse(new TextDecoder().decode(await files.read(from)))
  if (!isJsonObject(record)) return
  const { marks = [], ...rest } = record as unknown as CutOutRecord
  const { second } = carrierFor(carrying)
  const carried = []
  for (const [at, mark] of marks.entries()) {
    const mask = next.replace(/\.mp4$/, `_${at}.png`)
    await files.write(procFolder + mask, await maskWithin(procFolder + mark.mask, carrying))
    carried.push({ second: second(mark.second), mask })
  }
  const isShown = carried.filter((mark) => mark.second >= 0)
  const now: CutOutRecord = { ...rest, version, marks: isShown, isDone: true }
  await files.write(procFolder + recordOf(next), JSON.stringify(now))
}

async function maskWithin(path: string, carrying: Carrying): Promise<Blob> {
  const { codec } = platform()
  const mask = await codec.decode(path)
  const { x, y, width, height } = carrierFor(carrying)
  const [across, down] = [Math.round(mask.width / width(1)), Math.round(mask.height / height(1))]
  const canvas = new OffscreenCanvas(across, down)
  const context = canvas.getContext('2d')!
  context.fillRect(0, 0, across, down)
  context.drawImage(mask, Math.round(x(0) * across), Math.round(y(0) * down), mask.width, mask.height)
  mask.close()
  return codec.encode(canvas.transferToImageBitmap(), 'png')
}
