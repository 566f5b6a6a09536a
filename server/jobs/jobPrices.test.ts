/*
 * Prices requests the way the server does: each request is encoded, read back by readJobRequest
 * and handed to jobPrices together with local files. The prices come from the real content under
 * public, so a change of a credit there can change the numbers expected here. A long table pairs
 * requests with credits, first as the app sends them and then with kinds, items or input names
 * that do not match the work. Two further tests cover when a photo may be free and which requests
 * are refused.
 */
import { readFileSync } from 'node:fs'
import { readSeconds } from '@server/jobs/clipSeconds'
import { jobPrices } from '@server/jobs/jobPrices'
import { readJobRequest } from '@server/jobs/requests'
import { describe, expect, it } from 'vitest'
import {
  buildBeautifyRequest,
  buildEditStep,
  buildGeminiImageSteps,
  buildOmniVideoRequest,
  buildUpscaleImageRequest,
  buildVeoJobInputs,
} from '@/jobs/flowSteps'
import { encodeFields } from '@/platform/cloud/wire'

/** Three seconds. */
const clip = 'public/packages/funnel_aivideofilter/assets/styles/videos/watercolour.mp4'
/**
 * One function serves all tests. It reads the content folder on the first call that gets past the
 * check of kind and route, and keeps the items for later calls.
 */
const priceOf = jobPrices({}, 'public', readSeconds)

/**
 * Fills in a plain photo request around what a row gives. The request is spread last, so a row can
 * replace the route and the kind.
 */
async function priced({
  inputs = { image: clip },
  ...request
}: {
  /**
   * Photo rows that name no inputs get the three-second clip under the name image as well, and
   * must still cost their flat price.
   */
  inputs?: Record<string, string>
  [name: string]: unknown
}) {
  // The request names remote paths, while priceOf gets the local files from inputs directly. An
  // input called video becomes path_in_video with remote/video.
  const paths = Object.fromEntries(Object.keys(inputs).map((name) => [`path_in_${name}`, `remote/${name}`]))
  const read = readJobRequest({
    metadata_in: encodeFields({ route: '/flow/run', kind: 'enhance', ...paths, ...request } as never),
  })
  return { ...(await priceOf(read, inputs)), mayBeFree: read.mayBeFree, extension: read.extension }
}

const film = { output_path: 'x.mp4' }
const video = { video: clip }
/**
 * The steps of the smile are taken from the content itself, because its own price holds only if
 * the model, inputs and prompt of each step match the item.
 */
const { lists } = JSON.parse(readFileSync('public/assets/rfw/motion.content.json', 'utf8'))
const items = Object.values(lists as Record<string, { root: string; sections: object }>).flatMap(({ root, sections }) =>
  Object.values(sections).flatMap(({ data }) =>
    Object.entries(data).map(([key, item]) => ({ path: root + key, ...(item as { steps?: never }) })),
  ),
)
const smile = items.find(({ path }) => path.endsWith('smile.mp4'))!
/**
 * Items are found by their path inside the content folder, so public/packages/… has to become
 * packages/….
 */
const watercolour = clip.slice('public/'.length)
const neon = { flow_id: 'neon', item: 'packages/gui_editor_video/assets/ai_video_editing/neon.mp4' }
const inStyle = buildOmniVideoRequest('Turn the video into a watercolour')
const inWords = [
  buildEditStep({ model: 'any', prompt: 'a red hat', inputs: [{ source: 'user:image', role: 'image' }] }),
]
/**
 * The name and the role are set apart on purpose: chat('video', 'image') treats the input called
 * image as a clip, which must then be priced as one.
 */
const chat = (role: string, name: string) => [
  { engine: 'omni', prompt: 'at night', inputs: [{ source: `user:${name}`, role }], outputs: [{}] },
]

