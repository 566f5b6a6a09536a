import { pointAt } from '@server/generator/faces/landmarks'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** People are known by their brows more than by the length of their nose. */
export interface OwnBrows {
  /** In shares of the face's width; about 0.045 is usual. */
  thick: number
  /** From 0 for none to 1 for black hair on white skin. */
  dark: number
}

export const usualBrows: OwnBrows = { thick: 0.042, dark: 0.45 }
const step = 0.004

/** Reads lines across both brows; hair or glasses may hide some of them. */
export function browsIn({ light, picture }: Pick<Study, 'light' | 'picture'>, face: FaceStudy, hair: Values): OwnBrows {
  const { width, height } = picture
  const soft = blurred(light, width, height, face.size * 0.005)
  const found = [105, 66, 63, 334, 296, 293].flatMap((index) => {
    const start = pointAt(face.landmarks, index)
    const line: number[] = []
    for (let up = -0.075; up <= 0.075; up += step) {
      const [x, y] = [start.x - face.down.x * up * face.size, start.y - face.down.y * up * face.size]
      const at = Math.round(y) * width + Math.round(x)
      if (!(x >= 0 && y >= 0 && x < width - 1 && y < height - 1) || hair[at]! > 0.4) return []
      line.push(soft[at]!)
    }
    const skin = line.toSorted((one, other) => other - one)[Math.floor(line.length * 0.25)]! + 0.02
    const hairs = line.map((value, place) => {
      const away = Math.abs(place * step - 0.075)
      return smoothStep(away, 0.075, 0.05) * clamp(1 - value / skin - 0.07)
    })
    const dark = Math.max(...hairs)
    return dark < 0.04
      ? [{ thick: 0.02, dark }]
      : [{ dark, thick: (hairs.reduce((sum, value) => sum + value, 0) * step) / dark }]
  })
  if (found.length < 2) return usualBrows
  const middle = (name: keyof OwnBrows) =>
    found.map((one) => one[name]).sort((one, other) => one - other)[found.length >> 1]!
  return { thick: middle('thick'), dark: middle('dark') }
}

type Place = readonly [x: number, y: number]

/** A head that looks up or aside seems to draw its brows down to the nose, and would look angry. */
export function calmBrow(brow: readonly Place[]): readonly Place[] {
  const [[from, start], [to, end]] = [brow[0]!, brow.at(-1)!]
  const middle = sumOf(brow.map(([, y]) => y)) / brow.length
  const slant = clamp(end - start, -0.75, -0.2)
  const bowed = brow.map(([x, y]): Place => {
    const way = (x - from) / (to - from)
    return [x, clamp(y - mix(start, end, way), 0, 2.1 * way * (1 - way)) + slant * way]
  })
  const own = sumOf(bowed.map(([, y]) => y)) / brow.length
  return bowed.map(([x, y]) => [x, middle + y - own])
}
