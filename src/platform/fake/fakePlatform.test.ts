/*
 * Runs the shared files contract against the in-memory platform and checks its file addresses,
 * queued picker answers and picture codec.
 */
import { describe, expect, it } from 'vitest'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { filesContract } from '@/platform/filesContract'

describe('files in memory', () => {
  filesContract(async () => fakePlatform().files)

  it('gives no address that is gone by then', async () => {
    const { files } = fakePlatform()
    await files.write('cover.png', 'old')
    // Awaited only further down, so that takeIn() runs while the address is still pending.
    const url = files.url('cover.png')
    // Another tab has written it meanwhile.
    files.takeIn([{ path: 'cover.png', entry: files.entry('cover.png') }])
    expect(await (await fetch(await url)).text()).toBe('old')
  })
})

it('hands out what a test queued, and real pictures', async () => {
  const { cameras, codec, picker } = fakePlatform()
  const [lens] = await cameras.lenses()
  const photo = await (await cameras.open(lens!, false)).takePhoto()
  // media(1) asks for one picture, so 'never.jpg' must not come out; the gallery then finds
  // nothing queued and gives null.
  picker.answers.push([photo, 'never.jpg'])
  expect([await picker.media(1), await picker.photo('gallery')]).toEqual([[photo], null])
  expect(await codec.size(photo)).toEqual({ width: 64, height: 48, type: 'image/jpeg', frames: 1 })
  const { data } = codec.pixels(await codec.decode(photo, { width: 8, height: 6 }))
  // 8 × 6 pixels of 4 bytes make 192; index 3 is the first pixel's alpha, fully opaque.
  expect([data.length, data[3]]).toEqual([192, 255])
})
