/*
 * Lays two photos out as a collage, swaps them, changes the shape and saves it as a JPEG, then
 * reloads and checks that the shape was kept.
 */
import { expect } from 'vitest'
import { photo, pick, reload, reopen, road } from './road'

road('photos become a collage, which is saved and opens again as it was left', async (page) => {
  await pick(page.getByRole('button', { name: 'Collage', exact: true }), photo, 'public/assets/home/header1after.png')
  // Swap acts on the photo chosen before it and trades it with the one chosen after it.
  await page.getByRole('button', { name: 'Photo 1' }).press('Enter')
  await page.getByRole('button', { name: 'Swap', exact: true }).click()
  await page.getByRole('button', { name: 'Photo 2' }).press('Enter')
  await page.getByRole('button', { name: 'Ratio' }).click()
  await page.getByRole('button', { name: '9:16' }).click()
  // Listens before Save is tapped, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save' }).click()
  expect((await download).suggestedFilename()).toMatch(/^collage_\d+\.jpg$/)

  await reload(page)
  await reopen(page)
  await page.getByRole('button', { name: 'Ratio' }).click()
  await page.getByRole('button', { name: '9:16', pressed: true }).waitFor()
})
