/*
 * Turns a request into one finished file and, separately, guesses how long that will take. Both
 * `generate` and `estimateSeconds` get their list of makings from `makingsOf`, so the guess covers
 * the steps that are then run. `generate` runs them strictly in order and hands the growing list
 * of made files to `resultOf`, which picks a maker from the table or the flow path and saves
 * pictures that come back unsaved. The last file is the answer, while remarks from earlier steps
 * are gathered into it.
 */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { spoiltTemplates, transcript, unwearableStyles } from '@server/generator/answers'
import { changedClip, colourisedFilm, enhancedFilm, smootherFilm } from '@server/generator/changedFilms'
import {
  changedByFlow,
  cutOutPicture,
  editedPicture,
  enlargedPicture,
  erasedPicture,
  swappedFaces,
  variedPicture,
} from '@server/generator/changedPictures'
import { setContentFolder } from '@server/generator/contentFolder'
import { parallaxFilm, photoFilm, sceneFilm } from '@server/generator/newFilms'
import { newLogo, newPicture } from '@server/generator/newPictures'
import { savePng } from '@server/generator/pixels/picture'
import { newPortrait } from '@server/generator/portraits'
import { fileOf, inputOf, type Order, stepsOf } from '@server/generator/request'
import { isClipTemplate } from '@server/generator/templates/templates'
import { triedOn } from '@server/generator/tryOn'
import { convertedFilm, convertedSound } from '@server/generator/video/convert'
import { clipSeconds, soundSeconds } from '@server/generator/video/estimates'
import { cutOutFilm, erasedFilm } from '@server/generator/video/markedFilms'
import { costumes, looks, places } from '@server/generator/words/vocabulary'
import { readWish } from '@server/generator/words/wish'
import type { Edited } from '@server/generator/workshop'
import { lookOnce, readSeconds } from '@server/jobs/clipSeconds'
import {
  type EstimateSeconds,
  type Generate,
  GenerationError,
  type GenerationRequest,
  type GenerationResult,
} from '@server/jobs/generator'
import { clipFilesOf, type Made, type Making, makingsOf, offers } from '@server/jobs/making'
import { textOf } from '@server/values'
import { type FlowId, isFlow } from '@/jobs/flowKinds'

/**
 * A maker may hand back a picture still in memory or a result whose file is already written;
 * `resultOf` brings both to the second form.
 */
type Maker = (order: Order) => Promise<Edited | GenerationResult>

/**
 * The mapped type demands an entry for every kind in `Made` that is no flow, so a new kind without
 * a maker does not compile.
 */
const makers: { readonly [what in Exclude<Made, FlowId>]: Maker } = {
  newPicture,
  newFilm: sceneFilm,
  portrait: newPortrait,
  photoFilm,
  enlarged: enlargedPicture,
  cutOut: cutOutPicture,
  beautified: editedPicture,
  edited: editedPicture,
  triedOn,
  clip: changedClip,
  '/image/logo': newLogo,
  '/image/faceswap_single': swappedFaces,
  '/image/inpaint': erasedPicture,
  '/image/variations': variedPicture,
  '/image/parallax': parallaxFilm,
  '/image/check': unwearableStyles,
  '/video/check': spoiltTemplates,
  '/video/convert': ({ request }) =>
    request.inputs.sound
      ? convertedSound(request, request.inputs.sound)
      : convertedFilm(request, inputOf(request, 'video')),
  '/video/erase': ({ request }) => erasedFilm(request, inputOf(request, 'video')),
  '/video/enhance': enhancedFilm,
  '/video/colorize': colourisedFilm,
  '/video/interpolate': smootherFilm,
  '/video/segment': ({ request }) => cutOutFilm(request, inputOf(request, 'video')),
  '/video/transcribe': transcript,
}

