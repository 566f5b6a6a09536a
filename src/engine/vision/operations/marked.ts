/*
 * Works on what a person has marked with strokes: erases it, cuts it out, lifts it into a file of
 * its own, or lays pictures over and behind the base. A mask comes in its own size, so `markedIn`
 * turns it into shares from 0 to 1, and the helpers convert between its places and those of the
 * picture. Whether a whole face is marked decides how far hair is looked for. Except for the file
 * that `liftMarked` writes, results go to `session.output`, and the base is read anew by each
 * operation.
 */
import { bitmapOf, maskPixels, pixelsOf } from '@/engine/pixels'
import { sourceFile } from '@/engine/sourceFile'
import { erased, withHair } from '@/engine/vision/fill/erase'
import type { MarkedPart } from '@/engine/vision/fill/material'
import { unveiled, veilIn } from '@/engine/vision/fill/veil'
import { writingIn } from '@/engine/vision/fill/writing'
import { blurredBehind, laidOver } from '@/engine/vision/layers'
import { hairOf } from '@/engine/vision/person'
import { cropped } from '@/engine/vision/pictures'
import type { Box } from '@/engine/vision/seen'
import type { SessionState } from '@/engine/vision/session'
import { browserSessions } from '@/engine/vision/trained/browserSessions'
import { partOf, stretchedRows } from '@/engine/vision/trained/colourFit'
import { cutOut } from '@/engine/vision/trained/edgeColours'
import { matted } from '@/engine/vision/trained/matting'
import type { Backdrop, Layer, Placement } from '@/engine/vision/visionEngine'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'

/** How far loose hair stands off a head, in shares of the face's height; other things have a harder edge. */
export const hairReach = 0.12
/**
 * A share of the picture's longer side, not of a face: 16 pixels of 4000.
 */
const edgeReach = 0.004

/** The marked thing goes with its hair and its shadow. Nobody in `staying` is touched, or painted on. */
export async function eraseMarked(session: SessionState, mask: Blob, staying?: Blob): Promise<void> {
  const base = session.needBase()
  const { pixels } = base
  const marked = await markedIn(mask)
  const { breathe } = session.tasks
  const faces = await base.faces()
  // Only faces marked as a whole count as heads; a spot on a cheek brings no hair with it.
  const heads = faces.filter(({ box }) => isMarked(marked, pixels, box)).map(({ box }) => box.height)
  // Here the reach is a share of the longer side: a head of 500 pixels in a picture of 4000 gives
  // 0.12 * 500 / 4000 = 0.015. The 0 in front keeps an empty list from giving minus infinity.
  const reach = (hairReach * Math.max(0, ...heads)) / Math.max(pixels.width, pixels.height)
  // A spot on somebody's face stands on no ground.
  const shadow = heads.length > 0 || !faces.some(({ box }) => liesIn(marked, pixels, box))
  const whole = heads.length ? await withHair(pixels, marked, reach, breathe) : marked
  // The mask of those who stay is brought to the size of the picture. Without one this is
  // `undefined`.
  const hidden = staying && wholeMask(await markedIn(staying), pixels)
  session.output = await erased(pixels, whole, browserSessions, { hidden, breathe, shadow })
}

/** Takes away only the writing under the strokes, so that what it stands on remains. */
export async function eraseWriting(session: SessionState, mask: Blob): Promise<void> {
  const base = session.needBase()
  const { pixels } = base
  const { breathe } = session.tasks
  const marked = await markedIn(mask)
  // A veil is tried first. Where there is one, the picture beneath it is worked out from the
  // pixels, and only its rim has to be painted anew.
  const veil = veilIn(pixels, marked)
  if (veil) {
    session.output = await erased(unveiled(pixels, veil), veil.rim, browserSessions, { exactly: true, breathe })
    return
  }
  const writing = writingIn(pixels, marked)
  // Around letters a little more goes, so that no trace of them is continued. Of a face every bit counts.
  const exactly = (await base.faces()).some(({ box }) => touches(writing, pixels, box))
  session.output = await erased(pixels, writing, browserSessions, { exactly, breathe })
}

/** What is marked, with its hair and in its own colours; the rest becomes transparent. */
export async function cutOutMarked(session: SessionState, mask: Blob): Promise<void> {
  session.output = await thingIn(session, mask)
}

