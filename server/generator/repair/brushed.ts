import { nobodies, peopleOf } from '@server/generator/models/people'
import { seenIn } from '@server/generator/models/photos'
import { sessions } from '@server/generator/models/sessions'
import { visionModels } from '@server/generator/models/visionModels'
import { fromMask, type Picture, toMask, toPixels, type Values, within } from '@server/generator/pixels/picture'
import { merged, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { standingBeside } from '@server/generator/repair/beside'
import { believed, notBehind, takenAway } from '@server/generator/repair/inpaint'
import { likenessAt } from '@/engine/vision/trained/naming'
import { meantBy } from '@/engine/vision/trained/roughMarks'

/** Whoever marked a place wants the best that can be made of it: only what is nothing but a guess is refused. */
const nonsense = 2.2

/** Dogs and bees have faces, too. What is so surely an animal goes as any other thing: without what it sits on. */
const surelyAnimal = 0.85

/** Marks are understood in a copy of this size. */
const markedSide = 1200

interface Brushed {
  /** What goes. */
  thing: Values
  /** Whoever was not meant. */
  staying?: Values
}

/** Without what somebody went over with a brush. Of people who were only brushed against nothing goes. */
export async function withoutMarked(picture: Picture, mask: Values, signal?: AbortSignal): Promise<Picture> {
  const { thing, staying } = await brushedOver(picture, mask)
  const beside = await standingBeside(picture, thing)
  const avoid = staying ? merged(notBehind(staying, thing, picture.width, picture.height), beside) : beside
  return believed(await takenAway(picture, thing, { staying, avoid, signal }), nonsense)
}

/** What a rough mark means, in its own outline. */
async function brushedOver(picture: Picture, mask: Values): Promise<Brushed> {
  const small = await within(picture, markedSide)
  const { width, height } = small
  const [who, seenPicture] = [peopleOf(small), await seenIn(small)]
  const pixels = toPixels(small)
  const found = await who.heads()
  const group = await who.apart(async () => seenPicture, sessions)
  const isSomebody: boolean[] = []
  for (const { box } of found) isSomebody.push((await likenessAt(pixels, box, nobodies, sessions)) < surelyAnimal)
  const heads = found.filter((_, index) => isSomebody[index])
  const people = { ...group, people: group.people.filter((_, index) => isSomebody[index]) }
  const all = { picture: pixels, seenPicture, heads, people, models: visionModels }
  const marked = toMask(reducedValues(mask, picture.width, picture.height, width, height))
  const meant = await meantBy(marked, all, sessions)
  const whole = (values: Uint8ClampedArray) =>
    stretchedValues(fromMask(values), width, height, picture.width, picture.height)
  return { thing: whole(meant.mask), staying: meant.staying ? whole(meant.staying) : undefined }
}
