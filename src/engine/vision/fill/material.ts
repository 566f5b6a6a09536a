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

/** What is marked, in the shape of the picture: from 0 to 1. */
export interface MarkedPart {
  width: number
  height: number
  values: Float32Array
}
