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

/**
 * A whole way through the real app, by somebody new on a phone: it begins at home, and fails when the console tells of an
 * error. Files run side by side, so a road that takes long has its own.
 */
export function road(name: string, walk: (page: Page) => Promise<void>): void {
  test(name, async () => {
    const appFolder = await builtApp()
    const dataFolder = mkdtempSync(join(tmpdir(), 'tavimo-e2e-'))
    const settings = { ...readSettings({}), port: 0, dataFolder, appFolder }
    const backend = await openBackend(settings, { generate, estimateSeconds })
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
      await page.goto(backend.origin)
      for (const button of ['Skip', 'Start Your Journey'])
        await page.getByRole('button', { name: button }).first().click()
      await walk(page)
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

/** Opens the newest project out of the folder at home. */
export async function reopen(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Folder' }).first().click()
  await page.locator('[role=dialog] li button, [data-route] li button').first().click()
  await page.getByRole('button', { name: 'Select', exact: true }).last().click()
}
