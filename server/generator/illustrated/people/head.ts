// Heads as animated films have them: large eyes, soft cheeks and a small nose. The middle of the eyes is at 0 0.
import {
  type Clay,
  egg,
  type Frame,
  type Look,
  rod,
  type Stuff,
  smoothed,
  strand,
} from '@server/generator/illustrated/people/clay'
import type { Face } from '@server/generator/illustrated/people/face'
import { hairOn } from '@server/generator/illustrated/people/hair'
import { wornOn } from '@server/generator/illustrated/people/worn'
import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { clamp, smoothStep } from '@/platform/numbers'

const look = ([red, green, blue]: Colour, rise = 0): Look => [red, green, blue, rise]
/** 1 on a line, 0 beside it. */
const line = (away: number, half: number, soft = 0.012) => smoothStep(Math.abs(away), half + soft, half)

export function headOn(clay: Clay, frame: Frame, face: Face): void {
  const { soft, child, old } = face
  const skin: Stuff = { frame, look: skinOf(face) }
  const wide = child ? 1.06 : soft ? 0.97 : 1
  egg(clay, skin, [0, 0.2, -0.05], [0.84 * wide, 0.84, 0.88])
  egg(clay, skin, [0, -0.36, 0.1], [(soft ? 0.58 : 0.64) * wide, child ? 0.5 : 0.56, 0.66], 0.3)
  for (const side of [-1, 1]) {
    egg(clay, skin, [side * 0.32 * wide, -0.27, 0.27], child ? 0.36 : 0.32, 0.34)
    egg(clay, skin, [side * 0.84 * wide, -0.06, -0.06], [0.13, 0.21, 0.12], 0.05)
  }
  egg(clay, skin, [0, child ? -0.7 : -0.8, 0.42], [soft || child ? 0.16 : 0.24, 0.13, 0.16], 0.3)
  const tip = child ? 0.1 : old ? 0.135 : soft ? 0.1 : 0.125
  if (!child) rod(clay, skin, [0, 0.12, 0.7], [0, -0.2, 0.82], 0.07, tip * 0.75, 0.12)
  egg(clay, skin, [0, -0.25, 0.86], [tip, tip * 0.85, tip * 1.1], 0.07)
  for (const side of [-1, 1]) egg(clay, skin, [side * tip * 0.75, -0.28, 0.82], tip * 0.55, 0.05)
  smoothed(clay, skin, 0.045 * frame.size)
  for (const side of [-1, 1]) {
    const size = child ? 0.3 : 0.27
    egg(
      clay,
      { frame, look: eyeOf(face, side) },
      [side * eyeAt, 0.01, 0.54 - (size - 0.27)],
      [size * 0.95, size * 0.74, size],
      0.05,
    )
  }
  if (!/scarf|turban/.test(face.wears ?? '')) hairOn(clay, frame, face)
  if (face.wears) wornOn(clay, frame, face)
  if (face.glasses) glassesOn(clay, frame, face.glasses)
}

function glassesOn(clay: Clay, frame: Frame, kind: 'clear' | 'dark'): void {
  const rim: Stuff = { frame, look: () => [0.2, 0.13, 0.12, 0] }
  for (const side of [-1, 1]) {
    const ring = Array.from({ length: 15 }, (_, one) => {
      const turn = (one / 14) * 2 * Math.PI
      const x = eyeAt + 0.245 * Math.cos(turn)
      return [side * x, -0.02 + 0.215 * Math.sin(turn), 1 - x * x * 0.42, 0.022] as const
    })
    strand(clay, rim, ring)
    if (kind === 'dark')
      egg(
        clay,
        { frame, look: (_, y) => [0.07, 0.08 + y * 0.12, 0.12 + y * 0.2, 0] },
        [side * eyeAt, -0.02, 0.9],
        [0.25, 0.22, 0.07],
      )
    strand(clay, rim, [
      [side * 0.55, 0.04, 0.87, 0.02],
      [side * 0.86, 0.06, 0.3, 0.02],
      [side * 0.9, 0.04, 0, 0.02],
    ])
  }
  rod(clay, rim, [-0.07, 0.02, 1], [0.07, 0.02, 1], 0.022)
}

const eyeAt = 0.31

