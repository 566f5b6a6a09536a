/*
 * Draws pictures with looks on a real graphics card in the browser and judges the result by its
 * pixels. Nearly all tests go through `drawn`, which loads the files of the looks, draws a picture
 * whole or in tiles and hands back its pixels; `difference` or single pixels then tell whether the
 * result is right. The card, the files and one mounted live photo are shared and set up before the
 * first test, so what one test shows in the live photo is still there in the next. The last test
 * takes the graphics card away, which is why it has to stay behind the others.
 */
import photo from '@vladmandic/face-api/demo/sample5.jpg?url'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { openMovingSamples } from '@/engine/film/moving/sampleClient'
import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { type Frame, Passes } from '@/engine/gpu/passes'
import { drawnPicture } from '@/engine/gpu/wholePicture'
import { drawLooks, loadLooks, reachOfLooks } from '@/engine/looks/drawLooks'
import { type LivePhoto, openLivePhoto } from '@/engine/looks/livePhoto'
import type { Bulge, Looks, Place, Push, Tune } from '@/engine/looks/looks'
import { openViewfinder } from '@/engine/looks/viewfinder'
import { resized } from '@/engine/vision/sampling'
import { openFiles } from '@/platform/browser/files'
import type { Pixels } from '@/platform/codec'
import type { Files } from '@/platform/files'

// A busy machine is no failure.

const passes = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
/**
 * Looks take this path as it stands; to fetch from the server it needs a slash in front.
 */
const assets = 'packages/gui_editor/assets/'
let files: Files
/** The same photo as a preview has it, and as it is kept. */
let small: Pixels
let large: Pixels
/** They stand on the left. */
let people: Layer
let live: LivePhoto
const host = document.createElement('div')

/**
 * The detour through a second canvas is needed because a canvas that already has a WebGL context
 * gives no 2D context to read from.
 */
function pixelsOf(canvas: OffscreenCanvas | HTMLCanvasElement): Pixels {
  const { width, height } = canvas
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.drawImage(canvas, 0, 0)
  return { width, height, data: context.getImageData(0, 0, width, height).data as Uint8ClampedArray }
}

/** A canvas with rectangles on one colour: x, y, width, height and colour. */
function painted(
  [width, height]: [number, number],
  ground: string,
  ...parts: [number, number, number, number, string][]
): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  // The ground goes first as a rectangle of full size, so later parts paint over it and over each
  // other in the order given.
  for (const [x, y, across, down, colour] of [[0, 0, width, height, ground] as const, ...parts]) {
    context.fillStyle = colour
    context.fillRect(x, y, across, down)
  }
  return canvas
}

// The same mask, white on the left half, is handed out in three ways: as a layer for `drawn`, as a
// file for looks that name a mask, and as a blob for the live photo. Only so can the saved and the
// live picture agree on where people stand.
beforeAll(async () => {
  const image = await createImageBitmap(await (await fetch(photo)).blob())
  const canvas = new OffscreenCanvas(1800, 1200)
  // Whatever shape the sample has, it is stretched to 3:2, the shape of the masks and of what
  // `difference` compares.
  canvas.getContext('2d')!.drawImage(image, 0, 0, 1800, 1200)
  large = pixelsOf(canvas)
  // Made from the large one, not from the file again, so the two differ in nothing but size.
  small = resized(large, 900, 600)
  files = await openFiles()
  const mask = painted([300, 200], 'black', [0, 0, 150, 200, 'white'])
  people = passes.gpu.upload(await createImageBitmap(mask))
  await files.write('looks/mask.png', await mask.convertToBlob())
  await files.write('looks/behind.png', await painted([300, 200], 'grey').convertToBlob())
  document.body.append(host)
  live = await openLivePhoto(await createImageBitmap(new ImageData(small.data as Uint8ClampedArray<ArrayBuffer>, 900)))
  live.mount(host)
  live.setPeople(await mask.convertToBlob())
})
// The whole folder goes, with the files that single tests wrote into it.
afterAll(async () => {
  live.close()
  await files.remove('looks')
})

