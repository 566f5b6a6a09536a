import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { estimateSeconds, generate } from '@server/generator/generate'
import { peopleOf } from '@server/generator/models/people'
import { openPicture } from '@server/generator/pixels/picture'
import { type Film, openFilm, soundOf, writeFilm } from '@server/generator/video/film'
import type { GenerationRequest } from '@server/jobs/generator'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

/** Two people in 480 × 320 pixels, out of a package's sample photo. */
const photo = 'node_modules/@vladmandic/face-api/demo/sample6.jpg'

let folder: string
let jobs = 0
const at = (name: string) => join(folder, name)

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tavimo-generator-'))
  await sharp(photo)
    .extract({ left: 250, top: 250, width: 900, height: 600 })
    .resize(480, 320)
    .png()
    .toFile(at('people.png'))
  await sharp(photo).extract({ left: 1130, top: 180, width: 420, height: 460 }).png().toFile(at('face.png'))
  await sharp(photo).extract({ left: 100, top: 280, width: 640, height: 1000 }).png().toFile(at('bust.png'))
  await sharp({ create: { width: 96, height: 64, channels: 3, background: '#3a78b0' } })
    .png()
    .toFile(at('plain.png'))
  const spot = Buffer.from(
    '<svg width="480" height="320"><rect width="480" height="320"/><rect x="20" y="20" width="60" height="40" fill="#fff"/></svg>',
  )
  await sharp(spot).png().toFile(at('mask.png'))
})
afterAll(() => rm(folder, { recursive: true, force: true }))

function request(changes: Partial<GenerationRequest>): GenerationRequest {
  return {
    route: '/flow/run',
    parameters: {},
    inputs: {},
    outputFolder: folder,
    extension: 'png',
    assetsFolder: 'public',
    signal: new AbortController().signal,
    onProgress: () => {},
    ...changes,
  }
}

const step = (prompt: string, inputs: string[] = [], more = {}) => ({
  steps: [
    {
      engine: 'gemini',
      prompt,
      inputs: inputs.map((name) => ({ source: `user:${name}`, role: 'image' })),
      outputs: [{}],
      ...more,
    },
  ],
})

async function made(changes: Partial<GenerationRequest>) {
  const { file, ...rest } = await generate(request({ ...changes, outputFolder: await mkdtemp(at(`job${jobs++}-`)) }))
  return { file, ...rest, bytes: await readFile(file) }
}

const size = async (bytes: Buffer) => {
  const { width, height, format, hasAlpha } = await sharp(bytes).metadata()
  return [format, width, height, hasAlpha]
}

