import photo from '@vladmandic/face-api/demo/sample5.jpg?url'
import { beforeAll, describe, expect, test } from 'vitest'
import { VisionClient } from '@/engine/vision/visionClient'
import { openFiles } from '@/platform/browser/files'
import type { Files } from '@/platform/files'

let files: Files
let vision: VisionClient

/** Colours at places of a picture, read without loss. */
async function colorsOf(image: ImageBitmap | Blob, ...places: [x: number, y: number][]): Promise<number[][]> {
  const bitmap = await createImageBitmap(image, { premultiplyAlpha: 'none' })
  const gl = new OffscreenCanvas(1, 1).getContext('webgl2')!
  const texture = gl.createTexture()
  gl.bindTexture(gl.TEXTURE_2D, texture)
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, bitmap)
  gl.bindFramebuffer(gl.FRAMEBUFFER, gl.createFramebuffer())
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
  return places.map(([x, y]) => {
    const color = new Uint8Array(4)
    gl.readPixels(x, y, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, color)
    return [...color]
  })
}
const sizeOf = async (path: string) => {
  const { width, height } = await createImageBitmap(await files.blob(path))
  return [width, height]
}

beforeAll(async () => {
  files = await openFiles()
  await files.write('projects/7 100%/photo.jpg', await (await fetch(photo)).blob())
  await files.write('projects/7 100%/broken.jpg', 'no picture')
  vision = new VisionClient(files)
})

const folder = 'projects/7%20100%25'

test('before the start every command answers that it failed', async () => {
  expect(await vision.set('0 true true true false')).toBe('-1')
  expect(await vision.getStr('4')).toEqual(['?'])
})

describe('the vision engine', () => {
  beforeAll(() => vision.construct('debug/native_log.txt'))

  test('crops every face out of a photo, files that are there at once', async () => {
    const words = (await vision.set(`103 ${folder}/photo.jpg tmp/faces/`)).split(' ').map(Number)
    expect(words).toHaveLength(21)
    expect(files.list('tmp/faces')).toHaveLength(5)
    for (let face = 0; face < 5; face++)
      expect(await sizeOf(`tmp/faces/${face}.png`)).toEqual(words.slice(face * 4 + 3, face * 4 + 5))
  })

  test('answers -1 for what it cannot do, and goes on', async () => {
    expect(await Promise.all([vision.set('999'), vision.set(`6 ${folder}/broken.jpg`), vision.set('0')])).toEqual([
      '-1',
      '-1',
      '',
    ])
    expect((await vision.getStr('999'))[0]).toMatch(/^ERROR_/)
  })

  test('opens a photo, tells its faces and cuts the people out', async () => {
    await vision.set(`7 ${folder}`)
    await vision.set(`6 ${folder}/photo.jpg`)
    expect((await vision.pullBytes('initImage'))!.length).toBeGreaterThan(1e6)
    expect([await vision.getStr('4'), await vision.getStr('5')]).toEqual([['5'], ['5']])
    expect(await vision.set('10 0')).toBe('5')
    const [x = 0, y = 0, width = 0, height = 0] = (await vision.getStr('6 2')).map(Number)

    expect(await vision.set('61')).toBe('')
    expect(await vision.set('30 imageOut')).toBe('1920 1398')
    const cutOut = (await vision.pullImage('imageOut'))!
    const [face, wall] = await colorsOf(cutOut, [Math.round(x + width / 2), Math.round(y + height / 2)], [100, 100])
    expect(face![3]).toBe(255)
    expect(wall![3]).toBe(0)
  })

  test('hands pictures over in the asked size', async () => {
    await vision.set(`20 ${folder}/photo.jpg`)
    await vision.set('35 100000')
    const [width = 0, height = 0] = await sizeOf('tmp/1.png')
    expect(width * height).toBeLessThanOrEqual(100_000)
    expect(width / height).toBeCloseTo(1920 / 1398, 1)

    await vision.set('32 0.5 0.25 0.0 0.0')
    expect(await sizeOf('tmp/1.png')).toEqual([2400, 2097])
    expect((await colorsOf(await files.blob('tmp/1.png'), [10, 10]))[0]![3]).toBe(0)
    await vision.set('34 0.25 0.5 0.25 0.0')
    expect(await sizeOf('tmp/1.png')).toEqual([960, 699])
  })

  test('stores pixels without changing their colours, however faint', async () => {
    const pixels = Uint8Array.from({ length: 400 }, (_, at) => [200, 100, 50, 3][at % 4]!)
    await vision.pushBytes('tmp/faint.png', pixels)
    expect(pixels).toHaveLength(0)
    await vision.set('91 tmp/faint.png 10 10')
    await vision.deleteBytes('tmp/faint.png')
    expect(await vision.listBytes()).not.toContain('tmp/faint.png')
    expect(await colorsOf(await files.blob('tmp/faint.png'), [5, 5])).toEqual([[200, 100, 50, 3]])
  })

  test('gives a painted mask back as it came', async () => {
    expect(await vision.set('29 markupOut')).toBe('-1')
    await vision.pushBytes('markup', new Uint8Array(await (await files.blob('tmp/faint.png')).arrayBuffer()))
    await vision.set('25 markup')
    expect(await vision.set('29 markupOut')).toBe('10 10')
    expect(await colorsOf((await vision.pullImage('markupOut'))!, [5, 5])).toEqual([[200, 100, 50, 3]])
  })

  test('answers questions while it works, and stops when it is told to', async () => {
    await files.copy('projects/7 100%/photo.jpg', 'projects/7 100%/copy.jpg')
    const work = [vision.set(`103 ${folder}/copy.jpg tmp/more/`), vision.set(`103 ${folder}/copy.jpg tmp/more/`)]
    const order: string[] = []
    void work[0]!.then(() => order.push('work'))
    await vision.getStr('3').then(() => order.push('question'))
    expect(vision.getIsRunning()).toBe(true)
    await vision.set('17')
    await vision.waitAll()
    expect(await Promise.all(work)).toEqual(['-1', '-1'])
    expect(order).toEqual(['question', 'work'])
    expect(files.list('tmp/more')).toEqual([])
    expect(await vision.set(`103 ${folder}/copy.jpg tmp/more/`)).toMatch(/^5 /)
  })

  test('a new start answers what the old worker left open', async () => {
    const open = vision.set(`6 ${folder}/photo.jpg`)
    await vision.construct('debug/native_log.txt')
    expect(await open).toBe('-1')
    expect(await vision.set('0')).toBe('')
  })
})