/** The share of values that differ by more than `most`, looked at from the same distance: so large the pictures seem. */
function difference(one: Pixels, other: Pixels, most = 3, width = 300): number {
  // Both pictures are brought to one size first, 300 by 200 unless told otherwise, so an 1800
  // pixel photo can be held against a 900 pixel one.
  const [near, far] = [one, other].map((picture) => resized(picture, width, (width * 2) / 3)) as [Pixels, Pixels]
  // Alpha values are counted too: where every colour value differs but no alpha does, the share is
  // 0.75 and not 1.
  return near.data.filter((value, at) => Math.abs(value - far.data[at]!) > most).length / near.data.length
}

/** Draws a whole photo, in tiles where it is longer than `longest`. */
async function drawn(picture: Pixels, looks: Looks, longest?: number, people?: Layer): Promise<Pixels> {
  // `drawLooks` gives its layer back at once and cannot wait for files, so they must be loaded
  // before. What cannot be loaded rejects here.
  await loadLooks(passes, looks)
  // The reach comes as a share of the longer side and is passed on in pixels: a share of 0.05 is
  // 90 pixels for the large photo and 45 for the small one.
  const reach = reachOfLooks(looks, picture) * Math.max(picture.width, picture.height)
  const draw = (source: Layer, frame: Frame) => drawLooks(passes, source, looks, { ...frame, people })
  return drawnPicture(passes, picture, reach, draw, async () => {}, longest)
}

const table = { path: `${assets}filters/sundown.cube`, strength: 0.8 }
const snow = { path: `${assets}effects/glsl/snow.glsl`, hook: `${assets}effects/snow.hook`, strength: 1 }
const swollen: Bulge = { form: 'ball', x: 0.3, y: 0.5, width: 0.3, height: 0.2, angle: 0.4, amount: 50 }
const pushes: Push[] = [
  { form: 'push', way: [[0.4, 0.5], [0.45, 0.5], [0.5, 0.4]], radius: 0.12, strength: 1 }, // biome-ignore format: a way
]
const tune: Tune = { brightness: 10, contrast: -10, hue: 10, saturation: 30, warmth: 20, vignette: 40 }

// One row for each kind of look, then several together. The first bokeh names no mask and relies
// on the people given beside the looks; the second brings its own mask.
test.each<[string, Looks]>([
  ['a filter', { table }],
  ['an effect that knows people', { effect: snow }],
  ['a tune', { tune }],
  ['sharper', { tune: { sharpness: 60 } }],
  ['softer', { tune: { blur: 10 } }],
  ['other colours', { tune: { colorRed: 30, colorBlue: -20 } }],
  ['people before a soft background', { bokeh: { shape: 'hexagon', radius: 60 } }],
  ['what was marked before a soft background', { bokeh: { shape: 'heart', radius: 30, mask: 'looks/mask.png' } }],
  ['bent', { moves: [swollen, ...pushes] }],
  ['only people bent', { moves: pushes, apart: { people: 'looks/mask.png', behind: 'looks/behind.png' } }],
  ['several at once', { table, tune, bokeh: { shape: 'circle', radius: 20 }, moves: [swollen] }],
])('the live picture and the saved photo look alike: %s', async (_name, looks) => {
  // The large photo is longer than 1100 pixels, so this goes through tiles, while the live photo
  // starts from 900 by 600.
  const saved = await drawn(large, looks, 1100, people)
  // Without this, looks that do nothing at all would pass: both pictures would be the unchanged
  // photo.
  expect(difference(saved, large)).toBeGreaterThan(0.005)
  live.show(looks)
  // `show` gives nothing to wait for, so the canvas is looked up and read again until it matches.
  await vi.waitFor(() => expect(difference(saved, pixelsOf(host.querySelector('canvas')!))).toBeLessThan(0.005), {
    timeout: 180_000,
    interval: 200,
  })
})

