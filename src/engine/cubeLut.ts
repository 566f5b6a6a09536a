import { clamp } from '@/platform/numbers'

/** Reads a ".cube" colour table for drawing: three values from 0 to 1 per colour, red changing fastest. */
export function readCubeLut(text: string): { size: number; values: Float32Array } | null {
  let size = 0
  const values: number[] = []
  for (const line of text.split('\n')) {
    const words = line.trim().split(/\s+/)
    if (line.trim().startsWith('LUT_3D_SIZE')) size = /^[+-]?\d+$/.test(words.at(-1)!) ? Number(words.at(-1)) : 0
    // Lines that mean nothing are passed over.
    else if (words.length >= 3 && words.slice(0, 3).every(isNumber)) values.push(...words.slice(0, 3).map(shareOf))
  }
  return size > 0 && values.length === 3 * size ** 3 ? { size, values: Float32Array.from(values) } : null
}

const isNumber = (word: string): boolean => /^nan$/i.test(word) || !Number.isNaN(Number(word))
const shareOf = (word: string): number => (/^nan$/i.test(word) ? 1 : clamp(Number(word)))
