import type { Picture, Values } from '@server/generator/pixels/picture'
import type { Watch } from '@/platform/errors'

export interface Edited {
  picture: Picture
  /** The person's own words that could not be done. */
  missing?: readonly string[]
  /** It only stands in for what was asked, though no single word says which part. */
  standIn?: boolean
  /** Drawn, although a photo was asked for. */
  drawing?: boolean
  /** The photo ends beside what was to go, since nobody can tell what was behind it. */
  cropped?: boolean
  /** Where only light and colour changed: there the photo keeps all its own fine lines. */
  inPlace?: Values
}

/** What edits of one job share. */
export interface Workshop {
  seed: number
  /** Further pictures that were sent along. */
  others: Picture[]
  /** The face that a person tapped, in shares of the picture; else the largest one. */
  point?: { x: number; y: number }
  /** Steps of minutes tell how far they are, and stop when nobody waits any more. */
  watch?: Watch
}
