// What costumes are sewn of. Each weave works on the colour that a spot has already; lengths are centimetres of cloth.
import { layered, noiseFrom } from '@server/generator/pixels/random'
import type { Light } from '@server/generator/render/colour'
import type { Spot, Surface } from '@server/generator/render/mesh'
import { clamp, smoothStep } from '@/platform/numbers'

export type Weave = (spot: Spot, x: number, y: number) => void

const noise = noiseFrom(21)

export function shaded(spot: Spot, by: number): void {
  spot.red *= by
  spot.green *= by
  spot.blue *= by
}

/** Fine hairs on cloth catch light where it turns away. */
const fuzz = (spot: Spot, strength: number) => 1 + strength * (1 - clamp(spot.nz)) ** 2

export const wool: Weave = (spot, x, y) => {
  const fine = noise(x * 13, y * 13) - 0.5
  const shade = fuzz(spot, 0.5)
  spot.nx += fine * 0.4
  spot.ny += (noise(x * 13 + 90, y * 13) - 0.5) * 0.4
  shaded(spot, shade * (0.92 + fine * 0.34 + (noise(x * 0.5, y * 0.5) - 0.5) * 0.2))
}

/** Threads of uneven thickness run both ways. */
export const linen: Weave = (spot, x, y) => {
  const [warp, weft] = [noise(x * 12, y * 1.4) - 0.5, noise(x * 1.4 + 50, y * 12) - 0.5]
  const shade = fuzz(spot, 0.15)
  spot.nx += warp * 0.16
  spot.ny += weft * 0.16
  spot.soft = 0.25
  shaded(spot, shade * (0.97 + (warp + weft) * 0.09))
}

/** Slanting ribs, as in jeans and good coats. */
export const twill: Weave = (spot, x, y) => {
  const rib = Math.sin((x + y * 0.8) * 26 + noise(x * 2, y * 2) * 2)
  const fleck = noise(x * 9, y * 3) - 0.5
  const shade = fuzz(spot, 0.3)
  spot.nx += rib * 0.1
  spot.ny += rib * 0.08
  shaded(spot, shade * (0.95 + rib * 0.07 + fleck * 0.28))
}

/** Its pile is dark from the front and bright where it turns away, and shows where a hand has stroked it. */
export const velvet: Weave = (spot, x, y) => {
  const stroked = layered(noise, x * 0.22 + 7, y * 0.16, 3) - 0.5
  const fine = noise(x * 15, y * 15) - 0.5
  const away = 1 - clamp(spot.nz / Math.hypot(spot.nx, spot.ny, spot.nz))
  shaded(spot, 0.62 + 2.1 * away ** 1.5 + stroked * 0.5 + fine * 0.16)
  spot.soft = 0.2
}

export const satin: Weave = (spot, x, y) => {
  spot.nx += (noise(x * 14, y * 1.5) - 0.5) * 0.08
  spot.gloss = 0.05
  spot.tight = 12
  shaded(spot, 0.9 + (noise(x * 14, y * 1.5) - 0.5) * 0.12)
}

export const leather: Weave = (spot, x, y) => {
  const [u, v] = [x * 0.83 + y * 0.56, y * 0.83 - x * 0.56]
  const pores = layered(noise, u * 5, v * 5, 2) - 0.5
  const worn = layered(noise, u * 0.6, v * 0.35 + 30, 3)
  spot.nx += pores * 0.3
  spot.ny += (layered(noise, u * 5 + 40, v * 5, 2) - 0.5) * 0.3
  spot.gloss = 0.2
  spot.tight = 14
  shaded(spot, 0.68 + worn * 0.62 + pores * 0.14)
}

/** Small cells that stretch, as divers and athletes wear them. */
export const mesh: Weave = (spot, x, y) => {
  const row = Math.floor(y * 5)
  const [across, down] = [(((x * 4.3 + (row % 2) * 0.5) % 1) + 1) % 1, (((y * 5) % 1) + 1) % 1]
  const rim = Math.hypot(across - 0.5, down - 0.5) * 2
  spot.nx += (across - 0.5) * 0.5
  spot.ny -= (down - 0.5) * 0.5
  spot.gloss = 0.22
  spot.tight = 12
  shaded(spot, 1.05 - 0.42 * smoothStep(rim, 0.55, 1.1))
}

/** Laid side by side and sewn down: gold, silver and silk. */
export const thread: Weave = (spot, x, y) => {
  const way = Math.sin((x * 0.6 + y) * 34)
  const knots = noise(x * 6, y * 6) - 0.5
  spot.ny += way * 0.3 + knots * 0.4
  spot.nx += way * 0.2 + (noise(x * 6 + 30, y * 6) - 0.5) * 0.5
  spot.gloss = 0.95
  spot.tight = 12
  shaded(spot, 0.75 + way * 0.16 + knots * 0.5)
}

/** A round stone: light falls in at the top and glows at the bottom. */
export const cabochon = ([red, green, blue]: Light): Surface => ({
  paint(spot) {
    const inner = smoothStep(spot.nx * 0.35 - spot.ny * 0.8, -0.35, 0.8) ** 1.5
    const rim = smoothStep(spot.nz, 0.75, 0.2)
    const light = 0.22 + 2.1 * inner * (1 - 0.6 * rim)
    spot.red = red * light + 0.12 * inner * inner
    spot.green = green * light + 0.05 * inner * inner
    spot.blue = blue * light + 0.06 * inner * inner
    spot.glow = 0.45
    spot.gloss = 2.2
    spot.tight = 70
  },
})
