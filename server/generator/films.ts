import { join } from 'node:path'
import { aged } from '@server/generator/faces/age'
import { mainFace, type Study, studied } from '@server/generator/faces/study'
import type { Look } from '@server/generator/looks/looks'
import { peopleOf } from '@server/generator/models/people'
import { lightPlans } from '@server/generator/people/lighting'
import type { Grade } from '@server/generator/pixels/colour'
import {
  covering,
  fromPixels,
  openPicture,
  type Picture,
  resized,
  type Values,
  within,
} from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { luminanceOf } from '@server/generator/pixels/values'
import { isGrey } from '@server/generator/repair/colourise'
import { attemptOf, fileOf, inputOf, type Step, sizeOf } from '@server/generator/request'
import { daylightOf, type TimeOfDay } from '@server/generator/scenes/daylight'
import { finished } from '@server/generator/scenes/finish'
import { planScene, type ScenePlan, stageOf } from '@server/generator/scenes/scene'
import { type ActName, actIn } from '@server/generator/video/acting'
import { ambienceOf, ambienceRate } from '@server/generator/video/ambience'
import { cameraMoves } from '@server/generator/video/camera'
import { everybodyIn } from '@server/generator/video/everybody'
import { type Film, type FilmFrame, soundOf, withFilm, writeFilm } from '@server/generator/video/film'
import { madeFrames } from '@server/generator/video/frameThreads'
import {
  type FrameEdits,
  type FrameInput,
  type FrameWork,
  frameMaker,
  type SceneAt,
  type Shot,
} from '@server/generator/video/frameWork'
import type { Actor } from '@server/generator/video/living'
import { reliefOf } from '@server/generator/video/relief'
import { even, sizeWithin } from '@server/generator/video/sizes'
import { together } from '@server/generator/video/together'
import { lights, looks, type Place, places, subjects, times, weathers } from '@server/generator/words/vocabulary'
import { ownWords, readWish, type Wish } from '@server/generator/words/wish'
import { GenerationError, type GenerationRequest, type GenerationResult, unknownWish } from '@server/jobs/generator'
import { clamp } from '@/platform/numbers'

const newFilmSeconds = 5
const newFilmRate = 24
/** Drawn scenes are this large at most: more would take minutes without being seen on a phone. */
const longestSide = 1280

const resultFile = (request: GenerationRequest) => join(request.outputFolder, `result.${request.extension}`)

/** A film of a scene that a sentence describes, with its sounds when they are wanted. */
export async function sceneFilm(request: GenerationRequest, { prompt, output }: Step): Promise<GenerationResult> {
  const wish = readWish(prompt)
  const plan = planScene(wish, attemptOf(request))
  expectScene(wish)
  const { width, height } = sizeOf(output, true)
  const look = lookOf(wish, plan.place)
  const weather =
    plan.daylight.weather === 'clear' || plan.daylight.weather === 'cloudy' ? undefined : plan.daylight.weather
  const file = resultFile(request)
  const scale = Math.min(1, longestSide / Math.max(width, height))
  const work: FrameWork = {
    kind: 'scene',
    plan,
    works: new Map(),
    later: laterOn(wish, plan),
    look,
    weather,
    width: even(width * scale),
    height: even(height * scale),
  }
  // One frame builds the scene, which then goes to every thread.
  const make = frameMaker(work)
  await make({ seconds: 1 / newFilmRate })
  if (work.later) await make({ seconds: newFilmSeconds })
  wish.has('walk', 'flight', 'drive', 'ride', 'goes', 'becomes', 'turns', 'rises', 'past', 'wind')
  request.onProgress(0.1)
  const sound = output.audio ? soundOf(ambienceOf(plan, newFilmSeconds), ambienceRate) : null
  await writeFilm(file, newFrames(request, work, newFilmSeconds), sound)
  return { file, missing: wish.missing() }
}

/** A picture of something else would only disappoint: at least a place, a thing, a mood or a manner has to be known. */
export function expectScene(wish: Wish): void {
  const missing = wish.missing()
  const known = [places, subjects, times, weathers, looks].some((words) => wish.find<string>(words) !== undefined)
  if (missing.length && !known) throw unknownWish(missing)
}

/** "From day to night" names two lights for the same place. */
function laterOn(wish: Wish, plan: ScenePlan): SceneAt | undefined {
  const [first, last] = wish.all(times)
  if (!last || first === last || !/\b(to|into|until|becomes?|turns?|falls?|comes?)\b/.test(wish.text)) return undefined
  const { weather, sunSide } = plan.daylight
  return { plan: { ...plan, daylight: daylightOf(last, weather, sunSide) }, works: new Map() }
}

/** Looks that a scene already brings along would be put on twice. */
export const lookOf = (wish: Wish, place: string): Look | undefined => {
  const look = wish.find(looks)
  return (look === 'neon' && (place === 'city' || place === 'skyline')) || (look === 'toy' && place === 'studio')
    ? undefined
    : look
}

