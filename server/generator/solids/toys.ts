import type { Colour } from '@server/generator/pixels/picture'
import type { Material, Part } from '@server/generator/solids/photograph'
import { ball, egg, mirrored, type Solid } from '@server/generator/solids/shapes'

export const black: Colour = [0.06, 0.06, 0.07]
export const white: Colour = [0.94, 0.93, 0.91]

export const part = (solid: Solid, colour: Material['colour'], gloss = 0.3, more: Partial<Material> = {}): Part => ({
  solid,
  material: { colour, gloss, ...more },
})

/** A pair of shining button eyes. */
export const eyes = (x: number, y: number, z: number, size = 0.035): Part[] => [
  part(mirrored(ball([x, y, z], size)), black, 1),
  part(mirrored(ball([x - size * 0.3, y + size * 0.4, z + size * 0.75], size * 0.3)), white, 0.5, { glow: 0.6 }),
]

export const paws = (x: number, z: number, size: number, colour: Colour): Part =>
  part(mirrored(egg([x, size * 0.7, z], [size, size * 0.75, size * 1.35])), colour)
