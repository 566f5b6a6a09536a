// Cats and dogs with soft bodies, large heads and a coat of fur. Their feet are at 0 0, like those of people.
import {
  type Clay,
  egg,
  type Frame,
  type Look,
  type Place,
  rod,
  type Stuff,
  smoothed,
  strand,
  turnedFrame,
  upright,
} from '@server/generator/illustrated/people/clay'
import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { smoothStep } from '@/platform/numbers'

/** Plain data, so that a drawing can carry it. */
export interface Pet {
  pet: 'cat' | 'dog' | 'rabbit'
  /** A shepherd's ears stand up. */
  hangs?: boolean
  pose: 'sit' | 'stand' | 'run' | 'curl'
  fur: string
  /** Chest, muzzle and paws. */
  light: string
  eyes: string
  striped?: boolean
  sad?: boolean
  /** Nothing hangs out of a cup or a basket. */
  hasTail?: boolean
}

/** Left, top, right and bottom of the room that it takes. */
export const roomOf: Readonly<Record<Pet['pose'], readonly [number, number, number, number]>> = {
  sit: [-22, 52, 24, -3],
  stand: [-30, 52, 34, -3],
  run: [-30, 52, 34, -3],
  curl: [-28, 36, 28, -5],
}

const wisps = noiseFrom(37)

interface Coat {
  /** 1 where the light fur is. */
  light(x: number, y: number, z: number): number
  /** Runs through the stripes. */
  bands(x: number, y: number, z: number): number
}

function coated({ fur, light, striped }: Pet, frame: Frame, { light: isLight, bands }: Coat): Stuff {
  const [main, pale] = [hex(fur), hex(light)]
  const dark = mixed(scaled(main, 0.58), [0.3, 0.16, 0.1], 0.2)
  const { size } = frame
  return {
    frame,
    look: (x, y, z): Look => {
      const [across, along] = [x * size, y * size]
      const hair = wisps(across * 2.1 + 90, along * 0.6 + z * size * 0.3) - 0.5
      const tuft = wisps(across * 0.5 + 30, along * 0.24 + 50) - 0.5
      const band = striped ? smoothStep(Math.sin(bands(x, y, z) + tuft * 1.6), 0.3, 0.8) : 0
      const colour = mixed(mixed(main, dark, band * 0.72), pale, smoothStep(isLight(x, y, z) + tuft * 0.5, 0.35, 0.65))
      return [...scaled(colour, 1 + hair * 0.26 + tuft * 0.12), (hair * 0.16 + tuft * 0.3) / size]
    },
  }
}

const plain = (frame: Frame, colour: Colour): Stuff => ({ frame, look: () => [...colour, 0] })
const both = (draw: (side: number) => void) => [-1, 1].forEach(draw)

export function petOn(clay: Clay, pet: Pet): void {
  if (pet.pose === 'sit') {
    sittingOn(clay, pet)
    headOn(clay, turnedFrame([0, 27.5, 4], 10, -0.22, 0, 0.05), pet)
  } else if (pet.pose !== 'curl') {
    standingOn(clay, pet)
    headOn(clay, turnedFrame([-14, 28, 7], 9.6, -0.45, 0, 0.04), pet)
  } else {
    curledOn(clay, pet)
    headOn(clay, turnedFrame([-11, 9.5, 10], 9.6, -0.1, -0.1, 0.14), pet)
  }
}