test('every effect can be drawn, changes the picture, and looks the same at every size', async () => {
  const root = `${assets}effects/`
  // `updatedAt` is taken out because the rest is read as sections, each with its effects as the
  // keys of `data`.
  const { updatedAt: _, ...sections } = await (await fetch(`/${root}config.json`)).json()
  const names = Object.values(sections as Record<string, { data: object }>).flatMap(({ data }) => Object.keys(data))
  // An empty or shortened list would otherwise let the loop below pass without testing much.
  expect(names.length).toBeGreaterThanOrEqual(16)
  // Gathered instead of thrown at once, so a failure names every effect that is wrong, with its
  // numbers.
  const faults: string[] = []
  for (const name of names) {
    const looks = { effect: { path: root + name, strength: 1 } }
    const [preview, kept] = [await drawn(small, looks), await drawn(large, looks)]
    // From so far away that the dots of a print melt together: their edges may fall between two pixels.
    const [changed, differs] = [difference(preview, small, 3, 150), difference(preview, kept, 3, 150)]
    // At a width of 150 there are 150 * 100 * 4 = 60,000 values, so 0.02 stands for 1,200 of them:
    // at least so many must change, and at most so many may differ between the sizes.
    if (changed < 0.02 || differs > 0.02) faults.push(`${name}: changes ${changed}, differs ${differs}`)
  }
  expect(faults).toEqual([])
})

/** Reads and darkens by the place in the whole picture: a tile shows its own part. */
const placeKernel = `#version 310 es
uniform float uResX; uniform float uIntensity; uniform float uTime;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec4 color = imageLoad(inputImage, at);
  if (float(at.x) < uResX * 0.5) color.rgb *= 1.0 - 0.5 * uIntensity;
  if (at.y == imageSize(inputImage).y - 1) color.rgb = vec3(uTime);
  imageStore(outputImage, at, color);
}`

test('tiles have no seams, and what looks leave alone keeps every pixel', async () => {
  await files.write('looks/place.glsl', placeKernel)
  // Both sides are longer than the 350 pixels used for tiles below, so there are seams in both
  // directions to look for.
  const picture = resized(large, 600, 400)
  const cases: Looks[] = [
    { tune: { blur: 10, sharpness: 50, vignette: 50, contrast: 20 } },
    { effect: { path: 'looks/place.glsl', strength: 1 } },
    { bokeh: { shape: 'hexagon', radius: 60 } },
    { moves: [swollen] },
  ]
  for (const looks of cases) {
    const [whole, tiled] = [await drawn(picture, looks, undefined, people), await drawn(picture, looks, 350, people)]
    // Stricter than elsewhere: values may differ by 1 only, since both pictures have the same size
    // and differ just in how they were cut.
    expect(difference(whole, tiled, 1)).toBeLessThan(0.01)
    // These two also change pixels in the places compared below, so only the bokeh and the bend
    // can be held to exact values.
    if (looks.tune || looks.effect) continue
    // People stand on the left, and the bend ends before the right side.
    const column = looks.bokeh ? 0 : 500
    // The start of a run of 100 pixels in the middle row: columns 0 to 99 for the bokeh, inside
    // the left half where people stand, and 500 to 599 for the bend.
    const row = (200 * 600 + column) * 4
    expect(whole.data.slice(row, row + 400)).toEqual(picture.data.slice(row, row + 400))
  }
})

