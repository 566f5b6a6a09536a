/*
 * Builds the parts that hats and crowns are put together from: bent cones, brims, badges and rings
 * of points. They are sheets, tubes and balls laid around an upright axis near z -4.3, with turn 0
 * at the front. The surfaces come from solid, and callbacks such as metal and folds tilt the
 * normal or change the colour of a spot. Crown and withinCrown share their centre and radii, so a
 * change to the ring has to be made in both.
 */
import { solid } from '@server/generator/characters/surfaces'
import { noiseFrom } from '@server/generator/pixels/random'
import type { Light } from '@server/generator/render/colour'
import { ball, type Mesh, type Spot, type Surface, sheet, tube } from '@server/generator/render/mesh'
import { drawnOn } from '@server/generator/render/texture'
import type { Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

export const noise = noiseFrom(21)

/** Polished metal: it shows a bright sky, a dark horizon and the warm ground in front of it, bent by its own form. */
export const metal = (colour: Light, bumps?: (spot: Spot) => void): Surface =>
  solid(colour, 0.5, 40, (spot) => {
    // The bumps come first, since the reflection below is worked out from the normal that they
    // bend.
    bumps?.(spot)
    // A normal of length 0 is divided by 1 instead, which keeps NaN out of the colour.
    const size = Math.hypot(spot.nx, spot.ny, spot.nz) || 1
    const [ny, nz] = [spot.ny / size, spot.nz / size]
    // The line of sight along z, mirrored at the normal. A spot facing the viewer gives up 0 and
    // ahead 1, the dark horizon; one tilted up by 45 degrees gives up 1 and ahead 0, the top of
    // the sky.
    const up = 2 * ny * nz
    const ahead = 2 * nz * nz - 1
    const sky = smoothStep(up, -0.02, 0.35) * mix(1, 0.7, smoothStep(up, 0.35, 1))
    // The limits run downwards: the ground brightens as the reflection sinks from -0.1 to -0.6.
    const ground = smoothStep(up, -0.1, -0.6) * 0.5
    // A narrow streak around up 0.5, faded out where the reflection points backwards.
    const lamp = Math.exp(-(((up - 0.5) / 0.14) ** 2)) * 0.5 * smoothStep(ahead, -0.4, 0.4)
    const light = 0.3 + sky * 0.85 + ground + lamp
    spot.red *= light * (1 + 0.15 * ground)
    spot.green *= light
    spot.blue *= light * (1 - 0.1 * ground + 0.06 * sky)
  })
export const folds = (spot: Spot) => {
  // The noise changes far faster along u than along v, which draws it out into long folds.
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
      // The lower third stays straight. With a bend of 0.55 the tip moves 3.85 aside and sinks by
      // as much.
      const lean = bend * smoothStep(v, 0.35, 1)
      return [
        Math.sin(turn) * 8.9 * size + lean * 7,
        8.5 + v * (high + 0.7) - Math.abs(lean) * v * 7,
        Math.cos(turn) * 9.9 * size - 4.4,
      ]
    },
    solid(colour, 0.02, 10, folds),
    true,
  )
}

/** The flat part of a hat, whose rim is rolled in the given colour. */
export function brim(
  colour: Light,
  from: number,
  to: number,
  curl: (turn: number) => number,
  high = 8.6,
  rim = colour,
): Mesh[] {
  const at = (turn: number, share: number): Vec => {
    const size = mix(from, to, share)
    // The squared share keeps the inner edge level, whatever the curl, and lifts the rim most.
    return [Math.sin(turn) * 8.6 * size, high + curl(turn) * share * share, Math.cos(turn) * 9.6 * size - 4.4]
  }
  // The last of the 97 points falls on the first and closes the ring.
  const edge = Array.from({ length: 97 }, (_, index) => at((index / 96) * 2 * Math.PI, 1))
  return [
    sheet(96, 8, (u, v) => at(u * 2 * Math.PI, v), solid(colour, 0.02, 10), true),
    tube(edge, () => 0.4, solid(rim, 0.2, 16), 10, true),
  ]
}

/** A drawing of 100 by 100 on a small patch that faces the viewer. */
export async function badge(drawing: string, [x, y, z]: Vec, size: number): Promise<Mesh> {
  const side = 200
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 100 100">${drawing}</svg>`
  // Drawings count downwards and the scene upwards, hence the minus for y. The middle bulges
  // forward by 0.7, the sides by about 0.38.
  const place = (u: number, v: number): Vec => [
    x + (u - 0.5) * size,
    y - (v - 0.5) * size,
    z + 0.7 * Math.cos((u - 0.5) * 2),
  ]
  return sheet(12, 12, place, await drawnOn(svg, side, side))
}

/** What a crown leaves of hair that would stick through it. */
export function withinCrown(hair: Mesh): Mesh {
  // A copy, so the hair that was passed in keeps its points.
  const points = hair.points.slice()
  for (let at = 0; at < points.length; at += 3) {
    const [x, y, z] = [points[at]!, points[at + 1]!, points[at + 2]! + 4.2]
    const away = Math.hypot(x / 7.5, z / 8.6)
    // How far hair may reach, where 1 is the crown's ring. At the ring's height, 10.4, it is 0.95,
    // just inside; lower down it widens, and below y 2 by 1 more.
    const most = 0.95 + 0.17 * Math.sqrt(Math.max(0, 10.4 - y)) + smoothStep(y, 5, 2) + 0.1 * smoothStep(y, 12, 14)
    if (away <= most) continue
    // A tenth of the excess is kept, so pressed strands stay in order instead of falling on one
    // surface: 1.45 against a limit of 0.95 becomes 1.
    const pressed = (most + 0.1 * (away - most)) / away
    points[at] = x * pressed
    points[at + 2] = z * pressed - 4.2
  }
  return { ...hair, points }
}

/** A ring of points on the head, every second one higher. */
export function crown(colour: Light, gem: Light, points: number, high: number, only = 1): Mesh[] {
  const gold = metal(colour)
  // Each point is beaten round, over a rolled band.
  const beaten = metal(colour, (spot) => {
    spot.nx += 0.5 * Math.sin(spot.u * points * 2 * Math.PI)
    spot.ny += spot.v < 0.3 ? 0.9 * Math.cos(spot.v * 10.5) : 0.75 - 0.7 * spot.v
  })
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
      // Between points the edge stands 1.5 high, at a tip 1.5 plus high. On a partial crown the
      // points shrink to the sides: with 3.4 and half a ring, from 4.9 in front towards 2 at the
      // ends.
      return at(turn, 1 + v * 0.12, v * (1.5 + high * (1 - spike) ** 1.2 * (only < 1 ? Math.cos(turn * 0.9) : 1)))
    },
    beaten,
  )
  const gems = Array.from({ length: points }, (_, index) => {
    // The added half centres the stones on the points, where the spike above is 0. Angle and
    // height must follow the same formulas as the sheet, or the balls leave the tips.
    const turn = ((index + 0.5) / points - 0.5) * 2 * Math.PI * only
    const top = 1.5 + high * (only < 1 ? Math.cos(turn * 0.9) : 1)
    return [
      ball(at(turn, 1.13, top + 0.3), [0.5, 0.5, 0.5], gold, 8),
      ball(at(turn, 1.05, 0.9), [0.6, 0.6, 0.45], solid(gem, 1.2, 30), 8),
    ]
  }).flat()
  return [body, ...gems]
}
