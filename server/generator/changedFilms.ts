/*
 * Makes a new clip from a filmed one: changed by a template or a sentence, colourised, enlarged,
 * or given more frames. Apart from templates, each way opens the film, settles what is to be done
 * before the frames are worked on, and hands that to `rework`, which sends the frames through
 * `madeFrames` and writes them out. Colourising and enhancing first look through the film with
 * `momentsOf`; `known` then gives each frame the planes for its second. Their `look` leaves a size
 * in an outer variable that `known` reads, so the moments must be awaited before `rework` starts.
 */
import { join } from 'node:path'
import { lightPlans } from '@server/generator/people/lighting'
import type { Grade } from '@server/generator/pixels/colour'
import { outOfFocus } from '@server/generator/pixels/lens'
import { fromPixels, openPicture, type Picture, type Values, within } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { lightForFrame } from '@server/generator/repair/betterLight'
import { isGrey, surroundingsOf } from '@server/generator/repair/colourise'
import { inputOf, type Order } from '@server/generator/request'
import { planBehind, softness, viewBehind } from '@server/generator/scenes/behind'
import type { TimeOfDay } from '@server/generator/scenes/daylight'
import { templateFilm } from '@server/generator/templates/templateFilm'
import { isClipTemplate } from '@server/generator/templates/templates'
import type { Size } from '@server/generator/video/clipFile'
import { everybodyIn } from '@server/generator/video/everybody'
import { type Film, type FilmFrame, openFilm, writeFilm } from '@server/generator/video/film'
import { madeFrames } from '@server/generator/video/frameThreads'
import type { FilmInput, FrameEdits, FrameWork } from '@server/generator/video/frameWork'
import { lookingShare, momentsOf, planesAt } from '@server/generator/video/moments'
import { even, sizeWithin } from '@server/generator/video/sizes'
import { lights, looks, type Place, places, times, weathers } from '@server/generator/words/vocabulary'
import { ownWords, readWish, type Wish } from '@server/generator/words/wish'
import { GenerationError, type GenerationRequest, type GenerationResult, unknownWish } from '@server/jobs/generator'
import { clamp, mix } from '@/platform/numbers'

/** In a template, or as a sentence asks. */
export function changedClip({ request, step, clips, pictures }: Order): Promise<GenerationResult> {
  const { flow_id: id, words } = request.parameters
  // Both ways take the first clip only, and an order without one must not get here.
  return isClipTemplate(id)
    ? templateFilm(request, clips[0]!, id, shortened(words))
    : editedFilm(request, clips[0]!, step.prompt, pictures)
}

/** What somebody wrote for a template. Longer texts would be too small to read. */
function shortened(words: unknown): string {
  // A single text is wrapped as a list, and whatever is no text drops out: ['Happy', 7, '
  // birthday'] becomes "Happy birthday", and missing words become an empty text.
  const all = (Array.isArray(words) ? words : [words])
    .filter((text) => typeof text === 'string')
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim()
  // By signs: half an emoji cannot be drawn.
  return [...all].slice(0, 40).join('')
}

