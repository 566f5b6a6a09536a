/*
 * Mounts three tiles over one shared list of pictures and counts how often sample sources are
 * opened and closed. The opener is wrapped in a spy but still calls the real one, so frames are
 * really drawn while the calls are recorded. The steps need their order: first the broken tile
 * gives up, then motion is awaited, then stillness, and the unmounting comes last because closing
 * follows from it.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { MediaItem } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import { openMovingSamples } from '@/engine/film/moving/sampleClient'
import { MovingTile } from '@/gui_editor_video/panels/MovingTile'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

const folder = 'packages/gui_editor_video/assets'
const item = (filePath: string) => ({ filePath, metadata: { defaultDurationSec: 0.4 } }) as MediaItem

/** What a tile shows, as one number. */
function shownBy(canvas: HTMLCanvasElement): number {
  // Shrunk to 64 pixels, a picture becomes the sum of 256 bytes, alpha included. Different
  // pictures may share a sum, so only a changed sum proves anything.
  const copy = new OffscreenCanvas(8, 8).getContext('2d')!
  copy.drawImage(canvas, 0, 0, 8, 8)
  return copy.getImageData(0, 0, 8, 8).data.reduce((sum, value) => sum + value, 0)
}

it('plays tiles over the pictures with one worker, and holds them still for people who want no motion', async () => {
  const platform = fakePlatform()
  const reducedMotion = new ValueNotifier(false)
  const open = vi.fn((...args: Parameters<typeof openMovingSamples>) => {
    const samples = openMovingSamples(...args)
    return { ...samples, close: vi.fn(samples.close) }
  })
  const device = { ...platform.device, reducedMotion }
  setEnvironment(new AppEnvironment({ ...platform, device }, { openMovingSamples: open } as unknown as Engine))
  const picture = (light: number) =>
    createImageBitmap(new ImageData(new Uint8ClampedArray(64 * 96 * 4).fill(light), 64))
  const pictures = [await picture(255), await picture(110)]

  const { container, unmount } = await render(
    <div style={{ display: 'flex', inlineSize: 240, blockSize: 80 }}>
      <MovingTile kind="transition" item={item(`${folder}/video_transitions/glsl/fade.glsl`)} pictures={pictures} />
      <MovingTile kind="end" item={item(`${folder}/animations/glsl/out_shrink.glsl`)} pictures={pictures} />
      <MovingTile kind="effect" item={item(`${folder}/effects/glsl/nowhere.glsl`)} pictures={pictures} />
    </div>,
  )
  await expect.element(page.getByText('Missing')).toBeVisible()
  // Queried after the text has shown: by then the broken tile has swapped its canvas for the
  // message.
  const tiles = [...container.querySelectorAll('canvas')]
  for (const tile of tiles) {
    const seen = new Set<number>()
    // A blank canvas and one frame give only two sums, so a third proves that the picture goes on
    // changing.
    await expect.poll(() => seen.add(shownBy(tile)).size).toBeGreaterThan(2)
  }

  reducedMotion.value = true
  // A busy machine may still have a picture or two on their way.
  await expect
    .poll(async () => {
      const before = tiles.map(shownBy)
      await new Promise((resolve) => setTimeout(resolve, 300))
      return tiles.map(shownBy).every((shown, at) => shown === before[at])
    })
    .toBe(true)

  await unmount()
  // Tiles close their samples in a microtask after the last user has left, hence the awaited
  // unmount before these counts.
  expect(open).toHaveBeenCalledOnce()
  expect(open.mock.results[0]!.value.close).toHaveBeenCalledOnce()
})
