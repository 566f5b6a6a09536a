import { expect } from 'vitest'
import { photo, pick, road } from './road'

road('somebody new makes a picture, pays once, and finds it again after a reload', async (page) => {
  await page.getByRole('button', { name: 'Auto Enhance' }).first().click()
  await pick(page.getByRole('button', { name: 'Add photo' }), photo)
  await page.getByRole('button', { name: /^Generate/ }).click()
  await page.getByRole('button', { name: 'Download' }).waitFor()

  await page.reload()
  await page.getByText('490', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Folder' }).first().click()
  await expect.poll(() => page.locator('[role=dialog] img, [data-route] li img').count()).toBeGreaterThan(0)
})
