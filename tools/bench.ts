// `npm run bench`: how fast the built app starts, how much it ships, how smoothly home scrolls; then how well
// people are cut out, how long the photo editor's tools take, how the video editor opens, seeks, plays and exports, and the
// backend's load run.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { openBackend } from '@server/backend'
import { estimateSeconds, generate } from '@server/generator/generate'
import { readSettings } from '@server/settings'
import { chromium, type Page } from 'playwright-core'

const run = (...args: string[]) => {
  const { status } = spawnSync(process.execPath, args, { stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}

run('node_modules/vite/bin/vite.js', 'build', '--logLevel', 'error')
const folder = mkdtempSync(join(tmpdir(), 'tavimo-bench-'))
const { origin, close } = await openBackend(
  { ...readSettings({}), port: 0, dataFolder: folder },
  { generate, estimateSeconds },
)
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' })
try {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
  await context.addInitScript(noteHome)
  for (const start of ['first', 'second']) {
    const page = await context.newPage()
    await page.goto(origin)
    const { picture, home, scripts } = (await (await page.waitForFunction(startOfPage)).jsonValue())!
    const size = scripts.reduce((sum, path) => sum + gzipSync(readFileSync(`dist/app${path}`)).length, 0)
    console.log(
      `${start} start: first picture after ${picture} ms, home after ${home} ms, ${Math.round(size / 1000)} kB of script`,
    )

    // What lies over home would stop its clips, and with them what is to be measured.
    if (start === 'first')
      for (const name of ['Skip', 'Start Your Journey']) await page.getByRole('button', { name }).click()
    await page.waitForTimeout(2000)
    for (const input of ['mouse', 'touch'] as const) {
      const frames = await scrollHome(page, input)
      const late = frames.filter((ms) => ms > 20).length
      const longest = Math.round(Math.max(...frames))
      console.log(
        `scrolling home by ${input}: ${late} of ${frames.length} frames later than 20 ms, the longest ${longest} ms`,
      )
    }
    await page.close()
  }
} finally {
  await browser.close()
  await close()
  rmSync(folder, { recursive: true, force: true })
}
run('tools/run.mjs', 'tools/bench-masks.ts')
run('tools/run.mjs', 'tools/bench-marked.ts')
run('tools/run.mjs', 'tools/bench-faces.ts')
run('tools/run.mjs', 'tools/bench-looks.ts')
run('tools/run.mjs', 'tools/bench-camera.ts')
run('tools/run.mjs', 'tools/bench-films.ts')
run('tools/run.mjs', 'tools/bench-backend.ts')
run('tools/run.mjs', 'tools/bench-guest.ts')

/** Keeps the moment in which home appears. */
function noteHome(): void {
  new MutationObserver((_, observer) => {
    if (!document.querySelector('[data-route="/page_init_base"]')) return
    performance.mark('home')
    observer.disconnect()
  }).observe(document, { subtree: true, childList: true })
}

/** When the page showed something, when home stood, and the code that was asked for until then; nothing before that. */
function startOfPage() {
  const [home] = performance.getEntriesByName('home')
  const [picture] = performance.getEntriesByName('first-contentful-paint')
  if (!home || !picture) return null
  const scripts = performance
    .getEntriesByType('resource')
    .filter(({ name, startTime }) => name.endsWith('.js') && startTime < home.startTime)
    .map(({ name }) => new URL(name).pathname)
  return { picture: Math.round(picture.startTime), home: Math.round(home.startTime), scripts }
}

/**
 * The time between frames while a wheel or a finger moves through home. Under a finger, headless Chromium draws any page
 * with several clips at half the rate, also an otherwise empty one: only a phone tells how that feels.
 */
async function scrollHome(page: Page, gestureSourceType: 'mouse' | 'touch'): Promise<number[]> {
  const session = await page.context().newCDPSession(page)
  await page.evaluate(noteFrames)
  await session.send('Input.synthesizeScrollGesture', {
    x: 195,
    y: 500,
    yDistance: -900,
    speed: 900,
    gestureSourceType,
  })
  const frames = await page.evaluate(() => (window as unknown as { frameTimes: number[] }).frameTimes.slice(1))
  // Back to the top, where the next input finds the same clips.
  await session.send('Input.synthesizeScrollGesture', { x: 195, y: 300, yDistance: 2000, speed: 3000 })
  await page.waitForTimeout(1500)
  return frames
}

/** A new list at each call; an older one is no longer read. */
function noteFrames(): void {
  const times: number[] = []
  Object.assign(window, { frameTimes: times })
  let last = performance.now()
  const note = (now: number) => {
    times.push(now - last)
    last = now
    requestAnimationFrame(note)
  }
  requestAnimationFrame(note)
}
