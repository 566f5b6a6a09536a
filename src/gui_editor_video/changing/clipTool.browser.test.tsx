/*
 * Drives the prompt panel in a real browser through one long story: typing, choosing the seconds,
 * taking a saved prompt, applying, exporting meanwhile and cancelling. The session connects the
 * steps, as it holds the draft, the chosen range and the running job while panels come and go. The
 * steps build on each other, so the job that is cancelled at the end is the one that made the
 * export ask first.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { savedPrompts } from '@/gui_editor_video/changing/savedPrompts'
import { ExportSheet } from '@/gui_editor_video/export/ExportSheet'
import { exportOf } from '@/gui_editor_video/export/exportFilm'
import { setSpeed } from '@/gui_editor_video/film/edits/speed'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { Panel } from '@/gui_editor_video/panels/ClipPromptPanel'
import { FilmContext } from '@/gui_editor_video/session/useFilm'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'

test('of a long clip one chooses the seconds that a sentence changes, and the panel follows the job', async () => {
  const platform = fakePlatform()
  const writeFilm: Engine['writeFilm'] = (_film, _folder, path) => platform.files.write(path, 'film')
  setEnvironment(new AppEnvironment(platform, { writeFilm, openThumb: async () => null } as unknown as Engine))
  appRegistry().add({ tools: [{ kind: 'aiVideoEdit', price: 120, videoRoute: '/flow/run' }] })
  await platform.cloud.auth.signInAnonymously()
  const { documents } = platform.cloud.server
  documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 1000 })
  // Needs the environment set above, since it is stored in the fake platform's files, and it has
  // to be there before the panel lists the saved prompts.
  await savedPrompts().addSavedPrompt('snow falls')

  const clips = withClips(emptyFilm(), [{ sourceWidth: 1920, sourceHeight: 1080, fps: 30, durationSec: 20 }])
  const session = await openedFilm(setSpeed(clips, 'clip_0', 2), fakePlayer())
  session.selected.value = 'clip_0'
  // The clip lasts 10 seconds in the film at double speed, so second 3 gives the 0.3 at which the
  // chosen range is expected to begin.
  session.seek(3)
  session.begin('aiEditFree', { alone: 'clip_0' })
  const panel = (
    <FilmContext value={session}>
      <Panel />
    </FilmContext>
  )
  const { unmount } = await render(panel)
  await page.getByRole('textbox').fill('leaves fall')
  // The panel is gone completely here. The text comes back because the draft is kept for the
  // session and not in the component.
  await unmount()
  await render(panel)
  await expect.element(page.getByRole('textbox')).toHaveValue('leaves fall')
  // Eight seconds of the file are four of a film that runs twice as fast.
  await expect.poll(() => session.range.value).toEqual({ from: 0.3, to: expect.closeTo(0.7) })
  ;(page.getByRole('slider').last().element() as HTMLElement).focus()
  await userEvent.keyboard('{End}{PageUp}')
  // The range has moved but not changed its length: 0.4 to 0.8 of the clip are seconds 8 to 16 of
  // its file.
  await expect.poll(() => session.range.value).toEqual({ from: expect.closeTo(0.4), to: expect.closeTo(0.8) })

  await page.getByRole('tab', { name: 'Your Prompts' }).click()
  await page.getByRole('button', { name: 'snow falls' }).click()
  await page.getByRole('button', { name: 'Use Prompt' }).click()
  await expect.element(page.getByRole('textbox')).toHaveValue('snow falls')
  await page.getByRole('button', { name: /^Apply/ }).click()
  await expect.element(page.getByText('Changing the clip')).toBeVisible()
  const [job] = documents.paths().filter((path) => path.startsWith('jobs/'))
  expect(documents.read(job!)!.metadata_in).toMatchObject({ creditdata: 160, steps: [{ prompt: 'snow falls' }] })

  // Who exports now may not know that the clip will look different.
  await render(<ExportSheet session={session} result={false} />)
  await page.getByRole('button', { name: 'Export' }).click()
  await expect.poll(() => navigator().top?.kind).toBe('dialog')
  // True closes the question without exporting, and only false lets the export go on. Swapping the
  // two would start an export while the clip is still being changed.
  navigator().pop(true)
  expect(exportOf(session.folder)).toBeUndefined()
  await page.getByRole('button', { name: 'Export' }).click()
  await expect.poll(() => navigator().top?.kind).toBe('dialog')
  navigator().pop(false)
  await expect.poll(() => exportOf(session.folder)?.status).toBe('completed')

  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.element(page.getByRole('textbox')).toBeVisible()
  // Cancelling has to reach the server's job as well, not just bring back the text field, so its
  // document is read once more.
  expect(documents.read(job!)!.status).toBe(499)
})
