// How the video editor opens, seeks, plays and writes a film of two clips in Full HD, in the built app.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openBackend } from '@server/backend'
import { estimateSeconds, generate } from '@server/generator/generate'
import { readSettings } from '@server/settings'
import { chromium, type Page } from 'playwright-core'
import { film } from './content/film'
import type { Plate } from './content/plate'

const [width, height, fps, seconds] = [1920, 1080, 30, 10]
/** Each frame carries its number: a row of blocks along its upper edge, white for a one. */
const bits = 10
const blockWidth = width / bits
/** Several decoders at once take their time. */
const layeredSeconds = 3

async function numberedFrame(share: number): Promise<Plate> {
  const number = Math.round(share * seconds * fps)
  const data = Buffer.alloc(width * height * 3)
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const at = (y * width + x) * 3
      const isSet = (number >> Math.floor(x / blockWidth)) & 1
      data[at] = y < 120 ? isSet * 255 : (x + number * 7) & 255
      data[at + 1] = y < 120 ? isSet * 255 : (y + x + number * 3) & 255
      data[at + 2] = y < 120 ? isSet * 255 : ((x ^ y) & 63) + 64
    }
  return { width, height, data }
}

const folder = mkdtempSync(join(tmpdir(), 'tavimo-bench-'))
const clip = join(folder, 'clip.mp4')
await film(clip, { seconds, fps, keyFrames: 1 }, numberedFrame)
const settings = { ...readSettings({}), port: 0, dataFolder: join(folder, 'data') }
const { origin, close } = await openBackend(settings, { generate, estimateSeconds })
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' })
try {
  // Else the app would still be stored for a start without a connection while it is measured.
  const serviceWorkers = 'block'
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, locale: 'en-US', serviceWorkers })
  page.setDefaultTimeout(300_000)
  await page.goto(origin)
  for (const name of ['Skip', 'Start Your Journey']) await page.getByRole('button', { name }).first().click()
  await page.evaluate(watchPicture, bits)

  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Cut Video' }).click()
  await (await chooser).setFiles(clip)
  const opened = await page.waitForFunction(() => watch.opened)
  const { timeline, picture } = (await opened.jsonValue())!
  console.log(`a film opens: first picture after ${picture} ms, timeline after ${timeline} ms`)

  const times = await seek(page)
  console.log(`seeking: the exact frame after ${times[times.length >> 1]} ms, at most ${times.at(-1)} ms`)

  await page.getByRole('region', { name: 'Timeline' }).hover()
  await page.mouse.wheel(-100_000, 0)
  await page.waitForTimeout(1000)
  await page.keyboard.press('Space')
  await page.waitForTimeout(1000)
  const shown = await page.evaluate(async () => {
    watch.numbers.clear()
    await new Promise((resolve) => setTimeout(resolve, 5000))
    return watch.numbers.size / 5
  })
  await page.keyboard.press('Space')
  console.log(`playing: ${shown.toFixed(1)} of ${fps} frames a second`)

  await page.getByRole('button', { name: 'Export' }).click()
  const start = Date.now()
  await page.getByRole('dialog').getByRole('button', { name: 'Export' }).click()
  await page.getByText('Your video is ready!').waitFor()
  const written = (seconds * fps * 1000) / (Date.now() - start)
  const encoder = await page.evaluate(encoderAlone, { width, height, fps })
  const beside = encodedBeside()
  console.log(
    `export, only cut: ${written.toFixed(0)} frames a second, the encoder alone ${encoder.toFixed(0)}, ffmpeg ${beside?.toFixed(0) ?? 'is not here'}`,
  )

  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  for (let clips = 1; clips < 50; clips++) await page.getByRole('button', { name: 'Duplicate' }).click()
  await page.waitForTimeout(3000)
  const frames = await page.evaluate(dragTimeline)
  const late = frames.filter((ms) => ms > 20).length
  console.log(`dragging 50 clips: ${late} of ${frames.length} frames later than 20 ms`)

  await film(clip, { seconds: layeredSeconds, fps, keyFrames: 1 }, numberedFrame)
  await page.goto(origin)
  await exportLayers(page)
} finally {
  await browser.close()
  await close()
  rmSync(folder, { recursive: true, force: true })
}

