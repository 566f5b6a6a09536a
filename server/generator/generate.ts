import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { zipped } from '@server/generator/archive'
import { setContentFolder } from '@server/generator/contentFolder'
import { editedByWords } from '@server/generator/edits'
import { faceAt } from '@server/generator/faces/chosen'
import { mainFace, studied } from '@server/generator/faces/study'
import { canWear, swapped } from '@server/generator/faces/swap'
import {
  editedFilm,
  expectScene,
  filesFor,
  isCameraMove,
  lookOf,
  maskOf,
  photoFilm,
  sceneFilm,
  workedFilm,
} from '@server/generator/films'
import { type FlowMaterial, flowNamed, flows, peopleAround } from '@server/generator/flows'
import { cutSubject, subjectOf } from '@server/generator/found'
import { logoOf } from '@server/generator/logos/logo'
import { looked } from '@server/generator/looks/looks'
import { openPicture, pngBytes, resized, savePng, within } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { charactersOf } from '@server/generator/portraits/character'
import { portraitOf } from '@server/generator/portraits/portrait'
import { type Sitter, sitterFrom } from '@server/generator/portraits/sitter'
import { portraitStyle } from '@server/generator/portraits/style'
import { largestFactor, portraitSize, saveEnlarged } from '@server/generator/repair/enhance'
import { without } from '@server/generator/repair/inpaint'
import { variationsOf } from '@server/generator/repair/variations'
import { type Asked, attemptOf, fileOf, inputOf, type Step, sizeOf, stepsOf } from '@server/generator/request'
import { finished } from '@server/generator/scenes/finish'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { withWeather } from '@server/generator/scenes/weather'
import { clipRefusals, templateFilm } from '@server/generator/templates/templateFilm'
import { isClipTemplate } from '@server/generator/templates/templates'
import { convertedFilm, convertedSound } from '@server/generator/video/convert'
import { clipSeconds } from '@server/generator/video/estimates'
import { cutOutFilm, erasedFilm } from '@server/generator/video/markedFilms'
import { speechIn } from '@server/generator/video/speech'
import { costumes, looks, places } from '@server/generator/words/vocabulary'
import { ownWords, readWish } from '@server/generator/words/wish'
import type { Edited } from '@server/generator/workshop'
import {
  type EstimateSeconds,
  type Generate,
  GenerationError,
  type GenerationRequest,
  type GenerationResult,
} from '@server/jobs/generator'
import { type Making, makingsOf } from '@server/jobs/making'
import { textOf } from '@server/values'

/** Makes the result of any job. The same request gives the same result. */
export const generate: Generate = async (request) => {
  setContentFolder(request.assetsFolder)
  request.onProgress(0.02)
  const result = await routeOf(request.route)(request)
  request.onProgress(1)
  return result
}

type Maker = (request: GenerationRequest) => Promise<GenerationResult>

const routes: Record<string, Maker> = {
  '/flow/run': runFlow,
  '/match/workflow': runFlow,
  '/image/avatarize': avatar,
  '/image/logo': logo,
  '/image/faceswap_single': faceSwap,
  '/image/inpaint': inpaint,
  '/image/variations': variations,
  '/image/parallax': (request) => {
    const { motion_type: move } = request.parameters
    return photoFilm(request, [inputOf(request, 'image')], '', {}, { move: isCameraMove(move) ? move : 'zoom_in' })
  },
  '/video/check': check,
  '/video/convert': (request) =>
    request.inputs.sound
      ? convertedSound(request, request.inputs.sound)
      : convertedFilm(request, inputOf(request, 'video')),
  '/video/erase': (request) => erasedFilm(request, inputOf(request, 'video')),
  '/video/enhance': workedFilm,
  '/video/colorize': workedFilm,
  '/video/interpolate': workedFilm,
  '/video/segment': (request) => cutOutFilm(request, inputOf(request, 'video')),
  '/video/transcribe': transcribe,
}

function routeOf(route: string): Maker {
  if (!Object.hasOwn(routes, route)) throw new GenerationError(404, 'unknown_route', `There is no route "${route}"`)
  return routes[route]!
}

async function saved(request: GenerationRequest, { picture, ...rest }: Edited): Promise<GenerationResult> {
  const file = join(request.outputFolder, 'result.png')
  await savePng(picture, file)
  return { file, ...rest }
}

