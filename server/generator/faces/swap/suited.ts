import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { leftEye, rightEye } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { areaOf } from '@server/generator/faces/swap/areas'
import { hiddenNeck } from '@server/generator/faces/swap/beardless'
import { looksAside } from '@server/generator/faces/swap/gaze'
import { mostAside } from '@server/generator/faces/swap/sides'
import { awayIn, mouthOf } from '@server/generator/faces/swap/smile'
import { blurred, combine, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { readSoft } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'
import { sumOf } from '@/platform/numbers'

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
  const [clearer, other] = [Math.max(left, right), Math.min(left, right)]
  // What one side hides the other one shows, but no eye below a hand is as clear as the one beside it.
  const isHidden = clearer < 0.5 || other < 0.35 || (!eyeWear && other < clearer * leastAlike)
  // A blurred mouth is no mouth on a sharp head; that of a bearded man comes with its beard.
  const isBlurred = lips < 0.6 && !beard
  if (isHidden || isBlurred || hasClosedEyes(person.face) || eyeWear?.isDark) throw hiddenFace()
  if (hasBlurredEyes(person)) throw person.photoSize < smallInPhoto ? smallFace() : hiddenFace()
  // On another head it would pass for a moustache.
  if (hasBlackLip(person)) throw hardShadow()
  // Half a face that stands for both looks like nobody.
  if (await hasHiddenEye(person)) throw hiddenFace()
}

/** Light from one side and a turned head leave both eyes more alike. */
const leastAlike = 0.69

/** Whether hair or a hand lies over one eye. */
async function hasHiddenEye(person: KnownPerson): Promise<boolean> {
  if ((await person.appearance()).eyeWear) return false
  const { face, study } = person
  const { facial } = await person.parts()
  const area = areaOf(face, study.picture.width, study.picture.height)
  return [leftEye, rightEye]
    .map((eye) => area(eye, 1.3))
    .some((eye) => sumOf(product(eye, facial)) < sumOf(eye) * leastSeen)
}
const leastSeen = 0.4

/** So much lashes and irises stand out at least in a photo that somebody can be known by. */
const leastSharp = 0.09
/** Below that, in pixels of its photo, a face is blurred because it is small. */
const smallInPhoto = 120

/** Neither in a blur nor behind glasses that mirror a screen are there eyes for another head. */
function hasBlurredEyes({ face, study: { picture, light } }: KnownPerson): boolean {
  const { width, height } = picture
  const eyes = merged(...[leftEye, rightEye].map((eye) => areaOf(face, width, height)(eye, 1.3)))
  const depth = light.map((value) => Math.log(value + 0.02))
  const fine = combine(depth, blurred(depth, width, height, face.size * 0.006), (value, soft) => value - soft)
  return statisticsOf(fine, eyes).spread < leastSharp
}

/** Whoever laughs with all their face looks through narrow eyes. */
function hasClosedEyes(face: FaceStudy): boolean {
  const away = awayIn(face)
  const open = Math.min(away(159, 145) / away(33, 133), away(386, 374) / away(263, 362))
  return open < (away(13, 14) > face.size * 0.06 ? 0.09 : 0.14)
}

/** What is measured on a head that looks straight into the camera. */
const usualPitch = -6
/** So many degrees a face can be turned, aside and up or down together: beyond that its features bend. */
const mostTurned = 28
/** A laugh pulls all of a face its own way: on a serious head that is turned it looks like a grimace sooner. */
const mostLaughing = 22
const openMouth = 0.05
/** Where the near half of a face stands for its far one, too, a turn shows less. */
const fromNearHalf = 0.65
/** Both halves of a face stay in sight however far it leans: that shows later than a turn aside. */
const upAndDown = 0.75
/** Glasses are stiff: with them a head can't be turned by more. */
const mostWithGlasses = 21
/** So far a beard hangs below the chin, in shares of the face. */
const longBeard = 0.25

export async function checkWearer(taken: KnownPerson, person: KnownPerson): Promise<void> {
  if (await isChild(person)) throw childFace()
  const [from, to] = [taken.headTurn(), person.headTurn()]
  // Seen in a mirror, a head looks to the other side.
  const aside = Math.abs(to.yaw) - Math.abs(from.yaw)
  const laughs = mouthOf(taken.face).open > openMouth && mouthOf(person.face).open < openMouth
  const most = laughs ? mostLaughing : mostTurned
  const isFar =
    aside < -most || Math.hypot(Math.max(aside, -aside * fromNearHalf), (to.pitch - from.pitch) * upAndDown) > most
  // Whoever looks farther away from the camera is asked for another photo.
  const isFarther = Math.hypot(to.yaw, to.pitch - usualPitch) > Math.hypot(from.yaw, from.pitch - usualPitch)
  if (Math.abs(person.turn) > 0.55 || (isFar && isFarther)) throw turnedHead()
  // Lids that are lowered that far leave no room for open eyes, and a beard seen from the side hides half of what is new.
  const isLowered = to.pitch < usualPitch - 8 && hasClosedEyes(person.face)
  if (isLowered) throw turnedHead()
  // Under lids that a laugh has closed there is no room for open eyes, nor any light that would tell theirs.
  if (hasClosedEyes(person.face) && mouthOf(taken.face).open < 0.04)
    throw new GenerationError(415, 'eyes_closed', 'The chosen head has its eyes closed.')
  // A long beard that stands out aside hides the neck that would be seen without it.
  const { beard } = await person.appearance()
  const isLong = beard && beard.below > longBeard && Math.abs(person.turn) > hiddenNeck
  if (isLong && !(await taken.appearance()).beard) throw turnedHead()
  // No half of a nose tells what the whole one is like.
  const isHalf = Math.abs(taken.turn) > 0.5 && Math.abs(taken.turn) - Math.abs(person.turn) > 0.15
  // One half in a mirror can't look to the same side.
  const squints = looksAside(taken.face) && Math.abs(taken.turn) - Math.abs(person.turn) > mostAside
  const bringsGlasses = (await taken.appearance()).eyeWear && !(await person.appearance()).eyeWear
  const isStiff = Math.abs(aside) > mostWithGlasses && bringsGlasses
  if (isFar || isHalf || squints || isStiff) throw hiddenFace()
  // Brightened, a face that was hardly lit is noise.
  const [dim, bright] = [await brightSkinOf(taken), await brightSkinOf(person)]
  if (dim < 0.5 && bright > dim * 1.4) throw hiddenFace()
  // Much enlarged, so few pixels are a blur among sharp hair: the larger the head, the sooner.
  const least = Math.max(Math.min(85, person.photoSize * 0.5), Math.min(100, person.photoSize * 0.22))
  if (taken.photoSize < least) throw smallFace()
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

const smallFace = () =>
  new GenerationError(415, 'face_small', 'The face photo shows its face too small for the chosen head.')

const turnedHead = () => new GenerationError(415, 'head_turned', 'The chosen head looks to the side, up or down.')

const hardShadow = () => new GenerationError(415, 'hard_shadow', 'A hard shadow lies on the upper lip.')

const childFace = () => new GenerationError(415, 'child_face', 'Faces of children are not exchanged.')
