/*
 * Runs the face edits on one real portrait and judges them by the pixels that come back. A single
 * crop and the face found in it are prepared once and shared by the tests, so a test that needs
 * other pixels builds its own copy first. Most checks compare an edited picture with the shared
 * one at the same byte index, which needs both to have the same size and four channels. Where an
 * edit may move or hide features, the face is searched for again in the new pixels instead of
 * reusing the shared landmarks.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { makeUpAreas } from '@/engine/vision/codes'
import { blurFace } from '@/engine/vision/face/blur'
import { eyeliner } from '@/engine/vision/face/eyeMakeUp'
import { eachEyePixel, eyesOf } from '@/engine/vision/face/eyes'
import { distanceOf, FaceFrame, isMeasured, type MeasuredFace, type Point } from '@/engine/vision/face/geometry'
import { withEyeColor } from '@/engine/vision/face/irisColor'
import { looksIn, madeUp } from '@/engine/vision/face/makeUp'
import { type FaceShape, sculpted } from '@/engine/vision/face/sculpt'
import { canSparkle, withWhiterTeeth } from '@/engine/vision/face/whitening'
import { openVisionModels } from '@/engine/vision/models'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import { filledOutline, outlines } from '@/engine/vision/outlines'
import { resized } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'

const models = openVisionModels(visionFilesIn('public'))
/**
 * The photo is no module that could be imported, so the package's own package.json is resolved and
 * the path built from its folder, wherever the package is installed.
 */
const photo = join(
  dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')),
  'demo/sample1.jpg',
)
const quiet = async () => {}

let picture: Pixels
let face: MeasuredFace

/**
 * Takes the first face only and throws when there is none or it lacks landmarks, so a failed
 * search stops here and not in some later comparison. The surface comes from a second search and
 * is joined to the face; without it the eye checks would take everything as uncovered.
 */
async function faceIn(pixels: Pixels): Promise<MeasuredFace> {
  const [found] = await models.findFaces(pixels)
  if (!found || !isMeasured(found)) throw new Error('The photo shows no face')
  return { ...found, surface: await models.findSurface(pixels, found) }
}

beforeAll(async () => {
  const image = sharp(photo).extract({ left: 1340, top: 100, width: 480, height: 480 })
  // The alpha channel is added because every index in these tests steps by four bytes per pixel.
  const { data, info } = await image.ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  picture = { width: info.width, height: info.height, data: new Uint8ClampedArray(data) }
  face = await faceIn(picture)
})

/** The mean colour under an outline of the face. */
function colorIn({ data, width, height }: Pixels, name: keyof typeof outlines): [number, number, number] {
  // The mask spans the whole picture, so its index times four is the pixel's first byte. Pixels on
  // the edge count by their share. The outline is that of the shared face, also for edited
  // pictures, so before and after are measured in the same place.
  const mask = filledOutline(face.landmarks, outlines[name], { x: 0, y: 0, width, height }, width, height)
  const sum: [number, number, number] = [0, 0, 0]
  let whole = 0
  mask.forEach((share, at) => {
    for (const channel of [0, 1, 2] as const) sum[channel] += data[at * 4 + channel]! * share
    whole += share
  })
  return sum.map((value) => value / whole) as [number, number, number]
}

/** Whether everything further from the face than its own size is untouched. */
function keepsSurroundings(edited: Pixels): boolean {
  const { x, y, width, height } = face.box
  return edited.data.every((value, at) => {
    // Shifting by two turns a byte index into a pixel index: in a picture 480 wide, byte 1925
    // belongs to pixel 481, which is column 1 of row 1.
    const [column, row] = [(at >> 2) % picture.width, Math.floor((at >> 2) / picture.width)]
    // The zone that may change reaches one box size beyond the box on each side: with x 200 and
    // width 100, columns 101 to 399.
    const near = column > x - width && column < x + 2 * width && row > y - height && row < y + 2 * height
    return near || value === picture.data[at]
  })
}

/**
 * A share of the face's height, so that pictures in which the face has another size can be
 * compared.
 */
const gap = (frame: FaceFrame, one: number, other: number) => distanceOf(frame.at(one), frame.at(other)) / frame.height

