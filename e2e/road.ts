import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openBackend } from '@server/backend'
import { estimateSeconds, generate } from '@server/generator/generate'
import { readSettings } from '@server/settings'
import { chromium, type Locator, type Page } from 'playwright-core'
import { expect, inject, test, vi } from 'vitest'
import { outcomeOf } from './buildApp'

export const photo = 'public/assets/home/2.png'

/** Long enough for a film that is really made while other tests keep the machine busy. */
export const patienceMs = 300_000

interface Generation {
  /** Whatever is generated from now on is ready only after the answered function was called, however fast the machine is. */
  keepBack(): () => void
}

/**
 * A whole way through the real app, by somebody new on a phone: it begins at home, and fails when the console tells of an
 * error. Files run side by side, so a road that takes long has its own.
 */
export function road(name: string, walk: (page: Page, generation: Generation) => Promise<void>): void {
  test(name, async () => {
    const appFolder = await builtApp()
    let mayEnd: Promise<unknown> = Promise.resolve()
    const keepBack = () => {
      let letGo!: () => void
      mayEnd = new Promise<void>((resolve) => {
        letGo = resolve
      })
      return letGo
    }
    const dataFolder = mkdtempSync(join(tmpdir(), 'tavimo-e2e-'))
    const settings = { ...readSettings({}), port: 0, dataFolder, appFolder }
    const backend = await openBackend(settings, {
      estimateSeconds,
      async generate(request) {
        const result = await generate(request)
        await mayEnd
        return result
      },
    })
    const browser = await chromium.launch({
      executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
      args: ['--use-fake-device-for-media-stream=fps=30,device-count=2', '--use-fake-ui-for-media-stream'],
    })
    try {
      const context = await browser.newContext({
        viewport: { width: 390, height: 844 },
        locale: 'en-US',
        permissions: ['camera', 'microphone'],
      })
      context.setDefaultTimeout(patienceMs)
      const page = await context.newPage()
      const problems: string[] = []
      page.on('console', (message) => message.type() === 'error' && problems.push(message.text()))
      page.on('pageerror', (error) => problems.push(error.message))
      const go = async () => {
        await page.goto(backend.origin)
        for (const button of ['Skip', 'Start Your Journey'])
          await page.getByRole('button', { name: button }).first().click()
        await walk(page, { keepBack })
      }
      await go().catch(async (error) => {
        const screen = await page
          .locator('body')
          .ariaSnapshot({ timeout: 30_000 })
          .catch(() => 'The page does not answer.')
        throw new Error(['The road ended here:', screen, ...problems].join('\n'), { cause: error })
      })
      expect(problems).toEqual([])
    } finally {
      await browser.close()
      await backend.close()
      rmSync(dataFolder, { recursive: true, force: true })
    }
  })
}

/** The folder of the app, which is built while the first tests run. */
async function builtApp(): Promise<string> {
  const appFolder = inject('appFolder')
  const outcome = outcomeOf(appFolder)
  await vi.waitFor(() => expect(existsSync(outcome)).toBe(true), { timeout: patienceMs })
  expect(readFileSync(outcome, 'utf8')).toBe('')
  return appFolder
}

/** Presses what asks for files, and gives it these. */
export async function pick(button: Locator, ...files: string[]): Promise<void> {
  const page = button.page()
  const chooser = page.waitForEvent('filechooser')
  await button.click()
  // Where the machine was busy the tap is too long ago for the browser, and the app asks for another one.
  const again = page.getByRole('dialog').filter({ hasText: 'Now you can choose' })
  void again
    .getByRole('button', { name: 'Select' })
    .click()
    .catch(() => {})
  await (await chooser).setFiles(files)
}

/**
 * Loads the page anew. A browser gives that up for a step in its history, such as the app makes a moment after something has
 * closed: a person would reload again.
 */
export async function reload(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const layers = [...document.querySelectorAll<HTMLElement>('[data-route]')]
    return history.state.depth === layers.findIndex((layer) => !layer.inert)
  })
  await page.reload()
}

/**
 * Taps a button, named by its text or id, in the moment in which it and `text` are there. This process may see them much
 * later, when a notice has gone again or a recording has become long.
 */
export const tapWhenShown = (page: Page, name: string, text = /(?:)/): Promise<void> =>
  page.evaluate(
    ({ name, text }) =>
      new Promise<void>((resolve) => {
        const look = () => {
          const button = [...document.querySelectorAll('button')].find((one) =>
            [one.id, one.textContent].includes(name),
          )
          if (!button || !text.test(document.body.textContent)) return
          observer.disconnect()
          button.click()
          resolve()
        }
        const observer = new MutationObserver(look)
        observer.observe(document, { childList: true, characterData: true, subtree: true })
        look()
      }),
    { name, text },
  )

/** What the folder at home lists, the newest first. */
export async function openFolder(page: Page): Promise<Locator> {
  // A result that came just before a reload is told once more, over what is tapped next.
  const banner = page.locator('[aria-live]').getByRole('button', { name: 'Dismiss' })
  // It may go by itself in the same moment, and a click would wait for the next one.
  await page.addLocatorHandler(banner, (dismiss) =>
    dismiss.evaluateAll((buttons: HTMLElement[]) => {
      for (const button of buttons) button.click()
    }),
  )
  await page.getByRole('button', { name: 'Folder' }).first().click()
  return page.getByRole('dialog').getByRole('listitem')
}

/** Opens the newest project again, out of the folder at home. */
export async function reopen(page: Page, button = 'Select'): Promise<void> {
  const projects = await openFolder(page)
  await projects.first().getByRole('button').click()
  await page.getByRole('dialog').getByRole('button', { name: button, exact: true }).click()
}
