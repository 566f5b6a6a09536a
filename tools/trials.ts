// What the generator makes of some photos, and each result beside them:
// `node tools/run.mjs tools/trials.ts JOBS.json FOLDER [part of a name]`. JOBS.json is a list of `Trial`.
import { mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { generate } from '@server/generator/generate'
import { GenerationError, type GenerationRequest } from '@server/jobs/generator'
import sharp, { type OverlayOptions } from 'sharp'
import { isFlow } from '@/jobs/flowKinds'
import { buildBeautifyRequest } from '@/jobs/flowSteps'

/**
 * One job of the list. `name` is matched against the part given on the command line and names the
 * results, so two trials of the same name overwrite each other's pictures.
 */
interface Trial {
  name: string
  /** "swap" gives the second photo the face of the first. All other names are below, or those of the flows. */
  make: string
  /** Paths from the folder of the list. */
  photos?: string[]
  words?: string
  /** What "tryOn" puts on, such as "hair/copper". */
  items?: string[]
  /** What "erase" takes away: left, top, width and height, as shares of the photo. */
  boxes?: [number, number, number, number][]
}

const [list = '', folder = '', part = ''] = process.argv.slice(2)
/**
 * Without a third argument `part` is empty, which every name includes, so all trials run.
 */
const trials = (JSON.parse(readFileSync(list, 'utf8')) as Trial[]).filter(({ name }) => name.includes(part))
mkdirSync(folder, { recursive: true })

/**
 * What depends on the trial; the loop below adds the folders, the signal and the rest.
 */
type Sent = Pick<GenerationRequest, 'route' | 'parameters' | 'inputs'>
/**
 * Keys of the inputs by the place of the photo: the second one becomes "image2".
 */
const names = ['image', 'image2', 'image3', 'image4']

/**
 * Turns a trial into the route and parameters that the generator expects. Names of flows are
 * looked up first, so a flow would win over a case of the same name below.
 */
async function sent({ make, photos = [], words = '', items = [], boxes = [] }: Trial): Promise<Sent> {
  // Seen from the list's folder, not from where the command was started.
  const files = photos.map((photo) => resolve(dirname(list), photo))
  const inputs = Object.fromEntries(files.map((file, at) => [names[at]!, file]))
  // A flow of one step that gets all photos; "user:image2" points to the key "image2" of the
  // inputs.
  const asked = (prompt: string, model = '', params = {}) => ({
    steps: [
      { prompt, model, params, inputs: Object.keys(inputs).map((name) => ({ source: `user:${name}`, role: 'image' })) },
    ],
  })
  const run = (parameters: Sent['parameters']): Sent => ({ route: '/flow/run', inputs, parameters })
  if (isFlow(make)) return run({ flow_id: make, ...asked(words) })
  switch (make) {
    case 'new':
    case 'edit':
      return run(asked(words))
    case 'portrait':
      return { route: '/image/avatarize', inputs, parameters: { prompt: words } }
    case 'swap':
      return { route: '/image/faceswap_single', inputs: { image: files[0]!, target: files[1]! }, parameters: {} }
    case 'tryOn':
      return run({ items: items.map((item) => `packages/funnel_stylmo/assets/${item}.webp`) })
    case 'cutOut':
      return run(asked('', 'rembg'))
    case 'enhance':
      return run(asked('', 'topaz-upscale-image', { upscale_factor: 2 }))
    case 'beautify':
      return run(asked(String(buildBeautifyRequest()[0]!.prompt)))
    case 'erase':
      return { route: '/image/inpaint', inputs: { ...inputs, mask: await maskOf(files[0]!, boxes) }, parameters: {} }
  }
  throw new Error(`Nothing is called "${make}".`)
}

/**
 * Draws white boxes on black, as large as the photo. Shares become pixels: [0.25, 0.5, 0.5, 0.25]
 * on 1000 by 800 is a box at 250, 400 that is 500 wide and 200 high.
 */
async function maskOf(photo: string, boxes: NonNullable<Trial['boxes']>): Promise<string> {
  const { width = 1, height = 1 } = await sharp(photo).metadata()
  const marked = boxes.map(([x, y, w, h]) => {
    const [left, top] = [x * width, y * height]
    return `<rect x="${left}" y="${top}" width="${w * width}" height="${h * height}" rx="${width / 60}" fill="#fff"/>`
  })
  // The process number keeps two runs in the same folder apart. Within a run the trials follow one
  // another, so they can share the name.
  const mask = join(folder, `mask-${process.pid}.png`)
  const drawing = `<svg width="${width}" height="${height}"><rect width="100%" height="100%"/>${marked.join('')}</svg>`
  await sharp(Buffer.from(drawing)).png().toFile(mask)
  return mask
}

/** The photos and what came of them, in one row. */
async function showBeside(photos: string[], result: string, file: string): Promise<void> {
  const height = 900
  const row: OverlayOptions[] = []
  let width = 0
  for (const one of [...photos, result]) {
    // `rotate` without an angle turns the photo as its camera data says. What is transparent
    // becomes red, so that the edges of a cut-out show.
    const shown = sharp(one).rotate().resize({ height }).flatten({ background: '#c8281e' })
    const { data, info } = await shown.png().toBuffer({ resolveWithObject: true })
    row.push({ input: data, left: width, top: 0 })
    width += info.width + 8
  }
  // Made after the loop, when the width is known. The gap of 8 behind the last picture is taken
  // off again: three pictures of 600 give 1816.
  const paper = sharp({ create: { width: width - 8, height, channels: 3, background: '#fff' } })
  await paper.composite(row).jpeg({ quality: 90 }).toFile(file)
}

for (const trial of trials) {
  const { name, photos = [] } = trial
  const start = performance.now()
  // A folder for this trial alone, removed at the end even when it fails; the result is moved out
  // before that.
  const outputFolder = mkdtempSync(join(folder, 'job-'))
  // Nobody cancels a trial or watches its progress, but the request has to carry both.
  const watch = { signal: new AbortController().signal, onProgress: () => {} }
  try {
    const request = { ...(await sent(trial)), ...watch, outputFolder, extension: 'png', assetsFolder: 'public' }
    const { file, ...notes } = await generate(request)
    const result = join(folder, `${name}.png`)
    renameSync(file, result)
    const sources = photos.map((photo) => resolve(dirname(list), photo))
    await showBeside(sources, result, join(folder, `${name}-beside.jpg`))
    const told = Object.keys(notes).length ? JSON.stringify(notes) : ''
    // Seconds with one decimal: 12,345 ms are shown as 12.3.
    console.log(`${name}: ${Math.round((performance.now() - start) / 100) / 10} s ${told}`)
  } catch (error) {
    // A refusal by the generator is a result and takes one line; any other error is shown in full.
    // Both let the next trial go on.
    if (!(error instanceof GenerationError)) console.error(error)
    else console.log(`${name}: refused, ${error.errorCode}: ${error.message}`)
  } finally {
    rmSync(outputFolder, { recursive: true })
  }
}
