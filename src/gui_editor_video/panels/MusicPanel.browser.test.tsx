/*
 * Plays through a load that fails only after something else has been chosen. One piece of music
 * hangs on a promise that the test fails by hand, the other loads at once, so the order of events
 * does not hang on timing. What counts in the end is the list of sounds in the film that is shown.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { Deferred } from '@/app/logging/runner'
import type { Engine } from '@/engine/engine'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { Panel } from '@/gui_editor_video/panels/MusicPanel'
import { FilmContext } from '@/gui_editor_video/session/useFilm'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'

test('music that cannot be loaded takes back itself, and nothing that was chosen since, be it with two quick taps', async () => {
  const platform = fakePlatform()
  const engine = { openThumb: async () => null, readSoundLevels: async () => ({ values: new Uint8Array(), peak: 0 }) }
  setEnvironment(new AppEnvironment(platform, engine as unknown as Engine))
  const named = (name: string) => ({ name: { en: name }, attachments: [`${name}.m4a`], defaultDurationSec: 9 })
  const list = { All: { data: { 'far.webp': named('Far'), 'near.webp': named('Near') } } }
  await platform.files.write('packages/gui_editor_video/assets/music/config.json', JSON.stringify(list))
  const far = new Deferred<Blob>()
  // Bound before the spy takes its place; looked up later, the fallback would call the mock again
  // without end.
  const blob = platform.files.blob.bind(platform.files)
  vi.spyOn(platform.files, 'blob').mockImplementation((path) => {
    if (path.endsWith('Far.m4a')) return far.promise
    return path.endsWith('Near.m4a') ? Promise.resolve(new Blob()) : blob(path)
  })
  const film = withClips(emptyFilm(), [{ sourceWidth: 640, sourceHeight: 360, fps: 30, durationSec: 5 }])
  const session = await openedFilm(film, fakePlayer())
  session.begin('addAudio')
  await render(
    <FilmContext value={session}>
      <Panel />
    </FilmContext>,
  )
  const shown = () => session.shown.value.audioClips.map(({ label }) => label)
  await page.getByRole('button', { name: 'Far' }).click()
  // Both clicks choose the same piece, and still it may be in the film only once.
  await page.getByRole('button', { name: 'Near' }).dblClick()
  // By now the shown film is no longer the one that the first tap made, so this failure must leave
  // it alone.
  far.fail(new Error('Out of reach'))
  // All that follows from it happens at once.
  await new Promise((resolve) => setTimeout(resolve))
  expect(shown()).toEqual(['Near'])
})
