/** Where something as large as a face is, in pixels of the frame. */
export interface Place {
  readonly x: number
  readonly y: number
  /** Side of the square from the brows to the chin. */
  readonly size: number
}

/** A face on one frame. */
export interface Seen extends Place {
  /** How far the head leans, clockwise. */
  readonly angle: number
  /** How surely it is a face; 0 for a head that is known by its body only. */
  readonly score: number
}

/** How far apart two heads are, in the size of the smaller one. */
export const apart = (one: Place, other: Place): number =>
  Math.hypot(one.x - other.x, one.y - other.y) / Math.min(one.size, other.size)

/** Several answers for one face become their mean, which trembles less than the surest of them. */
export function merged(all: readonly Seen[]): Seen[] {
  const groups: [Seen, ...Seen[]][] = []
  for (const one of [...all].sort((a, b) => b.score - a.score)) {
    const group = groups.find(([first]) => apart(first, one) < 0.5)
    if (group) group.push(one)
    else groups.push([one])
  }
  return groups.map((group) => {
    const [first] = group
    const near = group.filter(({ size, score }) => Math.abs(Math.log(size / first.size)) < 0.4 && score > 0.3)
    const used = near.length ? near : [first]
    const sum = used.reduce((all, { score }) => all + score, 0)
    const mean = (of: (seen: Seen) => number) => used.reduce((all, seen) => all + of(seen) * seen.score, 0) / sum
    return {
      x: mean(({ x }) => x),
      y: mean(({ y }) => y),
      size: mean(({ size }) => size),
      angle: mean(({ angle }) => angle),
      score: first.score,
    }
  })
}
