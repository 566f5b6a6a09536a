/*
 * Drives the page in a browser, on a fake platform and server, to check which project each video
 * lands in. One helper chooses a movement, generates, and then either cancels the job or lets the
 * server finish it.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { ParallaxPage } from '@/gui_parallax/ParallaxPage'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { projectOf, projectResults } from '@/projects/projectFolder'

it('gives each video a project of its own; a try that was given up leaves its project to the next one', async () => {
  const platform = fakePlatform()
  const { auth, server } = platform.cloud
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add({ tools: [{ kind: 'parallax', route: '/image/parallax' }] })
  await auth.signInAnonymously()
  const canvas = new OffscreenCanvas(20, 10)
  canvas.getContext('2d')!.fillRect(0, 0, 20, 10)
  await platform.files.write('picked/photo.png', await canvas.convertToBlob())
  // The page reads projectDir only when it is mounted, so the key makes a new page for another
  // folder.
  const opened = (projectDir?: string) => (
    <div key={projectDir} style={{ display: 'flex', height: 800 }}>
      <ParallaxPage projectDir={projectDir} />
    </div>
  )
  const { rerender } = await render(opened())
  platform.picker.answers.push(['picked/photo.png'])
  await page.getByRole('button', { name: 'Your Photo' }).click()

  const generate = async (way: string, isGivenUp = false) => {
    await page.getByRole('button', { name: way, exact: true }).click()
    await page.getByRole('button', { name: 'Generate' }).click()
    await vi.waitFor(() => expect(backgroundJobs().jobs).toHaveLength(1))
    const [job] = backgroundJobs().jobs
    if (isGivenUp) await page.getByRole('button', { name: 'Cancel' }).click()
    else server.finishJob(job!.id, new Blob(['video']), 'mp4')
    // The page takes what it has asked for.
    await vi.waitFor(() => expect(backgroundJobs().jobs).toHaveLength(0))
    // The job has left the list by now, but the constant still holds it and its output path.
    return projectOf(job!.outputPath)!
  }
  const first = await generate('Up', true)
  // The cancelled try left no video, so its project is taken up again, even for another movement.
  expect(await generate('Nearer')).toBe(first)
  const second = await generate('Up')
  await rerender(opened(first))
  // The reopened page remembers nothing of the earlier visit, and the first project already holds
  // a video, so the same movement gets a third project.
  const third = await generate('Up')
  expect(new Set([first, second, third]).size).toBe(3)
  // The first project had two tries but holds one video.
  expect([first, second, third].map((project) => projectResults(project).length)).toEqual([1, 1, 1])
})
