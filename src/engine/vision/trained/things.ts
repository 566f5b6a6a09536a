import type { Pixels } from '@/platform/codec'

/** A thing in a picture, as a picture of the same shape whose alpha is the mask. */
export interface FoundThing {
  mask: ImageBitmap
  share: number // how much of the picture it covers, from 0 to 1
}

/** Finds things by a touch, in a worker of its own: looking at a picture holds it up for seconds. */
export interface ThingFinder {
  /** Looks at a picture, which then is the one that the other calls are about. */
  study(picture: ImageBitmap): Promise<void>
  /**
   * What lies at a place, in shares of width and height: a whole person, cup or coat. `partOf` is the share of a thing that
   * is known already, when only a part of it is meant. Null when nothing stands out there.
   */
  at(place: { x: number; y: number }, partOf?: number): Promise<FoundThing | null>
  /** What goes with rough marks: whole people and things. Marks are white on black in the shape of the picture. */
  meant(marks: Blob): Promise<MeantThing>
  /** The things that rough marks cover, without anything around them. */
  outlined(marks: Blob): Promise<Blob>
  /** People whom marks that are taken as they are leave out. */
  staying(marks: Blob): Promise<Blob | undefined>
}

export interface MeantThing {
  mask: Blob
  /** People who are not meant. */
  staying?: Blob
}

/** A mask as a white picture with that alpha. */
export function veil(mask: Uint8ClampedArray, { width, height }: { width: number; height: number }): Pixels {
  const data = new Uint8ClampedArray(mask.length * 4).fill(255)
  for (let at = 0; at < mask.length; at++) data[at * 4 + 3] = mask[at]!
  return { width, height, data }
}
