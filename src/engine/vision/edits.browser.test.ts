import photo from '@vladmandic/face-api/demo/sample5.jpg?url'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createStillCompositor } from '@/engine/compositor/stillCompositor'
import { Gpu } from '@/engine/gpu/gpu'
import { kernelText } from '@/engine/gpu/kernelText'
import { Passes, reachOfTune } from '@/engine/gpu/passes'
import { type Draw, drawnPicture } from '@/engine/gpu/wholePicture'
import { encodedPixels } from '@/engine/pixels'
import { resized } from '@/engine/vision/sampling'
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
  large.getContext('2d')!.drawImage(image, 0, 0, 4000, 2000)
  files = await openFiles()
  await files.write('tmp/large.png', await large.convertToBlob())
  vision = openVision(files).openSession()
})
afterAll(() => vision.close())

function pixelsOf(image: ImageBitmap | HTMLCanvasElement | OffscreenCanvas): Pixels {
  const { width, height } = image
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.drawImage(image, 0, 0)
  return { width, height, data: context.getImageData(0, 0, width, height).data as Uint8ClampedArray }
}

/** The share of values that differ by more than `most`. */
function difference(one: Pixels, other: Pixels, most: number): number {
  expect([one.width, one.height]).toEqual([other.width, other.height])
  return one.data.filter((value, at) => Math.abs(value - other.data[at]!) > most).length / one.data.length
}

const plain = (width: number, height: number, color: (x: number, y: number) => number[]): Pixels => {
  const data = new Uint8ClampedArray(width * height * 4)
  for (let at = 0; at < width * height; at++) data.set(color(at % width, Math.floor(at / width)), at * 4)
  return { width, height, data }
}
const colorAt = async (x: number, y: number) => {
  const { width, data } = pixelsOf(await vision.output())
  return [...data.slice((y * width + x) * 4, (y * width + x) * 4 + 4)]
}

/** Darkens the left half and whitens the lowest row: both need the place in the whole picture. */
const placeKernel = `#version 310 es
uniform float uResX; uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec4 color = imageLoad(inputImage, at);
  if (float(at.x) < uResX * 0.5) color.rgb *= 1.0 - 0.5 * uIntensity;
  if (at.y == imageSize(inputImage).y - 1) color.rgb = vec3(1.0);
  imageStore(outputImage, at, color);
}`

test.each([
  [{ brightness: 10, contrast: -10, hue: 10, saturation: 30, warmth: 20, vignette: 40 }],
  [{ sharpness: 60 }],
  [{ blur: 10 }],
])('a confirmed tune looks like its preview: %j', async (tune) => {
  const host = document.createElement('div')
  document.body.append(host)
  const still = await createStillCompositor()
  still.mount(host)
  still.setSource(await createImageBitmap(large))
  still.setTune(tune)
  still.process()
  await vision.setBase('tmp/large.png')
  await vision.tune(tune)
  const confirmed = resized(pixelsOf(await vision.output()), 400, 200)
  expect(difference(confirmed, resized(pixelsOf(large), 400, 200), 3)).toBeGreaterThan(0.01)
  await vi.waitFor(
    () => {
      const preview = resized(pixelsOf(host.querySelector('canvas')!), 400, 200)
      expect(difference(confirmed, preview, 3)).toBeLessThan(0.001)
    },
    { timeout: 60_000, interval: 500 },
  )
  still.destroy()
})

test.each([{ brightness: -50 }, { brightness: 50 }, { contrast: -50 }, { contrast: 50 }])(
  'at its strongest %j keeps black, white, and all greys apart',
  async (tune) => {
    const greys = plain(16, 1, (x) => [x * 17, x * 17, x * 17, 255])
    await files.write('tmp/greys.png', await encodedPixels(greys, 'image/png'))
    await vision.setBase('tmp/greys.png')
    await vision.tune(tune)
    const tuned = await Promise.all(Array.from({ length: 16 }, async (_, x) => (await colorAt(x, 0))[0]!))
    expect([tuned[0], tuned[15]]).toEqual([0, 255])
    for (let at = 1; at < 16; at++) expect(tuned[at]! - tuned[at - 1]!).toBeGreaterThan(3)
  },
)

