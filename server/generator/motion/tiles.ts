import { answerSideOf, type Glance } from '@server/generator/motion/glances'
import { type Coarse, sureness } from '@server/generator/motion/strip'
import type { Values } from '@server/generator/pixels/picture'
import { readSoft } from '@server/generator/pixels/warp'
import type { Pixels } from '@/platform/codec'

type Size = Pick<Pixels, 'width' | 'height'>

/** A small frame's mask as the network would answer it for a glance. */
export function toTile(mask: Coarse, glance: Glance, small: Size, full: Size): Values {
  const scale = small.width / full.width
  const { x, y, size } = glance.square
  const side = answerSideOf(glance)
  return relaid(mask, small, { width: side, height: side }, { x: x * scale, y: y * scale }, (size / side) * scale)
}

/** The way back. The glance says nothing of what lies beyond its square, so nothing is there. */
export function fromTile(values: Values, glance: Glance, small: Size, full: Size): Coarse {
  const { x, y, size } = glance.square
  const side = answerSideOf(glance)
  const start = { x: (-x * side) / size, y: (-y * side) / size }
  return relaid(values, { width: side, height: side }, small, start, (full.width / small.width) * (side / size))
}

/** Reads values at places that lie `step` apart, from `start` on. */
function relaid(values: Values, from: Size, to: Size, start: { x: number; y: number }, step: number): Values {
  const result = new Float32Array(to.width * to.height).fill(-sureness)
  const isWithin = (place: number, length: number) => place >= -0.5 && place <= length - 0.5
  for (let row = 0, at = 0; row < to.height; row++) {
    const y = start.y + (row + 0.5) * step - 0.5
    for (let column = 0; column < to.width; column++, at++) {
      const x = start.x + (column + 0.5) * step - 0.5
      if (isWithin(x, from.width) && isWithin(y, from.height))
        result[at] = readSoft(values, from.width, from.height, x, y)
    }
  }
  return result
}
