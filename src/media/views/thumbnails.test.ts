/*
 * Checks that a thumbnail does not keep the look of a photo that was replaced while the thumbnail
 * was being made.
 */
import { expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { thumbnails } from '@/media/views/thumbnails'
import { fakePlatform } from '@/platform/fake/fakePlatform'

it('shows a photo as it is now, also when it changed while its small copy was made', async () => {
  const { codec, files, ...others } = fakePlatform()
  setEnvironment(new AppEnvironment({ codec, files, ...others }, {} as Engine))
  const write = async (value: number) =>
    files.write('a.png', await codec.encode({ width: 1, height: 1, data: new Uint8ClampedArray(4).fill(value) }, 'png'))
  await write(1)
  const { decode } = codec
  // The file changes after the old pixels were read but before they are returned. The change marks
  // the running work as outdated, so its loop reads the photo again, this time through the real
  // decode, as the replacement serves one call only.
  vi.spyOn(codec, 'decode').mockImplementationOnce(async (...photo) => {
    const old = await decode(...photo)
    await write(2)
    return old
  })
  const url = await thumbnails().load('a.png', 'small')
  expect(codec.pixels(await codec.decode(await (await fetch(url!)).blob())).data[0]).toBe(2)
})
