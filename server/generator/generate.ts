import { writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { zipped } from '@server/generator/archive'
import { type Edited, editedByWords, portraitSize } from '@server/generator/edits'
import { madeUp } from '@server/generator/faces/makeup'
import { mainFace, studied } from '@server/generator/faces/study'
import { faceAt, swapped } from '@server/generator/faces/swap'
import {
  editedFilm,
  filesFor,
  isCameraMove,
  lookOf,
  maskOf,
  newFilmSeconds,
  photoFilm,
  sceneFilm,
  workedFilm,
} from '@server/generator/films'
import { type FlowMaterial, flowNamed, flows, peopleAround } from '@server/generator/flows'
import { logoOf } from '@server/generator/logos/logo'
import { type Look, looked } from '@server/generator/looks/looks'
import { avatarOf, type Sitter } from '@server/generator/people/avatar'
import { openPicture, pngBytes, resized, savePng, within } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { enhanced } from '@server/generator/repair/enhance'
import { filledIn } from '@server/generator/repair/inpaint'
import { type Asked, fileOf, inputOf, type Step, sizeOf, stepsOf } from '@server/generator/request'
import { finished } from '@server/generator/scenes/finish'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { withWeather } from '@server/generator/scenes/weather'
import { speechIn } from '@server/generator/video/speech'
import { costumes, looks, places } from '@server/generator/words/vocabulary'
import { ownWords, readWish } from '@server/generator/words/wish'
import {
  type EstimateSeconds,
  type Generate,
  GenerationError,
  type GenerationRequest,
  type GenerationResult,
} from '@server/jobs/generator'

/** Makes the result of any job. The same request gives the same result. */
export const generate: Generate = async (request) => {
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
  '/video/erase': workedFilm,
  '/video/enhance': workedFilm,
  '/video/colorize': workedFilm,
  '/video/interpolate': workedFilm,
  '/video/segment': workedFilm,
  '/video/transcribe': transcribe,
}

function routeOf(route: string): Maker {
  if (!Object.hasOwn(routes, route)) throw new GenerationError(404, 'unknown_route', `There is no route "${route}"`)
  return routes[route]!
}

async function saved(request: GenerationRequest, { picture, standIn }: Edited): Promise<GenerationResult> {
  const file = join(request.outputFolder, 'result.png')
  await savePng(picture, file)
  return { file, standIn }
}

/** One step after the other; each may take up what an earlier one made. */
async function runFlow(request: GenerationRequest): Promise<GenerationResult> {
  const steps = stepsOf(request)
  const id = typeof request.parameters.flow_id === 'string' ? request.parameters.flow_id : ''
  if (!steps.length) return runNamedFlow(request, id)
  const made: string[] = []
  let standIn = false
  for (const [index, step] of steps.entries()) {
    const folderRequest = {
      ...request,
      onProgress: (share: number) => request.onProgress((index + share) / steps.length),
    }
    const result = await runStep(folderRequest, step, id, made, index === steps.length - 1)
    standIn ||= result.standIn ?? false
    made.push(result.file)
  }
  return { file: made.at(-1)!, standIn }
}

const filmFile = (file: string): boolean =>
  ['.mp4', '.mov', '.webm', '.avi', '.m4v', '.mkv'].includes(extname(file).toLowerCase())

async function runStep(
  request: GenerationRequest,
  step: Step,
  flowId: string,
  made: string[],
  last: boolean,
): Promise<GenerationResult> {
  const files = step.inputs.map(({ source, role }) => ({ file: fileOf(source, request, made), role }))
  const videos = files.filter(({ file, role }) => role === 'video' || filmFile(file)).map(({ file }) => file)
  const pictures = files.filter(({ file }) => !videos.includes(file)).map(({ file }) => file)
  if (videos[0]) return editedFilm(request, videos[0], step.prompt, pictures)
  if (request.extension === 'mp4' && last) {
    return pictures.length
      ? photoFilm(request, pictures.slice(0, 2), step.prompt, step.output, {
          together: step.inputs.some(({ role }) => role === 'person'),
        })
      : sceneFilm(request, step)
  }
  const name = last ? 'result.png' : `step${made.length}.png`
  const result = await stepPicture(request, step, flowId, pictures, made)
  const file = join(request.outputFolder, name)
  await savePng(result.picture, file)
  return { file, standIn: result.standIn }
}

async function stepPicture(
  request: GenerationRequest,
  step: Step,
  flowId: string,
  pictures: string[],
  made: string[],
): Promise<Edited> {
  const { prompt, model } = step
  const contentFolder = request.assetsFolder
  if (!pictures.length) return newPicture(step)
  const picture = await openPicture(pictures[0]!)
  if (/upscale|enhance/i.test(model)) {
    const factor = Number(step.params.upscale_factor) || 2
    return { picture: await enhanced(picture, Math.min(4, Math.max(1, factor))), standIn: false }
  }
  if (/rembg|background/i.test(model)) {
    const { person, faces } = await studied(picture, contentFolder)
    return { picture: { ...picture, alpha: person }, standIn: !faces.length && !person.some((value) => value > 0.9) }
  }
  const flow = flowNamed(flowId)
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
    seed: seedOf(prompt, flowId) + attemptIn(request),
    attempt: attemptIn(request),
    contentFolder,
  }
  if (flow) return flow(material)
  if (isAvatar(request, prompt)) return avatarFrom(request, pictures, prompt, step.output)
  if (/make.?up|lipstick|cosmetic|blush|eye.?shadow/i.test(prompt)) {
    const study = await studied(picture, contentFolder)
    const face = mainFace(study)
    if (face) {
      const [lips, eyes] = readWish(prompt).colours
      return { picture: madeUp(study, face, lips, eyes), standIn: false }
    }
  }
  return editedByWords(picture, material.words, material)
}

