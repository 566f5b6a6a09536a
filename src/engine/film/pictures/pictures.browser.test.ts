/*
 * Holds the splitting and joining of moving pictures against the browser's own decoder, pixel by
 * pixel. The GIF is built here byte by byte, so that its frames cover each way of leaving,
 * transparent pixels and a delay of zero.
 */
import { expect, test } from 'vitest'
import { framesOf } from '@/engine/film/pictures/frames'
import { Reel } from '@/engine/film/pictures/reel'
import { sourceFile } from '@/engine/sourceFile'

const side = 8
const [clear, red, green, blue] = [0, 1, 2, 3]
const colours = [0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255]

interface Part {
  readonly box: readonly [x: number, y: number, width: number, height: number]
  readonly pixel: (x: number, y: number) => number
  /** 1 stays, 2 leaves nothing, 3 leaves what was there before. */
  readonly leaving: number
  readonly delay: number
}

/** A GIF without compression: each pixel is a code of eight bits. */
function gif(parts: readonly Part[]): Blob {
  // Low byte first: 300 becomes 44, 1.
  const short = (...values: number[]) => values.flatMap((value) => [value & 255, value >> 8])
  const images = parts.flatMap(({ box, pixel, leaving, delay }) => {
    const [, , width, height] = box
    const pixels = Array.from({ length: width * height }, (_, at) => pixel(at % width, Math.floor(at / width)))
    // 0x80 clears the table of codes and 0x81 ends the data. Codes stay eight bits wide only while
    // that table has fewer than 256 entries; the largest frame here, 64 pixels, stays well below.
    // Its 66 bytes also fit into one piece, whose length must not exceed 255.
    const data = [0x80, ...pixels, 0x81]
    // The way of leaving sits above the two lowest bits, and bit 0 says that a transparent colour
    // follows: 3 gives 13. Delays are in hundredths of a second.
    const control = [0x21, 0xf9, 4, (leaving << 2) | 1, ...short(delay), clear, 0]
    return [...control, 0x2c, ...short(...box), 0, 7, data.length, ...data, 0]
  })
  // The flags 0xf6 in the head announce 128 colours, so the table is filled up to 384 bytes.
  const table = [...colours, ...Array(128 * 3 - colours.length).fill(0)]
  const head = [...new TextEncoder().encode('GIF89a'), ...short(side, side), 0xf6, 0, 0]
  return new Blob([new Uint8Array([...head, ...table, ...images, 0x3b])], { type: 'image/gif' })
}

const sparse: Part['pixel'] = (x, y) => ((x + y) % 2 ? clear : green)
const moving = gif([
  { box: [0, 0, 8, 8], pixel: () => red, leaving: 1, delay: 20 },
  { box: [2, 2, 4, 4], pixel: sparse, leaving: 3, delay: 5 },
  { box: [1, 0, 3, 5], pixel: () => blue, leaving: 2, delay: 0 },
  { box: [4, 4, 4, 4], pixel: sparse, leaving: 1, delay: 30 },
])

/** Colours as they show: what is nearly transparent has hardly any. */
async function pixelsOf(image: CanvasImageSource, width: number, height: number): Promise<number[]> {
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.drawImage(image, 0, 0)
  const { data } = context.getImageData(0, 0, width, height)
  // `at | 3` is the place of the alpha value of the same pixel: 4, 5 and 6 all lead to 7.
  return [...data].map((value, at) => (at % 4 < 3 ? (value * data[at | 3]!) / 255 : value))
}

test.each([
  ['a GIF', async () => moving],
  ['a WebP', () => sourceFile('packages/gui_editor_video/assets/stickers/recording.webp')],
])('%s shows the same frames as in the browser, in any order', async (_, read) => {
  const file = await read()
  const all = (await framesOf(file))!
  const { width, height, frames } = all
  const decoder = new ImageDecoder({ data: await file.arrayBuffer(), type: file.type })
  await decoder.tracks.ready
  expect(decoder.tracks.selectedTrack!.frameCount).toBe(frames.length)
  const reel = new Reel(all)
  const numbers = frames.map((_, index) => index)
  // Going backwards as well shows whether a frame comes out right when later ones were shown
  // before it.
  for (const index of [...numbers, ...numbers.toReversed()]) {
    const { image } = await decoder.decode({ frameIndex: index })
    const [own, wanted] = [await pixelsOf(await reel.show(index), width, height), await pixelsOf(image, width, height)]
    const worst = own.reduce((most, value, at) => Math.max(most, Math.abs(value - wanted[at]!)), 0)
    expect(worst, `frame ${index}`).toBeLessThanOrEqual(2)
    if (image.duration) expect(frames[index]!.seconds).toBeCloseTo(image.duration / 1e6)
    image.close()
  }
})

test('it goes on again and again; a file that is cut off has the frames that are whole', async () => {
  const all = (await framesOf(moving))!
  const reel = new Reel(all)
  // 0.2, 0.05, 0.1 and 0.3 seconds.
  expect([0, 0.21, 0.26, 0.36, 0.66, 1.31].map((second) => reel.indexAt(second))).toEqual([0, 1, 2, 3, 0, 0])
  // Twelve bytes less cut into the pixels of the fourth frame, so three whole ones remain.
  expect((await framesOf(moving.slice(0, moving.size - 12)))!.frames).toHaveLength(3)
  expect(await framesOf(new Blob(['no picture at all']))).toBeNull()
})
