import type { Picture } from '@server/generator/pixels/picture'

/** A scene that is built once and can then be drawn at any moment of its little film; a still is moment 0. */
export interface Stage {
  frame(width: number, height: number, seconds: number): Picture | Promise<Picture>
}
