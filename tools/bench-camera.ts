// How fast the camera is, with the graphics that Chromium has on this machine. Needs the built app, as `npm run bench` leaves it.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openBackend } from '@server/backend'
import { estimateSeconds, generate } from '@server/generator/generate'
import { readSettings } from '@server/settings'
import { chromium, type Page } from 'playwright-core'
import sharp from 'sharp'

const photos = 3
const folder = mkdtempSync(join(tmpdir(), 'tavimo-bench-camera-'))
const film = join(folder, 'camera.mjpeg')
const frame = async (top: number) =>
  sharp('public/assets/home/autoBackgroundPortrait.poster.jpg')
    .resize(4000, 3100, { fit: 'cover' })
    .extract({ left: 0, top, width: 4000, height: 3000 })
    .jpeg({ quality: 90 })
    .toBuffer()
writeFileSync(film, Buffer.concat(await Promise.all([0, 50, 100].map(frame))))

const { origin, close } = await openBackend(
  { ...readSettings({}), port: 0, dataFolder: join(folder, 'data') },
  { generate, estimateSeconds },
)

/** Opens the camera page with this camera in the device. */
async function withCamera(camera: readonly string[], measure: (page: Page) => Promise<void>): Promise<void> {
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--use-fake-ui-for-media-stream', ...camera],
  })
  try {
    const context = await browser.newContext({
      viewport: { width: 390, height: 844 },
      permissions: ['camera', 'microphone'],
    })
    const page = await context.newPage()
    await page.goto(origin)
    for (const name of ['Skip', 'Start Your Journey']) await page.getByRole('button', { name }).first().click()
    await page
      .getByRole('button', { name: /Old Cam/ })
      .first()
      .click()
    await page.locator('#vin_camera_shutter:enabled').waitFor()
    await page.waitForTimeout(5000)
    await measure(page)
  } finally {
    await browser.close()
  }
}

try {
  await withCamera(['--use-fake-device-for-media-stream=fps=30'], async (page) => {
    const { shown, came, width, height } = await page.evaluate(countFrames)
    console.log(`viewfinder: ${shown} of ${came} frames a second, drawn in ${width} × ${height}`)
  })
  await withCamera(
    ['--use-fake-device-for-media-stream', `--use-file-for-fake-video-capture=${film}`],
    async (page) => {
      for (let count = 0; count < photos; count++) {
        const { answered, stored } = await page.evaluate(takePhoto)
        console.log(
          `photo of 12 megapixels: the shutter answers after ${answered} ms, the photo is stored after ${stored} ms`,
        )
        await page.waitForTimeout(3000)
      }
    },
  )
} finally {
  await close()
  rmSync(folder, { recursive: true, force: true })
}

/** How many pictures a second the camera gives, and how many of them the viewfinder shows. */
async function countFrames() {
  const counts = { came: 0, shown: 0 }
  const counted = (type: { prototype: object }, name: string, what: keyof typeof counts) => {
    const prototype = type.prototype as Record<string, (...args: unknown[]) => unknown>
    const own = prototype[name]!
    prototype[name] = function (...args) {
      counts[what]++
      return own.apply(this, args)
    }
  }
  counted(HTMLVideoElement, 'requestVideoFrameCallback', 'came')
  counted(ImageBitmapRenderingContext, 'transferFromImageBitmap', 'shown')
  await new Promise((resolve) => setTimeout(resolve, 4000))
  const { width, height } = document.querySelector('canvas')!
  return { came: Math.round(counts.came / 4), shown: Math.round(counts.shown / 4), width, height }
}

/** From the tap until the screen answers, and until the gallery has the file. */
async function takePhoto() {
  const stored = async () => {
    let files = 0
    try {
      let folder = await navigator.storage.getDirectory()
      for (const name of ['projects', 'gallery', 'media']) folder = await folder.getDirectoryHandle(name)
      for await (const _ of (folder as unknown as { keys(): AsyncIterable<string> }).keys()) files++
    } catch {
      // Before the first photo there is no such folder.
    }
    return files
  }
  const before = await stored()
  const start = performance.now()
  document.querySelector<HTMLElement>('#vin_camera_shutter')!.click()
  await new Promise(requestAnimationFrame)
  const answered = performance.now() - start
  while ((await stored()) === before) await new Promise((resolve) => setTimeout(resolve, 10))
  return { answered: Math.round(answered), stored: Math.round(performance.now() - start) }
}
