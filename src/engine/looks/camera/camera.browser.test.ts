/*
 * Draws a sample photo with old cameras, light leaks and frames on a real graphics context and
 * judges the pixels that come back. Most checks upload the photo at some width, draw the looks,
 * shrink the result to 60 by 40 and compare those small pictures by their mean difference or by
 * single channels. The decoded photo and one `Passes` are shared, so the photo must be loaded
 * before the first test. The last test goes through stored files and full size instead.
 */
import photo from '@vladmandic/face-api/demo/sample5.jpg?url'
import { beforeAll, expect, test } from 'vitest'
import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { Passes, wholeOf } from '@/engine/gpu/passes'
import { type CameraId, oldCameras } from '@/engine/looks/camera/cameras'
import { framed, framedSize } from '@/engine/looks/camera/frames'
import type { LastLight } from '@/engine/looks/camera/light'
import { developPhoto } from '@/engine/looks/developPhoto'
import { drawLooks, loadLooks } from '@/engine/looks/drawLooks'
import type { Leak, Looks } from '@/engine/looks/looks'
import { openFiles } from '@/platform/browser/files'

const passes = new Passes(new Gpu(new OffscreenCanvas(1, 1)))
/** The woman in front, in shares. */
const face = { x: 0.19, y: 0.6, width: 0.09, height: 0.18 }
let image: ImageBitmap

beforeAll(async () => {
  image = await createImageBitmap(await (await fetch(photo)).blob())
})

/**
 * The seed stays the same unless a test passes another, so two drawings with one camera can be
 * compared. Dashes become underscores in the table's path: `cinema-pro` reads
 * `camera_cinema_pro.cube`.
 */
const takenWith = (camera: CameraId, seed = 7): Looks => ({
  taken: {
    camera,
    table: `packages/gui_editor/assets/filters/camera_${camera.replaceAll('-', '_')}.cube`,
    strength: 1,
    seed,
    on: '1998-07-12T21:47:00',
    faces: [face],
  },
})

async function uploaded(width: number): Promise<Layer> {
  const height = Math.round((width * image.height) / image.width)
  return passes.gpu.upload(await createImageBitmap(image, { resizeWidth: width, resizeHeight: height }))
}

/** A layer from so far away that grain does not count. */
async function fromAfar(layer: Layer): Promise<Uint8ClampedArray> {
  // `ImageData` works out the height from the number of bytes and the width. Whatever the size of
  // the layer, the answer has 60 * 40 * 4 = 9600 values, so pictures drawn at different widths can
  // be compared value by value.
  const data = new ImageData(passes.gpu.read(layer), layer.width)
  const small = new OffscreenCanvas(60, 40).getContext('2d')!
  const whole = await createImageBitmap(data, { resizeWidth: 60, resizeHeight: 40, resizeQuality: 'high' })
  small.drawImage(whole, 0, 0)
  return small.getImageData(0, 0, 60, 40).data
}

/** The picture with these looks. */
async function seen(looks: Looks, width: number, lastLight?: LastLight): Promise<Uint8ClampedArray> {
  const source = await uploaded(width)
  // Loading has to be awaited first, because `drawLooks` answers at once and cannot wait for a
  // table.
  await loadLooks(passes, looks)
  const layer = drawLooks(passes, source, looks, { ...wholeOf(source), lastLight })
  const picture = await fromAfar(layer)
  passes.gpu.release(layer)
  passes.gpu.release(source)
  return picture
}
/**
 * The mean runs over alpha too. Where alpha is equal, a shift of 4 in red, green and blue counts
 * as 3, which matters when choosing the limits below.
 */
const difference = (one: ArrayLike<number>, other: ArrayLike<number>) =>
  Array.from(one, (value, at) => Math.abs(value - other[at]!)).reduce((sum, value) => sum + value, 0) / one.length

test('every camera has a look of its own, which is the same in the viewfinder and in the photo', async () => {
  const plain = await seen({ tune: { vignette: 0.01 } }, 480)
  const looks = new Map<string, Uint8ClampedArray>()
  // Faults are gathered rather than thrown, so one run names all cameras that fail and by how
  // much.
  const faults: string[] = []
  for (const camera of Object.keys(oldCameras) as CameraId[]) {
    const [small, large] = [await seen(takenWith(camera), 480), await seen(takenWith(camera), 1400)]
    const bySize = difference(small, large)
    if (bySize > 3.5) faults.push(`${camera} differs by ${bySize.toFixed(1)} between two sizes`)
    if (difference(small, plain) < 4) faults.push(`${camera} changes nothing`)
    // The worn tape is the other one with what moves over it.
    for (const [other, picture] of looks)
      if (difference(small, picture) < 1.5) faults.push(`${camera} looks like ${other}`)
    // Stored only after the comparison, so a camera is never held against itself and each pair is
    // compared once.
    looks.set(camera, small)
  }
  expect(faults).toEqual([])
})

test('frames that follow each other share their light, and lose it with the camera', async () => {
  const lastLight = {}
  // One `lastLight` object goes through all five frames, while the picture beside it is drawn
  // without any. The difference must be exactly 0, also at the fourth frame, where the camera
  // changes and light kept from `cinema-pro` would show.
  for (const camera of ['cinema-pro', 'cinema-pro', 'cinema-pro', 'flash-square', 'flash-square'] as const)
    expect(difference(await seen(takenWith(camera), 480, lastLight), await seen(takenWith(camera), 480))).toBe(0)
})

