import { stamp } from '@server/generator/pixels/blend'
import { type Picture, resized } from '@server/generator/pixels/picture'
import type { Stage } from '@server/generator/scenes/stage'

export interface Layer {
  picture: Picture
  /** 0 for the background; nearer layers move more when the camera does. */
  near: number
}

/** A scene that is painted once; a film then moves its layers against each other. */
export function layersStage(paint: (width: number, height: number) => Promise<Layer[]>): Stage {
  let painted: { width: number; height: number; layers: Layer[] } | null = null
  return {
    frame: async (width, height, seconds) => {
      if (seconds === 0 && !painted) {
        // A still needs no room for movement.
        const layers = await paint(width, height)
        const still = {
          ...layers[0]!.picture,
          red: layers[0]!.picture.red.slice(),
          green: layers[0]!.picture.green.slice(),
          blue: layers[0]!.picture.blue.slice(),
        }
        for (const layer of layers.slice(1)) stamp(still, layer.picture, 0, 0)
        return still
      }
      if (painted?.width !== width || painted.height !== height) {
        painted = { width, height, layers: await paint(width, height) }
      }
      let result: Picture | null = null
      for (const { picture, near } of painted.layers) {
        const scale = 1.06 + seconds * (0.008 + near * 0.014)
        const [w, h] = [Math.round(width * scale), Math.round(height * scale)]
        const shift = Math.sin(seconds * 0.4) * width * (0.006 + near * 0.02)
        const large = await resized(picture, w, h)
        result ??= { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
        stamp(result, large, Math.round((width - w) / 2 + shift), Math.round((height - h) / 2))
      }
      return result!
    },
  }
}
