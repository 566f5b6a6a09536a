import { unit, type Vec } from '@server/generator/render/vector'

/** The skull: an egg behind the face, which hair and hats rest on. */
export const skull = { centre: [0, 4.5, -4] as Vec, radii: [8.3, 9.1, 9.5] as Vec }

/** How far the skull reaches in a direction from its centre. */
export function skullReach(direction: Vec): number {
  const [x, y, z] = unit(direction)
  return 1 / Math.hypot(x / skull.radii[0], y / skull.radii[1], z / skull.radii[2])
}