/** Templates that dress a person up start from a face crop and name a costume or a place. */
function isAvatar({ parameters, route }: GenerationRequest, prompt: string): boolean {
  const wish = readWish(prompt)
  return (
    route === '/image/avatarize' ||
    (parameters.analytics !== undefined && Boolean(wish.find(costumes) ?? wish.find(places)))
  )
}

/** "0.5123,0.3870" in a prompt is where the person tapped a face. */
function pointIn(prompt: string): FlowMaterial['point'] {
  const found = prompt.match(/\b([01]\.\d{2,}),\s*([01]\.\d{2,})/)
  return found ? { x: Number(found[1]), y: Number(found[2]) } : undefined
}

async function newPicture({ prompt, output }: Step): Promise<Edited> {
  const wish = readWish(prompt)
  const { width, height } = sizeOf(output, false)
  const plan = planScene(wish)
  // Drawn larger than needed: leaves, windows and stars need the finer edges.
  const modelled = plan.place === 'room' || plan.place === 'studio'
  const scale = modelled ? 1 : Math.max(width, height) > 1500 ? 1.25 : 1.6
  const large = await stageOf(plan).frame(Math.round(width * scale), Math.round(height * scale), 0)
  const scene = finished(await resized(large, width, height), plan.seed, { grainy: modelled ? 0.004 : 0.009 })
  const look = lookOf(wish, plan.place)
  const outside = withWeather(scene, modelled ? 'clear' : plan.daylight.weather, plan.seed, 0)
  return { picture: look ? looked(outside, look, plan.seed) : outside, standIn: !wish.understood() }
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
    seed: seedOf(String(request.parameters.flow_id)) + attemptIn(request),
    attempt: attemptIn(request),
    contentFolder: request.assetsFolder,
  }
}

/** A request may count how often the same was asked for; each time the result is another one. */
const attemptIn = ({ parameters }: GenerationRequest): number =>
  Math.max(0, Math.floor(Number(parameters.attempt) || 0))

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
    return saved(request, await newPicture({ prompt, output: steps.at(-1)?.output ?? {} } as Step))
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
    const study = await studied(await portraitSize(await openPicture(file)), request.assetsFolder)
    const face = mainFace(study)
    if (face) sitters.push({ study, face })
  }
  if (!sitters.length)
    throw new GenerationError(
      415,
      'bad_media',
      'No face can be seen in this photo; use one that shows the face from the front.',
    )
  const wish = readWish(ownWords(prompt))
  const size = sizeOf({ ratio: '3:4', ...output }, false)
  return { picture: await avatarOf(sitters, wish, size, seedOf(prompt)), standIn: !wish.understood() }
}

