import { backdrop } from '@server/generator/people/backdrop'
import { over } from '@server/generator/pixels/blend'
import { hex as colourOf } from '@server/generator/pixels/colour'
import { fromPixels, type Picture } from '@server/generator/pixels/picture'
import { blend, hex, type Light, scaled } from '@server/generator/render/colour'
import { type Mesh, moved } from '@server/generator/render/mesh'
import { type Lamps, photographed } from '@server/generator/render/picture'
import type { Camera } from '@server/generator/render/raster'
import { plus, type Vec } from '@server/generator/render/vector'

interface CharacterScene {
  width: number
  height: number
  /** Light and shade of the ground, which also colour the lamps. */
  colours: readonly [light: string, shade: string]
  /** Stands behind them instead of a soft wall. */
  ground?: Picture
  /** Where the picture ends below: further down it shows more of the clothes. */
  low?: number
  seed?: number
}

/** How far something reaches to the sides and up; only what is above `from` counts. */
export function reachOf(meshes: readonly Mesh[], from = Number.NEGATIVE_INFINITY): [wide: number, high: number] {
  let [wide, high] = [0, 0]
  for (const { points, uv, surface } of meshes)
    for (let at = 0; at < points.length; at += 3) {
      if (points[at + 1]! < from || surface.cut?.(uv[(at / 3) * 2]!, uv[(at / 3) * 2 + 1]!)) continue
      wide = Math.max(wide, Math.abs(points[at]!))
      high = Math.max(high, points[at + 1]!)
    }
  return [wide, high]
}

/** Heads as large as their hair and hats allow; the busts end below the lower edge. */
function cameraFor(meshes: readonly Mesh[], isPair: boolean, width: number, height: number, low: number): Camera {
  const [wide, high] = reachOf(meshes, -9)
  const opening = Math.max(38, high + 3 - low, (isPair ? 46 : Math.min(36, wide * 2.1)) * (height / width))
  // Where width decides, more of the clothes is seen instead of empty air above.
  const end = Math.max(low - 9, Math.min(low, high + 0.12 * opening - opening))
  return portraitCamera(41 / opening, [0, end + opening / 2 + 1.6, 0])
}

/** One or two busts side by side. */
export function pictureOf(busts: readonly (readonly Mesh[])[], scene: CharacterScene): Picture {
  const { width, height, colours, seed = 1 } = scene
  const isPair = busts.length > 1
  const low = scene.low ?? (isPair ? -29 : -21.5)
  const meshes = busts.flatMap((parts, index) =>
    isPair
      ? parts.map((mesh) => moved(mesh, (place) => plus(place, [index ? 11.5 : -11.5, 0, index ? 0 : -4]), true))
      : parts,
  )
  const shot = photographed(
    {
      meshes,
      camera: cameraFor(meshes, isPair, width, height, low),
      lamps: lampsOf([hex(colours[0]), hex(colours[1])]),
      smooth: true,
    },
    width,
    height,
  )
  return over(scene.ground ?? backdrop(width, height, colourOf(colours[1]), seed), fromPixels(shot))
}

const lampsOf = ([light, shade]: readonly [Light, Light]): Lamps => ({
  key: { from: [-0.8, 0.75, 1], colour: [1.16, 1.06, 0.95] },
  rim: { from: [0.85, 0.25, -0.7], colour: scaled(blend(light, [1, 1, 1], 0.25), 0.85) },
  above: blend([0.42, 0.41, 0.44], light, 0.15),
  below: blend([0.34, 0.27, 0.25], shade, 0.2),
  softness: 1.5,
  least: 0.25,
})

/** Head and shoulders for a picture of this shape; `near` above 1 comes closer. */
export const portraitCamera = (near = 1, shift: Vec = [0, 0, 0]): Camera => ({
  eye: [shift[0], 1 + shift[1], 120],
  target: [shift[0], -1.6 + shift[1], -2],
  opening: 41 / near,
})
