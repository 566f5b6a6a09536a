/*
 * Cuts fine creases into the skin of one face as a relief, 0 where the skin is flat and negative
 * in the valleys. Guides set around the landmarks say which way lines run and how strong they are;
 * creaseFlow blends them into one direction and strength per pixel, and fineCreases lets noise
 * follow that direction and carves where it comes near 0. No age goes in and the noise seeds are
 * fixed, so strength by age is left to whoever uses the relief.
 */
import { drawnNoise, type Flow } from '@server/generator/faces/strands'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'

/**
 * Angles are in radians with y pointing down, and half a turn more means the same line. Point and
 * reach are in pixels.
 */
interface Guide {
  point: Point
  angle: number
  reach: number
  amount: number
}

/** Which way fine lines run at many places of the face, and how strong they get there. */
function guidesOf(face: FaceStudy): Guide[] {
  const guides: Guide[] = []
  // The tilt of the head in the picture, added to each angle, so that the numbers below hold for
  // an upright head.
  const lean = Math.atan2(face.right.y, face.right.x)
  const add = (point: Point, angle: number, reach: number, amount: number) =>
    guides.push({ point, angle: angle + lean, reach: reach * face.size, amount })
  const mid = (one: number, other: number, share: number): Point => {
    const [a, b] = [face.at(one), face.at(other)]
    return { x: a.x + (b.x - a.x) * share, y: a.y + (b.y - a.y) * share }
  }
  for (const [low, high, turn] of [
    [63, 103, -0.25],
    [105, 67, -0.12],
    [66, 109, 0.08],
    [9, 10, 0],
    [296, 338, -0.08],
    [334, 297, 0.12],
    [293, 332, 0.25],
  ] as const)
    for (const share of [0.25, 0.6, 0.95]) add(mid(low, high, share), turn, 0.06, 0.42)
  add(face.from(9, 0, 0.01), Math.PI / 2, 0.035, 0.5)
  for (const side of [-1, 1]) {
    const of = (one: number, other: number) => (side < 0 ? one : other)
    const outer = of(33, 263)
    // Seven rays fan out from -0.9 to 1.02, and their strength falls from 1.45 over 1.2 to 0.95.
    // Mirroring negates only the cosine, which as a line is the negative angle.
    for (let ray = 0; ray < 7; ray++) {
      const angle = -0.9 + ray * 0.32
      for (const far of [0.05, 0.1, 0.15])
        add(face.from(outer, side * Math.cos(angle) * far, Math.sin(angle) * far), side * angle, 0.03, 1.7 - far * 5)
    }
    // Below the eye they follow the lid and lean outwards.
    for (const [index, turn] of [
      [of(153, 380), 0.05],
      [of(145, 374), 0.12],
      [of(163, 390), 0.3],
    ] as const)
      for (const down of [0.035, 0.075]) add(face.from(index, 0, down), side * turn, 0.035, 0.6)
    // On the cheek they are bows around the mouth.
    for (const [index, turn] of [
      [of(50, 280), 1.15],
      [of(205, 425), 1.25],
      [of(187, 411), 1.4],
      [of(213, 433), 1.6],
      [of(147, 376), 1.35],
      [of(123, 352), 1.05],
      [of(135, 364), 1.75],
      [of(58, 288), 1.5],
    ] as const)
      add(face.at(index), -side * turn, 0.07, 0.26)
    add(face.at(of(210, 430)), side * 1.75, 0.05, 0.2)
    add(face.at(of(129, 358)), -side * 1.1, 0.03, 0.1)
  }
  const rim = [61, 40, 39, 37, 0, 267, 269, 270, 291]
  // The fifth of these nine points gets an upright line; each step away tilts it by 0.09, up to
  // 0.36 at both ends.
  for (const [at, index] of rim.entries()) add(face.from(index, 0, -0.03), Math.PI / 2 + (at - 4) * 0.09, 0.026, 0.3)
  for (const [at, index] of [91, 84, 17, 314, 321].entries())
    add(face.from(index, 0, 0.025), Math.PI / 2 - (at - 2) * 0.12, 0.024, 0.25)
  add(face.at(199), 0, 0.05, 0.35)
  // Hardly any strength over a wide reach: this pulls the weighted mean down, so that creases fade
  // around it.
  add(face.at(4), 0, 0.07, 0.02)
  add(face.at(6), 0, 0.035, 0.3)
  // The throat.
  for (const across of [-0.2, 0, 0.2])
    for (const down of [0.12, 0.3]) add(face.from(152, across, down), across * 0.6, 0.12, 0.4)
  return guides
}

