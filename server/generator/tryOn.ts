/*
 * Puts a whole outfit on the person in one photo: cut, hair colour, clothes, nails, skin, and last
 * teeth, eyes and make-up. The order of the steps is fixed in the code and does not follow the
 * request. `picture` collects the results, while the steps measure on the photo or on the new cut.
 * A step that finds nothing to work on throws an error that ends the whole look.
 */
import { inColour } from '@server/generator/byWords/prints'
import { freshened } from '@server/generator/byWords/retouched'
import { chosenWearer, noFace } from '@server/generator/faces/chosen'
import { withHair } from '@server/generator/faces/hair'
import { closeUp, findingsOn, type KnownPerson, paintedOn } from '@server/generator/faces/knownPerson'
import { studied } from '@server/generator/faces/study'
import { withHaircutIn } from '@server/generator/hair/haircuts'
import { nailsWith, noNails } from '@server/generator/nails/nails'
import { polished } from '@server/generator/nails/polish'
import { type Garment, garmentOf } from '@server/generator/people/garment'
import { type Colour, openPicture, type Picture } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { isGrey } from '@server/generator/repair/colourise'
import { inputOf, type Order } from '@server/generator/request'
import { type Outfit, outfitOf } from '@server/generator/tryOnStyles'
import type { Edited } from '@server/generator/workshop'
import { noClothes, noHair, showsHair } from '@server/generator/wornByWords'
import { GenerationError } from '@server/jobs/generator'
import { itemsOf } from '@server/jobs/making'
import { eyesOf, seenEyes } from '@/engine/vision/face/eyes'
import type { MeasuredFace } from '@/engine/vision/face/geometry'
import { isForEyes, madeUp } from '@/engine/vision/face/makeUp'
import { canSparkle, showsTeeth, withSparklingEyes, withWhiterTeeth } from '@/engine/vision/face/whitening'
import type { GenerationErrorCode } from '@/jobs/jobErrors'
import { isMap } from '@/platform/cloud/wire'
import type { Pixels } from '@/platform/codec'

/** The person in a photo with all that they try on, in an order of its own: whoever taps in another gets the same. */
export async function triedOn({ request }: Order): Promise<Edited> {
  const photo = await openPicture(inputOf(request, 'image'))
  return { picture: await wearing(photo, outfitOf(itemsOf(request.parameters)), tapsOf(request.parameters)) }
}

/** Where somebody tapped on nails, in shares of the photo. */
function tapsOf({ taps }: Order['request']['parameters']): Point[] {
  const isShare = (value: unknown): value is number => typeof value === 'number' && value >= 0 && value <= 1
  // Taps that are no list count as none, and those beyond the fortieth are dropped without being
  // checked.
  return (Array.isArray(taps) ? taps.slice(0, mostTaps) : []).map((tap) => {
    // NaN fails both comparisons, so it is refused like a number outside 0 to 1.
    if (!isMap(tap) || !isShare(tap.x) || !isShare(tap.y))
      throw new GenerationError(400, 'bad_request', 'A tap is no place of the photo')
    return { x: tap.x, y: tap.y }
  })
}
const mostTaps = 40

/**
 * Each change is worked out on the photo itself, or on the new cut, and laid over those before it. What was found there
 * lasts for the next look: another lipstick cuts no hair.
 */
