/*
 * Tests the templates in three ways: drawing alone on a made-up walk, refusalOf on glances written
 * by hand, and the whole way through generate with real film files. The clips and results of the
 * last way lie in one temporary folder, which is removed at the end. The requests there build on
 * each other, so their order matters.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setContentFolder } from '@server/generator/contentFolder'
import { generate } from '@server/generator/generate'
import { visionModels } from '@server/generator/models/visionModels'
import { emptyPicture, fromPixels, planesOf } from '@server/generator/pixels/picture'
import type { FilmedFrame } from '@server/generator/templates/reel'
import { refusalOf } from '@server/generator/templates/refusals'
import { shotsOf } from '@server/generator/templates/shot'
import type { Template } from '@server/generator/templates/template'
import { type ClipTemplate, clipTemplates } from '@server/generator/templates/templates'
import { openFilm, writeFilm } from '@server/generator/video/film'
import { type FilmedPeople, frameIndex, type Glance } from '@server/generator/video/filmedPeople'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, it, test, vi } from 'vitest'

let folder: string
beforeAll(async () => {
  // Templates that write letters look for them below the content folder, so it must be set before
  // one draws.
  setContentFolder('public')
  folder = await mkdtemp(join(tmpdir(), 'tavimo-templates-'))
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/**
 * Ten frames a second for 2.4 seconds make 24 frames, the last one at 2.3. Film and masks have the
 * same size here.
 */
const [width, height, rate, length] = [128, 96, 10, 2.4]

/** Somebody in red who walks over green ground. */
function walk(): { people: FilmedPeople; frames: FilmedFrame[] } {
  const seconds = Float64Array.from({ length: rate * length }, (_, index) => index / rate)
  const masks = new Uint8Array(width * height * seconds.length)
  // The left side goes from 40 to 68 and the box is 24 wide, so it stays inside the 128 pixels;
  // its feet at 84 stay above the lower edge.
  const boxes = Array.from(seconds, (time) => ({ x: 40 + Math.round(time * 12), y: 20, width: 24, height: 64 }))
  const frames = boxes.map((box, index): FilmedFrame => {
    // A view into masks, not a copy: what is written here is also what people holds. With slice
    // its masks would stay empty.
    const mask = masks.subarray(index * width * height, (index + 1) * width * height)
    const data = new Uint8ClampedArray(width * height * 4).fill(255)
    for (let at = 0; at < mask.length; at++) {
      const [x, y] = [(at % width) - box.x, Math.floor(at / width) - box.y]
      if (x >= 0 && y >= 0 && x < box.width && y < box.height) mask[at] = 255
      data.set(mask[at] ? [220, 40, 40] : [40, 130, 60], at * 4)
    }
    const pixels = { width, height, data }
    return { index, seconds: index / rate, pixels, mask: new Uint8ClampedArray(mask) }
  })
  return { people: { width, height, masks, seconds, boxes }, frames }
}

test('every template shows the person, alone from the frames that it asks for', async () => {
  const { people, frames } = walk()
  for (const [id, template] of Object.entries<Template>(clipTemplates)) {
    const place = template.place?.(emptyPicture(width, height, [0.2, 0.5, 0.3]))
    const shots = shotsOf({ width, height, people, words: template.words ?? '', place })
    const { back = 0, ahead = 0, held = [] } = template.reach ?? {}
    for (const seconds of [0, 1, 2.3]) {
      const kept = new Set(held.map((moment) => frameIndex(people.seconds, moment)))
      // The same window that Reel hands out. A template that asks beyond it gets the nearest of
      // these frames and no error.
      const around = frames.filter(
        (frame) =>
          (frame.seconds >= seconds - back - 1e-3 && frame.seconds <= seconds + ahead + 1e-3) || kept.has(frame.index),
      )
      const picture = await template.draw(shots(around, seconds), seconds)
      const planes = planesOf(picture)
      // The id stands on both sides so that a failure names its template. Values that a division
      // by zero has spoilt are caught here.
      expect([id, picture.width, planes.every((plane) => plane.every(Number.isFinite))]).toEqual([id, width, true])
      // Something of the frame is another one now.
      const filmed = fromPixels(frames[Math.round(seconds * rate)]!.pixels)
      // The mean change of the green plane, where 1 is full brightness: 0.004 is about one step of
      // 255. It is judged at the last moment alone, since a look may still be coming in before.
      const changed =
        planes[1].reduce((sum, value, at) => sum + Math.abs(value - filmed.green[at]!), 0) / planes[1].length
      if (seconds === 2.3) expect([id, changed > 0.004]).toEqual([id, true])
    }
  }
})

