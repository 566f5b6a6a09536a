// How long the tools for the whole picture take on 12 megapixels, with the graphics that Chromium has on this machine.
import { resolve } from 'node:path'
import { chromium } from 'playwright-core'
import { rolldown } from 'rolldown'

const build = await rolldown({
  input: resolve('tools/benchLooksPage.ts'),
  platform: 'browser',
  resolve: { alias: { '@': resolve('src') } },
  logLevel: 'warn',
})
const { output } = await build.generate({ format: 'iife', name: 'bench', exports: 'named' })
await build.close()
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' })
try {
  const page = await browser.newPage()
  page.on('console', (message) => message.type() === 'log' && console.log(message.text()))
  await page.addScriptTag({ content: output[0].code })
  await page.evaluate('bench.measured')
} finally {
  await browser.close()
}
