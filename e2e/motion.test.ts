/*
 * Starts a video from a photo, reloads during the work, and opens the result from there.
 */
import { pick, reload, road, tapWhenShown } from './road'

road('a photo comes alive, also when its page is left in the middle', async (page, { keepBack }) => {
  await page.getByRole('button', { name: 'Motion', exact: true }).click()
  await pick(page.getByRole('button', { name: 'Warm smile' }).first(), 'public/assets/motion/smile.poster.jpg')
  // Taken before Generate, so the work cannot be over before the reload.
  const letGo = keepBack()
  await page.getByRole('button', { name: /^Generate/ }).click()
  await page.getByText('Working on your video').first().waitFor()

  await reload(page)
  // Watches before the result is let go, or the button could come and go unseen.
  const tapped = tapWhenShown(page, 'Show Project')
  letGo()
  await tapped
  await page.getByRole('img', { name: 'Your result 1' }).waitFor()
})
