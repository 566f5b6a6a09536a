/*
 * Runs the project list in a real browser, from the rendered navigator down to a fake platform's
 * files. Each test starts from one project with a source and two results, opens the list through
 * the navigator and then acts by button names as a person would. What is checked is the visible
 * page, together with the files or the answer that the screen leaves behind.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import { openEngine } from '@/engine/openEngine'
import { NavigatorView } from '@/gui_widgets/NavigatorView'
import { showProjectsScreen } from '@/media/projects/ProjectsScreen'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { createProject, listProjectsByFeature } from '@/projects/projectFolder'

async function picture(color: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(64, 48)
  const context = canvas.getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, 64, 48)
  return canvas.convertToBlob()
}

let folder: string

beforeEach(async () => {
  const own = fakePlatform()
  setEnvironment(new AppEnvironment(own, openEngine(own.files)))
  folder = await createProject({ feature: 'avatar', imagetype: 'face1', name: 'Lake' })
  // The folder already ends in a slash, so this gives `source.png`, `proc/1.png` and `proc/2.png`.
  // Each write is awaited, so all three exist before a test opens the list.
  for (const [name, color] of Object.entries({ source: 'red', 'proc/1': 'green', 'proc/2': 'blue' }))
    await platform().files.write(`${folder}${name}.png`, await picture(color))
  navigator().push({ name: 'home', kind: 'page', content: null })
})

/**
 * Gives a promise for the person's answer. Tests that go on to click don't wait for it first; the
 * last one awaits it after Cancel.
 */
const open = () =>
  showProjectsScreen({
    title: 'Avatars',
    featureKind: 'avatar',
    listProjects: () => listProjectsByFeature(new Set(['avatar'])),
    showClear: true,
    showNames: true,
  })

test('a version is looked at, deleted alone, and its project stays', async () => {
  const screen = await render(<NavigatorView />)
  void open()
  await userEvent.click(screen.getByRole('button', { name: 'Lake' }))
  await userEvent.click(screen.getByRole('button', { name: 'Version 2' }))
  await userEvent.click(screen.getByRole('button', { name: 'Delete' }))
  // The screen has a Delete button of its own, so the one that confirms is looked up inside the
  // topmost dialog.
  await userEvent.click(screen.getByRole('dialog').last().getByRole('button', { name: 'Delete' }))
  await expect.element(screen.getByRole('button', { name: 'Version 2' })).not.toBeInTheDocument()
  // Of the two results one is left, so the deletion reached the files and not just the page.
  expect(platform().files.list(`${folder}proc`)).toHaveLength(1)
})

test('a project that another window works on stays, and the person is told why', async () => {
  const screen = await render(<NavigatorView />)
  void open()
  // The confirmed deletion now fails with `busy`, which has to end in a message while the row
  // stays.
  vi.spyOn(platform().files, 'remove').mockRejectedValue(new PlatformError('busy', 'In use'))
  await userEvent.click(screen.getByRole('button', { name: 'Lake' }))
  await userEvent.click(screen.getByRole('button', { name: 'Delete' }))
  await userEvent.click(screen.getByRole('dialog').last().getByRole('button', { name: 'Delete' }))
  await expect.element(screen.getByText('open in another window')).toBeVisible()
  await expect.element(screen.getByRole('button', { name: 'Lake' })).toBeInTheDocument()
})

test('what happens to the files elsewhere shows at once', async () => {
  const screen = await render(<NavigatorView />)
  const answer = open()
  await expect.element(screen.getByRole('button', { name: 'Lake' })).toBeVisible()
  // Goes straight to the files, past the screen, so the row can vanish only if the list notices
  // changes by itself.
  await platform().files.remove(folder)
  await expect.element(screen.getByRole('button', { name: 'Lake' })).not.toBeInTheDocument()
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect(await answer).toBeUndefined()
})
