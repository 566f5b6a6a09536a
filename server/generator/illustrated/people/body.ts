// Bodies below a head: they stand, sit, ride and reach, in clothes. Feet are at 0 0, and a grown person is 100 tall.
import {
  bell,
  type Clay,
  egg,
  type Look,
  type Place,
  rod,
  type Stuff,
  strand,
  upright,
} from '@server/generator/illustrated/people/clay'
import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { smoothStep } from '@/platform/numbers'

/** Of those who sit in a boat no legs are seen; on the ground they are crossed. */
export type Pose = 'stand' | 'sit' | 'ground' | 'ride' | 'cycle' | 'aboard'
/** From the middle, and up from the ground. */
export type Hand = readonly [x: number, up: number]

export interface Body {
  skin: string
  top: string
  trousers: string
  shoes: string
  skirt?: boolean | 'tutu'
  soft?: boolean
  child?: boolean
  /** Bare below the elbow. */
  short?: boolean
  pattern?: 'stripes' | 'dots'
  pose: Pose
  left: Hand
  right: Hand
  /** With stretched fingers; closed around something otherwise. */
  open?: 'left' | 'right' | 'both'
  points?: boolean
  kick?: number
  runs?: boolean
}

const hipsOf = (pose: Pose): number => (pose === 'stand' ? 38 : pose === 'ground' ? 8 : 0)
export const neckOf = (pose: Pose): number => hipsOf(pose) + 29

const folds = noiseFrom(31)

function cloth(colour: string, pattern?: Body['pattern'], edges: (x: number, y: number) => number = () => 0): Stuff {
  const plain = hex(colour)
  const other = plain[0] + plain[1] + plain[2] > 1.7 ? scaled(plain, 0.62) : mixed(plain, [1, 1, 1], 0.62)
  return {
    frame: upright,
    look: (x, y): Look => {
      const crease = layered(folds, x * 0.16 + y * 0.05, y * 0.11, 2) - 0.5
      const thread = folds(x * 5, y * 5) - 0.5
      const printed =
        pattern === 'stripes'
          ? smoothStep(Math.sin(y * 1.15), 0.35, 0.5)
          : pattern === 'dots'
            ? smoothStep(Math.hypot(((x + (Math.floor(y / 4) % 2) * 2 + 80) % 4) - 2, ((y + 80) % 4) - 2), 1, 0.8)
            : 0
      const seam = edges(x, y)
      const [red, green, blue] = scaled(mixed(plain, other, printed), 1 + thread * 0.07 - seam * 0.22)
      return [red, green, blue, crease * 1.1 - seam * 0.14]
    },
  }
}

const bare = (skin: string): Stuff => {
  const plain = hex(skin)
  const warm = mixed(plain, [0.85, 0.25, 0.18], 0.12)
  return { frame: upright, look: () => [...warm, 0] }
}

/** Rubber below, leather above. */
const shoe = (colour: string, ground: number): Stuff => ({
  frame: upright,
  look: (_, y) => (y - ground < 1.3 ? [0.93, 0.92, 0.9, 0.25] : [...hex(colour), 0]),
})

export function bodyOn(clay: Clay, body: Body): void {
  const { pose, soft, child, top, pattern, skirt, skin } = body
  const hips = hipsOf(pose)
  const neck = hips + 29
  const collar = (x: number, y: number) => Number(Math.abs(Math.hypot(x / 6.4, (y - neck) / 4.6) - 1) < 0.09)
  const shirt = cloth(top, pattern, collar)
  legsOn(clay, body, hips)
  const wide = child ? 0.94 : soft ? 0.92 : 1.06
  rod(clay, shirt, [-7.6 * wide, neck - 6, 0], [7.6 * wide, neck - 6, 0], 5.2, 5.2)
  egg(clay, shirt, [0, neck - 12, 0.4], [11 * wide, 9, 7.8], 3)
  const chest = [neck - 11, 10.4 * wide] as const
  if (skirt && (pose === 'stand' || pose === 'sit')) {
    const isTutu = skirt === 'tutu'
    const low = pose === 'sit' ? hips - 3 : hips - (isTutu ? 3 : 15)
    const flared = cloth(top, pattern, (x, y) => 0.5 * Math.sin(x * 1.1 + y * 0.04) * smoothStep(y, hips + 6, low))
    bell(clay, flared, [chest, [hips + 10, 8.4 * wide], [hips + 3, 11.6], [low, isTutu ? 23 : 17.4]], 0.72, 2)
  } else bell(clay, shirt, [chest, [hips + 9, (soft ? 9 : 10) * wide], [hips - 3, 11 * wide]], child ? 0.84 : 0.78, 2)
  const flesh = bare(skin)
  rod(clay, flesh, [0, neck - 3, 0.5], [0, neck + 6, 0], 4.6, 3.9)
  egg(clay, flesh, [0, neck - 1.8, 2.4], [5.8, 3.4, 4.2], 0.6)
  armsOn(clay, body)
}

