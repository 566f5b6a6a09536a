import { studied } from '@server/generator/faces/study'
import { peopleOf } from '@server/generator/models/people'
import { seenIn } from '@server/generator/models/photos'
import { sessions } from '@server/generator/models/sessions'
import { visionModels } from '@server/generator/models/visionModels'
import { fromMask, type Picture, toMask, toPixels, type Values, within } from '@server/generator/pixels/picture'
import { blurred, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { believed, notBehind, takenAway } from '@server/generator/repair/inpaint'
import { meantBy } from '@/engine/vision/trained/roughMarks'

/** Whoever marked a place wants the best that can be made of it: only what is nothing but a guess is refused. */
const nonsense = 2.2

/** Marks are understood in a copy of this size. */
const markedSide = 1200

/** Without what somebody went over with a brush. Of people who were only brushed against nothing goes. */
export async function withoutMarked(picture: Picture, mask: Values, signal?: AbortSignal): Promise<Picture> {
  const small = await within(picture, markedSide)
  const { width, height } = small
  const [who, seenPicture] = [peopleOf(small), await seenIn(small)]
  const all = { picture: toPixels(small), seenPicture, heads: await who.heads(), models: visionModels }
  const people = await who.apart(async () => seenPicture, sessions)
  const marked = toMask(reducedValues(mask, picture.width, picture.height, width, height))
  const meant = await meantBy(marked, { ...all, people }, sessions)
  const whole = (values: Uint8ClampedArray) =>
    stretchedValues(fromMask(values), width, height, picture.width, picture.height)
  const staying = meant.staying ? whole(meant.staying) : undefined
  const thing = whole(meant.mask)
  const avoid = staying ? notBehind(staying, thing, picture.width, picture.height) : await peopleAround(picture, mask)
  return believed(await takenAway(picture, thing, { staying, avoid, signal }), nonsense)
}

/** Whom to leave out when a hole is filled: nobody when it lies in a person or partly on one, else everybody. */
export async function peopleAround(picture: Picture, mask: Values): Promise<Values | undefined> {
  const { person, faces } = await studied(picture)
  if (!faces.length && !person.some((value) => value > 0.9)) return undefined
  const rim = blurred(mask, picture.width, picture.height, Math.max(picture.width, picture.height) / 90)
  let [marked, onPeople, beside, peopleBeside] = [1, 0, 1, 0]
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]! > 0.02) {
      marked++
      onPeople += person[at]!
    } else if (rim[at]! >= 0.04) {
      beside++
      peopleBeside += person[at]!
    }
  }
  const share = onPeople / marked
  return peopleBeside / beside > 0.5 || (share > 0.1 && share < 0.6) ? undefined : person
}
