export interface Size {
  width: number
  height: number
}

/** Encoders take only even sides, and some refuse shorter ones. */
const shortestSide = 128

/** The size nearest to this one that every encoder takes; null when nothing is left of it. */
export function encodableSize({ width, height }: Size): Size | null {
  const even = { width: evenFloor(width), height: evenFloor(height) }
  if (!(even.width > 0 && even.height > 0)) return null
  const scale = Math.max(1, shortestSide / even.width, shortestSide / even.height)
  return scale === 1 ? even : { width: evenCeil(even.width * scale), height: evenCeil(even.height * scale) }
}

/** The size without more than so many pixels, in the same proportions. */
export function cappedArea({ width, height }: Size, most: number): Size {
  const scale = Math.min(1, Math.sqrt(most / (width * height)))
  return { width: width * scale, height: height * scale }
}

/** The longer side cut to `longest`, both sides even; null when the size is fine as it is. */
export function evenFitSize(width: number, height: number, longest: number): Size | null {
  if (!(longest > 0 && width > 0 && height > 0) || Math.max(width, height) <= longest) return null
  const scale = longest / Math.max(width, height)
  return { width: evenFloor(width * scale), height: evenFloor(height * scale) }
}

const evenFloor = (side: number): number => Math.floor(side) - (Math.floor(side) % 2)
const evenCeil = (side: number): number => Math.ceil(side) + (Math.ceil(side) % 2)
