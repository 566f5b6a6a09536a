/*
 * Builds the app, serves it from a real backend and walks through it in Chromium as somebody on a
 * phone. The build, the backend and the browser are made once and shared by all tests, while each
 * test gets its own browser context and page through the variables below. Tests therefore have to
 * run one after another. Console errors and uncaught exceptions gather in one list, which each
 * test expects to be empty at its end.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Backend, openBackend } from '@server/backend'
import { estimateSeconds, generate } from '@server/generator/generate'
import { readSettings } from '@server/settings'
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'

const photo = 'public/assets/home/2.png'
/** Here all frames of a film are made in one thread. */
const filmMs = 180_000

/**
 * Holds both the built app and the backend's data, so removing it once clears the two.
 */
let folder: string
let backend: Backend
let browser: Browser
let context: BrowserContext
let page: Page
/**
 * Replaced before each test; the page's listeners write to whichever list stands here.
 */
let problems: string[]

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavimo-e2e-'))
  const appFolder = join(folder, 'app')
  // Has to end before the backend opens, which is given the same folder.
  await build({ logLevel: 'error', mode: 'production', build: { outDir: appFolder, emptyOutDir: true } })
  // Port 0 lets the system pick a free one; the tests learn the address from backend.origin.
  const settings = { ...readSettings({}), port: 0, dataFolder: join(folder, 'data'), appFolder }
  backend = await openBackend(settings, { generate, estimateSeconds })
  browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--use-fake-device-for-media-stream=fps=30,device-count=2', '--use-fake-ui-for-media-stream'],
  })
})

afterAll(async () => {
  // Browser first, so that no page still talks to a backend that is closing. The question marks
  // cover a beforeAll that failed before both were open.
  await browser?.close()
  await backend?.close()
  rmSync(folder, { recursive: true, force: true })
})

beforeEach(async () => {
  problems = []
  // A new context has empty storage, so the app greets each test as a newcomer, although the
  // backend stays the same.
  context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    locale: 'en-US',
    permissions: ['camera', 'microphone'],
  })
  // Other tests keep the machine busy, and pictures are really made.
  context.setDefaultTimeout(120_000)
  page = await context.newPage()
  // Both listeners are set before the first page loads, so that errors while it starts count too.
  page.on('console', (message) => message.type() === 'error' && problems.push(message.text()))
  page.on('pageerror', (error) => problems.push(error.message))
  await page.goto(backend.origin)
  for (const name of ['Skip', 'Start Your Journey']) await page.getByRole('button', { name }).first().click()
})
afterEach(() => context.close())

