import type { FaceStudy } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { smoothStep } from '@/platform/numbers'

/** Where rings lie around a throat, below the chin, and how deep each is. */
const rings = [
  [0.17, 0.004],
  [0.3, 0.006],
  [0.45, 0.005],
] as const

/** Cords that stand out on an old throat, and the rings around it, in shares of the face's size. */
export function throatHeights({ chin, right, down, size }: FaceStudy, width: number, skin: Values): Values {
  const noise = noiseFrom(11)
  return skin.map((value, at) => {
    const [dx, dy] = [((at % width) - chin.x) / size, (Math.floor(at / width) - chin.y) / size]
    const [u, v] = [dx * right.x + dy * right.y, dx * down.x + dy * down.y]
    if (value < 0.01 || v < 0.02 || v > 0.75 || Math.abs(u) > 0.5) return 0
    const shown = smoothStep(v, 0.02, 0.12) * smoothStep(v, 0.75, 0.5)
    const bend = 0.02 * (noise(v * 5, 2) - 0.5)
    const cord = 0.009 * Math.exp(-(((Math.abs(u) - 0.12 + 0.12 * v + bend) / 0.045) ** 2))
    let folds = 0
    for (const [index, [low, deep]] of rings.entries()) {
      const away = v - low - 0.45 * u * u + 0.05 * (noise(u * 5, index * 3 + 5) - 0.5)
      const strength = smoothStep(noise(u * 4 + 9, index * 2 + 1), 0.25, 0.8)
      folds += deep * strength * (0.7 * Math.exp(-((away / 0.045) ** 2)) - Math.exp(-((away / 0.015) ** 2)))
    }
    return cord * shown * smoothStep(v, 0.05, 0.3) + folds * shown * smoothStep(Math.abs(u), 0.45, 0.25)
  })
}