test('a frame that is kept for moving pictures looks like one that is drawn for a single photo', async () => {
  const pictures: Uint8ClampedArray[] = []
  for (const width of [2300, 2600]) {
    // A plain colour leaves the frame as the only thing in which the two sizes can differ.
    const source = passes.gpu.blank(width, (width * 2) / 3, [0.2, 0.5, 0.4, 1])
    const layer = framed(passes, source, 'deckle', 'around')!
    pictures.push(await fromAfar(layer))
    passes.gpu.release(source)
    passes.gpu.release(layer)
  }
  expect(difference(pictures[0]!, pictures[1]!)).toBeLessThan(1)
})

test('light falls in beside people, in its tone, where its seed says', async () => {
  const plain = await seen({ tune: { vignette: 0.01 } }, 480)
  const leak = (tone: Leak['tone'], seed: number): Looks => ({ leak: { tone, strength: 1, seed, faces: [face] } })
  const places = new Set<string>()
  for (let seed = 1; seed <= 8; seed++) {
    const [warm, cool] = [await seen(leak('warm', seed), 480), await seen(leak('cool', seed), 480)]
    const added = (picture: Uint8ClampedArray, channel: number) =>
      picture.reduce((sum, value, at) => (at % 4 === channel ? sum + value - plain[at]! : sum), 0)
    // Channel 0 is red and 2 is blue: warm light must add over 30 percent more red than blue, and
    // cool light the reverse.
    expect(added(warm, 0)).toBeGreaterThan(added(warm, 2) * 1.3)
    expect(added(cool, 2)).toBeGreaterThan(added(cool, 0) * 1.3)
    // Index of the red value in the middle of the face: row 0.69 * 40 = 27.6, so 28, and column
    // 0.235 * 60 = 14.1, so 14, give (28 * 60 + 14) * 4 = 6776.
    const inFace = (Math.round((face.y + face.height / 2) * 40) * 60 + Math.round((face.x + face.width / 2) * 60)) * 4
    expect(Math.abs(warm[inFace]! - plain[inFace]!)).toBeLessThan(10)
    let [sum, x, y] = [0, 0, 0]
    for (let at = 0; at < warm.length; at += 4) {
      const light = Math.max(0, warm[at]! - plain[at]!)
      sum += light
      x += light * ((at / 4) % 60)
      // A row of the small picture has 60 * 4 = 240 values. Weighted by the added red, x and y sum
      // up to the centre of the light.
      y += light * Math.floor(at / 240)
    }
    // Cells of 8 pixels ignore small shifts: a centre at 30, 10 becomes `4 1`. The eight seeds
    // must reach at least four different cells.
    places.add(`${Math.round(x / sum / 8)} ${Math.round(y / sum / 8)}`)
  }
  expect(places.size).toBeGreaterThan(3)

  // A selfie has no room beside the face: light shows at its edge all the same.
  const selfie = [{ x: 0.15, y: 0.05, width: 0.7, height: 0.9 }]
  const [warm, cool] = await Promise.all(
    (['warm', 'cool'] as const).map((tone) => seen({ leak: { tone, strength: 1, seed: 3, faces: selfie } }, 480)),
  )
  const most = (picture: Uint8ClampedArray, other: Uint8ClampedArray) =>
    Math.max(...Array.from(picture, (value, at) => value - other[at]!))
  // The smallest of the three rises has to pass, so both tones must show against the plain
  // picture, and warm must also outshine cool somewhere.
  expect(Math.min(most(warm!, plain), most(cool!, plain), most(warm!, cool!))).toBeGreaterThan(60)
})

test('a photo is written in full size, cut, and with its frame around it', async () => {
  const files = await openFiles()
  await files.write('shots/photo.jpg', await (await fetch(photo)).blob())
  const crop = { left: 0.25, top: 0, right: 0.75, bottom: 1 }
  const made = await developPhoto('shots/photo.jpg', { looks: takenWith('polaris-mini'), crop, frame: 'instant' })
  expect(made.type).toBe('image/jpeg')
  const { width, height } = await createImageBitmap(made)
  // Both edges are rounded before subtracting, which can differ from rounding the width: 1003
  // pixels give 752 - 251 = 501, while half of 1003 rounds to 502.
  const part = { width: Math.round(image.width * 0.75) - Math.round(image.width * 0.25), height: image.height }
  const { width: framedWidth, height: framedHeight } = framedSize(part, 'instant')
  expect([width, height]).toEqual([framedWidth, framedHeight])
  // The folder still exists here, so it is the absent photo alone that must be reported as
  // `not-found`.
  await expect(developPhoto('shots/none.jpg', { looks: {} })).rejects.toMatchObject({ code: 'not-found' })
  await files.remove('shots')

  const source = passes.gpu.upload(await createImageBitmap(image, { resizeWidth: 300, resizeHeight: 200 }))
  const inside = framed(passes, source, 'gate', 'inside')!
  // A frame drawn `inside` covers the picture's own border and must not change its size.
  expect([inside.width, inside.height]).toEqual([300, 200])
  // Red values of the upper left pixel and of the one at column 150, row 100: the frame must be
  // dark in the corner and leave the middle open.
  const [corner, middle] = [0, (100 * 300 + 150) * 4].map((at) => passes.gpu.read(inside)[at]!)
  expect(corner).toBeLessThan(20)
  expect(middle).toBeGreaterThan(20)
})
