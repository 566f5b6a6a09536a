import type { noiseFrom } from '@server/generator/pixels/random'
import { clamp, smoothStep } from '@/platform/numbers'

export type Pattern = 'plain' | 'stripes' | 'pinstripes' | 'dots' | 'checks' | 'flowers' | 'leopard' | 'camouflage'

type Noise = ReturnType<typeof noiseFrom>

/** Small discs in shifted rows: how much light each throws back, and its round edge. */
export function sequinAt(u: number, v: number, noise: Noise): [spark: number, disc: number] {
  const row = Math.floor(v * 30)
  const across = u * 30 + (row & 1) * 0.5
  const column = Math.floor(across)
  const away = Math.hypot(across - column - 0.5, v * 30 - row - 0.5)
  return [noise(column * 7.31 + 0.5, row * 3.17 + 0.5), 0.55 + 0.45 * smoothStep(away, 0.56, 0.4)]
}

/** Rows of small loops. */
export function knitAt(u: number, v: number): number {
  const [rows, ribs] = [v * 18, u * 11]
  const slant = Math.abs(ribs - Math.floor(ribs) - 0.5)
  const loop = Math.abs(((((rows + slant * 1.6) % 1) + 1) % 1) - 0.5) * 2
  return 0.72 + 0.28 * loop + 0.3 * (0.5 - slant)
}

export function patternAt(pattern: Pattern, u: number, v: number, noise: Noise): number {
  const part = (value: number) => value - Math.floor(value) - 0.5
  const edge = (value: number, soft = 0.03) => smoothStep(value, soft, -soft)
  switch (pattern) {
    case 'plain':
      return 0
    case 'stripes':
      return edge(Math.abs(part(v * 4.2)) - 0.22)
    case 'pinstripes':
      return edge(Math.abs(part(u * 7)) - 0.035, 0.03) * 0.75
    case 'dots': {
      const row = Math.floor(v * 5)
      return edge(Math.hypot(part(u * 5 + (row & 1) * 0.5), part(v * 5)) - 0.2, 0.05)
    }
    case 'checks': {
      const [across, down] = [Math.abs(part(u * 3.2)), Math.abs(part(v * 3.2))]
      const fine = edge(Math.abs(across - 0.42) - 0.02) * 0.25 + edge(Math.abs(down - 0.42) - 0.02) * 0.25
      return clamp(edge(across - 0.2) * 0.45 + edge(down - 0.2) * 0.45 + fine)
    }
    case 'flowers': {
      const row = Math.floor(v * 3.6)
      const [column, shift] = [Math.floor(u * 3.6 + (row & 1) * 0.5), (row & 1) * 0.5]
      const [p, q] = [part(u * 3.6 + shift) + (noise(column * 3.7, row * 5.1) - 0.5) * 0.3, part(v * 3.6)]
      const size = 0.24 + 0.1 * noise(row * 2.3, column * 7.7)
      const away = Math.hypot(p, q) / size
      // Five round petals about a heart in the colour of the cloth.
      const petals = 0.62 + 0.42 * Math.abs(Math.cos(Math.atan2(q, p) * 2.5 + column))
      return edge(away - petals, 0.08) * smoothStep(away, 0.16, 0.26)
    }
    case 'leopard': {
      // Broken rings about a darker heart, no two alike.
      const [across, down] = [u * 6 + noise(v * 5, u * 5) * 0.5, v * 7 + noise(u * 5, v * 5) * 0.5]
      const row = Math.floor(down)
      const column = Math.floor(across + (row & 1) * 0.5)
      const [p, q] = [part(across + (row & 1) * 0.5), part(down)]
      const size = 0.26 + 0.12 * noise(column * 5.3, row * 7.9)
      const ring = edge(Math.abs(Math.hypot(p, q) - size) - 0.085, 0.05)
      const gap = smoothStep(Math.cos(Math.atan2(q, p) * 2 + column * 2.4 + row), 0.75, 0.95)
      return Math.max(ring * (1 - gap), edge(Math.hypot(p, q) - size, 0.05) * 0.3)
    }
    case 'camouflage':
      return smoothStep(noise(u * 4.6 + noise(v * 8, u * 8) * 0.8, v * 6.5), 0.46, 0.5) * 0.9
  }
}
