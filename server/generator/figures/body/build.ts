/*
 * Turns a build and a pose into the measures and clay forms of a trunk with two arms. Sizes at a
 * few heights become a fine, smoothed table, which sizeAt reads for both the trunk and its front
 * surface. The arms come from the pose table, mirrored for the left, and what measures or clothes
 * them reads them from `ends`, with index 0 for x < 0 and 1 otherwise. A form is a function of a
 * place, negative inside and positive outside.
 */
import { type Arm, type FigurePose, poses } from '@server/generator/figures/body/hand'
import { type Clay, common, joined, rod } from '@server/generator/render/clay'
import { minus, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** An arm where it is on the body; `at` is −1 on the left side of the picture and 1 on the right. */
interface PlacedArm extends Arm {
  shoulder: Vec
  at: number
}

export type Build = ReturnType<typeof buildOf>

/** Trunk and arms of a figure; `strong` is 0 for a slender one and 1 for a broad one. */
export function buildOf(strong: number, pose: FigurePose) {
  const wide = mix(3.65, 4.5, strong)
  const waist = mix(3.25, 4.05, strong)
  const hips = mix(4.1, 4.15, strong)
  // Heights have to fall from row to row: the search below takes the first row at or under y and
  // blends towards it from the one before.
  const rows: readonly (readonly [y: number, wide: number, deep: number])[] = [
    [1.2, 1.9, 1.9],
    [0.1, 2.5, 2.15],
    [-0.9, wide * 0.86, 2.6],
    [-2.2, wide, 2.95],
    [-4.2, wide * 0.98, mix(3.5, 3.35, strong)],
    [-7.4, waist, 3.05],
    [-10.4, hips, 3.35],
    [-12, hips + 0.25, 3.45],
    [-16.6, hips + 2.3, 5.1],
  ]
  /** Half the width and half the depth of the trunk, every 0.1 from its top. */
  const roughRows = Array.from({ length: 190 }, (_, index) => {
    const y = 1.2 - index * 0.1
    // For y = −3.2 the first row at or under it is the one at −4.2, so `next` is 4 and `share` is
    // (−2.2 + 3.2) / 2 = 0.5. At the very top the search gives 0, and the 1 keeps `next - 1` on a
    // row.
    const next = Math.max(
      1,
      rows.findIndex(([height]) => height <= y),
    )
    const [from, to] = [rows[next - 1]!, rows[next]!]
    const share = (from[0] - y) / (from[0] - to[0])
    // Half a straight line and half a smooth step: the outline slows down at the rows without
    // coming to a stop there.
    const soft = mix(share, smoothStep(share, 0, 1), 0.5)
    return [mix(from[1], to[1], soft), mix(from[2], to[2], soft)] as const
  })
  // Averages up to 19 samples, nine to either side, which rounds the bends left at the rows. The
  // window is cut short near both ends, hence the division by its real length.
  const trunkRows = roughRows.map((_, index) => {
    const near = roughRows.slice(Math.max(0, index - 9), index + 10)
    return [0, 1].map((part) => near.reduce((sum, row) => sum + row[part]!, 0) / near.length) as [number, number]
  })
  const sizeAt = (y: number): readonly [number, number] => {
    // Ten samples to a unit. The upper limit, 188.99 for 190 samples, keeps `Math.floor(way) + 1`
    // on the last one; heights above the table take the size at its top.
    const way = clamp((1.2 - y) * 10, 0, trunkRows.length - 1.01)
    const [one, other] = [trunkRows[Math.floor(way)]!, trunkRows[Math.floor(way) + 1]!]
    return [mix(one[0], other[0], way % 1), mix(one[1], other[1], way % 1)]
  }
  const trunk =
    (more: number): Clay =>
    (x, y, z) => {
      const [w, d] = sizeAt(y)
      const [a, b] = [w + more, d + more]
      // 1 on the surface and less inside. The middle lies at z = −0.1, and `front` has to use the
      // same shift.
      const size = Math.hypot(x / a, (z + 0.1) / b)
      // The bare ratio is scaled by a length between the two half axes, so that it behaves roughly
      // like a distance and can be blended with other forms.
      return (size - 1) * mix(Math.min(a, b), Math.max(a, b), 0.35) * 0.92
    }

  const ends = poses[pose].map((arm, index): PlacedArm => {
    const at = index ? 1 : -1
    // The pose table describes arms on the right, so x changes its sign for the left one. The
    // shoulder is not in that table: it moves outwards with the width of the trunk.
    const turned = ([x, y, z]: Vec): Vec => [x * at, y, z]
    return {
      ...arm,
      shoulder: [at * (wide - 0.75), -2.15, -0.2] as Vec,
      elbow: turned(arm.elbow),
      wrist: turned(arm.wrist),
      points: turned(arm.points),
      palm: turned(arm.palm),
      at,
    }
  })
  /** How far along an arm a place is: 0 at the shoulder, 1 at the wrist. */
  const armShare = (x: number, y: number, z: number): number => {
    const { shoulder, elbow, wrist } = ends[x < 0 ? 0 : 1]!
    const part = (from: Vec, to: Vec): [number, number] => {
      const way = minus(to, from)
      const share = clamp(
        ((x - from[0]) * way[0] + (y - from[1]) * way[1] + (z - from[2]) * way[2]) / Math.hypot(...way) ** 2,
      )
      const near = plus(from, times(way, share))
      return [share, Math.hypot(x - near[0], y - near[1], z - near[2])]
    }
    const [upper, lower] = [part(shoulder, elbow), part(elbow, wrist)]
    // The nearer part of the arm decides. The elbow lies at 0.52 from either side, as the end of
    // the upper arm and the start of the forearm, so the value does not jump there; `sleevesTo`
    // relies on the same split.
    return upper[1] < lower[1] ? upper[0] * 0.52 : 0.52 + lower[0] * 0.48
  }
  const acrossArm = (x: number, y: number): number => {
    const { shoulder, elbow } = ends[x < 0 ? 0 : 1]!
    const [right, up] = minus(elbow, shoulder)
    // Signed distance from the line of the upper arm, measured in the picture without depth. The
    // sign is not mirrored with the arms: level with the shoulder, a place farther out is negative
    // on the right and positive on the left.
    return ((x - shoulder[0]) * up - (y - shoulder[1]) * right) / Math.hypot(right, up)
  }
  const sleeveThick = mix(1.42, 1.62, strong)
  const sleevesTo = (reach: number, more: number): Clay => {
    const forms = ends.map(({ shoulder, elbow, wrist }) => {
      // The reverse of armShare: 0.46 is 0.46 / 0.52 ≈ 0.88 of the upper arm, and 0.95 is 0.43 /
      // 0.48 ≈ 0.9 of the forearm.
      const share = (place: number): Vec =>
        place < 0.52
          ? plus(shoulder, times(minus(elbow, shoulder), place / 0.52))
          : plus(elbow, times(minus(wrist, elbow), (place - 0.52) / 0.48))
      const loose = reach < 0.6 ? 0.12 : 0
      const upper = rod(shoulder, share(Math.min(0.52, reach)), sleeveThick + more, sleeveThick - 0.12 + more + loose)
      if (reach <= 0.52) {
        // A short sleeve ends flat.
        const end = share(reach)
        const way = unit(minus(end, shoulder))
        return (x: number, y: number, z: number) =>
          common(upper(x, y, z), (x - end[0]) * way[0] + (y - end[1]) * way[1] + (z - end[2]) * way[2], 0.25)
      }
      const end = share(reach)
      const way = unit(minus(end, elbow))
      const lower = rod(elbow, end, sleeveThick - 0.12 + more, sleeveThick - 0.32 + more)
      return (x: number, y: number, z: number) => {
        const whole = joined(upper(x, y, z), lower(x, y, z), 0.5)
        const past = (x - end[0]) * way[0] + (y - end[1]) * way[1] + (z - end[2]) * way[2]
        // Cloth gathers inside the elbow and above the cuff.
        const share = armShare(x, y, z)
        const folds =
          Math.sin(share * 44 + Math.sin(y * 1.3 + z) * 1.2) *
          (0.07 * smoothStep(Math.abs(share - 0.52), 0.15, 0.03) + 0.04 * smoothStep(share, 0.74, 0.86))
        // The plane across the cuff has no end of its own, so it cuts only near the wrist;
        // elsewhere the sleeve of a bent arm keeps its form whatever side of the plane it is on.
        return Math.hypot(x - end[0], y - end[1], z - end[2]) < sleeveThick * 2.2
          ? common(whole + folds, past, 0.25)
          : whole + folds
      }
    })
    return (x, y, z) => forms[x < 0 ? 0 : 1]!(x, y, z)
  }
  const front = (x: number, y: number, more = 0): number => {
    const [w, d] = sizeAt(y)
    // Solves the trunk's ellipse for z, so that things can be laid on the chest. Beyond the width
    // of the body the root would be of a negative number; the 0 gives −0.1 there, the middle of
    // the trunk.
    return Math.sqrt(Math.max(0, 1 - (x / (w + more)) ** 2)) * (d + more) - 0.1
  }
  const neckWide = mix(1.95, 2.4, strong)
  return { neckWide, hips, trunk, ends, armShare, acrossArm, sleevesTo, front }
}
