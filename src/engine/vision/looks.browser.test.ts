/*
 * Draws effects, blur, bends and crops on the GPU in a browser and checks the resulting pixels.
 * The photo is prepared once in two sizes, and most tests wrap one pass in a draw function, run it
 * through a shared helper and compare the results at a common small size. Where exact places
 * matter, small painted pictures with known colours take the photo's place. The last test goes
 * through a vision session instead, which is opened before all tests and closed after them.
 */
import photo from '@vladmandic/face-api/demo/sample5.jpg?url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Gpu } from '@/engine/gpu/gpu'
import { kernelText } from '@/engine/gpu/kernelText'
import { noMoves, pushed, withBulge } from '@/engine/gpu/moves'
import { Passes, reachOfBokeh } from '@/engine/gpu/passes'
import { type Draw, drawnPicture, turnedPicture } from '@/engine/gpu/wholePicture'
import { encodedPixels } from '@/engine/pixels'
import { type Crop, partOf } from '@/engine/vision/crop'
import { resized } from '@/engine/vision/sampling'
import { openVision } from '@/engine/vision/visionClient'
import type { VisionSession } from '@/engine/vision/visionEngine'
import { openFiles } from '@/platform/browser/files'
import type { Pixels } from '@/platform/codec'
import type { Files } from '@/platform/files'

// A busy machine is no failure.

const passes = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
/**
 * Does nothing and resolves at once; the drawing functions take such a callback, and these tests
 * have no work for it.
 */
const ready = async () => {}
let files: Files
let vision: VisionSession
/** The same photo as a preview has it, and as it is kept. */
let small: Pixels
let large: Pixels

beforeAll(async () => {
  const image = await createImageBitmap(await (await fetch(photo)).blob())
  const sized = (width: number, height: number) => {
    // Drawing into the given size ignores the photo's own proportions, so both test sizes are
    // exactly 3 to 2.
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    context.drawImage(image, 0, 0, width, height)
    return { width, height, data: context.getImageData(0, 0, width, height).data as Uint8ClampedArray }
  }
  large = sized(2400, 1600)
  // Made from the large one and not from the photo, so that both show the same content and differ
  // only in resolution.
  small = resized(large, 1200, 800)
  files = await openFiles()
  vision = openVision(files).openSession()
})
afterAll(() => vision.close())

/** The share of values that differ by more than `most`, looked at from the same distance. */
function difference(one: Pixels, other: Pixels, most = 3): number {
  // 300 by 200 has the same proportions as both photo sizes, so neither is distorted, and detail
  // that only the larger one holds is averaged away.
  const [near, far] = [one, other].map((picture) => resized(picture, 300, 200)) as [Pixels, Pixels]
  // Counts single channel values, 240000 in all, with alpha among them. If both pictures are
  // opaque, the result cannot exceed 0.75, even when every colour differs.
  return near.data.filter((value, at) => Math.abs(value - far.data[at]!) > most).length / near.data.length
}

/**
 * The reach is a share of the longer side, so that it grows with the picture: 0.1 is 120 pixels
 * for the preview and 240 for the large one. A small `longest` forces the picture into tiles.
 */
const drawn = (picture: Pixels, draw: Draw, reach = 0, longest?: number) =>
  drawnPicture(passes, picture, reach * Math.max(picture.width, picture.height), draw, ready, longest)

test('every effect can be drawn, changes the picture, and looks the same in a preview and when it is kept', async () => {
  const root = '/packages/gui_editor/assets/effects/'
  // The time stamp is taken out because the next line reads `data` from every value that remains.
  const { updatedAt: _, ...sections } = await (await fetch(`${root}config.json`)).json()
  const names = Object.values(sections as Record<string, { data: object }>).flatMap(({ data }) => Object.keys(data))
  // Without this, an empty list would let the test pass with nothing drawn.
  expect(names.length).toBeGreaterThanOrEqual(16)
  // Faults are gathered instead of thrown, so one run names every effect that fails, with its
  // numbers.
  const faults: string[] = []
  for (const name of names) {
    const text = kernelText(await (await fetch(root + name)).text())
    const draw: Draw = (source, frame) => passes.kernel(source, source, text, { intensity: 1 }, frame)
    const [preview, kept] = [await drawn(small, draw), await drawn(large, draw)]
    // The first number must be large enough, the second small enough. The limit of 0.02 is 4800 of
    // the 240000 values.
    const [changed, differs] = [difference(preview, small), difference(preview, kept)]
    // The edge of a printed dot may fall between two pixels.
    if (changed < 0.02 || differs > 0.02) faults.push(`${name}: changes ${changed}, differs ${differs}`)
  }
  expect(faults).toEqual([])
})

