/*
 * Runs the search for faces on small films drawn in memory, with the real models, and checks that
 * the covers hide what they should and nothing else. One head cut from a photo is pasted at known
 * places, so a test knows where the face is without asking the finder. `frame` draws a picture,
 * `filmOf` makes a film of several, `search` goes through it, and `openFrames` lists the frames on
 * which a part of the face is left open. The later tests feed hand-made sights, chains or covers
 * to single steps instead, where one exact case matters.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { beforeAll, expect, test, vi } from 'vitest'
import type { Cover } from '@/engine/film/faces/cover'
import { hidingAt } from '@/engine/film/faces/covers'
import { chainsIn, headChains } from '@/engine/film/faces/faceChains'
import { lookerAt } from '@/engine/film/faces/faceLooker'
import { coversAt, type FilmFaces } from '@/engine/film/faces/filmFaces'
import { type FilmFrames, FrameStore } from '@/engine/film/faces/filmFrames'
import { openFilmModels } from '@/engine/film/faces/filmModels'
import { follow } from '@/engine/film/faces/headCovers'
import { greyOf, pictureShift } from '@/engine/film/faces/headMotion'
import { type Finding, type Searched, searchFilm } from '@/engine/film/faces/searchFilm'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import type { Pixels } from '@/platform/codec'

/**
 * The photo comes with an installed package. An ES module has no `require` of its own, so one is
 * made here to find the folder of that package.
 */
const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo')
const [width, height] = [480, 270]
/**
 * Width of the pasted head, and also of the margin drawn on both sides of a frame.
 */
const side = 150
const models = openFilmModels(visionFilesIn('public'))
let head: Buffer

beforeAll(async () => {
  // An oval of the photo is kept and the rest becomes transparent, so that no square edge of the
  // old background moves along with the head.
  const photo = sharp(join(photos, 'sample1.jpg')).extract({ left: 1400, top: 130, width: 360, height: 420 })
  const shape = Buffer.from('<svg width="360" height="420"><ellipse cx="180" cy="210" rx="170" ry="205"/></svg>')
  const round = await photo
    .ensureAlpha()
    .composite([{ input: shape, blend: 'dest-in' }])
    .png()
    .toBuffer()
  // Scaling needs a second pass: within one pipeline sharp resizes before it composites, and the
  // mask would then be larger than the photo. Only the width is given, so 360 × 420 becomes 150 ×
  // 175.
  head = await sharp(round).resize(side).png().toBuffer()
})

/** Heads at these places, from left to right, a post before them all, and something in the middle behind them. */
async function frame(places: readonly number[], post?: number, behind?: Buffer): Promise<Pixels> {
  const room = sharp({ create: { width: width + 2 * side, height, channels: 3, background: '#8a9a86' } })
  // `x` is the middle of the head in the finished frame: for 240 the left edge is at 315 here, and
  // at 165 once the margin of 150 is cut off. Later places are drawn over earlier ones.
  const layers = places.map((x) => ({ input: head, left: Math.round(x + side / 2), top: 50 }))
  if (behind) layers.unshift({ input: behind, left: 175 + side, top: 40 })
  const board = { create: { width: 90, height, channels: 3, background: '#5b4636' } } as const
  if (post !== undefined) layers.push({ input: await sharp(board).png().toBuffer(), left: post + side, top: 0 })
  const whole = await room.composite(layers).png().toBuffer()
  // The margin lets a head stand half outside of the frame. It is cut off from a finished picture,
  // since sharp would extract before compositing if both were in one pipeline.
  const part = sharp(whole).extract({ left: side, top: 0, width, height }).ensureAlpha()
  return { width, height, data: new Uint8ClampedArray(await part.raw().toBuffer()) }
}

const sight = { x: 0, y: 120, size: 40, angle: 0, score: 0.9 }

const filmOf = (pictures: readonly Pixels[]): FilmFrames => ({
  ...{ width, height, seconds: pictures.map((_, at) => at / 25) },
  async *from(frame) {
    yield* pictures.slice(frame)
  },
})

/**
 * Two lookers share the film, so faces must also be joined where the part of one ends and that of
 * the other begins.
 */
const search = (film: FilmFrames, finding?: Finding) =>
  searchFilm(film, [lookerAt(film, models), lookerAt(film, models)], finding)

const hides = ({ x, y, across, down, angle }: Cover, place: { x: number; y: number }): boolean => {
  // A cover is given in shares of the frame. The distance is turned into the axes of the ellipse;
  // `across` and `down` are both shares of the width. With `across` 0.1, a point 40 pixels along
  // that axis gives 400, which is below 480 and thus inside.
  const [dx, dy] = [place.x - x * width, place.y - y * height]
  const [u, v] = [dx * Math.cos(angle) + dy * Math.sin(angle), dy * Math.cos(angle) - dx * Math.sin(angle)]
  return Math.hypot(u / across, v / down) < width
}