test('looks are drawn in their order, and neutral ones give back the very picture', async () => {
  await files.write('looks/place.glsl', placeKernel)
  // A cube file lists its colours with red changing fastest, so red is the innermost loop. The
  // first entry, for black, is 1 1 1.
  const negative = [0, 1].flatMap((b) => [0, 1].flatMap((g) => [0, 1].map((r) => `${1 - r} ${1 - g} ${1 - b}`)))
  await files.write('looks/negative.cube', `LUT_3D_SIZE 2\n${negative.join('\n')}`)
  const plain = pixelsOf(painted([20, 10], 'rgb(200 100 50)'))
  const colourAt = async (looks: Looks, x: number, y = 5) => [...(await drawn(plain, looks)).data.slice((y * 20 + x) * 4, (y * 20 + x) * 4 + 3)] // biome-ignore format: one pixel
  const turned: Looks = { table: { path: 'looks/negative.cube', strength: 1 } }
  const darkened: Looks = { ...turned, effect: { path: 'looks/place.glsl', strength: 1 } }
  expect(await colourAt(turned, 5)).toEqual([55, 155, 205])
  // The tune comes after the table: green 100 turns into 155 and is then taken down to 0. The
  // other way round it would end at 255.
  expect(await colourAt({ ...turned, tune: { colorGreen: -100 } }, 5)).toEqual([55, 0, 205])
  // The effect comes after the table too: left of the middle 55, 155, 205 are halved and rounded
  // to 28, 78, 103, and right of it they stay. The bottom row shows the time, which is 0 when none
  // is given. Had the effect come first, the table would have turned that black into white.
  expect([await colourAt(darkened, 5), await colourAt(darkened, 15), await colourAt(darkened, 15, 9)]).toEqual([
    [28, 78, 103],
    [55, 155, 205],
    [0, 0, 0],
  ])
  // `toBe` asks for the same object, not for equal pixels: where no look has an effect, the
  // picture must come back without being drawn and read again.
  for (const neutral of [
    {},
    { table: { path: 'looks/negative.cube', strength: 0 } },
    { effect: { path: 'looks/place.glsl', strength: 0 } },
    { tune: { brightness: 0, blur: 0 }, moves: [] },
    { bokeh: { shape: 'heart', radius: 0 } },
  ] satisfies Looks[])
    expect(await drawn(plain, neutral)).toBe(plain)
})

test('time moves effects', async () => {
  await files.write('looks/place.glsl', placeKernel)
  const looks = { effect: { path: 'looks/place.glsl', strength: 1 } }
  await loadLooks(passes, looks)
  const source = passes.gpu.upload(await createImageBitmap(painted([4, 4], 'black')))
  const layer = drawLooks(passes, source, looks, { x: 0, y: 0, width: 4, height: 4, seconds: 0.4 })
  // The kernel writes the time into the bottom row, and this is the red of its first pixel: 0.4 *
  // 255 = 102. All other rows stay black.
  expect(passes.gpu.read(layer)[4 * 3 * 4]).toBe(102)
})

test('what cannot be read or drawn is told, and the rest is drawn without it', async () => {
  await files.write('looks/broken.glsl', 'this is no shader')
  const plain = pixelsOf(painted([4, 4], 'rgb(200 100 50)'))
  for (const [looks, code] of [
    [{ effect: { path: 'looks/broken.glsl', strength: 1 } }, 'invalid-argument'],
    [{ table: { path: 'looks/broken.glsl', strength: 1 } }, 'bad-media'],
    [{ table: { path: 'looks/nowhere.cube', strength: 1 } }, 'not-found'],
  ] satisfies [Looks, string][]) {
    // The same broken file serves as an effect and as a table, and each kind has its own error
    // code.
    await expect(drawn(plain, looks)).rejects.toMatchObject({ code })
    const source = passes.gpu.upload(await createImageBitmap(painted([4, 4], 'rgb(200 100 50)')))
    const layer = drawLooks(passes, source, { ...looks, tune: { colorRed: -50 } })
    // Drawing after the failed load must not throw: the broken look is skipped, and the tune still
    // halves red from 200 to 100.
    expect([...passes.gpu.read(layer).slice(0, 3)]).toEqual([100, 100, 50])
  }
})

