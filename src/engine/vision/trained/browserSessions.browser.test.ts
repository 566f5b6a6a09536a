/*
 * Loads the real runtime and a model through browserSessions and lets lightOf run it on a plain
 * grey picture.
 */
import { expect, test } from 'vitest'
import { browserSessions } from '@/engine/vision/trained/browserSessions'
import { lightOf } from '@/engine/vision/trained/light'

test('the browser runs a model with files that the app serves itself', async () => {
  const data = new Uint8ClampedArray(64 * 64 * 4).fill(40)
  const { matrices } = await lightOf({ width: 64, height: 64, data }, browserSessions)
  expect(matrices).toHaveLength(128 * 128 * 12)
  expect(matrices.every(Number.isFinite)).toBe(true)
  // The page's resource timings name what it fetched, so a file from another origin would show
  // here.
  expect(performance.getEntriesByType('resource').every(({ name }) => new URL(name).origin === location.origin)).toBe(
    true,
  )
})
