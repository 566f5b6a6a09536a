/*
 * Puts small films that the tests draw themselves through whole jobs, then reads back colours,
 * lengths or error codes. The films come from pixel formulas given to writeFilm, or from node-av's
 * encoders where a test needs an old container or sound. `made` runs a job, and openFilm with
 * colourIn or secondsHeard looks at its result; some tests call a single step such as withShadows
 * or looksAt instead. All share one temporary folder in which ball.mp4 and title.png are written
 * anew under the same name, so the tests count on running one after another.
 */
import { existsSync, readdirSync, readlinkSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { estimateSeconds, generate } from '@server/generator/generate'
import { noiseFrom } from '@server/generator/pixels/random'
import { type Film, openFilm, soundIn, soundOf, writeFilm } from '@server/generator/video/film'
import { filmedPeople, glanceAt, looksAt, type PeopleFinders } from '@server/generator/video/filmedPeople'
import type { SearchedFrame } from '@server/generator/video/peopleFrames'
import { withShadows } from '@server/generator/video/shadows'
import { readSeconds } from '@server/jobs/clipSeconds'
import type { GenerationRequest } from '@server/jobs/generator'
import { endlessFilm } from '@server/test/endlessFilm'
import { Encoder, Frame, Muxer, Rational } from 'node-av'
import {
  AV_CHANNEL_LAYOUT_MONO,
  AV_PIX_FMT_YUV420P,
  AV_SAMPLE_FMT_FLTP,
  AV_SAMPLE_FMT_S16,
  FF_ENCODER_MPEG4,
  FF_ENCODER_PCM_S16LE,
  FF_ENCODER_WMAV2,
} from 'node-av/constants'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Box } from '@/engine/vision/seen'

let folder: string
let jobs = 0
/**
 * Works only once beforeAll has set the folder, so paths are built within tests and helpers, not
 * while the module loads.
 */
const at = (name: string) => join(folder, name)
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tavimo-clips-'))
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/**
 * Runs one job to its end and gives the path of its file. Each job gets an output folder of its
 * own, so results of the same route do not overwrite each other. A refusal comes through as the
 * rejection of this promise, which the tests on error codes wait for.
 */
const made = async (route: string, inputs: Record<string, string>, parameters = {}, extension = 'mp4') => {
  const request: GenerationRequest = {
    ...{ route, parameters, inputs, extension },
    outputFolder: await mkdtemp(at(`job${jobs++}-`)),
    assetsFolder: 'public',
    signal: new AbortController().signal,
    onProgress: () => {},
  }
  return (await generate(request)).file
}

const [width, height, rate] = [320, 180, 10]

/** A ball that rolls over a wall. */
const ballAt = (seconds: number) => ({ x: 60 + seconds * 130, y: 90 })
const noise = noiseFrom(4)

/**
 * The picture at a moment, made from the time alone, so a test can work out what any place should
 * show. The ball has a radius of 26 and is red, 230 in its middle and about 152 at its rim; the
 * wall has more green than red.
 */
function framePixels(seconds: number) {
  const data = new Uint8ClampedArray(width * height * 4).fill(255)
  const ball = ballAt(seconds)
  for (let place = 0; place < width * height; place++) {
    const [x, y] = [place % width, Math.floor(place / width)]
    const away = Math.hypot(x - ball.x, y - ball.y)
    const wall = 90 + 90 * noise(x / 14, y / 14)
    const colour = away < 26 ? [230 - away * 3, 40, 30] : [wall * 0.8, wall, wall * 0.9]
    // Three of four bytes are set; the fourth keeps the 255 of the fill, so every pixel is opaque.
    data.set(colour, place * 4)
  }
  return { width, height, data }
}

/**
 * Twelve frames at ten a second: 1.2 seconds, the last frame at 1.1, when the ball's middle has
 * come from x = 60 to x = 203.
 */
async function rollingBall(): Promise<string> {
  const frames = async function* () {
    for (let index = 0; index < 12; index++)
      yield { seconds: index / rate, duration: 1 / rate, pixels: framePixels(index / rate) }
  }
  await writeFilm(at('ball.mp4'), frames(), null)
  return at('ball.mp4')
}

/** The colour of one place at a moment. */
async function colourIn(film: Film, seconds: number, { x, y }: { x: number; y: number }): Promise<number[]> {
  // Reading begins at the wanted moment, and returning from within the loop ends it after one
  // frame. Should no frame come, the empty list below makes the comparisons fail, since its first
  // value is undefined.
  for await (const { pixels } of film.frames(width, height, seconds)) {
    const place = (Math.round(y) * width + Math.round(x)) * 4
    return [...pixels.data.subarray(place, place + 3)]
  }
  return []
}