/** Frames on which some part of a face shows. `places` are where it is on each. */
const openFrames = (faces: FilmFaces, places: readonly number[], post?: number): number[] =>
  places.flatMap((x, at) => {
    // Also between two of its frames a film can stand.
    const covers = faces.tracks.flatMap((track) => coversAt(faces, track, (at + 0.4) / 25))
    // Nine points stand for the face. Those outside of the frame or behind the post need no cover,
    // and a frame on which none is left counts as hidden.
    const features = [-22, 0, 22].flatMap((dx) => [95, 125, 155].map((y) => ({ x: x + dx, y })))
    const isBehind = (at: number) => post !== undefined && at >= post && at <= post + 90
    const inSight = features.filter((one) => one.x > 0 && one.x < width && !isBehind(one.x))
    return inSight.every((place) => covers.some((cover) => hides(cover, place))) ? [] : at
  })

test('a face is hidden on every frame: at the edge, beside a post, and after a killed page', async () => {
  const places = Array.from({ length: 70 }, (_, at) => -40 + at * 8)
  const film = filmOf(await Promise.all(places.map((x) => frame([x], 190))))
  let half: Searched | undefined
  const keep = async (searched: Searched) => {
    // Only the first state that is kept counts, as if the page had been killed right after it. The
    // copy stays as it is while the search goes on.
    half ??= structuredClone(searched)
  }
  const faces = await search(film, { keep })
  expect(openFrames(faces, places, 190)).toEqual([])

  const looker = lookerAt(film, models)
  const look = vi.spyOn(looker, 'look')
  expect(await searchFilm(film, [looker], { known: half })).toEqual(faces)
  // All entries of the kept list but one are still to be looked at, so what was done before is not
  // done again.
  expect(look).toHaveBeenCalledTimes(half!.length - 1)
})

test('two who pass each other are both hidden all the time', async () => {
  // One goes from 60 to 408 and the other from 420 to 72, and both are at 240 on frame 15. Frames
  // 12 to 18, where they are at most 90 apart, are not judged.
  const ways = [1, -1].map((way) => Array.from({ length: 30 }, (_, at) => 240 + way * (at * 12 - 180)))
  const film = filmOf(await Promise.all(ways[0]!.map((x, at) => frame([x, ways[1]![at]!]))))
  const faces = await search(film)
  // Whoever is behind shows in part only.
  const isApart = (at: number) => Math.abs(ways[0]![at]! - ways[1]![at]!) > 90
  expect(ways.flatMap((places) => openFrames(faces, places)).filter(isApart)).toEqual([])
})

test('where somebody has left, nothing stays hidden', async () => {
  // The twigs are placed by remainders, not by chance, so the tree is the same on every run. It
  // stands right where the head was and could pass for one.
  const twigs = Array.from({ length: 60 }, (_, at) => {
    const [x, y] = [(at * 47) % 130, (at * 31) % 170]
    return `<ellipse cx="${x}" cy="${y}" rx="11" ry="5" transform="rotate(${at * 40} ${x} ${y})" fill="hsl(${90 + (at % 5) * 9} 40% ${20 + (at % 7) * 6}%)"/>`
  })
  const tree = Buffer.from(`<svg width="130" height="170">${twigs.join('')}</svg>`)
  // The head rests for 12 frames, then runs 60 pixels a frame: its middle is at 420 on frame 14
  // and at the edge on frame 15. Frames 14 to 25 are left open by the checks, as a cover may end a
  // little late.
  const places = Array.from({ length: 48 }, (_, at) => (at < 12 ? 240 : 240 + (at - 11) * 60))
  const film = filmOf(await Promise.all(places.map(async (x) => frame(x < width + side ? [x] : [], undefined, tree))))
  const faces = await search(film)
  const covered = faces.seconds.map((second) => faces.tracks.some((track) => coversAt(faces, track, second).length > 0))
  expect(covered.slice(0, 14)).not.toContain(false)
  expect(covered.slice(26)).not.toContain(true)
})

test('a ball is not taken for somebody', async () => {
  const patches = [
    [65, 60, 16],
    [30, 35, 10],
    [98, 32, 10],
    [25, 92, 10],
    [102, 95, 10],
    [65, 14, 8],
  ]
  const ball = Buffer.from(`<svg width="130" height="130"><circle cx="65" cy="65" r="60" fill="#eee" stroke="#999"/>
    ${patches.map(([x, y, r]) => `<circle cx="${x}" cy="${y}" r="${r}" fill="#222"/>`).join('')}</svg>`)
  const { data: plain } = await frame([120])
  const picture = sharp(Buffer.from(plain), { raw: { width, height, channels: 4 } })
  const data = new Uint8ClampedArray(
    await picture
      .composite([{ input: ball, left: 310, top: 60 }])
      .raw()
      .toBuffer(),
  )
  const { tracks } = await search(filmOf(Array(9).fill({ width, height, data })))
  // The head at 120 gives 3. The ball, with its middle at 375, would give a second track with 9.
  expect(tracks.map(({ seen }) => Math.round(seen[0]!.x / 40))).toEqual([3])
})

