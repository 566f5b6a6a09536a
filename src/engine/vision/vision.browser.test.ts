/*
 * Runs the vision engine in a real browser, with its workers, stored files and a photo of five
 * people. Files and engine are opened once and shared by all tests, while each test gets a session
 * of its own, so no base or output carries over. Results are checked through the sizes of written
 * files, single pixels and error codes. Files do stay from test to test, and several tests read
 * the photo that is written at the start.
 */
import photo from '@vladmandic/face-api/demo/sample5.jpg?url'
import { beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { encodedPixels } from '@/engine/pixels'
import { openVision } from '@/engine/vision/visionClient'
import type { VisionEngine, VisionSession } from '@/engine/vision/visionEngine'
import { openFiles } from '@/platform/browser/files'
import type { Files } from '@/platform/files'

// A busy machine is no failure.

let files: Files
let engine: VisionEngine
let vision: VisionSession

/** Colours at places of a picture, read without loss. */
async function colorsOf(image: ImageBitmap | Blob, ...places: [x: number, y: number][]): Promise<number[][]> {
  // Premultiplying would spoil faint colours: 200 at alpha 3 is stored as 2, and comes back as
  // 170. A 2D canvas stores its pixels that way, so they are read through WebGL instead.
  const bitmap = await createImageBitmap(image, { premultiplyAlpha: 'none' })
  const gl = new OffscreenCanvas(1, 1).getContext('webgl2')!
  const texture = gl.createTexture()
  gl.bindTexture(gl.TEXTURE_2D, texture)
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, bitmap)
  gl.bindFramebuffer(gl.FRAMEBUFFER, gl.createFramebuffer())
  // The texture itself is read and nothing is drawn, so the canvas can stay at 1 × 1. Its first
  // row is the picture's top one, so y counts downwards.
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
  return places.map(([x, y]) => {
    // A place outside the picture leaves these zeros untouched and would pass for transparent
    // black.
    const color = new Uint8Array(4)
    gl.readPixels(x, y, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, color)
    return [...color]
  })
}
const sizeOf = async (path: string) => {
  const { width, height } = await createImageBitmap(await files.blob(path))
  return [width, height]
}
/**
 * The colour needs all four numbers, as alpha would otherwise stay 0. PNG keeps them exactly.
 */
const plain = (width: number, height: number, color: number[]) => {
  const data = new Uint8ClampedArray(width * height * 4)
  for (let at = 0; at < data.length; at += 4) data.set(color, at)
  return encodedPixels({ width, height, data }, 'image/png')
}

/**
 * The space and the percent sign would show if a path were encoded or decoded once too often on
 * its way.
 */
const folder = 'projects/7 100%'

beforeAll(async () => {
  files = await openFiles()
  await files.write(`${folder}/photo.jpg`, await (await fetch(photo)).blob())
  await files.write(`${folder}/broken.jpg`, 'no picture')
  engine = openVision(files)
})
beforeEach(() => {
  vision = engine.openSession()
  // Vitest calls the returned function after each test.
  return () => vision.close()
})

describe('people', () => {
  test('every face is cropped out of a photo, into files that are there at once', async () => {
    const crops = await vision.cropFaces(`${folder}/photo.jpg`, 'tmp/faces/')
    expect(crops).toHaveLength(5)
    // No refresh is asked for here: the client brings the index up to date before the call
    // resolves.
    expect(files.list('tmp/faces').map(({ path }) => path)).toEqual(crops.map(({ path }) => path))
    for (const { path, bounds } of crops) expect(await sizeOf(path)).toEqual([bounds.width, bounds.height])
  })

  test('are told, and cut out', async () => {
    expect(await vision.openPhoto(`${folder}/photo.jpg`, `${folder}/proc/0.png`)).toEqual({
      width: 1920,
      height: 1398,
      reduced: false,
    })
    expect(await sizeOf(`${folder}/proc/0.png`)).toEqual([1920, 1398])
    expect(files.entry(`${folder}/proc/0.png`)!.size).toBeGreaterThan(1e6)
    await vision.prepare('faces', 'person')
    const faces = await vision.faces()
    // 478 points of three numbers each, in one flat array per face.
    expect(faces.map(({ landmarks }) => landmarks?.length)).toEqual(Array(5).fill(478 * 3))
    const { x, y, width, height } = faces[2]!.box
    // The middle of the third face, and a place on the wall that belongs to nobody.
    const places: [number, number][] = [
      [Math.round(x + width / 2), Math.round(y + height / 2)],
      [100, 100],
    ]

    // The two calls run one after the other, so the output read next is that of `cutOutSubject`.
    expect([await vision.cutOutRoughly(), await vision.cutOutSubject()]).toEqual([true, true])
    const [face, wall] = await colorsOf(await vision.output(), ...places)
    expect([face![3], wall![3]]).toEqual([255, 0])
    expect(await colorsOf(await vision.personMask(), ...places)).toEqual([
      [255, 255, 255, 255],
      [0, 0, 0, 255],
    ])

    // Looks that spare people find them by themselves.
    const around = [[x + width / 2, y - height / 2], ...places.slice(0, 1)] as [number, number][]
    // Drawing without any look gives the colours to compare with. Then the place above the face
    // has to change through the blur, while the face itself stays exactly as it was.
    await vision.draw({})
    const before = await colorsOf(await vision.output(), ...around)
    await vision.draw({ bokeh: { shape: 'circle', radius: 100 } })
    const after = await colorsOf(await vision.output(), ...around)
    expect(after[1]).toEqual(before[1])
    expect(after[0]).not.toEqual(before[0])
  })
})

