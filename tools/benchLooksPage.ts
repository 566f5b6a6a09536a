/*
 * Times the looks and the other tools for the whole picture on a made-up photo of 4000 by 3000
 * pixels, inside a browser page. Each tool is a function that draws through one shared set of
 * passes or works on the pixels directly. They run strictly one after another, twice each, and
 * only the second run is logged. The work starts as soon as the script loads, and the exported
 * promise tells when it is over.
 */
import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { type Frame, Passes } from '@/engine/gpu/passes'
import { drawnPicture, turnedPicture } from '@/engine/gpu/wholePicture'
import { drawLooks, loadLooks, reachOfLooks } from '@/engine/looks/drawLooks'
import type { Looks } from '@/engine/looks/looks'
import { partOf } from '@/engine/vision/crop'
import { laidOver } from '@/engine/vision/layers'
import { stretched } from '@/engine/vision/lines'
import type { Pixels } from '@/platform/codec'

const [width, height] = [4000, 3000]
const card = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
/**
 * The drawing calls take a function to pause with; this one returns at once, so no deliberate
 * waiting is timed.
 */
const breathe = async () => {}

function picture(): Pixels {
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let at = 0; at < data.length; at += 4) {
    // `at` counts bytes, four to a pixel: red steps every 4 pixels and green every 128, while blue
    // and alpha keep the 255 of the fill.
    data[at] = (at >> 4) % 251
    data[at + 1] = (at >> 9) % 241
  }
  return { width, height, data }
}

async function measure(): Promise<void> {
  const photo = picture()
  const assets = 'packages/gui_editor/assets/'
  // Loading the looks is part of each run, but the second finds whatever the first has left in
  // `card`.
  const looked = (looks: Looks) => async () => {
    await loadLooks(card, looks)
    // `person` is declared further down, which works because this runs only once the tools are
    // called, after it has been set.
    const draw = (source: Layer, frame: Frame) => drawLooks(card, source, looks, { ...frame, people: person })
    return drawnPicture(card, photo, reachOfLooks(looks, photo) * width, draw, breathe)
  }
  // The left half is opaque black and the right half stays transparent.
  const plain = (width: number, height: number) => {
    const canvas = new OffscreenCanvas(width, height)
    canvas.getContext('2d')!.fillRect(0, 0, width / 2, height)
    return canvas.transferToImageBitmap()
  }
  const person = card.gpu.upload(plain(400, 300))
  const text = plain(3000, 900)
  const tools: Record<string, () => unknown> = {
    tune: looked({ tune: { brightness: 10, sharpness: 40 } }),
    'colour balance': looked({ tune: { colorRed: 10 } }),
    filter: looked({ table: { path: `${assets}filters/sundown.cube`, strength: 1 } }),
    'effect with a glow': looked({ effect: { path: `${assets}effects/glsl/glow.glsl`, strength: 1 } }),
    swell: looked({ moves: [{ form: 'ball', x: 0.5, y: 0.5, width: 0.4, height: 0.4, angle: 0, amount: 40 }] }),
    'background blurred to the full': looked({ bokeh: { shape: 'heart', radius: 100 } }),
    'text, laid over': () => laidOver(photo, text, { x: 0.5, y: 0.5, width: 0.75, height: 0.225, angle: 0.1 }),
    stretch: () => stretched(photo, { along: 'rows', from: 0.3, to: 0.7, amount: 30 }),
    'crop, turned freely': () =>
      turnedPicture(
        card,
        photo,
        partOf(photo, { mirrored: false, angle: 0.1, x: 0, y: 0, width: 0.8, height: 0.6 }),
        breathe,
      ),
  }
  for (const [name, tool] of Object.entries(tools)) {
    // The first run also compiles.
    await tool()
    const start = performance.now()
    await tool()
    console.log(`${name}, 12 megapixels: ${Math.round(performance.now() - start)} ms`)
  }
}

/**
 * Whoever loads the script has to await this: it settles after the last tool and rejects if one of
 * them fails.
 */
export const measured = measure()