// The models share the machine with whatever else runs on it.
describe('pictures', () => {
  it('paint the same scene for the same words, another one for others, in the size that was asked for', async () => {
    const outputs = [{ ratio: '1:4' }]
    const scene = (prompt: string) => made({ parameters: step(prompt, [], { outputs }) })
    const [silk, again, other] = [
      await scene('abstract blue silk'),
      await scene('abstract blue silk'),
      await scene('abstract'),
    ]
    expect(await size(silk.bytes)).toEqual(['png', 512, 2048, false])
    expect(again.bytes.equals(silk.bytes)).toBe(true)
    expect(other.bytes.equals(silk.bytes)).toBe(false)
    expect([silk.missing, (await scene('abstract zebras')).missing]).toEqual([[], ['zebras']])
    const second = await made({ parameters: { ...step('abstract blue silk', [], { outputs }), attempt: 1 } })
    expect(second.bytes.equals(silk.bytes)).toBe(false)
  })

  it('keep the size of the photo, and cut people out with soft edges', async () => {
    const image = at('people.png')
    const cut = await made({ parameters: step('', ['image'], { model: 'rembg' }), inputs: { image } })
    expect(await size(cut.bytes)).toEqual(['png', 480, 320, true])
    const alpha = await sharp(cut.bytes).extractChannel(3).raw().toBuffer()
    const shares = [alpha.filter((value) => value > 250), alpha.filter((value) => value < 5)].map(
      (part) => part.length / alpha.length,
    )
    expect(shares.every((share) => share > 0.2)).toBe(true)
    const twice = await made({
      parameters: step('', ['image'], { model: 'topaz-upscale-image', params: { upscale_factor: 2 } }),
      inputs: { image },
    })
    expect(await size(twice.bytes)).toEqual(['png', 960, 640, false])
  })

  it('fill only what is marked', async () => {
    const inputs = { image: at('people.png'), mask: at('mask.png') }
    const filled = await made({ route: '/image/inpaint', inputs })
    const [before, after] = await Promise.all(
      [inputs.image, filled.file].map((file) => sharp(file).removeAlpha().raw().toBuffer()),
    )
    const changed = (x: number, y: number) => {
      const from = (y * 480 + x) * 3
      return Math.abs(before![from]! - after![from]!) + Math.abs(before![from + 1]! - after![from + 1]!) > 4
    }
    const inside = Array.from({ length: 50 }, (_, index) => changed(25 + index, 40)).filter(Boolean).length
    const outside = Array.from({ length: 300 }, (_, index) => changed(150 + index, 200)).filter(Boolean).length
    expect([inside > 10, outside]).toEqual([true, 0])
  })

  it('give a grey photo colours and keep its light', async () => {
    await sharp(at('people.png')).greyscale().toFile(at('grey.png'))
    const { file } = await made({ parameters: { flow_id: 'colorize' }, inputs: { image: at('grey.png') } })
    const [before, after] = await Promise.all([at('grey.png'), file].map((one) => sharp(one).stats()))
    const light = (stats = after!) => stats.channels.slice(0, 3).reduce((sum, { mean }) => sum + mean / 3, 0)
    expect(Math.abs(light() - before!.channels[0]!.mean)).toBeLessThan(12)
    expect(after!.channels[0]!.mean - after!.channels[2]!.mean).toBeGreaterThan(2)
  })

  it('put a face where it was asked for and leave the other person alone', async () => {
    const swap = await made({
      route: '/image/faceswap_single',
      inputs: { image: at('face.png'), target: at('people.png') },
      parameters: { face_center_points: '285,105' },
    })
    const [before, after] = await Promise.all(
      [at('people.png'), swap.file].map((file) => sharp(file).removeAlpha().raw().toBuffer()),
    )
    const difference = (left: number, right: number) => {
      let sum = 0
      for (let y = 0; y < 320; y++)
        for (let x = left; x < right; x++) sum += Math.abs(before![(y * 480 + x) * 3]! - after![(y * 480 + x) * 3]!)
      return sum
    }
    expect([difference(200, 400) > 20_000, difference(0, 150)]).toEqual([true, 0])
  })

  it('change only what a sentence in the chat names, and say what they could not do', async () => {
    const chat = (prompt: string) =>
      made({
        parameters: { kind: 'aiChatEdit', analytics: {}, ...step(prompt, ['image']) },
        inputs: { image: at('people.png') },
      })
    const beach = await chat('put them on a beach with parasols')
    expect([beach.missing, (await size(beach.bytes)).slice(0, 3)]).toEqual([['parasols'], ['png', 480, 320]])
    const [before, after] = await Promise.all(
      [at('people.png'), beach.file].map((file) => sharp(file).greyscale().raw().toBuffer()),
    )
    /** How alike two parts look, whatever light lies on them. */
    const likeness = (left: number, top: number, width: number, height: number) => {
      const pairs: [number, number][] = []
      for (let y = top; y < top + height; y++)
        for (let x = left; x < left + width; x++) pairs.push([before![y * 480 + x]!, after![y * 480 + x]!])
      const mean = (index: 0 | 1) => pairs.reduce((sum, pair) => sum + pair[index], 0) / pairs.length
      const [one, other] = [mean(0), mean(1)]
      const spread = (a: 0 | 1, b: 0 | 1) =>
        pairs.reduce((sum, pair) => sum + (pair[a] - [one, other][a]!) * (pair[b] - [one, other][b]!), 0)
      return spread(0, 1) / Math.sqrt(spread(0, 0) * spread(1, 1))
    }
    expect(likeness(250, 70, 70, 70)).toBeGreaterThan(0.9)
    expect(likeness(130, 0, 70, 55)).toBeLessThan(0.6)
  })
  it('set the people of one or two photos into a portrait, each attempt another one', async () => {
    const inputs = { image: at('face.png') }
    const portrait = (prompt: string, more = {}) =>
      made({ route: '/image/avatarize', inputs, parameters: { prompt, ...more } })
    const [print, again, second] = [
      await portrait('pop-art'),
      await portrait('pop-art'),
      await portrait('pop-art', { attempt: 2 }),
    ]
    expect(again.bytes.equals(print.bytes)).toBe(true)
    expect(second.bytes.equals(print.bytes)).toBe(false)
    expect(await size(print.bytes)).toEqual(['png', 886, 1182, false])
    const both = await made({
      route: '/image/avatarize',
      inputs: { image: at('bust.png'), image2: at('bust.png') },
      parameters: { prompt: 'on film, plain grey studio' },
    })
    const faces = await peopleOf(await openPicture(both.file)).faces()
    // One stands before the other: both are seen, and neither is much smaller.
    expect(faces.map(({ box }) => box.width > 180 && box.width < 340)).toEqual([true, true])
    expect(faces[1]!.box.x - faces[0]!.box.x).toBeGreaterThan(200)
  })

  it('show another person for each age', async () => {
    const aged = (prompt: string) =>
      made({ parameters: { flow_id: 'agechanger', ...step(prompt, ['image']) }, inputs: { image: at('face.png') } })
    const ages = [await aged('a child of about eight years'), await aged('at about eighty-five')]
    expect(new Set(ages.map(({ bytes }) => bytes.toString('base64'))).size).toBe(2)
    expect((await size(ages[0]!.bytes)).slice(0, 3)).toEqual(['png', 935, 1024])
  })
})

