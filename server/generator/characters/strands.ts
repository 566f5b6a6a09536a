import type { Vec } from '@server/generator/render/vector'

/** A place where hair starts, in the head's own space. */
export interface Root {
  place: Vec
  /** Away from the skull. */
  out: Vec
  /** -1 at the right ear of the person to 1 at the left one. */
  side: number
  /** 1 at the forehead, -1 at the back. */
  front: number
  /** 0 at the hairline, 1 at the crown. */
  high: number
  /** Height on the skull, whatever the hairline: 0 at the ears, 1 at the crown. */
  up: number
  chance: number
}

export interface Strand {
  /** Distance between its places. */
  step: number
  line: Vec[]
  out: Vec[]
}
