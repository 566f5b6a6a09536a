/*
 * Checks the home's logic without drawing it: the order of sections and buttons, which tools are
 * offered, the data for layouts and the handling of their events. Most expectations follow one
 * pattern: nothing is offered at first, then a test registers a page, editor, menu or entrance, or
 * sets a switch, and asks again. This works because the functions under test look up registrations
 * and switches at each call. The tests therefore count on the setup before each of them and on the
 * order of the steps within them.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { platform } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import { registerPageBuilder } from '@/app/routing/pages'
import { updateScreenMetrics } from '@/app/screen'
import { remoteConfig } from '@/app/storage/remoteConfig'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { photoMenu } from '@/gui_editor/tools/photoMenu'
import { photoTools } from '@/gui_editor/tools/photoTools'
import { palettes } from '@/gui_widgets/theme/palette'
import { canRun, handleHomeEvent } from '@/home/homeActions'
import { hubOrder } from '@/home/hub'
import { chosenToolGroups, doorOfTool, homeToolGroups, initialToolGroupIndex } from '@/home/quickEdit'
import { featuredTiles, headerTiles, openTiles, sectionRows } from '@/home/sections'
import { homeSurfaceData } from '@/home/surfaceData'
import { appWithFiles } from '@/remote_ui/testing'

/**
 * One small layout serves as all the pages of the manifest, since the tests look at what is opened
 * and not at what is drawn.
 */
const shown = { portrait: 'a', landscape: 'a' }
const manifest = { screens: ['a'], pages: { browse: shown, see_all: shown, result: shown } }
const content = {
  lists: {
    thumbnails: { root: 'assets/avatars/', sections: { heroes: { data: { 'hero_1.png': {} } } } },
  },
}

// Registers the tools and their switches, but no menu, editor or entrance. Each test adds those
// itself, so that it can also check the state without them.
beforeEach(() => {
  appWithFiles({
    'assets/rfw/avatars.json': JSON.stringify(manifest),
    'assets/rfw/a.rfwtxt': 'import core.widgets widget root = Center()',
    'assets/rfw/avatars.content.json': JSON.stringify(content),
  })
  appRegistry().add({ tools: photoTools })
  remoteConfig().addDefaults({ is_basic_edits: true, is_facial: true, is_enhance: true, face_blur: true })
})

it('pairs the two large cards on wide screens, at the place of the second', () => {
  // Writes cards that share a row with a plus and separates rows by spaces, so "aiPhoto+aiCreate"
  // is one row of two cards. The second parameter tells whether the screen is wide.
  const names = (...parameters: Parameters<typeof sectionRows>) =>
    sectionRows(...parameters)
      .map((row) => row.join('+'))
      .join(' ')
  expect(names('avatar', false)).toBe('newFeatured aiPhoto aiCreate beauty eraser aiTools autoTools')
  expect(names('avatar', true)).toBe('newFeatured aiPhoto+aiCreate beauty eraser aiTools autoTools')
  expect(names('organic', true)).toBe('autoTools eraser newFeatured beauty aiTools aiCreate+aiPhoto')
})

it('shows an entry once somebody has registered what it opens', () => {
  platform().files.bundled = () => true
  // A tile opens either a tool, given as a string, or a page, given as a list that begins with its
  // id. Wrapping and flattening gives the first name in both cases.
  const tiles = () => [...openTiles(headerTiles), ...openTiles(featuredTiles)].map(({ opens }) => [opens].flat()[0])
  // The collage card can run with a store listing or with a collage editor. False here means that
  // this setup has neither.
  expect([hubOrder('avatar'), tiles(), homeToolGroups(), canRun('collageCard')]).toEqual([[], [], [], false])

  // All editors share one page, so that each has to say that it is there.
  registerPageBuilder('page_editor_init', async () => 'editor')
  registerPageBuilder('page_init_avatars', async () => 'avatars')
  // The editor's page is registered by now, but `edit` is still missing because no photo editor
  // has been announced.
  expect(hubOrder('avatar')).toEqual(['aiPhoto'])
  appRegistry().add({ editors: { photo: async () => 'photo' } })
  expect(hubOrder('avatar')).toEqual(['aiPhoto', 'edit'])
  appRegistry().add({ editors: { collage: async () => 'collage' }, entrances: { vintageCamera: () => {} } })
  expect(hubOrder('avatar')).toEqual(['aiPhoto', 'edit', 'collage', 'vintagecam'])
  expect(canRun('collageCard')).toBe(true)

  // A tool stands in the editor's menu as well, or has a dialog of its own.
  expect(tiles()).toEqual(['page_init_avatars', 'page_init_avatars', 'page_init_avatars'])
  // The photo menu is not registered yet, so the editor does not have the tool, and the tool's own
  // dialog has no entrance either.
  expect(doorOfTool('enhance')).toBeNull()
  appRegistry().add({ entrances: { autoEnhance: () => {} } })
  // With the entrance there, the dialog's door is the answer as long as the editor lacks the tool.
  // Once the menu is added below, the editor takes precedence.
  expect(doorOfTool('enhance')).toBe('autoEnhance')
  appRegistry().add({ menus: { photo: photoMenu } })
  expect(tiles()).toContain('eraser')
  expect(homeToolGroups().map(({ kind }) => kind)).toContain('photoEdit')
})

