/*
 * Runs the codec in a real browser on pictures that are drawn on the spot or embedded as data, and
 * checks sizes, colours and error codes. One codec over one file store serves all tests: most
 * write a file and read it back by name, while the encoding test hands blobs over directly.
 * Colours that pass through lossy steps are compared with a tolerance, the others exactly.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { openCodec } from '@/platform/browser/codec'
import { memoryFiles } from '@/platform/fake/memoryDisk'

/**
 * Shared by all tests, which stay apart because each uses file names of its own.
 */
const files = memoryFiles()
const codec = openCodec(files)
const draw = (width: number, height: number, paint: (context: OffscreenCanvasRenderingContext2D) => void) => {
  const canvas = new OffscreenCanvas(width, height)
  paint(canvas.getContext('2d')!)
  return canvas
}
/** Red on the left, blue on the right. */
const halves = draw(60, 40, (context) => {
  context.fillStyle = '#f00'
  context.fillRect(0, 0, 30, 40)
  context.fillStyle = '#00f'
  context.fillRect(30, 0, 30, 40)
})
/**
 * Walks over the expected values only, so four numbers check just the first pixel of a longer
 * array. The tolerance of 3 absorbs rounding and JPEG loss, such as 254 for 255.
 */
const near = (actual: ArrayLike<number>, expected: number[]) => {
  for (const [index, value] of expected.entries()) expect(Math.abs(actual[index]! - value)).toBeLessThanOrEqual(3)
}

/** A JPEG as phones write it: lying on its side, with a note that says how to hold it. */
async function turnedPhoto(): Promise<Blob> {
  const jpeg = new Uint8Array(await (await halves.convertToBlob({ type: 'image/jpeg', quality: 1 })).arrayBuffer())
  // biome-ignore format: one field: orientation 6
  const exif = [0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, 0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0]
  // A JPEG must begin with its two-byte start marker, so the note is spliced in right behind it.
  return new Blob([jpeg.subarray(0, 2), new Uint8Array(exif), jpeg.subarray(2)], { type: 'image/jpeg' })
}