/** A second of grey that grows lighter, with the uncompressed sound of old cameras. */
async function oldFilm(name: string, first = 0): Promise<string> {
  const muxer = await Muxer.open(at(name))
  const picture = await Encoder.create(FF_ENCODER_MPEG4, { bitrate: '1M' })
  const sound = await Encoder.create(FF_ENCODER_PCM_S16LE)
  const [pictures, sounds] = [muxer.addStream(picture), muxer.addStream(sound)]
  const frames = async function* () {
    for (let count = 0; count < 20; count++) {
      const frame = new Frame()
      frame.alloc()
      Object.assign(frame, { width: 96, height: 64, format: AV_PIX_FMT_YUV420P, timeBase: new Rational(1, 20) })
      // Size and format must be set by now: the room for the planes is reckoned from them.
      frame.allocBuffer()
      // 96 × 64 bytes of brightness come first, then half as many of colour, all 128, which is
      // grey. Brightness climbs by 5 a frame, from 90 to 185.
      frame.fromBuffer(Buffer.alloc((96 * 64 * 3) / 2, 90 + count * 5).fill(128, 96 * 64))
      Object.assign(frame, { pts: BigInt(first + count), duration: 1n })
      yield frame
    }
    yield null
  }
  const heard = async function* () {
    // The pieces of sound differ in length on purpose of the loop: 100 samples, 200, 400 and so on
    // to 12,800, which makes 25,500, then the 18,600 that are left. The length is set after
    // `begin` has moved on, so the last piece ends exactly at 44,100, one second.
    for (let begin = 0, length = 100; begin < 44_100; begin += length, length = Math.min(length * 2, 44_100 - begin))
      yield Object.assign(
        Frame.fromAudioBuffer(Buffer.alloc(length * 2, 7), {
          nbSamples: length,
          format: AV_SAMPLE_FMT_S16,
          sampleRate: 44_100,
          channelLayout: AV_CHANNEL_LAYOUT_MONO,
          timeBase: new Rational(1, 44_100),
          pts: BigInt(begin),
        }),
        { duration: BigInt(length) },
      )
    yield null
  }
  // The null at the end of each generator makes the encoder give out what it still holds. The
  // whole picture is handed over before the first sound.
  for await (const packet of picture.packets(frames())) await muxer.writePacket(packet, pictures)
  for await (const packet of sound.packets(heard())) await muxer.writePacket(packet, sounds)
  // Closing the muxer completes the file, so it has to be awaited before anyone gets the path.
  await muxer.close()
  for (const encoder of [picture, sound]) encoder.close()
  return at(name)
}

/**
 * Adds up the decoded samples instead of asking the file for its length, so a track that is named
 * but empty counts as zero. Each sample is closed once it has been counted, to give its memory
 * back.
 */
const secondsHeard = async (file: string) => {
  let heard = 0
  for await (const sample of soundIn(file)) {
    heard += sample.duration
    sample.close()
  }
  return heard
}

test('an old film becomes one that browsers show, in its own size and pace', async () => {
  const old = await oldFilm('old.avi')
  expect(await readSeconds(old)).toBeCloseTo(1, 1)
  const converted = await made('/video/convert', { video: old })
  const film = await openFilm(converted, folder)
  expect([film.width, film.height, film.fps]).toEqual([96, 64, 20])
  const seen: number[] = []
  for await (const { pixels } of film.frames(96, 64)) seen.push(pixels.data[0]!)
  // Twenty frames went in, so none may be lost or doubled on the way.
  expect(seen).toHaveLength(20)
  // Brightness 90 of a film is 86 of a screen.
  expect([seen[0], seen[19]]).toEqual([expect.closeTo(86, -1), expect.closeTo(197, -1)])
  expect(await secondsHeard(converted)).toBeCloseTo(1, 1)
})

test.each(['old.mov', 'old.avi'])('%s keeps its sound while its frames are worked on', async (name) => {
  const film = await made('/video/interpolate', { video: await oldFilm(name) })
  expect([(await openFilm(film, folder)).seconds, await secondsHeard(film)]).toEqual([
    expect.closeTo(1, 1),
    expect.closeTo(1, 1),
  ])
})

