import { minus, plus, times, unit, type Vec } from '@server/generator/render/vector'

/** The skull: an egg behind the face, which hair and hats rest on. */
export const skull = { centre: [0, 4.5, -4] as Vec, radii: [8.3, 9.1, 9.5] as Vec }

/** How far the skull reaches in a direction from its centre. */
export function skullReach(direction: Vec): number {
  const [x, y, z] = unit(direction)
  return 1 / Math.hypot(x / skull.radii[0], y / skull.radii[1], z / skull.radii[2])
}

/** Solid forms that hair lies on, in the head's space; `off` is the gap to them. */
const forms: { centre: Vec; radii: Vec }[] = [
  skull,
  { centre: [0, -1.4, -0.9], radii: [7.35, 8.7, 6.3] },
  { centre: [0, 0.8, -4.2], radii: [8.7, 6, 4.6] },
]

export function outsideHead(place: Vec, off: number): Vec {
  let result = place
  for (const { centre, radii } of forms) {
    const from = minus(result, centre)
    const size = Math.hypot(from[0] / (radii[0] + off), from[1] / (radii[1] + off), from[2] / (radii[2] + off))
    if (size < 1) result = plus(centre, times(from, 1 / Math.max(size, 0.3)))
  }
  return result
}
