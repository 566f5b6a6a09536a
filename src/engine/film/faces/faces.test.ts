import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { type Cover, trackAt } from '@/engine/film/faces/cover'
import { coverPath, type FrameReader } from '@/engine/film/faces/coverPath'
import { coversAt, hidingAt, storedCovers } from '@/engine/film/faces/covers'
import { type FaceModels, FaceTracker } from '@/engine/film/faces/faceTracks'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import { compileModel } from '@/engine/vision/runtime'
import type { Pixels } from '@/platform/codec'

const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const [width, height] = [480, 270]
const side = 150
let models: FaceModels
let head: Buffer

beforeAll(async () => {
  const load = visionFilesIn('public')
  const model = async (name: string) => compileModel(await load(name), load)
  models = {
    detector: await model('blaze_face.onnx'),
    mesh: await model('face_mesh.onnx'),
    segmenter: await model('selfie_segmenter.onnx'),
    bodies: { people: await model('people_finder.tflite'), joints: await model('body_joints.tflite') },
  }
  const photo = sharp(join(photos, 'sample1.jpg')).extract({ left: 1400, top: 130, width: 360, height: 420 })
  const shape = Buffer.from('<svg width="360" height="420"><ellipse cx="180" cy="210" rx="170" ry="205"/></svg>')
  const round = await photo
    .ensureAlpha()
    .composite([{ input: shape, blend: 'dest-in' }])
    .png()
    .toBuffer()
  head = await sharp(round).resize(side).png().toBuffer()
})

/** Heads at these places, from left to right, and a post before them all. */
async function frame(places: readonly number[], post?: number): Promise<Pixels> {
  const room = sharp({ create: { width: width + 2 * side, height, channels: 3, background: '#8a9a86' } })
  const layers = places.map((x) => ({ input: head, left: Math.round(x + side / 2), top: 50 }))
  const board = { create: { width: 90, height, channels: 3, background: '#5b4636' } } as const
  if (post !== undefined) layers.push({ input: await sharp(board).png().toBuffer(), left: post + side, top: 0 })
  const whole = await room.composite(layers).png().toBuffer()
  const part = sharp(whole).extract({ left: side, top: 0, width, height }).ensureAlpha()
  return { width, height, data: new Uint8ClampedArray(await part.raw().toBuffer()) }
}

async function looked(pictures: readonly Pixels[]) {
  const tracker = new FaceTracker(models)
  for (const [at, picture] of pictures.entries()) await tracker.add(at / 25, picture)
  return tracker.found
}

const hides = ({ x, y, across, down, angle }: Cover, place: { x: number; y: number }): boolean => {
  const [dx, dy] = [place.x - x, place.y - y]
  const [u, v] = [dx * Math.cos(angle) + dy * Math.sin(angle), dy * Math.cos(angle) - dx * Math.sin(angle)]
  return Math.hypot(u / across, v / down) < 1
}

test('a face stays hidden behind a post, until it has left, and wherever one jumps', async () => {
  const places = Array.from({ length: 70 }, (_, at) => -40 + at * 8)
  const pictures = await Promise.all(places.map((x) => frame([x], 190)))
  const faces = await looked(pictures)
  const start = 18
  const [seen] = faces.tracks.flatMap((track) => track.seen[start - track.from] ?? [])
  const reader: FrameReader = {
    async *read(from, to) {
      const step = Math.sign(to - from) || 1
      for (let at = from; at !== to + step; at += step) yield { frame: at, picture: pictures[at]! }
    },
  }
  const stored = storedCovers(
    await coverPath(faces, { frame: start, seen: seen! }, reader, models),
    faces.seconds,
    faces,
  )
  const open = places.flatMap((x, at) => {
    // Also between two of its frames a film can stand.
    const covers = coversAt(stored, (at + 0.4) / 25).map((one) => ({
      ...one,
      x: one.x * width,
      y: one.y * height,
      across: one.across * width,
      down: one.down * width,
    }))
    const features = [-22, 0, 22].flatMap((dx) => [95, 125, 155].map((y) => ({ x: x + dx, y })))
    const inSight = features.filter(({ x }) => x > 0 && x < width && (x < 190 || x > 280))
    return inSight.every((place) => covers.some((cover) => hides(cover, place))) ? [] : at
  })
  expect(open).toEqual([])
})

test('a wheel that looks like a face is not taken for somebody', async () => {
  const wheel = Buffer.from(`<svg width="130" height="130"><circle cx="65" cy="65" r="60" fill="#222"/>
    <circle cx="65" cy="65" r="42" fill="#bbb"/><g fill="#333"><circle cx="50" cy="52" r="7"/>
    <circle cx="80" cy="52" r="7"/><circle cx="65" cy="85" r="7"/></g></svg>`)
  const { data: plain } = await frame([120])
  const picture = sharp(Buffer.from(plain), { raw: { width, height, channels: 4 } })
  const data = new Uint8ClampedArray(
    await picture
      .composite([{ input: wheel, left: 310, top: 60 }])
      .raw()
      .toBuffer(),
  )
  const { tracks } = await looked(Array(9).fill({ width, height, data }))
  expect(tracks.map(({ seen, isDoubtful = false }) => [seen[0]!.x > 300, isDoubtful]).sort()).toEqual([
    [false, false],
    [true, true],
  ])
})

test('two who look alike stay themselves when one passes before the other', async () => {
  const pictures = await Promise.all(Array.from({ length: 30 }, (_, at) => frame([60 + at * 12, 420 - at * 12])))
  const faces = await looked(pictures)
  const [left, right] = [trackAt(faces, 2, 84, 125), trackAt(faces, 2, 396, 125)]
  expect(left).not.toBe(right)
  expect([trackAt(faces, 27, 384, 125), trackAt(faces, 27, 96, 125)]).toEqual([left, right])
})

test('whoever comes back where a face was lost could be the same', async () => {
  const away = await frame([])
  const pictures = [
    ...Array(12).fill(await frame([200])),
    ...Array(40).fill(away),
    ...Array(14).fill(await frame([230])),
  ]
  const faces = await looked(pictures)
  const [before, after] = [trackAt(faces, 5, 200, 125), trackAt(faces, 64, 230, 125)]
  expect(faces.tracks[after]!.after).toEqual([before])
})

test('before a face is followed it is known only where it was chosen', () => {
  const face = { cx: 0.5, cy: 0.4, w: 0.1, h: 0.2, t: 2 }
  const hidden = { faces: [{ face, path: '' }], known: '', strength: 1, from: 1, to: 3 }
  expect(hidingAt(hidden, [null], 2)).toMatchObject([{ x: 0.5, y: 0.4 }])
  expect(hidingAt(hidden, [null], 2.1)).toBe('all')
  expect(hidingAt(hidden, [null], 3.1)).toEqual([])
})
