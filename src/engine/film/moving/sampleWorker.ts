/*
 * Draws entries of the catalogues in a worker and hands each one back as an ImageBitmap. `start`
 * sets up a square canvas with its card and uploads two pictures; `draw` then chooses a path by
 * the kind of the entry, shows the resulting layer on that canvas and takes the image from it.
 * They share `passes`, `pictures` and the two maps, so `start` has to finish before the first
 * `draw`. When the card is lost, `begin` replaces what lived on it, and a waiting `draw` tries
 * again.
 */
import type { Drawing } from '@/engine/film/drawing'
import { wholeCrop } from '@/engine/film/film'
import { drawSample, type Sample, sampleMoment } from '@/engine/film/moving/samples'
import { boxAround, laid } from '@/engine/film/place'
import type { Drawn } from '@/engine/film/scene'
import { copyText } from '@/engine/film/shaders'
import { openText } from '@/engine/film/texts/textDrawing'
import { Gpu, type Layer, whenCardIsBack } from '@/engine/gpu/gpu'
import { Passes, wholeOf } from '@/engine/gpu/passes'
import { drawLooks, loadLooks } from '@/engine/looks/drawLooks'
import { sourceFile } from '@/engine/sourceFile'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'

let passes: Passes
let pictures: readonly [Layer, Layer]
/**
 * Holds promises, so that calls for the same path share one read even while it is still running.
 */
const texts = new Map<string, Promise<string>>()
const drawings = new Map<string, Drawing<Words>>()
type Words = Extract<Drawn, { kind: 'text' }>

/** Moving words over the first picture. */
async function drawWords({ path, seconds, words = '' }: Sample, second: number): Promise<Layer> {
  const { gpu } = passes
  const [picture] = pictures
  const { width, height } = picture
  const drawing = drawings.get(path) ?? openText(passes)
  drawings.set(path, drawing)
  const box = { width: width * 0.9, height: height * 0.6 }
  const style = { assetPath: path, customText: words }
  const text = await drawing.at({ kind: 'text', text: words, style, second, of: seconds }, box)
  const target = gpu.blank(width, height, [0, 0, 0, 1])
  gpu.drawOver(target, copyText, { image: picture, opacity: 1 }, wholeOf(picture))
  const place = { x: 0.5, y: 0.5, size: { width: 0.9, height: 0.6 }, rotation: 0, mirrored: false, crop: wholeCrop }
  gpu.drawOver(target, copyText, { image: text.source as Layer, opacity: 1 }, boxAround(laid(place, text, picture)))
  return target
}

function textAt(path: string): Promise<string> {
  const text = texts.get(path) ?? sourceFile(path).then((file) => file.text())
  texts.set(path, text)
  // What was out of reach may be there later.
  text.catch(() => texts.delete(path))
  return text
}

/** The middle of a picture as a square. Faces are seldom in its lower half. */
async function squareOf({ gpu }: Passes, picture: ImageBitmap, side: number): Promise<Layer> {
  const size = Math.min(picture.width, picture.height)
  // A picture of 1080 by 1920 gives a square of 1080 that begins at y = 840 * 0.3 = 252, above the
  // true middle at 420.
  const [x, y] = [(picture.width - size) / 2, (picture.height - size) * 0.3]
  const square = await createImageBitmap(picture, x, y, size, size, {
    resizeWidth: side,
    resizeHeight: side,
    resizeQuality: 'high',
    premultiplyAlpha: 'premultiply',
  })
  return gpu.upload(square)
}

/** Filters stand still. */
async function drawFilter(path: string): Promise<Layer | null> {
  const looks = { table: { path, strength: 1 } }
  await loadLooks(passes, looks)
  const drawn = drawLooks(passes, pictures[0], looks)
  // Getting the same layer back means that no look was drawn. It must not be passed on, since
  // `imageOf` releases what it gets and later samples still need the first picture.
  return drawn === pictures[0] ? null : drawn
}

async function drawMoving(sample: Sample, after: number): Promise<Layer | null> {
  if (sample.kind === 'filter') return drawFilter(sample.path)
  if (sample.kind === 'text') return drawWords(sample, sampleMoment(sample, after).time)
  return drawSample(passes, await textAt(sample.path), sample, pictures, after)
}

async function imageOf(sample: Sample, after: number): Promise<ImageBitmap | null> {
  const drawn = await drawMoving(sample, after)
  if (!drawn) return null
  // No await may come between showing and transferring: another `draw` could put its own picture
  // on the shared canvas.
  passes.gpu.show(drawn)
  passes.gpu.release(drawn)
  return passes.gpu.canvas.transferToImageBitmap()
}

const handlers = {
  // A single picture serves as both.
  async start([one, other = one!]: readonly ImageBitmap[], side: number): Promise<void> {
    const canvas = new OffscreenCanvas(side, side)
    const begin = async () => {
      const card = new Passes(new Gpu(canvas))
      pictures = [await squareOf(card, one!, side), await squareOf(card, other, side)]
      drawings.clear()
      // Set last, because `draw` takes a new `passes` as the sign that the pictures are uploaded
      // again and the drawings of the old card are gone.
      passes = card
    }
    await begin()
    whenCardIsBack(canvas, begin)
  },
  /** Null for a file that is broken. */
  async draw(sample: Sample, after: number): Promise<Moved<ImageBitmap> | null> {
    for (;;) {
      const card = passes
      const isLost = () => card.gpu.isLost || card.gpu.gl.isContextLost()
      // An error counts only while the card is there. After a loss the result is dropped, whatever
      // it was, and the loop draws the sample again.
      const image = await imageOf(sample, after).catch((error) => {
        if (!isLost()) throw error
        return null
      })
      if (!isLost()) return image && new Moved(image, [image])
      // Phones take the graphics card away from a page that nobody sees, and give it back.
      while (passes === card) await new Promise(requestAnimationFrame)
    }
  },
}

export type SampleWorker = typeof handlers

serveCalls(handlers)
