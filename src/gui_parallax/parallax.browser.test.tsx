import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { ParallaxPage } from '@/gui_parallax/ParallaxPage'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { projectOf } from '@/projects/projectFolder'

it('keeps all tries with a photo in one project, also those that were given up', async () => {
  const platform = fakePlatform()
  const { auth } = platform.cloud
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add({ tools: [{ kind: 'parallax', route: '/image/parallax' }] })
  await auth.signInAnonymously()
  const canvas = new OffscreenCanvas(20, 10)
  canvas.getContext('2d')!.fillRect(0, 0, 20, 10)
  await platform.files.write('picked/photo.png', await canvas.convertToBlob())
  await render(
    <div style={{ display: 'flex', height: 800 }}>
      <ParallaxPage />
    </div>,
  )
  platform.picker.answers.push(['picked/photo.png'])
  await page.getByRole('button', { name: 'Your Photo' }).click()

  const projects: (string | null)[] = []
  for (const way of ['Up', 'Nearer']) {
    await page.getByRole('button', { name: way, exact: true }).click()
    await page.getByRole('button', { name: 'Generate' }).click()
    await vi.waitFor(() => expect(backgroundJobs().jobs).toHaveLength(1))
    projects.push(projectOf(backgroundJobs().jobs[0]!.outputPath))
    await page.getByRole('button', { name: 'Cancel' }).click()
    await vi.waitFor(() => expect(backgroundJobs().jobs).toHaveLength(0))
  }
  expect(projects[0]).toBeTruthy()
  expect(projects[1]).toBe(projects[0])
})
