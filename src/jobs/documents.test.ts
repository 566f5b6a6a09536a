/*
 * Checks on a fake platform that a watch on a job survives a change of account without reporting
 * the job as missing in between.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { watchJobDocument } from '@/jobs/documents'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>

beforeEach(async () => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  await platform.cloud.auth.signInAnonymously()
})

it('follows a job into the account that its person signs in to', async () => {
  const { auth, documents, server } = platform.cloud
  const owned = (uid: string) => ({ status: 103, metadata_in: { user_id: uid } })
  const id = await documents.add('jobs', { status: 0, metadata_in: { user_id: auth.user.value!.uid } })
  const seen: (number | undefined)[] = []
  const stop = watchJobDocument(
    id,
    (job) => seen.push(job?.status),
    (error) => expect(error).toBeUndefined(),
  )
  // The first snapshot must arrive before the account changes, or the watch could be replaced
  // before it reports 0.
  await vi.waitFor(() => expect(seen).toEqual([0]))
  await auth.createAccount('ana@example.com', 'Sunny-day!1')
  // Leaves time for a wrong null to show up: the document still names the old owner, which the new
  // watch holds back for 30 seconds.
  await new Promise((resolve) => setTimeout(resolve, 10))
  expect(seen).toEqual([0])
  server.documents.patch(`jobs/${id}`, owned(auth.user.value!.uid))
  await vi.waitFor(() => expect(seen).toEqual([0, 103]))
  stop()
})
