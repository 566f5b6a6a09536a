import { expect } from 'vitest'
import { road } from './road'

road('the language changes every text at once, turns the page for Arabic, and stays', async (page) => {
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('button', { name: /^Language/ }).click()
  await page.getByText('العربية').click()
  await expect.poll(() => page.locator('html').getAttribute('dir')).toBe('rtl')
  await page.reload()
  await expect.poll(() => page.locator('html').getAttribute('lang')).toBe('ar')
})