/** One step after the other; each may take up what an earlier one made. */
async function runFlow(request: GenerationRequest): Promise<GenerationResult> {
  const id = textOf(request.parameters.flow_id)
  if (request.inputs.video && isClipTemplate(id))
    return templateFilm(request, request.inputs.video, id, wordsIn(request.parameters))
  if (!stepsOf(request).length) return runNamedFlow(request, id)
  const makings = makingsOf(request)
  const made: string[] = []
  let standIn = false
  const missing = new Set<string>()
  for (const [index, making] of makings.entries()) {
    const folderRequest = {
      ...request,
      onProgress: (share: number) => request.onProgress((index + share) / makings.length),
    }
    const result = await runStep(folderRequest, making, id, made, index === makings.length - 1)
    standIn ||= result.standIn ?? false
    for (const words of result.missing ?? []) missing.add(words)
    made.push(result.file)
  }
  return { file: made.at(-1)!, standIn, missing: [...missing] }
}

async function runStep(
  request: GenerationRequest,
  making: Making,
  flowId: string,
  made: string[],
  last: boolean,
): Promise<GenerationResult> {
  const { what, step } = making
  const filesBehind = (sources: readonly string[]) => sources.map((source) => fileOf(source, request, made))
  const [clips, pictures] = [filesBehind(making.clips), filesBehind(making.pictures)]
  if (what === 'clip') return editedFilm(request, clips[0]!, step.prompt, pictures)
  if (what === 'newFilm') return sceneFilm(request, step)
  if (what === 'photoFilm')
    return photoFilm(request, pictures.slice(0, 2), step.prompt, step.output, {
      together: step.inputs.some(({ role }) => role === 'person'),
    })
  const file = join(request.outputFolder, last ? 'result.png' : `step${made.length}.png`)
  if (what === 'enlarged') {
    const factor = Math.min(largestFactor, Math.max(1, Number(step.params.upscale_factor) || largestFactor))
    await saveEnlarged(await openPicture(pictures[0]!), factor, file, request)
    return { file }
  }
  const { picture, ...rest } = await stepPicture(request, making, flowId, pictures, made)
  await savePng(picture, file)
  return { file, ...rest }
}

async function stepPicture(
  request: GenerationRequest,
  { what, step }: Making,
  flowId: string,
  pictures: string[],
  made: string[],
): Promise<Edited> {
  const { prompt } = step
  if (what === 'newPicture') return newPicture(step, attemptOf(request))
  const picture = await openPicture(pictures[0]!)
  if (what === 'cutOut') {
    const subject = await subjectOf(picture)
    return subject ? { picture: await cutSubject(picture, subject) } : { picture, standIn: true }
  }
  const flow = flowNamed(what)
  const masks = filesFor(request, step, made, 'mask')
  const material: FlowMaterial = {
    picture,
    others: await Promise.all(
      pictures
        .slice(1)
        .filter((file) => !masks.includes(file))
        .map(openPicture),
    ),
    mask: masks[0] ? await maskOf(masks[0], picture.width, picture.height) : undefined,
    prompt,
    words: ownWords(prompt),
    point: pointIn(prompt),
    seed: requestSeed(request, prompt, flowId),
    attempt: attemptOf(request),
    watch: request,
  }
  if (flow) return flow(material)
  if (isAvatar(request, flowId, prompt)) return avatarFrom(request, pictures, prompt, step.output)
  return editedByWords(picture, material.words, material)
}

/** Templates that dress a person up make a new portrait; everything else changes the photo that was sent. */
function isAvatar({ parameters, route }: GenerationRequest, flowId: string, prompt: string): boolean {
  if (route === '/image/avatarize') return true
  // Requests that do not say their kind: an item of a catalogue has an id, a sentence in the chat has none.
  const isTemplate = typeof parameters.kind === 'string' ? parameters.kind === 'avatar' : flowId !== ''
  const wish = readWish(prompt)
  return isTemplate && Boolean(wish.find(costumes) ?? wish.find(places))
}

const requestSeed = (request: GenerationRequest, ...parts: unknown[]): number =>
  seedOf(...parts, ...(attemptOf(request) ? [attemptOf(request)] : []))

/** "0.5123,0.3870" in a prompt is where the person tapped a face. */
function pointIn(prompt: string): FlowMaterial['point'] {
  const found = prompt.match(/\b([01]\.\d{2,}),\s*([01]\.\d{2,})/)
  return found ? { x: Number(found[1]), y: Number(found[2]) } : undefined
}