describe('a clip is refused by the templates that it would spoil', () => {
  // In a picture of 640 by 360 this takes 0.78 of the height and 0.19 of the width, clear of the
  // limits 0.25 and 0.6.
  const box = { x: 200, y: 60, width: 120, height: 280 }
  const good: Glance = {
    ...{ width: 640, height: 360, part: [0, 4], cuts: [], moves: 2, changes: [] },
    seconds: [0, 2, 4],
    looks: [0, 2, 4].map((seconds) => ({ seconds, box, pieces: [box] })),
  }
  const looks = (change: Partial<Glance['looks'][number]>) => ({
    looks: good.looks.map((look) => ({ ...look, ...change })),
  })
  // The cat leaves 2 boxes in 3 looks, less than the 2.1 needed; a height of 60 is below 90, a
  // width of 500 above 384. Where a change comes twice, the second template does not ask for what
  // the first one does.
  it.each<[string, Partial<Glance>, ClipTemplate, string | null]>([
    ['one person who stands free', {}, 'crew', null],
    ['nobody', looks({ box: null, pieces: [] }), 'neon', 'no_people'],
    [
      'a cat that passes for somebody now and then',
      { looks: good.looks.map((look, at) => (at ? look : { ...look, box: null, pieces: [] })) },
      'neon',
      'no_people',
    ],
    ['people far away', looks({ box: { ...box, height: 60 } }), 'neon', 'no_people'],
    ['a face that fills it', looks({ box: { ...box, width: 500 } }), 'crew', 'no_room'],
    ['a face that fills it', looks({ box: { ...box, width: 500 } }), 'neon', null],
    ['three people', looks({ pieces: [box, box, box] }), 'giant', 'several_people'],
    ['three people', looks({ pieces: [box, box, box] }), 'neon', null],
    ['a cut', { cuts: [1.3] }, 'neon', 'several_scenes'],
    ['a walking camera', { moves: 30 }, 'comic', 'moving_camera'],
    ['a walking camera', { moves: 30 }, 'neon', null],
    ['one second', { seconds: [0, 0.9] }, 'introduction', 'short_clip'],
  ])('%s', (_, change, template, refusal) => {
    expect(refusalOf({ ...good, ...change }, template)).toBe(refusal)
  })
})

test('a clip becomes a film in a template, or says beforehand why not', async () => {
  const photo = await sharp('node_modules/@vladmandic/face-api/demo/sample6.jpg')
    .extract({ left: 100, top: 280, width: 960, height: 640 })
    .resize(240, 160)
    .ensureAlpha()
    .raw()
    .toBuffer()
  const write = async (name: string, data: Uint8ClampedArray) => {
    const frames = async function* () {
      for (let index = 0; index < 6; index++)
        yield { seconds: index / 6, duration: 1 / 6, pixels: { width: 240, height: 160, data } }
    }
    await writeFilm(join(folder, name), frames(), null)
    return join(folder, name)
  }
  // Each request gets a folder of its own, because films are written under the same name.
  const request = async (video: string, route: string, parameters: object, extension = 'mp4') =>
    generate({
      ...{ route, parameters: { ...parameters }, inputs: { video }, extension, assetsFolder: 'public' },
      outputFolder: await mkdtemp(join(folder, 'job-')),
      signal: new AbortController().signal,
      onProgress: () => {},
    })
  const shown = await write('people.mp4', new Uint8ClampedArray(photo))
  const empty = await write('empty.mp4', new Uint8ClampedArray(240 * 160 * 4).fill(120))

  const { file } = await request(shown, '/flow/run', { flow_id: 'rows', words: ['hello', 'you'] })
  const film = await openFilm(file, folder)
  expect([film.width, film.height, film.seconds]).toEqual([240, 160, expect.closeTo(1, 1)])
  // The next template for the same clip only has to draw.
  const looks = vi.spyOn(visionModels, 'findPersonIn')
  await request(shown, '/flow/run', { flow_id: 'colourOnly' })
  expect(looks).not.toHaveBeenCalled()
  // Length is checked after people and cuts, so this answer also tells that those two were no
  // hindrance.
  await expect(request(shown, '/flow/run', { flow_id: 'frozen' })).rejects.toMatchObject({ errorCode: 'short_clip' })
  await expect(request(empty, '/flow/run', { flow_id: 'rows' })).rejects.toMatchObject({ errorCode: 'no_people' })

  const refusals = async (video: string) =>
    JSON.parse(await readFile((await request(video, '/video/check', {}, 'json')).file, 'utf8')).refusals
  // A template that suits has no entry at all, not a null.
  expect(await refusals(shown)).not.toHaveProperty('neon')
  expect(await refusals(empty)).toMatchObject({ neon: 'no_people', crew: 'no_people' })
})