async function wearing(
  photo: Picture,
  { haircut, hairColour, cloth, polish, retouch, makeUp }: Outfit,
  taps: readonly Point[],
): Promise<Picture> {
  // The cut is kept with the findings on this photo under its haircut. Without one, `cut` is the
  // photo itself, so the later steps need not tell the two apart.
  const cut = haircut ? await findingsOn(photo, 'haircut').get(haircut, () => withHaircutIn(photo, haircut)) : photo
  let picture = cut
  // Hair is sought on the new cut, since the dye has to cover the hair that is there now, and
  // `inPlace` limits the change to its share.
  if (hairColour) {
    const dye = async (person: KnownPerson) => {
      if (!(await showsHair(person))) throw noHair()
      return { picture: await withHair(person, hairColour), inPlace: (await person.hairOnHead()).share }
    }
    picture = (await closeUp(cut, undefined, 'figure', dye, picture)).picture
  }
  if (cloth) {
    // The garment is taken from the cut as well, because new hair may cover or free other parts of
    // it.
    const garment = await garmentIn(cut)
    if (!garment) throw noClothes()
    picture = await inColour(picture, garment, isGrey(photo) ? { ...cloth, colour: greyOf(cloth.colour) } : cloth)
  }
  if (polish) {
    const nails = await nailsWith(photo, taps)
    // Finding no nails is an error only if nobody tapped; with taps the step goes on, even with an
    // empty list.
    if (!nails.length && !taps.length) throw noNails()
    picture = await polished(picture, nails, polish)
  }
  const { skin, teeth, eyes } = retouch
  // True when exactly one of the eight parts is chosen. Then an invisible result would be the
  // whole result, so closed mouths and unsuitable eyes are refused; in a larger look these checks
  // are skipped.
  const isAlone = [haircut, hairColour, cloth, polish, makeUp, skin, teeth, eyes].filter(Boolean).length === 1
  if (skin) picture = (await closeUp(photo, undefined, 'head', (person) => freshened(person, skin), picture)).picture
  if (teeth || eyes || makeUp)
    picture = await paintedOn(
      photo,
      undefined,
      async (part, measured) => {
        // The checks look at the untouched part, before teeth or eyes are changed.
        if (isAlone && teeth && !showsTeeth(part, measured))
          throw new GenerationError(422, 'no_teeth', 'This mouth is closed.')
        const dull = isAlone && eyes ? whyNoBrightEyes(part, measured) : null
        if (dull) throw new GenerationError(422, dull, 'These eyes cannot become brighter.')
        const whiter = teeth ? withWhiterTeeth(part, measured, teeth) : part
        // This one does not depend on `isAlone`: make-up for the eyes is refused whenever no eye
        // is seen.
        if (makeUp && isForEyes(makeUp) && !seenEyes(part, measured).length)
          throw new GenerationError(422, 'eyes_hidden', 'No eye can be seen that make-up could be put on.')
        // The three changes build on one another, with make-up last, so it lies over the
        // brightened eyes and teeth.
        const brighter = eyes ? withSparklingEyes(whiter, measured, eyes) : whiter
        return makeUp ? madeUp(brighter, measured, makeUp, async () => {}) : brighter
      },
      picture,
    )
  return picture
}

/** Why nobody would see that these eyes were brightened. */
export function whyNoBrightEyes(picture: Pixels, face: MeasuredFace): GenerationErrorCode | null {
  // The order decides the reason: unseen eyes are named before closed ones, and the shadow is
  // tested only when open eyes were found.
  if (!seenEyes(picture, face).length) return 'eyes_hidden'
  if (!eyesOf(picture, face).length) return 'eyes_closed'
  return canSparkle(picture, face) ? null : 'hard_shadow'
}

/** One colour in a photo without any looks like paint on it. */
const greyOf = ([red, green, blue]: Colour): Colour => {
  // The weights add up to 1, so a grey stays as it is, and a red of 1, 0.2, 0.2 becomes 0.3 +
  // 0.118 + 0.022 = 0.44.
  const grey = 0.3 * red + 0.59 * green + 0.11 * blue
  return [grey, grey, grey]
}

/** What the largest person of a photo wears. */
export const garmentIn = (photo: Picture): Promise<Garment | null> =>
  findingsOn(photo, 'worn').get('garment', async () => {
    const study = await studied(photo)
    const wearer = chosenWearer(study, undefined)
    if (!wearer) throw noFace()
    return garmentOf(study, wearer)
  })
