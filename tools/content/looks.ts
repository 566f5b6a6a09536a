import { type Look, looked } from '@server/generator/looks/looks'
import { pictureFrom, plateFrom } from './grounds'
import { changedBy, type Plate } from './plate'

/** A picture in one of the looks that the app's own generator makes, so that examples promise nothing else. */
/** Brush strokes and blocks must still be seen in a small picture, so these looks work on so many pixels at most. */
const coarse: Partial<Record<Look, number>> = { pixel: 190, oil: 320, sketch: 400 }

export async function styled(plate: Plate, look: Look, seed = 3): Promise<Plate> {
  const { width, height } = plate
  const share = (coarse[look] ?? Number.POSITIVE_INFINITY) / Math.max(width, height)
  if (share >= 1) return inLook(plate, look, seed)
  const small = await changedBy(plate, (image) =>
    image.resize(Math.round(width * share), Math.round(height * share), { fit: 'fill' }),
  )
  return changedBy(inLook(small, look, seed), (image) =>
    image.resize(width, height, { fit: 'fill', kernel: look === 'pixel' ? 'nearest' : 'lanczos3' }),
  )
}

const inLook = (plate: Plate, look: Look, seed: number): Plate => plateFrom(looked(pictureFrom(plate), look, seed))
