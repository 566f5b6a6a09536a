/*
 * Drives the tool dialog in a real browser against a fake platform, from picking a photo to the
 * download button. Before each test a new platform gets a signed-in user with credits, one photo
 * and one waiting answer of the picker. The tests then play the backend themselves: they finish a
 * job, let it fail, or check that it was cancelled. They find the job through its document on the
 * fake server, so they have to wait until the dialog has made one.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { ToolDialog } from '@/features/portrait/quick_tools/ToolDialog'
import type { QuickTool } from '@/features/portrait/quick_tools/toolJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { projectOf } from '@/projects/projectFolder'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
let photo: Blob
/**
 * Undefined until a job has begun. The server is new for each test, so the first match is the job
 * of the running test.
 */
const jobPath = () => platform.cloud.server.documents.paths().find((path) => path.startsWith('jobs/'))
const dialog = (project?: string, tool: QuickTool = 'restoreOld') => (
  <ToolDialog
    tool={tool}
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
  // The credit document is named by the user's id, so the sign-in has to come before it.
  server.documents.patch(`userCredit/${auth.user.value!.uid}`, { pro_gift: 100 })
  const canvas = new OffscreenCanvas(20, 10)
  canvas.getContext('2d')!.fillRect(0, 0, 20, 10)
  photo = await canvas.convertToBlob()
  await platform.files.write('picked/old.png', photo)
  // One answer serves one pick, and it names the file written just above.
  platform.picker.answers.push(['picked/old.png'])
})

/**
 * Leaves the dialog with a job on the server that is not finished, since nothing but a test ends
 * it.
 */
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
  // The closed dialog hands nothing over, so the project is read from the path where the job is to
  // put its result.
  const project = projectOf((job.metadata_in as { output_path: string }).output_path)!
  await render(dialog(project))
  // Proves that the reopened dialog still waits, so that the button seen below comes from the job
  // finished in between.
  await expect.element(page.getByRole('button', { name: 'Download' })).not.toBeInTheDocument()
  // The server wants the bare id: 'jobs/abc' becomes 'abc'.
  server.finishJob(jobPath()!.slice('jobs/'.length), photo, 'png')
  await expect.element(page.getByRole('button', { name: 'Download' })).toBeVisible()
})

it('ends the job of a tool that is cancelled, and can begin again', async () => {
  const call = vi.spyOn(platform.cloud, 'call')
  await begin()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await vi.waitFor(() => expect(call).toHaveBeenCalledWith('job_cancel', { id: jobPath()!.slice('jobs/'.length) }))
  // Cancelling also takes the project's files away. It happens some time after the tap, hence the
  // wait.
  await vi.waitFor(() => expect(platform.files.list('projects')).toEqual([]))
  await expect.element(page.getByRole('button', { name: 'Generate' })).toBeEnabled()
})

it('cuts a photo out on the device when the backend fails, and shows a rough cut-out before', async () => {
  const small = await createImageBitmap(photo)
  const vision = {
    readyToCut: async () => {},
    setBase: async () => ({ width: 20, height: 10 }),
    // With no face found, the share of 0.05 that the device asks for is not reached, so a job
    // begins first.
    faces: async () => [],
    cutOutRoughly: async () => true,
    output: async () => small,
    cutOutSubject: async () => true,
    saveOutput: (path: string) => platform.files.write(path, photo),
    close: async () => {},
  }
  // Replaces the engine but keeps the platform, with its user, credits and waiting photo.
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: () => vision } } as unknown as Engine))
  appRegistry().add({ tools: [{ kind: 'backgroundImage', route: '/flow/run' }] })
  const screen = await render(dialog(undefined, 'backgroundImage'))
  await page.getByRole('button', { name: 'Add photo' }).click()
  await page.getByRole('button', { name: 'Generate' }).click()
  await vi.waitFor(() => expect(jobPath()).toBeDefined())
  // The rough cut-out is the 20 pixel wide bitmap from `output`, and it shows while the job still
  // runs.
  expect(screen.container.querySelector('canvas')?.width).toBe(20)
  // From here a result can come from the device alone, as the job has ended with an error.
  platform.cloud.server.documents.patch(jobPath()!, { status: 500, error_code: 'internal' })
  await expect.element(page.getByRole('button', { name: 'Download' })).toBeVisible()
})
