import { join } from 'node:path'
import { livingPhoto, peopleSheet, studiedForFilm } from '@server/generator/alive/alive'
import { showsTeeth } from '@server/generator/alive/people'
import { mainFace, type Study } from '@server/generator/faces/study'
import { newScene, wantsPhoto } from '@server/generator/illustrated/newScene'
import { peopleOf } from '@server/generator/models/people'
import { expectScene, lookOf } from '@server/generator/newPictures'
import { covering, openPicture, type Picture, resized, within } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { attemptOf, inputOf, type Order, type Step, sizeOf } from '@server/generator/request'
import { planBehind } from '@server/generator/scenes/behind'
import { daylightOf } from '@server/generator/scenes/daylight'
import { planScene, type ScenePlan } from '@server/generator/scenes/scene'
import { actIn, opensMouth, wordsFor } from '@server/generator/video/acting'
import { ambienceOf, ambienceRate } from '@server/generator/video/ambience'
import { cameraMoves } from '@server/generator/video/camera'
import type { Size } from '@server/generator/video/clipFile'
import { type FilmFrame, soundOf, writeFilm } from '@server/generator/video/film'
import { madeFrames } from '@server/generator/video/frameThreads'
import { type FilmInput, type FrameWork, frameMaker, type SceneAt, type Shot } from '@server/generator/video/frameWork'
import { reliefOf } from '@server/generator/video/relief'
import { even } from '@server/generator/video/sizes'
import { together } from '@server/generator/video/together'
import { looks, times, weathers } from '@server/generator/words/vocabulary'
import { ownWords, readWish, type Wish } from '@server/generator/words/wish'
import { GenerationError, type GenerationRequest, type GenerationResult } from '@server/jobs/generator'

const newFilmSeconds = 5
const newFilmRate = 24
/** Drawn scenes are this large at most: more would take minutes without being seen on a phone. */
const longestSide = 1280

/** A film of a scene that a sentence describes, with its sounds when they are wanted. */
export async function sceneFilm({ request, step }: Order): Promise<GenerationResult> {
  const { prompt, output } = step
  const wish = readWish(prompt)
  const drawn = newScene(prompt, attemptOf(request))
  const plan = { ...planScene(wish, attemptOf(request)), drawn }
  if (!drawn) expectScene(wish)
  const { width, height } = sizeOf(output, true)
  const look = drawn ? drawn.look : lookOf(wish, plan.place)
  const sky = plan.daylight.weather
  const weather = drawn ? drawn.weather : sky === 'clear' || sky === 'cloudy' ? undefined : sky
  const file = join(request.outputFolder, 'result.mp4')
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
  return { file, missing: drawn?.missing ?? wish.missing(), drawing: wantsPhoto(prompt) }
}

/** "From day to night" names two lights for the same place. */
function laterOn(wish: Wish, plan: ScenePlan): SceneAt | undefined {
  const [first, last] = wish.all(times)
  if (!last || first === last || !/\b(to|into|until|becomes?|turns?|falls?|comes?)\b/.test(wish.text)) return undefined
  const { weather, sunSide } = plan.daylight
  const drawn = plan.drawn && { ...plan.drawn, time: drawnHours[last] }
  return { plan: { ...plan, daylight: daylightOf(last, weather, sunSide), drawn }, works: new Map() }
}

const drawnHours = { dawn: 'sunrise', day: 'day', sunset: 'sunset', dusk: 'evening', night: 'night' } as const

interface PhotoWishes {
  /** The camera's way, when it was chosen by its name. */
  move?: string
  /** The photos are of people who belong into one scene; else the film leads from one photo to the next. */
  together?: boolean
}

/** One or two photos as a film: people do what a sentence says, or the camera moves through the photo's depth. */
export function photoFilm({ request, step, pictures }: Order): Promise<GenerationResult> {
  const photos = pictures.length ? pictures.slice(0, 2) : [inputOf(request, 'image')]
  return filmOf(request, photos, step, { together: step.inputs.some(({ role }) => role === 'person') })
}

/** The camera moves through the photo's depth in the way that was chosen. */
export function parallaxFilm({ request, step }: Order): Promise<GenerationResult> {
  const { motion_type: chosen } = request.parameters
  const move = typeof chosen === 'string' && Object.hasOwn(cameraMoves, chosen) ? chosen : 'zoom_in'
  return filmOf(request, [inputOf(request, 'image')], step, { move })
}

async function filmOf(
  request: GenerationRequest,
  files: string[],
  { prompt, output }: Step,
  wishes: PhotoWishes,
): Promise<GenerationResult> {
  const pictures = await Promise.all(files.map(openPicture))
  request.onProgress(0.03)
  const { work, missing } = await photoWork(pictures, prompt, wishes)
  request.onProgress(0.12)
  const file = join(request.outputFolder, 'result.mp4')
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
    studies.push(await studiedForFilm(inOneScene ? await within(picture, side * 1.8) : await framed(picture, shape)))
  const length = move ? 4 : newFilmSeconds
  const frames = Math.round(length * newFilmRate)
  const shots: Shot[] = []
  if (inOneScene) {
    if (studies.length < 2 || !studies.every(mainFace))
      throw new GenerationError(415, 'no_face', 'Two photos are needed that each show a face from the front.')
    const { width, height } = shape
    const relief = await together(studies, planBehind(wish), [act, act ?? 'smile'], frames, width, height)
    shots.push({ relief, move: way ?? 'drift' })
  } else {
    for (const study of studies) {
      const life = { frames, act }
      if (!way) shots.push({ sheet: await livingPhoto(study, life) })
      else shots.push({ relief: await reliefOf(study, (people) => peopleSheet(people, life)), move: way })
    }
  }
  // Behind closed lips there is nothing to laugh, talk or sing with: they smile, and that is said.
  const faces = studies.flatMap((study) => study.faces)
  if (act && opensMouth.has(act) && !faces.some(showsTeeth)) wish.unmet(...wordsFor(act))
  const weather = wish.find(weathers)
  const work: PhotoWork = {
    kind: 'photo',
    shots,
    fade: 1.2,
    ...{ length, frames },
    look: wish.find(looks),
    weather: weather === 'clear' || weather === 'cloudy' ? undefined : weather,
    seed,
  }
  const canBe = move !== undefined || act !== undefined || way !== undefined || inOneScene || weather || work.look
  return { work, missing: move !== undefined ? [] : canBe ? wish.missing() : wish.meant() }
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

const filmFrames = () => import('@server/generator/video/filmFrames')

async function* newFrames(request: GenerationRequest, work: FrameWork, length: number): AsyncGenerator<FilmFrame> {
  const count = Math.round(length * newFilmRate)
  const inputs = Array.from({ length: count }, (_, index): FilmInput => ({ seconds: index / newFilmRate }))
  let made = 0
  for await (const { frame, input } of madeFrames(filmFrames, work, inputs, request.signal)) {
    request.onProgress(0.12 + (0.86 * ++made) / count)
    yield { seconds: input.seconds, duration: 1 / newFilmRate, pixels: frame }
  }
}