test('the background blurs as in its preview, also in tiles, and what is marked keeps every pixel', async () => {
  const data = new Uint8ClampedArray(300 * 200 * 4).fill(255)
  // Blackens the right half but leaves its alpha at 255; the white left half is what is marked.
  // The mask is a quarter as wide as the preview, so its edge falls on column 600 there.
  for (let at = 0; at < 300 * 200; at++) if (at % 300 >= 150) data.fill(0, at * 4, at * 4 + 3)
  const mask = passes.gpu.upload(await createImageBitmap(new ImageData(data, 300)))
  const bokeh = { shape: 'hexagon', radius: 60, intensity: 1 } as const
  const draw: Draw = (source, frame) => passes.bokeh(source, source, mask, bokeh, frame)
  const reach = reachOfBokeh(bokeh.radius)
  const [preview, kept, tiled] = [
    await drawn(small, draw, reach),
    await drawn(large, draw, reach),
    await drawn(small, draw, reach, 700),
  ]
  // Shows that the blur did something; otherwise the two comparisons below would also hold for a
  // pass that draws nothing.
  expect(difference(preview, small)).toBeGreaterThan(0.1)
  expect(difference(preview, kept)).toBeLessThan(0.01)
  expect(difference(preview, tiled)).toBeLessThan(0.01)
  // The middle row, up to column 590 of the 600 marked ones. The last ten are left out because the
  // enlarged mask may be soft at its edge. The rest must match byte for byte.
  const row = 400 * 1200 * 4
  expect(preview.data.slice(row, row + 590 * 4)).toEqual(small.data.slice(row, row + 590 * 4))
})

test('a small lamp far behind becomes a bright spot in the chosen shape', async () => {
  const night = { width: 400, height: 400, data: new Uint8ClampedArray(400 * 400 * 4) }
  for (let at = 0; at < 400 * 400; at++) {
    // A white disc of about five pixels across on nearly black ground. The ground of 10 lies well
    // below the limits of 30 and 60 used further down.
    const light = Math.hypot((at % 400) - 200, Math.floor(at / 400) - 200) < 2.5 ? 255 : 10
    night.data.set([light, light, light, 255], at * 4)
  }
  // One transparent pixel as the mask: nobody is marked, so the whole picture may blur.
  const nobody = passes.gpu.upload(await createImageBitmap(new ImageData(1, 1)))
  const bokeh = { shape: 'triangle', radius: 100, intensity: 1 } as const
  const { data } = await drawn(night, (source, frame) => passes.bokeh(source, source, nobody, bokeh, frame))
  // Takes offsets from the middle, where the lamp is; y grows downwards.
  const lightAt = (x: number, y: number) => data[((200 + y) * 400 + 200 + x) * 4]!
  expect(lightAt(0, 0)).toBeGreaterThan(60)
  // One of the two lies beside the tip of the triangle.
  const [beside, within] = [lightAt(12, -7), lightAt(12, 7)].sort((one, other) => one - other) as [number, number]
  // The two points mirror each other above and below the lamp. Sorting them by brightness makes
  // the test hold whichever way the triangle points, while a round spot would light both and fail.
  expect(within).toBeGreaterThan(60)
  expect(beside).toBeLessThan(30)
})