/** Takes the marked thing out of the picture and writes it to `path`. Answers where it was. */
export async function liftMarked(session: SessionState, mask: Blob, path: string, staying?: Blob): Promise<Placement> {
  const { width, height } = session.needBase().pixels
  const thing = await thingIn(session, mask)
  const alpha = new Uint8ClampedArray(width * height)
  // The alpha of the cut-out, each fourth byte, tells what belongs to the thing, with its hair and
  // soft edges.
  for (let at = 0; at < alpha.length; at++) alpha[at] = thing.data[at * 4 + 3]!
  const part = partOf(alpha, width, height, 2)
  if (!part) throw new PlatformError('not-found', 'Nothing was marked')
  // Both steps start from the base, so erasing does not harm the thing that is already cut out.
  // The file comes last: if erasing fails, none is written.
  await eraseMarked(session, mask, staying)
  await session.write(path, cropped(thing, part))
  const longer = Math.max(width, height)
  // The centre is in shares of width and height, but both sizes are in shares of the longer side,
  // so that the shape is kept. A part of 1000 by 500 at 500, 250 in a picture of 4000 by 3000
  // gives x 0.25, y 0.167, width 0.25 and height 0.125.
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

export async function placeImages(session: SessionState, layers: readonly Layer[]): Promise<void> {
  // The first layer lies lowest, and each next one covers those before it.
  session.output = layers.reduce((below, { image, place }) => laidOver(below, image, place), session.needBase().pixels)
  // The bitmaps are used up here: the caller cannot draw them again.
  for (const { image } of layers) image.close()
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
    context.drawImage(await bitmapOf(blurredBehind(pixels, backdrop.blurred)), 0, 0, width, height)
  } else {
    const photo = await upright(backdrop.photo)
    const { place } = backdrop
    const longer = Math.max(width, height)
    const [across, down] = [place.width * longer, place.height * longer]
    // `place` names the centre while `drawImage` wants the corner, hence the halves. A width of 1
    // and a height of 0.75 around 0.5, 0.5 fill a picture of 4000 by 3000 from 0, 0.
    context.drawImage(photo, place.x * width - across / 2, place.y * height - down / 2, across, down)
    photo.close()
  }
  // Comes last, so that what was drawn before shows only through the transparent parts.
  context.drawImage(await bitmapOf(pixels), 0, 0)
  session.output = pixelsOf(canvas.transferToImageBitmap())
}

/**
 * Photos may carry their rotation as a note beside the pixels; this option applies it while
 * decoding.
 */
const upright = async (path: string): Promise<ImageBitmap> =>
  createImageBitmap(await sourceFile(path), { imageOrientation: 'from-image' })

async function markedIn(mask: Blob): Promise<MarkedPart> {
  const { width, height, data } = await maskPixels(mask)
  const values = new Float32Array(width * height)
  // The first of the four channels is enough: 255 becomes 1, and 0 stays 0.
  for (let at = 0; at < values.length; at++) values[at] = data[at * 4]! / 255
  return { width, height, values }
}

/** Whether a face is marked as a whole, not only a spot on it. */
function isMarked({ width, height, values }: MarkedPart, picture: Pixels, { x, y, width: across, height: down }: Box) {
  // Looks up a point of the face box in the mask, whose size may differ. In a picture 4000 wide
  // with a mask of 1000, the middle of a face at 800 with a width of 400 is 1000, thus column 250.
  const isInside = (right: number, below: number) =>
    values[
      Math.floor(((y + down * below) * height) / picture.height) * width +
        Math.floor(((x + across * right) * width) / picture.width)
    ]! > 0.5
  // The middle and a point on either side must all be marked, which a small spot cannot manage.
  return isInside(0.5, 0.5) && isInside(0.25, 0.4) && isInside(0.75, 0.4)
}

/** Whether nothing is marked outside a box. */
function liesIn({ width, height, values }: MarkedPart, picture: Pixels, box: Box): boolean {
  const [scaleX, scaleY] = [picture.width / width, picture.height / height]
  return values.every((value, at) => {
    // Faint marks do not count, so a mask without any clear mark lies in every box.
    if (value <= 0.5) return true
    const [x, y] = [(at % width) * scaleX - box.x, Math.floor(at / width) * scaleY - box.y]
    return x >= 0 && y >= 0 && x < box.width && y < box.height
  })
}

function touches({ width, height, values }: MarkedPart, picture: Pixels, box: Box): boolean {
  const [scaleX, scaleY] = [width / picture.width, height / picture.height]
  // The box is brought into the mask's scale and cut at its borders, so a face that reaches out of
  // the picture reads no values beyond a row.
  const [right, bottom] = [
    Math.min(width, (box.x + box.width) * scaleX),
    Math.min(height, (box.y + box.height) * scaleY),
  ]
  for (let y = Math.max(0, Math.floor(box.y * scaleY)); y < bottom; y++)
    for (let x = Math.max(0, Math.floor(box.x * scaleX)); x < right; x++) if (values[y * width + x]! > 0.5) return true
  return false
}

async function thingIn(session: SessionState, mask: Blob): Promise<Pixels> {
  const base = session.needBase()
  const { pixels } = base
  const marked = await markedIn(mask)
  const people = (await base.faces()).filter(({ box }) => isMarked(marked, pixels, box))
  // This reach is in pixels, unlike the one in `eraseMarked`: the tallest marked face of 500 gives
  // 60. Without a marked face it follows the size of the picture.
  const reach = people.length
    ? hairReach * Math.max(...people.map(({ box }) => box.height))
    : edgeReach * Math.max(pixels.width, pixels.height)
  // Hair is searched for only around the marked faces, so that other people in the picture add
  // none.
  const hair = people.length ? await hairOf(pixels, people, base.models) : undefined
  const fine = await matted(pixels, wholeMask(marked, pixels), reach, session.tasks.breathe, hair)
  return cutOut(pixels, fine, reach)
}

function wholeMask(marked: MarkedPart, { width, height }: Pixels): Uint8ClampedArray {
  const whole = new Uint8ClampedArray(width * height)
  stretchedRows(marked.values, marked.width, marked.height, width, height, (row, y) => {
    // Each stretched row is written out at once, from shares back to bytes: 1 becomes 255, and
    // values between are rounded by the clamped array.
    for (let x = 0, at = y * width; x < width; x++, at++) whole[at] = row[x]! * 255
  })
  return whole
}
