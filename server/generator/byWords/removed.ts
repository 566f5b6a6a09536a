import { withoutGlasses } from '@server/generator/byWords/bared'
import type { Bench } from '@server/generator/byWords/bench'
import { onHead, toldOf } from '@server/generator/byWords/traits'
import { peopleNamed } from '@server/generator/byWords/whoIsMeant'
import { personOf } from '@server/generator/faces/knownPerson'
import { cutSubject, needSubject, subjectOf, vehicleIn, wholly } from '@server/generator/found'
import { withThings } from '@server/generator/marked'
import { peopleFromBehind } from '@server/generator/models/people'
import { showsBodyOn } from '@server/generator/models/wholeBodies'
import { type Parted, withoutPeople } from '@server/generator/people/arranged'
import { frameWithout } from '@server/generator/people/frame'
import { cropped, type Picture } from '@server/generator/pixels/picture'
import { clearer, denoised } from '@server/generator/repair/enhance'
import { believed, takenAway } from '@server/generator/repair/inpaint'
import { restored } from '@server/generator/repair/restore'
import { allOf } from '@server/generator/wholeThing'
import { looks, orders, type Part, parts, places, removing, subjects } from '@server/generator/words/vocabulary'
import { readWish, type Wish } from '@server/generator/words/wish'
import { beardByWords } from '@server/generator/wornByWords'
import { GenerationError } from '@server/jobs/generator'

/** From such a doubt on about what was behind somebody a smaller photo is better. */
const hardlyBelieved = 1

/** A photo in which those who went were filled in; one that ends beside them only where nobody would believe that. */
function believable(bench: Bench, parted: Parted): Picture {
  const { picture, doubt, gone, staying } = parted
  const frame = parted.frame || doubt < hardlyBelieved ? null : frameWithout(picture, gone, staying)
  bench.cropped ||= parted.frame !== undefined || frame !== null
  return frame ? cropped(picture, frame.x, frame.y, frame.width, frame.height) : believed(parted)
}

export const notSeen = () =>
  new GenerationError(422, 'nothing_found', 'What the wish names is not to be seen in this photo.')

export async function removed(bench: Bench, wish: Wish): Promise<boolean> {
  const { shop, seed } = bench
  const named = wish.all(parts)
  if (named.includes('background') && !named.includes('people')) {
    const { picture } = bench.study
    return bench.put(cutSubject(picture, await needSubject(picture)))
  }
  let done = false
  const put = async (work: (picture: Picture) => Picture | null | Promise<Picture | null>) => {
    done = (await bench.put(await work(bench.study.picture))) || done
  }
  // "The beard of the man" is about the beard, "the man with the beard" is not.
  const told = named.includes('people') ? toldOf(wish) : ''
  const tells = readWish(told).all(parts)
  const goes = (part: Part) => named.includes(part) && !tells.includes(part)
  if (goes('beard')) done = await bench.each(wish, (face) => beardByWords(personOf(bench.study, face), 'none', seed))
  if (goes('glasses')) done = (await withoutGlasses(bench, wish)) || done
  const isHat = onHead.test(wish.text) && !onHead.test(told)
  if (isHat && bench.study.faces.length)
    bench.refusal = new GenerationError(422, 'hidden_hair', 'Nobody can tell what hair is under a hat.')
  const isAboutPeople = !isHat && named.every((part) => ['people', 'background', ...tells].includes(part))
  if (named.includes('people') && isAboutPeople) {
    const seen = await bench.people()
    const people = seen.length ? seen : await peopleFromBehind(bench.study.picture)
    const going = await peopleNamed(bench, people, wish)
    if (going.length) {
      const parted = await withoutPeople(bench.study.picture, going, people, true)
      // Without a face somebody may be known in part only, and nobody wants to see the rest.
      const others = parted.staying.map(({ mask }) => mask)
      const isKnown = parted.frame !== undefined || going.some(({ faceless }) => !faceless)
      const isCut = !isKnown && (await showsBodyOn(parted.picture, parted.gone, others))
      bench.leave(believable(bench, isCut ? { ...parted, doubt: Infinity } : parted))
      done = true
    }
    if (!going.length) bench.refusal = notSeen()
  }
  if (goes('thing')) {
    await bench.settled()
    const thing = await bench.thing(wish)
    await put(async (picture) => {
      if (!thing) return null
      const whole = wholly(await allOf(picture, thing), picture.width, picture.height)
      return believed(await takenAway(picture, whole))
    })
  }
  if (named.includes('damage')) await put((picture) => restored(picture, shop.watch))
  if (named.includes('noise')) await put((picture) => denoised(picture, 1.6))
  if (named.includes('shake')) await put((picture) => clearer(picture, shop.watch))
  // What can't be taken away is no wish for a nicer photo.
  if (!done) wish.unmet(...removing)
  return done
}

/** "Replace the car by a horse": what is there makes room for what the words name last. */
export async function exchanged(bench: Bench, wish: Wish): Promise<boolean> {
  const [, old, fresh] =
    wish.text.match(
      /\b(?:replace|exchange|swap|turn|change)\b(.+?)\b(?:by|with|for|into|to|on|through|please)\b(.+)/,
    ) ?? []
  if (!old || !fresh) return false
  const named = readWish(old)
  const animal = named.find(subjects)
  const isThing = named.all(parts).includes('thing') || (animal && animal !== 'person')
  // A dog that is to become a painting stays that dog.
  if (!isThing || named.find(places) || readWish(fresh).find(looks)) return false
  const { picture } = bench.study
  const isVehicle = named.has(...orders.vehicle)
  const found = await (isVehicle ? subjectOf(picture) : bench.thing(named))
  if (!found) return false
  const thing = isVehicle ? await vehicleIn(picture, found) : found
  const result = await withThings(picture, wholly(thing, picture.width, picture.height), fresh, bench.seed)
  if (!result) return false
  // All of it was understood; what could not be drawn is told by name.
  wish.has(...wish.text.split(' ').filter(Boolean))
  bench.unmet.push(...(result.missing ?? []))
  bench.drawing = true
  return bench.put(result.picture, true)
}
