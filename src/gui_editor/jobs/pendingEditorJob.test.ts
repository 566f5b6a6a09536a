/*
 * Leaves a job running behind a closed editor on a fake platform, then checks what later calls do
 * with its record. Both tests start from the same leftover record and differ in what happens next:
 * a result file appears, or the server fails the job. The order of calls matters, since each one
 * sees the files and the sign-in state left by the one before.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { applyCompletedEditorJob, runWithPendingEditorJob } from '@/gui_editor/jobs/pendingEditorJob'
import type { GenerationJob } from '@/jobs/generationJob'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const project = 'projects/1/'
/**
 * Must match the name that `recordPath` builds, or the checks for a removed record would pass
 * without proving anything.
 */
const record = `${project}pending_editor_job.json`
let platform: ReturnType<typeof fakePlatform<Record<never, never>>>

beforeEach(async () => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  await platform.cloud.auth.signInAnonymously()
})

/** A tool's run that ends while its job goes on, as when the page is closed. */
const leave = () =>
  runWithPendingEditorJob('colorize', project, 4, async (onCreated) => {
    // Needs the sign-in from `beforeEach`; the job document carries this uid as its owner.
    const uid = platform.cloud.auth.user.value!.uid
    platform.cloud.server.documents.patch('jobs/j1', { status: 103, metadata_in: { user_id: uid } })
    await onCreated({ id: 'j1', metadataIn: { output_path: `${project}proc/9.png` } } as unknown as GenerationJob)
    return undefined
  })

it('brings the result of a job that outlived its editor into the project, once', async () => {
  await leave()
  const apply = vi.fn(async () => {})
  await applyCompletedEditorJob(project, apply)
  await platform.cloud.auth.signOut()
  await applyCompletedEditorJob(project, apply)
  expect(apply).not.toHaveBeenCalled()
  // The record names 9.png but the result lies at 9.jpg, so `apply` has to get the path that was
  // found, not the recorded one.
  await platform.files.write(`${project}proc/9.jpg`, 'in colour')
  // Two calls at once must still lead to a single `apply`, as the exact list of calls below
  // demands.
  await Promise.all([applyCompletedEditorJob(project, apply), applyCompletedEditorJob(project, apply)])
  expect(apply.mock.calls).toEqual([
    [
      { jobId: 'j1', outputPath: `${project}proc/9.png`, stackActiveId: 4, feature: 'colorize' },
      `${project}proc/9.jpg`,
    ],
  ])
  expect([record, `${project}proc/9.jpg`].filter((path) => platform.files.has(path))).toEqual([])
})

it('keeps the record of a run that failed on its way, and tells once the backend gave up', async () => {
  await leave()
  expect(platform.files.has(record)).toBe(true)
  platform.cloud.server.failJob('j1', 404, 'unknown_flow')
  await applyCompletedEditorJob(project, async () => {})
  expect(platform.files.has(record)).toBe(false)
  // The dialog may open after the call above has resolved, hence the wait.
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'))
})