/** So many frames a second `ffmpeg` writes of the same clip, at the same bit rate. Null on a machine without it. */
function encodedBeside(): number | null {
  const out = join(folder, 'beside.mp4')
  const args = ['-y', '-v', 'error', '-i', clip, '-c:v', 'libx264', '-preset', 'veryfast', '-b:v', '20M', out]
  const start = Date.now()
  const { status } = spawnSync('ffmpeg', args)
  return status === 0 ? (seconds * fps * 1000) / (Date.now() - start) : null
}

/** Writes a film with more and more clips on top of each other, in both usual sizes. */
async function exportLayers(page: Page): Promise<void> {
  const pick = async (name: string) => {
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name, exact: true }).click()
    await (await chooser).setFiles(clip)
  }
  await pick('Cut Video')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  let layers = 1
  for (const wanted of [1, 3, 6]) {
    for (; layers < wanted; layers++) {
      await pick('Overlay')
      // What was added is chosen, and shows its own tools.
      await page.getByRole('button', { name: 'Remove noise' }).waitFor()
      await page.getByRole('button', { name: 'Back', exact: true }).last().click()
    }
    for (const size of ['720 P', '1080 P']) {
      await page.getByRole('button', { name: 'Export' }).click()
      const again = page.getByRole('button', { name: 'Other settings' })
      const choice = page.getByRole('radio', { name: size, exact: true })
      await again.or(choice).first().waitFor()
      if (await again.isVisible()) await again.click()
      await choice.click()
      const start = Date.now()
      await page.getByRole('dialog').getByRole('button', { name: 'Export' }).click()
      await page.getByText('Your video is ready!').waitFor()
      const written = (layeredSeconds * fps * 1000) / (Date.now() - start)
      console.log(`export, ${size}, layers: ${wanted}: ${written.toFixed(1)} frames a second`)
      await page.keyboard.press('Escape')
      await page.getByRole('dialog').waitFor({ state: 'detached' })
    }
  }
}

/** Jumps through the film, and waits for the picture of the place each time. Answers the times, the shortest first. */
async function seek(page: Page): Promise<number[]> {
  const times: number[] = []
  await page.getByRole('region', { name: 'Timeline' }).hover()
  let at = 0
  for (const second of [7, 2, 9, 4, 1, 8, 3, 6, 0.5, 5]) {
    await page.waitForTimeout(500)
    // Listens before the wheel turns: a busy page takes what a hand does before what it is asked.
    await page.evaluate(expectFrame, second * fps)
    // Sideways: up and down it may move the rows. 50 pixels are a second.
    await page.mouse.wheel((second - at) * 50, 0)
    times.push(await (await page.waitForFunction(() => watch.tookMs)).jsonValue())
    at = second
  }
  return times.sort((one, other) => one - other)
}

interface Watch {
  opened: { timeline: number; picture: number } | null
  numbers: Set<number>
  number: number
  tookMs: number
}
declare const watch: Watch

/** Looks at each drawn frame of the editor, and notes its number and when the first one came. */
function watchPicture(bits: number): void {
  const own: Watch = { opened: null, numbers: new Set(), number: -1, tookMs: 0 }
  Object.assign(window, { watch: own })
  let [chosen, timeline] = [0, 0]
  addEventListener('change', () => (chosen ||= performance.now()), true)
  const small = new OffscreenCanvas(bits, 1).getContext('2d', { willReadFrequently: true })!
  const look = () => {
    requestAnimationFrame(look)
    const canvas = document.querySelector<HTMLCanvasElement>('#editorPicture canvas')
    if (!chosen || !canvas?.width) return
    const now = Math.round(performance.now() - chosen)
    if (document.querySelector('section[aria-label=Timeline]')) timeline ||= now
    const { width, height } = canvas
    for (let bit = 0; bit < bits; bit++)
      small.drawImage(canvas, ((bit + 0.4) * width) / bits, height * 0.04, 2, 2, bit, 0, 1, 1)
    const { data } = small.getImageData(0, 0, bits, 1)
    if (!data[3]) return
    own.number = 0
    for (let bit = 0; bit < bits; bit++) if (data[bit * 4]! > 127) own.number += 2 ** bit
    own.numbers.add(own.number)
    own.opened ??= { timeline, picture: now }
  }
  look()
}