/** Changes a film frame by frame as a sentence asks; its sound stays. */
async function editedFilm(
  request: GenerationRequest,
  video: string,
  prompt: string,
  references: string[],
): Promise<GenerationResult> {
  const film = await openFilm(video, request.outputFolder)
  const words = ownWords(prompt)
  const wish = readWish(words)
  const seed = seedOf(words)
  const size = sizeWithin(film)
  const edits: FrameEdits = {}
  const place = wish.find(places)
  const isElsewhere = place !== undefined && leadsTo(place, wish)
  const time = wish.find(times)
  if (isElsewhere) {
    const plan = planBehind(wish)
    const scene = await viewBehind({ ...plan, subjects: [] }, size.width, size.height)
    const people = await everybodyIn(film, [0, film.seconds], request)
    // The place is in its light already: only the people still take it on.
    edits.background = {
      picture: outOfFocus(scene, (size.width * softness(plan)) / 2),
      people,
      light: time && daytimes[time],
    }
  }
  // A snowy evening is one in which snow falls.
  const weather = wish.find(weathers) ?? (place === 'snow' && !isElsewhere ? 'snow' : undefined)
  // Clear and cloudy weather leave no edit, so a sentence that asks for nothing else ends at the
  // checks of `known` below.
  if (weather && weather !== 'clear' && weather !== 'cloudy') edits.weather = weather
  if (wish.has('light', 'lighting', 'lit')) {
    const light = wish.find(lights)
    if (light) edits.light = lightPlans[light]
  }
  edits.look = wish.find(looks)
  // Elsewhere the time has gone into the light of the people; given here as well, it would grade
  // the whole frame on top of that.
  edits.grade = gradeOf(wish, isElsewhere ? undefined : time)
  if (references[0]) edits.like = await within(await openPicture(references[0]), 160)
  // Look and grade are set even where nothing was found, so the values have to be tested and not
  // the keys.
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
  // Spaces part the names and hyphens stand for spaces inside one, so the order matters: "snow
  // ski-slope" becomes "snow|ski slope". The other way round, it would fall into three names.
  const named = places[place].replaceAll(' ', '|').replaceAll('-', ' ')
  // Up to two words may stand before the place, and they are kept for the test below: "in the deep
  // snow" keeps " the deep" and leads nowhere by itself, while "on a beach" does lead there.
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

/**
 * Later words win over earlier ones, field by field: "warm" and "bright" together keep the warmth
 * of 0.5 from the sunset, but its exposure of 0.05 becomes 0.45.
 */
function gradeOf(wish: Wish, time: TimeOfDay | undefined): Grade | undefined {
  // A copy, since the lines below write into it and would otherwise change `daytimes` for every
  // later clip.
  const grade: Grade = time ? { ...daytimes[time] } : {}
  if (wish.has('darker')) Object.assign(grade, daytimes.night)
  if (wish.has('warm', 'warmer')) Object.assign(grade, daytimes.sunset)
  if (wish.has('cold', 'colder', 'cool', 'winter', 'icy')) Object.assign(grade, { warmth: -0.45, saturation: 0.85 })
  if (wish.has('bright', 'brighter', 'lighter')) grade.exposure = 0.45
  if (wish.has('contrast', 'dramatic')) grade.contrast = 1.3
  if (wish.has('muted', 'pale', 'faded')) Object.assign(grade, { saturation: 0.6, fade: 1 })
  // An empty grade would count as a known edit, and a sentence that was not understood would pass
  // as one that was.
  return Object.keys(grade).length ? grade : undefined
}

/** Told by the whole film: single frames, such as of a white wall, would come and go in colour. */
async function isWithoutColours(film: Film): Promise<boolean> {
  const { width, height } = sizeWithin(film, 320)
  let [next, grey, seen] = [0, 0, 0]
  for await (const { seconds, pixels } of film.frames(width, height)) {
    // One frame in each half second is enough: at 25 frames a second those at 0, 0.52 and 1.04 are
    // looked at.
    if (seconds < next) continue
    next = seconds + 0.5
    seen++
    if (isGrey(fromPixels(pixels))) grey++
  }
  // Exactly half is not enough, and a film without any frames counts as one in colour.
  return grey > seen / 2
}

const workedFilm = async (
  request: GenerationRequest,
  work: (film: Film) => Promise<string>,
): Promise<GenerationResult> => ({
  file: await work(await openFilm(inputOf(request, 'video'), request.outputFolder)),
})

export const colourisedFilm = ({ request }: Order): Promise<GenerationResult> =>
  workedFilm(request, async (film) => {
    if (!(await isWithoutColours(film))) throw new GenerationError(415, 'has_colours', 'This clip was filmed in colour')
    // The planes come without their size, so the last look leaves it here. That holds only while
    // all frames of a film give the same size.
    let grid = { width: 0, height: 0 }
    const look = async (frame: Picture) => {
      const { red, blue, width, height } = await surroundingsOf(frame)
      grid = { width, height }
      return [red, blue]
    }
    const moments = await momentsOf(film, look, request)
    const work = { kind: 'colourise', seed: seedOf(request.route) } as const
    return rework(request, film, sizeWithin(film), work, {
      known: (seconds) => {
        // Planes come back in the order in which `look` returned them.
        const [red, blue] = planesAt(moments, seconds) as [Values, Values]
        return { surroundings: { ...grid, red, blue } }
      },
    })
  })

/** Larger and sharper, in better light. */
export const enhancedFilm = ({ request }: Order): Promise<GenerationResult> =>
  workedFilm(request, async (film) => {
    const size = sizeWithin(film)
    // The longer side grows to 1920, but at most twofold, and nothing shrinks: 1280 by 720 grows
    // by 1.5, and 640 by 360 only to 1280 by 720.
    const larger = clamp(1920 / Math.max(size.width, size.height), 1, 2)
    const work = { kind: 'enhance', width: even(size.width * larger), height: even(size.height * larger) } as const
    let side = 0
    const look = async (frame: Picture) => {
      const light = await lightForFrame(frame)
      side = light.side
      return [light.matrices]
    }
    const moments = await momentsOf(film, look, request)
    return rework(request, film, size, work, {
      known: (seconds) => ({ light: { side, matrices: planesAt(moments, seconds)[0]! } }),
    })
  })

/** With more frames a second. */
export const smootherFilm = ({ request }: Order): Promise<GenerationResult> =>
  workedFilm(request, (film) => {
    // A missing or unreadable factor becomes 2, and 7 becomes 4. It is never 1, with which
    // `rework` would make no frames in between.
    const factor = clamp(Math.round(Number(request.parameters.factor)) || 2, 2, 4)
    return rework(request, film, sizeWithin(film), { kind: 'between' }, { factor })
  })

/** Frames beyond 4K fill so much memory while they are decoded that fewer are worked on at once. */
const threadsBeside = ({ width, height }: Film): number | undefined => (width * height > 3840 * 2160 ? 2 : undefined)

const filmFrames = () => import('@server/generator/video/filmFrames')

/** Sends every frame of a film through the work and writes them with the old sound. */
async function rework(
  request: GenerationRequest,
  film: Film,
  size: Size,
  work: FrameWork,
  { factor = 1, known }: { factor?: number; known?: (seconds: number) => Partial<FilmInput> } = {},
): Promise<string> {
  const file = join(request.outputFolder, 'result.mp4')
  const inputs = async function* (): AsyncGenerator<FilmInput & { duration: number }> {
    if (factor === 1) {
      let index = 0
      // Only here do frames get an index and what `known` tells; with a larger factor neither is
      // passed on.
      for await (const frame of film.frames(size.width, size.height))
        yield { ...frame, index: index++, ...known?.(frame.seconds) }
      return
    }
    let before: { seconds: number; duration: number; pixels: FilmInput['pixels'] } | null = null
    for await (const frame of film.frames(size.width, size.height)) {
      if (before) {
        // With a factor of 2, frames at 0 and 0.04 give one at 0 with share 0 and one at 0.02 with
        // share 0.5. The later frame itself goes out with the next pair.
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
    // The last frame has nothing to blend into and goes out once with its own duration, so 25
    // frames become 49 at a factor of 2.
    if (before) yield { ...before }
  }
  const frames = async function* (): AsyncGenerator<FilmFrame> {
    for await (const { frame, input } of madeFrames(filmFrames, work, inputs(), request.signal, threadsBeside(film))) {
      // Stays below 1 while the file is still being written; the lower bound keeps a film of no
      // length from dividing by zero.
      const share = Math.min(0.98, input.seconds / Math.max(0.1, film.seconds))
      // Where the film was looked through first, that share of the progress is already used up,
      // and the frames fill the rest.
      request.onProgress(known ? mix(lookingShare, 1, share) : share)
      yield {
        seconds: input.seconds,
        duration: input.duration || 1 / film.fps,
        pixels: frame,
      }
    }
  }
  // Nothing is decoded until the writer asks for frames. Those in between share the time of the
  // old ones, so the sound still fits.
  await writeFilm(file, frames(), film.hasSound ? film.sound() : null)
  return file
}