interface Creases {
  flow: Flow
  amount: Values
}

function creaseFlow(face: FaceStudy, width: number, height: number): Creases {
  const guides = guidesOf(face)
  const step = 6
  const flow: Flow = { across: new Float32Array(width * height), down: new Float32Array(width * height) }
  const amount = new Float32Array(width * height)
  for (let top = 0; top < height; top += step)
    for (let left = 0; left < width; left += step) {
      // The tiny starting values keep the angle and the division defined where no guide reaches;
      // strength goes to 0 there.
      let [c, s, weight, strength] = [1e-9, 0, 1e-5, 0]
      for (const { point, angle, reach, amount: own } of guides) {
        const share = Math.exp(-((left - point.x) ** 2 + (top - point.y) ** 2) / (2 * reach * reach))
        // Doubled angles make opposite ways count as one. Lines at 0.1 and π - 0.1 blend to a
        // level one, while their plain mean would stand upright.
        c += Math.cos(2 * angle) * share
        s += Math.sin(2 * angle) * share
        weight += share
        strength += own * share
      }
      const angle = Math.atan2(s, c) / 2
      // Strength fades twice: far from the guides, where a weight of 0.2 leaves 0.4 of it, and
      // where guides disagree, as two equal ones at right angles cancel out.
      const [dx, dy, own] = [
        Math.cos(angle),
        Math.sin(angle),
        (strength / weight) * Math.min(1, weight * 2) * Math.min(1, Math.hypot(c, s) / weight),
      ]
      for (let y = top; y < Math.min(height, top + step); y++)
        for (let x = left; x < Math.min(width, left + step); x++) {
          const at = y * width + x
          flow.across[at] = dx
          flow.down[at] = dy
          amount[at] = own
        }
    }
  return { flow, amount }
}

/** Where and how the skin of this face creases, whatever age it gets: below 0 in each fine valley. */
export function creasesOf({ picture: { width, height } }: Study, face: FaceStudy, skin: Values): Values {
  return fineCreases(face, width, height, skin, creaseFlow(face, width, height))
}

/** The same lines come on one person at every age. */
const seed = 7

/** Thin valleys between soft cushions, in shares of the face's size. */
function fineCreases(face: FaceStudy, width: number, height: number, mask: Values, { flow, amount }: Creases): Values {
  const relief = new Float32Array(width * height)
  for (const [grain, length, deep, sharp] of [
    [0.0105, 0.13, 0.0025, 0.3],
    [0.0062, 0.08, 0.0011, 0.3],
    [0.0034, 0.034, 0.0006, 0.4],
    [0.0018, 0.012, 0.0004, 0.6],
  ] as const) {
    const noise = drawnNoise(flow, width, height, mask, {
      thick: grain * face.size,
      long: length * face.size,
      seed: seed + Math.round(grain * 1e5),
    })
    // Noise of 0 cuts the full depth, and noise as large as `sharp` still 37% of it. The mask only
    // chooses pixels here and does not soften the edge.
    for (let at = 0; at < relief.length; at++)
      if (mask[at]! > 0.004) relief[at]! -= Math.exp(-Math.abs(noise[at]!) / sharp) * deep * amount[at]!
  }
  return relief
}
