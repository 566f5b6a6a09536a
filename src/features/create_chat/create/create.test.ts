/*
 * Checks the options, prices, jobs, drafts and catalogues of AI create against a fake platform.
 * The job tests run the real runAiCreateJob and then read what it wrote to the fake server's
 * documents. One platform serves the whole file while the environment is new for each test, so
 * documents of earlier tests may still be there, and jobs are looked up by their output path. The
 * tests on styles and examples parse small catalogues written in place.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { type MediaItem, parseContentSections } from '@/content/catalogue'
import { resolveItemTitle } from '@/content/itemTitle'
import { priceIn, priceListOf } from '@/credits/priceList'
import { priceOf } from '@/credits/prices'
import type { Engine } from '@/engine/engine'
import { aiCreateStyleName, pickRandomInspiration, styleIndexOf } from '@/features/create_chat/create/catalogues'
import { createOrder, runAiCreateJob } from '@/features/create_chat/create/createJob'
import { draftForm, keepDraft } from '@/features/create_chat/create/draft'
import { optionsFor, ratioPreviewSize, withMode } from '@/features/create_chat/create/options'
import { askedForm } from '@/features/create_chat/create/projects'
import { aiCreateModule } from '@/features/create_chat/module'
import type { WireMap } from '@/platform/cloud/wire'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { projectOf } from '@/projects/projectFolder'

const platform = fakePlatform()

// The order matters: the credit document is named after the user's id, which exists only after
// signing in. The 1000 is far above the highest price used here, 100, so no test runs short.
beforeEach(async () => {
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add(aiCreateModule)
  await platform.cloud.auth.signInAnonymously()
  platform.cloud.server.documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 1000 })
})

// Going to video, 1:1 becomes 9:16 and 2K becomes 1080p, as video has neither. On the way back the
// resolution is 2K again, but the ratio stays 9:16: the square is not remembered. A ratio that
// both modes know, such as 16:9, is kept.
it('keeps the wishes of the other mode as far as it has them', () => {
  const square = { ...optionsFor(false), ratio: '1:1', resolution: '2K' }
  const video = withMode(square, true)
  expect(video).toMatchObject({ isVideo: true, ratio: '9:16', resolution: '1080p' })
  expect(withMode(video, false)).toMatchObject({ isVideo: false, ratio: '9:16', resolution: '2K' })
  expect(withMode({ ...square, ratio: '16:9' }, true).ratio).toBe('16:9')
})

// The longer side is 24 and the other follows from the ratio: 24 * 9 / 16 = 13.5.
it('draws a ratio with its longer side as long as the tile allows', () => {
  expect(['1:1', '9:16', '16:9'].map(ratioPreviewSize)).toEqual([
    { width: 24, height: 24 },
    { width: 13.5, height: 24 },
    { width: 24, height: 13.5 },
  ])
})

it.each([
  [{ isVideo: false, resolution: '1K', audio: true }, 20],
  [{ isVideo: false, resolution: '2K', audio: true }, 30],
  [{ isVideo: true, resolution: '1080p', audio: false }, 80],
  [{ isVideo: true, resolution: '720p', audio: true }, 100],
])('prices %o at %i', (options, price) => {
  expect(priceOf(createOrder(options))).toBe(price)
  // The same order costs 0 in a price list built from nothing, so the amounts above come from the
  // list in use and not from the order.
  expect(priceIn(priceListOf([]), createOrder(options))).toBe(0)
})

describe('a job', () => {
  // Finds the request of the job that writes to the given path, among the jobs that the fake
  // server holds from this and earlier tests.
  const sent = (path: string) => {
    const { documents } = platform.cloud.server
    const jobs = documents.paths().filter((one) => one.startsWith('jobs/'))
    return jobs.map((one) => documents.read(one)!.metadata_in as WireMap).find((job) => job.output_path === path)
  }

  // Without a project the job makes up a folder of digits. The style is joined to the prompt with
  // a comma, and the 30 charged is the price of a 2K picture in the table above.
  it('asks for a picture in the chosen style, in a project of its own', async () => {
    const options = { ...optionsFor(false), resolution: '2K' }
    const path = await runAiCreateJob({ prompt: 'A fox', styleName: 'as a woodcut', options })
    expect(path).toMatch(/^projects\/\d+\/proc\/\d+\.png$/)
    expect(sent(path!)).toMatchObject({
      route: '/flow/run',
      creditdata: 30,
      steps: [
        { engine: 'gemini', inputs: [], prompt: 'A fox, as a woodcut', outputs: [{ ratio: '9:16', resolution: '2K' }] },
      ],
    })
  })

  // With a project given, the file lands in that folder. An empty style name leaves the prompt as
  // typed, without a trailing comma. The 80 is also what the table asks for silent video at 1080p.
  it('puts a video beside the pictures of its project', async () => {
    const options = { ...optionsFor(true), audio: false }
    const path = await runAiCreateJob({ prompt: 'A fox runs', styleName: '', options, project: 'projects/7/' })
    expect(path).toMatch(/^projects\/7\/proc\/\d+\.mp4$/)
    expect(sent(path!)).toMatchObject({
      creditdata: 80,
      steps: [
        {
          engine: 'veo',
          inputs: [],
          prompt: 'A fox runs',
          outputs: [{ ratio: '9:16', resolution: '720p', audio: false }],
        },
      ],
    })
  })

  // Starting a job clears the draft back to a blank picture form and makes the prompt and options
  // readable through the project. A second job in the same project replaces them.
  it('takes what was typed out of the drafts, and its project knows it from then on', async () => {
    keepDraft({ prompt: 'A fox', options: optionsFor(true) })
    expect(draftForm()).toMatchObject({ prompt: 'A fox', options: { isVideo: true } })
    const path = await runAiCreateJob({ prompt: 'A fox', styleName: 'as a woodcut', options: optionsFor(true) })
    const project = projectOf(path)!
    expect(draftForm()).toMatchObject({ prompt: '', options: { isVideo: false } })
    // The project gives back 'A fox' without the style's words, so the typed prompt is kept apart
    // from the one that is sent.
    expect(await askedForm(project)).toMatchObject({ prompt: 'A fox', options: { isVideo: true } })
    await runAiCreateJob({ prompt: 'A bear', styleName: '', options: optionsFor(true), project })
    expect(await askedForm(project)).toMatchObject({ prompt: 'A bear' })
  })

  // The style name does not count as a prompt: the blank text alone makes the answer null.
  it('does not begin without a word', async () => {
    expect(await runAiCreateJob({ prompt: ' \n ', styleName: 'x', options: optionsFor(false) })).toBeNull()
  })
})

describe('styles and examples', () => {
  // Builds items the way a catalogue file would give them; each key is a file name, placed in the
  // folder of the config path.
  const items = (data: Record<string, unknown>): readonly MediaItem[] =>
    parseContentSections('a/config.json', { all: { data } }).sections[0]!.mediaItems
  const styles = items({
    'none.webp': { name: 'None', prompt: { en: '' } },
    'ink.webp': { name: { de: 'Tusche', en: 'Ink' }, prompt: { de: 'in Tusche', en: 'in ink' } },
    'clay.webp': { name: 'Clay' },
  })

  // Covers the four cases: an English prompt that is empty adds nothing, Ink gives its English and
  // not its German words, Clay has no prompt and falls back to its name, and a missing style adds
  // nothing.
  it('adds the English words of a style, its name where it has none, and nothing for none', () => {
    expect([...styles, undefined].map(aiCreateStyleName)).toEqual(['', 'in ink', 'Clay', ''])
  })

  // 'INK' finds Ink at index 1 because case is ignored. A dash stands for no style, and 'Glass' is
  // not in the list, so both give null.
  it('finds the style that an example was made in', () => {
    const [ink, plain, unknown] = items({
      '1.webp': { title: 'A heron', style: { default: 'INK' } },
      '2.webp': { title: 'A wolf', style: { default: '-' } },
      '3.webp': { title: 'An owl', style: { default: 'Glass' } },
    })
    expect(resolveItemTitle(ink!)).toBe('A heron')
    expect([ink!, plain!, unknown!].map((example) => styleIndexOf(example, styles))).toEqual([1, null, null])
  })

  // The time modulo the number of items is the index: 4 % 2 = 0 and 5 % 2 = 1. With no items the
  // remainder is NaN, and reading that index gives undefined instead of throwing.
  it('picks an example by the clock, and none out of nothing', () => {
    const { sections } = parseContentSections('a/c.json', { all: { data: { '1.webp': {}, '2.webp': {} } } })
    expect([4, 5].map((now) => pickRandomInspiration(sections, now)?.filePath)).toEqual(['a/1.webp', 'a/2.webp'])
    expect(pickRandomInspiration([])).toBeUndefined()
  })
})