function legsOn(clay: Clay, { pose, trousers, shoes, skirt, skin, child, kick, runs }: Body, hips: number): void {
  const [cloths, flesh] = [cloth(trousers), bare(skin)]
  const foot = (x: number, y: number, z = 0, out = 0) => {
    const leather = shoes === skin ? flesh : shoe(shoes, y)
    egg(clay, leather, [x + out, y + 2.6, z + 3], [4.5, 3.4, 7], 0, (_, high) => (high - y) / 0.5)
    egg(clay, leather, [x, y + 4.4, z], [3.8, 4, 4.4], 1)
  }
  const leg = (beads: readonly (readonly [...Place, number])[]) => {
    if (!skirt) return strand(clay, cloths, beads)
    strand(
      clay,
      flesh,
      beads.map(([x, y, z, r]) => [x, y, z, r * 0.68] as const),
    )
    const [[fromX, fromY, fromZ], [x, y, z]] = [beads.at(-2)!, beads.at(-1)!]
    const sock = (share: number): Place => [x + (fromX - x) * share, y + (fromY - y) * share, z + (fromZ - z) * share]
    if (child) rod(clay, cloth('#f6f3ee'), sock(0), sock(0.3), 3, 3.2)
  }
  if (pose === 'aboard') return
  if (pose === 'ride' || pose === 'cycle') {
    const low = pose === 'ride' ? -25 : -35
    leg([
      [0, hips + 3, 0, 5.4],
      [-12, -6, 4, 5.2],
      [-9.5, low + 4, 4, 3.8],
    ])
    foot(-11, low - 5, 3, -2)
    return
  }
  for (const side of [-1, 1]) {
    if (pose === 'ground') {
      leg([
        [side * 5, 7, 2, 5],
        [side * 20, 6, 8, 4.8],
        [side * -2, 3.4, 13 + side, 3.6],
      ])
      foot(side * -6, 0, 12 + side * 2, side * -2)
    } else if (pose === 'sit') {
      // Knees come towards us.
      leg([
        [side * 5, hips + 1, 1, 5.4],
        [side * 7.4, hips - 2.5, 15, 5.4],
        [side * 7.6, -22, 14, 3.9],
      ])
      foot(side * 7.8, -28, 14, side * 0.8)
    } else if (runs && side < 0) {
      // One knee comes up.
      leg([
        [-4.8, hips - 3.5, 0, 5.1],
        [-7, 29, 13, 5],
        [-6.4, 13, 6, 3.9],
      ])
      foot(-6.6, 7, 5, -0.6)
    } else if (side === kick) {
      leg([
        [side * 4.8, hips - 3.5, 0, 5.1],
        [side * 13, 24, 4, 4.6],
        [side * 24, 12, 4, 3.6],
      ])
      egg(clay, shoe(shoes, -99), [side * 27, 10, 6], [6.4, 4, 5])
    } else {
      leg([
        [side * 4.8, hips - 3.5, 0, 5.1],
        [side * 5.6, 21, 1, 4.5],
        [side * 6, 5.5, 0, 3.9],
      ])
      foot(side * 6.2, 0, 0, side * 0.9)
    }
  }
}

