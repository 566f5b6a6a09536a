/*
 * Runs the avatar pages in a real browser against a fake platform, with the app's own layout files
 * fetched over HTTP. `app` prepares screen, files, account and selected project and must finish
 * before a page is rendered. The tests then tap through the page and judge by the job documents or
 * by what is visible.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { appRegistry } from '@/app/features'
import { Deferred } from '@/app/logging/runner'
import { pageRegistry } from '@/app/routing/pages'
import { AvatarResultsPage } from '@/features/portrait/avatars/AvatarResultsPage'
import { AvatarStudio } from '@/features/portrait/avatars/AvatarStudio'
import { avatarsModule } from '@/features/portrait/module'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { setSelectedProject } from '@/projects/projectFolder'
import { appWithFiles } from '@/remote_ui/testing'

/** The app with its layouts, two styles and a photo, on a screen of this size. */
async function app(width: number, height: number) {
  // The browser's viewport and the fake device's metrics are both set to this size, so that CSS
  // and the code that reads the metrics agree.
  await page.viewport(width, height)
  const load = async (path: string) => [path, await (await fetch(`/${path}`)).text()] as const
  const manifests = await Promise.all(['avatars', 'chips', 'results'].map((key) => load(`assets/rfw/${key}.json`)))
  // Each manifest lists its screens, and one layout file is loaded for each of them.
  const screens = manifests.flatMap(([, text]) => JSON.parse(text).screens as string[])
  const layouts = await Promise.all(screens.map((screen) => load(`assets/rfw/${screen}.rfwtxt`)))
  const style = (name: string) => ({ name, flowId: name.toLowerCase(), creditdata: 20 })
  const thumbnails = {
    root: 'styles/',
    sections: { painted: { data: { 'oil.png': style('Oil'), 'comic.png': style('Comic') } } },
  }
  const content = ['assets/rfw/avatars.content.json', JSON.stringify({ lists: { thumbnails } })]
  const platform = fakePlatform()
  platform.device.metrics.value = { ...platform.device.metrics.value, width, height }
  // Held here and put back after `appWithFiles`, so the platform ends up with the client it
  // started with.
  const { http } = platform
  appWithFiles(Object.fromEntries([...manifests, ...layouts, content]), {}, platform)
  platform.http = http
  appRegistry().add(avatarsModule)
  await platform.cloud.auth.signInAnonymously()
  const { documents } = platform.cloud.server
  // Comes after the sign-in because the document's path contains the user's id.
  documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 1000 })
  // The feature name lets `readAvatarProject` accept this folder, and `face1` becomes the
  // project's mode.
  await platform.files.write('projects/1/config.json', JSON.stringify({ feature: 'avatar', imagetype: 'face1' }))
  await platform.files.write('projects/1/source.png', 'photo')
  await setSelectedProject('projects/1/')
  return documents
}

it('makes the style that it was opened for, and then another one that is tapped', async () => {
  const documents = await app(390, 844)
  await render(
    <div style={{ height: '100vh', display: 'flex', flexDirection: 'column' }}>
      <AvatarResultsPage template="styles/oil.png" />
    </div>,
  )
  const generate = page.getByRole('button', { name: /^Generate/ })
  // Reads the paths anew at each call, which lets `expect.poll` see documents that arrive later.
  const jobs = () => documents.paths().filter((path) => path.startsWith('jobs/'))
  const made = () => JSON.stringify(jobs().map((path) => documents.read(path)))
  await generate.click()
  // Waits for the first job before tapping the other style, so the two orders cannot overlap.
  await expect.poll(made).toContain('oil')
  await page.getByRole('button', { name: 'Comic' }).click()
  await generate.click()
  await expect.poll(made).toContain('comic')
  // The second order adds a job and leaves the first in place.
  expect(jobs()).toHaveLength(2)
})

it('goes on with a style that was tapped before the feature from before has come', async () => {
  await app(1280, 800)
  // Holds the page's builder open until the test completes it, which puts the tap reliably before
  // its arrival.
  const coming = new Deferred<string>()
  const build = vi.fn(() => coming.promise)
  pageRegistry().set('page_faceswap', build)
  await render(
    <div style={{ height: '100vh', display: 'flex', flexDirection: 'column' }}>
      <AvatarStudio avatar_feature_route="page_faceswap" />
    </div>,
  )
  // Without this wait the tap could come before the feature was even asked for, and the race would
  // not be tested.
  await vi.waitFor(() => expect(build).toHaveBeenCalled())
  await page.getByRole('button', { name: 'Comic' }).click()
  const generate = page.getByRole('button', { name: /^Generate/ })
  await expect.element(generate).toBeEnabled()
  coming.complete('Another face')
  // All that follows from it happens at once.
  await new Promise((resolve) => setTimeout(resolve, 50))
  // One button and no text of the late feature: the tapped style has kept its place. The pause
  // before gives that text time to appear, since an immediate check would pass too early.
  expect([generate.elements().length, page.getByText('Another face').elements().length]).toEqual([1, 0])
})