test.each<[keyof FaceShape, (frame: FaceFrame) => number]>([
  ['faceHorSize', (frame) => gap(frame, 172, 397)],
  ['lipsSize', (frame) => gap(frame, 61, 291)],
  ['lipsVerPos', (frame) => gap(frame, 17, 152)],
  ['noseHorSize', (frame) => gap(frame, 64, 294)],
  ['eyesSeperation', (frame) => gap(frame, 133, 362)],
  ['eyebrowVerPos', (frame) => gap(frame, 105, 159)],
])('%s reshapes its part both ways', async (code, measure) => {
  const [less, more] = [
    await sculpted(picture, face, { [code]: -50 }, quiet),
    await sculpted(picture, face, { [code]: 50 }, quiet),
  ]
  // The face is found anew in each result, so the gap is the one the picture really shows.
  const [small, large] = [await faceIn(less), await faceIn(more)].map((one) => measure(new FaceFrame(one.landmarks)))
  // The gap has to grow by more than 3 percent between the two ends, for example from 0.300 to
  // over 0.309.
  expect(large).toBeGreaterThan(small! * 1.03)
  expect(keepsSurroundings(more)).toBe(true)
})

test('a neutral shape leaves the picture as it is', async () => {
  // Compares identity: the very same object has to come back, not an equal copy.
  expect(await sculpted(picture, face, { noseHorSize: 0 }, quiet)).toBe(picture)
})

test.each(makeUpAreas)('every look of %s shows, and only on the face', async (area) => {
  for (let look = 1; look <= looksIn(area); look++) {
    const worn = await madeUp(picture, face, { [area]: { look, strength: 1 } }, quiet)
    expect(
      worn.data.some((value, at) => Math.abs(value - picture.data[at]!) > 8),
      `look ${look}`,
    ).toBe(true)
    expect(keepsSurroundings(worn)).toBe(true)
  }
})

test('a lipstick replaces that of a whole look', async () => {
  // Without a number the spread adds nothing and only the whole look is worn.
  const wear = (lips?: number) =>
    madeUp(picture, face, { sets: { look: 1, strength: 1 }, ...(lips && { lips: { look: lips, strength: 1 } }) }, quiet)
  const [nude, red] = [colorIn(await wear(), 'lips'), colorIn(await wear(4), 'lips')]
  // Red is divided by green so that brightness cancels out. If the look alone gives 150 to 100, or
  // 1.5, the lipstick has to exceed 2.1.
  expect(red[0] / red[1]).toBeGreaterThan((1.4 * nude[0]) / nude[1])
})

test('through a red lipstick the lines and the light of pale lips are seen', async () => {
  // The clamped array stops at 255, so 180 becomes 255 and not 270, and alpha stays full.
  const pale = { ...picture, data: picture.data.map((value) => value * 1.5) }
  const frame = new FaceFrame(face.landmarks)
  const lights = ({ data }: Pixels) =>
    [0.2, 0.35, 0.5, 0.65, 0.8].map((share) => {
      const [from, to] = [frame.at(84), frame.at(314)]
      const x = Math.round(from.x + (to.x - from.x) * share)
      const y = Math.round((from.y + frame.at(14).y) / 2 + (to.y - from.y) * share)
      const at = (y * picture.width + x) * 4
      // With logarithms the range is a ratio of light: 300 against 600 counts as much as 150
      // against 300, so a lipstick that darkens all five places evenly loses nothing.
      return Math.log(data[at]! + data[at + 1]! + data[at + 2]!)
    })
  const rangeOf = (values: number[]) => Math.max(...values) - Math.min(...values)
  const worn = await madeUp(pale, face, { lips: { look: 4, strength: 0.9 } }, quiet)
  expect(rangeOf(lights(worn))).toBeGreaterThan(0.8 * rangeOf(lights(pale)))
})

test('in a photo without colours make-up is only lighter or darker', async () => {
  // Each colour channel takes the green of its own pixel: byte 10 reads byte 9.
  const data = picture.data.map((_, at) => (at % 4 === 3 ? 255 : picture.data[at - (at % 4) + 1]!))
  const worn = await madeUp({ ...picture, data }, face, { lips: { look: 4, strength: 1 } }, quiet)
  const [red, green, blue] = colorIn(worn, 'lips')
  expect(Math.max(red, green, blue) - Math.min(red, green, blue)).toBeLessThan(4)
  // The lips must also have changed, or an edit that does nothing would pass the check above.
  expect(Math.abs(green - colorIn({ ...picture, data }, 'lips')[1])).toBeGreaterThan(4)
})

