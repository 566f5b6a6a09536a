/*
 * Crashes a browser page in the middle of a voice-over recording and checks that a second page of
 * the same browser context still finds that recording. The helper looks into the page's private
 * file storage from inside the page, so the test knows when enough speech is stored to be worth
 * losing. The crash comes after that point, and the new page then reopens the film through the
 * folder dialog.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { pick, road } from './road'

const clip = 'public/packages/funnel_aivideofilter/assets/styles/videos/vintage.mp4'

/** How many seconds of speech have reached the disk: each part of the recording holds one, also before the film began. */
const spokenSeconds = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    // Goes through the folders depth first and gives the first text found that is not empty, or an
    // empty string when there is none.
    const textIn = async (folder: FileSystemDirectoryHandle, ending: string): Promise<string> => {
      for await (const handle of folder.values()) {
        const text =
          handle.kind === 'directory'
            ? await textIn(handle, ending)
            : handle.name.startsWith('voice_over_') &&
              handle.name.endsWith(ending) &&
              (await (await handle.getFile()).text())
        if (text) return text
      }
      return ''
    }
    const root = await navigator.storage.getDirectory()
    // What is read may grow at the same moment.
    const [note, recording] = await Promise.all(
      ['.json', '.live'].map((ending) => textIn(root, ending).catch(() => '')),
    )
    // Splitting gives one piece more than there are marks, hence the minus one: five marks and a
    // beginSec of 2 make three seconds. While either file is missing or cannot be read the result
    // is 0, and the poll asks again.
    return note && recording ? recording!.split('moof').length - 1 - JSON.parse(note).beginSec : 0
  })

road('what somebody has said to a film is there after their page has died', async (page) => {
  await pick(page.getByRole('button', { name: 'Cut Video' }), clip)
  await page.getByRole('button', { name: 'Audio', exact: true }).click()
  await page.getByRole('button', { name: 'Voice-over', exact: true }).click()
  await page.getByRole('button', { name: 'Voice-over', pressed: false }).last().click()
  await page.getByRole('button', { name: 'Tap to end the recording' }).waitFor()
  await expect.poll(() => spokenSeconds(page)).toBeGreaterThan(1)

  const context = page.context()
  const session = await context.newCDPSession(page)
  // Listens before the crash is asked for, or the event could pass unheard.
  const died = page.waitForEvent('crash')
  // The page that dies may take the answer with it, so nobody waits for this call and its failure
  // is swallowed.
  void session.send('Page.crash').catch(() => {})
  await died
  const next = await context.newPage()
  await next.goto(page.url())
  await next.getByRole('button', { name: 'Folder' }).first().click()
  await next.getByRole('dialog').getByRole('listitem').getByRole('button').click()
  await next.getByRole('dialog').getByRole('button', { name: 'Edit' }).click()
  const voice = next.getByRole('region', { name: 'Timeline' }).getByRole('button', { name: 'Voice-over' })
  await expect.poll(() => voice.count()).toBe(1)
})