interface PhotoWishes {
  /** The camera's way, when it was chosen by its name. */
  move?: string
  /** The photos are of people who belong into one scene; else the film leads from one photo to the next. */
  together?: boolean
}

/** One or two photos as a film: people do what a sentence says, or the camera moves through the photo's depth. */
export async function photoFilm(
  request: GenerationRequest,
  files: string[],
  prompt: string,
  output: Record<string, unknown>,
  wishes: PhotoWishes = {},
): Promise<GenerationResult> {
  const pictures = await Promise.all(files.map(openPicture))
  request.onProgress(0.03)
  const { work, missing } = await photoWork(pictures, prompt, wishes)
  request.onProgress(0.12)
  const file = resultFile(request)
  const sound = output.audio
    ? soundOf(ambienceOf(planScene(readWish(ownWords(prompt))), work.length), ambienceRate)
    : null
  await writeFilm(file, newFrames(request, work, work.length), sound)
  return { file, missing }
}

type PhotoWork = Extract<FrameWork, { kind: 'photo' }>

/** Everything that is done once for such a film. `side` is that of its shorter edge. */
export async function photoWork(
  pictures: readonly Picture[],
  prompt: string,
  { move, together: inOneScene }: PhotoWishes = {},
  side = 720,
): Promise<{ work: PhotoWork; missing: string[] }> {
  const wish = readWish(ownWords(prompt))
  const seed = seedOf(prompt, move)
  const act = actIn(wish)
  // "Looks around" is no way of the camera.
  const way = move ?? (act && !wish.has('camera') ? undefined : moveIn(wish))
  wish.has(...ofPeople)
  const shape = inOneScene ? { width: side, height: side } : filmSize(pictures[0]!, side)
  const studies: Study[] = []
  for (const picture of pictures)
    studies.push(await studied(inOneScene ? await within(picture, side * 1.8) : await framed(picture, shape)))
  const shots: Shot[] = []
  if (inOneScene) {
    if (studies.length < 2 || !studies.every(mainFace))
      throw new GenerationError(415, 'no_face', 'Two photos are needed that each show a face from the front.')
    const relief = await together(studies, planScene(wish), [act ?? 'calm', act ?? 'smile'], shape.width, shape.height)
    shots.push({ relief, move: way ?? 'drift' })
  } else {
    for (const [index, study] of studies.entries()) {
      const actors = await actorsOf(study, act ?? 'calm', seed)
      // Who does something is watched by a camera that stands still.
      const still = Boolean(act) && actors.length > 0 && studies.length === 1 && !way
      const relief = await reliefOf(study, actors)
      shots.push({ relief, move: still ? null : (way ?? usualMoves[(seed + index) % usualMoves.length]!) })
    }
  }
  const weather = wish.find(weathers)
  const work: PhotoWork = {
    kind: 'photo',
    shots,
    fade: 1.2,
    length: move ? 4 : newFilmSeconds,
    look: wish.find(looks),
    weather: weather === 'clear' || weather === 'cloudy' ? undefined : weather,
    seed,
  }
  const canBe = move !== undefined || act !== undefined || way !== undefined || inOneScene || weather || work.look
  return { work, missing: move !== undefined ? [] : canBe ? wish.missing() : wish.meant() }
}

/** Faces that are large enough for their play to be seen. */
function actorsOf(study: Study, act: ActName, seed: number): Promise<Actor[]> {
  return Promise.all(
    study.faces
      .filter(({ size }) => size > study.picture.width * 0.07)
      .map(async (face, index) => ({
        landmarks: face.landmarks,
        act,
        shift: index * 0.09,
        ...(act === 'age' && { other: await aged(study, face, 78, seed) }),
      })),
  )
}

/** In the photo's own shape, sharp on a phone. */
function filmSize({ width, height }: Size, side: number): Size {
  const scale = Math.min(side / Math.min(width, height), (side * 2.2) / Math.max(width, height))
  return { width: even(width * scale), height: even(height * scale) }
}

/** Cut to the film's shape so that the faces stay in it. */
async function framed(picture: Picture, { width, height }: Size): Promise<Picture> {
  if (Math.abs(picture.width / picture.height - width / height) < 0.01) return resized(picture, width, height)
  const faces = await peopleOf(picture).faces()
  if (!faces.length) return covering(picture, width, height, 0.5, 0.42)
  const middle = (start: number[], end: number[]) => (Math.min(...start) + Math.max(...end)) / 2
  const boxes = faces.map(({ box }) => box)
  return covering(
    picture,
    width,
    height,
    middle(
      boxes.map(({ x }) => x),
      boxes.map(({ x, width }) => x + width),
    ) / picture.width,
    middle(
      boxes.map(({ y }) => y),
      boxes.map(({ y, height }) => y + height),
    ) / picture.height,
  )
}

