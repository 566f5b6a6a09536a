// What worn things are made of. Metal shows the place of the photo, as real metal does.
import { type Picture, planesOf } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, reducedValues } from '@server/generator/pixels/values'
import type { Light } from '@server/generator/render/colour'
import type { Spot, Surface } from '@server/generator/render/mesh'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The light that comes to a head from a direction. */
export type Surroundings = (x: number, y: number, z: number) => Light

const side = 32

/** Behind the camera nobody has looked: there lies what a photo shows as well, and the dark shape of who takes it. */
export function surroundingsOf(photo: Picture): Surroundings {
  const planes = planesOf(photo).map((plane) => {
    const small = reducedValues(plane, photo.width, photo.height, side, side)
    return blurred(small, side, side, 1.4).map((value) => value ** 2.2)
  })
  const mean = planes.reduce((sum, plane) => sum + plane.reduce((all, value) => all + value, 0), 0) / 3 / side / side
  const bright = 0.42 / clamp(mean, 0.12, 0.6)
  return (x, y, z) => {
    const [column, row] = [(x * 0.5 + 0.5) * (side - 1.001), (0.5 - y * 0.5) * (side - 1.001)]
    const [left, top] = [Math.floor(column), Math.floor(row)]
    const [u, v] = [column - left, row - top]
    const at = top * side + left
    const photographer = 1 - 0.5 * smoothStep(z, 0.6, 0.95) * smoothStep(y, 0.4, 0)
    // A ceiling or a sky gives most of the light, the floor least.
    const high = mix(0.5, 1.5, smoothStep(y, -0.5, 0.7)) * photographer
    const seen = planes.map((plane) => {
      const upper = mix(plane[at]!, plane[at + 1]!, u)
      const lower = mix(plane[at + side]!, plane[at + side + 1]!, u)
      return (mix(upper, lower, v) * bright) ** 1.35 * 1.7
    })
    const grey = (seen[0]! + seen[1]! + seen[2]!) / 3
    // Out of all directions together comes white light.
    return seen.map((value) => (mix(value, grey, 0.5) + 0.1) * high) as unknown as Light
  }
}

/** Large pieces of metal are polished in a hall with two tall windows. */
export const hall =
  (around: Surroundings): Surroundings =>
  (x, y, z) => {
    const left = smoothStep(Math.hypot((x + 0.5) / 0.3, (y - 0.4) / 0.55), 1.15, 0.7)
    const right = smoothStep(Math.hypot((x - 0.78) / 0.13, (y - 0.15) / 0.7), 1.15, 0.7)
    const own = 0.05 + 0.34 * smoothStep(y, -0.25, 0.9) + 0.1 * smoothStep(y, -0.35, -0.9) + left * 0.75 + right * 0.5
    const place = around(x, y, z)
    return [place[0] * 0.4 + own * 0.97, place[1] * 0.4 + own, place[2] * 0.4 + own * 1.05]
  }

const noise = noiseFrom(11)

/** Polished metal of a colour, a little uneven as all that hands have made. */
export const polished = (colour: Light, around: Surroundings, uneven = 0.1): Surface => ({
  paint(spot) {
    const [u, v] = [spot.x * 1.1 + spot.z * 0.7, spot.y * 1.1]
    mirrored(spot, colour, around, [
      (layered(noise, u, v, 2) - 0.5) * 2 * uneven,
      (layered(noise, u + 40, v, 2) - 0.5) * 2 * uneven,
    ])
  },
})

function mirrored(spot: Spot, colour: Light, around: Surroundings, [right, up]: readonly [number, number]): void {
  const [x, y, z] = [spot.nx + right, spot.ny + up, spot.nz]
  const size = 1 / Math.hypot(x, y, z)
  const facing = z * size
  const [rx, ry, rz] = [2 * facing * x * size, 2 * facing * y * size, 2 * facing * facing - 1]
  const light = around(rx, ry, rz)
  // Seen from the side every metal is white.
  const edge = (1 - clamp(facing)) ** 5
  spot.red = light[0] * mix(colour[0], 1, edge)
  spot.green = light[1] * mix(colour[1], 1, edge)
  spot.blue = light[2] * mix(colour[2], 1, edge)
  spot.glow = 0.8
  spot.gloss = 0.9
  spot.tight = 60
}

/** A cut stone: dark and deep, with the surroundings in its facets. */
export const gem = (colour: Light, around: Surroundings): Surface => ({
  paint(spot) {
    // Facets lie in rings around the one in the middle.
    const away = Math.hypot(spot.nx, spot.ny)
    const ring = away < 0.4 ? 0 : away < 0.75 ? 0.55 : 0.85
    const count = ring > 0.6 ? 12 : 8
    const turn =
      (Math.round((Math.atan2(spot.ny, spot.nx) / Math.PI / 2) * count + ring) - ring) * ((2 * Math.PI) / count)
    const [x, y] = [Math.cos(turn) * ring, Math.sin(turn) * ring]
    const z = Math.sqrt(Math.max(0.05, 1 - x * x - y * y))
    const outside = around(2 * z * x, 2 * z * y, 2 * z * z - 1)
    const inside = around(-x, -y, -z)
    const [red, green, blue] = colour.map(
      (own, channel) => own * (0.25 + 2.2 * inside[channel]!) + outside[channel]! * 0.22,
    ) as [number, number, number]
    ;[spot.red, spot.green, spot.blue] = [red, green, blue]
    spot.glow = 0.75
    spot.gloss = 1.6
    spot.tight = 90
  },
})

export const pearl = (around: Surroundings): Surface => ({
  paint(spot) {
    const light = around(spot.nx, spot.ny, spot.nz)
    ;[spot.red, spot.green, spot.blue] = [0.74 + light[0] * 0.12, 0.69 + light[1] * 0.12, 0.62 + light[2] * 0.14]
    spot.soft = 0.8
    spot.gloss = 0.5
    spot.tight = 40
  },
})
