import { drawSample, type Sample } from '@/engine/film/moving/samples'
import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { Passes } from '@/engine/gpu/passes'
import { sourceFile } from '@/engine/sourceFile'
import { Moved, serveCalls } from '@/platform/browser/workerCalls'

let passes: Passes
let pictures: readonly [Layer, Layer]
const texts = new Map<string, Promise<string>>()

/** The middle of a picture as a square. Faces are seldom in its lower half. */
async function squareOf(picture: ImageBitmap, side: number): Promise<Layer> {
  const size = Math.min(picture.width, picture.height)
  const [x, y] = [(picture.width - size) / 2, (picture.height - size) * 0.3]
  const square = await createImageBitmap(picture, x, y, size, size, {
    resizeWidth: side,
    resizeHeight: side,
    resizeQuality: 'high',
    premultiplyAlpha: 'premultiply',
  })
  return passes.gpu.upload(square)
}

const handlers = {
  async start([one, other = one!]: readonly ImageBitmap[], side: number): Promise<void> {
    passes = new Passes(new Gpu(new OffscreenCanvas(side, side)))
    pictures = [await squareOf(one!, side), await squareOf(other, side)]
  },
  /** Null for a file that is missing or broken. */
  async draw(sample: Sample, after: number): Promise<Moved<ImageBitmap> | null> {
    const text = texts.get(sample.path) ?? sourceFile(sample.path).then((file) => file.text())
    texts.set(sample.path, text)
    const drawn = drawSample(passes, await text, sample, pictures, after)
    if (!drawn) return null
    passes.gpu.show(drawn)
    passes.gpu.release(drawn)
    const image = passes.gpu.canvas.transferToImageBitmap()
    return new Moved(image, [image])
  },
}

export type SampleWorker = typeof handlers

serveCalls(handlers)
