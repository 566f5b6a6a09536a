import { expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { appRegistry } from '@/app/features'
import { AvatarResultsPage } from '@/features/portrait/avatars/AvatarResultsPage'
import { avatarsModule } from '@/features/portrait/module'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { setSelectedProject } from '@/projects/projectFolder'
import { appWithFiles } from '@/remote_ui/testing'

it('makes the style that it was opened for, and then another one that is tapped', async () => {
  await page.viewport(390, 844)
  const load = async (path: string) => [path, await (await fetch(`/${path}`)).text()] as const
  const manifests = await Promise.all(['avatars', 'chips', 'results'].map((key) => load(`assets/rfw/${key}.json`)))
  const screens = manifests.flatMap(([, text]) => JSON.parse(text).screens as string[])
  const layouts = await Promise.all(screens.map((screen) => load(`assets/rfw/${screen}.rfwtxt`)))
  const style = (name: string) => ({ name, flowId: name.toLowerCase(), creditdata: 20 })
  const thumbnails = {
    root: 'styles/',
    sections: { painted: { data: { 'oil.png': style('Oil'), 'comic.png': style('Comic') } } },
  }
  const content = ['assets/rfw/avatars.content.json', JSON.stringify({ lists: { thumbnails } })]
  const platform = fakePlatform()
  platform.device.metrics.value = { ...platform.device.metrics.value, width: 390, height: 844 }
  const { http } = platform
  appWithFiles(Object.fromEntries([...manifests, ...layouts, content]), {}, platform)
  platform.http = http
  appRegistry().add(avatarsModule)
  await platform.cloud.auth.signInAnonymously()
  const { documents } = platform.cloud.server
  documents.patch(`userCredit/${platform.cloud.auth.user.value!.uid}`, { pro_gift: 1000 })
  await platform.files.write('projects/1/config.json', JSON.stringify({ feature: 'avatar', imagetype: 'face1' }))
  await platform.files.write('projects/1/source.png', 'photo')
  await setSelectedProject('projects/1/')

  await render(
    <div style={{ height: '100vh', display: 'flex', flexDirection: 'column' }}>
      <AvatarResultsPage template="styles/oil.png" />
    </div>,
  )
  const generate = page.getByRole('button', { name: /^Generate/ })
  const jobs = () => documents.paths().filter((path) => path.startsWith('jobs/'))
  const made = () => JSON.stringify(jobs().map((path) => documents.read(path)))
  await generate.click()
  await expect.poll(made).toContain('oil')
  await page.getByRole('button', { name: 'Comic' }).click()
  await generate.click()
  await expect.poll(made).toContain('comic')
  expect(jobs()).toHaveLength(2)
})
