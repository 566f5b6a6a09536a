/*
 * Checks that cancelling `openForPage` makes it return null at once, and that a session whose
 * opening finishes afterwards is still closed.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { busyStep } from '@/gui_widgets/popups/runWithBusyIndicator'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { openForPage } from '@/projects/projectPage'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

it('lets go of a project that opens only after the person has cancelled', async () => {
  const session = { close: vi.fn(async () => {}) }
  let open = (_: typeof session) => {}
  const opening = openForPage(() => new Promise<typeof session>((resolve) => (open = resolve)))
  busyStep().value!.cancel()
  expect(await opening).toBeNull()
  open(session)
  // The close runs in promise callbacks after `openForPage` has returned, so the assertion is
  // retried until they have run.
  await vi.waitFor(() => expect(session.close).toHaveBeenCalledOnce())
})