test('a bent picture keeps what lies beside the bend, and has no seams', async () => {
  const bulge = { form: 'ball', x: 0.3, y: 0.5, width: 0.3, height: 0.2, angle: 0.4, amount: 50 } as const
  // The argument is width divided by height, 1.5 for this photo; the square picture further down
  // takes 1.
  const moves = withBulge(noMoves(1.5), bulge)
  const grid = passes.gpu.uploadGrid(moves.values, moves.columns, moves.rows)
  const draw: Draw = (source, frame) => passes.warp(source, source, grid, frame)
  const [preview, kept, tiled] = [
    await drawn(small, draw, 0.1),
    await drawn(large, draw, 0.1),
    await drawn(small, draw, 0.1, 700),
  ]
  expect(difference(preview, small)).toBeGreaterThan(0.01)
  expect(difference(preview, kept)).toBeLessThan(0.002)
  // Stricter than the comparison of sizes: not one value may be off by more than 1, since a seam
  // between tiles would touch only a few pixels.
  expect(difference(preview, tiled, 1)).toBe(0)
  // The right half of the middle row, from column 600 on. The bulge is centred at 0.3 of the
  // width, so these pixels must stay identical.
  const beside = (600 + 400 * 1200) * 4
  expect(preview.data.slice(beside, beside + 600 * 4)).toEqual(small.data.slice(beside, beside + 600 * 4))
})

/** A white picture of 200 by 200 pixels with rectangles: x, y, width, height and colour. */
function painted(...parts: [number, number, number, number, string][]): OffscreenCanvas {
  const canvas = new OffscreenCanvas(200, 200)
  const context = canvas.getContext('2d')!
  // The white ground is filled first and the parts follow in order, so a later one covers an
  // earlier one.
  for (const [x, y, width, height, colour] of [[0, 0, 200, 200, 'white'] as const, ...parts]) {
    context.fillStyle = colour
    context.fillRect(x, y, width, height)
  }
  return canvas
}
const pixelsOf = (canvas: OffscreenCanvas): Pixels => {
  const { data, width, height } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
  return { data: data as Uint8ClampedArray, width, height }
}

test('where only people move, a line behind them stays straight and goes on where they were', async () => {
  // The line fills rows 70 to 73. The red figure stands over it in columns 70 to 129, from row 60
  // downwards.
  const picture = pixelsOf(painted([0, 70, 200, 4, 'black'], [70, 60, 60, 140, 'red']))
  // The people come as a mask, white on black, and what is behind them as a picture in which the
  // line runs on unbroken.
  const apart = await passes.uploadApart({
    people: await painted([0, 0, 200, 200, 'black'], [70, 60, 60, 140, 'white']).convertToBlob(),
    behind: await painted([0, 70, 200, 4, 'black']).convertToBlob(),
  })
  // One shoulder inwards, the other one up, and the wall beside it.
  const pushes: [from: [number, number], to: [number, number]][] = [
    [
      [0.35, 0.36],
      [0.45, 0.36],
    ],
    [
      [0.6, 0.3],
      [0.6, 0.2],
    ],
    [
      [0.78, 0.36],
      [0.78, 0.26],
    ],
  ]
  // Each push bends the result of the one before. In pixels they go from 70, 72 to 90, 72, from
  // 120, 60 to 120, 40 and from 156, 72 to 156, 52.
  const moves = pushes.reduce((bent, [from, to]) => pushed(bent, from, to, 0.15, 1), noMoves(1))
  const grid = passes.gpu.uploadGrid(moves.values, moves.columns, moves.rows)
  const bend = (kept?: typeof apart) =>
    drawn(picture, (source, frame) => passes.warp(source, source, grid, frame, kept), 0.2)
  const [all, people] = [await bend(), await bend(apart)]
  const colourAt = ({ data }: Pixels, x: number, y: number) => [...data.slice((y * 200 + x) * 4, (y * 200 + x) * 4 + 3)]
  // Row 72 lies within the line. All three channels must be dark, so the red of the figure does
  // not count as line.
  const dark = (bent: Pixels, x: number) => colourAt(bent, x, 72).every((value) => value < 90)
  // Column 74 was figure before the shoulder moved inwards, and 156 is wall that was pushed
  // itself. The line must show at both.
  expect([74, 156].map((x) => dark(people, x))).toEqual([true, true])
  expect(dark(all, 156)).toBe(false)
  // Row 52 is above the old top of the figure at 60, so red there proves that the second push did
  // move the figure.
  expect(colourAt(people, 120, 52)).toEqual(colourAt(picture, 100, 100))
})

