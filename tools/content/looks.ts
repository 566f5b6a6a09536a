import { type Look, looked } from '@server/generator/looks/looks'
import { fromPixels } from '@server/generator/pixels/picture'
import { plateFrom } from './grounds'
import type { Plate } from './plate'

/** A picture in one of the looks that the app's own generator makes, so that examples promise nothing else. */
export const styled = (plate: Plate, look: Look, seed = 3): Plate => {
  const pixels = new Uint8ClampedArray(plate.width * plate.height * 4).fill(255)
  for (let from = 0, to = 0; to < pixels.length; from += 3, to += 4)
    for (let part = 0; part < 3; part++) pixels[to + part] = plate.data[from + part]!
  return plateFrom(looked(fromPixels({ width: plate.width, height: plate.height, data: pixels }), look, seed))
}
