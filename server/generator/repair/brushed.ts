import { peopleOf } from '@server/generator/models/people'
import { seenIn } from '@server/generator/models/photos'
import { sessions } from '@server/generator/models/sessions'
import { visionModels } from '@server/generator/models/visionModels'
import { fromMask, type Picture, toMask, toPixels, type Values, within } from '@server/generator/pixels/picture'
import { merged, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { standingBeside } from '@server/generator/repair/beside'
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
  const beside = await standingBeside(picture, thing)
  const avoid = staying ? merged(notBehind(staying, thing, picture.width, picture.height), beside) : beside
  return believed(await takenAway(picture, thing, { staying, avoid, signal }), nonsense)
}
