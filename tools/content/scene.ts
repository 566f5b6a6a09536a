import { type Form, ground, scenery, type View } from './grounds'
import type { Plate } from './plate'

export interface Setting {
  width: number
  height: number
  colours: readonly [string, string]
  form?: Form
  /** A place instead of a plain ground. */
  view?: View
  /** Blur of the place, in pixels. */
  soft?: number
}

export const behind = ({ width, height, colours, form, view, soft }: Setting): Promise<Plate> =>
  view ? scenery(view, width, height, soft ?? width / 150) : ground(colours, width, height, form)
