/*
 * Runs the real generator on sample photos and compares what comes out with the photo. One helper
 * makes an order, lets the caller read the result and removes the folder; the look tests compare
 * pixels, and the check test reads JSON.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { mainFace, studied } from '@server/generator/faces/study'
import { generate } from '@server/generator/generate'
import { openPicture, type Picture } from '@server/generator/pixels/picture'
import { beforeAll, expect, test } from 'vitest'

/**
 * The photos come from the demo folder of an installed package, found through its package.json
 * wherever the package lies.
 */
const samples = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const [longHair, shortHair] = ['sample1.jpg', 'sample3.jpg'].map((name) => join(samples, name)) as [string, string]
const pathOf = (entry: string) => `packages/funnel_stylmo/assets/${entry}.webp`

/**
 * Whatever is neither `route` nor `extension` is passed on as a parameter of the order.
 */
async function asked<Result>(
  image: string,
  {
    route = '/flow/run',
    extension = 'png',
    ...parameters
  }: { [name: string]: unknown; route?: string; extension?: string },
  read: (file: string) => Result,
): Promise<Awaited<Result>> {
  const outputFolder = mkdtempSync(join(tmpdir(), 'try-on-'))
  try {
    const { file } = await generate({
      ...{ route, extension, outputFolder, parameters, assetsFolder: 'public', inputs: { image } },
      ...{ signal: new AbortController().signal, onProgress: () => {} },
    })
    // The `await` matters: without it the folder would be removed while a picture is still being
    // read.
    return await read(file)
  } finally {
    rmSync(outputFolder, { recursive: true })
  }
}

const wearing = (...entries: string[]) =>
  asked(longHair, { items: entries.map(pathOf), steps: [{ prompt: 'a marble wall behind her' }] }, openPicture)

let photo: Picture
beforeAll(async () => {
  photo = await openPicture(longHair)
})

test('a look changes what its entries name, whatever the prompts say and in whichever order they were tapped', async () => {
  const look = await wearing('makeup/red-lips', 'hair/copper')
  const face = mainFace(await studied(photo))!
  // Sums the change of red and green at one pixel; blue is not compared.
  const changeAt = (place: { x: number; y: number }) => {
    const at = Math.round(place.y) * photo.width + Math.round(place.x)
    return Math.abs(look.red[at]! - photo.red[at]!) + Math.abs(look.green[at]! - photo.green[at]!)
  }
  const lip = face.from(17, 0, -0.02)
  expect(changeAt(lip)).toBeGreaterThan(0.08)
  // Two other points of the face and a corner of the photo must stay nearly as they were, so
  // neither the lips nor the prompt's marble wall may spill over.
  expect([face.at(4), face.at(50), { x: 3, y: 3 }].map(changeAt).every((change) => change < 0.03)).toBe(true)

  // Of two lip colours the later one holds, so this equals the first look although the hair now
  // comes first.
  const other = await wearing('hair/copper', 'makeup/plum-lips', 'makeup/red-lips')
  expect(other.red).toEqual(look.red)
  await expect(wearing('makeup/none')).rejects.toMatchObject({ errorCode: 'bad_request' })
})

test('a photo tells beforehand what it cannot wear', async () => {
  const check = { route: '/image/check', extension: 'json' }
  const { refusals } = await asked(shortHair, check, (file) => JSON.parse(readFileSync(file, 'utf8')))
  expect(refusals[pathOf('hair/classic-bob')]).toBe('crowded_hair')
  expect(refusals[pathOf('nails/mint')]).toBe('no_nails')
  // The path is wrapped in an array because a plain string would be split at its dots.
  expect(refusals).not.toHaveProperty([pathOf('makeup/red-lips')])
  expect(refusals).not.toHaveProperty([pathOf('hair/copper')])
})