test.each<Tune>([{ brightness: -50 }, { brightness: 50 }, { contrast: -50 }, { contrast: 50 }])(
  'at its strongest %j keeps black, white, and all greys apart',
  async (strongest) => {
    const data = new Uint8ClampedArray(16 * 4).fill(255)
    // Sixteen greys, 17 apart, from 0 to 255. The fill stops before the fourth value, so alpha
    // keeps its 255.
    for (let at = 0; at < 16; at++) data.fill(at * 17, at * 4, at * 4 + 3)
    const { data: tuned } = await drawn({ width: 16, height: 1, data }, { tune: strongest })
    expect([tuned[0], tuned[15 * 4]]).toEqual([0, 255])
    // Of the 17 between neighbours more than 3 must be left, so no two greys melt together and
    // none change their order.
    for (let at = 1; at < 16; at++) expect(tuned[at * 4]! - tuned[at * 4 - 4]!).toBeGreaterThan(3)
  },
)

test('a small lamp far behind becomes a bright spot in the chosen shape', async () => {
  const night = { width: 400, height: 400, data: new Uint8ClampedArray(400 * 400 * 4) }
  for (let at = 0; at < 400 * 400; at++) {
    // The lamp is a disc hardly 5 pixels across in the middle; everything else is nearly black.
    const light = Math.hypot((at % 400) - 200, Math.floor(at / 400) - 200) < 2.5 ? 255 : 10
    night.data.set([light, light, light, 255], at * 4)
  }
  // A single empty pixel as the mask: there are no people, so the whole picture counts as
  // background.
  const nobody = passes.gpu.upload(await createImageBitmap(new ImageData(1, 1)))
  const { data } = await drawn(night, { bokeh: { shape: 'triangle', radius: 100 } }, undefined, nobody)
  const lightAt = (x: number, y: number) => data[((200 + y) * 400 + 200 + x) * 4]!
  expect(lightAt(0, 0)).toBeGreaterThan(60)
  // One of the two lies beside the tip of the triangle.
  const [beside, within] = [lightAt(12, -7), lightAt(12, 7)].sort((one, other) => one - other) as [number, number]
  // Sorted by brightness, so the test holds whether the tip of the triangle points up or down.
  expect(within).toBeGreaterThan(60)
  // Both points lie equally far from the lamp, about 13.9 pixels, so a round spot would light them
  // alike. Only the shape can leave one dark.
  expect(beside).toBeLessThan(30)
})

test('where only people move, a line behind them stays straight and goes on where they were', async () => {
  const size: [number, number] = [200, 200]
  // The line covers rows 70 to 73 and runs behind the person, who covers columns 70 to 129 from
  // row 60 down. The wall file has the same line without a gap.
  const picture = pixelsOf(painted(size, 'white', [0, 70, 200, 4, 'black'], [70, 60, 60, 140, 'red']))
  const person = painted(size, 'black', [70, 60, 60, 140, 'white'])
  const apart = { people: 'looks/person.png', behind: 'looks/wall.png' }
  await files.write(apart.people, await person.convertToBlob())
  await files.write(apart.behind, await painted(size, 'white', [0, 70, 200, 4, 'black']).convertToBlob())
  // One shoulder inwards, the other one up, and the wall beside it.
  const ways: [Place, Place][] = [
    [[0.35, 0.36], [0.45, 0.36]],
    [[0.6, 0.3], [0.6, 0.2]],
    [[0.78, 0.36], [0.78, 0.26]],
  ] // biome-ignore format: a table
  const moves = ways.map((way): Push => ({ form: 'push', way, radius: 0.15, strength: 1 }))
  const [all, only] = [await drawn(picture, { moves }), await drawn(picture, { moves, apart })]
  const colourAt = ({ data }: Pixels, x: number, y: number) => [...data.slice((y * 200 + x) * 4, (y * 200 + x) * 4 + 3)]
  const dark = (bent: Pixels, x: number) => colourAt(bent, x, 72).every((value) => value < 90)
  // At 74 the person stood before being pushed to the right, so the line must come from the wall
  // file. At 156 there was only wall, and the third push must not have moved it.
  expect([74, 156].map((x) => dark(only, x))).toEqual([true, true])
  // The counterpart: without `apart` the same push does lift the line away, so the check above is
  // no empty one.
  expect(dark(all, 156)).toBe(false)
  // Row 52 lies above the person's old edge at row 60: red there shows that the shoulder did move
  // up.
  expect(colourAt(only, 120, 52)).toEqual(colourAt(picture, 100, 100))
})