/** Notes how many milliseconds it takes from the next turn of the wheel until this frame shows. */
function expectFrame(number: number): void {
  watch.tookMs = 0
  const begin = () => {
    const start = performance.now()
    const look = () => {
      if (Math.abs(watch.number - number) > 1) requestAnimationFrame(look)
      else watch.tookMs = Math.max(1, Math.round(performance.now() - start))
    }
    look()
  }
  addEventListener('wheel', begin, { once: true, capture: true })
}

/** Moves a finger over the timeline, a little with each frame of the screen. Answers the time between them. */
async function dragTimeline(): Promise<number[]> {
  const timeline = document.querySelector('section[aria-label=Timeline]') as HTMLElement
  const { left, top } = timeline.getBoundingClientRect()
  // Made-up fingers cannot be captured.
  timeline.setPointerCapture = () => {}
  const touch = (type: string, x: number) =>
    timeline.dispatchEvent(
      new PointerEvent(type, {
        clientX: left + x,
        clientY: top + 60,
        pointerId: 1,
        pointerType: 'touch',
        bubbles: true,
      }),
    )
  const times: number[] = []
  touch('pointerdown', 20)
  for (let [x, last] = [20, performance.now()]; x < 1500; x += 5) {
    touch('pointermove', x)
    const now = await new Promise(requestAnimationFrame)
    times.push(now - last)
    last = now
  }
  touch('pointercancel', 1500)
  return times.slice(1)
}

/** So many frames a second the browser's encoder takes of such a film when it has nothing to wait for. */
async function encoderAlone({ width, height, fps }: { width: number; height: number; fps: number }): Promise<number> {
  const encoder = new VideoEncoder({ output: () => {}, error: console.error })
  encoder.configure({ codec: 'avc1.640028', width, height, framerate: fps, bitrate: 20_000_000 })
  const drawn = Array.from({ length: 20 }, (_, number) => {
    const data = new Uint8Array(width * height * 1.5)
    const [blues, reds] = [width * height, width * height * 1.25]
    for (let y = 0; y < height; y++)
      for (let x = 0; x < width; x++) {
        const [r, g, b] = [(x + number * 7) & 255, (y + x + number * 3) & 255, ((x ^ y) & 63) + 64]
        data[y * width + x] = 16 + 0.183 * r + 0.614 * g + 0.062 * b
        if ((x | y) & 1) continue
        const at = (y * width) / 4 + x / 2
        data[blues + at] = 128 - 0.101 * r - 0.339 * g + 0.439 * b
        data[reds + at] = 128 + 0.439 * r - 0.399 * g - 0.04 * b
      }
    return data
  })
  const count = 200
  const start = performance.now()
  for (let frame = 0; frame < count; frame++) {
    const timestamp = (frame * 1e6) / fps
    const size = { codedWidth: width, codedHeight: height }
    const picture = new VideoFrame(drawn[frame % drawn.length]!, { format: 'I420', ...size, timestamp })
    encoder.encode(picture)
    picture.close()
    if (encoder.encodeQueueSize > 4)
      await new Promise((resolve) => encoder.addEventListener('dequeue', resolve, { once: true }))
  }
  await encoder.flush()
  encoder.close()
  return (count * 1000) / (performance.now() - start)
}
