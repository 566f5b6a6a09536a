import { join } from 'node:path'
import { sessions } from '@server/generator/models/sessions'
import { followedMarks, type Mark } from '@server/generator/motion/marks'
import { maskOf } from '@server/generator/pixels/mask'
import { toMask } from '@server/generator/pixels/picture'
import { fileOf } from '@server/generator/request'
import { erasedFrames } from '@server/generator/video/erasing'
import { everybodyIn, expectShort } from '@server/generator/video/everybody'
import { type Film, openFilm, writeFilm } from '@server/generator/video/film'
import { boxIn, type FilmedPeople, type Part, smallSize } from '@server/generator/video/filmedPeople'
import { matteFrames } from '@server/generator/video/matte'
import { withShadows } from '@server/generator/video/shadows'
import { sizeWithin } from '@server/generator/video/sizes'
import { GenerationError, type GenerationRequest, type GenerationResult } from '@server/jobs/generator'
import { writingIn } from '@/engine/vision/fill/writing'
import type { Watch } from '@/platform/errors'
import { clamp, mix } from '@/platform/numbers'

/** Cuts out what was marked, or else everybody: the answer is a grey film in which white stays. */
export async function cutOutFilm(request: GenerationRequest, video: string): Promise<GenerationResult> {
  return worked(request, video, async (film, part, watch) => {
    const marks = marksIn(request)
    const people = marks.length
      ? await followedMarks(film, marks, part, sessions, watch(0, 0.8))
      : await everybodyIn(film, part, watch(0, 0.8))
    return { frames: matteFrames(film, sizeWithin(film), people, part, watch(0.8, 0.99)), sound: null }
  })
}

/** What is taken away reaches so far beyond its mask, in shares of the frame's longer side: blur, hair and rims go too. */
const thingRim = 0.016
const writingRim = 0.004

/** Takes away what was marked, with its way through the film; a mark without a moment stays at its place. */
export async function erasedFilm(request: GenerationRequest, video: string): Promise<GenerationResult> {
  return worked(request, video, async (film, part, watch) => {
    const marks = marksIn(request)
    const { mask } = request.inputs
    if (!marks.length && !mask)
      throw new GenerationError(
        404,
        'missing_input',
        'Nothing was marked: neither "marks" nor the input "mask" was sent',
      )
    const gone = marks.length
      ? await withShadows(film, await followedMarks(film, marks, part, sessions, watch(0, 0.6)), part, request.signal)
      : await standingMark(film, part, mask!)
    if (!gone.boxes.some(Boolean))
      throw new GenerationError(404, 'missing_input', 'Nothing was marked: the mask is empty')
    const [rim, begin] = marks.length ? [thingRim, 0.6] : [writingRim, 0]
    const frames = erasedFrames(
      film,
      sizeWithin(film),
      { ...gone, rim, isTitle: !marks.length },
      part,
      watch(begin, 0.99),
    )
    return { frames, sound: film.hasSound ? film.sound() : null }
  })
}

type Making = (
  film: Film,
  part: Part,
  watch: (from: number, to: number) => Required<Watch>,
) => Promise<{ frames: Parameters<typeof writeFilm>[1]; sound: Parameters<typeof writeFilm>[2] }>

async function worked(request: GenerationRequest, video: string, make: Making): Promise<GenerationResult> {
  const { outputFolder, signal, onProgress } = request
  const film = await openFilm(video, outputFolder)
  const part = partOf(request, film)
  expectShort(part)
  const { frames, sound } = await make(film, part, (from, to) => ({
    signal,
    onProgress: (share) => onProgress(from + (to - from) * share),
  }))
  const file = join(outputFolder, 'result.mp4')
  await writeFilm(file, frames, sound)
  return { file }
}

/** The chosen part. Requests tell it in shares of the file. */
function partOf({ parameters }: GenerationRequest, { seconds }: Film): Part {
  const share = (name: string, usual: number) => {
    const value = parameters[name]
    return typeof value === 'number' && Number.isFinite(value) ? clamp(value) : usual
  }
  const [from, until] = [share('start_pos', 0) * seconds, share('end_pos', 1) * seconds]
  if (until <= from) throw new GenerationError(400, 'bad_request', '"end_pos" has to lie after "start_pos"')
  return [from, until]
}

/** "marks" is a list of a second of the file and the name of an uploaded mask: [{ second: 1.5, mask: "user:mask" }]. */
function marksIn(request: GenerationRequest): Mark[] {
  const { marks } = request.parameters
  if (marks === undefined || marks === null) return []
  if (!Array.isArray(marks)) throw new GenerationError(400, 'bad_request', '"marks" has to be a list')
  return marks.map((mark) => {
    const { second, mask } = (mark ?? {}) as { second?: unknown; mask?: unknown }
    if (typeof second !== 'number' || !(second >= 0) || typeof mask !== 'string')
      throw new GenerationError(400, 'bad_request', 'A mark needs its second and its mask')
    const file = fileOf(mask, request, [])
    return { second, maskIn: (width, height) => maskBytes(file, width, height) }
  })
}

const maskBytes = async (file: string, width: number, height: number): Promise<Uint8ClampedArray> =>
  toMask(await maskOf(file, width, height))

/** So many moments tell what stands on a film: in their mean everything else is blurred. */
const looksForWriting = 8

/** The same mask in every frame, for what stands on the film itself: a logo, a date, a title. Of writing only the letters go. */
async function standingMark(film: Film, [from, until]: Part, file: string): Promise<FilmedPeople> {
  const { width, height } = smallSize(film)
  const marked = await maskOf(file, width, height)
  const seconds: number[] = []
  for await (const frame of film.frames(16, 16, from, until)) seconds.push(frame.seconds)
  const mean = new Float32Array(width * height * 4)
  for (let look = 0; look < looksForWriting; look++)
    for await (const { pixels } of film.frames(width, height, mix(from, until, look / looksForWriting))) {
      for (let at = 0; at < mean.length; at++) mean[at]! += pixels.data[at]! / looksForWriting
      break
    }
  const { values } = writingIn({ width, height, data: Uint8ClampedArray.from(mean) }, { width, height, values: marked })
  const mask = Uint8Array.from(values, (value) => value * 255)
  const masks = new Uint8Array(new SharedArrayBuffer(mask.length * seconds.length))
  for (const index of seconds.keys()) masks.set(mask, index * mask.length)
  const box = boxIn(mask, width, 0)
  return { width, height, masks, seconds: Float64Array.from(seconds), boxes: seconds.map(() => box) }
}
