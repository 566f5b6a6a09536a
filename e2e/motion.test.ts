import { pick, road } from './road'

road('a photo comes alive, also when its page is left in the middle', async (page) => {
  await page.getByRole('button', { name: 'Motion', exact: true }).click()
  await pick(page.getByRole('button', { name: 'Warm smile' }).first(), 'public/assets/motion/smile.poster.jpg')
  await page.getByRole('button', { name: /^Generate/ }).click()
  await page.getByText('Working on your video').first().waitFor()

  await page.reload()
  // It leaves by itself, and a busy machine would take long to see whether it can be clicked.
  await page.getByRole('button', { name: 'Show Project' }).dispatchEvent('click')
  await page.getByRole('img', { name: 'Your result 1' }).waitFor()
})
