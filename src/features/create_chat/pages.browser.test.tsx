/*
 * Runs the AI create and AI chat pages in a real browser, with the shipped layouts on a fake
 * platform. appOn prepares that platform and has to finish before a page renders; the tests then
 * act through visible roles and texts. The chat tests also sign in, grant credit and write project
 * files first, because the page reads its project from there.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { appRegistry } from '@/app/features'
import { Deferred } from '@/app/logging/runner'
import { AiChatPage } from '@/features/create_chat/chat/AiChatPage'
import { AiCreateInputPage } from '@/features/create_chat/create/AiCreateInputPage'
import { AiCreateResultPage } from '@/features/create_chat/create/AiCreateResultPage'
import { aiChatModule, aiCreateModule } from '@/features/create_chat/module'
import { backgroundJobs, newJobRecord } from '@/jobs/backgroundJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { appWithFiles } from '@/remote_ui/testing'

const portrait = { width: 390, height: 844 }
const landscape = { width: 1280, height: 800 }

/** The app with the layouts that it ships with, on a screen of this size. */
async function appOn(size: typeof portrait) {
  await page.viewport(size.width, size.height)
  const names = ['aicreate', 'aichat', 'results'].map((key) => `assets/rfw/${key}.json`)
  // Answers a pair of path and text, so that Object.fromEntries can turn all the pairs into one
  // map of files.
  const load = async (path: string) => [path, await (await fetch(`/${path}`)).text()] as const
  const manifests = await Promise.all(names.map(load))
  // The manifests have to be read first, since they name the screens: a screen "x" is fetched from
  // assets/rfw/x.rfwtxt.
  const screens = manifests.flatMap(([, text]) => JSON.parse(text).screens as string[])
  const layouts = await Promise.all(screens.map((screen) => load(`assets/rfw/${screen}.rfwtxt`)))
  const platform = fakePlatform()
  platform.device.metrics.value = { ...platform.device.metrics.value, ...size }
  // Remembered here and put back after appWithFiles, so that the pages use the fake platform's own
  // http whatever that call installs.
  const { http } = platform
  appWithFiles(Object.fromEntries([...manifests, ...layouts]), {}, platform)
  platform.http = http
  for (const module of [aiCreateModule, aiChatModule]) appRegistry().add(module)
  return platform
}

const stage = { height: '100vh', display: 'flex', flexDirection: 'column' } as const

it.each([
  ['input', portrait, AiCreateInputPage],
  ['input', landscape, AiCreateInputPage],
  ['result', portrait, AiCreateResultPage],
  ['result', landscape, AiCreateResultPage],
])('%s of AI create offers its button on %o', async (_name, size, Page) => {
  await appOn(size)
  await render(
    <div style={stage}>
      <Page />
    </div>,
  )
  await page.getByRole('textbox').first().fill('A fox')
  // Matches the start of the label, so text after the word does not matter.
  await expect.element(page.getByRole('button', { name: /^Create/ })).toBeEnabled()
})

it('says on the page of AI create that the first picture is on its way', async () => {
  await appOn(portrait)
  const expectedEnd = new Date(Date.now() + 30_000)
  await render(
    <div style={stage}>
      <AiCreateInputPage />
    </div>,
  )
  const job = newJobRecord('one', 'imageGenerate', 'projects/1/proc/1.png', { expectedEnd, onDevice: true })
  // Tracked after the render, so the page has to notice a job that begins while it is already
  // open.
  await backgroundJobs().track(job)
  await expect.element(page.getByText('Making your picture…')).toBeVisible()
})

it.each([portrait, landscape])('talks about a photo on %o', async (size) => {
  const platform = await appOn(size)
  await platform.cloud.auth.signInAnonymously()
  const { documents, finishJob } = platform.cloud.server
  // The credit document is filed under the user's uid, which is why the sign-in comes first.
  documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 100 })
  const canvas = new OffscreenCanvas(40, 40)
  canvas.getContext('2d')!.fillRect(0, 0, 40, 40)
  const photo = await canvas.convertToBlob()
  await platform.files.write('projects/1/source_0.png', photo)
  await platform.files.write('projects/1/config.json', '{"feature":"aiChatEdit"}')
  await render(
    <div style={stage}>
      <AiChatPage project="projects/1/" />
    </div>,
  )
  await page.getByRole('textbox').fill('Make it blue')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect.element(page.getByText('Working on your photo…')).toBeVisible()
  // The test does not know the job's id beforehand, so it polls until a document appears. The id
  // is the rest of the path: "jobs/abc" gives "abc" for finishJob.
  const jobPath = () => documents.paths().find((path) => path.startsWith('jobs/'))
  await expect.poll(jobPath).toBeDefined()
  finishJob(jobPath()!.slice('jobs/'.length), photo, 'png')
  await expect.element(page.getByText('Here you go!')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Save' })).toBeVisible()
})

it('sends what was just picked along, however quickly', async () => {
  const platform = await appOn(portrait)
  await platform.cloud.auth.signInAnonymously()
  const { documents } = platform.cloud.server
  documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 100 })
  const canvas = new OffscreenCanvas(40, 40)
  canvas.getContext('2d')!.fillRect(0, 0, 40, 40)
  const photo = await canvas.convertToBlob()
  for (const path of ['projects/1/source_0.png', 'projects/1/proc/1.png', 'picked/hat.png'])
    await platform.files.write(path, photo)
  await platform.files.write('projects/1/config.json', '{"feature":"aiChatEdit"}')
  await render(
    <div style={stage}>
      <AiChatPage project="projects/1/" />
    </div>,
  )
  await page.getByRole('textbox').fill('Put this hat on')
  // Holds back the size of the picked picture until complete is called, so that Send is pressed
  // while the page is still looking at the pick.
  const looking = new Deferred()
  // Bound before the spy takes its place; looked up inside the mock, size would be the mock itself
  // and call itself without end.
  const size = platform.codec.size.bind(platform.codec)
  const look = vi.spyOn(platform.codec, 'size').mockImplementation(async (file) => {
    if (file === 'picked/hat.png') await looking.promise
    return size(file)
  })
  platform.picker.answers.push(['picked/hat.png'])
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  // Makes sure the page has begun to look at the pick before Send is pressed; otherwise the test
  // could miss the moment it is about.
  await vi.waitFor(() => expect(look).toHaveBeenCalledWith('picked/hat.png'))
  // Not awaited here, because the click may not finish while the pick is held back, and the line
  // that releases it would never be reached. The race gives it at most 500 ms before the release.
  const sending = page.getByRole('button', { name: 'Send' }).click()
  await Promise.race([sending, new Promise((resolve) => setTimeout(resolve, 500))])
  looking.complete()
  await sending
  await expect.poll(() => documents.paths().some((path) => path.startsWith('jobs/'))).toBe(true)
  // The picked file lies in the project's own chat input, which shows that it went along with the
  // message.
  expect(platform.files.has('projects/1/chatinput/0/input_0.png')).toBe(true)
})
