/*
 * Taps through the picker in a browser, on a fake platform whose downloads stay open until the
 * test answers them by name. That makes it possible to let a later tap overtake an earlier one.
 * The steps build on each other: the calls that `picked` has counted go on from one step to the
 * next, and so do the files already written.
 */
import { expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { StickerPicker } from '@/editing/stickers/StickerPicker'
import type { Engine } from '@/engine/engine'
import { NoticeHost } from '@/gui_widgets/popups/NoticeHost'
import { fakePlatform } from '@/platform/fake/fakePlatform'

/**
 * The name at the end of `url` is also the key under which the test answers the download.
 */
const found = (name: string) => ({
  path: `stickers/giphy/${name}.gif`,
  label: name,
  ratio: 2,
  url: `https://stickers.test/${name}.gif`,
})

it('brings a found sticker to the device; only what was tapped last counts, also when it fails', async () => {
  const answers = new Map<string, (status: number) => void>()
  const platform = fakePlatform({
    http: (url: string) =>
      new Promise<{ status: number; headers: Headers; body: Uint8Array }>((resolve) =>
        answers.set(url.replace(/^.*\/|\.gif$/g, ''), (status) =>
          resolve({ status, headers: new Headers(), body: new Uint8Array([1]) }),
        ),
      ),
  })
  const call = vi.fn(async () => ({ stickers: ['Slow', 'Quick', 'Broken'].map(found) }))
  platform.cloud.call = call as unknown as typeof platform.cloud.call
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  // The tab "emoji" merely refers to "sun.webp"; the name comes from the entry in "all".
  const config = { all: { data: { 'sun.webp': { name: { en: 'Sun' } } } }, emoji: { data: { 'sun.webp': {} } } }
  await platform.files.write('packages/gui_editor_video/assets/stickers/config.json', JSON.stringify(config))
  const picked = vi.fn()
  const picker = (onPick: typeof picked) => (
    <>
      <StickerPicker chosen={null} onPick={onPick} />
      <NoticeHost />
    </>
  )
  const { rerender } = await render(picker(picked))
  await page.getByRole('button', { name: 'Sun' }).click()
  await expect.poll(() => picked.mock.lastCall?.[0].label).toBe('Sun')

  await page.getByRole('button', { name: 'Search stickers' }).click()
  await page.getByRole('searchbox').fill('ball')
  await page.getByRole('button', { name: 'Slow' }).click()
  await page.getByRole('button', { name: 'Quick' }).click()
  // Slow fails after Quick was tapped, so it may neither be picked nor raise the alert that is
  // looked for below.
  answers.get('Slow')!(500)
  answers.get('Quick')!(200)
  await expect.poll(() => picked.mock.lastCall?.[0].label).toBe('Quick')
  expect(platform.files.has('stickers/giphy/Quick.gif')).toBe(true)
  expect(call).toHaveBeenCalledExactlyOnceWith('sticker_search', { word: 'ball', language: 'en' })
  expect(page.getByRole('alert').elements()).toHaveLength(0)

  await page.getByRole('button', { name: 'Broken' }).click()
  answers.get('Broken')!(404)
  await expect.element(page.getByRole('alert')).toBeVisible()
  // Sun and Quick; the broken one has added no call.
  expect(picked).toHaveBeenCalledTimes(2)

  // Whoever has moved the others while it came finds them where they are.
  const pickedNow = vi.fn()
  // The answer 500 left no file behind, so this tap asks for Slow again.
  await page.getByRole('button', { name: 'Slow' }).click()
  await rerender(picker(pickedNow))
  answers.get('Slow')!(200)
  // Counts both callbacks, so a call to the outdated one ends the wait too and then fails the next
  // line, rather than running into a timeout.
  await vi.waitFor(() => expect(picked.mock.calls.length + pickedNow.mock.calls.length).toBe(3))
  expect(pickedNow).toHaveBeenCalledOnce()
})
