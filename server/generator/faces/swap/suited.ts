import type { KnownPerson } from '@server/generator/faces/knownPerson'
import type { FaceStudy } from '@server/generator/faces/study'
import { awayIn, mouthOf } from '@server/generator/faces/swap/smile'
import { blurred } from '@server/generator/pixels/values'
import { readSoft } from '@server/generator/pixels/warp'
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
const [mostAside, mostBack, mostTilted] = [18, 22, 30]
/** Glasses are stiff: with them a head can't be turned by more. */
const mostWithGlasses = 13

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
  // Under lids that a laugh has closed there is no room for open eyes, nor any light that would tell theirs.
  if (hasClosedEyes(person.face) && mouthOf(taken.face).open < 0.04)
    throw new GenerationError(415, 'eyes_closed', 'The chosen head has its eyes closed.')
  if ((await person.appearance()).beard && hasBlackLip(person))
    throw new GenerationError(415, 'hard_shadow', 'A hard shadow lies on the upper lip of the chosen head.')
  // No half of a nose tells what the whole one is like.
  const isHalf = Math.abs(taken.turn) > 0.5 && Math.abs(taken.turn) - Math.abs(person.turn) > 0.15
  // Nor does half a beard: its hairs would lie in a pattern.
  const isHalfBearded = Math.abs(taken.turn) - Math.abs(person.turn) > 0.2 && (await taken.appearance()).beard
  const isStiff = Math.abs(aside) > mostWithGlasses && (await taken.appearance()).eyeWear
  if (-aside > mostBack || isHalf || isHalfBearded || isTilted || isStiff) throw hiddenFace()
  // Brightened, a face that was hardly lit is noise.
  const [dim, bright] = [await brightSkinOf(taken), await brightSkinOf(person)]
  if (dim < 0.5 && bright > dim * 1.4) throw hiddenFace()
  // Much enlarged, so few pixels are a blur among sharp hair: the larger the head, the sooner.
  const usual = Math.max(Math.min(85, person.photoSize * 0.5), Math.min(100, person.photoSize * 0.22))
  const least = meetsLaughter(taken.face, person.face) ? Math.max(usual, person.photoSize * 0.45) : usual
  if (taken.photoSize < least)
    throw new GenerationError(415, 'face_small', 'The face photo shows its face much smaller than the chosen one.')
}

/**
 * A nose in a bare light throws a black block onto a moustache, and below another nose it is one of its own. Between the same
 * hairs the middle of an upper lip is no darker than its sides.
 */
function hasBlackLip({ face, study: { picture, light } }: KnownPerson): boolean {
  const { width, height } = picture
  const even = blurred(light, width, height, face.size * 0.012)
  const lights = (places: readonly number[]) =>
    places.map(face.at).map(({ x, y }) => readSoft(even, width, height, x, y))
  const sides = lights([165, 391, 92, 322])
  return Math.max(...lights([164, 167, 393])) < (sides.reduce((sum, value) => sum + value, 0) / sides.length) * 0.42
}

/** Where light falls on it, skin of any colour is bright. */
async function brightSkinOf(person: KnownPerson): Promise<number> {
  const { skin } = await person.parts()
  const found = person.study.light.filter((_, at) => skin[at]! > 0.8).sort()
  return found[Math.floor(found.length * 0.95)] ?? 1
}

const childFace = () => new GenerationError(415, 'child_face', 'Faces of children are not exchanged.')
