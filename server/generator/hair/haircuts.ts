import { closeUp, type KnownPerson, personIn } from '@server/generator/faces/knownPerson'
import { carriesFringe, withFringe } from '@server/generator/hair/fringe'
import { haircuts, type Refusal, refusalOf, withHaircut } from '@server/generator/hair/haircut'
import { fallOf, type Head, headOf, straightness } from '@server/generator/hair/head'
import type { Picture } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'

export type HaircutName = keyof typeof haircuts | 'fringe'

/** The largest face of a photo, or the tapped one, with another haircut; a photo that cannot carry it ends the job. */
export async function withHaircutIn(photo: Picture, cut: HaircutName, point?: Point): Promise<Picture> {
  const { picture } = await closeUp(photo, point, 'figure', async (person) => {
    const reason = await whyNot(person, cut)
    if (reason) throw noHaircut(reason)
    return { picture: await cutHair(person, cut) }
  })
  return picture
}

/** Whether a photo can carry a cut, which can be told before anybody pays. */
export const canWearHaircut = async (photo: string | Picture, cut: HaircutName, point?: Point): Promise<boolean> =>
  (await whyNot(await personIn(photo, point, 'figure'), cut)) === null

/** Whoever asks about one cut often asks about all. */
const heads = new WeakMap<KnownPerson, ReturnType<typeof seenOn>>()

function seenOn(head: Head) {
  let straight: number | null = null
  const isStraight = (least: number) => {
    straight ??= straightness(head)
    return straight >= least
  }
  return { head, fall: fallOf(head), isStraight }
}

export async function whyNot(person: KnownPerson, cut: HaircutName): Promise<Refusal | null> {
  // What a hat hides would have to be invented.
  if ((await person.appearance()).hat) return 'hidden'
  const { study, face } = person
  // Behind hair that others stand beside or under, too much of them would have to be thought up.
  const isCrowded = study.faces.some((other) => other !== face && other.size > face.size * 0.35)
  if (isCrowded && cut !== 'blowout' && cut !== 'fringe') return 'crowded'
  const seen = heads.get(person) ?? seenOn(headOf(study, face, await person.looseParts()))
  heads.set(person, seen)
  const reason = refusalOf(seen.head, haircuts[cut === 'fringe' ? 'sleek' : cut], seen.fall, seen.isStraight)
  return reason ?? (cut !== 'fringe' || carriesFringe(seen.head) ? null : 'same')
}

/** `picture` can have got other colours since the study; cuts go together as long as the fringe comes first. */
export async function cutHair(person: KnownPerson, cut: HaircutName, picture = person.study.picture): Promise<Picture> {
  const head = headOf({ picture, light: luminanceOf(picture) }, person.face, await person.looseParts())
  return cut === 'fringe' ? withFringe(head) : withHaircut(head, haircuts[cut], () => person.behindHair())
}

const refusals = {
  short: ['short_hair', 'The hair in this photo is too short for this look.'],
  hidden: ['hidden_hair', 'This photo shows too little of the hair for this look.'],
  same: ['same_haircut', 'The hair in this photo is like that already.'],
  crowded: ['crowded_hair', 'Somebody stands too close to the hair.'],
  curly: ['curly_hair', 'This look needs straighter hair.'],
} as const satisfies Record<Refusal, readonly [string, string]>

export function noHaircut(reason: Refusal): GenerationError {
  const [code, message] = refusals[reason]
  return new GenerationError(422, code, message)
}