// The first frame carries a time of one second or later in its container, yet must be handed out
// as second zero. Only that frame is judged.
test('a film whose clock does not begin at zero begins at once', async () => {
  for await (const { seconds } of (await openFilm(await oldFilm('old.ts', 20), folder)).frames(96, 64))
    return expect(seconds).toBeCloseTo(0, 2)
})

test('a sound that browsers cannot play becomes one that they can', async () => {
  // This `rate` is samples a second and hides the ten frames a second of the drawn films. 20 ×
  // 2048 samples at 16,000 a second last 2.56 seconds; the comparison below allows half a second
  // either way.
  const [rate, nbSamples, count] = [16_000, 2048, 20]
  const encoder = await Encoder.create(FF_ENCODER_WMAV2, { bitrate: '64k' })
  const muxer = await Muxer.open(at('old.wma'), { format: 'asf' })
  const index = muxer.addStream(encoder)
  const frames = async function* () {
    const wave = Float32Array.from({ length: nbSamples }, (_, at) => 0.5 * Math.sin(at / 8))
    // This `index` counts the pieces and hides the stream's index outside, which writePacket needs
    // further down.
    for (let index = 0; index < count; index++)
      yield Frame.fromAudioBuffer(Buffer.from(wave.buffer), {
        nbSamples,
        format: AV_SAMPLE_FMT_FLTP,
        sampleRate: rate,
        channelLayout: AV_CHANNEL_LAYOUT_MONO,
        timeBase: new Rational(1, rate),
        pts: BigInt(index * nbSamples),
      })
    yield null
  }
  for await (const packet of encoder.packets(frames())) await muxer.writePacket(packet, index)
  await muxer.close()
  encoder.close()

  expect(await secondsHeard(await made('/video/convert', { sound: at('old.wma') }))).toBeCloseTo(
    (count * nbSamples) / rate,
    0,
  )
})

// The name says MP4, but the content is a playlist. The containers that clipFile.ts lets through
// include no such format, and `unreadable` turns a failed opening into bad_media. The entry is
// tried as a plain path and as a file address, and it names a film that does exist, so a missing
// file cannot be the reason for the refusal.
test('a list that names other files of the machine is no film, and has no length', async () => {
  const film = await rollingBall()
  for (const name of [film, `file://${film}`]) {
    await writeFile(at('list.mp4'), `#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n${name}\n#EXT-X-ENDLIST\n`)
    await expect(made('/video/convert', { video: at('list.mp4') })).rejects.toMatchObject({ errorCode: 'bad_media' })
    await expect(readSeconds(at('list.mp4'))).rejects.toMatchObject({ errorCode: 'bad_media' })
  }
})

test('a film with more than 8K ends with a reason, before its frames fill the memory', async () => {
  const film = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64')
  // A GIF keeps its width and height at bytes 6 and 8, low byte first. The file stays tiny and
  // only claims 256 million pixels, where 8192 × 4320, about 35 million, are allowed.
  film.writeUInt16LE(16_000, 6)
  film.writeUInt16LE(16_000, 8)
  await writeFile(at('huge.gif'), film)
  for (const route of ['/video/convert', '/video/enhance', '/video/check'])
    await expect(made(route, { video: at('huge.gif') })).rejects.toMatchObject({ errorCode: 'too_large' })
  // Its price is asked for first.
  await expect(readSeconds(at('huge.gif'))).rejects.toMatchObject({ errorCode: 'too_large' })
})

test('the length of a film is counted, whatever it says', async () => {
  await endlessFilm(at('endless.mkv'), 96, 64, 5000)
  await expect(made('/video/check', { video: at('endless.mkv') })).rejects.toMatchObject({ errorCode: 'long_clip' })
  const request = { route: '/video/convert', parameters: {}, inputs: { video: at('endless.mkv') }, extension: 'mp4' }
  // The estimate does not refuse the long film as the check does: it answers with a large number.
  expect(await estimateSeconds(request)).toBeGreaterThan(600)
})