async function logo(request: GenerationRequest): Promise<GenerationResult> {
  const { prompt, style_prompt: style, company_name: name, keywords, version } = request.parameters
  const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
  const order = {
    description: text(prompt),
    keywords: Array.isArray(keywords) ? keywords.map(text) : [],
    style: text(style),
    name: text(name),
    version: Number(version) || 0,
  }
  const { picture, fits } = await logoOf(order, request.assetsFolder)
  return saved(request, { picture, standIn: !fits })
}

async function faceSwap(request: GenerationRequest): Promise<GenerationResult> {
  const [from, to] = [inputOf(request, 'image'), inputOf(request, 'target')]
  const source = await studied(await portraitSize(await openPicture(from)), request.assetsFolder)
  const face = mainFace(source)
  if (!face) throw new GenerationError(415, 'bad_media', 'No face can be seen in the face photo.')
  let target = await studied(await openPicture(to), request.assetsFolder)
  const numbers = String(request.parameters.face_center_points ?? '')
    .split(',')
    .map(Number)
    .filter(Number.isFinite)
  const points = Array.from({ length: Math.floor(numbers.length / 2) }, (_, index) => ({
    x: numbers[index * 2]!,
    y: numbers[index * 2 + 1]!,
  }))
  const chosen = points.length ? points.flatMap((point) => faceAt(target, point) ?? []) : target.faces.slice(0, 1)
  if (!chosen.length)
    throw new GenerationError(415, 'bad_media', 'No face can be seen at the chosen places of the photo.')
  for (const [index, one] of [...new Set(chosen)].entries()) {
    target = { ...target, picture: swapped(source, face, target, one) }
    request.onProgress(0.3 + (0.6 * (index + 1)) / chosen.length)
  }
  return saved(request, { picture: target.picture, standIn: false })
}

async function inpaint(request: GenerationRequest): Promise<GenerationResult> {
  const picture = await openPicture(inputOf(request, 'image'))
  const mask = await maskOf(inputOf(request, 'mask'), picture.width, picture.height)
  const avoid = await peopleAround(picture, mask, request.assetsFolder)
  return saved(request, { picture: await filledIn(picture, mask, seedOf('inpaint'), { avoid }), standIn: false })
}

/** The same picture in other lights and hands. */
async function variations(request: GenerationRequest): Promise<GenerationResult> {
  const picture = await within(await openPicture(inputOf(request, 'image')), 1600)
  const wanted: Look[] = ['golden', 'cinema', 'oil', 'anime', 'watercolour', 'frost']
  const files = []
  for (const [index, look] of wanted.entries()) {
    request.signal.throwIfAborted()
    files.push({ name: `${index + 1}.png`, data: await pngBytes(looked(picture, look, index + 1)) })
    request.onProgress((index + 1) / wanted.length)
  }
  const file = join(request.outputFolder, 'result.zip')
  await writeFile(file, zipped(files))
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
  const steps = stepsOf(request)
  const id = String(request.parameters.flow_id ?? '')
  if (request.extension === 'mp4') {
    const length = Number(request.parameters.video_seconds) || newFilmSeconds
    return request.inputs.video || request.route.startsWith('/video/') ? 4 + length * 2.2 : 14
  }
  return 1 + Math.max(1, steps.length) * pictureSeconds(request, id, steps)
}

const flowSeconds: Record<string, number> = {
  couplechild: 9,
  littlefigure: 7,
  outpaint: 14,
  colorize: 7,
  dress: 8,
  restoreold: 4,
}

function pictureSeconds({ route, inputs }: Asked, id: string, steps: Step[]): number {
  if (flowSeconds[id]) return flowSeconds[id]
  if (route === '/image/avatarize') return 9
  if (route === '/image/inpaint' || route === '/image/variations') return 9
  if (!inputs.image && steps[0]) return steps[0].output.resolution === '2K' ? 12 : 7
  return 5
}
