import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { ToolDialog } from '@/features/portrait/quick_tools/ToolDialog'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { projectOf } from '@/projects/projectFolder'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
let photo: Blob
const jobPath = () => platform.cloud.server.documents.paths().find((path) => path.startsWith('jobs/'))
const dialog = (project?: string) => (
  <ToolDialog
    tool="restoreOld"
    title="Restore"
    eventKey="restore"
    projectFeature="aiFilters"
    resultFeature="aiFilters"
    project={project}
  />
)

beforeEach(async () => {
  platform = fakePlatform()
  const { auth, server } = platform.cloud
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add({ tools: [{ kind: 'restoreOld', route: '/flow/run' }] })
  await auth.signInAnonymously()
  server.documents.patch(`userCredit/${auth.user.value!.uid}`, { pro_gift: 100 })
  const canvas = new OffscreenCanvas(20, 10)
  canvas.getContext('2d')!.fillRect(0, 0, 20, 10)
  photo = await canvas.convertToBlob()
  await platform.files.write('picked/old.png', photo)
  platform.picker.answers.push(['picked/old.png'])
})

async function begin() {
  const screen = await render(dialog())
  await page.getByRole('button', { name: 'Add photo' }).click()
  await page.getByRole('button', { name: 'Generate' }).click()
  await vi.waitFor(() => expect(jobPath()).toBeDefined())
  return screen
}

it('finds the result of a tool that was closed while it ran', async () => {
  const { server } = platform.cloud
  const first = await begin()
  await first.unmount()

  const job = server.documents.read(jobPath()!)!
  const project = projectOf((job.metadata_in as { output_path: string }).output_path)!
  await render(dialog(project))
  await expect.element(page.getByRole('button', { name: 'Download' })).not.toBeInTheDocument()
  server.finishJob(jobPath()!.slice('jobs/'.length), photo, 'png')
  await expect.element(page.getByRole('button', { name: 'Download' })).toBeVisible()
})

it('ends the job of a tool that is cancelled, and can begin again', async () => {
  const call = vi.spyOn(platform.cloud, 'call')
  await begin()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await vi.waitFor(() => expect(call).toHaveBeenCalledWith('job_cancel', { id: jobPath()!.slice('jobs/'.length) }))
  await vi.waitFor(() => expect(platform.files.list('projects')).toEqual([]))
  await expect.element(page.getByRole('button', { name: 'Generate' })).toBeEnabled()
})
