import { type FrameStyle, isCameraId, oldCameras } from '@/engine/looks/camera/cameras'
import { chance } from '@/engine/looks/camera/chance'
import { clockTime } from '@/engine/looks/camera/clock'
import type { Development } from '@/engine/looks/developWorker'
import type { FaceBox, Leak, Looks, Taken } from '@/engine/looks/looks'
import {
  type CameraMode,
  colourTableOf,
  findListEntryById,
  type LookCatalogue,
  type VintageCamLook,
  wornTape,
} from '@/funnel_vintagecam/shots/catalogue'
import type { VintageCamCropRect, VintageCamEditRecord } from '@/funnel_vintagecam/shots/editRecords'
import { clamp } from '@/platform/numbers'

/** What of a shot decides how it looks, besides its edits. */
export interface ShotFacts {
  /** Chosen before the shutter: leaks, dust and grain come from it. */
  readonly id: string
  readonly kind: CameraMode
  readonly capturedAt: Date
  /** Where faces are in the whole shot, in shares; absent while nobody has looked. */
  readonly faces?: readonly FaceBox[]
}

export const isWholeFrame = ({ left, top, right, bottom }: VintageCamCropRect): boolean =>
  left <= 0 && top <= 0 && right >= 1 && bottom >= 1

export const lookIdOf = ({ photoLookId, videoLookId }: VintageCamEditRecord, kind: CameraMode): string | null =>
  kind === 'video' ? videoLookId : photoLookId

/** Ids are numbers made of the clock: their last digits are what differs. */
export const seedOf = (id: string): number => Number(BigInt.asUintN(24, BigInt(/^\d+$/.test(id) ? id : 0)))

/** From 0 to 200 in a record, from -50 to 50 in a tune. */
const step = (value: number): number => Math.round((clamp(value, 0, 200) - 100) / 2)

/** Faces as a cropped picture has them. */
export const facesIn = (faces: readonly FaceBox[], { left, top, right, bottom }: VintageCamCropRect): FaceBox[] =>
  faces.map((face) => ({
    x: (face.x - left) / (right - left),
    y: (face.y - top) / (bottom - top),
    width: face.width / (right - left),
    height: face.height / (bottom - top),
  }))

/** One that came later than this app has no more than its colours. */
function filmOf(look: VintageCamLook, taken: Omit<Taken, 'camera' | 'table'>): Pick<Looks, 'taken' | 'table'> {
  const { id } = look
  const table = colourTableOf(look)
  return isCameraId(id)
    ? { taken: { camera: id, table, ...taken } }
    : { table: { path: table, strength: taken.strength } }
}

/** What a shot with these edits looks like: in the viewfinder, the photo, the playing clip and every file made of it. */
export function looksOfShot(
  record: VintageCamEditRecord,
  { id, kind, capturedAt, faces }: ShotFacts,
  catalogue: LookCatalogue,
): Looks {
  const look = findListEntryById(catalogue, lookIdOf(record, kind))
  const strength = clamp(record.lutIntensity / 100)
  const [brightness, contrast, saturation] = [record.brightness, record.contrast, record.saturation].map(step)
  const seed = seedOf(id)
  const known = faces && { faces: facesIn(faces, record.cropRect) }
  return {
    ...(look && strength > 0 && filmOf(look, { strength, seed, on: clockTime(capturedAt), ...known })),
    ...(strength > 0 &&
      look?.id === wornTape.camera && { effect: { path: wornTape.path, strength: wornTape.strength * strength } }),
    ...((brightness || contrast || saturation) && { tune: { brightness, contrast, saturation } }),
    ...(record.lightLeakIntensity > 0 && {
      leak: { tone: record.lightLeakTone, strength: clamp(record.lightLeakIntensity / 100), seed, ...known },
    }),
  }
}

/** What the chosen camera puts around its pictures; nothing at strength 0. */
export function frameOfShot(record: VintageCamEditRecord, kind: CameraMode): FrameStyle | undefined {
  const camera = lookIdOf(record, kind)
  return record.lutIntensity > 0 && isCameraId(camera) ? oldCameras[camera].frame : undefined
}

/** How a photo becomes the picture that the gallery shows; null when it stays as it came. */
export function developmentOf(
  record: VintageCamEditRecord,
  facts: ShotFacts,
  catalogue: LookCatalogue,
): Development | null {
  const looks = looksOfShot(record, facts, catalogue)
  const frame = frameOfShot(record, facts.kind)
  const crop = isWholeFrame(record.cropRect) ? undefined : record.cropRect
  if (!crop && !frame && !Object.keys(looks).length) return null
  return { looks, ...(crop && { crop }), ...(frame && { frame }) }
}

/** The light that falls into this camera for the shot with this id, as the shot's first edit notes it. */
export function firstLeak(camera: string | null, id: string): { tone: Leak['tone']; intensity: number } | null {
  const leaks = isCameraId(camera) ? oldCameras[camera].leaks : undefined
  const random = chance(seedOf(id))
  return leaks && random() < leaks.chance
    ? { tone: 'warm', intensity: Math.round(100 * leaks.amount * (0.8 + 0.4 * random())) }
    : null
}
