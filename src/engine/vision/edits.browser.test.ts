/*
 * Tests the edits of a vision session in a real browser, with real files and a real GPU. One
 * session serves the whole run, and each test that uses it first sets its own base, so none builds
 * on what another left behind. Most pictures are made by plain or places, whose colours are known
 * beforehand, so the expected pixels can be worked out by hand. They are written as PNG, which
 * loses nothing, then edited and read back from vision.output(). The exact cuts go around the
 * session and call turnedPicture directly.
 */
import photo from '@vladmandic/face-api/demo/sample5.jpg?url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Gpu } from '@/engine/gpu/gpu'
import { Passes } from '@/engine/gpu/passes'
import { turnedPicture } from '@/engine/gpu/wholePicture'
import { encodedPixels } from '@/engine/pixels'
import { type Crop, partOf } from '@/engine/vision/crop'
import { openVision } from '@/engine/vision/visionClient'
import type { VisionSession } from '@/engine/vision/visionEngine'
import { openFiles } from '@/platform/browser/files'
import type { Pixels } from '@/platform/codec'
import type { Files } from '@/platform/files'

// A busy machine is no failure.

let files: Files
let vision: VisionSession
/** Twice as long as its preview, which has 2 megapixels. */
const large = new OffscreenCanvas(4000, 2000)

beforeAll(async () => {
  const image = await createImageBitmap(await (await fetch(photo)).blob())
  // The photo is stretched to this size whatever its own proportions are.
  large.getContext('2d')!.drawImage(image, 0, 0, 4000, 2000)
  files = await openFiles()
  // Written before any test runs, because the test of the face tools opens it by this path.
  await files.write('tmp/large.png', await large.convertToBlob())
  vision = openVision(files).openSession()
})
afterAll(() => vision.close())

function pixelsOf(image: ImageBitmap | HTMLCanvasElement | OffscreenCanvas): Pixels {
  const { width, height } = image
  // Pixels can only be read from a 2D canvas, so every kind of image is first drawn onto a fresh
  // one.
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.drawImage(image, 0, 0)
  return { width, height, data: context.getImageData(0, 0, width, height).data as Uint8ClampedArray }
}

const plain = (width: number, height: number, color: (x: number, y: number) => number[]): Pixels => {
  const data = new Uint8ClampedArray(width * height * 4)
  // Pixels run row by row: in a picture 8 wide, number 13 is column 5 of row 1.
  for (let at = 0; at < width * height; at++) data.set(color(at % width, Math.floor(at / width)), at * 4)
  return { width, height, data }
}
const colorAt = async (x: number, y: number) => {
  const { width, data } = pixelsOf(await vision.output())
  return [...data.slice((y * width + x) * 4, (y * width + x) * 4 + 4)]
}

test('edits start from the base, not from each other, and neutral ones give it back', async () => {
  await files.write(
    'tmp/plain.png',
    await encodedPixels(
      plain(20, 10, () => [200, 100, 50, 255]),
      'image/png',
    ),
  )
  await vision.setBase('tmp/plain.png')
  await vision.draw({ tune: { colorGreen: -50 } })
  expect(await colorAt(5, 5)).toEqual([200, 50, 50, 255])
  await vision.draw({ tune: { colorRed: -50 } })
  // Green is 100 again. Had this edit started from the one before, it would still be 50.
  expect(await colorAt(5, 5)).toEqual([100, 100, 50, 255])
  await vision.saveOutput('tmp/dark.png')
  await vision.draw({})
  // The empty edit shows that saving the output left the base as it was.
  expect(await colorAt(5, 5)).toEqual([200, 100, 50, 255])
  await expect(vision.draw({ table: { path: 'tmp/plain.png', strength: 1 } })).rejects.toMatchObject({
    code: 'bad-media',
  })
  await vision.setBase('tmp/dark.png')
  // Only now does the edit count as the start, because its saved file was made the base.
  expect(await colorAt(5, 5)).toEqual([100, 100, 50, 255])
})

test('a result is laid over its start by a share, in the size of the result', async () => {
  const black = plain(4, 4, () => [0, 0, 0, 255])
  const half = plain(8, 8, (x) => [200, 100, 0, x < 4 ? 255 : 0])
  await files.write('tmp/1.png', await encodedPixels(black, 'image/png'))
  await files.write('tmp/2.png', await encodedPixels(half, 'image/png'))
  await vision.setBase('tmp/2.png')
  // At 0.5 the left half is the mean of 200 and 0. On the right the result is fully transparent,
  // so it brings no colour and halves the alpha to 128. Column 6 lies beyond the 4 pixels of the
  // start, which must therefore have been stretched to 8.
  for (const [share, left, right] of [
    [0, [0, 0, 0, 255], [0, 0, 0, 255]],
    [0.5, [100, 50, 0, 255], [0, 0, 0, 128]],
    [1, [200, 100, 0, 255], [0, 0, 0, 0]],
  ] as const) {
    await vision.fade('tmp/1.png', share)
    expect([await colorAt(1, 1), await colorAt(6, 1)]).toEqual([left, right])
  }
})

