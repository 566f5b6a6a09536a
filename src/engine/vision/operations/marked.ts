import { bitmapOf, maskPixels, pixelsOf } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import { erased, type MarkedPart, withHair } from '@/engine/vision/fill/erase'
import { writingIn } from '@/engine/vision/fill/writing'
import { blurredBehind, laidOver } from '@/engine/vision/layers'
import type { Box } from '@/engine/vision/models'
import { cropped } from '@/engine/vision/pictures'
import type { SessionState } from '@/engine/vision/session'
import { partOf, stretchedRows } from '@/engine/vision/trained/colourFit'
import { cutOut } from '@/engine/vision/trained/edgeColours'
import { matted } from '@/engine/vision/trained/matting'
import type { Backdrop, Placement } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'

/** How far loose hair stands off a head, in shares of the face's height; other things have a harder edge. */
const hairReach = 0.12
const edgeReach = 0.004
/** Whoever marks so much of the people there means one of them as a whole. */
const wholePerson = 0.1
/** A mark that covers people by less than this lies beside them. */
const besidePeople = 0.2

export async function eraseMarked(session: SessionState, mask: Blob): Promise<void> {
  const base = session.needBase()
  const { pixels } = base
  const marked = await markedIn(mask)
  const person = await base.person()
  const heads = (await base.faces()).filter(({ box }) => isMarked(marked, pixels, box)).map(({ box }) => box.height)
  const reach = (hairReach * Math.max(0, ...heads)) / Math.max(pixels.width, pixels.height)
  const whole = heads.length ? await withHair(pixels, marked, reach, session.tasks.breathe) : marked
  session.output = erased(pixels, whole, staysClosed(marked, pixels, person) ? person : undefined)
}

/**
 * Whether the gap is better closed without the people beside it. A scratch across a face is not: what belongs there is
 * skin and hair.
 */
function staysClosed({ width, height, values }: MarkedPart, picture: Pixels, person: Uint8ClampedArray): boolean {
  let [people, marked, both] = [0, 0, 0]
  for (let y = 0, at = 0; y < height; y++) {
    const row = Math.floor(((y + 0.5) * picture.height) / height) * picture.width
    for (let x = 0; x < width; x++, at++) {
      const isPerson = person[row + Math.floor(((x + 0.5) * picture.width) / width)]! > 127
      const isHole = values[at]! > 0.5
      if (isPerson) people++
      if (isHole) marked++
      if (isPerson && isHole) both++
    }
  }
  return both > people * wholePerson || both < marked * besidePeople
}

/** Takes away only the writing under the strokes, so that what it stands on remains. */
export async function eraseWriting(session: SessionState, mask: Blob): Promise<void> {
  const { pixels } = session.needBase()
  session.output = erased(pixels, writingIn(pixels, await markedIn(mask)))
}

/** What is marked, with its hair and in its own colours; the rest becomes transparent. */
export async function cutOutMarked(session: SessionState, mask: Blob): Promise<void> {
  session.output = await thingIn(session, mask)
}

/** Takes the marked thing out of the picture and writes it to `path`. Answers where it was. */
export async function liftMarked(session: SessionState, mask: Blob, path: string): Promise<Placement> {
  const { width, height } = session.needBase().pixels
  const thing = await thingIn(session, mask)
  const alpha = new Uint8ClampedArray(width * height)
  for (let at = 0; at < alpha.length; at++) alpha[at] = thing.data[at * 4 + 3]!
  const part = partOf(alpha, width, height, 2)
  if (!part) throw new PlatformError('not-found', 'Nothing was marked')
  await eraseMarked(session, mask)
  await session.write(path, cropped(thing, part))
  const longer = Math.max(width, height)
  return {
    x: (part.x + part.width / 2) / width,
    y: (part.y + part.height / 2) / height,
    width: part.width / longer,
    height: part.height / longer,
    angle: 0,
  }
}

/** Lays a picture over the base. */
export async function placePicture(session: SessionState, path: string, place: Placement): Promise<void> {
  const image = await createImageBitmap(await sourceFile(path))
  session.output = laidOver(session.needBase().pixels, image, place)
  image.close()
}

/** Puts something behind a picture that is partly transparent. */
export async function putBehind(session: SessionState, backdrop: Backdrop): Promise<void> {
  const { pixels } = session.needBase()
  const { width, height } = pixels
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  if ('colour' in backdrop) {
    context.fillStyle = backdrop.colour
    context.fillRect(0, 0, width, height)
  } else if ('blurred' in backdrop) {
    const photo = await upright(backdrop.blurred)
    context.drawImage(await bitmapOf(blurredBehind(pixels, photo)), 0, 0, width, height)
    photo.close()
  } else {
    const photo = await upright(backdrop.photo)
    const { place } = backdrop
    const longer = Math.max(width, height)
    const [across, down] = [place.width * longer, place.height * longer]
    context.drawImage(photo, place.x * width - across / 2, place.y * height - down / 2, across, down)
    photo.close()
  }
  context.drawImage(await bitmapOf(pixels), 0, 0)
  session.output = pixelsOf(canvas.transferToImageBitmap())
}

const upright = async (path: string): Promise<ImageBitmap> =>
  createImageBitmap(await sourceFile(path), { imageOrientation: 'from-image' })

async function markedIn(mask: Blob): Promise<MarkedPart> {
  const { width, height, data } = await maskPixels(mask)
  const values = new Float32Array(width * height)
  for (let at = 0; at < values.length; at++) values[at] = data[at * 4]! / 255
  return { width, height, values }
}

const isMarked = ({ width, height, values }: MarkedPart, picture: Pixels, { x, y, width: across, height: down }: Box) =>
  values[
    Math.floor(((y + down / 2) * height) / picture.height) * width +
      Math.floor(((x + across / 2) * width) / picture.width)
  ]! > 0.5

async function thingIn(session: SessionState, mask: Blob): Promise<Pixels> {
  const base = session.needBase()
  const { pixels } = base
  const marked = await markedIn(mask)
  const heads = (await base.faces()).filter(({ box }) => isMarked(marked, pixels, box)).map(({ box }) => box.height)
  const reach = heads.length ? hairReach * Math.max(...heads) : edgeReach * Math.max(pixels.width, pixels.height)
  const whole = new Uint8ClampedArray(pixels.width * pixels.height)
  stretchedRows(marked.values, marked.width, marked.height, pixels.width, pixels.height, (row, y) => {
    for (let x = 0, at = y * pixels.width; x < pixels.width; x++, at++) whole[at] = row[x]! * 255
  })
  const fine = await matted(pixels, whole, reach, session.tasks.breathe)
  return cutOut(pixels, fine, reach)
}
