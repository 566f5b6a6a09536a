import type { KnownPerson } from '@server/generator/faces/knownPerson'
import type { FaceStudy } from '@server/generator/faces/study'
import { GenerationError } from '@server/jobs/generator'

/** Younger people, as far as a stranger can tell, neither give their face away nor get another one. */
const leastAge = 14

const isChild = async (person: KnownPerson): Promise<boolean> => (await person.impression()).age < leastAge

const hiddenFace = () =>
  new GenerationError(
    415,
    'face_hidden',
    'The face photo shows its face from the side, with closed eyes or behind dark glasses.',
  )

export async function checkTaken(person: KnownPerson): Promise<void> {
  if (await isChild(person)) throw childFace()
  const { left, right, lips } = person.face.clear ?? { left: 1, right: 1, lips: 1 }
  const { eyeWear, beard } = await person.appearance()
  // What one side hides the other one shows.
  const isHidden = Math.max(left, right) < 0.5 || Math.min(left, right) < 0.35
  // A blurred mouth is no mouth on a sharp head; that of a bearded man comes with its beard.
  const isBlurred = lips < 0.6 && !beard
  if (isHidden || isBlurred || hasClosedEyes(person.face) || eyeWear?.isDark) throw hiddenFace()
}

const awayIn = (face: FaceStudy) => (one: number, other: number) => {
  const [from, to] = [face.at(one), face.at(other)]
  return Math.hypot(from.x - to.x, from.y - to.y)
}

/** How far a mouth is open, in shares of the face, and how wide it is, in distances of the eyes' outer corners. */
function mouthOf(face: FaceStudy): { open: number; wide: number } {
  const away = awayIn(face)
  return { open: away(13, 14) / face.size, wide: away(61, 291) / away(33, 263) }
}

/** Cheeks that a laugh has pushed up are smoothed for an earnest face: what it lacks in detail is flat as wax there. */
function meetsLaughter(taken: FaceStudy, wearer: FaceStudy): boolean {
  const [from, to] = [mouthOf(taken), mouthOf(wearer)]
  return from.open < 0.04 && from.wide < 0.64 && to.open > 0.07 && to.wide > 0.66
}

/** Whoever laughs with all their face looks through narrow eyes. */
function hasClosedEyes(face: FaceStudy): boolean {
  const away = awayIn(face)
  const open = Math.min(away(159, 145) / away(33, 133), away(386, 374) / away(263, 362))
  return open < (away(13, 14) > face.size * 0.06 ? 0.09 : 0.14)
}

/** What is measured on a head that looks straight into the camera. */
const usualPitch = -6
/** So many degrees farther aside, back to the front, and up or down, a face can be turned by what its photo shows. */
const [mostAside, mostBack, mostTilted] = [24, 30, 30]

export async function checkWearer(taken: KnownPerson, person: KnownPerson): Promise<void> {
  if (await isChild(person)) throw childFace()
  const [from, to] = [taken.headTurn(), person.headTurn()]
  // Seen in a mirror, a head looks to the other side.
  const aside = Math.abs(to.yaw) - Math.abs(from.yaw)
  const isTilted = Math.abs(from.pitch - to.pitch) > mostTilted
  const isSteeper = Math.abs(to.pitch - usualPitch) > Math.abs(from.pitch - usualPitch)
  if (Math.abs(person.turn) > 0.55 || aside > mostAside || (isTilted && isSteeper))
    throw new GenerationError(415, 'head_turned', 'The chosen head looks to the side, up or down.')
  // Lids that are lowered that far leave no room for open eyes, and a beard seen from the side hides half of what is new.
  const isLowered = to.pitch < usualPitch - 8 && hasClosedEyes(person.face)
  if (isLowered) throw new GenerationError(415, 'head_turned', 'The chosen head looks to the side, up or down.')
  // No half of a nose tells what the whole one is like.
  const isHalf = Math.abs(taken.turn) > 0.5 && Math.abs(taken.turn) - Math.abs(person.turn) > 0.15
  // Nor does half a beard: its hairs would lie in a pattern.
  const isHalfBearded = Math.abs(taken.turn) - Math.abs(person.turn) > 0.2 && (await taken.appearance()).beard
  if (-aside > mostBack || isHalf || isHalfBearded || isTilted) throw hiddenFace()
  // Brightened, a face that was hardly lit is noise.
  const [dim, bright] = [await brightSkinOf(taken), await brightSkinOf(person)]
  if (dim < 0.5 && bright > dim * 1.4) throw hiddenFace()
  // Much enlarged, so few pixels are a blur among sharp hair: the larger the head, the sooner.
  const usual = Math.max(Math.min(85, person.photoSize * 0.5), Math.min(100, person.photoSize * 0.22))
  const least = meetsLaughter(taken.face, person.face) ? Math.max(usual, person.photoSize * 0.45) : usual
  if (taken.photoSize < least)
    throw new GenerationError(415, 'face_small', 'The face photo shows its face much smaller than the chosen one.')
}

/** Where light falls on it, skin of any colour is bright. */
async function brightSkinOf(person: KnownPerson): Promise<number> {
  const { skin } = await person.parts()
  const found = person.study.light.filter((_, at) => skin[at]! > 0.8).sort()
  return found[Math.floor(found.length * 0.95)] ?? 1
}

const childFace = () => new GenerationError(415, 'child_face', 'Faces of children are not exchanged.')
