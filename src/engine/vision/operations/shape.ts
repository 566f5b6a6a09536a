/*
 * Prepares and makes changes to the shape of the base picture: people apart from what is behind
 * them, stretching and cropping. `stretch` and `crop` set `session.output`, to null where their
 * values change nothing, so that the base itself is shown. `peopleApart` leaves the output alone,
 * writes its pictures to files and returns their paths.
 */
import { turnedPicture } from '@/engine/gpu/wholePicture'
import type { Apart } from '@/engine/looks/looks'
import { type Crop, partOf } from '@/engine/vision/crop'
import { erased, withHair } from '@/engine/vision/fill/erase'
import { type Stretch, stretched } from '@/engine/vision/lines'
import { passes } from '@/engine/vision/operations/looks'
import { hairReach } from '@/engine/vision/operations/marked'
import { greys } from '@/engine/vision/pictures'
import type { SessionState } from '@/engine/vision/session'
import { browserSessions } from '@/engine/vision/trained/browserSessions'

/** Fewer people than this share of the picture are a mistake. */
const leastPeople = 0.001

/** For a bend that moves only people; null where nobody is. Where only they have moved, the old `behind` holds. */
export async function peopleApart(session: SessionState, prefix: string, behind?: string): Promise<Apart | null> {
  const base = session.needBase()
  const { pixels } = base
  const { breathe } = session.tasks
  const person = await base.person()
  // Only pixels that are more than half somebody count. In a picture of 1,000,000 pixels it takes
  // 1,000 of them; with fewer, no file is written.
  if (person.filter((value) => value > 127).length < person.length * leastPeople) return null
  const people = `${prefix}people.png`
  await session.write(people, greys(person, pixels))
  // The mask of the people is new even so; only the search for hair and the filling are left out.
  if (behind) return { people, behind }
  const { width, height } = pixels
  const marked = { width, height, values: Float32Array.from(person, (value) => value / 255) }
  // The tallest face sets the reach, as a share of the longer side: a face 400 high in a picture
  // 4,000 long gives a tenth of `hairReach`. The 0 is for pictures without faces, where `Math.max`
  // would otherwise return -Infinity; no hair is looked for then.
  const reach =
    (hairReach * Math.max(0, ...(await base.faces()).map(({ box }) => box.height))) / Math.max(width, height)
  const whole = reach ? await withHair(pixels, marked, reach, breathe) : marked
  const rest = await erased(pixels, whole, browserSessions, { breathe, closely: true })
  await session.write(`${prefix}behind.png`, rest)
  return { people, behind: `${prefix}behind.png` }
}

export async function stretch(session: SessionState, values: Stretch): Promise<void> {
  const { pixels } = session.needBase()
  const result = stretched(pixels, values)
  session.output = result === pixels ? null : result
}

export async function crop(session: SessionState, values: Crop): Promise<void> {
  const { pixels } = session.needBase()
  const part = partOf(pixels, values)
  const whole = part.width === pixels.width && part.height === pixels.height
  // The size alone does not tell: a picture that is mirrored or turned upside down keeps its width
  // and height, so the directions are compared too.
  const changes = !whole || part.across[0] !== 1 || part.down[1] !== 1
  session.output = changes ? await turnedPicture(passes(), pixels, part, session.tasks.breathe) : null
}
