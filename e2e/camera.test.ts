/*
 * Walks through the app's camera: one photo, one short film, a look on each, and both saved
 * together. What the gallery shows later rests on the two recordings made first, and the last step
 * needs both still there. The pictures come from the browser's fake camera.
 */
import { expect } from 'vitest'
import { patienceMs, road, tapWhenShown } from './road'

road('the old camera takes a photo and a film; both can be changed, taken back and taken along', async (page) => {
  const shutter = page.locator('#vin_camera_shutter')
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()
  await page.getByRole('button', { name: 'Old Cam' }).first().click()
  await button(/^Select Camera/).click()
  await button('Polaris Mini').click()
  await shutter.click()
  await button('Video').click()
  await shutter.click()
  // Matches 00:02 to 00:09 and everything from 00:10, but not 00:00 or 00:01, so two seconds are
  // on the clock before the tap that ends the film.
  await tapWhenShown(page, 'vin_camera_shutter', /00:(0[2-9]|[1-9])/)
  await page.getByText(/^00:\d\d$/).waitFor({ state: 'detached' })
  await button('Gallery').click()

  await button(/^Photo,/).click()
  await button('Light Leak').click()
  await button('Cold').click()
  await button('Confirm').click()
  await button('Undo').click()
  await expect.poll(() => button('Redo').isEnabled()).toBe(true)
  await button('Back').click()

  await button(/^Video,/).click()
  await button('Cine Eight').click()
  // Back leaves the tool, then the clip, which keeps its look.
  await button('Light Leak').click()
  await button('Back').click()
  await button('Back').click()
  await button(/^Video,/).click()
  await expect.poll(() => button('Undo').isEnabled()).toBe(true)
  await page.goBack()
  for (const name of ['Select', /^Photo,/, /^Video,/]) await button(name).click()
  const names: string[] = []
  page.on('download', (download) => names.push(download.suggestedFilename().split('.').at(-1)!))
  await button('Download (2)').click()
  // The two files may arrive in either order, hence the sorting.
  await expect.poll(() => names.sort(), { timeout: patienceMs }).toEqual(['jpg', 'mp4'])
})
