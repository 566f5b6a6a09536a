import sharp, { type OverlayOptions } from 'sharp'
import { erased, versions } from '../../edited'
import { fine } from '../../filmed'
import { type Frame, figureOf, type Model, photoOf } from '../../people'
import { changedBy, drawn, type Plate, stacked } from '../../plate'
import type { Size } from './kit'

type Place = Omit<Frame, 'width' | 'height'> & { who: Model }

/** Where a layer covers a picture; a little more, so that no trace of an edge stays. */
async function shapeOf(layer: OverlayOptions, { width, height }: Size): Promise<Plate> {
  const input = await sharp(layer.input as Buffer)
    .linear([0, 0, 0, 1], [255, 255, 255, 0])
    .png()
    .toBuffer()
  const shape = await stacked(await drawn(width, height, ''), [{ ...layer, input }])
  return changedBy(shape, (image) => image.blur(width / 90).linear(12, 0))
}

/** Somebody outdoors whom a stranger has walked behind, and the same photo after the eraser took the stranger. */
export async function withStranger(size: Size, { who, ...place }: Place, stranger: Place): Promise<Plate[]> {
  const whole = fine(size)
  const frame = { ...whole, ...place }
  const far = await figureOf(stranger.who, 'outdoors', { ...stranger, ...whole })
  // Nobody in the distance is as sharp as who is photographed.
  const passing = {
    ...far,
    input: await sharp(far.input as Buffer)
      .blur(whole.width / 500)
      .toBuffer(),
  }
  const photo = await stacked(await photoOf(who, 'outdoors', frame), [
    passing,
    await figureOf(who, 'outdoors', frame, true),
  ])
  return versions(size, photo, erased(await shapeOf(passing, whole)))
}

/** The place of a photo without its person, and that person as a layer. */
export async function lifted({ who, ...place }: Place & Frame) {
  const photo = await photoOf(who, 'outdoors', place)
  const person = await figureOf(who, 'outdoors', place, true)
  return { empty: await erased(await shapeOf(person, place))(photo), person }
}