test('eyes take another colour inside their lids', () => {
  const blue = withEyeColor(picture, face, [30, 90, 200], 1)
  for (const eye of eyesOf(picture, face)) {
    const { x, y, radius } = eye.iris
    const at = (Math.round(y) * picture.width + Math.round(x + radius * 0.6)) * 4
    // Blue minus red has to grow by more than 20, whatever the eye's own colour is.
    expect(blue.data[at + 2]! - blue.data[at]!).toBeGreaterThan(picture.data[at + 2]! - picture.data[at]! + 20)
  }
  const lids = new FaceFrame(face.landmarks)
  for (const landmark of [27, 257, 23, 253]) {
    const { x, y } = lids.at(landmark)
    const at = (Math.round(y) * picture.width + Math.round(x)) * 4
    expect(blue.data.slice(at, at + 4)).toEqual(picture.data.slice(at, at + 4))
  }
})

test('black eyes get a lighter iris with a pale colour', () => {
  // Darkens strongly but never to full black: 200 becomes 56 and 0 becomes 6.
  const dark = { ...picture, data: picture.data.map((value, at) => (at % 4 === 3 ? value : value * 0.25 + 6)) }
  const eyes = eyesOf(picture, face)
  for (const { iris } of eyes)
    for (let y = Math.floor(iris.y - iris.radius * 2); y < iris.y + iris.radius * 2; y++)
      for (let x = Math.floor(iris.x - iris.radius * 4); x < iris.x + iris.radius * 4; x++) {
        const at = (y * picture.width + x) * 4
        const isIris = Math.hypot(x - iris.x, y - iris.y) < iris.radius
        // Gives the surroundings their light back, four radii to the sides and two up and down, so
        // that a dark iris stands between bright whites.
        if (!isIris) dark.data.set(picture.data.subarray(at, at + 4), at)
      }
  const blue = withEyeColor(dark, face, [79, 127, 184], 1)
  for (const { iris } of eyes) {
    const at = (Math.round(iris.y) * picture.width + Math.round(iris.x + iris.radius * 0.6)) * 4
    expect(blue.data[at + 2]! - dark.data[at + 2]!).toBeGreaterThan(40)
  }
})

test('nothing is painted on what covers an eye', async () => {
  const covered = { ...picture, data: picture.data.slice() }
  const frame = new FaceFrame(face.landmarks)
  const [eye, reach] = [frame.at(159), frame.width * 0.22]
  for (let y = Math.round(eye.y - reach); y < eye.y + reach; y++)
    for (let x = Math.round(eye.x - reach); x < eye.x + reach; x++)
      covered.data.set([96 + (x % 5) * 6, 70 + (x % 5) * 5, 44, 255], (y * picture.width + x) * 4)
  const found = await faceIn(covered)
  // One eye has to remain: if the patch were taken for glasses, seenEyes would give up both.
  expect(eyesOf(covered, found).map(({ side }) => side)).toEqual(['left'])
  const worn = await madeUp(covered, found, { eyeShadow: { look: 8, strength: 1 } }, quiet)
  const at = (Math.round(eye.y) * picture.width + Math.round(eye.x)) * 4
  expect(worn.data.slice(at, at + 4)).toEqual(covered.data.slice(at, at + 4))
})

test('a new wing lies on the one that is worn', () => {
  const frame = new FaceFrame(face.landmarks)
  const [outer, inner] = [frame.at(263), frame.at(362)]
  const wide = distanceOf(outer, inner)
  const flat = frame.moved(outer, 1, 0)
  // Distance from the line through the outer corner along the face's own horizontal, so a leaning
  // head does not count as a steep wing.
  const awayFromFlat = ({ x, y }: Point) =>
    Math.abs((x - outer.x) * (flat.y - outer.y) - (y - outer.y) * (flat.x - outer.x)) / distanceOf(flat, outer)
  const steepWith = (lightAt: (point: Point) => number) => {
    const line = eyeliner('#000000', { wing: 1 })(frame, lightAt).find(({ side }) => side === 'left')!
    // The point farthest from the inner corner comes first, which is the tip of the wing.
    const points = line.shapes[0]!.toSorted((one, other) => distanceOf(other, inner) - distanceOf(one, inner))
    return awayFromFlat(points[0]!) / wide
  }
  expect(steepWith(() => 180)).toBeGreaterThan(0.15)
  // A dark band within 4 percent of the eye's width around the flat line stands for a worn wing;
  // the tip must now stay close to it instead of rising.
  expect(steepWith((point) => (awayFromFlat(point) < wide * 0.04 ? 20 : 180))).toBeLessThan(0.05)
})

