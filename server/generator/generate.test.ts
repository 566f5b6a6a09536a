/*
 * Runs whole requests through the generator and checks the files that come out: their size,
 * whether they repeat byte for byte, the faces or sound in them, and the words reported as
 * missing. Requests that cannot be served must reject with a certain code and status. All tests
 * share one set of trial helpers, prepared before the first test and closed after the last, and
 * `made` or `generate` carries each request.
 */
import { dirname } from 'node:path'
import { estimateSeconds, generate } from '@server/generator/generate'
import { peopleOf } from '@server/generator/models/people'
import { openPicture } from '@server/generator/pixels/picture'
import { openFilm, soundOf, writeFilm } from '@server/generator/video/film'
import type { GenerationRequest } from '@server/jobs/generator'
import { generatorTrials, sizeOf, step } from '@server/test/generatorTrials'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

const { prepare, close, at, request, made } = generatorTrials()
beforeAll(prepare)
afterAll(close)

describe('pictures', () => {
  it('paint the same scene for the same words, another one for others, in the size that was asked for', async () => {
    // One part wide and four high: the 512 by 2048 expected below.
    const outputs = [{ ratio: '1:4' }]
    const scene = (prompt: string) => made({ parameters: step(prompt, [], { outputs }) })
    const [silk, again, other] = [
      await scene('abstract blue silk'),
      await scene('abstract blue silk'),
      await scene('abstract'),
    ]
    expect(await sizeOf(silk.bytes)).toEqual(['png', 512, 2048, false])
    expect(again.bytes.equals(silk.bytes)).toBe(true)
    expect(other.bytes.equals(silk.bytes)).toBe(false)
    // An unknown word beside a known one does not stop the picture; it is only reported.
    expect([silk.missing, (await scene('abstract zebras')).missing]).toEqual([[], ['zebras']])
    // Words and outputs are the same as before, so only the attempt can make the difference.
    const second = await made({ parameters: { ...step('abstract blue silk', [], { outputs }), attempt: 1 } })
    expect(second.bytes.equals(silk.bytes)).toBe(false)
  })

  it('set the people of one or two photos into a portrait, each attempt another one', async () => {
    const inputs = { image: at('face.png') }
    const portrait = (prompt: string, more = {}) =>
      made({ route: '/image/avatarize', inputs, parameters: { prompt, ...more } })
    // The first two requests are equal and must give equal bytes; the third differs only in its
    // attempt.
    const [print, again, second] = [
      await portrait('pop-art'),
      await portrait('pop-art'),
      await portrait('pop-art', { attempt: 2 }),
    ]
    expect(again.bytes.equals(print.bytes)).toBe(true)
    expect(second.bytes.equals(print.bytes)).toBe(false)
    expect(await sizeOf(print.bytes)).toEqual(['png', 886, 1182, false])
    // The same photo serves as both people, so two faces of equal size go in and any difference
    // comes from how they are placed.
    const both = await made({
      route: '/image/avatarize',
      inputs: { image: at('bust.png'), image2: at('bust.png') },
      parameters: { prompt: 'on film, plain grey studio' },
    })
    // Faces are searched for again in the finished portrait, so a person who is covered too far
    // would be missed here.
    const faces = await peopleOf(await openPicture(both.file)).faces()
    // One stands before the other: both are seen, and neither is much smaller.
    expect(faces.map(({ box }) => box.width > 180 && box.width < 340)).toEqual([true, true])
    // With both widths between 180 and 340, neither face is twice as wide as the other; this
    // distance keeps them from lying on one another.
    expect(faces[1]!.box.x - faces[0]!.box.x).toBeGreaterThan(200)
  })
})