/** Words around an act that ask for nothing more. */
const ofPeople = [
  'head',
  'eyes',
  'hair',
  'moves',
  'comes',
  'gives',
  'tells',
  'closes',
  'grows',
  'falls',
  'while',
  'together',
]

const usualMoves = ['zoom_in', 'left_to_right', 'circle_in', 'right_to_left'] as const

/** The camera's way that a sentence names. */
function moveIn(wish: Wish): string | undefined {
  if (wish.has('zoom-out', 'away', 'reveal', 'back')) return 'zoom_out'
  if (wish.has('zoom', 'closer', 'towards', 'forward')) return 'zoom_in'
  if (wish.has('left')) return 'right_to_left'
  if (wish.has('right', 'pan')) return 'left_to_right'
  if (wish.has('up', 'rise', 'rising', 'crane')) return 'down_up'
  if (wish.has('orbit', 'around', 'circle', 'rotate', 'spin')) return 'circle'
  return undefined
}

export const isCameraMove = (name: unknown): name is string =>
  typeof name === 'string' && Object.hasOwn(cameraMoves, name)

/** Changes a film frame by frame as a sentence asks; its sound stays. */
export const editedFilm = (
  request: GenerationRequest,
  video: string,
  prompt: string,
  references: string[],
): Promise<GenerationResult> =>
  withFilm(video, request.outputFolder, (film) => changedFilm(request, film, prompt, references))

async function changedFilm(
  request: GenerationRequest,
  film: Film,
  prompt: string,
  references: string[],
): Promise<GenerationResult> {
  const words = ownWords(prompt)
  const wish = readWish(words)
  const seed = seedOf(words)
  const size = sizeWithin(film)
  const edits: FrameEdits = {}
  const place = wish.find(places)
  const isElsewhere = place !== undefined && leadsTo(place, wish)
  const time = wish.find(times)
  if (isElsewhere) {
    const plan = planScene(wish)
    const scene = await stageOf({ ...plan, subjects: [] }).frame(size.width, size.height, 0)
    const people = await everybodyIn(film, [0, film.seconds], request)
    // The place is drawn in its light already: only the people still take it on.
    edits.background = { picture: finished(scene, seed, { grainy: 0 }), people, light: time && daytimes[time] }
  }
  // A snowy evening is one in which snow falls.
  const weather = wish.find(weathers) ?? (place === 'snow' && !isElsewhere ? 'snow' : undefined)
  if (weather && weather !== 'clear' && weather !== 'cloudy') edits.weather = weather
  if (wish.has('light', 'lighting', 'lit')) {
    const light = wish.find(lights)
    if (light) edits.light = lightPlans[light]
  }
  edits.look = wish.find(looks)
  edits.grade = gradeOf(wish, isElsewhere ? undefined : time)
  if (references[0]) edits.like = await within(await openPicture(references[0]), 160)
  const known = Object.values(edits).some(Boolean)
  if (!known && wish.meant().length) throw unknownWish(wish.meant())
  if (!known) edits.look = 'vivid'
  const file = await rework(request, film, size, { kind: 'edit', edits, seed })
  return { file, missing: wish.missing() }
}

/** Whether a sentence puts people into a place. "The street in evening light" only names the one that was filmed. */
function leadsTo(place: Place, wish: Wish): boolean {
  if (wish.has('background', 'behind')) return true
  const isSent = wish.has('put', 'move', 'take', 'bring', 'send', 'be', 'stand', 'place')
  const named = places[place].replaceAll(' ', '|').replaceAll('-', ' ')
  const way = new RegExp(`\\b(?:in|into|on|onto|at|to)((?: \\w+){0,2}) (?:${named})`).exec(wish.text)
  if (!way) return false
  // It snows in the street that is there; but who is put on the moon was not filmed on it.
  return isSent || !/\bthe\b/.test(way[1]!)
}

/** The light of each time of the day, as a clip takes it on. */
const daytimes: Readonly<Record<TimeOfDay, Grade>> = {
  dawn: { warmth: 0.2, exposure: 0.1, saturation: 0.95, fade: 0.3 },
  day: { exposure: 0.25 },
  sunset: { warmth: 0.5, saturation: 1.15, exposure: 0.05 },
  dusk: { exposure: -0.5, warmth: -0.15, saturation: 0.9 },
  night: { exposure: -1.1, warmth: -0.35, saturation: 0.8 },
}

