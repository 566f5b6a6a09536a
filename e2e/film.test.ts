/*
 * Makes a film of a clip and a photo, splits it, deletes a piece and takes that back, then exports
 * it and opens the project again after a reload. The number of clip tiles tells after each edit
 * how the timeline stands. The saved file itself is read with mediabunny, so its size and length
 * are checked and not only the screen.
 */
import { ALL_FORMATS, FilePathSource, Input } from 'mediabunny'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { photo, pick, reload, reopen, road } from './road'

const clip = 'public/packages/funnel_aivideofilter/assets/styles/videos/vintage.mp4'

/** The tiles of the clips, without what else stands on the timeline. */
const clips = (page: Page) =>
  page.getByRole('region', { name: 'Timeline' }).getByRole('button', { name: /^Clip \d+ of/ })

road('a clip and a photo become a film, which is cut, saved, and opens again where it was left', async (page) => {
  await pick(page.getByRole('button', { name: 'Cut Video' }), clip, photo)
  await expect.poll(() => clips(page).count()).toBe(2)
  // Moves off the start, so that Split finds a place inside a clip and 2 tiles become 3.
  for (let frame = 0; frame < 30; frame++) await page.keyboard.press('ArrowRight')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByRole('button', { name: 'Split' }).click()
  await expect.poll(() => clips(page).count()).toBe(3)
  await page.getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => clips(page).count()).toBe(2)
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => clips(page).count()).toBe(3)

  await page.getByRole('button', { name: 'Export' }).click()
  await page.getByRole('radio', { name: '480 P' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Export' }).click()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save' }).click()
  const input = new Input({ source: new FilePathSource(await (await download).path()), formats: ALL_FORMATS })
  const track = (await input.getPrimaryVideoTrack())!
  // The shape of the first clip, which lasts 3 seconds as the photo does.
  expect([await track.getDisplayWidth(), await track.getDisplayHeight()]).toEqual([480, 638])
  // 3 + 3 seconds, because splitting removes nothing and the deletion was undone; one decimal
  // allows less than 0.05 seconds off.
  expect(await input.computeDuration()).toBeCloseTo(6, 1)

  await reload(page)
  await reopen(page, 'Edit')
  await expect.poll(() => clips(page).count()).toBe(3)
  await page.getByRole('button', { name: 'Redo' }).click()
  // The deletion undone before the reload can still be redone: 3 tiles become 2.
  await expect.poll(() => clips(page).count()).toBe(2)
})