test('what is marked once is found on its way: cut out, and taken away with the wall behind it', async () => {
  const video = await rollingBall()
  // White marks the thing and black the rest; a rectangle without a fill is black. The circle lies
  // where the ball is at 0.4 seconds, x = 112, and has its radius.
  const spot = `<svg width="${width}" height="${height}"><rect width="100%" height="100%"/><circle cx="${ballAt(0.4).x}" cy="90" r="26" fill="#fff"/></svg>`
  await sharp(Buffer.from(spot)).png().toFile(at('mask.png'))
  const marks = [{ second: 0.4, mask: 'user:mask' }]
  const inputs = { video, mask: at('mask.png') }

  // The borders act as shares of the film: 0.25 of 1.2 seconds is 0.3, so 0.4, 0.8 and 1.1 lie
  // within the chosen part and 0.1 before it.
  const matte = await openFilm(await made('/video/segment', inputs, { marks, start_pos: 0.25, end_pos: 1 }), folder)
  expect(matte.seconds).toBeCloseTo(1.2, 1)
  // The matte is white where the ball is and black elsewhere, so red alone tells them apart. The
  // ball never reaches (160, 20): its top stays at y = 64.
  for (const seconds of [0.4, 0.8, 1.1]) {
    expect((await colourIn(matte, seconds, ballAt(seconds)))[0]).toBeGreaterThan(200)
    expect((await colourIn(matte, seconds, { x: 160, y: 20 }))[0]).toBeLessThan(20)
  }
  // Before the chosen part everything stays.
  expect((await colourIn(matte, 0.1, { x: 160, y: 20 }))[0]).toBeGreaterThan(235)

  const erased = await openFilm(await made('/video/erase', inputs, { marks }), folder)
  // Second 0 lies before the marked 0.4, so the ball has to be followed backwards as well as
  // forwards.
  for (const seconds of [0, 0.5, 1.1]) {
    const place = ballAt(seconds)
    // The same formula as in framePixels: what the wall would show here if no ball had been in
    // front of it.
    const wall = 90 + 90 * noise(place.x / 14, place.y / 14)
    const [red, green] = await colourIn(erased, seconds, place)
    // A ball left in place cannot pass, whatever the wall: its red of 230 would need a wall above
    // 225, its green of 40 one below 90.
    expect([red! - wall * 0.8, green! - wall].every((off) => Math.abs(off) < 50)).toBe(true)
  }
})

/**
 * Runs a flow of one step, whose `user:video` stands for the input named `video`. Without a film
 * of its own it takes the rolling ball, in which there are no people.
 */
const asked = async (prompt: string, video?: string) => {
  const steps = [{ engine: 'omni', prompt, inputs: [{ source: 'user:video', role: 'video' }], outputs: [{}] }]
  return made('/flow/run', { video: video ?? (await rollingBall()) }, { kind: 'aiVideoEdit', steps })
}

test.each([
  ['Put the street in evening light', null],
  ['Let it snow in the street', null],
  ['Put us on a beach', 'no_people'],
  ['Add a purple dragon', 'unknown_wish'],
])('"%s" changes the filmed place, needs people for another one, or is refused', async (prompt, errorCode) => {
  // Where no code is given, it is enough that the job ends without an error; the picture is not
  // looked at.
  if (errorCode) return expect(asked(prompt)).rejects.toMatchObject({ errorCode })
  await asked(prompt)
})

test('a clip that has its colours is given no others', async () => {
  const video = await rollingBall()
  await expect(made('/video/colorize', { video })).rejects.toMatchObject({ errorCode: 'has_colours' })
})

// Needs the list of open files that Linux keeps for each process, and is skipped elsewhere.
test.runIf(existsSync('/proc/self/fd'))('a clip whose wish is refused does not stay open', async () => {
  const frames = async function* () {
    for (const seconds of [0, 0.1]) yield { seconds, duration: 0.1, pixels: framePixels(seconds) }
  }
  const video = at('heard.mp4')
  // 9600 samples at 48,000 a second are 0.2 seconds of silence, as long as the two frames. The
  // file's name is used by no other test, so a handle on it can only stem from this one.
  await writeFilm(video, frames(), soundOf([new Float32Array(9600)], 48_000))
  await expect(asked('Add a purple dragon', video)).rejects.toMatchObject({ errorCode: 'unknown_wish' })
  const open = () => readdirSync('/proc/self/fd').map((name) => `/proc/self/fd/${name}`)
  // Asked again and again, as closing may end after the refusal has arrived. A handle can vanish
  // between listing and reading, hence the look whether it still exists before its target is read.
  await expect.poll(() => open().flatMap((path) => (existsSync(path) ? readlinkSync(path) : []))).not.toContain(video)
})

