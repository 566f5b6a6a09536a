import { Gpu } from '@/engine/gpu/gpu'
import { kernelText, tableKernel } from '@/engine/gpu/kernelText'
import { noMoves, withBulge } from '@/engine/gpu/moves'
import { Passes, reachOfBokeh } from '@/engine/gpu/passes'
import { type Draw, drawnPicture, turnedPicture } from '@/engine/gpu/wholePicture'
import { partOf } from '@/engine/vision/crop'
import { laidOver } from '@/engine/vision/layers'
import { stretched } from '@/engine/vision/lines'
import type { Pixels } from '@/platform/codec'

const [width, height] = [4000, 3000]
const card = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
const breathe = async () => {}

function picture(): Pixels {
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let at = 0; at < data.length; at += 4) {
    data[at] = (at >> 4) % 251
    data[at + 1] = (at >> 9) % 241
  }
  return { width, height, data }
}

async function measure(): Promise<void> {
  const photo = picture()
  const drawn =
    (draw: Draw, reach = 0) =>
    () =>
      drawnPicture(card, photo, reach * width, draw, breathe)
  const moves = withBulge(noMoves(width / height), {
    ...{ form: 'ball', x: 0.5, y: 0.5, width: 0.4, height: 0.4, angle: 0, amount: 40 },
  } as const)
  const grid = card.gpu.uploadGrid(moves.values, moves.columns, moves.rows)
  const table = card.gpu.uploadTable(new Float32Array(13 ** 3 * 3).fill(0.5), 13)
  const [look, soft] = [
    kernelText(tableKernel),
    kernelText(`uniform float uIntensity;
      void main() { ivec2 at = ivec2(gl_GlobalInvocationID.xy); imageStore(outputImage, at, softLoad(at)); }`),
  ]
  const plain = (width: number, height: number) => {
    const canvas = new OffscreenCanvas(width, height)
    canvas.getContext('2d')!.fillRect(0, 0, width / 2, height)
    return canvas.transferToImageBitmap()
  }
  const person = card.gpu.upload(plain(400, 300))
  const text = plain(3000, 900)
  const tools: Record<string, () => unknown> = {
    tune: drawn((source, frame) => card.tune(source, source, { brightness: 10, sharpness: 40 }, frame), 0.01),
    'colour balance': drawn((source, frame) => card.tune(source, source, { colorRed: 10 }, frame)),
    filter: drawn((source, frame) => card.kernel(source, source, look, { intensity: 1, table }, frame)),
    'effect with a glow': drawn((source, frame) => card.kernel(source, source, soft, { intensity: 1 }, frame), 1),
    swell: drawn((source, frame) => card.warp(source, source, grid, frame), 0.1),
    'background blurred to the full': drawn(
      (source, frame) => card.bokeh(source, source, person, { shape: 'heart', radius: 100, intensity: 100 }, frame),
      reachOfBokeh(100),
    ),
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

export const measured = measure()
