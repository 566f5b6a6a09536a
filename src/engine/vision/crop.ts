import type { TurnedPart } from '@/engine/gpu/wholePicture'

type Size = { readonly width: number; readonly height: number }

/** A part of the picture, which was mirrored and then turned clockwise about its middle. */
export interface Crop {
  readonly mirrored: boolean
  /** In radians. */
  readonly angle: number
  /** The middle of the part, from the middle of the picture, in shares of the picture's longer side. */
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

/** Video encoders take no odd sides. */
const even = (length: number): number => Math.max(2, 2 * Math.floor((length + 0.01) / 2))

/** Where the part's pixels lie in the picture. Without a free turn they are exactly those of the picture. */
export function partOf(picture: Size, { mirrored, angle, x, y, width, height }: Crop): TurnedPart {
  const longer = Math.max(picture.width, picture.height)
  const size = { width: even(Math.round(width * longer)), height: even(Math.round(height * longer)) }
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const mirror = mirrored ? -1 : 1
  const across = [cos * mirror, -sin] as const
  const down = [sin * mirror, cos] as const
  const corner = [x * longer - size.width / 2, y * longer - size.height / 2] as const
  const start: [number, number] = [
    picture.width / 2 + corner[0] * across[0] + corner[1] * down[0],
    picture.height / 2 + corner[0] * across[1] + corner[1] * down[1],
  ]
  if (Math.abs(sin * cos) > 1e-9) return { ...size, start, across, down }
  const whole = ([one, other]: readonly [number, number]) => [Math.round(one), Math.round(other)] as const
  const [straight, upright] = [whole(across), whole(down)]
  const inside = (from: number, way: number, side: number) =>
    way > 0 ? Math.max(0, Math.min(from, side - way)) : Math.min(side, Math.max(from, -way))
  return {
    ...size,
    start: [
      inside(Math.round(start[0]), straight[0] * size.width + upright[0] * size.height, picture.width),
      inside(Math.round(start[1]), straight[1] * size.width + upright[1] * size.height, picture.height),
    ],
    across: straight,
    down: upright,
  }
}
