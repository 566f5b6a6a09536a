/*
 * Makes a clip into a new film in a chosen template, or tells beforehand which templates would
 * spoil it. The clip is studied first, then refused or accepted, and if the template wants a
 * place, the filmed one is worked out without its people. What is learnt hangs on the clip that
 * knownClip answers, so that a later template can start from there. The drawing is a chain of
 * async generators that stands still until writeFilm pulls on it: film frames get outlines, gather
 * in a Reel and go to the drawing threads.
 */
import { join } from 'node:path'
import { fromPixels, mapPlanes, type Picture, planesOf, toPixels, type Values } from '@server/generator/pixels/picture'
import { filledIn } from '@server/generator/repair/inpaint'
import { type KnownClip, knownClip } from '@server/generator/templates/knownClips'
import { Reel } from '@server/generator/templates/reel'
import { refusalOf } from '@server/generator/templates/refusals'
import type { ShotPlan } from '@server/generator/templates/shot'
import type { Template } from '@server/generator/templates/template'
import { type ClipTemplate, clipTemplates } from '@server/generator/templates/templates'
import type { Size } from '@server/generator/video/clipFile'
import { expectShort } from '@server/generator/video/everybody'
import { type Film, type FilmFrame, openFilm, writeFilm } from '@server/generator/video/film'
import {
  type FilmedPeople,
  filmedPeople,
  frameIndex,
  glanceAt,
  peopleFinders,
  searchSeconds,
} from '@server/generator/video/filmedPeople'
import { madeFrames, threadsFor } from '@server/generator/video/frameThreads'
import { sizeWithin } from '@server/generator/video/sizes'
import { GenerationError, type GenerationRequest, type GenerationResult } from '@server/jobs/generator'
import type { GenerationErrorCode } from '@/jobs/jobErrors'
import type { Pixels } from '@/platform/codec'
import type { Watch } from '@/platform/errors'

/** Makes a clip anew in a template; its length, its pace and its sound stay. */
export async function templateFilm(
  request: GenerationRequest,
  video: string,
  id: ClipTemplate,
  words: string,
): Promise<GenerationResult> {
  const { signal, onProgress, outputFolder } = request
  const film = await openFilm(video, outputFolder)
  const template: Template = clipTemplates[id]
  // Fits the 0 to 1 of one step into its stretch of the whole job: in part(0, 0.3) a share of 0.5
  // is reported as 0.15.
  const part = (from: number, to: number): Required<Watch> => ({
    signal,
    onProgress: (share) => onProgress(from + (to - from) * share),
  })
  expectShort([0, film.seconds])
  const clip = await knownClip(video, () => studied(film, id, part(0, 0.3)))
  // Asked here as well as in studied: a clip that is known already may have been judged for
  // another template.
  const refusal = refusalOf(clip.glance, id)
  if (refusal) throw refused(refusal)
  const { people } = clip
  const size = sizeWithin(film)
  // What is kept is the filmed place, before template.place changes it, so that another template
  // can start from the same pixels.
  if (template.place) clip.place ??= toPixels(await placeWithout(people, film, size, signal))
  const place = template.place && mapPlanes(template.place(fromPixels(clip.place!)), sharedValues)
  const plan = { ...size, people, words: words || template.words || '', place }
  const file = join(outputFolder, 'result.mp4')
  await writeFilm(
    file,
    drawnFrames(film, size, id, plan, part(place ? 0.4 : 0.3, 0.99)),
    film.hasSound ? film.sound() : null,
  )
  return { file }
}

const refused = (code: GenerationErrorCode) =>
  new GenerationError(415, code, `This clip cannot be made into the template: ${code}`)

/** Seconds between the looks that tell what a clip suits. */
const fewLooks = (film: Film): number => film.seconds / 5

/** Which templates would spoil a clip, each with its reason. Somebody asks this before they pay for one. */
export async function clipRefusals(
  request: GenerationRequest,
  video: string,
): Promise<Partial<Record<ClipTemplate, GenerationErrorCode>>> {
  // For so few looks, loading the models takes longer than what further threads would save.
  const finders = peopleFinders(2)
  try {
    const film = await openFilm(video, request.outputFolder)
    expectShort([0, film.seconds])
    const glance = await glanceAt(film, finders, request, { pause: fewLooks(film) })
    const ids = Object.keys(clipTemplates) as ClipTemplate[]
    return Object.fromEntries(
      ids.flatMap((id) => {
        const refusal = refusalOf(glance, id)
        return refusal ? [[id, refusal]] : []
      }),
    )
  } finally {
    await finders.close()
  }
}

/**
 * Takes a few looks, then closer ones, then finds the people. Its shares lie within those of the
 * caller: 0.1 to 0.3 here is 0.03 to 0.09 of the job.
 */
async function studied(film: Film, id: ClipTemplate, { signal, onProgress }: Required<Watch>): Promise<KnownClip> {
  const finders = peopleFinders()
  const watch = (from: number, to: number) => ({
    signal,
    onProgress: (share: number) => onProgress(from + (to - from) * share),
  })
  try {
    const glance = await glanceAt(film, finders, watch(0, 0.1), { pause: fewLooks(film) })
    // A few frames tell whether it is worth the work.
    const refusal = refusalOf(glance, id)
    if (refusal) throw refused(refusal)
    const isClose = fewLooks(film) <= searchSeconds
    const closer = isClose ? glance : await glanceAt(film, finders, watch(0.1, 0.3))
    // The glance of few looks is kept, not the closer one: refusalOf then judges by the same pause
    // between looks as in clipRefusals.
    return { glance, people: await filmedPeople(film, finders, closer, watch(0.3, 1)) }
  } finally {
    await finders.close()
  }
}

