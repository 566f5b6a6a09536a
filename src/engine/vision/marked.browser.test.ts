/*
 * Runs the edits for marked things through a vision session and checks the pixels that come out.
 * Most of it works on a drawn wall with a ball, because there the right colour behind the ball is
 * known for every pixel. Both base pictures are written to files once, and each test sets its own
 * base before it edits, since they share one session.
 */
import photo from '@vladmandic/face-api/demo/sample5.jpg?url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { bitmapOf, encodedPixels } from '@/engine/pixels'
import { openVision } from '@/engine/vision/visionClient'
import type { VisionEngine, VisionSession } from '@/engine/vision/visionEngine'
import { openFiles } from '@/platform/browser/files'
import type { Pixels } from '@/platform/codec'

let engine: VisionEngine
let vision: VisionSession

// The wall is defined further down; this works because the hook runs only after the whole module
// has been evaluated.
beforeAll(async () => {
  const files = await openFiles()
  engine = openVision(files)
  vision = engine.openSession()
  await files.write('tmp/wall.png', await encodedPixels(wall, 'image/png'))
  await files.write('tmp/people.jpg', await (await fetch(photo)).blob())
})
afterAll(() => vision.close())

const [width, height] = [600, 400]
const drawn = (colour: (x: number, y: number) => readonly number[]): Pixels => {
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let at = 0; at < width * height; at++) data.set(colour(at % width, Math.floor(at / width)), at * 4)
  return { width, height, data }
}
/** Boards with dark joints, and a red ball before them. */
const board = (_: number, y: number) => (y % 40 < 4 ? [70, 60, 50] : [190, 170, 140])
const inBall = (x: number, y: number) => Math.hypot(x - 300, y - 200) < 60
const wall = drawn((x, y) => (inBall(x, y) ? [200, 30, 40] : board(x, y)))
const maskOf = (isMarked: (x: number, y: number) => boolean) =>
  encodedPixels(
    drawn((x, y) => (isMarked(x, y) ? [255, 255, 255] : [0, 0, 0])),
    'image/png',
  )

async function output(): Promise<Pixels> {
  const image = await vision.output()
  const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!
  context.drawImage(image, 0, 0)
  return {
    width: image.width,
    height: image.height,
    data: context.getImageData(0, 0, image.width, image.height).data as Uint8ClampedArray,
  }
}
/**
 * Counts with the fixed width of 600, so it suits only pictures as wide as the wall.
 */
const colourAt = ({ data }: Pixels, x: number, y: number) => [
  ...data.slice((y * width + x) * 4, (y * width + x) * 4 + 4),
]

/** How far a part of the picture is from the boards that belong there, per colour value. */
function offFromBoards(picture: Pixels, isMeant: (x: number, y: number) => boolean): number {
  // The mean is taken over channel values. If no pixel is meant, it is NaN, and the comparisons
  // fail instead of passing unnoticed.
  let [sum, count] = [0, 0]
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      if (isMeant(x, y))
        for (const [channel, value] of board(x, y).entries()) {
          sum += Math.abs(picture.data[(y * width + x) * 4 + channel]! - value)
          count++
        }
  return sum / count
}

test('a thing goes, and the joints between the boards go on behind it', async () => {
  await vision.setBase('tmp/wall.png')
  await vision.eraseMarked(await maskOf(inBall))
  // A ball left in place would be off by about 83 on the boards, so 8 leaves room only for small
  // errors in the filling.
  expect(offFromBoards(await output(), inBall)).toBeLessThan(8)
  // Beyond 30 pixels from the ball's edge nothing may change at all.
  expect(offFromBoards(await output(), (x, y) => Math.hypot(x - 300, y - 200) > 90)).toBe(0)
})

test('a moved thing lies where it was put, turned and whole, and its old place has closed', async () => {
  await vision.setBase('tmp/wall.png')
  const from = await vision.liftMarked(await maskOf(inBall), 'tmp/ball.png')
  // The place comes back in shares: the ball's middle is at 300 of 600, and its width of 120 is
  // 0.2.
  expect(from.x).toBeCloseTo(0.5, 1)
  expect(from.width).toBeCloseTo(0.2, 1)
  await vision.keepOutput('tmp/closed.png')
  await vision.placePicture('tmp/ball.png', {
    ...from,
    x: 0.15,
    width: from.width / 2,
    height: from.height / 2,
    angle: 1,
  })
  // The ball should now be centred at 0.15 of 600, which is column 90, with a radius of 30.
  const moved = await output()
  expect(offFromBoards(moved, inBall)).toBeLessThan(8)
  expect(colourAt(moved, 90, 200)).toEqual([200, 30, 40, 255])
  // Half as large: the boards begin again where the whole ball would still be.
  expect(offFromBoards(moved, (x, y) => Math.hypot(x - 90, y - 200) > 36 && x < 200)).toBeLessThan(1)
})

test('what was cut out stands before a colour, and before its own photo without a glow', async () => {
  await vision.setBase('tmp/wall.png')
  await vision.cutOutMarked(await maskOf(inBall))
  await vision.keepOutput('tmp/cut.png')
  expect(colourAt(await output(), 300, 200)).toEqual([200, 30, 40, 255])
  expect(colourAt(await output(), 30, 30)[3]).toBe(0)
  await vision.putBehind({ colour: '#0000ff' })
  expect(colourAt(await output(), 30, 30)).toEqual([0, 0, 255, 255])
  await vision.putBehind({ blurred: await bitmapOf(wall) })
  // Ten pixels above the ball's edge, on a board. Red exceeds green by 20 there but by 170 in the
  // ball, so a glow would push the difference up.
  const [red, green] = colourAt(await output(), 300, 130)
  expect(red! - green!).toBeLessThan(40)
})

test('a touch takes a whole person, the next one a part of them', async () => {
  const { things } = engine
  await things.study(await createImageBitmap(await (await fetch(photo)).blob()))
  const face = await faceIn()
  const person = await things.at(face)
  expect(person!.share).toBeGreaterThan(0.05)
  expect(person!.share).toBeLessThan(0.7)
  // The share found first is handed back in to ask for something smaller at the same point;
  // finding nothing is allowed.
  const part = await things.at(face, person!.share)
  if (part) expect(part.share).toBeLessThan(person!.share)
  await things.study(await createImageBitmap(new ImageData(wall.data as Uint8ClampedArray<ArrayBuffer>, width, height)))
  // The ball's area, 3.1416 times 60 squared, is about 11310 of 240000 pixels, or 0.047.
  expect((await things.at({ x: 0.5, y: 0.5 }))!.share).toBeCloseTo(0.047, 2)
})

async function faceIn() {
  // These are the photo's own sides and hide the 600 and 400 of the module; the box is in pixels
  // and must be divided by them.
  const { width, height } = await vision.setBase('tmp/people.jpg')
  const { box } = (await vision.faces())[0]!
  return { x: (box.x + box.width / 2) / width, y: (box.y + box.height / 2) / height }
}
