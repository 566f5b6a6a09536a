import type { Light } from '@server/generator/render/colour'
import type { Spot, Surface } from '@server/generator/render/mesh'

export const solid = (colour: Light, gloss = 0.1, tight = 30, bumps?: (spot: Spot) => void): Surface => ({
  paint(spot) {
    ;[spot.red, spot.green, spot.blue] = colour
    spot.gloss = gloss
    spot.tight = tight
    bumps?.(spot)
  },
})
