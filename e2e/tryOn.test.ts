/*
 * Follows two ways through the try-on, one with a single photo and one with two. The first gives
 * somebody copper hair, undoes that, and checks after a reload that the history still stands where
 * it was left. The second takes two photos through the advice to the editor and puts one makeup
 * look on both.
 */
import { photo, pick, reload, reopen, road } from './road'

const other = 'public/assets/home/aitools3after.png'

road('somebody tries a hair color on, takes it off, and finds both again after a reload', async (page) => {
  await page.getByRole('button', { name: 'Style Try-On' }).click()
  await pick(page.getByRole('button', { name: 'Hair', exact: true }), photo)
  // Limits the search to the editor's layer, as other layers of the try-on may hold the same
  // names.
  const editor = page.locator('[data-route="/page_stylmo_editor"]')
  await editor.getByRole('button', { name: 'Hair Color' }).click()
  await editor.getByRole('button', { name: 'Red', exact: true }).click()
  await editor.getByRole('button', { name: 'Copper' }).click()
  await editor.getByRole('button', { name: /^Apply This Style/ }).click()
  await editor.getByRole('button', { name: 'Save Looks' }).waitFor()
  await editor.getByRole('button', { name: 'Undo' }).click()
  // The history counts the untouched photo and the copper one, and undoing goes back to the first.
  await editor.getByText('1 of 2').waitFor()

  await reload(page)
  await page.getByText('490', { exact: true }).waitFor()
  await reopen(page)
  await editor.getByText('1 of 2').waitFor()
  await editor.getByRole('button', { name: 'Redo' }).click()
  // Copper in the list shows that the look itself was kept, not only the count.
  await editor.getByRole('listitem').getByText('Copper').waitFor()
})

road('two people are told what suits them, and get one look', async (page) => {
  await page.getByRole('button', { name: 'Style Try-On' }).click()
  await page.getByRole('button', { name: 'Start Your Transformation' }).click()
  await page.getByRole('radio', { name: 'Multiple photos' }).click()
  await page.getByRole('radio', { name: 'Female' }).click()
  await pick(page.getByRole('button', { name: 'Gallery' }), photo, other)
  await page.getByRole('button', { name: 'Continue with 2 Photos' }).click()
  await page.getByRole('button', { name: 'Continue', exact: true }).click()
  await page.getByRole('button', { name: 'Continue to Editor' }).click()
  const editor = page.locator('[data-route="/page_stylmo_editor"]')
  await editor.getByRole('button', { name: 'Makeup' }).click()
  await editor.getByRole('button', { name: 'Peach' }).click()
  await editor.getByRole('button', { name: /^Apply to All 2 Photos/ }).click()
  await page.getByText('2/2').waitFor()
})