/** From the shoulder to a hand, as far as it reaches; elbows point down and out. */
export function armsOn(clay: Clay, body: Body, shown: 'arm' | 'hand' = 'arm', only?: 'left' | 'right'): void {
  const { pose, top, skin, short, pattern, soft, child, open, points } = body
  const neck = neckOf(pose)
  const sleeve = cloth(scaledHex(top, 0.97), pattern === 'stripes' ? pattern : undefined)
  const flesh = bare(skin)
  const slim = soft || child ? 0.9 : 1
  for (const [side, [handX, handY]] of [
    [-1, body.left],
    [1, body.right],
  ] as const) {
    if (only && only !== (side < 0 ? 'left' : 'right')) continue
    const [fromX, fromY] = [side * 10.6, neck - 6.4]
    const [dx, dy] = [handX - fromX, handY - fromY]
    const far = Math.hypot(dx, dy)
    const bone = 15
    const by = Math.min(1, (2 * bone - 0.5) / far)
    const [toX, toY] = [fromX + dx * by, fromY + dy * by]
    const bend = Math.sqrt(Math.max(0, bone ** 2 - ((far * by) / 2) ** 2))
    const [acrossX, acrossY] = [-dy / far, dx / far]
    const out = acrossX * side - acrossY * 1.2 > 0 ? bend : -bend
    // With a hand at the mouth the elbow hangs down.
    const [elbowX, elbowY] =
      far < 20 && dy > -12
        ? [fromX + side * 7, fromY - 12]
        : [(fromX + toX) / 2 + acrossX * out, (fromY + toY) / 2 + acrossY * out]
    const isBefore = Math.abs(toX) < 15 && toY > neck - 34 && toY < neck + 26
    // Hands on knees are in front of them.
    const rests = (pose === 'sit' || pose === 'ground') && toY < hipsOf(pose) + 6
    const [elbowZ, handZ] = rests ? [6, 21] : isBefore ? [7, 14] : [2, 4]
    if (shown === 'arm') {
      rod(clay, sleeve, [fromX, fromY, 0], [elbowX, elbowY, elbowZ], 4.5 * slim, 3.9 * slim, 1)
      const lower = short ? flesh : sleeve
      rod(
        clay,
        lower,
        [elbowX, elbowY, elbowZ],
        [toX, toY, handZ],
        (short ? 2.9 : 3.8) * slim,
        (short ? 2.3 : 3.1) * slim,
        short ? 0 : 1,
      )
    }
    const [wayX, wayY] = unit(toX - elbowX, toY - elbowY)
    const isOpen = open === 'both' || open === (side < 0 ? 'left' : 'right')
    handOn(
      clay,
      flesh,
      [toX, toY, handZ],
      [wayX, wayY],
      side,
      isOpen ? 'open' : points && side < 0 ? 'points' : 'closed',
    )
  }
}

const unit = (x: number, y: number): readonly [number, number] => {
  const far = Math.hypot(x, y) || 1
  return [x / far, y / far]
}
const scaledHex = (code: string, by: number): string =>
  `#${scaled(hex(code), by)
    .map((part) =>
      Math.round(part * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`

function handOn(
  clay: Clay,
  flesh: Stuff,
  [x, y, z]: Place,
  [wayX, wayY]: readonly [number, number],
  side: number,
  kind: 'open' | 'closed' | 'points',
): void {
  // Along the arm, and across it towards the thumb.
  const inner = wayY < 0 ? -side : side
  const at = (along: number, across: number, near: number): Place => [
    x + wayX * along + inner * Math.abs(wayY) * across,
    y + wayY * along + (Math.abs(wayY) < 0.7 ? across * 0.8 : 0),
    z + near,
  ]
  rod(clay, flesh, at(0, 0, 0), at(2.6, 0, 0.6), 2.5, 2.9, 0.8)
  if (kind === 'open') {
    for (const [index, long] of [3.4, 4.2, 4, 3].entries()) {
      const across = 2.1 - index * 1.35
      strand(clay, flesh, [
        [...at(3.4, across * 0.8, 0.4), 1.05],
        [...at(4.4 + long * 0.5, across, 0.9), 0.95],
        [...at(4 + long, across * 0.95, 0.5), 0.8],
      ])
    }
    rod(clay, flesh, at(0.8, 2, 1), at(3.4, 3.9, 1.8), 1.2, 0.95, 0.5)
    return
  }
  for (let finger = 0; finger < 4; finger++) {
    const along = 1.2 + finger * 1.3
    if (kind === 'points' && finger === 3) rod(clay, flesh, at(3.4, 1, 1), at(9.6, 1, 1), 1.15, 0.9, 0.4)
    else rod(clay, flesh, at(along, -1.7, 2), at(along, 1.5, 2.2), 1.15, 1.1, 0.2)
  }
  rod(clay, flesh, at(0.4, 2.4, 1.4), at(3, 2.2, 3), 1.2, 1, 0.4)
}