test('an effect whose hook knows people leaves them out', async () => {
  await files.write(
    'looks/black.glsl',
    'void main() { ivec2 at = ivec2(gl_GlobalInvocationID.xy); imageStore(outputImage, at, vec4(0.0, 0.0, 0.0, 1.0)); }',
  )
  await files.write(
    'looks/black.hook',
    'vec3 hook(ivec2 at, vec3 before, vec3 made, float person) { return mix(made, before, person); }',
  )
  const looks = { effect: { path: 'looks/black.glsl', hook: 'looks/black.hook', strength: 1 } }
  const white = pixelsOf(painted([200, 200], 'white'))
  // One pixel in each half of the middle row: column 50 lies among the people, column 150 outside.
  const valuesOf = ({ data }: Pixels) => [data[(100 * 200 + 50) * 4], data[(100 * 200 + 150) * 4]]
  // In tiles, too, each of which sees its own part of the people.
  expect(valuesOf(await drawn(white, looks, 90, people))).toEqual([255, 0])
  // With no people given, the hook keeps nothing back and the effect covers everything.
  expect(valuesOf(await drawn(white, looks))).toEqual([0, 0])
})

test('live pictures go on when the graphics card was taken away', async () => {
  const looks: Looks = { tune, bokeh: { shape: 'hexagon', radius: 60 } }
  // Drawn before the crash, because that takes the card from this file's own `passes` as well.
  const saved = await drawn(large, looks, 1100, people)
  // Clears what an earlier test left, so the looks awaited at the end can only come from drawing
  // after the crash.
  live.show({})
  const viewfinder = openViewfinder({ glance: async () => [] })
  let isShown = false
  void viewfinder.show({ looks: { tune: { brightness: -50 } }, shape: 1, side: 100 }).then(() => (isShown = true))
  /** What the camera shows of something grey. */
  const seen = async () => {
    const frame = new VideoFrame(painted([100, 100], 'grey'), { timestamp: 0 })
    const image = (await viewfinder.draw(frame, { mirrored: false, gain: 1 })) as ImageBitmap
    const canvas = new OffscreenCanvas(100, 100)
    canvas.getContext('2d')!.drawImage(image, 0, 0)
    // Pixel 50 * 100 + 50 = 5050 is the middle one.
    return pixelsOf(canvas).data[5050 * 4]
  }
  const samples = openMovingSamples([await createImageBitmap(painted([100, 100], 'grey'))], 50)
  const tile = () => samples.at({ kind: 'filter', path: table.path, seconds: 1 }, 0)
  expect(await tile()).not.toBeNull()
  // The first frames may still come without the look.
  await vi.waitFor(async () => expect([await seen(), isShown]).toEqual([expect.any(Number), true]))
  const dark = await seen()
  // Plain grey is 128, so a value below 100 means that the look is applied.
  expect(dark).toBeLessThan(100)
  // Ends the process that all WebGL contexts of the page depend on, so viewfinder, samples and
  // live photo lose theirs at once.
  await cdp().send('Browser.crashGpuProcess')
  live.show(looks)
  // The very value from before is asked for: a viewfinder that came back without its look would
  // show the grey undarkened.
  await vi.waitFor(async () => expect(await seen()).toBe(dark), { timeout: 180_000, interval: 200 })
  viewfinder.close()
  expect(await tile()).not.toBeNull()
  samples.close()
  await vi.waitFor(() => expect(difference(saved, pixelsOf(host.querySelector('canvas')!))).toBeLessThan(0.005), {
    timeout: 180_000,
    interval: 200,
  })
})
