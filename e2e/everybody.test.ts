/*
 * Runs the axe accessibility checker over screens of the app and fails on serious or critical
 * findings. One walk covers main screens in both themes, the other the try-on from its home to a
 * finished result. Both go through one function, which checks what is on the page at that moment,
 * so a walk has to bring its screen up first.
 */
import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { photo, pick, road } from './road'

/** What keeps people out who hear the app, go through it by keys or need strong contrasts. */
async function barriers(page: Page): Promise<string[]> {
  // Puts axe into the page as a global, which the function below picks up from globalThis. Code
  // handed to evaluate runs in the browser and cannot reach the import above.
  await page.evaluate(axe.source)
  return page.evaluate(async () => {
    // What is on its way in is still pale.
    await new Promise((resolve) => setTimeout(resolve, 400))
    // Notices fall over everything: an empty place for them would count as lying over every text.
    const notices = document.querySelector<HTMLElement>('[aria-live="polite"]')!
    notices.style.display = 'none'
    const { violations } = await (globalThis as unknown as { axe: typeof axe }).axe.run(document)
    // Shown again at once, or later notices would stay unseen for the rest of the walk.
    notices.style.display = ''
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))
  })
}

road('nothing keeps anybody out, in the dark and in the light', async (page) => {
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  const look = async (title: string, theme: string) => {
    await page.getByRole('region', { name: title, exact: true }).waitFor()
    // The list is compared with an empty one, so a failure prints the rule and the element of each
    // finding, under the screen and theme.
    expect(await barriers(page), `${title}, ${theme}`).toEqual([])
  }
  // The names only label failures: the theme itself changes through the Appearance switch at the
  // end of a pass.
  for (const theme of ['dark', 'light']) {
    await look('Tavimo', theme)
    await button('AI Create').click()
    await look('AI Create', theme)
    await button('Home').click()

    await pick(button('Edit Photo'), photo)
    const tools = page.locator('#editorTools')
    await tools.getByRole('button', { name: 'Adjust' }).click()
    await tools.getByRole('button', { name: 'Tune' }).click()
    await page.getByRole('slider', { name: 'Brightness' }).waitFor()
    await look('Edit Photo', theme)
    await button('Back').click()

    await button('Menu').click()
    await look('Settings', theme)
    await page.getByRole('switch', { name: 'Appearance' }).click()
    await button('Back').click()
  }
})

road('nothing keeps anybody out of the try-on', async (page) => {
  // Several screens have buttons of the same name, such as Back, so they are looked up inside the
  // layer of one route.
  const tryOn = (name: string) => page.locator(`[data-route="/page_stylmo_${name}"]`)
  const button = (name: string | RegExp, route = 'home') => tryOn(route).getByRole('button', { name }).first()
  const look = async (title: string) => expect(await barriers(page), title).toEqual([])
  await page.getByRole('button', { name: 'Style Try-On' }).click()
  await button('Classic bob').waitFor()
  await look('home')
  await button('AI Lab').click()
  await look('AI Lab')
  await button('My Looks').click()
  await look('My Looks')
  await button('Back').click()
  await button('See all').click()
  await button('Classic bob', 'listing').click()
  await tryOn('style_upload').getByRole('button', { name: 'Gallery' }).waitFor()
  await look('one style')
  await button('Back', 'style_upload').click()
  await look('listing')
  await button('Back', 'listing').click()

  await button('Start Your Transformation').click()
  await tryOn('upload').getByRole('radio', { name: 'Female' }).click()
  await pick(button('Gallery', 'upload'), photo)
  await look('upload')
  await button('Continue', 'upload').click()
  // Waits for the result's own button; checked at once, the page could still show the upload.
  await button('Continue', 'face_result').waitFor()
  await look('face shape')
  await button('Continue', 'face_result').click()
  await button('Continue to Editor', 'skin_result').waitFor()
  await look('season')
  await button('Continue to Editor', 'skin_result').click()
  await button('Makeup', 'editor').click()
  await button('Peach', 'editor').click()
  await look('a chosen style')
  await button(/^Apply This Style/, 'editor').click()
  await button('Save Looks', 'editor').waitFor()
  await look('a result')
})
