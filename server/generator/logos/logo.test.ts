/*
 * Draws whole logos through logoOf and compares their png bytes as base64, so a change in a single
 * pixel counts as a different logo.
 */
import { logoOf } from '@server/generator/logos/logo'
import { pngBytes } from '@server/generator/pixels/picture'
import { expect, test } from 'vitest'

const order = {
  description: 'A bakery in the old town',
  keywords: [],
  style: 'minimal flat logo',
  name: '',
  version: 0,
}
const drawnFor = async (changes: Partial<typeof order>) => {
  const { picture, fits } = await logoOf({ ...order, ...changes })
  return { fits, bytes: Buffer.from(await pngBytes(picture)).toString('base64') }
}

test('a logo shows what is described, its name in any script, and changes with each version', async () => {
  const plain = await drawnFor({})
  expect(plain.fits).toBe(true)
  // The same order must give the same bytes, which holds only while all chance comes from the
  // seed.
  expect((await drawnFor({})).bytes).toBe(plain.bytes)
  const others = await Promise.all(
    [
      { version: 1 },
      { name: 'Kruste' },
      { name: 'Fish & <b>Chips</b>' },
      { name: 'Хлеб и соль' },
      { style: 'round badge logo', name: 'Хлеб' },
    ].map(drawnFor),
  )
  // The plain logo is in the set too, hence one more than the others.
  expect(new Set([plain, ...others].map(({ bytes }) => bytes)).size).toBe(others.length + 1)
  expect((await drawnFor({ description: 'Qwx zzt' })).fits).toBe(false)
})
