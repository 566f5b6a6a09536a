import { layered, noiseFrom } from '@server/generator/pixels/random'
import { clamp, smoothStep } from '@/platform/numbers'

export type Fabric = 'cotton' | 'knit' | 'denim' | 'leather' | 'silk' | 'sequins'

/** What the threads of a fabric do to the light at one place. */
interface Thread {
  light: number
  bump: number
  /** How much undyed thread shows, and how bright it is. */
  bare: number
  white: number
}

/**
 * How each fabric takes the light: how deep its folds get, how much and how sharply it shines, and whether it is too smooth
 * for the threads of the old cloth.
 */
export const shines: Record<Fabric, { depth: number; shine: number; from: number; to: number; isSmooth?: boolean }> = {
  cotton: { depth: 1, shine: 0, from: 0, to: 1 },
  denim: { depth: 0.9, shine: 0, from: 0, to: 1 },
  knit: { depth: 0.85, shine: 0, from: 0, to: 1 },
  silk: { depth: 1.35, shine: 0.16, from: 0, to: 0.5, isSmooth: true },
  leather: { depth: 1.3, shine: 0.17, from: 0.03, to: 0.55, isSmooth: true },
  sequins: { depth: 1, shine: 0, from: 0, to: 1, isSmooth: true },
}

const still: Thread = { light: 0, bump: 0, bare: 0, white: 0 }

/** `unit` is the size of the face: in a small picture threads are too fine to be seen. */
export function threadsOf(fabric: Fabric, unit: number): (x: number, y: number, relief: number) => Thread {
  const noise = noiseFrom(5)
  const grain = (x: number, y: number, size: number) => noise(x / (unit * size), y / (unit * size)) - 0.5
  /** Fine things fade out when they get smaller than two pixels. */
  const seen = (size: number) => smoothStep(size, 1.2, 3)
  switch (fabric) {
    case 'denim': {
      const line = unit * 0.011
      const fine = seen(line)
      return (x, y, relief) => {
        const twill = Math.sin(((x + y * 0.8) / line) * Math.PI) * 0.1 * fine
        const along = noise(x / (unit * 0.006), y / (unit * 0.09)) - 0.5
        const slub = along + (noise(x / (unit * 0.05), y / (unit * 0.006)) - 0.5) * 0.6
        // Ridges are worn pale.
        const worn = smoothStep(relief + slub * 0.1, 0.05, 0.4) * 0.1
        return { light: twill + slub * 0.2, bump: 0, bare: clamp(0.05 + slub * 0.1 + worn, 0, 0.4), white: 0.55 }
      }
    }
    case 'knit': {
      const [wide, tall] = [unit * 0.05, unit * 0.04]
      const fine = seen(wide * 0.5)
      return (x, y) => {
        const arm = Math.abs(x / wide - Math.floor(x / wide) - 0.5) * 2
        const row = (y / tall + arm * 0.8) % 1
        const loop = Math.abs(((row + 1) % 1) - 0.5) * 2
        const gap = smoothStep(arm, 0.72, 1) * 0.4 + smoothStep(arm, 0.2, 0) * 0.22
        const light = (-0.34 * smoothStep(loop, 0.55, 1) - gap + 0.12) * fine + grain(x, y, 0.006) * 0.14
        return { ...still, light }
      }
    }
    case 'leather':
      return (x, y) => {
        const fine = layered(noise, x / (unit * 0.014), y / (unit * 0.014), 2) - 0.5
        const wear = layered(noise, x / (unit * 0.16), y / (unit * 0.16), 3) - 0.5
        return { ...still, light: fine * 0.16 + wear * 0.14, bump: fine * 0.12 + wear * 0.1 }
      }
    case 'silk':
    case 'sequins':
      return () => still
    case 'cotton':
      return (x, y) => ({ ...still, light: grain(x, y, 0.006) * 0.08 })
  }
}
