/*
 * Plays the video filter page in a real browser, with the shipped layouts on a fake platform. The
 * test picks a style without a clip, then selects two projects with clips of different length and
 * follows the price on the button. The last part starts a job, checks what was charged and cancels
 * it. The steps build on each other: the style picked at the start stays in use, and the job takes
 * the clip selected last.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { appRegistry } from '@/app/features'
import { aiVideoFilterModule } from '@/features/ai_video/module'
import { VideoFilterResultPage } from '@/features/ai_video/VideoFilterPage'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { setSelectedProject } from '@/projects/projectFolder'
import { appWithFiles } from '@/remote_ui/testing'

const portrait = { width: 390, height: 844 }

/** The app with the layouts that it ships with, and one look for clips. */
async function app() {
  await page.viewport(portrait.width, portrait.height)
  const load = async (path: string) => [path, await (await fetch(`/${path}`)).text()] as const
  // The manifests come first because their `screens` name the layout files to fetch next.
  const manifests = await Promise.all(
    ['aivideofilter', 'chips', 'results'].map((key) => load(`assets/rfw/${key}.json`)),
  )
  const screens = manifests.flatMap(([, text]) => JSON.parse(text).screens as string[])
  const layouts = await Promise.all(screens.map((screen) => load(`assets/rfw/${screen}.rfwtxt`)))
  // A single style at 10 credits per second, so each expected price is ten times the length of the
  // clip.
  const styles = { root: 'looks/', sections: { all: { data: { 'noir.mp4': { name: 'Noir', creditPerSec: 10 } } } } }
  const content = ['assets/rfw/aivideofilter.content.json', JSON.stringify({ lists: { styles } })]
  const platform = fakePlatform()
  platform.device.metrics.value = { ...platform.device.metrics.value, ...portrait }
  // Held here and put back after `appWithFiles`, so the platform ends up with the http it was made
  // with.
  const { http } = platform
  appWithFiles(Object.fromEntries([...manifests, ...layouts, content]), {}, platform)
  platform.http = http
  appRegistry().add(aiVideoFilterModule)
  await platform.cloud.auth.signInAnonymously()
  return platform
}

it('names the price of the clip at hand and takes just that, and begins with a clip where there is none', async () => {
  const platform = await app()
  const { documents } = platform.cloud.server
  documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 1000 })
  const pick = vi.spyOn(platform.picker, 'video')
  await render(
    <div style={{ height: '100vh', display: 'flex', flexDirection: 'column' }}>
      <VideoFilterResultPage />
    </div>,
  )
  const generate = page.getByRole('button', { name: /^Generate/ })
  // No style is picked yet, so there is nothing to generate.
  await expect.element(generate).toBeDisabled()
  await page.getByRole('button', { name: 'Noir' }).click()
  // The anchors demand the bare word: without a clip there is no length and so no price.
  await expect.element(generate).toHaveTextContent(/^Generate$/)
  await generate.click()
  // With no clip in the project, the tap must lead to the video picker.
  await vi.waitFor(() => expect(pick).toHaveBeenCalled())

  // 4 seconds must show "Generate40" and 7.5 seconds "Generate75", so the price has to follow the
  // selected project.
  for (const [folder, seconds] of [
    ['projects/1/', 4],
    ['projects/2/', 7.5],
  ] as const) {
    const config = { feature: 'aiVideoFilter', inputtype: 'video', durationsec: seconds }
    await platform.files.write(`${folder}config.json`, JSON.stringify(config))
    await platform.files.write(`${folder}source.mp4`, 'clip')
    await setSelectedProject(folder)
    await expect.element(generate).toHaveTextContent(`Generate${seconds * 10}`)
  }
  // While it works its words are gone.
  const button = generate.element()
  // The locator finds the button by its words, so the element was taken before this tap removes
  // them.
  await generate.click()
  // The page does not hand out the id of the job, so it is found by its path.
  const job = () => documents.paths().find((path) => path.startsWith('jobs/'))
  await expect.poll(job).toBeDefined()
  // The second project is still selected: 7.5 × 10 = 75.
  expect(documents.read(job()!)!.metadata_in).toMatchObject({ creditdata: 75, video_seconds: 7.5 })
  // The same once more is a tap too many, until the person gives it up.
  await expect.element(button).toHaveAttribute('aria-busy')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.element(button).not.toHaveAttribute('aria-busy')
})
