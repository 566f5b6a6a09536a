import { filmMs, pick, road } from './road'

road('a photo comes alive, also when its page is left in the middle', async (page) => {
  await page.getByRole('button', { name: 'Motion', exact: true }).click()
  await pick(page.getByRole('button', { name: 'Warm smile' }).first(), 'public/assets/motion/smile.poster.jpg')
  await page.getByRole('button', { name: /^Generate/ }).click()
  await page.getByText('Working on your video').first().waitFor()

  await page.reload()
  await page.getByRole('button', { name: 'Show Project' }).click({ timeout: filmMs })
  await page.getByRole('img', { name: 'Your result 1' }).waitFor()
})
