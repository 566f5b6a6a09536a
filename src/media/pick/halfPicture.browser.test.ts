/*
 * Checks in a real browser codec that a picture file with its end missing is refused as soon as it
 * is made showable.
 */
import { expect, it } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { makeShowable } from '@/media/pick/convertImage'
import { openCodec } from '@/platform/browser/codec'
import { fakePlatform } from '@/platform/fake/fakePlatform'

it.each(['image/jpeg', 'image/png'])(
  'refuses a half-downloaded %s when it is picked, not after it was paid for',
  async (type) => {
    const platform = fakePlatform()
    setEnvironment(new AppEnvironment({ ...platform, codec: openCodec(platform.files) }, {} as Engine))
    const canvas = new OffscreenCanvas(300, 300)
    const context = canvas.getContext('2d')!
    // Squares scattered over the full width give the encoder detail to store.
    for (let at = 0; at < 300; at++) context.fillRect(at, (at * 37) % 300, 5, 5)
    const whole = await canvas.convertToBlob({ type })
    const path = `picked/1/photo.${type.slice('image/'.length)}`
    await platform.files.write(path, whole)
    expect(await makeShowable(path)).toBe(path)
    // The first 70 percent of the bytes stay, with the header among them, so reading type or size
    // alone would not reveal the damage.
    await platform.files.write(path, whole.slice(0, whole.size * 0.7, type))
    await expect(makeShowable(path)).rejects.toThrow()
  },
)
