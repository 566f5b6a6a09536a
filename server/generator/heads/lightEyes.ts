import { leftEye, pointsAt, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { brightness, hex } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import type { Point } from '@server/generator/pixels/warp'
import { clamp } from '@/platform/numbers'

const [blueEyes, greenEyes, hazelEyes] = ['#5f87a3', '#76907f', '#7d5c38'].map(hex) as [Colour, Colour, Colour]

/**
 * The colour of blue, grey, green and hazel eyes, wherever they look; null for brown ones, and where it can't be told. Warm light
 * makes them brownish, but against the whites beside them they stay bright.
 */
export function lightEyes(picture: Picture, { landmarks }: Pick<FaceStudy, 'landmarks'>): Colour | null {
  const seen = [leftEye, rightEye].map((ring) => irisBesideWhite(picture, pointsAt(landmarks, ring)))
  const sure = seen.filter((one) => one !== null)
  return sure.length ? lightTone(sure) : null
}

/** What irises look like that have these shares of the whites' light; null for brown ones. */
export function lightTone(irises: readonly Colour[]): Colour | null {
  const [red, green, blue] = [0, 1, 2].map(
    (channel) => irises.reduce((sum, iris) => sum + iris[channel]!, 0) / irises.length,
  ) as [number, number, number]
  // One eye alone, with the other one in the shade, has to be clearly light.
  if (green < (irises.length > 1 ? 0.4 : 0.43) || (irises.length < 2 && red > green)) return null
  const warm = red / blue
  if (warm > 1.42) return null
  if (warm < 1.05 && blue > green * 0.95) return blueEyes
  return red > green * 1.08 ? hazelEyes : greenEyes
}

/** Looks for a dark pupil in a brighter ring between two whites; answers the ring's colour in shares of theirs. */
function irisBesideWhite(picture: Picture, outline: readonly Point[]): Colour | null {
  const { width, height } = picture
  const [outer, inner] = [outline[0]!, outline[8]!]
  const wide = Math.hypot(outer.x - inner.x, outer.y - inner.y)
  const middle = { x: (outer.x + inner.x) / 2, y: (outline[4]!.y + outline[12]!.y) / 2 }
  const open = filled(width, height, [...outline], 1)
  const planes = planesOf(picture)
  /** The mean between two distances from a place, all in widths of the eye, and how much of it the lids leave free. */
  const ring = (x: number, y: number, from: number, to: number): { colour: Colour; free: number } => {
    const sum: [number, number, number] = [0, 0, 0]
    let count = 0
    // Lashes throw their shadow on the upper part.
    for (let step = 0; step < 16; step++) {
      const turn = -0.3 + (step / 15) * (Math.PI + 0.6)
      for (const away of [from, to]) {
        const column = Math.round(middle.x + (x + Math.cos(turn) * away) * wide)
        const row = Math.round(middle.y + (y + Math.sin(turn) * away) * wide)
        const at = clamp(row, 0, height - 1) * width + clamp(column, 0, width - 1)
        if (open[at]! < 0.9) continue
        count++
        for (const [channel, plane] of planes.entries()) sum[channel]! += plane[at]!
      }
    }
    return { colour: sum.map((value) => value / Math.max(1, count)) as unknown as Colour, free: count / 32 }
  }
  let [best, iris]: [number, Colour | null] = [0.2, null]
  for (let x = -0.26; x <= 0.27; x += 0.02) {
    for (let y = -0.1; y <= 0.11; y += 0.02) {
      const [pupil, around, beside] = [ring(x, y, 0, 0.035), ring(x, y, 0.075, 0.115), ring(x, y, 0.19, 0.23)]
      if (pupil.free < 0.7 || around.free < 0.7 || beside.free < 0.15) continue
      const [dark, own, white] = [pupil, around, beside].map(({ colour }) => brightness(colour)) as [
        number,
        number,
        number,
      ]
      const score = Math.min(own - dark, 0.15) + Math.min(white - own, 0.25)
      if (score > best) [best, iris] = [score, around.colour]
    }
  }
  const lights = open.reduce<number[]>((all, value, at) => {
    if (value > 0.95) all.push(at)
    return all
  }, [])
  lights.sort((one, other) => planes[1][other]! - planes[1][one]!)
  const white = lights[Math.floor(lights.length * 0.12)]
  if (!iris || white === undefined || planes[1][white]! < 0.3) return null
  return iris.map((value, channel) => value / (planes[channel]![white]! + 0.01)) as unknown as Colour
}