/** Lids in the colour of skin, and the eye between them. */
function eyeOf({ skin, eyes, child, soft, sleeps, mood, gaze = 0, looksDown }: Face, side: number): Stuff['look'] {
  const [lid, iris] = [hex(skin), hex(eyes)]
  const lash: Colour = [0.13, 0.09, 0.09]
  const [half, high, low] = child ? [0.205, 0.175, 0.145] : soft ? [0.2, 0.15, 0.12] : [0.185, 0.125, 0.105]
  const open = sleeps ? 0 : mood === 'laughing' ? 0.62 : mood === 'surprised' ? 1.2 : mood === 'angry' ? 0.8 : 1
  const round = child ? 0.125 : 0.108
  return (x, y) => {
    const [u, v] = [(x - side * eyeAt) * side, y]
    const bow = Math.max(0, 1 - (u / half) ** 2)
    // The outer corner lies higher.
    const lift = u * 0.1
    const [upper, under] = [lift + high * open * bow ** 0.8, lift - low * (sleeps ? 0.6 : open) * bow ** 0.9]
    if (sleeps) return look(mixed(lid, lash, line(v - under, 0.014) * Number(Math.abs(u) < half)), 0.01)
    const isOpen = smoothStep(v, under - 0.008, under + 0.008) * smoothStep(v, upper + 0.008, upper - 0.008)
    const thick = (soft ? 0.026 : 0.016) + Math.max(0, u) * (soft ? 0.09 : 0.03)
    const lashes = line(v - upper - thick * 0.5, thick * 0.5) * smoothStep(Math.abs(u), half + 0.03, half - 0.01)
    const skinned = mixed(scaled(lid, v > upper ? 0.95 : 0.98), lash, lashes)
    if (!isOpen) return look(skinned, 0.012)
    // Eyes that look down would squint, as their outer corners lie higher.
    const [aside, up] = looksDown ? [side * 0.022, -0.018] : [0, 0.012]
    const [gx, gy] = [x - side * eyeAt - gaze * 0.035 - aside, y - up]
    const away = Math.hypot(gx, gy)
    const white: Colour = [0.97, 0.96, 0.95]
    const ring = scaled(iris, 0.42)
    const inner = mixed(scaled(iris, 0.8 + clamp(-gy / round) * 0.75), ring, smoothStep(away, round * 0.7, round))
    let colour = mixed(inner, white, smoothStep(away, round - 0.006, round + 0.008))
    colour = mixed([0.03, 0.02, 0.03], colour, smoothStep(away, round * 0.48, round * 0.56))
    colour = scaled(colour, 1 - 0.4 * smoothStep(v, upper - 0.06, upper))
    const shine = Math.max(
      smoothStep(Math.hypot(gx + 0.04, gy - 0.045), 0.036, 0.026),
      0.6 * smoothStep(Math.hypot(gx - 0.04, gy + 0.045), 0.02, 0.012),
    )
    return look(mixed(skinned, mixed(colour, [1.25, 1.25, 1.25], shine), isOpen))
  }
}

const grain = noiseFrom(11)

