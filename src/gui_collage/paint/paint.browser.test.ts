/*
 * Checks the collage painter on real canvases in a browser. The first test paints one collage
 * straight to a canvas and also through the saving path with its worker, then compares both at the
 * same small size, without a frame style and with each of two styles. The second reads a single
 * row of pixels to find where the plain border line runs.
 */
import { beforeEach, expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { type Collage, fitted } from '@/gui_collage/layout/collage'
import { readCollageLayout } from '@/gui_collage/layout/collageLayout'
import { plainStyle } from '@/gui_collage/layout/collageStyle'
import { captureCollageImage } from '@/gui_collage/paint/captureCollageImage'
import { type FrameStyle, readFrameStyles } from '@/gui_collage/paint/frameStyles'
import { paintCollage } from '@/gui_collage/paint/painter'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const side = 360
let platform: ReturnType<typeof fakePlatform<Record<never, never>>>

beforeEach(() => {
  platform = fakePlatform()
  // The saving code finds files and codec through this environment, so what a test writes to
  // `platform` is what that code opens.
  setEnvironment(new AppEnvironment(platform, {} as Engine))
})

/** A picture of colourful squares. */
function drawn(width: number, height: number): Promise<ImageBitmap> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  for (let x = 0; x < width; x += 50)
    for (let y = 0; y < height; y += 50) {
      // The hue grows by 50 to the right and by 100 downwards, so a shifted or mirrored photo
      // gives other pixels.
      context.fillStyle = `hsl(${(x + 2 * y) % 360} 70% 50%)`
      context.fillRect(x, y, 50, 50)
    }
  return createImageBitmap(canvas)
}

const pixelsOf = (image: ImageBitmap): Uint8ClampedArray => {
  const context = new OffscreenCanvas(side, side).getContext('2d')!
  context.imageSmoothingQuality = 'high'
  // Both pictures are brought to one size, so that they can be compared value by value.
  context.drawImage(image, 0, 0, side, side)
  return context.getImageData(0, 0, side, side).data
}

/**
 * Two frames that share a slanted side, from (0.6, 0) to (0.4, 1), so borders that blend two
 * paddings are covered too.
 */
const layout = readCollageLayout({
  vertices: [
    [0, 0],
    [0.6, 0],
    [1, 0],
    [1, 1],
    [0.4, 1],
    [0, 1],
  ],
  frames: [
    { name: 'a', indices: [0, 1, 4, 5] },
    { name: 'b', indices: [1, 2, 3, 4] },
  ],
})

const shadow = { blur: 1.5, offset: [0, 1], opacity: 0.4 }
/**
 * Null is a collage without a frame style; `smooth` has no roughness and gets straight sides,
 * while `torn` goes through the random tearing.
 */
const styles: (FrameStyle | null)[] = [
  null,
  ...readFrameStyles(
    {
      styles: [
        { name: 'smooth', padding: [2, 2, 2, 6], shadow, texture: 'squares.png' },
        { name: 'torn', padding: 2.5, roughness: 1.5, innerRoughness: 0.8, shadow },
      ],
    },
    'frame',
  ),
]

test.each(styles)('the saved picture looks like the one on the screen: %o', async (frameStyle) => {
  const picture = await drawn(1500, 1000)
  // The saving path opens the photo by its name, so it must be written first.
  await platform.files.write('a.png', await platform.codec.encode(picture, 'png'))
  const photo = { file: 'a.png', width: 1500, height: 1000, ...fitted }
  const collage: Collage = {
    layout,
    ratio: null,
    style: {
      ...plainStyle,
      cellScale: 0.8,
      cornerRadius: 12,
      frameStyle: frameStyle?.name ?? null,
      backgroundColor: '#ffe0a0',
    },
    photos: [photo, { ...photo, scale: 1.5, offset: { x: 0.1, y: -0.1 }, rotation: 0.4, mirrored: true }],
  }
  const texture = frameStyle?.texture ? await drawn(100, 100) : null
  const material = { frameStyle, texture, background: null, focus: { 'a.png': { x: 0.2, y: 0.5 } } }
  const screen = new OffscreenCanvas(2 * side, 2 * side)
  const context = screen.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.scale(2, 2)
  paintCollage(context, collage, material, () => picture)

  const saved = await platform.codec.decode(await captureCollageImage(collage, material, ['a.png', 'a.png']))
  // Saving keeps the length at 1440 pixels or more, four times `side`.
  expect(saved.width).toBeGreaterThan(1400)
  const [one, other] = [pixelsOf(await createImageBitmap(screen)), pixelsOf(saved)]
  const difference = one.reduce((sum, value, index) => sum + Math.abs(value - other[index]!), 0) / one.length
  // This is the mean difference over colour and alpha values of 0 to 255; the slack allows for the
  // two ways of scaling.
  expect(difference).toBeLessThan(2)
  // And it is a collage at all.
  expect(new Set(one).size).toBeGreaterThan(50)
})

test('a plain line runs along its frame, however the photo lies in it', async () => {
  const square = readCollageLayout({
    vertices: [
      [0, 0],
      [1, 0],
      [1, 1],
      [0, 1],
    ],
    frames: [{ name: 'a', indices: [0, 1, 2, 3] }],
  })
  const black = new OffscreenCanvas(1500, 1000)
  black.getContext('2d')!.fillRect(0, 0, 1500, 1000)
  // The photo is enlarged, so a line drawn around it instead of the frame would be misplaced.
  const photo = { file: 'a.png', width: 1500, height: 1000, ...fitted, scale: 2 }
  const style = { ...plainStyle, cellScale: 0.8, borderWidth: 20, borderColor: '#ff0000' }
  const context = new OffscreenCanvas(side, side).getContext('2d')!
  const picture = black.transferToImageBitmap()
  const material = { frameStyle: null, texture: null, background: null, focus: {} }
  paintCollage(context, { layout: square, ratio: null, style, photos: [photo] }, material, () => picture)
  const row = context.getImageData(0, side / 2, side, 1).data
  // White is high in red too, so green must also be low. Each pixel takes four values in the row.
  const red = Array.from({ length: side }, (_, x) => x).filter((x) => row[x * 4]! > 200 && row[x * 4 + 1]! < 50)
  const middle = red.filter((x) => x > side * 0.2 && x < side * 0.8)
  // The line must show, but nowhere between 72 and 288.
  expect([red.length > 10, middle]).toEqual([true, []])
})
