/*
 * Gives tests of the generator a temporary folder, sample pictures in it and a way to run one
 * request. `prepare` has to finish before a request names one of the pictures, and `close` removes
 * the folder together with all results, so it comes last.
 */
import { mkdtempSync } from 'node:fs'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { generate } from '@server/generator/generate'
import type { GenerationRequest } from '@server/jobs/generator'
import sharp from 'sharp'

/** Two people in 480 × 320 pixels, out of a package's sample photo. */
const photo = 'node_modules/@vladmandic/face-api/demo/sample6.jpg'

/** Small photos in a folder of their own, and a way to have something made of them. */
export function generatorTrials() {
  // Made synchronously, so the paths from `at` can be used before anything is awaited.
  const folder = mkdtempSync(join(tmpdir(), 'tavimo-generator-'))
  const at = (name: string) => join(folder, name)
  // A complete request that does next to nothing; `changes` replace whole fields, so new
  // `parameters` are not merged with the old.
  const request = (changes: Partial<GenerationRequest>): GenerationRequest => ({
    route: '/flow/run',
    parameters: {},
    inputs: {},
    outputFolder: folder,
    extension: 'png',
    assetsFolder: 'public',
    signal: new AbortController().signal,
    onProgress: () => {},
    ...changes,
  })
  return {
    at,
    request,
    async prepare() {
      const part = (left: number, top: number, width: number, height: number) =>
        sharp(photo).extract({ left, top, width, height }).png()
      // 900 × 600 and 480 × 320 are both 3 : 2, so resizing neither crops nor distorts.
      await part(250, 250, 900, 600).resize(480, 320).toFile(at('people.png'))
      await part(1130, 180, 420, 460).toFile(at('face.png'))
      await part(100, 280, 640, 1000).toFile(at('bust.png'))
      await sharp({ create: { width: 96, height: 64, channels: 3, background: '#3a78b0' } })
        .png()
        .toFile(at('plain.png'))
      // A rectangle without a fill is black in SVG. The white spot covers x 20 to 80 and y 20 to
      // 60, in a picture as large as `people.png`.
      const spot = Buffer.from(
        '<svg width="480" height="320"><rect width="480" height="320"/><rect x="20" y="20" width="60" height="40" fill="#fff"/></svg>',
      )
      await sharp(spot).png().toFile(at('mask.png'))
    },
    close: () => rm(folder, { recursive: true, force: true }),
    async made(changes: Partial<GenerationRequest>) {
      // The folder stands after `changes`, so each run gets a new one and results of the same name
      // cannot overwrite each other.
      const result = await generate(request({ ...changes, outputFolder: await mkdtemp(at('job-')) }))
      return { ...result, bytes: await readFile(result.file) }
    },
  }
}

/** The parameters of one step. */
export const step = (prompt: string, inputs: string[] = [], more = {}) => ({
  steps: [
    {
      engine: 'gemini',
      prompt,
      inputs: inputs.map((name) => ({ source: `user:${name}`, role: 'image' })),
      outputs: [{}],
      ...more,
    },
  ],
})

/**
 * A list, so one comparison covers everything, as in `['png', 480, 320, false]`.
 */
export async function sizeOf(picture: Buffer) {
  const { width, height, format, hasAlpha } = await sharp(picture).metadata()
  return [format, width, height, hasAlpha]
}
