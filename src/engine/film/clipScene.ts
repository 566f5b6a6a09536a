import type { Crop } from '@/engine/film/film'
import type { Scene, Voice } from '@/engine/film/scene'
import type { FaceBox, Looks } from '@/engine/looks/looks'

/** One film file with looks: what plays and is written without a film document. */
export interface LookedClip {
  readonly path: string
  /** The size of the part that `crop` leaves, upright. */
  readonly width: number
  readonly height: number
  readonly crop: Crop
  /** The part that plays, in seconds of the file. */
  readonly startSec: number
  readonly endSec: number
  readonly looks: Looks
  /** Where faces are in the cropped picture, ascending by their seconds: looks that spare people follow them. */
  readonly faces?: readonly FacesAt[]
}

export interface FacesAt {
  readonly second: number
  readonly boxes: readonly FaceBox[]
}

/** Those of the moment before: between two of them a face moves less than its box is soft. */
export const facesAt = (track: readonly FacesAt[], second: number): readonly FaceBox[] =>
  (track.findLast((one) => one.second <= second) ?? track[0])?.boxes ?? []

export function sceneOfClip({ path, width, height, crop, startSec, endSec, looks, faces = [] }: LookedClip): Scene {
  const seconds = endSec - startSec
  const whole = { startSec: 0, endSec: seconds }
  const voice: Voice = {
    ...{ path, ...whole, fromSec: startSec, speed: 1 },
    loudness: [{ ...whole, volume: 100, fadeInSec: 0, fadeOutSec: 0 }],
  }
  const place = { x: 0.5, y: 0.5, size: 1, rotation: 0, mirrored: false, crop }
  const isPlain = Object.keys(looks).length === 0
  const { taken, ...others } = looks
  return {
    ...{ width, height, seconds },
    voices: [voice],
    at(second) {
      const inFile = startSec + second
      const shown = taken && { ...taken, faces: facesAt(faces, inFile) }
      return {
        clips: [{ id: 'clip', medium: { kind: 'film', path, second: inFile }, place, opacity: 1 }],
        transition: null,
        // Counted from the file's start: a part of a clip looks as it did in the whole.
        looks: isPlain ? [] : [{ looks: { ...others, ...(shown && { taken: shown }) }, seconds: inFile }],
        above: [],
        next: [],
      }
    },
  }
}