function gradeOf(wish: Wish, time: TimeOfDay | undefined): Grade | undefined {
  const grade: Grade = time ? { ...daytimes[time] } : {}
  if (wish.has('darker')) Object.assign(grade, daytimes.night)
  if (wish.has('warm', 'warmer')) Object.assign(grade, daytimes.sunset)
  if (wish.has('cold', 'colder', 'cool', 'winter', 'icy')) Object.assign(grade, { warmth: -0.45, saturation: 0.85 })
  if (wish.has('bright', 'brighter', 'lighter')) grade.exposure = 0.45
  if (wish.has('contrast', 'dramatic')) grade.contrast = 1.3
  if (wish.has('muted', 'pale', 'faded')) Object.assign(grade, { saturation: 0.6, fade: 1 })
  return Object.keys(grade).length ? grade : undefined
}

/** Told by the whole film: single frames, such as of a white wall, would come and go in colour. */
async function isWithoutColours(film: Film): Promise<boolean> {
  const { width, height } = sizeWithin(film, 320)
  let [next, grey, seen] = [0, 0, 0]
  for await (const { seconds, pixels } of film.frames(width, height)) {
    if (seconds < next) continue
    next = seconds + 0.5
    seen++
    if (isGrey(fromPixels(pixels))) grey++
  }
  return grey > seen / 2
}

/** The routes under "/video" that do the same to every frame. */
export const workedFilm = (request: GenerationRequest): Promise<GenerationResult> =>
  withFilm(inputOf(request, 'video'), request.outputFolder, (film) => workedByRoute(request, film))

async function workedByRoute(request: GenerationRequest, film: Film): Promise<GenerationResult> {
  const size = sizeWithin(film)
  if (request.route === '/video/colorize') {
    if (!(await isWithoutColours(film))) throw new GenerationError(415, 'has_colours', 'This clip was filmed in colour')
    return { file: await rework(request, film, size, { kind: 'colourise', seed: seedOf(request.route) }) }
  }
  if (request.route === '/video/enhance') {
    const larger = clamp(1920 / Math.max(size.width, size.height), 1, 2)
    const work = { kind: 'enhance', width: even(size.width * larger), height: even(size.height * larger) } as const
    return { file: await rework(request, film, size, work) }
  }
  const factor = clamp(Math.round(Number(request.parameters.factor)) || 2, 2, 4)
  return { file: await rework(request, film, size, { kind: 'between' }, factor) }
}

/** Marked is what is white, or opaque where the mask has no colours. */
export async function maskOf(file: string, width: number, height: number): Promise<Values> {
  const mask = await resized(await openPicture(file), width, height)
  const light = luminanceOf(mask)
  return light.map((value, at) => (value * (mask.alpha?.[at] ?? 1) > 0.35 ? 1 : 0))
}

interface Size {
  width: number
  height: number
}

async function* newFrames(request: GenerationRequest, work: FrameWork, length: number): AsyncGenerator<FilmFrame> {
  const count = Math.round(length * newFilmRate)
  const inputs = Array.from({ length: count }, (_, index): FrameInput => ({ seconds: index / newFilmRate }))
  let made = 0
  for await (const { frame, input } of madeFrames(work, inputs, request.signal)) {
    request.onProgress(0.12 + (0.86 * ++made) / count)
    yield { seconds: input.seconds, duration: 1 / newFilmRate, pixels: frame }
  }
}

/** Sends every frame of a film through the work and writes them with the old sound. */
async function rework(
  request: GenerationRequest,
  film: Film,
  size: Size,
  work: FrameWork,
  factor = 1,
): Promise<string> {
  const file = resultFile(request)
  const inputs = async function* (): AsyncGenerator<FrameInput & { duration: number }> {
    if (factor === 1) {
      let index = 0
      for await (const frame of film.frames(size.width, size.height)) yield { ...frame, index: index++ }
      return
    }
    let before: { seconds: number; duration: number; pixels: FrameInput['pixels'] } | null = null
    for await (const frame of film.frames(size.width, size.height)) {
      if (before) {
        const step = (frame.seconds - before.seconds) / factor
        for (let part = 0; part < factor; part++) {
          yield {
            seconds: before.seconds + part * step,
            duration: step,
            pixels: before.pixels,
            next: frame.pixels,
            share: part / factor,
          }
        }
      }
      before = frame
    }
    if (before) yield { ...before }
  }
  const frames = async function* (): AsyncGenerator<FilmFrame> {
    for await (const { frame, input } of madeFrames(work, inputs(), request.signal)) {
      request.onProgress(Math.min(0.98, input.seconds / Math.max(0.1, film.seconds)))
      yield {
        seconds: input.seconds,
        duration: input.duration || 1 / film.fps,
        pixels: frame,
      }
    }
  }
  await writeFilm(file, frames(), film.hasSound ? film.sound() : null)
  return file
}

/** The files behind the inputs of a step that play a certain role. */
export const filesFor = (request: GenerationRequest, step: Step, made: string[], ...roles: string[]): string[] =>
  step.inputs.filter(({ role }) => roles.includes(role)).map(({ source }) => fileOf(source, request, made))
