/*
 * Enhances a photo, then reloads and looks for the result in the folder.
 */
import { openFolder, photo, pick, reload, road } from './road'

road('somebody new makes a picture, pays once, and finds it again after a reload', async (page) => {
  await page.getByRole('button', { name: 'Auto Enhance' }).first().click()
  await pick(page.getByRole('button', { name: 'Add photo' }), photo)
  await page.getByRole('button', { name: /^Generate/ }).click()
  await page.getByRole('button', { name: 'Download' }).waitFor()

  await reload(page)
  // The amount after one payment; charging again would show another number.
  await page.getByText('490', { exact: true }).waitFor()
  const projects = await openFolder(page)
  await projects.locator('img').first().waitFor()
})
