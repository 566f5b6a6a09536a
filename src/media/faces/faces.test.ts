import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { cropAllFaces } from '@/media/faces/faceCrops'
import { cutOutPeople } from '@/media/faces/personCutout'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const face = (side: number) => ({ box: { x: 0, y: 0, width: side, height: side } })
const session = {
  setBase: async () => ({ width: 100, height: 100 }),
  faces: vi.fn(async () => [face(10), face(30)]),
  cutOutPeople: async () => {},
  saveOutput: vi.fn(async () => {}),
  cropFaces: vi.fn(),
  close: vi.fn(async () => {}),
}

beforeEach(() => {
  vi.clearAllMocks()
  setEnvironment(new AppEnvironment(fakePlatform(), { vision: { openSession: () => session } } as unknown as Engine))
})

test('people are cut out when one face is large enough', async () => {
  expect(await cutOutPeople('a.jpg', 'out.png', 0.1)).toBe(false)
  expect(session.saveOutput).not.toHaveBeenCalled()
  expect(await cutOutPeople('a.jpg', 'out.png', 0.05)).toBe(true)
  expect(session.saveOutput).toHaveBeenCalledExactlyOnceWith('out.png')
})

test('a photo that nobody can read is a failure, not one without faces, and leaves nothing open', async () => {
  const unreadable = new PlatformError('bad-media', 'No picture')
  session.cropFaces.mockRejectedValue(unreadable)
  session.close.mockRejectedValueOnce(new Error('The engine could not be started'))
  await expect(cropAllFaces('a.jpg', 'tmp/')).rejects.toBe(unreadable)
  expect(session.close).toHaveBeenCalledOnce()
})
