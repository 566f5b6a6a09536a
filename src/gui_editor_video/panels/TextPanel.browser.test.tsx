/*
 * Drives the text panel against a real film session with a fake player and a small catalogue. Each
 * test begins a tool, types or taps in the panel, and ends the tool by confirming or aborting. The
 * shown film is checked for what is being tried, and the kept film for what remains, so the moment
 * at which each is read matters.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import type { Engine } from '@/engine/engine'
import { addCaptions } from '@/gui_editor_video/film/edits/captions'
import { addText } from '@/gui_editor_video/film/edits/texts'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { Panel } from '@/gui_editor_video/panels/TextPanel'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { FilmContext } from '@/gui_editor_video/session/useFilm'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const moving = 'packages/gui_editor_video/assets/lottie_texts'
/**
 * The first entry is the look that a new text gets. The film's own text uses the second one, so a
 * change of look can be told apart.
 */
const catalogue = { all: { data: { 'pop.json': { name: { en: 'Pop' }, aspectRatio: 4 }, 'neon.json': {} } } }
const fonts = { clear: { data: { 'Anton.ttf': { name: { en: 'Anton' }, attachments: ['font:Anton'] } } } }

let session: FilmSession

/** A film of 5 s with a text. */
beforeEach(async () => {
  const platform = fakePlatform()
  const engine = { openThumb: async () => null, openMovingSamples: () => ({ at: async () => null, close() {} }) }
  setEnvironment(new AppEnvironment(platform, engine as unknown as Engine))
  const json = (content: object) => new TextEncoder().encode(JSON.stringify(content))
  await platform.files.write(`${moving}/config.json`, json(catalogue))
  await platform.files.write('packages/gui_editor/assets/text_overlay/config.json', json(fonts))
  const clips = withClips(emptyFilm(), [{ sourceWidth: 1080, sourceHeight: 1920, fps: 30, durationSec: 5 }])
  const film = addText(clips, { assetPath: `${moving}/neon.json`, customText: 'Hello' }, 4, 0)
  session = await openedFilm(film, fakePlayer())
})

/** The panel is there as long as its tool is open. */
async function open(kind: JobKind) {
  // Begun before the panel is rendered and ended before it is unmounted, so the panel never stands
  // without its tool.
  session.begin(kind)
  const { unmount } = await render(
    <FilmContext value={session}>
      <Panel />
    </FilmContext>,
  )
  const field = page.getByRole('textbox')
  // The field appears only once the catalogue has loaded; until then there is a progress ring.
  await expect.element(field).toBeVisible()
  return {
    field,
    async end(how: 'confirm' | 'abort') {
      await session[how]()
      await unmount()
    },
  }
}
/**
 * Reads the kept film, so a text that is merely previewed does not count.
 */
const texts = () => session.kept.textClips.map(({ text }) => text)

test('a new text shows with every letter; one without words is none', async () => {
  session.seek(5)
  const { field, end } = await open('addText')
  await field.fill('Hi')
  // The second text is the new one. At the playhead's 5 s nothing of it would be seen, so its 3 s
  // run from 2 to 5.
  const [, shown] = session.shown.value.textClips
  // At the end of a film it would lie on black.
  expect(shown).toMatchObject({
    startSec: 2,
    durationSec: 3,
    text: { customText: 'Hi', assetPath: `${moving}/pop.json` },
  })
  // Still one: typing only previews, and confirming is what keeps the text.
  expect(texts()).toHaveLength(1)
  await end('confirm')
  expect(texts()).toHaveLength(2)
  expect(session.selected.value).toBe(shown!.clipId)

  session.seek(1)
  const again = await open('addText')
  await again.field.fill('Here')
  // Away from the end the playhead stays where it was, and the text being written is the selected
  // one.
  expect([session.playhead.value, session.written.value]).toEqual([1, session.selected.value])
  // Blanks alone count as no words, so confirming drops the text although it had some before.
  await again.field.fill('  ')
  await again.end('confirm')
  expect(texts()).toHaveLength(2)
})

test('whoever cancels keeps the words and nothing else', async () => {
  session.selected.value = session.kept.textClips[0]!.clipId
  const { field, end } = await open('editText')
  await expect.element(field).toHaveValue('Hello')
  await field.fill('Goodbye')
  await page.getByRole('button', { name: 'Pop' }).click()
  await page.getByRole('button', { name: 'Right' }).click()
  await page.getByRole('tab', { name: 'clear' }).click()
  await page.getByRole('button', { name: 'Anton' }).click()
  // Right is stored as 1, not 2, which means the middle.
  const changed = { assetPath: `${moving}/pop.json`, customText: 'Goodbye', fontFamily: 'Anton', justify: 1 }
  expect(session.shown.value.textClips[0]!.text).toEqual(changed)
  await end('abort')
  // The typed words survive, while the look, the font and the alignment go back to what they were.
  expect(texts()).toEqual([{ assetPath: `${moving}/neon.json`, customText: 'Goodbye' }])
  expect([session.playhead.value, session.written.value]).toEqual([0, session.selected.value])
})

test('undo takes back what was tried, also in the panel', async () => {
  const { field, end } = await open('addText')
  await field.fill('Oops')
  // Undo acts on the session and not on the field, so the field has to empty itself by following
  // the film.
  session.step(-1)
  await expect.element(field).toHaveValue('')
  await end('confirm')
  expect(texts()).toHaveLength(1)
})

test('of captions the words under the playhead change, and the look of all', async () => {
  // The first line runs from 0 to 2 s and the second from 2 to 4 s, so the playhead at 3 s is on
  // the second.
  const lines = ['one', 'two'].map((text, at) => ({ text, startSec: at * 2, endSec: at * 2 + 2 }))
  session.change((film) => addCaptions(film, film, lines, { assetPath: `${moving}/neon.json` }, 4))
  // A function, because the kept film is another one after each edit. The film also has a plain
  // text, so the captions are found by their cues.
  const captions = () => session.kept.textClips.find(({ captionCues }) => captionCues)
  session.selected.value = captions()!.clipId
  session.seek(3)
  const { field, end } = await open('editText')
  await expect.element(field).toHaveValue('two')
  await field.fill('zwei')
  await page.getByRole('button', { name: 'Pop' }).click()
  await end('confirm')
  // The words change in one cue only, while the look belongs to the whole clip.
  expect(captions()).toMatchObject({
    text: { assetPath: `${moving}/pop.json` },
    captionCues: [{ text: 'one' }, { text: 'zwei' }],
  })

  const again = await open('editText')
  await again.field.fill('')
  await again.end('confirm')
  // An emptied cue is removed and not kept blank: the match also compares the length of the list.
  expect(captions()!.captionCues).toMatchObject([{ text: 'one' }])
})