async function newPicture({ prompt, output }: Pick<Step, 'prompt' | 'output'>, attempt: number): Promise<Edited> {
  const wish = readWish(prompt)
  const { width, height } = sizeOf(output, false)
  const plan = planScene(wish, attempt)
  expectScene(wish)
  // Drawn larger than needed: leaves, windows and stars need the finer edges.
  const modelled = plan.place === 'room' || plan.place === 'studio'
  const scale = modelled ? 1 : Math.max(width, height) > 1500 ? 1.25 : 1.6
  const large = await stageOf(plan).frame(Math.round(width * scale), Math.round(height * scale), 0)
  const scene = finished(await resized(large, width, height), plan.seed, { grainy: modelled ? 0.004 : 0.009 })
  const look = lookOf(wish, plan.place)
  const outside = withWeather(scene, modelled ? 'clear' : plan.daylight.weather, plan.seed, 0)
  return { picture: look ? looked(outside, look, plan.seed) : outside, missing: wish.missing() }
}

/** Without steps the flow's id decides: one of the backend's own, or one whose words name a portrait. */
async function runNamedFlow(request: GenerationRequest, id: string): Promise<GenerationResult> {
  if (!id) {
    // The one tool that sends a face and nothing else wants to see its moods.
    return saved(request, await flows.emotions!(await materialOf(request, '')))
  }
  const flow = flowNamed(id)
  if (flow) return saved(request, await flow(await materialOf(request, '')))
  const words = id.replace(/[_-]+/g, ' ')
  const wish = readWish(words)
  if (!wish.find(costumes) && !wish.find(looks) && !wish.find(places))
    throw new GenerationError(404, 'unknown_flow', `There is no flow "${id}"`)
  if (request.extension === 'mp4') return photoFilm(request, [inputOf(request, 'image')], words, {})
  return saved(request, await avatarFrom(request, portraitFiles(request), words, {}))
}

async function materialOf(request: GenerationRequest, prompt: string): Promise<FlowMaterial> {
  const picture = await openPicture(inputOf(request, 'image'))
  return {
    picture,
    others: request.inputs.image2 ? [await openPicture(request.inputs.image2)] : [],
    mask: request.inputs.mask ? await maskOf(request.inputs.mask, picture.width, picture.height) : undefined,
    prompt,
    words: prompt,
    seed: requestSeed(request, String(request.parameters.flow_id)),
    attempt: attemptOf(request),
    watch: request,
  }
}

const portraitFiles = ({ inputs }: GenerationRequest): string[] =>
  ['image', 'image2'].flatMap((name) => inputs[name] ?? [])

async function avatar(request: GenerationRequest): Promise<GenerationResult> {
  const steps = stepsOf(request)
  const id = String(request.parameters.flow_id ?? '')
  const prompt =
    steps.map(({ prompt: text }) => text).join(' ') ||
    String(request.parameters.prompt ?? '') ||
    id.replace(/[_-]+/g, ' ')
  const files = portraitFiles(request)
  if (!files.length) {
    if (!prompt) throw new GenerationError(404, 'missing_input', 'The input "image" was not sent')
    return saved(request, await newPicture({ prompt, output: steps.at(-1)?.output ?? {} }, attemptOf(request)))
  }
  if (request.extension === 'mp4') return photoFilm(request, files, prompt, steps.at(-1)?.output ?? {})
  return saved(request, await avatarFrom(request, files, prompt, steps.at(-1)?.output ?? {}))
}

async function avatarFrom(
  request: GenerationRequest,
  files: string[],
  prompt: string,
  output: Record<string, unknown>,
): Promise<Edited> {
  const sitters: Sitter[] = []
  for (const file of files.slice(0, 2)) {
    const sitter = await sitterFrom(file)
    if (!sitter)
      throw new GenerationError(
        415,
        'no_face',
        'No face can be seen in this photo; use one that shows the face closely and from the front.',
      )
    sitters.push(sitter)
    request.onProgress(0.6 * (sitters.length / files.length))
  }
  const wish = readWish(ownWords(prompt))
  const size = sizeOf({ ratio: '3:4', ...output }, false)
  const seed = requestSeed(request, prompt)
  const style = portraitStyle(wish, seed % 5)
  const picture =
    style.kind === 'character'
      ? await charactersOf(sitters, style, size, seed)
      : await portraitOf(sitters, style, size, seed)
  return { picture, missing: wish.missing() }
}

async function logo(request: GenerationRequest): Promise<GenerationResult> {
  const { prompt, style_prompt: style, company_name: name, keywords, version } = request.parameters
  const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
  const order = {
    description: text(prompt),
    keywords: Array.isArray(keywords) ? keywords.map(text) : [],
    style: text(style),
    name: text(name),
    version: (Number(version) || 0) + attemptOf(request),
  }
  const { picture, fits } = await logoOf(order)
  return saved(request, { picture, standIn: !fits })
}