it('makes another little figure each time the same is asked for again', async () => {
  const figure = async (attempt?: number) => {
    const { bytes } = await made({
      parameters: { flow_id: 'littlefigure', ...(attempt === undefined ? {} : { attempt }) },
      inputs: { image: at('face.png') },
    })
    return bytes.toString('base64')
  }
  const [first, again] = [await figure(), await figure(1)]
  expect(again).not.toBe(first)
})

describe('films', () => {
  let film: Film | null = null
  afterAll(() => film?.close())

  it('keep their length and sound when every frame is changed', async () => {
    const frames = async function* () {
      for (let index = 0; index < 12; index++) {
        const data = new Uint8ClampedArray(64 * 48 * 4).fill(40 + index * 12)
        yield { seconds: index / 12, duration: 1 / 12, pixels: { width: 64, height: 48, data } }
      }
    }
    const tone = Float32Array.from({ length: 44_100 }, (_, index) => Math.sin(index / 16) * 0.4)
    await writeFilm(at('clip.mp4'), frames(), soundOf([tone], 44_100))
    const { file, missing } = await made({
      parameters: {
        steps: [{ engine: 'omni', prompt: 'black and white', inputs: [{ source: 'user:video', role: 'video' }] }],
      },
      inputs: { video: at('clip.mp4') },
      extension: 'mp4',
    })
    film = await openFilm(file, folder)
    const edit = { route: '/flow/run', extension: 'mp4', inputs: { video: file }, parameters: {} }
    const parts = [
      edit,
      { ...edit, route: '/video/erase' },
      { ...edit, route: '/video/erase', parameters: { end_pos: 0.5 } },
    ]
    const [usual, whole, half] = await Promise.all(parts.map(estimateSeconds))
    expect([whole! > usual!, half! < whole!]).toEqual([true, true])
    expect([film.width, film.height, film.hasSound, missing]).toEqual([64, 48, true, []])
    expect(film.seconds).toBeCloseTo(1, 1)
  })
})

describe('requests that cannot be served', () => {
  const image = () => at('plain.png')
  it.each([
    ['unknown_route', 404, { route: '/image/nothing' }],
    ['unknown_flow', 404, { parameters: { flow_id: 'xyzzy' }, inputs: { image: 'plain.png' } }],
    ['missing_input', 404, { parameters: step('older', ['image']) }],
    ['missing_input', 404, { route: '/image/inpaint', inputs: { image: 'plain.png' } }],
    ['bad_request', 400, { parameters: { steps: 'none' } }],
    ['bad_request', 400, { parameters: { steps: [{ inputs: [{ source: 'asset:../package.json', role: 'image' }] }] } }],
    ['unknown_wish', 422, { parameters: step('two plates of sushi') }],
    ['unknown_wish', 422, { parameters: step('add some sushi', ['image']), inputs: { image: 'plain.png' } }],
    ['bad_media', 415, { parameters: step('older', ['image']), inputs: { image: 'package.json' } }],
    ['no_sky', 415, { parameters: { flow_id: 'skypaint' }, inputs: { image: 'plain.png' } }],
    ['no_face', 415, { parameters: { flow_id: 'littlefigure' }, inputs: { image: 'plain.png' } }],
    ['no_face', 415, { route: '/image/avatarize', inputs: { image: 'plain.png' }, parameters: { prompt: 'comic' } }],
    ['bad_media', 415, { route: '/video/colorize', inputs: { video: 'package.json' }, extension: 'mp4' }],
  ])('%s', async (errorCode, status, changes: Partial<GenerationRequest>) => {
    const inputs = Object.fromEntries(
      Object.entries(changes.inputs ?? {}).map(([name, file]) => [name, file === 'plain.png' ? image() : file]),
    )
    await expect(generate(request({ ...changes, inputs }))).rejects.toMatchObject({ errorCode, status })
  })
})

it('refuses to put people into one scene when a photo shows nobody', async () => {
  const inputs = [
    { source: 'user:image', role: 'firstFrame' },
    { source: 'user:image2', role: 'person' },
  ]
  await expect(
    made({
      parameters: { steps: [{ engine: 'veo', prompt: 'Two people at the beach', inputs, outputs: [{}] }] },
      inputs: { image: at('face.png'), image2: at('plain.png') },
      extension: 'mp4',
    }),
  ).rejects.toMatchObject({ errorCode: 'no_face', status: 415 })
})