test('who stands apart is looked at alone', async () => {
  // drawnFilm is declared further down; that works because this body runs only after the whole
  // module has loaded.
  const film = await drawnFilm('apart.mp4', () => [120, 130, 140])
  // The first two reach from 20 to 70 and from 60 to 110, so they overlap; the third begins at
  // 230, well apart.
  const pieces = [20, 60, 230].map((x) => ({ x, y: 40, width: 50, height: 130 }))
  const looked: Box[][] = []
  // Stands in for the models: it notes the parts it was asked to look at and answers each input
  // with an empty frame. Inputs without parts are answered too, but not noted.
  const finders = {
    async *made(inputs: AsyncIterable<SearchedFrame>) {
      for await (const input of inputs) {
        if (input.parts) looked.push(input.parts)
        yield { frame: { width, height, data: new Uint8ClampedArray(width * height) }, input }
      }
    },
  } as unknown as PeopleFinders
  const watch = { signal: new AbortController().signal, onProgress: () => {} }
  const looks = [{ seconds: 0.3, box: { x: 20, y: 40, width: 260, height: 130 }, pieces }]
  await filmedPeople(film, finders, { ...(await glanceAt(film, finders, watch)), looks }, watch)
  // The two who overlap share a look.
  const [both, alone] = looked[0]!
  expect([looked[0]!.length, both!.x + both!.width < 230, alone!.x > 110]).toEqual([2, true, true])
})

