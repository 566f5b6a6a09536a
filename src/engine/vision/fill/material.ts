import { stretchedRows } from '@/engine/vision/trained/colourFit'

/** The network sees squares of this size. */
export const seenSide = 512

/** A square of the picture. */
export interface Seen extends Shown {
  /** 1 in holes: what the network paints elsewhere is of no use. */
  wanted: Uint8Array
}

/** What the network is shown. */
export interface Shown {
  colours: Float32Array[]
  /** 1 where the colours are known, 0 in holes and under what is hidden. */
  known: Uint8Array
}

/** A part of a picture at its own sharpness, its colours red, green and blue after each other, from 0 to 255. */
export interface Scene {
  width: number
  height: number
  colours: Float32Array
  /** 1 where the photo may be copied from. */
  known: Uint8Array
  /** 1 where something has to be found. */
  wanted: Uint8Array
  /** 1 where nothing may be there a second time, such as a face. */
  once?: Uint8Array
}

/** What is marked, in the shape of the picture: from 0 to 1. */
export interface MarkedPart {
  width: number
  height: number
  values: Float32Array
}

/** Colours of the network, red, green and blue after each other, from 0 to 255, in another size. */
export function inSize(planes: readonly Float32Array[], width: number, height: number): Float32Array {
  const colours = new Float32Array(width * height * 3)
  for (const [channel, plane] of planes.entries())
    stretchedRows(plane, seenSide, seenSide, width, height, (row, y) => {
      for (let x = 0, to = y * width * 3 + channel; x < width; x++, to += 3) colours[to] = row[x]! * 255
    })
  return colours
}
