/*
 * Runs the shot editor hook in a browser on a fake platform with a stub engine, and takes a photo
 * of 20 by 10 pixels through two commits. The first is held open at its write while the next tool
 * starts, which shows that the crop holds before its file does. The second meets a failing write,
 * after which the tool and the tried values have to be back.
 */
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { Deferred } from '@/app/logging/runner'
import type { Engine } from '@/engine/engine'
import { useShotEditor } from '@/funnel_vintagecam/edit/useShotEditor'
import { addGalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const cropRect = { left: 0.1, top: 0, right: 1, bottom: 1 }

test('whoever opens the next tool before a change is written keeps both; one that cannot be written opens again', async () => {
  const platform = fakePlatform()
  const engine = { vision: { glance: async () => [] }, developPhoto: async () => new Blob() }
  setEnvironment(new AppEnvironment(platform, engine as unknown as Engine))
  await platform.files.write('packages/funnel_vintagecam/assets/cameras/config.json', '{"photo":[],"video":[]}')
  const canvas = new OffscreenCanvas(20, 10)
  canvas.getContext('2d')!.fillRect(0, 0, 20, 10)
  await platform.files.write('picked/photo.png', await canvas.convertToBlob())
  const item = await addGalleryItem({ path: 'picked/photo.png', kind: 'photo' })
  const { result, act } = await renderHook(() => useShotEditor(item))
  // Opening sets the edit stack too, so edits begin once the shot is there.
  await vi.waitFor(() => expect(result.current.shot).not.toBeNull())
  // Bound before the spy takes its place; the mock would otherwise call itself.
  const write = platform.files.write.bind(platform.files)
  const writing = new Deferred()
  const written = vi.spyOn(platform.files, 'write').mockImplementation(async (path, data) => {
    if (path.endsWith('edits.json')) await writing.promise
    return write(path, data)
  })

  await act(() => result.current.selectTool('crop'))
  await act(() => result.current.update({ cropRect }))
  let committing: Promise<unknown> = Promise.resolve()
  // The promise is kept aside instead of returned: act would wait for a write that waits for
  // writing.complete().
  await act(() => {
    committing = result.current.commit(result.current.working)
  })
  await act(() => result.current.selectTool('adjust'))
  await act(() => result.current.update({ brightness: 0.2 }))
  expect(result.current.working).toMatchObject({ cropRect, brightness: 0.2 })
  writing.complete()
  await act(() => committing)
  expect([result.current.tool, result.current.working]).toMatchObject(['adjust', { cropRect, brightness: 0.2 }])

  written.mockRejectedValue(new PlatformError('no-space', 'The disk is full'))
  await act(() => result.current.commit(result.current.working))
  expect([result.current.tool, result.current.working.brightness, result.current.hasChanged]).toEqual([
    'adjust',
    0.2,
    true,
  ])
})