// Ten frames with the same change throughout: a change of 1 gives steps of four, 8 steps of two,
// 40 every frame. The last frame, 9, is looked at in any case, also where the steps end at 8.
test.each([
  ['still', 1, [0, 4, 8, 9]],
  ['as people move', 8, [0, 2, 4, 6, 8, 9]],
  ['quick', 40, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
])('the more moves, the more often people are looked at: %s', (_, change, looks) => {
  expect([...looksAt(Array(10).fill(change), 30)]).toEqual(looks)
})

/**
 * Writes eight frames, 0.8 seconds, from a formula for each place and frame, and opens them again.
 * Some tests leave the returned film aside and hand the file to a job by its name. Encoding shifts
 * colours a little, so they are compared with some room.
 */
const drawnFilm = async (name: string, colourAt: (x: number, y: number, index: number) => number[]) => {
  const frames = async function* () {
    for (let index = 0; index < 8; index++) {
      const data = new Uint8ClampedArray(width * height * 4).fill(255)
      for (let place = 0; place < width * height; place++)
        data.set(colourAt(place % width, Math.floor(place / width), index), place * 4)
      yield { seconds: index / rate, duration: 1 / rate, pixels: { width, height, data } }
    }
  }
  await writeFilm(at(name), frames(), null)
  return openFilm(at(name), folder)
}

test('a thing goes with the shadow that runs along at its foot', async () => {
  const isIn = (x: number, y: number, [left, top, right, bottom]: readonly number[]) =>
    x >= left! && x < right! && y >= top! && y < bottom!
  // Left, top, right and bottom of a thing 40 wide and 90 high that goes 8 pixels right in each
  // frame.
  const thingAt = (index: number) => [60 + index * 8, 40, 100 + index * 8, 130]
  const film = await drawnFilm('shadow.mp4', (x, y, index) => {
    const ground = 170 + 20 * noise(x / 9, y / 9)
    if (isIn(x, y, thingAt(index))) return [190, 40, 30]
    // The shadow keeps the ground's pattern at 55 % of its light. The thing is drawn before it is
    // asked for, so it hides the part of the shadow behind its foot.
    return new Array(3).fill(isIn(x, y, [80 + index * 8, 124, 160 + index * 8, 140]) ? ground * 0.55 : ground)
  })
  const seconds = Float64Array.from({ length: 8 }, (_, index) => index / rate)
  // One byte a pixel, all eight frames one after another: frame 2 begins at 2 × 57,600. Only the
  // thing is marked, so whatever is found of the shadow was added by withShadows.
  const masks = new Uint8Array(width * height * 8)
  for (let place = 0; place < masks.length; place++) {
    const index = Math.floor(place / (width * height))
    const within = place % (width * height)
    if (isIn(within % width, Math.floor(within / width), thingAt(index))) masks[place] = 255
  }
  const boxes = Array.from(seconds, (_, index) => ({ x: 60 + index * 8, y: 40, width: 40, height: 90 }))
  const things = { width, height, masks, seconds, boxes }
  const { masks: both } = await withShadows(film, things, [0, 1], new AbortController().signal)
  const maskAt = (index: number, x: number, y: number) => both[(index * height + y) * width + x]
  for (const index of [0, 3, 7]) {
    // In frame 0, (130, 132) lies in the shadow beside the foot and (80, 80) in the thing. The
    // next line asks for ground left of both, at the shadow's height, and for the wall above the
    // shadow: neither may be taken along.
    expect([maskAt(index, 130 + index * 8, 132), maskAt(index, 80 + index * 8, 80)]).toEqual([255, 255])
    expect([maskAt(index, 30 + index * 8, 132), maskAt(index, 130 + index * 8, 80)]).toEqual([0, 0])
  }
})

test('of a title that stands on a film only the letters go', async () => {
  // Letters are upright strokes, three pixels wide and 16 apart: x = 128 to 130 is one, 144 to 146
  // and 160 to 162 are the two around the post.
  const isLetter = (x: number, y: number) => x > 100 && x < 220 && y > 60 && y < 84 && x % 16 < 3
  // A dark post stands between two letters.
  const isPost = (x: number) => x >= 152 && x < 156
  await drawnFilm('title.mp4', (x, y) =>
    isLetter(x, y) ? [250, 250, 250] : isPost(x) ? [50, 60, 90] : [110, 120, 100],
  )
  // The brush covers the whole title with its gaps, post included, so the letters have to be told
  // from what lies between them.
  const brushed = `<svg width="${width}" height="${height}"><rect width="100%" height="100%"/><rect x="90" y="50" width="140" height="44" fill="#fff"/></svg>`
  await sharp(Buffer.from(brushed)).png().toFile(at('title.png'))
  const film = await openFilm(await made('/video/erase', { video: at('title.mp4'), mask: at('title.png') }), folder)
  const [letter] = await colourIn(film, 0.4, { x: 129, y: 72 })
  const [post] = await colourIn(film, 0.4, { x: 154, y: 72 })
  // The stroke's red must fall from 250 towards the wall's 110, while the post must keep its 50 or
  // so: filled with wall, it would be above 80.
  expect([letter! < 150, post! < 80]).toEqual([true, true])
})

test('behind a title each scene goes on as itself', async () => {
  const isLetter = (x: number, y: number) => x > 100 && x < 220 && y > 60 && y < 84 && x % 16 < 3
  const scenes = [
    [60, 80, 60],
    [190, 110, 90],
  ]
  // The scene changes between frames 3 and 4, while the letters stay the same across the cut.
  await drawnFilm('scenes.mp4', (x, y, index) => (isLetter(x, y) ? [250, 250, 250] : scenes[index < 4 ? 0 : 1]!))
  const brushed = `<svg width="${width}" height="${height}"><rect width="100%" height="100%"/><rect x="90" y="50" width="140" height="44" fill="#fff"/></svg>`
  await sharp(Buffer.from(brushed)).png().toFile(at('title.png'))
  const film = await openFilm(await made('/video/erase', { video: at('scenes.mp4'), mask: at('title.png') }), folder)
  // `scene` is only the place in this list: frame 1 belongs to the first scene, frames 5 and 7 to
  // the second, hence the limit of 1. The scenes' reds are 130 apart, so a mixture of both does
  // not pass.
  for (const [scene, index] of [1, 5, 7].entries()) {
    const color = await colourIn(film, index / rate, { x: 129, y: 72 })
    for (const [channel, value] of scenes[Math.min(scene, 1)]!.entries())
      expect(Math.abs(color[channel]! - value)).toBeLessThan(15)
  }
})

test('behind a title goes on whatever passes by', async () => {
  const isLetter = (x: number, y: number) => x > 100 && x < 220 && y > 60 && y < 84 && x % 16 < 3
  const wall = [60, 80, 60]
  const bus = [190, 110, 90]
  // The bus's front moves 40 pixels a frame. At x = 129 there is still wall in frame 1, and bus
  // from frame 4 on, when the front stands at 160, in the midst of the title.
  const isBus = (x: number, index: number) => x < index * 40
  await drawnFilm('bus.mp4', (x, y, index) => (isLetter(x, y) ? [250, 250, 250] : isBus(x, index) ? bus : wall))
  const brushed = `<svg width="${width}" height="${height}"><rect width="100%" height="100%"/><rect x="90" y="50" width="140" height="44" fill="#fff"/></svg>`
  await sharp(Buffer.from(brushed)).png().toFile(at('title.png'))
  const film = await openFilm(await made('/video/erase', { video: at('bus.mp4'), mask: at('title.png') }), folder)
  for (const index of [1, 4, 6]) {
    const color = await colourIn(film, index / rate, { x: 129, y: 72 })
    for (const [channel, value] of (isBus(129, index) ? bus : wall).entries())
      expect(Math.abs(color[channel]! - value)).toBeLessThan(30)
  }
})
