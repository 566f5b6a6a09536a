import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { type Looks, looksOf } from '@server/generator/heads/looks'
import { statisticsOf } from '@server/generator/pixels/values'
import { GenerationError } from '@server/jobs/generator'

/** Further aside half of the face is missing. */
const mostTurned = 0.47
/** Who looks down and aside as well, in degrees, shows neither eyes nor mouth. */
const mostBent = 35
/** Whoever is younger is shown as a child, and nobody's parent. */
export const grownUp = 14
/** Young women often look younger than they are: only who looks like this is surely a child already. */
export const surelyChild = 10

const turnedAway = () =>
  new GenerationError(422, 'turned_face', 'The hidden side of a turned face is missing; use one from the front.')
const tooYoung = () => new GenerationError(422, 'no_grown_up', 'Only grown people can be shown as children.')
const covered = () =>
  new GenerationError(422, 'covered_face', 'A hand or a scarf hides the mouth; use a photo that shows the whole face.')

/** Children's photos and faces that look aside end the job. */
export async function parentFrom(person: KnownPerson, youngest = grownUp): Promise<Looks> {
  const { age } = await person.impression()
  if (age < youngest) throw tooYoung()
  const { yaw, pitch } = person.headTurn()
  if (Math.abs(person.turn) > mostTurned || Math.hypot(yaw, pitch) > mostBent) throw turnedAway()
  const looks = await person.appearance()
  const skin = looks.allSkin.map((value, at) => {
    const isFree = (1 - looks.hair[at]!) * (looks.hat ? 1 - looks.things[at]! : 1)
    return Math.max(looks.face[at]! ? 0 : value, looks.facial[at]! * isFree)
  })
  if (statisticsOf(skin, looks.lips).mean < 0.85) throw covered()
  return looksOf(person)
}
