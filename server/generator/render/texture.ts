import { lightOfSignal } from '@server/generator/render/colour'
import type { Surface } from '@server/generator/render/mesh'
import sharp from 'sharp'
import { clamp } from '@/platform/numbers'

const known = new Map<string, Promise<Buffer>>()

/** A drawing as bytes with transparency. Films ask for the same one frame after frame. */
export function texture(svg: string): Promise<Buffer> {
  const found = known.get(svg)
  if (found) return found
  const drawn = sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer()
  known.set(svg, drawn)
  if (known.size > 40) known.delete(known.keys().next().value!)
  return drawn
}

/** A drawing as a surface: in its colours, with gaps where it is empty. */
export async function drawnOn(
  svg: string,
  width: number,
  height: number,
): Promise<Required<Pick<Surface, 'cut' | 'paint'>>> {
  const picture = await texture(svg)
  const at = (u: number, v: number) => {
    const column = clamp(Math.round(u * width), 0, width - 1)
    const row = clamp(Math.round(v * height), 0, height - 1)
    return (row * width + column) * 4
  }
  return {
    cut: (u, v) => picture[at(u, v) + 3]! < 128,
    paint(spot) {
      const index = at(spot.u, spot.v)
      spot.red = lightOfSignal(picture[index]!)
      spot.green = lightOfSignal(picture[index + 1]!)
      spot.blue = lightOfSignal(picture[index + 2]!)
    },
  }
}