it('offers motion only when it is switched on', () => {
  appRegistry().add({ entrances: { motionHome: () => {} } })
  // The entrance alone is not enough: `hubOrder` adds the motion button only while `is_motion` is
  // on.
  expect(hubOrder('organic')).toEqual([])
  remoteConfig().addDefaults({ is_motion: true })
  expect(hubOrder('organic')).toEqual(['motion'])
})

it('offers the tools that are switched on, and opens on the group that a person came for', async () => {
  registerPageBuilder('page_editor_init', async () => 'editor')
  appRegistry().add({ editors: { photo: async () => 'photo' }, menus: { photo: photoMenu } })
  const kinds = () => homeToolGroups().map(({ kind }) => kind)
  expect(kinds()).toEqual(['photoEdit', 'photoAiEdit', 'photoBeauty', 'photoAdjust'])
  expect(homeToolGroups()[1]!.tools).toEqual(['enhance', 'outPaint'])
  remoteConfig().addDefaults({ is_basic_edits: false })
  // Without the basic edits no tool is left in the adjust group, and a group without tools
  // disappears as a whole.
  expect(kinds()).not.toContain('photoAdjust')

  const groups = homeToolGroups()
  // The stored variant decides the group: "beauty" selects `photoBeauty`, any other selects
  // `photoEdit`.
  await userPreferences().writeStored('homeOnboarding', 'beauty')
  expect(groups[initialToolGroupIndex(groups)]!.kind).toBe('photoBeauty')
  // The result follows the order of the names, not that of the groups. The unknown "none" is
  // skipped and the repeated name counts once.
  expect(chosenToolGroups(groups, ['photoBeauty', 'none', 'photoEdit', 'photoBeauty']).map(({ kind }) => kind)).toEqual(
    ['photoBeauty', 'photoEdit'],
  )
  // Compares identity: without names the list comes back as it is, not as a copy.
  expect(chosenToolGroups(groups, null)).toBe(groups)
})

it('tells layouts where the page and its lights begin', () => {
  // The insets and glow positions expected below belong to this screen size and safe area, so they
  // have to change together.
  updateScreenMetrics({ width: 390, height: 844, safe: { top: 24, right: 0, bottom: 0, left: 0 } })
  const dataOf = (mode: 'dark' | 'light', texts = {}) =>
    homeSurfaceData({ palette: palettes[mode], locale: 'pt', portrait: true }, texts)
  // With the locale `pt`, `hi` gives "Oi". The text `only` has neither Portuguese nor English, so
  // its key stands in for it.
  const dark = dataOf('dark', { hi: { en: 'Hi', pt: 'Oi' }, only: { de: 'Nur' } })
  expect(dark).toMatchObject({
    topInset: 84,
    funnel: 'organic',
    layout: { glowTop1: 376, glowTop2: 2116 },
    t: { hi: 'Oi', only: 'only' },
    colors: { eraserGradient0: 0x00000821, featuredOverlay0: 0x99000820, quickEditToolBackground: 0xff052755 },
    media: { aiEdit: 'assets/home/videos/ai_edit.mp4' },
    icons: { enhance2: { path: 'assets/icons/enhance2.svg', package: 'gui_editor' } },
  })
  // The first glow begins lower in the light palette, at 602 instead of 376, while the second
  // stays at 2116.
  expect(dataOf('light')).toMatchObject({ layout: { glowTop1: 602, glowTop2: 2116 }, t: {} })
})

it('runs what a layout asks for by name', async () => {
  // Only watches the warnings; they still reach the console.
  const warning = vi.spyOn(console, 'warn')
  const opened: unknown[] = []
  registerPageBuilder('page_init_avatars', async (args) => {
    opened.push(args)
    return 'avatars'
  })
  navigator().replaceAll({ name: 'home', kind: 'page', content: 'home' })

  handleHomeEvent('action', { id: 'avatarsSection', section: 'heroes' })
  // The handler returns nothing to wait for, so the test polls until the page builder has been
  // called.
  await vi.waitFor(() => expect(opened).toEqual([{ avatar_category: 'heroes' }]))
  handleHomeEvent('action', { id: 'avatarsTemplate', ref: 'heroes|nothing.png' })
  await vi.waitFor(() => expect(warning.mock.lastCall?.join(' ')).toContain('unknown ref "heroes|nothing.png"'))
  // An id that is not a string is refused before any lookup and is named in the warning.
  handleHomeEvent('action', { id: 7 })
  expect(warning.mock.lastCall?.join(' ')).toContain('unknown action "7"')
  handleHomeEvent('swipe', {})
  expect(warning.mock.lastCall?.join(' ')).toContain('unhandled event "swipe"')
  // Still the one page from the first event: neither the unknown ref nor the refused events opened
  // another.
  expect(opened).toHaveLength(1)
})

it('starts a feature by its entrance', () => {
  const vintageCamera = vi.fn()
  appRegistry().add({ entrances: { vintageCamera } })
  // The action and the entrance have different names, `vintagecam` and `vintageCamera`; the table
  // of doors connects them. The check follows without waiting, so the entrance has to be called
  // within the event itself.
  handleHomeEvent('action', { id: 'vintagecam' })
  expect(vintageCamera).toHaveBeenCalledOnce()
})