test('an effect whose hook knows people leaves them out', async () => {
  const picture = pixelsOf(painted())
  const black = `void main() { ivec2 at = ivec2(gl_GlobalInvocationID.xy); imageStore(outputImage, at, vec4(0.0, 0.0, 0.0, 1.0)); }`
  // Where `person` is 1 the mix gives back `before`, and where it is 0 the black that the kernel
  // made.
  const hook = 'vec3 hook(ivec2 at, vec3 before, vec3 made, float person) { return mix(made, before, person); }'
  // Only the left half is painted black, so the people are the white right half.
  const bitmap = await createImageBitmap(painted([0, 0, 100, 200, 'black']))
  const people = passes.gpu.upload(bitmap)
  const draw = (known: typeof people | null): Draw => {
    const text = kernelText(black, hook)
    return (source, frame) => passes.kernel(source, source, text, { intensity: 1, people: known }, frame)
  }
  // One red value from each half, at columns 50 and 150. The picture is white, so 255 means left
  // out and 0 means blackened.
  const valuesOf = ({ data }: Pixels) => [data[(100 * 200 + 50) * 4], data[(100 * 200 + 150) * 4]]
  // In tiles, too, each of which sees its own part of the people.
  expect(valuesOf(await drawn(picture, draw(people), 0, 90))).toEqual([0, 255])
  expect(valuesOf(await drawn(picture, draw(null)))).toEqual([0, 0])
})

/** Each pixel tells its place: red is its column, green its row. */
const places = (width: number, height: number): Pixels => {
  // Works only for sides up to 256 pixels, because larger places would be clamped to 255.
  const data = new Uint8ClampedArray(width * height * 4)
  for (let at = 0; at < width * height; at++) data.set([at % width, Math.floor(at / width), 0, 255], at * 4)
  return { width, height, data }
}
/**
 * Width and height are shares of 200, the picture's longer side, so 0.5 is the full height of 100.
 */
const whole: Crop = { mirrored: false, angle: 0, x: 0, y: 0, width: 1, height: 0.5 }

// Each row gives the changes to the whole crop, the expected size, and the places seen in the
// first and last pixel. x and y shift the middle: 0.1 and -0.05 move it from 100, 50 to 120, 40,
// and a part of 100 by 50 around that begins at 70, 15.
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
  // A small card draws it in tiles.
  for (const longest of [4096, 90]) {
    const { width, height, data } = await turnedPicture(
      passes,
      picture,
      partOf(picture, { ...whole, ...crop }),
      ready,
      longest,
    )
    expect([width, height]).toEqual(size)
    expect([...data.slice(0, 2), ...data.slice(-4, -2)]).toEqual([...first, ...last])
  }
})

test('edits of the session give the base back when they are neutral, and a free turn leaves no corner empty', async () => {
  // PNG loses nothing, so the places survive in the file.
  await files.write('tmp/places.png', await encodedPixels(places(200, 100), 'image/png'))
  await vision.setBase('tmp/places.png')
  const before = await (await vision.outputPng()).arrayBuffer()
  const neutral = [
    () => vision.crop(whole),
    () => vision.stretch({ along: 'rows', from: 0.2, to: 0.6, amount: 0 }),
    () => vision.warp(noMoves(2)),
    () => vision.blurBackground({ shape: 'heart', radius: 0, intensity: 1 }),
  ]
  for (const edit of neutral) {
    await edit()
    // Compares the encoded files, so a single changed pixel is enough to fail.
    expect(await (await vision.outputPng()).arrayBuffer()).toEqual(before)
  }
  // This gives 100 by 60 pixels. Turned by 0.3, it reaches about 57 pixels sideways and 43 up and
  // down from the middle, which still fits into 200 by 100.
  await vision.crop({ ...whole, angle: 0.3, width: 0.5, height: 0.3 })
  const image = await vision.output()
  expect([image.width, image.height]).toEqual([100, 60])
  const context = new OffscreenCanvas(100, 60).getContext('2d')!
  context.drawImage(image, 0, 0)
  const { data } = context.getImageData(0, 0, 100, 60)
  expect(data.filter((_, at) => at % 4 === 3).every((alpha) => alpha === 255)).toBe(true)
  // Straight lines of the picture are straight lines of the result: its middle is the picture's middle.
  expect(Math.abs(data[(30 * 100 + 50) * 4]! - 100)).toBeLessThanOrEqual(1)
})
