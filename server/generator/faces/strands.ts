import type { Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'

/** Unit steps along which something runs, hair or creases, for every pixel. */
export interface Flow {
  across: Values
  down: Values
}

/** The way that hair lies: light changes least along it. `fine` and `even` are blurs in pixels. */
export function strandFlow(light: Values, width: number, height: number, fine: number, even: number): Flow {
  const soft = blurred(light, width, height, fine)
  const [xx, yy, xy] = [0, 1, 2].map(() => new Float32Array(light.length)) as [Values, Values, Values]
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const at = y * width + x
      const [dx, dy] = [soft[at + 1]! - soft[at - 1]!, soft[at + width]! - soft[at - width]!]
      const weight = 1 / (Math.hypot(dx, dy) + 0.01)
      xx[at] = dx * dx * weight
      yy[at] = dy * dy * weight
      xy[at] = dx * dy * weight
    }
  }
  const [a, b, c] = [xx, yy, xy].map((values) => blurred(values, width, height, even)) as [Values, Values, Values]
  const flow = { across: new Float32Array(light.length), down: new Float32Array(light.length) }
  for (let at = 0; at < light.length; at++) {
    const angle = Math.atan2(2 * c[at]!, a[at]! - b[at]!) / 2 + Math.PI / 2
    flow.across[at] = Math.cos(angle)
    flow.down[at] = Math.sin(angle)
  }
  return flow
}

export interface Grain {
  /** Thickness and length of what is drawn, in pixels. */
  thick: number
  long: number
  seed: number
}

/** Noise drawn out along a flow, with mean 0 and spread 1 where `mask` holds: strands or creases. */
export function drawnNoise(
  flow: Flow,
  width: number,
  height: number,
  mask: Values,
  { thick, long, seed }: Grain,
): Values {
  const random = randomFrom(seed)
  const noise = Float32Array.from({ length: width * height }, () => random() - 0.5)
  const source = thick > 0.3 ? blurred(noise, width, height, thick) : noise
  const result = combed(source, flow, width, height, mask, { thick, long })
  let [sum, squares, count] = [0, 0, 1e-6]
  for (let at = 0; at < result.length; at++) {
    if (mask[at]! < 0.004) continue
    sum += result[at]!
    squares += result[at]! ** 2
    count++
  }
  const mean = sum / count
  const spread = Math.sqrt(Math.max(1e-12, squares / count - mean * mean))
  for (let at = 0; at < result.length; at++) if (mask[at]! >= 0.004) result[at] = (result[at]! - mean) / spread
  return result
}

/** Values that are even along a flow and as sharp as they were across it. */
function combed(
  source: Values,
  { across, down }: Flow,
  width: number,
  height: number,
  mask: Values,
  { thick, long }: Omit<Grain, 'seed'>,
): Values {
  const result = new Float32Array(width * height)
  const step = Math.max(1, thick)
  const steps = Math.max(1, Math.round(long / step))
  for (let start = 0; start < result.length; start++) {
    if (mask[start]! < 0.004) continue
    const x = start % width
    const y = (start - x) / width
    let total = source[start]!
    let weight = 1
    // Many steps for each pixel: nothing here may cost anything.
    for (let way = 1; way >= -1; way -= 2) {
      let px = x + 0.5
      let py = y + 0.5
      let dx = across[start]! * way
      let dy = down[start]! * way
      for (let index = 0; index < steps; index++) {
        px += dx * step
        py += dy * step
        if (px < 0 || py < 0 || px >= width || py >= height) break
        const at = (py | 0) * width + (px | 0)
        const share = 1 - index / steps
        total += source[at]! * share
        weight += share
        // A flow has no front and back.
        const same = across[at]! * dx + down[at]! * dy < 0 ? -1 : 1
        dx = across[at]! * same
        dy = down[at]! * same
      }
    }
    result[start] = total / weight
  }
  return result
}
