/*
 * Holds the arms of the poses and models the hand at the end of one. The poses are written for the
 * right side of the picture; buildOf mirrors the left arm before its vectors can serve here. From
 * the direction of the hand and its palm, handClay makes three axes of its own, places palm, thumb
 * and fingers along them, and melts these into one form.
 */
import { type Clay, joined, pressed, rod } from '@server/generator/render/clay'
import { cross, minus, plus, times, unit, type Vec } from '@server/generator/render/vector'
import { mix } from '@/platform/numbers'

export type FigurePose = 'wave' | 'hips' | 'easy' | 'thumb'

type Hand = 'open' | 'loose' | 'thumb'

/** Elbow and wrist of an arm on the right side of the picture, where its hand points, and where the palm looks. */
export interface Arm {
  elbow: Vec
  wrist: Vec
  points: Vec
  palm: Vec
  hand: Hand
}

const arms: Record<'down' | 'wave' | 'hip' | 'thumb', Arm> = {
  down: {
    elbow: [6.4, -6.9, -0.6],
    wrist: [6.7, -11.2, 0.9],
    points: [-0.1, -1, 0.25],
    palm: [-1, 0, 0.2],
    hand: 'loose',
  },
  wave: { elbow: [8.1, -6.2, 0.9], wrist: [10, -1.7, 3.3], points: [0.25, 1, 0.1], palm: [0, 0, 1], hand: 'open' },
  hip: {
    elbow: [8.9, -6.2, -1.6],
    wrist: [5.7, -9, 1.2],
    points: [-0.8, -0.6, 0.5],
    palm: [-0.6, 0, -1],
    hand: 'loose',
  },
  thumb: { elbow: [6.9, -6.9, 0], wrist: [6.9, -5.4, 4], points: [-0.35, 0.15, 1], palm: [-1, 0, -0.3], hand: 'thumb' },
}
export const poses: Record<FigurePose, readonly [left: Arm, right: Arm]> = {
  wave: [arms.down, arms.wave],
  hips: [arms.hip, arms.hip],
  easy: [arms.hip, arms.down],
  thumb: [arms.down, arms.thumb],
}

/** The form of a hand at the right of the picture, or mirrored at its left. */
export function handClay({ elbow, wrist, points, palm, hand }: Arm, isRight: boolean): Clay {
  const way = unit(points)
  // Towards the thumb, and away from the palm.
  const side = times(unit(cross(palm, way)), isRight ? 1 : -1)
  const back = times(cross(side, way), isRight ? 1 : -1)
  // Places in the hand's own measures, from the wrist: positive `across` is the thumb's side,
  // negative `up` the palm's.
  const at = (along: number, across: number, up = 0): Vec =>
    plus(wrist, plus(plus(times(way, along), times(side, across)), times(back, up)))
  // Starts 1.1 back towards the elbow, so that the wrist runs on into a long sleeve instead of
  // ending at the cuff.
  const root = rod(plus(wrist, times(unit(minus(elbow, wrist)), 1.1)), at(0.4, 0), 0.78, 0.84)
  const middle = pressed(0.5, rod(at(0.7, -0.42), at(1.35, -0.5), 0.66), rod(at(0.7, 0.42), at(1.35, 0.5), 0.66))
  const fingers = [-0.92, -0.31, 0.31, 0.92].map((across, index) => {
    const long = [1.05, 1.35, 1.4, 1.15][index]!
    if (hand === 'open') return rod(at(1.6, across), at(1.7 + long, across * 1.45), 0.38, 0.33)
    // 1 closes the fist and 0.45 lets the fingers hang. The tips show it: in a fist they return to
    // 1.2 along and 1.2 below, while loose ones end at about 2.1 along and 0.6 below.
    const bend = hand === 'thumb' ? 1 : 0.45
    const knuckle = at(1.75 + 0.35 * (1 - bend), across * 0.95, 0.1)
    const joint = at(2.1 + 0.55 * (1 - bend), across * 0.92, -0.75 * bend - 0.1)
    return pressed(
      0.15,
      rod(at(1.35, across * 0.95), knuckle, 0.38),
      rod(knuckle, joint, 0.37),
      rod(joint, at(mix(2.9, 1.2, bend), across * 0.88, -1.1 * bend - 0.1), 0.36, 0.32),
    )
  })
  const thumb =
    hand === 'thumb'
      ? pressed(0.2, rod(at(0.7, 0.7), at(1.25, 1.25), 0.48, 0.44), rod(at(1.25, 1.25), at(1.2, 2.35), 0.42, 0.38))
      : pressed(
          0.2,
          rod(at(0.4, 0.6), at(1, 1.25, -0.1), 0.48, 0.42),
          rod(at(1, 1.25, -0.1), at(1.85, 1.5, -0.25), 0.4, 0.33),
        )
  const whole = pressed(0.3, root, middle, thumb)
  return (x, y, z) => {
    let nearest = Number.POSITIVE_INFINITY
    // Fingers blend with one another by just 0.1, which keeps the grooves between them; the wider
    // 0.22 then softens where they leave the palm.
    for (const finger of fingers) nearest = joined(nearest, finger(x, y, z), 0.1)
    return joined(whole(x, y, z), nearest, 0.22)
  }
}
