import type { Place } from '@/engine/film/faces/faceLooks'
import type { Pixels } from '@/platform/codec'

/** What lies outside of the picture has no colour. */
const unknown = -1

/** Hair, face and clothes, each as the mean of its place in shares of the face's brightness. */
export function coloursAt({ width, height, data }: Pixels, { x, y, size }: Place): number[] {
  const colours: number[] = []
  for (const down of [-0.75, 0, 1.6]) {
    const sums = [0, 0, 0]
    let reads = 0
    for (let read = 0; read < 25; read++) {
      const column = Math.round(x + ((read % 5) / 4 - 0.5) * size * 0.7)
      const row = Math.round(y + (down + (Math.floor(read / 5) / 4 - 0.5) * 0.5) * size)
      if (column < 0 || row < 0 || column >= width || row >= height) continue
      const at = (row * width + column) * 4
      for (let channel = 0; channel < 3; channel++) sums[channel]! += data[at + channel]!
      reads++
    }
    colours.push(...sums.map((sum) => (reads > 8 ? sum / reads : unknown)))
  }
  const level = Math.max(20, (colours[3]! + colours[4]! + colours[5]!) / 3)
  return colours.map((value) => (value === unknown ? unknown : Math.min(2, value / level)))
}

/** The mean of several looks at one person, as far as each is known. */
export function meanColours(looks: readonly (readonly number[])[]): number[] {
  return (looks[0] ?? []).map((_, at) => {
    const known = looks.flatMap((look) => (look[at] === unknown ? [] : look[at]!))
    return known.length ? known.reduce((sum, value) => sum + value, 0) / known.length : unknown
  })
}

/** How different hair and clothes of two people are, as far as both are known. */
export function difference(one: readonly number[], other: readonly number[]): number {
  const known = one.flatMap((value, at) => (value === unknown || other[at]! === unknown ? [] : value - other[at]!))
  return Math.sqrt(known.reduce((sum, value) => sum + value ** 2, 0) / Math.max(1, known.length))
}
