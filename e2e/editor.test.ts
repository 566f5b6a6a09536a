/*
 * Changes the brightness of a photo, turns the phone in between, applies and undoes the change,
 * and comes back to the project from home. That Redo can be used at the end shows that the undone
 * step was kept with the project.
 */
import { expect } from 'vitest'
import { photo, pick, reopen, road } from './road'

road('a photo is edited, undone, and opens again where it was left', async (page) => {
  await pick(page.getByRole('button', { name: 'Edit Photo' }).first(), photo)
  const tools = page.locator('#editorTools')
  await tools.getByRole('button', { name: 'Adjust' }).click()
  await tools.getByRole('button', { name: 'Tune' }).click()
  const brightness = page.getByRole('slider', { name: 'Brightness' })
  await brightness.press('PageUp')
  // Whatever PageUp led to is kept for the comparison, so the size of a step does not matter.
  const set = await brightness.inputValue()
  // Turning the phone puts the panel elsewhere, with what was set in it.
  await page.setViewportSize({ width: 844, height: 390 })
  await expect.poll(async () => ((await tools.boundingBox())?.height ?? 0) > 200).toBe(true)
  expect(await brightness.inputValue()).toBe(set)
  await page.getByRole('button', { name: 'Apply' }).click()
  const undo = page.getByRole('button', { name: 'Undo' })
  await expect.poll(() => undo.isEnabled()).toBe(true)
  // Undo may be ready while the panel is still leaving, so its end is awaited too.
  await page.getByRole('button', { name: 'Apply' }).waitFor({ state: 'detached' })
  await undo.click()
  await page.getByRole('button', { name: 'Back', exact: true }).click()

  await reopen(page)
  await expect.poll(() => page.getByRole('button', { name: 'Redo' }).isEnabled()).toBe(true)
})
