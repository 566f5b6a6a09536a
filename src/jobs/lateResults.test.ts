/*
 * Follows what lateResult says of one output path while the job behind it starts, ends or gets
 * lost. startLateJob submits the job on a fake platform, the test then acts as the backend, and
 * the state is asked for repeatedly until it settles. What separates the cases is whether the job
 * certainly never began or may exist although its answer was lost.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { lateResult, startLateJob } from '@/jobs/lateResults'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
const outputPath = 'projects/1/proc/5.png'

function restart(): void {
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  appRegistry().add({ tools: [{ kind: 'enhance', route: '/flow/run' }] })
}

beforeEach(async () => {
  platform = fakePlatform()
  restart()
  await platform.cloud.auth.signInAnonymously()
  // A note may lie beside its result.
  await platform.files.write('projects/1/proc/5.json', '{}')
})

/**
 * Finds the only job of the test by its document, and throws before one has been submitted.
 */
const job = () => {
  const { documents } = platform.cloud.server
  return documents
    .paths()
    .find((path) => path.startsWith('jobs/'))!
    .slice('jobs/'.length)
}
const finish = () => platform.cloud.server.finishJob(job(), new Blob(['picture']), 'webp')
const state = async () => (await lateResult(outputPath)).state

it.each<[string, () => unknown, string]>([
  ['its job runs', () => {}, 'coming'],
  ['the app was opened anew, before it looks for its jobs', restart, 'coming'],
  ['the backend has made it', finish, 'there'],
  ['the backend has refused', () => platform.cloud.server.failJob(job(), 500), 'none'],
  [
    'it was made, and cannot be fetched',
    () => {
      // Set after the job has started, so only the later writing of the result fails.
      vi.spyOn(platform.files, 'write').mockRejectedValue(new PlatformError('no-space', 'full'))
      finish()
    },
    'unfetched',
  ],
])('a result, when %s', async (_when, happens, expected) => {
  await startLateJob('enhance', { outputPath })
  happens()
  await vi.waitFor(async () => expect(await state()).toBe(expected))
})

it('is on its way while its job is being sent, and once the answer to that was lost', async () => {
  const { documents } = platform.cloud
  const add = documents.add.bind(documents)
  vi.spyOn(documents, 'add').mockImplementation(async (...job) => {
    // Asked before the server has the job, so the answer can only come from what the device has
    // noted itself.
    expect(await state()).toBe('coming')
    await add(...job)
    throw new PlatformError('unavailable', 'lost')
  })
  // Null instead of an error: whether the job exists is not known yet, and it is found afterwards
  // without a restart.
  expect(await startLateJob('enhance', { outputPath })).toBeNull()
  await vi.waitFor(() => expect(backgroundJobs().jobs).toHaveLength(1))
  finish()
  await vi.waitFor(async () => expect(await state()).toBe('there'))
})

it('does not come when its job never began, also when that shows only later', async () => {
  vi.spyOn(platform.cloud.documents, 'add').mockRejectedValue(new PlatformError('permission-denied', 'no'))
  // A refusal is certain, so it is thrown, and nothing is expected any more.
  await expect(startLateJob('enhance', { outputPath })).rejects.toThrow()
  expect(await state()).toBe('none')

  // Here nothing reaches the server, yet the error looks like a lost answer. The start does not
  // throw; the state becomes "none" later, and listeners are told.
  vi.spyOn(platform.cloud.documents, 'add').mockRejectedValue(new PlatformError('unavailable', 'lost'))
  const told = vi.fn()
  backgroundJobs().listen(told)
  await startLateJob('enhance', { outputPath })
  await vi.waitFor(async () => expect([told.mock.calls.length > 0, await state()]).toEqual([true, 'none']))
})