/** Memory that threads see without a copy of their own. */
function sharedValues(values: Values): Values {
  // The buffer is counted in bytes, four for each value. An ordinary buffer would be copied when
  // the plan is sent to a thread.
  const shared = new Float32Array(new SharedArrayBuffer(values.byteLength))
  shared.set(values)
  return shared
}

const outlines = () => import('@server/generator/video/outlineFrames')
const drawings = () => import('@server/generator/templates/templateFrames')

async function* drawnFrames(
  film: Film,
  size: Size,
  template: ClipTemplate,
  plan: ShotPlan,
  { signal, onProgress }: Required<Watch>,
): AsyncGenerator<FilmFrame> {
  const { people } = plan
  const start = people.seconds[0]!
  // Reach counts from the film's start, people.seconds in the film's own time: if the first frame
  // is at 0.04, a held moment of 0.5 is looked up at 0.54.
  const reel = new Reel((clipTemplates[template] as Template).reach ?? {}, (seconds) =>
    frameIndex(people.seconds, start + seconds),
  )
  const frames = async function* () {
    let index = 0
    for await (const frame of film.frames(size.width, size.height)) yield { ...frame, index: index++ }
  }
  const outlined = async function* () {
    for await (const { frame, input } of madeFrames(outlines, people, frames(), signal, 2))
      yield { ...input, mask: frame.data }
  }
  for await (const { frame, input } of madeFrames(
    drawings,
    { template, plan },
    reel.windows(outlined()),
    signal,
    threadsFor(size),
  )) {
    // Must wait until the frame is back: what is freed here is overwritten by later frames, while
    // a thread might still read the shared bytes. It also relies on results in film order, since
    // older frames beyond the reach are given up.
    reel.drawn(input.seconds)
    onProgress(Math.min(1, input.seconds / Math.max(0.1, film.seconds)))
    yield { seconds: input.seconds, duration: input.duration, pixels: frame }
  }
}

/** So many moments show what stands behind the people most of the time. */
const moments = 15

/** The place without people: what is seen there in most moments; what never shows is painted. */
export async function placeWithout(
  people: FilmedPeople,
  film: Film,
  size: Size,
  signal: AbortSignal,
): Promise<Picture> {
  const count = people.seconds.length
  // Evenly spread, with the first and the last frame among them: of 141 frames every tenth. In a
  // film with fewer frames than moments some come up twice, and the set drops the doubles.
  const chosen = new Set(Array.from({ length: moments }, (_, at) => Math.round((at * (count - 1)) / (moments - 1))))
  const seen: { pixels: Pixels; free: Uint8Array }[] = []
  let index = 0
  for await (const { pixels } of film.frames(size.width, size.height)) {
    signal.throwIfAborted()
    if (chosen.has(index)) seen.push({ pixels, free: freeAround(people, index, size) })
    index++
  }
  const result = fromPixels(seen[seen.length >> 1]!.pixels)
  const hole = new Float32Array(size.width * size.height)
  const least = Math.min(3, seen.length)
  const values = new Uint8Array(seen.length)
  for (const [channel, plane] of planesOf(result).entries())
    for (let at = 0; at < hole.length; at++) {
      let open = 0
      for (const { pixels, free } of seen) {
        if (!free[at]) continue
        // Sorted in at once: the one in the middle is what stands there most of the time.
        const value = pixels.data[at * 4 + channel]!
        let to = open++
        for (; to > 0 && values[to - 1]! > value; to--) values[to] = values[to - 1]!
        values[to] = value
      }
      // Of 200, 90 and 95 the sorted list is 90, 95, 200 and its middle 95, so one odd moment does
      // not count. The hole comes out the same for each channel, as free knows no channels.
      if (open < least) hole[at] = 1
      else plane[at] = values[open >> 1]! / 255
    }
  return hole.includes(1) ? filledIn(result, hole, { signal }) : result
}

/** Where nobody is near, also not a moment before or after: a quick hand leaves a blur behind. */
function freeAround({ masks, width, height, seconds }: FilmedPeople, index: number, size: Size): Uint8Array {
  const reach = Math.ceil(Math.min(width, height) * 0.022)
  const taken = new Uint8Array(width * height)
  for (const near of [index - 1, index, index + 1]) {
    const start = Math.min(seconds.length - 1, Math.max(0, near)) * taken.length
    for (let at = 0; at < taken.length; at++) if (masks[start + at]! > 20) taken[at] = 1
  }
  // Each direction for itself: a square around every taken place.
  const [wide, around] = [new Uint8Array(taken.length), new Uint8Array(taken.length)]
  for (let at = 0; at < taken.length; at++) {
    const x = at % width
    if (taken[at]) wide.fill(1, at - Math.min(x, reach), at + Math.min(width - 1 - x, reach) + 1)
  }
  // Reads one array and writes another: in a single one, cells just marked would spread again,
  // down to the lower edge. With a reach of 8 one taken cell becomes a square of 17 by 17, cut off
  // at the borders.
  for (let at = 0; at < wide.length; at++)
    if (wide[at])
      for (
        let near = Math.max(at % width, at - reach * width);
        near <= at + reach * width && near < wide.length;
        near += width
      )
        around[near] = 1
  const free = new Uint8Array(size.width * size.height)
  for (let y = 0, at = 0; y < size.height; y++) {
    // Finds the mask's cell for a film pixel: row 700 of 1080 falls on row 233 of 360.
    const row = Math.floor((y * height) / size.height) * width
    for (let x = 0; x < size.width; x++, at++) free[at] = around[row + Math.floor((x * width) / size.width)]! ? 0 : 1
  }
  return free
}
