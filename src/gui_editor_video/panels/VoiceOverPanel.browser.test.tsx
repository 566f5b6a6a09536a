/*
 * Checks that a refusal of the microphone that comes late leaves the tool alone that was begun
 * meanwhile. The answer is held back in a Deferred, so the panel can be unmounted and another tool
 * begun before it arrives.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { Deferred } from '@/app/logging/runner'
import type { Engine } from '@/engine/engine'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { Panel } from '@/gui_editor_video/panels/VoiceOverPanel'
import { FilmContext } from '@/gui_editor_video/session/useFilm'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import type { PermissionStatus } from '@/platform/permissions'

test('a microphone that is refused late closes no other tool', async () => {
  const platform = fakePlatform()
  const answer = new Deferred<PermissionStatus>()
  // The panel asks as it mounts and waits until the answer is completed below.
  platform.permissions.request = () => answer.promise
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  const session = await openedFilm(emptyFilm(), fakePlayer())
  session.begin('voiceOver')
  const { unmount } = await render(
    <FilmContext value={session}>
      <Panel />
    </FilmContext>,
  )
  session.begin('addText')
  await unmount()
  // This is the one status on which the panel would abort the session; with another the test would
  // prove nothing.
  answer.complete('permanentlyDenied')
  // All that follows from it happens at once.
  await new Promise((resolve) => setTimeout(resolve))
  expect(session.state.value.tool?.kind).toBe('addText')
})
