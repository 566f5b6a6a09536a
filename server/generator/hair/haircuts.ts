import { closeUp, type KnownPerson } from '@server/generator/faces/knownPerson'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { showsClothes } from '@server/generator/hair/behind'
import { type Haircut, haircuts, type Refusal, refusalOf, withHaircut } from '@server/generator/hair/haircut'
import { fallOf, type Head, headOf } from '@server/generator/hair/head'
import { peopleOf } from '@server/generator/models/people'
import type { Hand } from '@server/generator/nails/hands'
import { handsOf } from '@server/generator/nails/nails'
import { blended } from '@server/generator/pixels/blend'
import { type Picture, toPixels, type Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'
import { smoothStep } from '@/platform/numbers'

export type HaircutName = keyof typeof haircuts

/** The largest face of a photo, or the tapped one, with another haircut; a photo that cannot carry it ends the job. */
export async function withHaircutIn(photo: Picture, cut: HaircutName, point?: Point): Promise<Picture> {
  const { picture } = await closeUp(photo, point, 'figure', async (person) => {
    const reason = await whyNot(person, cut)
    if (reason) throw noHaircut(reason)
    return { picture: await cutHair(person, cut) }
  })
  return picture
}

/** Why a photo cannot carry a cut, which is told before anybody pays; `null` when it can. */
export async function whyNot(person: KnownPerson, cut: HaircutName): Promise<Refusal | null> {
  const { study, face } = person
  // Behind hair that others stand beside or under, too much of them would have to be thought up.
  const isCrowded = study.faces.some((other) => other !== face && other.size > face.size * 0.35)
  if (isCrowded && cut !== 'blowout') return 'crowded'
  const head = await headIn(person)
  const change: Haircut = haircuts[cut]
  // What a hat hides would have to be invented; hair that hangs below it can be waved.
  if (((await person.headWear()).hat && !change.wave) || (await isUnderHat(person))) return 'hidden'
  const reason = refusalOf(head, change)
  if (reason || !isShorter(change)) return reason
  if (await holdsHair(head, change.below!)) return 'held'
  return showsClothes(head, study.person) ? null : 'shoulders'
}

/** In squares of the face's size. */
const leastUnderHat = 0.5

/** How much hair hangs below the eyes, in squares of the face's size. */
export const hangingHair = async (person: KnownPerson): Promise<number> => fallOf(await headIn(person)).hanging

/** Whether a hat hides the hair but for a few locks. */
export const isUnderHat = async (person: KnownPerson): Promise<boolean> =>
  (await person.headWear()).hat !== null && (await hangingHair(person)) < leastUnderHat

const isShorter = ({ below, longer }: Haircut) => below !== undefined && !longer

const hands = new WeakMap<Head, Promise<Hand[]>>()

/** Fingers that hold what is cut off would hold nothing. */
async function holdsHair(head: Head, below: number): Promise<boolean> {
  const { picture, face, parts, down, chin } = head
  const seen = hands.get(head) ?? handsOf(toPixels(picture), await peopleOf(picture).faces())
  hands.set(head, seen)
  seen.catch(() => hands.delete(head))
  const { width, height } = picture
  const near = blurred(parts.hair, width, height, face.size * 0.03)
  // An ear or a lock can pass for a tiny hand.
  return (await seen).some(
    ({ joints, size }) =>
      size > face.size * 0.25 &&
      joints.filter(({ x, y }) => {
        const at = Math.round(y) * width + Math.round(x)
        return x >= 0 && y >= 0 && x < width - 1 && y < height - 1 && down[at]! > chin + below - 0.2 && near[at]! > 0.3
      }).length > 3,
  )
}

/** `picture` can have got other colours since the study. */
export const cutHair = async (
  person: KnownPerson,
  cut: HaircutName,
  picture = person.study.picture,
): Promise<Picture> => {
  const head = await headIn(person, picture)
  const result = await withHaircut(head, haircuts[cut], () => person.behindHair())
  return (await person.headWear()).eyeWear ? blended(result, picture, glassesOn(head, await person.parts())) : result
}

/** Where a frame stands before hair it passes for hair: it is laid over every cut as the photo shows it. */
function glassesOn({ picture, face, across, down, eyes }: Head, { things }: SeenParts): Values {
  const frame = things.map((value, at) =>
    Math.abs(across[at]!) < 0.75 && Math.abs(down[at]! - eyes - 0.12) < 0.38 ? value : 0,
  )
  return blurred(frame, picture.width, picture.height, face.size * 0.012).map((value) => smoothStep(value, 0.04, 0.25))
}

const heads = new WeakMap<Picture, Head>()

/** Who asked whether hair can be cut mostly cuts it next. */
async function headIn(person: KnownPerson, picture = person.study.picture): Promise<Head> {
  const known = heads.get(picture)
  if (known?.face === person.face) return known
  const head = headOf({ picture, light: luminanceOf(picture) }, person.face, await person.looseParts())
  heads.set(picture, head)
  return head
}

const refusals = {
  short: ['short_hair', 'The hair in this photo is too short for this look or tied back.'],
  tied: ['tied_hair', 'The hair in this photo is tied up.'],
  hidden: ['hidden_hair', 'This photo shows too little of the hair for this look.'],
  shoulders: ['hidden_shoulders', 'The hair hides too much of the shoulders for this look.'],
  held: ['held_hair', 'A hand holds the hair.'],
  same: ['same_haircut', 'The hair in this photo is like that already.'],
  crowded: ['crowded_hair', 'Somebody stands too close to the hair.'],
  curly: ['curly_hair', 'This look needs straighter hair.'],
} as const satisfies Record<Refusal, readonly [string, string]>

export function noHaircut(reason: Refusal): GenerationError {
  const [code, message] = refusals[reason]
  return new GenerationError(422, code, message)
}
