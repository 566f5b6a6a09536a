import { clamp, mix } from '@/platform/numbers'

/** How films for bright screens write their light down. */
export type BrightCurve = 'pq' | 'hlg'

/** White paper is 1, at 203 nits; lamps go up to 1000. */
const brightest = 1000 / 203
/** Steps along each side of the table. */
const steps = 49

type Light = [red: number, green: number, blue: number]

function lightOf(curve: BrightCurve, values: Light): Light {
  if (curve === 'pq')
    return values.map((value) => {
      const power = value ** (1 / 78.84375)
      return (Math.max(power - 0.8359375, 0) / (18.8515625 - 18.6875 * power)) ** (1 / 0.1593017578125) * (10_000 / 203)
    }) as Light
  const scene = values.map((value) =>
    value < 0.5 ? (value * value) / 3 : (Math.exp((value - 0.55991073) / 0.17883277) + 0.28466892) / 12,
  ) as Light
  const gain = (0.2627 * scene[0] + 0.678 * scene[1] + 0.0593 * scene[2]) ** 0.2 * brightest
  return scene.map((value) => value * gain) as Light
}

/** Paper takes half the light of the screen and what is brighter the rest, as the editor's preview shows such films. */
export function shownOnScreen(curve: BrightCurve, values: Light): Light {
  const light = lightOf(curve, values)
  const most = Math.max(...light, 0.00001)
  const over = clamp((most - 1) / (brightest - 1))
  const scale = (0.5 * Math.min(most, 1) + (1.45 * over) / (1 + 1.9 * over)) / most
  const [red, green, blue] = light.map((value) => value * scale) as Light
  return [
    1.6605 * red - 0.5876 * green - 0.0728 * blue,
    -0.1246 * red + 1.1329 * green - 0.0083 * blue,
    -0.0182 * red - 0.1006 * green + 1.1187 * blue,
  ].map((value) => {
    const share = clamp(value)
    return share > 0.0031308 ? mix(-0.055, 1, share ** (1 / 2.4)) : share * 12.92
  }) as Light
}

/** The same as a ".cube" table, red changing fastest. */
export function brightTable(curve: BrightCurve): string {
  const lines = [`LUT_3D_SIZE ${steps}`]
  for (let at = 0; at < steps ** 3; at++) {
    const place = [at % steps, Math.floor(at / steps) % steps, Math.floor(at / steps ** 2)]
    const colour = shownOnScreen(curve, place.map((step) => step / (steps - 1)) as Light)
    lines.push(colour.map((value) => value.toFixed(5)).join(' '))
  }
  return lines.join('\n')
}