describe('films', () => {
  it('keep their length and sound when every frame is changed', async () => {
    // Twelve frames of a twelfth of a second make one second. The grey rises from 40 to 172, so
    // each frame differs and none is clamped at 255.
    const frames = async function* () {
      for (let index = 0; index < 12; index++) {
        const data = new Uint8ClampedArray(64 * 48 * 4).fill(40 + index * 12)
        yield { seconds: index / 12, duration: 1 / 12, pixels: { width: 64, height: 48, data } }
      }
    }
    // As many samples as the rate has in a second, so the sound ends with the pictures.
    const tone = Float32Array.from({ length: 44_100 }, (_, index) => Math.sin(index / 16) * 0.4)
    await writeFilm(at('clip.mp4'), frames(), soundOf([tone], 44_100))
    const { file, missing } = await made({
      parameters: {
        steps: [{ engine: 'omni', prompt: 'black and white', inputs: [{ source: 'user:video', role: 'video' }] }],
      },
      inputs: { video: at('clip.mp4') },
      extension: 'mp4',
    })
    const film = await openFilm(file, dirname(file))
    // The film just made is the input for the estimates, which are only asked for here: nothing is
    // erased.
    const edit = { route: '/flow/run', extension: 'mp4', inputs: { video: file }, parameters: {} }
    const parts = [
      edit,
      { ...edit, route: '/video/erase' },
      { ...edit, route: '/video/erase', parameters: { end_pos: 0.5 } },
    ]
    // Only the order of the estimates is checked, not their seconds: erasing takes longer than the
    // plain flow, and less when it ends at 0.5.
    const [usual, whole, half] = await Promise.all(parts.map((one) => estimateSeconds(one)))
    expect([whole! > usual!, half! < whole!]).toEqual([true, true])
    expect([film.width, film.height, film.hasSound, missing]).toEqual([64, 48, true, []])
    // One decimal place allows a difference below 0.05 seconds, less than one frame of a twelfth.
    expect(film.seconds).toBeCloseTo(1, 1)
  })
})

describe('requests that cannot be served', () => {
  // The table below is built before `beforeAll` has run, so it holds the bare name "plain.png",
  // and the path is asked for inside each test.
  const image = () => at('plain.png')
  it.each([
    ['unknown_route', 404, { route: '/image/nothing' }],
    ['unknown_flow', 404, { parameters: { flow_id: 'xyzzy' }, inputs: { image: 'plain.png' } }],
    ['missing_input', 404, { parameters: step('older', ['image']) }],
    ['missing_input', 404, { route: '/image/inpaint', inputs: { image: 'plain.png' } }],
    ['bad_request', 400, { parameters: { steps: 'none' } }],
    ['bad_request', 400, { parameters: { steps: [{ inputs: [{ source: 'asset:../package.json', role: 'image' }] }] } }],
    ['unknown_wish', 422, { parameters: step('a plumbus in the forest') }],
    ['unknown_wish', 422, { parameters: step('add some sushi', ['image']), inputs: { image: 'plain.png' } }],
    ['bad_media', 415, { parameters: step('older', ['image']), inputs: { image: 'package.json' } }],
    ['no_sky', 415, { parameters: { flow_id: 'skypaint' }, inputs: { image: 'plain.png' } }],
    ['no_face', 415, { parameters: { flow_id: 'littlefigure' }, inputs: { image: 'plain.png' } }],
    ['no_face', 415, { route: '/image/avatarize', inputs: { image: 'plain.png' }, parameters: { prompt: 'comic' } }],
    ['bad_media', 415, { route: '/video/colorize', inputs: { video: 'package.json' }, extension: 'mp4' }],
  ])('%s', async (errorCode, status, changes: Partial<GenerationRequest>) => {
    // Other names, such as "package.json", stay as they are: a file that is no picture or film. A
    // row without inputs gets an empty object, as the rows for missing inputs need.
    const inputs = Object.fromEntries(
      Object.entries(changes.inputs ?? {}).map(([name, file]) => [name, file === 'plain.png' ? image() : file]),
    )
    // Code and status are compared, and the wording of the message is left free.
    await expect(generate(request({ ...changes, inputs }))).rejects.toMatchObject({ errorCode, status })
  })
})

it('refuses to put people into one scene when a photo shows nobody', async () => {
  // The first photo shows a face and the second does not, so one photo without a person is enough
  // to refuse the film.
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