// The three seconds of the clip explain many numbers: 3 × 10 = 30 in a known style, 3 × 20 = 60
// with a person's own words, and 120 when a second step changes the result of step:0 again. An
// item lowers the price only while the request matches it; otherwise the kind of work decides.
describe('what is made is what is paid', () => {
  it.each<[what: string, credits: number, request: Record<string, unknown>]>([
    // As the app asks.
    ['a larger photo', 10, { steps: buildUpscaleImageRequest() }],
    ['a more colourful photo', 10, { kind: 'beautify', steps: buildBeautifyRequest() }],
    ['an older self', 10, { kind: 'ageChanging', flow_id: 'agechanger', steps: inWords }],
    ['moods of a face', 0, { kind: 'emotions' }],
    ['a picture', 20, { kind: 'imageGenerate', steps: buildGeminiImageSteps('x', { resolution: '1K' }) }],
    ['a large picture', 30, { kind: 'imageGenerate', steps: buildGeminiImageSteps('x', { resolution: '2K' }) }],
    ['a film', 80, { ...film, kind: 'textAnimate', steps: buildVeoJobInputs('x', { audio: false }) }],
    ['a film with sound', 100, { ...film, kind: 'textAnimate', steps: buildVeoJobInputs('x', { audio: true }) }],
    [
      'a photo that moves',
      100,
      { ...film, kind: 'imageAnimate', steps: buildVeoJobInputs('x', {}, { firstFrame: 'image' }) },
    ],
    ['a smile', 40, { ...film, kind: 'faceAnimate', item: smile.path, steps: smile.steps }],
    ['a changed photo', 15, { kind: 'aiChatEdit', steps: inWords }],
    ['a changed clip', 60, { ...film, kind: 'aiChatEdit', inputs: video, steps: chat('video', 'video') }],
    ['a clip in a style', 30, { ...film, kind: 'aiVideoEdit', inputs: video, item: watercolour, steps: inStyle }],
    [
      'a clip in a template',
      30,
      {
        ...film,
        ...neon,
        kind: 'aiVideoEdit',
        inputs: video,
        steps: buildOmniVideoRequest('Let night fall and draw a neon line around the people'),
      },
    ],
    ['a thing that goes from a clip', 5, { ...film, kind: 'eraser', route: '/video/erase', inputs: video }],
    [
      'a film that only the converter can open',
      0,
      { ...film, kind: 'convert', route: '/video/convert', inputs: { video: 'package.json' } },
    ],
    // Under other names.
    ['a picture as a larger photo', 20, { steps: buildGeminiImageSteps('x', {}) }],
    ['a large picture in small letters', 30, { steps: buildGeminiImageSteps('x', { resolution: '2k' }) }],
    ['a film as a larger photo', 80, { ...film, steps: buildVeoJobInputs('x', {}) }],
    ['sound that is no plain yes', 100, { ...film, steps: buildVeoJobInputs('x', { audio: 'on' as never }) }],
    [
      'own words as a smile',
      100,
      { ...film, kind: 'faceAnimate', item: smile.path, steps: buildVeoJobInputs('x', {}, { firstFrame: 'image' }) },
    ],
    [
      'own words in a style',
      60,
      { ...film, kind: 'aiVideoEdit', inputs: video, item: watercolour, steps: chat('video', 'video') },
    ],
    ['a clip under the name of a photo', 60, { steps: chat('video', 'image'), free_request: true }],
    ['a clip in a template as a picture', 60, { output_path: 'x.png', flow_id: 'neon', inputs: video }],
    ['a clip in a template at the price of a style', 60, { item: watercolour, flow_id: 'neon', inputs: video }],
    [
      'a clip that is changed twice',
      120,
      {
        kind: 'aiChatEdit',
        inputs: video,
        steps: [...chat('video', 'video'), { ...chat('video', '')[0], inputs: [{ source: 'step:0', role: 'video' }] }],
      },
    ],
    ['a thing that goes from a clip as a draft', 5, { kind: 'videoEdit', route: '/video/erase', inputs: video }],
    ['own words as more colour', 15, { kind: 'beautify', steps: inWords }],
    ['an older self as nothing special', 10, { kind: 'flow', flow_id: 'agechanger' }],
    ['a film of a named flow', 100, { ...film, kind: 'flow', flow_id: 'sunset_beach' }],
    ['three larger photos at once', 30, { steps: Array(3).fill(buildUpscaleImageRequest()[0]) }],
  ])('%s costs %i', async (_what, credits, request) => {
    // Compares the full price. The lower bound, which takes 0.2 seconds off timed work, is left to
    // the job tests.
    expect((await priced(request)).price).toBe(credits)
  })

  it('takes one of the free photos for one photo only', async () => {
    const free = { free_request: true }
    expect(await priced({ ...free, steps: buildUpscaleImageRequest() })).toMatchObject({ mayBeFree: true })
    // The input is called image, but its role makes the result an mp4, so it does not count as a
    // free photo.
    expect(await priced({ ...free, steps: chat('video', 'image') })).toMatchObject({
      mayBeFree: false,
      extension: 'mp4',
    })
    // Two steps that each make a photo of their own are more than the one photo that may be free.
    expect(await priced({ ...free, steps: [...inWords, ...inWords] })).toMatchObject({ mayBeFree: false })
    // What is tried on stays paid for this photo, so it would be many.
    const items = ['packages/funnel_stylmo/assets/hair/copper.webp', 'packages/funnel_stylmo/assets/clothes/red.webp']
    // The price is the sum of the credits of both entries, 20 together. The photo is only hashed
    // for the receipts, so the clip can stand in its place here.
    expect(await priced({ ...free, kind: 'hairVariant', items })).toMatchObject({ price: 20, mayBeFree: false })
  })

  it.each([
    ['a kind that is no text', { kind: { toString: null } }],
    ['a kind of another route', { kind: 'avatar' }],
    ['a page of words', { steps: buildGeminiImageSteps('x'.repeat(4000), {}) }],
  ])('refuses %s', async (_what, request) => {
    // An error thrown while the request is still being read arrives as a rejection too, because
    // priced is async. One check therefore covers both reading and pricing.
    await expect(priced(request)).rejects.toMatchObject({ errorCode: 'bad_request' })
  })
})