test('a picture that is too large for the card is drawn in tiles without seams', async () => {
  const passes = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
  const picture = resized(pixelsOf(large), 500, 250)
  const tune = { blur: 10, sharpness: 50, vignette: 50, contrast: 20 }
  const kernel = kernelText(placeKernel)
  const draws: [number, Draw][] = [
    [reachOfTune(tune) * 500, (source, frame) => passes.tune(source, source, tune, frame)],
    [0, (source, frame) => passes.kernel(source, source, kernel, { intensity: 1 }, frame)],
  ]
  for (const [reach, draw] of draws) {
    const whole = await drawnPicture(passes, picture, reach, draw, async () => {})
    const tiled = await drawnPicture(passes, picture, reach, draw, async () => {}, 120)
    expect(difference(whole, picture, 3)).toBeGreaterThan(0.1)
    expect(difference(whole, tiled, 1)).toBe(0)
  }
})

test('edits start from the base, not from each other, and neutral ones give it back', async () => {
  await files.write(
    'tmp/plain.png',
    await encodedPixels(
      plain(20, 10, () => [200, 100, 50, 255]),
      'image/png',
    ),
  )
  const negative = [0, 1].flatMap((b) => [0, 1].flatMap((g) => [0, 1].map((r) => `${1 - r} ${1 - g} ${1 - b}`)))
  await files.write('tmp/negative.cube', `LUT_3D_SIZE 2\n${negative.join('\n')}`)
  await vision.setBase('tmp/plain.png')

  await vision.applyColorTable('tmp/negative.cube', 100)
  expect(await colorAt(5, 5)).toEqual([55, 155, 205, 255])
  await vision.applyColorTable('tmp/negative.cube', 0)
  expect(await colorAt(5, 5)).toEqual([200, 100, 50, 255])
  await vision.applyEffect({ shader: placeKernel }, 1)
  expect([await colorAt(5, 5), await colorAt(15, 5), await colorAt(15, 9)]).toEqual([
    [100, 50, 25, 255],
    [200, 100, 50, 255],
    [255, 255, 255, 255],
  ])
  await vision.tune({ colorRed: -50, colorGreen: -50, colorBlue: -50 })
  expect(await colorAt(5, 5)).toEqual([100, 50, 25, 255])
  await vision.saveOutput('tmp/dark.png')
  await vision.tune({ brightness: 0 })
  expect(await colorAt(5, 5)).toEqual([200, 100, 50, 255])

  await expect(vision.applyEffect({ shader: 'no shader' }, 1)).rejects.toMatchObject({ code: 'invalid-argument' })
  await expect(vision.applyColorTable('tmp/plain.png', 50)).rejects.toMatchObject({ code: 'bad-media' })
  await vision.setBase('tmp/dark.png')
  expect(await colorAt(5, 5)).toEqual([100, 50, 25, 255])
})

test('a result is laid over its start by a share, in the size of the result', async () => {
  const black = plain(4, 4, () => [0, 0, 0, 255])
  const half = plain(8, 8, (x) => [200, 100, 0, x < 4 ? 255 : 0])
  await files.write('tmp/1.png', await encodedPixels(black, 'image/png'))
  await files.write('tmp/2.png', await encodedPixels(half, 'image/png'))
  await vision.setBase('tmp/2.png')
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
  const places = faces.map(({ box }) => ({
    x: (box.x + box.width / 2) / width,
    y: (box.y + box.height / 2) / height,
    width: box.width / width,
    height: box.height / height,
  }))
  await vision.blurFaces([places[1]!], 1)
  const [before, after] = [pixelsOf(large), pixelsOf(await vision.output())]
  const changed = places.map(({ x, y }) => {
    const at = (Math.round(y * height) * width + Math.round(x * width)) * 4
    return before.data.slice(at, at + 400).some((value, index) => value !== after.data[at + index])
  })
  expect(changed).toEqual(places.map((_, index) => index === 1))
  const nobody = { x: 0.01, y: 0.99, width: 0.01, height: 0.01 }
  await expect(vision.whitenTeeth(nobody, 1)).rejects.toMatchObject({ code: 'not-found' })
})