test('a face tool changes the face at its place alone', async () => {
  await vision.setBase('tmp/large.png')
  const { width, height } = await vision.size()
  const faces = await vision.faces()
  // Places are shares of the picture's sides, not pixels, so they hold for any size of it.
  const places = faces.map(({ box }) => ({
    x: (box.x + box.width / 2) / width,
    y: (box.y + box.height / 2) / height,
    width: box.width / width,
    height: box.height / height,
  }))
  // Needs a photo with at least two faces: the second is blurred and the others are the proof.
  await vision.blurFaces([places[1]!], 1)
  const [before, after] = [pixelsOf(large), pixelsOf(await vision.output())]
  const changed = places.map(({ x, y }) => {
    const at = (Math.round(y * height) * width + Math.round(x * width)) * 4
    // Compares 100 pixels to the right of the face's middle, since a single one could keep its
    // colour by chance. The one offset fits both pictures only if the output is as wide as the
    // large canvas.
    return before.data.slice(at, at + 400).some((value, index) => value !== after.data[at + index])
  })
  expect(changed).toEqual(places.map((_, index) => index === 1))
  // A tiny place in the bottom left corner, where no face is: the tool has to fail there instead
  // of quietly changing nothing.
  const nobody = { x: 0.01, y: 0.99, width: 0.01, height: 0.01 }
  await expect(vision.whitenTeeth(nobody, 1)).rejects.toMatchObject({ code: 'not-found' })
})

/** Each pixel tells its place: red is its column, green its row. */
const places = (width: number, height: number): Pixels => {
  const data = new Uint8ClampedArray(width * height * 4)
  // A channel ends at 255, so sides must not be longer than 256 or the last columns would look
  // alike. The tests use 200 × 100.
  for (let at = 0; at < width * height; at++) data.set([at % width, Math.floor(at / width), 0, 255], at * 4)
  return { width, height, data }
}
/**
 * Both sides are shares of the longer one: for 200 × 100, a height of 0.5 is all 100 rows.
 */
const whole: Crop = { mirrored: false, angle: 0, x: 0, y: 0, width: 1, height: 0.5 }

// After the crop come the size of the result and the places its first and last pixels were taken
// from. For the first case the middle moves from 100, 50 to 120, 40; half of 100 × 50 less gives
// 70, 15. The odd side asks for 101 pixels and gets 100.
test.each<[string, Partial<Crop>, [number, number], [number, number], [number, number]]>([
  ['a part', { x: 0.1, y: -0.05, width: 0.5, height: 0.25 }, [100, 50], [70, 15], [169, 64]],
  ['an odd side', { width: 0.505, height: 0.5 }, [100, 100], [50, 0], [149, 99]],
  ['mirrored', { mirrored: true }, [200, 100], [199, 0], [0, 99]],
  ['turned right', { angle: Math.PI / 2, width: 0.5, height: 1 }, [100, 200], [0, 99], [199, 0]],
  ['upside down', { angle: Math.PI }, [200, 100], [199, 99], [0, 0]],
  [
    'mirrored, then turned',
    { mirrored: true, angle: Math.PI / 2, width: 0.5, height: 1 },
    [100, 200],
    [199, 99],
    [0, 0],
  ],
])('cuts exact pixels: %s', async (_name, crop, size, first, last) => {
  const picture = places(200, 100)
  const passes = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
  // A small card draws it in tiles.
  for (const longest of [4096, 90]) {
    const { width, height, data } = await turnedPicture(
      passes,
      picture,
      partOf(picture, { ...whole, ...crop }),
      async () => {},
      longest,
    )
    expect([width, height]).toEqual(size)
    // Red and green of the first and the last pixel are enough to tell a shift, a mirroring or a
    // turn.
    expect([...data.slice(0, 2), ...data.slice(-4, -2)]).toEqual([...first, ...last])
  }
})

test('edits of the session give the base back when they are neutral, and a free turn leaves no corner empty', async () => {
  await files.write('tmp/places.png', await encodedPixels(places(200, 100), 'image/png'))
  await vision.setBase('tmp/places.png')
  const before = pixelsOf(await vision.output())
  const neutral = [
    () => vision.crop(whole),
    () => vision.stretch({ along: 'rows', from: 0.2, to: 0.6, amount: 0 }),
    () => vision.draw({ tune: { brightness: 0 }, bokeh: { shape: 'heart', radius: 0 } }),
  ]
  for (const edit of neutral) {
    await edit()
    // Compared with the output before any edit, byte for byte, so even a rounding error of 1 would
    // show.
    expect(pixelsOf(await vision.output())).toEqual(before)
  }
  await vision.crop({ ...whole, angle: 0.3, width: 0.5, height: 0.3 })
  const image = await vision.output()
  expect([image.width, image.height]).toEqual([100, 60])
  const context = new OffscreenCanvas(100, 60).getContext('2d')!
  context.drawImage(image, 0, 0)
  const { data } = context.getImageData(0, 0, 100, 60)
  // The turned part reaches about 57 pixels sideways and 43 up and down from the middle, within
  // the 100 and 50 there are. A place outside the picture would show as an alpha below 255.
  expect(data.filter((_, at) => at % 4 === 3).every((alpha) => alpha === 255)).toBe(true)
  // Straight lines of the picture are straight lines of the result: its middle is the picture's middle.
  expect(Math.abs(data[(30 * 100 + 50) * 4]! - 100)).toBeLessThanOrEqual(1)
})