test('somebody new makes a picture, pays once, and finds it again after a reload', async () => {
  await page.getByRole('button', { name: 'Auto Enhance' }).first().click()
  // Waits from before the tap, because the event is not repeated for a listener that comes late.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add photo' }).click()
  await (await chooser).setFiles(photo)
  await page.getByRole('button', { name: /^Generate/ }).click()
  await page.getByRole('button', { name: 'Download' }).waitFor()

  await page.reload()
  await page.getByText('490', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Folder' }).first().click()
  // The folder may be a dialog or a layer with a route; a picture in either one will do.
  await expect.poll(() => page.locator('[role=dialog] img, [data-route] li img').count()).toBeGreaterThan(0)
  expect(problems).toEqual([])
})

test('a photo is edited, undone, and opens again where it was left', async () => {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Edit Photo' }).first().click()
  await (await chooser).setFiles(photo)
  const tools = page.locator('#editorTools')
  await tools.getByRole('button', { name: 'Adjust' }).click()
  await tools.getByRole('button', { name: 'Tune' }).click()
  const brightness = page.getByRole('slider', { name: 'Brightness' })
  await brightness.press('PageUp')
  const set = await brightness.inputValue()
  // Turning the phone puts the panel elsewhere, with what was set in it.
  await page.setViewportSize({ width: 844, height: 390 })
  // The layout may follow the resize a little later, so the height is asked for until it passes
  // 200 pixels; a missing box counts as 0.
  await expect.poll(async () => ((await tools.boundingBox())?.height ?? 0) > 200).toBe(true)
  expect(await brightness.inputValue()).toBe(set)
  await page.getByRole('button', { name: 'Apply' }).click()
  const undo = page.getByRole('button', { name: 'Undo' })
  await expect.poll(() => undo.isEnabled()).toBe(true)
  await page.getByRole('button', { name: 'Apply' }).waitFor({ state: 'detached' })
  await undo.click()
  await page.getByRole('button', { name: 'Back', exact: true }).click()

  await page.getByRole('button', { name: 'Folder' }).first().click()
  await page.locator('[role=dialog] li button, [data-route] li button').first().click()
  await page.getByRole('button', { name: 'Select', exact: true }).last().click()
  // The undone step came back with the project, or there would be nothing to redo.
  await expect.poll(() => page.getByRole('button', { name: 'Redo' }).isEnabled()).toBe(true)
  expect(problems).toEqual([])
})

test('photos become a collage, which is saved and opens again as it was left', async () => {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Collage', exact: true }).click()
  await (await chooser).setFiles([photo, 'public/assets/home/header1after.png'])
  await page.getByRole('button', { name: 'Photo 1' }).press('Enter')
  await page.getByRole('button', { name: 'Swap', exact: true }).click()
  await page.getByRole('button', { name: 'Photo 2' }).press('Enter')
  await page.getByRole('button', { name: 'Ratio' }).click()
  await page.getByRole('button', { name: '9:16' }).click()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Save' }).click()
  expect((await download).suggestedFilename()).toMatch(/^collage_\d+\.jpg$/)

  await page.reload()
  await page.getByRole('button', { name: 'Folder' }).first().click()
  await page.locator('[role=dialog] li button, [data-route] li button').first().click()
  await page.getByRole('button', { name: 'Select', exact: true }).last().click()
  await page.getByRole('button', { name: 'Ratio' }).click()
  // Asking for the pressed state makes this wait for the chosen ratio and not just for its button.
  await page.getByRole('button', { name: '9:16', pressed: true }).waitFor()
  expect(problems).toEqual([])
})

test('the old camera takes a photo and a film, and both can be changed, taken back and taken along', async () => {
  const shutter = page.locator('#vin_camera_shutter')
  // Exactness applies to plain names only; a pattern decides by itself, such as /^Photo,/ for
  // names that go on after the comma.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()
  await page.getByRole('button', { name: 'Old Cam' }).first().click()
  await button(/^Select Camera/).click()
  await button('Polaris Mini').click()
  await shutter.click()
  await button('Video').click()
  await shutter.click()
  await page.getByText('00:02').waitFor()
  await shutter.click()
  // The clock goes when the recording has ended, and only then is the gallery opened.
  await page.getByText('00:02').waitFor({ state: 'detached' })
  await button('Gallery').click()

  await button(/^Photo,/).click()
  await button('Light Leak').click()
  await button('Cold').click()
  await button('Confirm').click()
  await button('Undo').click()
  await expect.poll(() => button('Redo').isEnabled()).toBe(true)
  await button('Back').click()

  await button(/^Video,/).click()
  await button('Cine Eight').click()
  await button('Confirm').click()
  await expect.poll(() => button('Undo').isEnabled()).toBe(true)
  await button('Back').click()
  // After Select the same two names mark items instead of opening them, which is why the button
  // below counts 2.
  for (const name of ['Select', /^Photo,/, /^Video,/]) await button(name).click()
  const names: string[] = []
  page.on('download', (download) => names.push(download.suggestedFilename().split('.').at(-1)!))
  await button('Download (2)').click()
  // Sorting puts jpg before mp4 whichever comes first; the film gets three minutes.
  await expect.poll(() => names.sort(), { timeout: filmMs }).toEqual(['jpg', 'mp4'])
  expect(problems).toEqual([])
})

test('the language changes every text at once, turns the page for Arabic, and stays', async () => {
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('button', { name: /^Language/ }).click()
  await page.getByText('العربية').click()
  // Asked before the reload, so the direction has to change in the running page.
  await expect.poll(() => page.locator('html').getAttribute('dir')).toBe('rtl')
  await page.reload()
  await expect.poll(() => page.locator('html').getAttribute('lang')).toBe('ar')
  expect(problems).toEqual([])
})

test('a photo comes alive, also when its page is left in the middle', async () => {
  await page.getByRole('button', { name: 'Motion', exact: true }).click()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Warm smile' }).first().click()
  await (await chooser).setFiles('public/assets/motion/smile.poster.jpg')
  await page.getByRole('button', { name: /^Generate/ }).click()
  await page.getByText('Working on your video').first().waitFor()

  // The page goes while the work may still run, so the result has to reach the page loaded next.
  await page.reload()
  // The longer limit replaces the two minutes set for the context.
  await page.getByRole('button', { name: 'Show Project' }).click({ timeout: filmMs })
  await page.getByRole('img', { name: 'Your result 1' }).waitFor()
  expect(problems).toEqual([])
})
