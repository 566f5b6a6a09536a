/*
 * Checks with counting mocks that the searches for people run only when needed, are kept once they
 * succeed and run again after a failure.
 */
import { expect, test, vi } from 'vitest'
import type { VisionModels } from '@/engine/vision/models'
import { peopleIn } from '@/engine/vision/people'
import type { Face } from '@/engine/vision/seen'

const picture = { width: 4, height: 4, data: new Uint8ClampedArray(64) }

test('looks for nothing twice, for nothing that nobody needs, and again for what it was kept from finding', async () => {
  const findFaces = vi.fn(async (): Promise<Face[]> => [])
  const findPerson = vi.fn(async () => new Uint8ClampedArray(16).fill(255))
  // Only the first call fails; later ones return the full mask.
  findPerson.mockRejectedValueOnce(new Error('stopped'))
  const seen = vi.fn()
  const people = peopleIn(picture, { findFaces, findPerson } as unknown as VisionModels)
  await expect(people.heads()).rejects.toThrow('stopped')

  // Nobody shows a face: then there is nobody to tell apart, and the slow model is not asked.
  expect(await people.apart(seen, vi.fn())).toEqual({ people: [], nobody: new Uint8ClampedArray(16) })
  expect(await people.heads()).toEqual([])
  // The faces were found at the first attempt and kept. The person search ran twice, once failing
  // and once for good, although three calls needed it.
  expect([findFaces, findPerson, seen].map((search) => search.mock.calls.length)).toEqual([1, 2, 0])
})
