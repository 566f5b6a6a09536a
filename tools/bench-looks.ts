// How long the tools for the whole picture take on 12 megapixels, with the graphics that Chromium has on this machine.
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { chromium } from 'playwright-core'
import { rolldown } from 'rolldown'

const build = await rolldown({
  input: resolve('tools/benchLooksPage.ts'),
  platform: 'browser',
  resolve: { alias: { '@': resolve('src') } },
  transform: { define: { 'import.meta.env.BASE_URL': '"/"' } },
  logLevel: 'warn',
})
const { output } = await build.generate({ format: 'iife', name: 'bench', exports: 'named' })
await build.close()
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' })
try {
  const page = await browser.newPage()
  page.on('console', (message) => message.type() === 'log' && console.log(message.text()))
  // Looks read their files as in the app: from its storage, which only a real origin has, or from those that came with it.
  await page.route('http://localhost/**', (route) => {
    const path = resolve('public', `.${new URL(route.request().url()).pathname}`)
    if (path === resolve('public')) return route.fulfill({ contentType: 'text/html', body: '<!doctype html>' })
    return existsSync(path) ? route.fulfill({ path }) : route.fulfill({ status: 404 })
  })
  await page.goto('http://localhost/')
  await page.addScriptTag({ content: output[0].code })
  await page.evaluate('bench.measured')
} finally {
  await browser.close()
}