function sittingOn(clay: Clay, pet: Pet): void {
  const coat = coated(pet, upright, {
    light: (x, y, z) =>
      Math.max(
        smoothStep(Math.abs(x) + Math.abs(y - 17) * 0.35, 6, 3) * Number(z > 2),
        smoothStep(y, 4.4, 2.6) * Number(z > 4),
      ),
    bands: (x, y) => y * 1.15 - Math.abs(x) * 0.25,
  })
  const tail = coated(pet, upright, {
    light: (x, _, z) => smoothStep(z - x * 0.4, 6.5, 8),
    bands: (x, _, z) => (x + z) * 0.9,
  })
  if (pet.pet === 'rabbit') egg(clay, plain(upright, [0.97, 0.96, 0.94]), [11.5, 6, -5], 4)
  else if (pet.hasTail)
    strand(clay, tail, [
      [7, 4, -7, 2.6],
      [14, 3.4, -4, 2.7],
      [16.5, 3, 3, 2.7],
      [12, 2.6, 9.5, 2.6],
      [5.5, 2.3, 12, 2],
    ])
  egg(clay, coat, [0, 10.5, -1], [10, 10, 9], 2.4)
  egg(clay, coat, [0, 17, 1], [7.2, 8.5, 7], 4)
  both((side) => {
    egg(clay, coat, [side * 7.6, 6.2, 3], [4.6, 6, 6.4], 1.6)
    egg(clay, coat, [side * 8, 1.9, 8], [3, 2, 3.6], 0.8)
    rod(clay, coat, [side * 3.5, 15, 6.4], [side * 3.2, 3, 8.4], 2.9, 2.3, 1.4)
    egg(clay, coat, [side * 3.3, 1.9, 9.8], [2.8, 2, 3.2], 0.8)
  })
  smoothed(clay, coat, 0.25)
}

type Spot = readonly [x: number, y: number]
/** Hips, knees and feet. */
const legsFor: Readonly<
  Record<'stand' | 'run', { far: readonly (readonly [number, Spot])[]; near: readonly (readonly [Spot, Spot, Spot])[] }>
> = {
  stand: {
    far: [
      [-7.5, [-8.7, 1.8]],
      [9, [10.2, 1.8]],
    ],
    near: [
      [
        [-11.5, 15],
        [-11.8, 8],
        [-11.8, 1.8],
      ],
      [
        [13, 13],
        [15.6, 7.5],
        [14.6, 1.8],
      ],
    ],
  },
  run: {
    far: [
      [-8, [-13, 3]],
      [9, [14, 2.6]],
    ],
    near: [
      [
        [-12, 16],
        [-18, 12],
        [-22.5, 7.5],
      ],
      [
        [13, 14],
        [19.5, 10],
        [24, 5],
      ],
    ],
  },
}

function standingOn(clay: Clay, pet: Pet): void {
  const coat = coated(pet, upright, {
    light: (x, y, z) =>
      Math.max(smoothStep(y, 4.6, 2.8), smoothStep(Math.hypot(x + 13, y - 18), 5.5, 3) * Number(z > 4)),
    bands: (x, y) => x * 0.95 + y * 0.12,
  })
  const tail = { ...coat }
  const long = pet.pet === 'cat' ? 1 : 0.72
  if (pet.pet === 'rabbit') egg(clay, plain(upright, [0.97, 0.96, 0.94]), [18.5, 21, -2], 4)
  else
    strand(clay, tail, [
      [14, 21, -1, 2.4],
      [14 + 6 * long, 23, -1, 2.3],
      [14 + 9.5 * long, 21 + 9 * long, -1, 2.2],
      [14 + 8 * long, 21 + 15 * long, 0, 2],
      [14 + 10.5 * long, 21 + 20 * long, 0, 1.4],
    ])
  const far = { ...coat }
  const legs = legsFor[pet.pose === 'run' ? 'run' : 'stand']
  for (const [hip, foot] of legs.far) {
    rod(clay, far, [hip, 15, -3], [foot[0], foot[1] + 1.2, -3], 2.8, 1.9)
    egg(clay, far, [foot[0] - 1, foot[1], -3], [2.8, 1.9, 2.6], 0.5)
  }
  strand(clay, coat, [
    [-10.5, 20.5, 1, 6.6],
    [-4, 19.6, 0, 6.5],
    [4, 20, 0, 6.1],
    [11, 19.6, 0, 6.6],
  ])
  egg(clay, coat, [-11, 18.5, 3], [5, 6.5, 5], 1.2)
  egg(clay, coat, [12, 16.5, 3], [4.8, 7, 5], 1.2)
  for (const [hip, knee, foot] of legs.near) {
    rod(clay, coat, [...hip, 5], [...knee, 5.6], 3, 2, 0.6)
    rod(clay, coat, [...knee, 5.6], [foot[0], foot[1] + 0.6, 6], 2, 1.8, 0.3)
    egg(clay, coat, [foot[0] - 1.4, foot[1], 6.6], [2.9, 1.9, 2.8], 0.5)
  }
  smoothed(clay, coat, 0.35)
}

