import { closeUp, type KnownPerson, personIn } from '@server/generator/faces/knownPerson'
import { haircuts, type Refusal, refusalOf, withHaircut } from '@server/generator/hair/haircut'
import { type Head, headOf } from '@server/generator/hair/head'
import type { Picture } from '@server/generator/pixels/picture'
import { luminanceOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'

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

/** Whether a photo can carry a cut, which can be told before anybody pays. */
export const canWearHaircut = async (photo: string | Picture, cut: HaircutName, point?: Point): Promise<boolean> =>
  (await whyNot(await personIn(photo, point, 'figure'), cut)) === null

export async function whyNot(person: KnownPerson, cut: HaircutName): Promise<Refusal | null> {
  // What a hat hides would have to be invented.
  if ((await person.headWear()).hat) return 'hidden'
  const { study, face } = person
  // Behind hair that others stand beside or under, too much of them would have to be thought up.
  const isCrowded = study.faces.some((other) => other !== face && other.size > face.size * 0.35)
  if (isCrowded && cut !== 'blowout' && cut !== 'fringe') return 'crowded'
  return refusalOf(await headIn(person), haircuts[cut])
}

/** `picture` can have got other colours since the study; cuts go together as long as the fringe comes first. */
export const cutHair = async (
  person: KnownPerson,
  cut: HaircutName,
  picture = person.study.picture,
): Promise<Picture> => withHaircut(await headIn(person, picture), haircuts[cut], () => person.behindHair())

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
