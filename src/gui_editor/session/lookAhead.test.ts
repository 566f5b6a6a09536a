/*
 * Runs lookAhead against a fake platform and a stubbed session, counting how often the session is
 * asked.
 */
import { expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { lookAhead } from '@/gui_editor/session/lookAhead'
import { fakePlatform } from '@/platform/fake/fakePlatform'

// `isOpen` answers false, so the study of touched things is never reached and the single call
// expected is the one preparing faces.
it.each([false, true])('fetches nothing ahead where data is to be saved: %s', async (saves) => {
  const platform = fakePlatform()
  platform.device.savesData = () => saves
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  const ask = vi.fn(async () => {})
  await lookAhead({ ask } as unknown as EditSession, () => false)
  expect(ask).toHaveBeenCalledTimes(saves ? 0 : 1)
})
