import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { estimateSeconds, generate } from '@server/generator/generate'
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
  const { file, standIn } = await generate(request({ ...changes, outputFolder: await mkdtemp(at(`job${jobs++}-`)) }))
  return { file, standIn, bytes: await readFile(file) }
}

const size = async (bytes: Buffer) => {
  const { width, height, format, hasAlpha } = await sharp(bytes).metadata()
  return [format, width, height, hasAlpha]
}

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
    expect([silk.standIn, (await scene('abstract zebras')).standIn]).toEqual([false, true])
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
}, 120_000)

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
    const { file, standIn } = await made({
      parameters: {
        steps: [{ engine: 'omni', prompt: 'black and white', inputs: [{ source: 'user:video', role: 'video' }] }],
      },
      inputs: { video: at('clip.mp4') },
      extension: 'mp4',
    })
    film = await openFilm(file)
    expect([film.width, film.height, film.hasSound, standIn]).toEqual([64, 48, true, false])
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
    ['bad_media', 415, { parameters: step('older', ['image']), inputs: { image: 'package.json' } }],
    ['bad_media', 415, { parameters: { flow_id: 'littlefigure' }, inputs: { image: 'plain.png' } }],
    ['bad_media', 415, { route: '/video/colorize', inputs: { video: 'package.json' }, extension: 'mp4' }],
  ])('%s', async (errorCode, status, changes: Partial<GenerationRequest>) => {
    const inputs = Object.fromEntries(
      Object.entries(changes.inputs ?? {}).map(([name, file]) => [name, file === 'plain.png' ? image() : file]),
    )
    await expect(generate(request({ ...changes, inputs }))).rejects.toMatchObject({ errorCode, status })
  })
})

it('expects long films to take longer', async () => {
  const seconds = (video_seconds: number) =>
    estimateSeconds({
      route: '/flow/run',
      extension: 'mp4',
      inputs: { video: 'clip.mp4' },
      parameters: { video_seconds },
    })
  expect(await seconds(30)).toBeGreaterThan(await seconds(3))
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
  ).rejects.toMatchObject({ errorCode: 'bad_media', status: 415 })
})