describe('pictures', () => {
  beforeAll(async () => files.write('photo.jpg', await turnedPhoto()))

  it('come out upright, in any size', async () => {
    // Stored as 60 × 40, but reported as it is seen: the sides are swapped.
    expect(await codec.size('photo.jpg')).toEqual({ width: 40, height: 60, type: 'image/jpeg', frames: 1 })
    const whole = codec.pixels(await codec.decode('photo.jpg'))
    // The size asked for is meant upright too: 20 × 30 is half of 40 × 60.
    const small = codec.pixels(await codec.decode('photo.jpg', { width: 20, height: 30 }))
    expect([whole.width, whole.height, small.width, small.height]).toEqual([40, 60, 20, 30])
    // A quarter turn clockwise brings the left half to the top, so the first pixel is red and the
    // last one blue.
    near(whole.data, [254, 0, 0, 255])
    near(small.data.subarray(-4), [0, 0, 254, 255])
  })

  it('keep colours under low alpha, and canvas pictures their own', async () => {
    // An alpha of 3 shows the loss: premultiplied in 8 bits, 200 becomes 2, and dividing back
    // gives 170. The exact comparison below passes only if the colours never take that way.
    const data = new Uint8ClampedArray([200, 100, 50, 3, 10, 250, 90, 128])
    const straight = await createImageBitmap(new ImageData(data, 2), { premultiplyAlpha: 'none' })
    expect([...codec.pixels(straight).data]).toEqual([...data])
    const canvas = draw(1, 1, (context) => {
      context.fillStyle = 'rgb(200 100 50 / .5)'
      context.fillRect(0, 0, 1, 1)
    })
    // Here the raw premultiplied values would be about 100, 50 and 25, so this fails if they are
    // taken for straight colours.
    near(codec.pixels(canvas.transferToImageBitmap()).data, [200, 100, 50, 128])
  })

  it('are written in each format and read back', async () => {
    const bitmap = await createImageBitmap(halves)
    for (const type of ['png', 'jpeg', 'webp'] as const) {
      // PNG goes in as plain pixels and the others as a bitmap, so both kinds of input to encode
      // are covered.
      const blob = await codec.encode(type === 'png' ? codec.pixels(bitmap) : bitmap, type, 1)
      expect(await codec.size(blob)).toEqual({ width: 60, height: 40, type: `image/${type}`, frames: 1 })
      near(codec.pixels(await codec.decode(blob)).data.subarray(0, 4), [254, 0, 0, 255])
    }
  })

  it('may move', async () => {
    // biome-ignore format: two frames of one pixel, red for 0.2 s and blue for 0.3 s
    const gif = new Uint8Array([71, 73, 70, 56, 57, 97, 1, 0, 1, 0, 0x80, 0, 0, 255, 0, 0, 0, 0, 255,
      0x21, 0xf9, 4, 0, 20, 0, 0, 0, 0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x44, 1, 0,
      0x21, 0xf9, 4, 0, 30, 0, 0, 0, 0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x4c, 1, 0, 0x3b])
    await files.write('loop.gif', gif)
    expect(await codec.size('loop.gif')).toMatchObject({ width: 1, height: 1, frames: 2 })
    const frames = []
    for await (const { image, seconds } of codec.frames('loop.gif'))
      frames.push([...codec.pixels(image).data.subarray(0, 3), seconds])
    // Needs a browser with ImageDecoder: without it, frames yields a single picture of 0 seconds.
    expect(frames).toEqual([
      [255, 0, 0, 0.2],
      [0, 0, 255, 0.3],
    ])
  })

  it('that cannot be opened say why', async () => {
    // This begins like a PNG but breaks off before any picture data, so it counts as damaged. The
    // plain text is no known format at all and gets another code.
    await files.write('cut.png', new Uint8Array([137, 80, 78, 71, 13, 10, 26, 10, 0, 0]))
    await files.write('notes', 'no picture')
    await expect(codec.decode('cut.png')).rejects.toMatchObject({ code: 'bad-media' })
    await expect(codec.size('notes')).rejects.toMatchObject({ code: 'unsupported' })
  })

  it('of Apple cameras are opened where the browser cannot', async () => {
    // 64 × 48, red on the left, blue on the right
    const heic =
      'AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAa1tZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAAAACAAAAEGlkYXQAAAAAAEAAMAAAADhpbG9jAQAAAERAAAIAAQAAAAAAAAHRAAEAAAAAAAAAjgACAAEAAAAAAAAAAQAAAAAAAAAIAAAAOGlpbmYAAAAAAAIAAAAVaW5mZQIAAAEAAQAAaHZjMQAAAAAVaW5mZQIAAAAAAgAAZ3JpZAAAAADYaXBycAAAALZpcGNvAAAAdmh2Y0MBA3AAAAAAAAAAAAAe8AD8/fj4AAAPAyAAAQAYQAEMAf//A3AAAAMAkAAAAwAAAwAeugJAIQABACpCAQEDcAAAAwCQAAADAAADAB6gIIEFlurkprm4EBAwIAAAAwAgAAADACEiAAEABkQBwXPAiQAAABRpc3BlAAAAAAAAAEAAAABAAAAAFGlzcGUAAAAAAAAAQAAAADAAAAAQcGl4aQAAAAADCAgIAAAAGmlwbWEAAAAAAAAAAgABAoECAAICA4QAAAAaaXJlZgAAAAAAAAAOZGltZwACAAEAAQAAAJZtZGF0AAAAiigBrwY4iS58L/ajX///stn9l/kw5KaZf4+hXI/5ViP//4zGpv/ATs0T9bJQ1ZyXuwR0xhlteo5eLFSIzQB/A9kJdqtANlHYrs2PVlrKD+BExrceEWBQc6h2fsAGDTLg5qUV1HDk5xqStZ1z8JLDjk270qmXo9qTvp6BzVf396AplRBiSls9IaERwA=='
    await files.write(
      'photo.heic',
      Uint8Array.from(atob(heic), (character) => character.charCodeAt(0)),
    )
    expect(await codec.size('photo.heic')).toEqual({ width: 64, height: 48, type: 'image/heic', frames: 1 })
    const { width, data } = codec.pixels(await codec.decode('photo.heic', { width: 32, height: 24 }))
    expect(width).toBe(32)
    near([data[0]! > 240, data[2]! < 15, data.at(-4)! < 15, data.at(-2)! > 240].map(Number), [1, 1, 1, 1])
  })

  it('may be drawings', async () => {
    await files.write(
      'icon.svg',
      '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="4"><rect width="8" height="4" fill="#0f0"/></svg>',
    )
    expect(await codec.size('icon.svg')).toMatchObject({ width: 8, height: 4 })
    // The 8 × 4 drawing is asked for at ten times its size, and its first pixel must be the pure
    // green of the rectangle.
    near(codec.pixels(await codec.decode('icon.svg', { width: 80, height: 40 })).data, [0, 255, 0, 255])
  })
})
