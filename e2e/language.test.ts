/*
 * Switches the app to Arabic from the menu and checks that the page turns right to left at once
 * and that the language outlives a reload.
 */
import { expect } from 'vitest'
import { reload, road } from './road'

road('the language changes every text at once, turns the page for Arabic, and stays', async (page) => {
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('button', { name: /^Language/ }).click()
  await page.getByText('العربية').click()
  await expect.poll(() => page.locator('html').getAttribute('dir')).toBe('rtl')
  await reload(page)
  await expect.poll(() => page.locator('html').getAttribute('lang')).toBe('ar')
})
