import { type Build, type Cloth, clothBody, roll } from '@server/generator/characters/body'
import { solid } from '@server/generator/characters/surfaces'
import { noiseFrom } from '@server/generator/pixels/random'
import { css, hex, type Light, scaled } from '@server/generator/render/colour'
import { ball, type Mesh, type Spot, type Surface, sheet } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

export interface Dress {
  body: Mesh[]
  /** Turns along with the head. */
  head: Mesh[]
  /** Hides all hair but what hangs below. */
  covers?: boolean
}

export const noise = noiseFrom(21)
export const fur = (colour: Light): Surface =>
  solid(colour, 0, 20, (spot: Spot) => {
    const deep = noise(spot.u * 40, spot.v * 150) + noise(spot.u * 90, spot.v * 330) * 0.6 - 0.8
    spot.nx += deep * 0.9
    spot.ny += deep * 0.9
    const shade = 0.9 + deep * 0.25
    spot.red *= shade
    spot.green *= shade
    spot.blue *= shade
  })
export const metal = (colour: Light) => solid(scaled(colour, 0.8), 0.7, 16)
export const folds = (spot: Spot) => {
  spot.nx += (noise(spot.u * 30, spot.v * 4) - 0.5) * 0.7
}

/** A tall hat that bends to one side. */
export function cone(colour: Light, high: number, bend: number, wide = 1): Mesh {
  return sheet(
    48,
    24,
    (u, v) => {
      const turn = u * 2 * Math.PI
      const size = (1 - v) ** 0.85 * wide
      const lean = bend * smoothStep(v, 0.35, 1)
      return [
        Math.sin(turn) * 8.9 * size + lean * 7,
        9.2 + v * high - Math.abs(lean) * v * 7,
        Math.cos(turn) * 9.9 * size - 4.4,
      ]
    },
    solid(colour, 0.02, 10, folds),
    true,
  )
}

export const brim = (colour: Light, from: number, to: number, curl: (turn: number) => number, high = 8.6): Mesh =>
  sheet(
    96,
    8,
    (u, v) => {
      const turn = u * 2 * Math.PI
      const size = mix(from, to, v)
      return [Math.sin(turn) * 8.6 * size, high + curl(turn) * v * v, Math.cos(turn) * 9.6 * size - 4.4]
    },
    solid(colour, 0.02, 10),
    true,
  )

/** A ring of points on the head, every second one higher. */
export function crown(colour: Light, gem: Light, points: number, high: number, only = 1): Mesh[] {
  const gold = metal(colour)
  const at = (turn: number, size: number, up: number): Vec => [
    Math.sin(turn) * 7.5 * size,
    10.4 + up,
    Math.cos(turn) * 8.6 * size - 4.2,
  ]
  const body = sheet(
    points * 12,
    6,
    (u, v) => {
      const turn = (u - 0.5) * 2 * Math.PI * only
      const spike = Math.abs(((u * points) % 1) - 0.5) * 2
      return at(turn, 1 + v * 0.12, v * (1.5 + high * (1 - spike) ** 1.2 * (only < 1 ? Math.cos(turn * 0.9) : 1)))
    },
    gold,
  )
  const gems = Array.from({ length: points }, (_, index) => {
    const turn = ((index + 0.5) / points - 0.5) * 2 * Math.PI * only
    const top = 1.5 + high * (only < 1 ? Math.cos(turn * 0.9) : 1)
    return [
      ball(at(turn, 1.13, top + 0.3), [0.5, 0.5, 0.5], gold, 8),
      ball(at(turn, 1.05, 0.9), [0.6, 0.6, 0.45], solid(gem, 1.2, 30), 8),
    ]
  }).flat()
  return [body, ...gems]
}

/** What every costume is sewn with, in its main and its second colour. */
export function sewingKit(main: Light, second: Light, build: Build, seed: number) {
  const body = (drawing: string, more: Partial<Cloth> = {}) => clothBody({ folds: 0.6, drawing, ...more }, build, seed)
  const [a, b] = [css(main), css(second)]
  const dark = css(scaled(main, 0.5))
  const white = hex('#f1ece4')
  const gold = hex('#d9a13c')
  const full = (color: string) => `<rect x="-10" y="-40" width="500" height="450" fill="${color}"/>`
  const vee = (depth: number, wide: number, color: string) =>
    `<path d="M-10 400V-40H${240 - wide}L240 ${depth}L${240 + wide} -40H490V400z" fill="${color}"/>`
  const furCollar = (size = 2, colour = white) =>
    roll(
      build,
      fur(colour),
      (front) => size * (1.15 - front * 0.2),
      (front) => 0.37 + front * 0.08,
    )
  const seams = (path: string, color: string, size = 2) =>
    `<path d="${path}" fill="none" stroke="${color}" stroke-width="${size}" stroke-linecap="round"/>`
  return { a, b, body, build, dark, full, furCollar, gold, main, seams, second, vee, white }
}
export type SewingKit = ReturnType<typeof sewingKit>
export type Tailor = (kit: SewingKit) => Promise<Dress>