function curledOn(clay: Clay, pet: Pet): void {
  const coat = coated(pet, upright, { light: () => 0, bands: (x, y) => Math.atan2(y - 4, x - 2) * 9 })
  const tail = coated(pet, upright, { light: (x) => smoothStep(x, -1, -4), bands: (x) => x * 0.9 })
  egg(clay, coat, [3, 9, -2], [19, 9.5, 11], 1)
  egg(clay, coat, [13, 7.4, 2], [9, 7.5, 8], 2)
  smoothed(clay, coat, 0.25)
  strand(clay, tail, [
    [21, 5, 2, 2.8],
    [17, 2.6, 10, 2.9],
    [8, 2.2, 13, 2.8],
    [-1, 2.1, 14.5, 2.5],
    [-6, 2.2, 15, 1.8],
  ])
}

/** Its size is half the width of the skull. */
function headOn(clay: Clay, frame: Frame, pet: Pet): void {
  const isCat = pet.pet !== 'dog'
  const coat = coated(pet, frame, {
    light: (x, y, z) =>
      z < 0.3
        ? 0
        : smoothStep(Math.hypot(x / 0.52, (y + 0.42) / 0.34), 1.15, 0.85) +
          smoothStep(Math.abs(x), 0.1, 0.04) * Number(!isCat && y > -0.3 && y < 0.7),
    bands: (x, y) => (y > 0.3 ? Math.abs(x) * 17 + 1.4 : Math.abs(x) > 0.62 ? y * 17 : 4.7),
  })
  if (!pet.hangs) both((side) => (pet.pet === 'rabbit' ? longEarOn : earOn)(clay, frame, coat, side))
  egg(clay, coat, [0, 0.1, -0.05], [1, 0.83, 0.84])
  both((side) => {
    egg(clay, coat, [side * 0.5, -0.27, 0.14], [0.52, 0.42, 0.56], 0.2)
    const [wide, out] = isCat ? [0.21, 0.74] : [0.25, 0.9]
    egg(clay, coat, [side * 0.15, -0.4, out], [wide, 0.17, 0.2], 0.1)
  })
  if (!isCat) rod(clay, coat, [0, -0.22, 0.6], [0, -0.3, 0.95], 0.32, 0.24, 0.15)
  egg(clay, coat, [0, -0.58, isCat ? 0.62 : 0.72], [0.2, 0.13, 0.2], 0.1)
  smoothed(clay, coat, 0.02 * frame.size)
  if (pet.hangs) both((side) => floppyOn(clay, coat, side))
  both((side) => eyeOn(clay, frame, pet, coat, side))
  const nose = plain(frame, isCat ? [0.86, 0.45, 0.45] : [0.13, 0.1, 0.11])
  const out = isCat ? 0.93 : 1.16
  egg(clay, nose, [0, -0.27, out], isCat ? [0.1, 0.065, 0.06] : [0.16, 0.11, 0.1])
  const mouth = isCat ? 0.95 : 1.1
  const lip = plain(frame, [0.33, 0.18, 0.17])
  both((side) =>
    strand(clay, lip, [
      [0, -0.38, mouth - 0.01, 0.015],
      [0.05 * side, -0.45, mouth, 0.016],
      [0.17 * side, -0.46, mouth + 0.01, 0.016],
      [0.3 * side, pet.sad ? -0.56 : -0.34, mouth - (pet.sad ? 0.09 : 0.045), 0.012],
    ]),
  )
  if (isCat) both((side) => whiskersOn(clay, frame, side))
}