function skinOf(face: Face): Stuff['look'] {
  const { skin, hair, soft, child, old, freckles, beard, mood } = face
  const plain = hex(skin)
  const warm = mixed(plain, [0.85, 0.25, 0.18], 0.34)
  const deep = mixed(scaled(plain, 0.62), [0.45, 0.12, 0.1], 0.3)
  const brow = scaled(hex(hair), old ? 0.85 : 0.72)
  const lips = mixed(plain, [0.74, 0.2, 0.24], soft && !child ? 0.55 : 0.22)
  const mouth = mouthOf(face)
  const tilt = { sad: 0.35, angry: -0.45, surprised: 0.05, laughing: 0.05, none: 0 }[mood ?? 'none']
  const browHigh = (child ? 0.31 : 0.27) + (mood === 'surprised' ? 0.09 : mood === 'angry' ? -0.03 : 0)
  return (x, y, z) => {
    if (z < 0.1) return look(mixed(plain, warm, Math.abs(x) > 0.76 ? 0.5 : 0))
    const aside = Math.abs(x)
    let [colour, rise] = [plain, 0]
    const blush = Math.exp(-(((aside - 0.42) / 0.17) ** 2) - ((y + 0.27) / 0.13) ** 2)
    const nose = Math.exp(-((x / 0.13) ** 2) - ((y + 0.25) / 0.1) ** 2)
    colour = mixed(colour, warm, blush * (soft || child ? 0.75 : 0.4) + nose * 0.35)
    // Eyes lie a little in the shade.
    colour = scaled(colour, 1 - 0.1 * Math.exp(-(((aside - eyeAt) / 0.2) ** 2) - ((y - 0.1) / 0.14) ** 2))
    if (freckles && y < 0 && y > -0.42) {
      const spot = grain(x * 34, y * 34) * Math.exp(-(((y + 0.17) / 0.13) ** 2))
      colour = mixed(colour, mixed(plain, [0.5, 0.22, 0.1], 0.6), smoothStep(spot, 0.55, 0.68))
    }
    if (beard === 'stubble') {
      const low = smoothStep(y, -0.2, -0.42) * smoothStep(aside, 0.1, 0.2) + smoothStep(y, -0.36, -0.44)
      colour = mixed(colour, hex(hair), clamp(low) * 0.22)
    }
    if (old) {
      const lines = Math.max(
        line(y - 0.5 - x * x * 0.12, 0.006) * smoothStep(aside, 0.34, 0.2),
        line(y - 0.6 - x * x * 0.1, 0.006) * smoothStep(aside, 0.28, 0.14),
        line(aside - 0.2 - (-0.26 - y) * 0.62, 0.008) * smoothStep(y, -0.52, -0.42) * smoothStep(y, -0.26, -0.34),
        line(y + 0.19 + (aside - eyeAt) ** 2 * -1.2, 0.007) * smoothStep(Math.abs(aside - eyeAt), 0.17, 0.1),
      )
      colour = mixed(colour, deep, lines * 0.34)
      rise -= lines * 0.012
    }
    const along = (aside - 0.31) / 0.18
    const browY = browHigh + 0.05 * (1 - along * along) - along * (0.008 + tilt * 0.16) - tilt * 0.02
    const thick = (soft || child ? 0.02 : 0.033) * (1 - 0.45 * clamp(along))
    const hairy = line(y - browY, thick) * smoothStep(Math.abs(along), 1.05, 0.9)
    colour = mixed(colour, scaled(brow, 0.85 + 0.3 * grain(x * 90, y * 20)), hairy)
    rise += hairy * 0.02
    if (y < -0.3 && aside < 0.4) {
      const [part, by, down] = mouth(x, y)
      const tones = {
        lip: lips,
        line: deep,
        dark: [0.3, 0.07, 0.08],
        teeth: [0.97, 0.95, 0.92],
        tongue: [0.8, 0.32, 0.33],
      }
      if (part) colour = mixed(colour, tones[part] as Colour, by)
      rise += down
    }
    return look(colour, rise)
  }
}

type Mouth = (
  x: number,
  y: number,
) => readonly [part: '' | 'lip' | 'line' | 'dark' | 'teeth' | 'tongue', by: number, rise: number]

/** Who smiles shows the upper teeth. */
function mouthOf({ mood, soft, child, smile, sleeps }: Face): Mouth {
  const middle = child ? -0.5 : -0.53
  if (mood === 'surprised')
    return (x, y) => {
      const away = Math.hypot(x / 0.075, (y - middle + 0.02) / 0.1)
      return away < 1 ? ['dark', smoothStep(away, 1, 0.9), -0.03] : ['lip', smoothStep(away, 1.35, 1.15), 0.01]
    }
  const half = mood === 'laughing' ? 0.26 : child ? 0.19 : 0.22
  const bend = mood === 'sad' ? -0.09 : mood === 'angry' ? -0.03 : 0.075
  const isOpen = mood === 'laughing' || (!mood && !sleeps && smile)
  const deep = mood === 'laughing' ? 0.2 : 0.12
  return (x, y) => {
    const at = (x / half) ** 2
    const upper = middle + bend * at - 0.012 * Math.exp(-((x / 0.04) ** 2))
    if (at > 1.15) return ['', 0, 0]
    const round = Math.sqrt(Math.max(0, 1 - at))
    if (isOpen) {
      const lower = upper - deep * round
      const inside = smoothStep(y, upper + 0.008, upper - 0.008) * smoothStep(y, lower - 0.008, lower + 0.008)
      if (inside > 0.02) {
        if (y > middle - deep * 0.36 + bend * at * 0.6) return ['teeth', inside, -0.015]
        return [Math.hypot(x / 0.1, (y - lower) / 0.05) < 1 ? 'tongue' : 'dark', inside, -0.04]
      }
      const lip = line(y - upper, soft ? 0.026 : 0.012) + line(y - lower, soft ? 0.034 : 0.016)
      return ['lip', clamp(lip) * smoothStep(at, 1.12, 0.98), clamp(lip) * 0.015]
    }
    if (at >= 1) return ['', 0, 0]
    const away = y - upper
    const seam = line(away, 0.007) * smoothStep(at, 1.1, 0.95)
    if (seam > 0.4) return ['line', seam, -0.01]
    const full = away > 0 ? 0.034 * round * (1 - 0.3 * Math.exp(-((x / 0.03) ** 2))) : 0.05 * round
    return [
      'lip',
      smoothStep(Math.abs(away), full + 0.012, full - 0.004),
      0.014 * smoothStep(Math.abs(away), full + 0.001, 0),
    ]
  }
}