test('fails with a code for what it cannot do, and goes on', async () => {
  // All six are called without waiting. No base is set yet when the first two ask for one, and the
  // last succeeds although others before it failed.
  const outcomes = await Promise.allSettled([
    vision.output(),
    vision.faces(),
    vision.setBase(`${folder}/broken.jpg`),
    vision.cropFaces(`${folder}/broken.jpg`, 'tmp/none/'),
    vision.setBase(`${folder}/missing.jpg`),
    vision.setBase(`${folder}/photo.jpg`),
  ])
  expect(outcomes.map((outcome) => (outcome.status === 'rejected' ? outcome.reason.code : 'done'))).toEqual([
    'not-found',
    'not-found',
    'bad-media',
    'bad-media',
    'not-found',
    'done',
  ])
})

describe('pictures', () => {
  test('are handed over in the asked size', async () => {
    await vision.setBase(`${folder}/photo.jpg`)
    await vision.exportBase('tmp/1.png', 100_000)
    const [width = 0, height = 0] = await sizeOf('tmp/1.png')
    expect(width * height).toBeLessThanOrEqual(100_000)
    // Whole pixels cannot keep the ratio exactly, so a difference below 0.05 is allowed.
    expect(width / height).toBeCloseTo(1920 / 1398, 1)

    await vision.exportWithBorders('tmp/1.png', { top: 0.5, right: 0.25 })
    // 1920 × 1.25 = 2400 and 1398 × 1.5 = 2097. The next export starts from the base again, not
    // from this file: 1920 × 0.5 = 960 and 1398 × 0.5 = 699.
    expect(await sizeOf('tmp/1.png')).toEqual([2400, 2097])
    expect((await colorsOf(await files.blob('tmp/1.png'), [10, 10]))[0]![3]).toBe(0)
    await vision.exportWithBorders('tmp/1.png', { left: -0.25, bottom: -0.5, right: -0.25 })
    expect(await sizeOf('tmp/1.png')).toEqual([960, 699])
  })

  test('keep their colours, however faint', async () => {
    await files.write('tmp/faint.png', await plain(10, 10, [200, 100, 50, 3]))
    await vision.setBase('tmp/faint.png')
    // The width doubles to 20, so column 5 is in the old picture and column 15 in the added
    // border.
    await vision.exportWithBorders('tmp/wider.png', { right: 1 })
    await vision.setBase('tmp/wider.png')
    for (const image of [await files.blob('tmp/wider.png'), await vision.output()])
      expect(await colorsOf(image, [5, 5], [15, 5])).toEqual([
        [200, 100, 50, 3],
        [0, 0, 0, 0],
      ])
  })

  test('of more than 16 megapixels are made smaller once, and say so', async () => {
    // 18,000,000 pixels, just above the limit. The file written on opening must already be within
    // it, or `setBase` would reduce it a second time.
    await files.write('tmp/large.png', await plain(6000, 3000, [10, 20, 30, 255]))
    const opened = await vision.openPhoto('tmp/large.png', 'tmp/opened.png')
    expect(opened).toMatchObject({ reduced: true })
    expect(opened.width * opened.height).toBeLessThanOrEqual(16_777_216)
    expect(await vision.setBase('tmp/opened.png')).toEqual({ ...opened, reduced: false })
  })
})

test('one session knows nothing of another', async () => {
  const above = engine.openSession()
  await files.write('tmp/red.png', await plain(4, 4, [255, 0, 0, 255]))
  await files.write('tmp/blue.png', await plain(8, 8, [0, 0, 255, 255]))
  // Both bases are set at the same time, and the other session is then edited and closed. Neither
  // may touch the red picture.
  await Promise.all([vision.setBase('tmp/red.png'), above.setBase('tmp/blue.png')])
  await above.draw({ tune: { brightness: -50 } })
  await above.close()
  expect(await colorsOf(await vision.output(), [2, 2])).toEqual([[255, 0, 0, 255]])
  await expect(above.output()).rejects.toMatchObject({ code: 'not-found' })
})

test('answers questions while it works, and stops when it is told to', async () => {
  await files.copy(`${folder}/photo.jpg`, `${folder}/copy.jpg`)
  await vision.setBase(`${folder}/photo.jpg`)
  // Faces are kept once found, so the question below needs no new search while the work is going
  // on.
  await vision.prepare('faces')
  const marks = new OffscreenCanvas(1920, 1398)
  const context = marks.getContext('2d')!
  // An empty canvas is transparent, but a mask is white on black, so the black has to be painted.
  context.fillRect(0, 0, 1920, 1398)
  context.fillStyle = '#fff'
  context.fillRect(0, 300, 600, 900)
  const marked = await marks.convertToBlob()
  // So much to fill that a page can be late with its word.
  const work = [vision.eraseMarked(marked), vision.cropFaces(`${folder}/copy.jpg`, 'tmp/more/')]
  const order: string[] = []
  void work[0]!.catch(() => order.push('work'))
  // Both promises are given a handler before anything else is awaited, so that their rejections do
  // not count as unhandled.
  const ends = Promise.allSettled(work)
  await vision.faces().then(() => order.push('question'))
  await vision.cancel()
  expect(await ends).toMatchObject(work.map(() => ({ status: 'rejected', reason: { code: 'cancelled' } })))
  // The question was answered while the erasing still ran, and only `cancel` ended that.
  expect(order).toEqual(['question', 'work'])
  expect(files.list('tmp/more')).toEqual([])
  // Cancelling ends the calls made so far, not the session: the same crop now goes through.
  expect(await vision.cropFaces(`${folder}/copy.jpg`, 'tmp/more/')).toHaveLength(5)
})