function earOn(clay: Clay, frame: Frame, coat: Stuff, side: number): void {
  const inner = plain(frame, [0.93, 0.66, 0.62])
  rod(clay, coat, [side * 0.54, 0.5, -0.1], [side * 0.8, 1.16, -0.12], 0.38, 0.07, 0.05)
  rod(clay, inner, [side * 0.57, 0.58, 0.12], [side * 0.77, 1.02, 0], 0.22, 0.04)
}

function longEarOn(clay: Clay, frame: Frame, coat: Stuff, side: number): void {
  const ear = [
    [side * 0.3, 0.7, -0.05, 0.17],
    [side * 0.4, 1.3, -0.1, 0.24],
    [side * 0.56, 1.95, -0.2, 0.1],
  ] as const
  strand(clay, coat, ear)
  strand(
    clay,
    plain(frame, [0.95, 0.7, 0.68]),
    ear.map(([x, y, z, r]) => [x, y + 0.05, z + r * 0.6, r * 0.6] as const),
  )
}

function floppyOn(clay: Clay, coat: Stuff, side: number): void {
  const ear = { ...coat }
  strand(clay, ear, [
    [side * 0.66, 0.68, 0.1, 0.12],
    [side * 0.92, 0.5, 0.16, 0.17],
    [side * 1.06, 0.08, 0.2, 0.23],
    [side * 1.06, -0.3, 0.24, 0.2],
  ])
}

function whiskersOn(clay: Clay, frame: Frame, side: number): void {
  const white = plain(frame, [0.97, 0.96, 0.94])
  for (const drop of [0.1, -0.02, -0.14])
    strand(clay, white, [
      [side * 0.28, -0.38 + drop * 0.4, 0.84, 0.009],
      [side * 0.75, -0.33 + drop * 0.9, 0.8, 0.008],
      [side * 1.22, -0.42 + drop * 1.7, 0.62, 0.004],
    ])
}

function eyeOn(clay: Clay, frame: Frame, { pet, pose, eyes }: Pet, coat: Stuff, side: number): void {
  const iris = hex(eyes)
  const at = pet === 'cat' ? 0.42 : 0.4
  const place: Place = [side * at, 0.04, 0.5]
  const lash: Colour = [0.12, 0.08, 0.08]
  const round = pet === 'cat' ? 0.235 : 0.19
  const look = (x: number, y: number, z: number): Look => {
    const [u, v] = [(x - side * at) * side, y - 0.04]
    const [red, green, blue] = coat.look(x, y, z)
    if (pose === 'curl') {
      const lid = smoothStep(Math.abs(v + 0.07 - u * u * 2.4), 0.028, 0.014) * smoothStep(Math.abs(u), 0.2, 0.17)
      return [...mixed([red, green, blue], lash, lid), 0]
    }
    const away = Math.hypot(u * 0.96, v - u * 0.16)
    const gloss = Math.max(
      smoothStep(Math.hypot(x - side * at + 0.075, v - 0.085), 0.066, 0.05),
      0.6 * smoothStep(Math.hypot(x - side * at - 0.07, v + 0.08), 0.034, 0.022),
    )
    const pupil = pet === 'cat' ? Math.hypot(u / 0.115, v / 0.155) : away / 0.12
    const depth = mixed(scaled(iris, 1.12), scaled(iris, 0.62), smoothStep(v, -0.1, 0.2))
    const inside = mixed([0.03, 0.02, 0.03], depth, smoothStep(pupil, 0.94, 1.08))
    const rimmed = mixed(inside, lash, smoothStep(away, round - 0.035, round - 0.015))
    const shone = mixed(rimmed, [1.2, 1.2, 1.2], gloss)
    return [...mixed(shone, [red, green, blue], smoothStep(away, round - 0.004, round + 0.012)), 0]
  }
  egg(clay, { frame, look }, place, [0.28, 0.27, pose === 'curl' ? 0.3 : 0.35], 0.03)
}
