import { GenerationError } from '@server/jobs/generator'
import { clipFilesOf, type Making } from '@server/jobs/making'
import { ALL_FORMATS, FilePathSource, HLS, Input } from 'mediabunny'

/** Who has files looked at: accounts take turns, and nobody looks on for a job that has ended. */
export interface Looker {
  uid: string
  signal: AbortSignal
}

/** The length of a film in a file. */
export type SecondsOf = (file: string, looker?: Looker) => Promise<number>

/** No request of the app changes more films at once. */
const mostFilms = 5

/** Looks at each film of one request once. */
export function lookOnce(secondsOf: SecondsOf, looker?: Looker): SecondsOf {
  const known = new Map<string, Promise<number>>()
  return (file) => {
    const before = known.get(file)
    if (before) return before
    if (known.size >= mostFilms)
      throw new GenerationError(400, 'bad_request', `A request changes at most ${mostFilms} films`)
    const seconds = secondsOf(file, looker)
    known.set(file, seconds)
    return seconds
  }
}

/** The length of the longest film that is changed; 0 without one. */
export async function longestSeconds(
  makings: readonly Making[],
  inputs: Readonly<Record<string, string>>,
  secondsOf: SecondsOf,
): Promise<number> {
  let longest = 0
  for (const file of new Set(makings.flatMap((making) => clipFilesOf(making, inputs))))
    longest = Math.max(longest, await secondsOf(file))
  return longest
}

/** A playlist would have any file of this machine opened that it names. */
const formats = ALL_FORMATS.filter((format) => format !== HLS)

/** A film can be made to have many millions of frames: whoever serves others has it read by another process. */
export const readSeconds: SecondsOf = async (file) => {
  const input = new Input({ source: new FilePathSource(file), formats })
  try {
    if (!(await input.canRead())) return await countedSeconds(file)
    const video = await input.getPrimaryVideoTrack()
    return await (video ?? input).computeDuration()
  } catch (error) {
    if (error instanceof GenerationError) throw error
    throw new GenerationError(415, 'bad_media', 'This clip cannot be read', error)
  } finally {
    input.dispose()
  }
}

/** Old containers such as AVI: what they say of their length may be wrong, so their frames are counted through. */
async function countedSeconds(file: string): Promise<number> {
  // The codecs are native code, which the server itself does without.
  const { openClip, packetsOf } = await import('@server/generator/video/clipFile')
  const { input, picture } = await openClip(file)
  let [first, last] = [Number.POSITIVE_INFINITY, 0]
  try {
    for await (const packet of packetsOf(input, picture)) {
      if (!packet) break
      const { num, den } = packet.timeBase
      const begin = (Number(packet.dts) * num) / den
      first = Math.min(first, begin)
      last = Math.max(last, begin + (Number(packet.duration) * num) / den)
      packet.free()
    }
  } finally {
    await input.close()
  }
  return Math.max(0, last - first)
}
