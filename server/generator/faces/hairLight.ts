import { type HairMask, type Soft, softOn } from '@server/generator/faces/hairMask'
import { drawnNoise, strandFlow } from '@server/generator/faces/strands'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { blurred, combine, guided, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface HairLight {
  /** Nothing but hair. */
  core: Values
  /** The light on whole locks and on single strands, both around 0 with a spread near 1. */
  locks: Values
  strands: Values
  /** Drawn strands for hair that shows none, the same way. */
  drawn: Values
}

/** Means of what is inside the hair, also for places near it. */
export function inside(values: Values, core: Values, soft: Soft, spread: number): Values {
  const [sum, weight] = [soft(product(values, core), spread), soft(core, spread)]
  const usual = statisticsOf(values, core).mean
  return sum.map((value, at) => (value + usual * 2e-3) / (weight[at]! + 2e-3))
}

export function hairLight({ picture, light }: Study, { size }: FaceStudy, { hair, beard }: HairMask): HairLight {
  const { width, height } = picture
  const soft = softOn(width, height, size)
  const core = soft(hair, 0.008).map((value) => smoothStep(value, 0.8, 0.99))
  // In steps of light, black hair has as many shades as fair hair.
  const steps = light.map((value) => Math.log(value + 0.04))
  const broad = inside(steps, core, soft, 0.05)
  const calm = guided(steps, steps, width, height, Math.max(1, size * 0.005), 0.015)
  const own = combine(calm, broad, (value, mean) => value - mean)
  const fine = borrowed(own, core, width, height, size)
  const [all, strand] = [statisticsOf(broad, core), statisticsOf(fine, core)]
  const beardMean = beard ? statisticsOf(broad, product(beard, core)).mean : 0
  const flow = strandFlow(steps, width, height, size * 0.009, size * 0.03)
  return {
    core,
    locks: broad.map((value, at) => (value - mix(all.mean, beardMean, beard?.[at] ?? 0)) / (all.spread + 0.08)),
    strands: fine.map((value) => value / (strand.spread + 0.08)),
    drawn: drawnNoise(flow, width, height, hair, { thick: size * 0.002, long: size * 0.05, seed: 3 }),
  }
}

/** Black hair in the shade shows no strands: it takes them from where the same hair is lit best. */
function borrowed(fine: Values, core: Values, width: number, height: number, size: number): Values {
  const energy = blurred(
    fine.map((value, at) => value * value * core[at]!),
    width,
    height,
    size * 0.05,
  )
  const sure = blurred(core, width, height, size * 0.1)
  const side = Math.round(size * 0.24)
  let [best, from] = [0, 0]
  for (let y = side; y < height - side; y += 8)
    for (let x = side; x < width - side; x += 8) {
      const at = y * width + x
      if (sure[at]! > 0.97 && energy[at]! > best) [best, from] = [energy[at]!, at]
    }
  if (!best) return fine
  const [cx, cy] = [from % width, Math.floor(from / width)]
  const random = randomFrom(21)
  const cell = side * 0.5
  const columns = Math.ceil(width / cell) + 2
  const shifts = Array.from(
    { length: columns * (Math.ceil(height / cell) + 2) },
    () => [(random() - 0.5) * side, (random() - 0.5) * side] as const,
  )
  return fine.map((value, at) => {
    const missing = core[at]! < 0.05 ? 0 : smoothStep(Math.sqrt(Math.max(0, energy[at]!) / best), 0.5, 0.1)
    if (missing < 0.01) return value
    const [x, y] = [at % width, Math.floor(at / width)]
    const [column, row] = [Math.floor(x / cell), Math.floor(y / cell)]
    let [sum, squares] = [0, 1e-6]
    for (const [dx, dy] of [
      [0, 0],
      [1, 0],
      [0, 1],
      [1, 1],
    ] as const) {
      const [u, v] = [x / cell - column - dx, y / cell - row - dy]
      const share = (1 - Math.abs(u)) * (1 - Math.abs(v))
      const [sx, sy] = shifts[(row + dy) * columns + column + dx]!
      const [px, py] = [Math.round(cx + u * cell * 0.9 + sx * 0.5), Math.round(cy + v * cell * 0.9 + sy * 0.5)]
      sum += share * fine[clamp(py, 0, height - 1) * width + clamp(px, 0, width - 1)]!
      squares += share * share
    }
    // Patches laid over each other keep their contrast when the sum is divided by this.
    return value + (sum / Math.sqrt(squares)) * missing * 0.45
  })
}