test.each([
  [31, -12],
  [-64, 5],
  [0, 0],
])('a camera that turns carries everything %i to the right and %i down', async (x, y) => {
  const seenFrom = async (left: number, top: number) => {
    const part = sharp(join(photos, 'sample1.jpg')).resize(960).extract({ left, top, width, height }).ensureAlpha()
    return greyOf({ width, height, data: new Uint8ClampedArray(await part.raw().toBuffer()) })
  }
  // Moving the window to the left carries the picture to the right: for 31 it begins at 169
  // instead of 200.
  const shift = pictureShift(await seenFrom(200, 100), await seenFrom(200 - x, 100 - y))
  expect(Math.hypot(shift.x - x, shift.y - y)).toBeLessThan(3)
})

test('at a cut between two frames that were looked at, both heads are hidden', () => {
  const frames = [
    [0.5, 0.5, 0.1, 0.12, 0],
    [0.6, 0.5, 0.1, 0.12, 0],
  ]
  const track = { from: 0, seen: [], colours: [], covers: { from: 0, frames } }
  // 0.034 is just nearer to the first frame, yet the cover of the second must be there too, since
  // the cut can lie anywhere between them.
  const places = coversAt({ seconds: [0, 0.07] }, track, 0.034).map(({ x }) => x)
  expect(places).toEqual(expect.arrayContaining([0.5, 0.6]))
})

test('a head known by its body counts from the second time on, and where no face is', () => {
  const head = (x: number) => ({ x, y: 50, size: 20, angle: 0, score: 0 })
  const heads = new Map([
    [0, [head(50), head(200)]],
    [5, [head(60), head(400)]],
    [15, [head(75), head(205)]],
  ])
  const face = { from: 0, seen: Array(20).fill({ ...head(204), score: 0.9 }) }
  const chains = headChains(heads, [face])
  // The heads at 50, 60 and 75 make one chain. Those at 200 and 205 lie on the face at 204, and
  // the one at 400 is seen only once.
  expect(chains.map(({ from, seen }) => [from, seen.flatMap((one, at) => (one ? at : []))])).toEqual([[0, [0, 5, 15]]])
})

test('a face that is lost does not take the sight of the one beside it', () => {
  const left = { ...sight, x: 223, size: 17 }
  const right = { ...sight, x: 255, size: 14, score: 0.6 }
  const both = [1, 2, 3, 4, 5].map(() => [{ ...left }, { ...right }])
  const found = [
    ...both,
    [{ ...left, x: 227, size: 20 }, { ...right }],
    [{ ...right, x: 249, y: 114, size: 21 }],
    [{ ...right }],
  ]
  // The single sight on the seventh frame has nearly the size of the left face, but lies about 8
  // pixels from the right one and 23 from the left. So the left chain ends after 6 frames and the
  // right one has all 8.
  expect(chainsIn(found, new Set()).map(({ seen }) => seen.length)).toEqual([6, 8])
})

test('whoever turns away is not taken for the one beside them, however faint that one is', async () => {
  const [own, beside] = [
    { ...sight, x: 200 },
    { ...sight, x: 245, score: 0.4 },
  ]
  const film = filmOf(Array(9).fill(await frame([])))
  const chains = [
    { from: 0, seen: Array(5).fill(own) },
    { from: 0, seen: Array(9).fill(beside) },
  ]
  const found = film.seconds.map((_, at) => (at < 5 ? [own, beside] : [beside]))
  // Answers of -9 mean that neither the finder nor the model of bodies sees anything, so no new
  // sight can help to place the head.
  const nothing = async () => [2304, 2304 * 16, 2254, 2254 * 12].map((length) => new Float32Array(length).fill(-9))
  const somebody = async () => [new Float32Array(256 ** 2).fill(1)]
  const blind = { ...models, finder: nothing, people: somebody, bodies: { people: nothing, joints: nothing } }
  const clues = { found, chains, cuts: new Set<number>(), store: new FrameStore(film), models: blind }
  const spots = await follow(clues, { chain: 0, from: 4, to: 9, isOpen: true })
  // The four frames after the last sight must stay at 200; the neighbour at 245 would give 25.
  expect(spots.map(({ x }) => Math.round(x / 10))).toEqual([20, 20, 20, 20])
})

test('before the faces are found, a chosen one is known only where it was chosen', () => {
  const face = { cx: 0.5, cy: 0.4, w: 0.1, h: 0.2, t: 2 }
  const hidden = { faces: [face], known: '', strength: 1, from: 1, to: 3 }
  expect(hidingAt(hidden, null, 2)).toMatchObject([{ x: 0.5, y: 0.4 }])
  expect(hidingAt(hidden, null, 2.1)).toBe('all')
  expect(hidingAt(hidden, null, 3.1)).toEqual([])
  // A finished search without any track must still hide everything, even at the moment of the
  // choice.
  const nobody = { width: 100, height: 100, seconds: [0], tracks: [] } as unknown as FilmFaces
  expect(hidingAt(hidden, nobody, 2)).toBe('all')
})
