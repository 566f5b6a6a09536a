/*
 * Follows hub content from raw package data to cards and layout data. The cases check that a valid
 * showcase is read and its cards open pages, that a malformed one is dropped as a whole, and that
 * sections are grouped and sized as the layout expects. All content is built in memory.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { navigator } from '@/app/routing/navigator'
import { registerPageBuilder } from '@/app/routing/pages'
import { parseContentFile } from '@/content/catalogue'
import { motionCards } from '@/features/ai_video/motion/motionCards'
import { motionHomeContent } from '@/features/ai_video/motion/motionHomeData'
import { readMotionShowcase } from '@/features/ai_video/motion/showcase'
import { appWithFiles } from '@/remote_ui/testing'

// Mocks are restored before console.error is muted; the other way round the mute would be undone.
// The fresh spy also lets a case count exactly one error.
beforeEach(() => {
  appWithFiles({})
  vi.restoreAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/**
 * A destination given as an action; the hero below uses the other form, a route.
 */
const toParallax = { action: { id: 'parallax' } }
/**
 * The home list is fixed at one item and then two, which gives the section keys 0_0, 1_0 and 1_1.
 */
const contentOf = (sections: object) => ({
  lists: {
    showcase: { root: 'a/', sections },
    home: { root: 'a/', sections: { one: { data: { 'x.mp4': {} } }, two: { data: { 'y.mp4': {}, 'z.mp4': {} } } } },
  },
})
const hero = { data: { 'hero.mp4': { route: { path: 'page_parallax' } } } }

it('reads the hero, the row and the banners, and opens what their cards name', async () => {
  const content = contentOf({
    hero,
    aiVideo: { data: { 'ai.mp4': toParallax } },
    spring: { after: 'b', data: { 'spring.mp4': { action: { id: 'seeAll', section: 'two' } } } },
  })
  const showcase = readMotionShowcase(content)
  expect(showcase.map(({ name, after, items }) => [name, after, items[0]!.id])).toEqual([
    ['hero', undefined, 'hero/0'],
    ['aiVideo', undefined, 'aiVideo/0'],
    ['spring', 'b', 'spring/0'],
  ])
  // The action's id becomes the action, and its remaining fields become params.
  expect(showcase[2]!.items[0]!.destination).toEqual({ action: 'seeAll', params: { section: 'two' } })

  const cards = motionCards(showcase, parseContentFile(content, 'home').sections)
  // Only the aiVideo row and the sections yield cards; the hero and the spring banner do not.
  expect([...cards.keys()]).toEqual(['aivideo_0', '0_0', '1_0', '1_1'])
  registerPageBuilder('page_parallax', async () => 'parallax')
  cards.get('aivideo_0')!.open()
  // open returns nothing to await, so the test polls until the page is on top.
  await vi.waitFor(() => expect(navigator().top?.name).toBe('/page_parallax'))
})

// Each case breaks one rule of an otherwise valid showcase.
it.each([
  ['a hero that follows a group', { hero: { ...hero, after: 'a' } }],
  ['a banner that follows none', { spring: { data: { 'a.mp4': toParallax } } }],
  ['a banner with two videos', { spring: { after: 'a', data: { 'a.mp4': toParallax, 'b.mp4': toParallax } } }],
  ['an unknown group', { spring: { after: 'z', data: { 'a.mp4': toParallax } } }],
  ['two destinations', { hero: { data: { 'a.mp4': { ...toParallax, route: { path: 'page_parallax' } } } } }],
  ['an unknown action', { hero: { data: { 'a.mp4': { action: { id: 'fly' } } } } }],
])('shows nothing of a showcase with %s', (_, sections) => {
  // One bad group empties the whole showcase, with a single error logged.
  expect(readMotionShowcase(contentOf(sections))).toEqual([])
  expect(console.error).toHaveBeenCalledOnce()
})

it('gives a layout its rows in four groups, each as high as its slimmest card needs', () => {
  const names = ['s0', 's1', 's2', 's3', 's4', 's5', 's6']
  // At a shape of 0.5, a card 150 wide needs a row 300 high.
  const sections = Object.fromEntries(names.map((name) => [name, { data: { 'x.mp4': { aspectRatio: 0.5 } } }]))
  const content = { lists: { home: { root: 'a/', sections } } }
  const { sections: rows, state } = motionHomeContent(parseContentFile(content, 'home').sections, [])
  expect(state).toBe('ready')
  expect([rows.a, rows.b, rows.c, rows.d].map((group) => group.map(({ name }) => name))).toEqual([
    ['s0', 's1'],
    ['s2', 's3'],
    ['s4'],
    ['s5', 's6'],
  ])
  // s4 stands alone in its group but keeps its place in the full list, hence "4/0". Its width is
  // 150 plus 25 at the left edge and 7 on the right.
  expect(rows.c[0]).toMatchObject({
    rowHeight: 300,
    tiles: [{ ref: '4/0', playKey: '4_0', width: 182, cardWidth: 150 }],
  })
})
