// `npm run bench`: how fast the built app starts, how much it ships, how smoothly home scrolls; then the backend's load run.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { openBackend } from '@server/backend'
import { estimateSeconds, generate } from '@server/generator/generate'
import { readSettings } from '@server/settings'
import { chromium } from 'playwright-core'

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

    await page.waitForTimeout(2000)
    const frames = await page.evaluate(scrollThrough)
    const slow = frames.filter((ms) => ms > 20).length
    console.log(
      `scrolling home: ${frames.length} frames, ${slow} later than 20 ms, the longest ${Math.round(Math.max(...frames))} ms`,
    )
    await page.close()
  }
} finally {
  await browser.close()
  await close()
  rmSync(folder, { recursive: true, force: true })
}
run('tools/run.mjs', 'tools/bench-backend.ts')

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

/** Scrolls whatever scrolls most, for two seconds; the time between frames. */
async function scrollThrough(): Promise<number[]> {
  const lists = [...document.querySelectorAll('*')].sort(
    (a, b) => b.scrollHeight - b.clientHeight - a.scrollHeight + a.clientHeight,
  )
  const list = lists.find((one) => /auto|scroll/.test(getComputedStyle(one).overflowY))
  const times: number[] = []
  const start = performance.now()
  for (let last = start; last - start < 2000; ) {
    const now = await new Promise<number>((resolve) => requestAnimationFrame(resolve))
    times.push(now - last)
    last = now
    list?.scrollBy(0, 24)
  }
  return times.slice(1)
}
