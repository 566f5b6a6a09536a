/*
 * Runs the face functions against a fake platform and one scripted vision session, installed as
 * the environment before each test. The session object is shared, so its recorded calls are
 * cleared each time.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { cropAllFaces } from '@/media/faces/faceCrops'
import { cutOutSubject } from '@/media/faces/subjectCutout'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'

/**
 * A square face at the corner. In the 100 by 100 photo that `setBase` reports, sides of 10 and 30
 * cover 0.01 and 0.09 of the area.
 */
const face = (side: number) => ({ box: { x: 0, y: 0, width: side, height: side } })
const rough = {} as ImageBitmap
const session = {
  setBase: async () => ({ width: 100, height: 100 }),
  faces: vi.fn(async () => [face(10), face(30)]),
  cutOutRoughly: async () => true,
  cutOutSubject: vi.fn(async () => true),
  output: async () => rough,
  saveOutput: vi.fn(async () => {}),
  cropFaces: vi.fn(),
  close: vi.fn(async () => {}),
}

beforeEach(() => {
  vi.clearAllMocks()
  setEnvironment(new AppEnvironment(fakePlatform(), { vision: { openSession: () => session } } as unknown as Engine))
})

test('a photo is cut out when one face is large enough and something stands out; a rough one shows in any case', async () => {
  const onRough = vi.fn()
  // The larger face's 0.09 falls short of 0.1 here but passes the 0.05 asked for below.
  expect(await cutOutSubject('a.jpg', 'out.png', { leastFaceShare: 0.1, onRough })).toBe(false)
  // Holds for one call only, so the last cut-out gets the default answer true again and is saved.
  session.cutOutSubject.mockResolvedValueOnce(false)
  expect(await cutOutSubject('a.jpg', 'out.png', { leastFaceShare: 0.05 })).toBe(false)
  expect(session.saveOutput).not.toHaveBeenCalled()
  // Only the first call passed `onRough`, and that call answered false: the rough picture is
  // handed over even when the photo is turned down.
  expect(onRough).toHaveBeenCalledExactlyOnceWith(rough)
  expect(await cutOutSubject('a.jpg', 'out.png', { leastFaceShare: 0.05 })).toBe(true)
  expect(session.saveOutput).toHaveBeenCalledExactlyOnceWith('out.png')
})

test('a photo that nobody can read is a failure, not one without faces, and leaves nothing open', async () => {
  const unreadable = new PlatformError('bad-media', 'No picture')
  session.cropFaces.mockRejectedValue(unreadable)
  session.close.mockRejectedValueOnce(new Error('The engine could not be started'))
  await expect(cropAllFaces('a.jpg', 'tmp/')).rejects.toBe(unreadable)
  expect(session.close).toHaveBeenCalledOnce()
})
