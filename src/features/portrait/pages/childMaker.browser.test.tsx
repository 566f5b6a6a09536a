/*
 * Mounts the child page on a fake platform and checks that a result stays hidden once one of its
 * parents was replaced. Two parents are picked and a job starts; the first parent changes while
 * the job is open, and only then does the fake server finish it. The output file must arrive while
 * shown stays null.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { ChildMaker } from '@/features/portrait/pages/ChildMaker'
import type { ShownResult } from '@/generate/usePortraitRun'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

it('never shows the child of two parents beside others', async () => {
  const platform = fakePlatform()
  const session = {
    // Answers the whole photo as its only face, so each picked file leads to a picture of its own.
    cropFaces: async (photo: string, prefix: string) => {
      await platform.files.copy(photo, `${prefix}0.png`)
      return [{ path: `${prefix}0.png`, bounds: { x: 0, y: 0, width: 10, height: 10 } }]
    },
    setBase: async () => ({ width: 10, height: 10 }),
    close: async () => {},
  }
  setEnvironment(new AppEnvironment(platform, { vision: { openSession: () => session } } as unknown as Engine))
  appRegistry().add({ tools: [{ kind: 'coupleChild', route: '/flow/run' }] })
  await platform.cloud.auth.signInAnonymously()
  // The option keys are the flow's words for the choices on the page. The page starts with 'boy',
  // so this run uses 'male'.
  const flow = {
    flowId: 'child',
    credit: 0,
    options: { male: 'a boy', female: 'a girl' },
    steps: [{ prompt: '{prompt}' }],
  }
  const flows = JSON.stringify({ couplechild: { flowTemplate: flow } })
  await platform.files.write('packages/gui_editor/assets/flows/config.json', flows)
  // Tan and sienna are the parents of the job; olive later replaces the first.
  for (const color of ['tan', 'sienna', 'olive']) {
    const canvas = new OffscreenCanvas(10, 10)
    const context = canvas.getContext('2d')!
    context.fillStyle = color
    context.fillRect(0, 0, 10, 10)
    await platform.files.write(`picked/${color}.png`, await canvas.convertToBlob())
  }
  const shown: ShownResult = new ValueNotifier<string | null>(null)
  await render(
    <div style={{ display: 'flex', height: 800 }}>
      <ChildMaker shown={shown} />
    </div>,
  )
  const parents = page.getByRole('button', { name: /parent/i })
  // Places count from 0 here, while the page numbers its parents 1 and 2.
  const pick = async (slot: number, color: string) => {
    const pictureOf = () => parents.nth(slot).element().querySelector('img')?.src
    const before = pictureOf()
    // The answer has to be queued before the tap that asks for it.
    platform.picker.answers.push([`picked/${color}.png`])
    await parents.nth(slot).click()
    // Until then another tap counts as nothing.
    await vi.waitFor(() => expect([before, undefined]).not.toContain(pictureOf()))
  }
  await pick(0, 'tan')
  await pick(1, 'sienna')
  await page.getByRole('button', { name: 'Generate' }).click()
  await vi.waitFor(() => expect(backgroundJobs().jobs).toHaveLength(1))
  const [job] = backgroundJobs().jobs
  await pick(0, 'olive')
  // The first job is still open here, and the new pair must be ready to generate all the same.
  await expect.element(page.getByRole('button', { name: 'Generate' })).toBeEnabled()
  platform.cloud.server.finishJob(job!.id, new Blob(['child']), 'png')
  // A job that has left the list counts as 'taken', so both a new status and a removed job end the
  // wait.
  await vi.waitFor(() => expect(backgroundJobs().job(job!.id)?.status ?? 'taken').not.toBe('processing'))
  await vi.waitFor(() => expect(platform.files.has(job!.outputPath)).toBe(true))
  // Null is also the value at the start, so this check tells something only after the output has
  // been written.
  expect(shown.value).toBeNull()
})