/** Makes the result of any job. The same request gives the same result. */
export const generate: Generate = async (request) => {
  setContentFolder(request.assetsFolder)
  request.onProgress(0.02)
  const makings = makingsOf(request)
  // Comes before any folder is made, so an unknown flow ends the job with nothing written. Only
  // the first making is looked at, and there has to be one.
  expectKnownFlow(request, makings[0]!)
  const made: string[] = []
  let [standIn, drawing, cropped] = [false, false, false]
  const missing = new Set<string>()
  // One step after the other; each may take up what an earlier one made.
  for (const [index, making] of makings.entries()) {
    const isLast = index === makings.length - 1
    // Pictures are all saved as `result.png`, so steps sharing a folder would overwrite files that
    // later steps may still read. Of three steps, the first two write to `step0` and `step1`, the
    // last straight to the request's folder; a single step gets no folder of its own.
    const outputFolder = isLast ? request.outputFolder : join(request.outputFolder, `step${index}`)
    await mkdir(outputFolder, { recursive: true })
    // Each step reports 0 to 1 of itself, which is squeezed into its part of the whole: halfway
    // through the second of three steps gives (1 + 0.5) / 3 = 0.5.
    const onProgress = (share: number) => request.onProgress((index + share) / makings.length)
    const result = await resultOf({ ...request, outputFolder, onProgress }, making, made)
    // Once true, these marks stay true: the final file rests on what earlier steps made.
    standIn ||= result.standIn ?? false
    drawing ||= result.drawing ?? false
    cropped ||= result.cropped ?? false
    for (const words of result.missing ?? []) missing.add(words)
    // Pushed only after the step is done, so a maker sees just the files of the steps before it,
    // in their order.
    made.push(result.file)
  }
  request.onProgress(1)
  return { file: made.at(-1)!, standIn, drawing, cropped, missing: [...missing] }
}

async function resultOf(
  request: GenerationRequest,
  { what, step, ...sources }: Making,
  made: string[],
): Promise<GenerationResult> {
  const filesBehind = (all: readonly string[]) => all.map((source) => fileOf(source, request, made))
  const order = { request, step, made, clips: filesBehind(sources.clips), pictures: filesBehind(sources.pictures) }
  const result = await (isFlow(what) ? changedByFlow(what, order) : makers[what](order))
  // Whoever returns a file has saved it already; from here on there is a picture to write.
  if ('file' in result) return result
  const { picture, ...rest } = result
  const file = join(request.outputFolder, 'result.png')
  await savePng(picture, file)
  // Everything else the maker told, such as missing words, travels on beside the file.
  return { file, ...rest }
}

/** Where nothing but the name of a flow was sent, that has to say what is wanted. */
function expectKnownFlow(request: GenerationRequest, { what, step }: Making): void {
  const isNamed = what === 'clip' || what === 'portrait' || what === 'photoFilm'
  // Steps of the request's own, or the avatar route, make the check needless, whatever the id
  // says.
  if (!isNamed || stepsOf(request).length || request.route === '/image/avatarize') return
  const id = textOf(request.parameters.flow_id)
  const wish = readWish(step.prompt)
  // A clip needs an id that is a template. For portraits and photo films it is the step's prompt
  // that counts: one known costume, look or place is enough.
  const isKnown = what === 'clip' ? isClipTemplate(id) : wish.find(costumes) || wish.find(looks) || wish.find(places)
  if (!isKnown) throw new GenerationError(404, 'unknown_flow', `There is no flow "${id}"`)
}

/** Most pictures take so long, and new ones in the large size so much longer. */
const usualSeconds = 5
const largeSeconds = 5

/** Measured on eight cores; what matters is that the bar a person watches moves evenly and reaches its end. */
export const estimateSeconds: EstimateSeconds = async (request) => {
  const look = lookOnce(readSeconds)
  // Starts at one second, so the estimate is never zero, even for very quick steps.
  let sum = 1
  for (const making of makingsOf(request)) {
    // Kinds without seconds of their own count as usual ones: a new picture in 2K then comes to 1
    // + 5 + 5 = 11.
    const { pace, hears, seconds = usualSeconds } = offers[making.what]
    const [clip] = clipFilesOf(making, request.inputs)
    const isLarge = making.what === 'newPicture' && making.step.output.resolution === '2K'
    // Work on a clip depends on its length, so it is measured from the file; without a pace or a
    // clip the fixed seconds are taken.
    if (pace && clip) sum += await (hears ? soundSeconds(clip, pace, look) : clipSeconds(clip, pace, request, look))
    else sum += seconds + (isLarge ? largeSeconds : 0)
  }
  return sum
}