async function faceSwap(request: GenerationRequest): Promise<GenerationResult> {
  const [from, to] = [inputOf(request, 'image'), inputOf(request, 'target')]
  const source = await studied(await portraitSize(await openPicture(from)))
  const face = mainFace(source)
  if (!face) throw new GenerationError(415, 'no_face', 'No face can be seen in the face photo.')
  let target = await studied(await openPicture(to))
  const numbers = String(request.parameters.face_center_points ?? '')
    .split(',')
    .map(Number)
    .filter(Number.isFinite)
  const points = Array.from({ length: Math.floor(numbers.length / 2) }, (_, index) => ({
    x: numbers[index * 2]!,
    y: numbers[index * 2 + 1]!,
  }))
  const chosen = points.length ? points.flatMap((point) => faceAt(target, point) ?? []) : target.faces.slice(0, 1)
  if (!chosen.some((one) => canWear(face, one)))
    throw new GenerationError(415, 'no_face', 'No face can be seen from the front at the chosen places.')
  for (const [index, one] of [...new Set(chosen)].entries()) {
    if (!canWear(face, one)) continue
    target = { ...target, picture: await swapped(source, face, target, one) }
    request.onProgress(0.3 + (0.6 * (index + 1)) / chosen.length)
  }
  return saved(request, { picture: target.picture })
}

async function inpaint(request: GenerationRequest): Promise<GenerationResult> {
  const picture = await openPicture(inputOf(request, 'image'))
  const mask = await maskOf(inputOf(request, 'mask'), picture.width, picture.height)
  const avoid = await peopleAround(picture, mask)
  const { signal } = request
  return saved(request, { picture: await without(picture, mask, { avoid, signal }) })
}

async function variations(request: GenerationRequest): Promise<GenerationResult> {
  const picture = await within(await openPicture(inputOf(request, 'image')), 1600)
  const files = []
  for await (const one of variationsOf(picture, requestSeed(request, 'variations'))) {
    request.signal.throwIfAborted()
    files.push({ name: `${files.length + 1}.png`, data: await pngBytes(one) })
    request.onProgress(0.3 + files.length / 10)
  }
  const file = join(request.outputFolder, 'result.zip')
  await writeFile(file, zipped(files))
  return { file }
}

/** What somebody wrote for a template. Longer texts would be too small to read. */
function wordsIn({ words }: GenerationRequest['parameters']): string {
  const all = (Array.isArray(words) ? words : [words])
    .filter((text) => typeof text === 'string')
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim()
  // By signs: half an emoji cannot be drawn.
  return [...all].slice(0, 40).join('')
}

/** Tells which templates a clip would be spoilt in, before anybody pays for one. */
async function check(request: GenerationRequest): Promise<GenerationResult> {
  const file = join(request.outputFolder, 'result.json')
  await writeFile(file, JSON.stringify({ refusals: await clipRefusals(request, inputOf(request, 'video')) }))
  return { file }
}

async function transcribe(request: GenerationRequest): Promise<GenerationResult> {
  const segments = await speechIn(inputOf(request, 'audio'))
  const file = join(request.outputFolder, 'result.json')
  await writeFile(file, JSON.stringify({ segments }))
  return { file, standIn: true }
}

/** Measured on eight cores; what matters is that the bar a person watches moves evenly and reaches its end. */
export const estimateSeconds: EstimateSeconds = (request) => {
  if (request.inputs.video) return clipSeconds(request)
  if (request.extension === 'mp4') return 14
  const steps = stepsOf(request)
  const id = textOf(request.parameters.flow_id)
  return 1 + Math.max(1, steps.length) * pictureSeconds(request, id, steps)
}

const flowSeconds: Record<string, number> = {
  agechanger: 9,
  couplechild: 9,
  littlefigure: 7,
  outpaint: 14,
  colorize: 7,
  dress: 8,
  hair: 7,
  restoreold: 16,
  skypaint: 6,
}

function pictureSeconds({ route, inputs }: Asked, id: string, steps: Step[]): number {
  if (flowSeconds[id]) return flowSeconds[id]
  if (route === '/image/avatarize') return 9
  if (route === '/image/inpaint' || route === '/image/variations') return 9
  if (!inputs.image && steps[0]) return steps[0].output.resolution === '2K' ? 12 : 7
  return 5
}