test('what lies before a face stays as it is', async () => {
  // No place is bare, so the share of each eye that shows is 0 and eyesOf finds none.
  const hidden = { ...face, surface: { bareAt: () => 0, wornAt: () => 1 } }
  expect((await madeUp(picture, hidden, { sets: { look: 4, strength: 1 } }, quiet)).data).toEqual(picture.data)
  const shaped = await sculpted(picture, hidden, { eyesSize: 50, noseBridgeHorSize: 50 }, quiet)
  expect(shaped.data).toEqual(picture.data)
  expect(eyesOf(picture, hidden)).toEqual([])
})

test('teeth lose their yellow, lips keep their red', () => {
  const whiter = withWhiterTeeth(picture, face, 1)
  const [before, after] = [colorIn(picture, 'mouth'), colorIn(whiter, 'mouth')]
  expect(after[2] / after[0]).toBeGreaterThan((1.03 * before[2]) / before[0])
  // Landmarks take three values each, of which the first two are x and y.
  const skin = face.landmarks.slice(50 * 3, 50 * 3 + 2).map(Math.round)
  const at = (skin[1]! * picture.width + skin[0]!) * 4
  expect(whiter.data.slice(at, at + 4)).toEqual(picture.data.slice(at, at + 4))
})

test('eyes in deep shade cannot become brighter', () => {
  // Shows that the untouched photo passes, so the refusal below comes from the shade alone.
  expect(canSparkle(picture, face)).toBe(true)
  const shaded = { ...picture, data: picture.data.slice() }
  // Only pixels inside the lids are darkened; the skin around them keeps its light.
  for (const eye of eyesOf(picture, face)) eachEyePixel(picture, eye, (at) => shaded.data.set([14, 10, 8], at))
  expect(canSparkle(shaded, face)).toBe(false)
})

test('a lipstick in the colour of the lips shows all the same, also on darker skin', async () => {
  for (const light of [1, 0.5]) {
    const data = picture.data.map((value, at) => (at % 4 === 3 ? 255 : value * light))
    const worn = await madeUp({ ...picture, data }, face, { lips: { look: 7, strength: 0.9 } }, quiet)
    const [before, after] = [colorIn({ ...picture, data }, 'lips'), colorIn(worn, 'lips')]
    const change = Math.hypot(...after.map((value, channel) => value - before[channel]!))
    // The bound shrinks with the picture's light: 20 at full light, 10 at half.
    expect(change).toBeGreaterThan(20 * light)
  }
})

test('a full blur leaves no features', () => {
  // blurFace writes into the pixels it is given, so it gets a copy.
  const blurred = { ...picture, data: picture.data.slice() }
  blurFace(blurred, face, 1)
  const steepest = ({ data }: Pixels) => {
    const { x, y } = new FaceFrame(face.landmarks).at(159)
    const at = (Math.round(y) * picture.width + Math.round(x)) * 4
    // The largest jump in red between neighbours, over 24 steps along the row through the upper
    // lid, from 12 pixels before the landmark to 12 after it.
    return Math.max(
      ...Array.from({ length: 24 }, (_, step) => Math.abs(data[at + (step - 12) * 4]! - data[at + (step - 11) * 4]!)),
    )
  }
  expect(steepest(picture)).toBeGreaterThan(10)
  expect(steepest(blurred)).toBeLessThan(4)
  expect(keepsSurroundings(blurred)).toBe(true)
})

test('the whole picture looks like its small copy', async () => {
  const [width, height] = [picture.width * 2, picture.height * 2]
  const image = sharp(picture.data, { raw: { width: picture.width, height: picture.height, channels: 4 } })
  const { data } = await image.resize(width, height).raw().toBuffer({ resolveWithObject: true })
  const large = { width, height, data: new Uint8ClampedArray(data) }
  const edit = async (pixels: Pixels) => {
    // Landmarks are in pixels, so each size needs a search of its own.
    const found = await faceIn(pixels)
    const shaped = await sculpted(pixels, found, { faceHorSize: -50, eyesSize: 50 }, quiet)
    return madeUp(shaped, found, { sets: { look: 3, strength: 1 } }, quiet)
  }
  const [small, whole] = [await edit(picture), resized(await edit(large), picture.width, picture.height)]
  const off = small.data.filter((value, at) => Math.abs(value - whole.data[at]!) > 16)
  // Fewer than one value in a hundred may differ by more than 16, which leaves room for edges that
  // resizing shifts a little.
  expect(off.length / small.data.length).toBeLessThan(0.01)
})
