import { littleFigureOf } from '@server/generator/characters/littleFigure'
import { childhoodOf } from '@server/generator/childhood/childPortrait'
import { grownUp } from '@server/generator/childhood/parent'
import { agedIn } from '@server/generator/faces/ages/ages'
import { chosenFace, chosenWearer, noFace } from '@server/generator/faces/chosen'
import { makeUpIn, withMakeUp } from '@server/generator/faces/cosmetics'
import { checkExpression, expressed, showsBrightTeeth } from '@server/generator/faces/expressions'
import { closeUp, personIn, personOf } from '@server/generator/faces/knownPerson'
import { type FaceStudy, headsIn, type Study, studied, type Wearer } from '@server/generator/faces/study'
import { swapped } from '@server/generator/faces/swap/swap'
import { cutSubject, needSubject, subjectOf, vehicleIn, wearerOf, wholly } from '@server/generator/found'
import { inOwnColours } from '@server/generator/looks/inOwnColours'
import { looked } from '@server/generator/looks/looks'
import { inColourOfNature, natureIn } from '@server/generator/looks/nature'
import { inAutumn } from '@server/generator/looks/season'
import { withThings } from '@server/generator/marked'
import { groupIn, peopleFromBehind, personWith, type Somebody } from '@server/generator/models/people'
import { lightened } from '@server/generator/models/photos'
import { changedThings } from '@server/generator/named'
import { paintIn } from '@server/generator/paint'
import { joined, movedPerson, type Way, withoutPeople } from '@server/generator/people/arranged'
import { type Cloth, dressed, repainted } from '@server/generator/people/cloth'
import { garmentOf } from '@server/generator/people/garment'
import { lightPlans, relighted } from '@server/generator/people/lighting'
import { beforeWall, placedIn, softBehind } from '@server/generator/people/setting'
import { blended } from '@server/generator/pixels/blend'
import { graded, greyOf } from '@server/generator/pixels/colour'
import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { luminanceOf, merged } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { withoutRedEyes } from '@server/generator/portraits/mended'
import { colourised, isGrey } from '@server/generator/repair/colourise'
import { clearer, denoised } from '@server/generator/repair/enhance'
import { without } from '@server/generator/repair/inpaint'
import { inMoreLight } from '@server/generator/repair/levels'
import { restored } from '@server/generator/repair/restore'
import { inLightOf, noSky, withSky } from '@server/generator/repair/sky'
import { inWinter } from '@server/generator/repair/winter'
import type { Weather } from '@server/generator/scenes/daylight'
import { planScene, skyFor } from '@server/generator/scenes/scene'
import { withWeather } from '@server/generator/scenes/weather'
import { inEnglish } from '@server/generator/words/languages'
import { type Asked, askedFor } from '@server/generator/words/meaning/asked'
import { isFamiliar } from '@server/generator/words/meaning/meant'
import { thingAsked } from '@server/generator/words/meaning/things'
import {
  beards,
  expressions,
  lights,
  looks,
  orders,
  type Part,
  type Place,
  parts,
  places,
  removing,
  subjects,
  times,
  weathers,
} from '@server/generator/words/vocabulary'
import { ageIn, readWish, type Wish, withoutAgedThings } from '@server/generator/words/wish'
import type { Edited, Workshop } from '@server/generator/workshop'
import {
  beardByWords,
  clothIn,
  glassesByWords,
  hairByWords,
  haircutsIn,
  layerIn,
  noClothes,
  usualColour,
} from '@server/generator/wornByWords'
import { GenerationError, unknownWish } from '@server/jobs/generator'
import { smoothStep, sumOf } from '@/platform/numbers'

/** What people ride or sit on, beside cars. */
const ridden = ['motorcycle', 'motorbike', 'scooter', 'bicycle', 'bike', 'boat', 'ship', 'sofa', 'couch']
/** A smaller share of a photo is a bag or the leg of a chair, and nothing that people sit on. */
const leastThing = 0.02

/** Of hair in a larger picture, in pixels, only the person's part is looked at: all of it would take two gigabytes. */
const mostDyed = 6_000_000

/** A photo while a sentence changes it, taken apart as far as somebody asked. */
class Bench {
  study: Study
  readonly shop: Workshop
  readonly seed: number
  /** The person's own words of which only something near could be done. */
  readonly unmet: string[] = []
  /** Something in it is drawn, and no photo. */
  drawing = false
  /** The photo before it became grey: something of it may keep its colours. */
  coloured: Study | null = null
  /** Something that was named is not in the photo. */
  lacksThing = false
  #people: Promise<Somebody[]> | null = null

  constructor(study: Study, shop: Workshop, seed: number) {
    this.study = study
    this.shop = shop
    this.seed = seed
  }

  /** Landmarks and masks stay good for as long as nothing has moved. */
  async put(picture: Picture | null, moved = false): Promise<boolean> {
    if (!picture) return false
    if (moved) {
      this.study = await studied(picture)
      this.#people = null
    } else this.study = { ...this.study, picture, light: luminanceOf(picture) }
    return true
  }

  /** Everybody with a mask of their own, as the photo was when somebody asked first. */
  people(): Promise<Somebody[]> {
    this.#people ??= groupIn(this.study.picture).then(({ people }) => people)
    return this.#people
  }

  hair(wish: Wish): Promise<boolean> {
    const isCut = haircutsIn(wish).length > 0
    const change = async (face: FaceStudy) => {
      const { picture } = this.study
      // A cut needs more of small people than the photo as a whole shows, and a dye looks at more than memory has of a large one.
      const isLarge = picture.width * picture.height > mostDyed
      const { picture: changed, missing = [] } =
        isCut || isLarge
          ? await closeUp(picture, this.shareOf(face), 'figure', (person) => hairByWords(person, wish))
          : await hairByWords(personOf(this.study, face), wish)
      this.unmet.push(...missing)
      return changed
    }
    return this.each(wish, change, isCut)
  }

  async makeUp(wish: Wish): Promise<boolean> {
    const makeUp = makeUpIn(wish)
    return makeUp !== null && this.each(wish, (face) => withMakeUp(this.study, face, makeUp))
  }

  /** Where a face is, in shares of the photo. */
  shareOf({ centre }: FaceStudy): Point {
    const { width, height } = this.study.picture
    return { x: centre.x / width, y: centre.y / height }
  }

  /** What a photo without people is of. Of a car before a house that is the car, when the words name one. */
  async thing(wish: Wish): Promise<Values | null> {
    return this.#meant(wish, (await this.people()).length ? null : await subjectOf(this.study.picture))
  }

  /** What people sit on, or stand with: what is seen of it beside them. */
  async thingWithPeople(wish: Wish): Promise<Values | null> {
    const { picture, person } = this.study
    const subject = await subjectOf(picture)
    const thing = subject?.map((value, at) => value * smoothStep(person[at]!, 0.5, 0.05))
    return this.#meant(wish, thing && sumOf(thing) > thing.length * leastThing ? thing : null)
  }

  async #meant(wish: Wish, found: Values | null): Promise<Values | null> {
    return found && wish.has(...orders.vehicle) ? vehicleIn(this.study.picture, found) : found
  }

  /** Whose face a wish is about: everybody's, those on a side, the tapped one, or else the largest. */
  faces(wish: Wish): FaceStudy[] {
    const { faces } = this.study
    const row = [...faces].sort((one, other) => one.centre.x - other.centre.x)
    if (wish.has(...orders.everybody)) return row
    if (wish.has('left')) return row.slice(0, 1)
    if (wish.has('right')) return row.slice(-1)
    if (wish.has(...orders.middle)) return row.slice(row.length >> 1, (row.length >> 1) + 1)
    const one = chosenFace(this.study, this.shop.point)
    return one ? [one] : []
  }

  async each(wish: Wish, work: (face: FaceStudy) => Picture | null | Promise<Picture | null>, moves = false) {
    let done = false
    for (const face of this.faces(wish)) done = (await this.put(await work(face))) || done
    if (done && moves) await this.put(this.study.picture, true)
    return done
  }
}

/** What a flash does to eyes; nobody else asks for less red in them. */
const redEyes =
  /(?:\b(?:and|also|please|can you|could you) )*\b(?:remove|fix|correct|get rid of|take away|take out|no|without|reduce)\b(?: the| my| his| her| our| their| these| those)?[ -]red[ -]?eyes?(?: effect)?\b/gi

async function withoutFlash(bench: Bench): Promise<boolean> {
  const { picture, faces } = bench.study
  const result = faces.reduce(withoutRedEyes, picture)
  const isChanged = result.red.some((value, at) => value !== picture.red[at])
  return bench.put(isChanged ? result : null)
}

/** Changes a photo as a sentence asks. Whatever it does not name stays as it is. */
export async function editedByWords(picture: Picture, prompt: string, shop: Workshop): Promise<Edited> {
  const bench = new Bench(await studied(picture), shop, seedOf(readWish(prompt).text, shop.seed))
  let done = false
  const wanted = prompt.replace(redEyes, '')
  if (wanted !== prompt) {
    done = await withoutFlash(bench)
    if (!done) throw unknownWish(prompt.match(redEyes) ?? [])
  }
  const nature = natureIn(wanted)
  if (nature) {
    done = await bench.put(await inColourOfNature(bench.study, nature))
    if (!done) throw unknownWish([nature.written])
  }
  const rest = nature ? inEnglish(wanted).replace(nature.written, '') : wanted
  if (done && !/\p{L}{3}/u.test(rest)) return { picture: bench.study.picture }
  const asked = askedFor(rest)
  const missing: string[] = [...asked.missing]
  for (const { english, written } of asked.parts.flatMap(withException)) {
    const wish = readWish(english, prompt)
    if (wish.has('keep')) {
      if (bench.coloured && !(await keptColours(bench, bench.coloured, wish))) missing.push(...wish.meant())
      continue
    }
    const isDone = await changed(bench, wish)
    done ||= isDone
    // "A photo of my grandma" has her in it already.
    const isStrange = (words: string) => words.split(' ').some((word) => !isFamiliar(word))
    const undone = [...(isDone ? wish.missing().filter(isStrange) : thingsOf(wish)), ...bench.unmet.splice(0)]
    // Told in the person's own words, and not in those that they were put into.
    const isOwn = undone.every((words) => prompt.toLowerCase().includes(words.toLowerCase()))
    missing.push(...(isOwn ? undone : [written]))
  }
  const isAboutSomebody = asked.parts
    .flatMap(({ english }) => readWish(english).all(parts))
    .some((part) => ['hair', 'beard', 'glasses', 'lips', 'clothes'].includes(part))
  if (!done && isAboutSomebody && !bench.study.faces.length) throw noFace()
  if (!done && bench.lacksThing)
    throw new GenerationError(422, 'nothing_found', 'What the wish names is not to be seen in this photo.')
  if (!done && missing.length) throw unknownWish(eachOnce(missing))
  // "Make it nicer" names nothing: then it is the light that makes a photo nicer.
  if (!done) await bench.put(await lightened(bench.study.picture))
  return { picture: bench.study.picture, missing: eachOnce(missing), drawing: bench.drawing || undefined }
}

/** "Remove" is known well enough: what a refusal tells is the thing that was to go. */
function thingsOf(wish: Wish): string[] {
  const words = wish.meant()
  const things = words.filter((word) => !removing.includes(word))
  return things.length ? things : words
}

/** "Black and white except the red car" is two wishes: what comes last keeps its colours. */
function withException({ english, written }: Asked['parts'][number]): Asked['parts'] {
  const [, all, kept] = /^(.*?)\b(?:except|apart|but|(?:with )?only)\b(.+)$/i.exec(english) ?? []
  return all && kept && readWish(all).has(...orders.grey)
    ? [
        { english: all, written },
        { english: `keep ${kept}`, written },
      ]
    : [{ english, written }]
}

const keptColours = async (bench: Bench, before: Study, wish: Wish): Promise<boolean> =>
  bench.put(await inOwnColours(bench.study.picture, before, bench.faces(wish), wish))

/** "Bob" is told with "bob haircut" already. */
const eachOnce = (words: string[]): string[] =>
  [...new Set(words)].filter((one, _, all) => !all.some((other) => other !== one && ` ${other} `.includes(` ${one} `)))

/** Does what one part of a wish asks for; false when it is nothing that can be done with this photo. */
async function changed(bench: Bench, wish: Wish): Promise<boolean> {
  // "Add the text happy birthday" is about letters, not about a mood.
  if (wish.has(...orders.text)) return false
  const thing = thingAsked(wish.text)
  if (thing) {
    const done = await bench.put(await changedThings(bench.study.picture, thing, wish.colours.at(-1)))
    if (done) wish.has(...wish.text.split(' '))
    else bench.lacksThing = true
    return done
  }
  if (wish.has(...removing)) return removed(bench, wish)
  if (await exchanged(bench, wish)) return true
  const isMoved = wish.has(...orders.move) && (await moved(bench, wish))
  const words = wish.all(parts)
  const { picture } = bench.study
  // "Remove the background and make it yellow": what was taken away is meant.
  if (picture.alpha && wish.colours.length && !words.length)
    return bench.put({ ...beforeWall(picture, picture.alpha, wish.colours[0]!), alpha: undefined })
  // "Make her a redhead" is about the hair, too.
  const isHair = !words.includes('hair') && wish.has('blonde', 'brunette', 'redhead')
  const named: Part[] = isHair ? [...words, 'hair'] : words
  const dyedPart = !isMoved && wish.colours.length ? await colouredPart(bench, wish, named) : undefined
  const withOther = bench.shop.others.length > 0 && (await joinedPhotos(bench, wish))
  const faces = await changedFaces(
    bench,
    wish,
    named.filter((part) => part !== dyedPart),
  )
  // An open mouth asks for no lipstick.
  const isMadeUp = dyedPart !== 'lips' && wish.has(...orders.makeup) && (await bench.makeUp(wish))
  const place = await changedPlace(bench, wish, dyedPart === 'background')
  const whole = await changedWhole(bench, wish, named)
  return [isMoved, dyedPart !== undefined, withOther, faces, isMadeUp, place, whole].includes(true)
}

async function removed(bench: Bench, wish: Wish): Promise<boolean> {
  const { shop, seed } = bench
  const named = wish.all(parts)
  if (named.includes('background') && !named.includes('people')) {
    const { picture } = bench.study
    return bench.put(cutSubject(picture, await needSubject(picture)))
  }
  let done = false
  const put = async (work: (picture: Picture) => Picture | null | Promise<Picture | null>, moved = false) => {
    done = (await bench.put(await work(bench.study.picture), moved)) || done
  }
  if (named.includes('beard'))
    done = await bench.each(wish, (face) => beardByWords(personOf(bench.study, face), 'none', seed))
  // "The beard of the man" is about the beard.
  const isDressed = named.includes('clothes') && wish.colours.length > 0 && /\b(?:in|wearing)\b/.test(wish.text)
  const isAboutPeople = named.every(
    (part) => part === 'people' || part === 'background' || (part === 'clothes' && isDressed),
  )
  if (named.includes('people') && isAboutPeople) {
    const seen = await bench.people()
    const people = seen.length ? seen : await peopleFromBehind(bench.study.picture)
    const going = await peopleNamed(bench, people, wish)
    await put((picture) => (going.length ? withoutPeople(picture, going, people) : null), true)
    bench.lacksThing ||= !people.length
  }
  if (named.includes('thing')) {
    const thing = await bench.thing(wish)
    await put((picture) => thing && without(picture, wholly(thing, picture.width, picture.height)))
  }
  if (named.includes('damage')) await put((picture) => restored(picture, shop.watch))
  if (named.includes('noise')) await put((picture) => denoised(picture, 1.6))
  if (named.includes('shake')) await put((picture) => clearer(picture, shop.watch))
  // What can't be taken away is no wish for a nicer photo.
  if (!done) wish.unmet(...removing)
  return done
}

/** "Replace the car by a horse": what is there makes room for what the words name last. */
async function exchanged(bench: Bench, wish: Wish): Promise<boolean> {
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

/** "The woman in red" of a group is the one who wears it. */
async function peopleNamed(bench: Bench, people: Somebody[], wish: Wish): Promise<Somebody[]> {
  if (wish.all(parts).includes('clothes')) {
    const wearer = await wearerOf(bench.study, wish.colours[0]!)
    return people.filter((one) => wearer && personWith([one], wearer))
  }
  if (people.length < 2 || !manOrWoman.test(wish.text)) return peopleMeant(people, wish)
  const men = people.map(async (one) => {
    const face = bench.study.faces.find((face) => personWith([one], face))
    return face && personOf(bench.study, face).isMan()
  })
  return manOrWomanMeant(people, await Promise.all(men), wish)
}

const manOrWoman = /\b(?:(m[ae]n|guys?|boys?)|wom[ae]n|lady|ladies|girls?)\b/

/** Of a couple "the man" is he, wherever they stand. Of somebody without a face nobody knows whether they are one. */
export function manOrWomanMeant(people: Somebody[], men: readonly (boolean | undefined)[], wish: Wish): Somebody[] {
  const [word = '', man] = manOrWoman.exec(wish.text) ?? []
  const sure = people.filter((_, index) => men[index] === (man !== undefined))
  const possible = people.filter((one, index) => men[index] === undefined || sure.includes(one))
  if (wish.has(...orders.others)) return peopleMeant(people, wish).filter((one) => possible.includes(one))
  // Where somebody stands also tells those who show no face, and outweighs what a face seems to be.
  if (wish.has('left', 'right', ...orders.middle)) return peopleMeant(possible.length ? possible : people, wish)
  if (/men$|s$/.test(word)) return sure
  if (/boy|girl/.test(word)) return peopleMeant(sure, wish)
  // Those in the background are told as such.
  const [main, next] = [...sure].sort((one, other) => sizeOf(other) - sizeOf(one))
  return main && (!next || sizeOf(next) < sizeOf(main) * 0.7) ? [main] : []
}

/** Whom a wish to remove somebody names, of people from left to right. Whoever is not clearly meant stays. */
export function peopleMeant(people: Somebody[], wish: Wish): Somebody[] {
  if (wish.has('left')) return people.slice(0, 1)
  if (wish.has('right')) return people.slice(-1)
  if (wish.has(...orders.middle) && people.length > 2) return people.slice(people.length >> 1, (people.length >> 1) + 1)
  const bySize = [...people].sort((one, other) => sizeOf(other) - sizeOf(one))
  if (wish.has(...orders.others)) {
    if (wish.has('everybody', 'all') && !wish.has('other', 'others', 'else')) return people
    // The photo is of somebody who looks out of it.
    const main = bySize.find(({ faceless }) => !faceless) ?? bySize[0]
    return people.filter((one) => one !== main)
  }
  if (people.length === 1) return people
  const [smallest, next] = bySize.slice(-2).reverse()
  return smallest && next && sizeOf(smallest) < sizeOf(next) * 0.7 ? [smallest] : []
}

/** Hair that is seen from behind covers more than a face. */
const sizeOf = ({ head, faceless }: Somebody): number => head.height * (faceless ? 0.75 : 1)

/** Whoever is named by the first side, or stands alone, moves to the last one. */
async function moved(bench: Bench, wish: Wish): Promise<boolean> {
  const people = await bench.people()
  const ways = (wish.text.match(/\b(left|right|up|down)\b/g) ?? []) as Way[]
  const way = ways.at(-1)
  if (!way || !people.length) return false
  const from = ways.length > 1 ? ways[0] : undefined
  const face = chosenFace(bench.study, bench.shop.point)
  const main = face && personWith(people, face)
  const named = { left: people[0], right: people.at(-1), up: undefined, down: undefined }
  const one = from ? named[from] : people.length === 1 ? people[0] : wish.has('me', 'myself') ? main : undefined
  // Nobody knows who is meant, so nobody moves, and the wish says so.
  if (!one) {
    wish.unmet(...orders.move)
    return false
  }
  wish.has(...orders.left, ...orders.right, ...orders.up)
  return bench.put(await movedPerson(bench.study.picture, one, people, way), true)
}

/** Answers what got another colour, when there is something to colour. */
async function colouredPart(bench: Bench, wish: Wish, named: Part[]): Promise<Part | undefined> {
  const part = named.find((one) => ['hair', 'lips', 'clothes', 'background', 'thing'].includes(one))
  // "The red dress blue": the last colour is the new one, one before it tells which dress.
  const colour = wish.colours.at(-1)!
  const old = wish.colours.length > 1 ? wish.colours[0] : undefined
  const done = {
    thing: async () => {
      const isLarge = wish.has(...orders.vehicle) || wish.has(...ridden)
      const thing = (await bench.thing(wish)) ?? (isLarge ? await bench.thingWithPeople(wish) : null)
      // A red sofa asks for no living room.
      wish.spend({ thing: parts.thing })
      const { picture } = bench.study
      return bench.put(thing && repainted(picture, await paintIn(picture, thing), colour))
    },
    hair: () => bench.hair(wish),
    lips: () => bench.makeUp(wish),
    clothes: async () => {
      const cloth = clothIn(wish)
      // "White and navy stripes" need both colours.
      const [first, second] = wish.colours
      const wanted = cloth.pattern ? { ...cloth, colour: first, second } : { ...cloth, colour }
      return bench.put(await redressed(bench, wish, wanted, cloth.pattern ? undefined : old))
    },
    background: async () => {
      const { picture } = bench.study
      return bench.put(beforeWall(picture, await needSubject(picture), colour))
    },
  }[part as 'hair']
  return done && (await done()) ? part : undefined
}

/** New cloth for what people wear; of several clothes for the one that has the `old` colour. */
async function redressed(bench: Bench, wish: Wish, cloth: Partial<Cloth>, old?: Colour): Promise<Picture | null> {
  const { study } = bench
  const wearer = old && (await wearerOf(study, old))
  let picture: Picture | null = null
  const seen: Wearer[] = wearer ? [wearer] : bench.faces(wish)
  const side = seen.length ? undefined : chosenWearer(study, bench.shop.point)
  const faces = side ? [side] : seen
  for (const face of faces) {
    const garment = await garmentOf(study, face, { colour: old, layer: layerIn(wish) })
    if (!garment) continue
    const colour = cloth.colour ?? usualColour(study.picture, garment, cloth)
    picture = await dressed(picture ?? study.picture, garment, { ...cloth, colour })
  }
  if (faces.length && !picture) throw noClothes()
  return picture
}

/** Whether a sentence wants something of two photos in one. */
export const joinsPhotos = (prompt: string): boolean => readWish(prompt).has(...orders.swap, ...orders.together)

async function joinedPhotos(bench: Bench, wish: Wish): Promise<boolean> {
  const other = bench.shop.others[0]!
  if (wish.has(...orders.swap) && (await headsIn(other)).faces.length) {
    const points = bench.faces(wish).map((face) => bench.shareOf(face))
    if (!points.length) throw noFace()
    return bench.put(await swapped(other, bench.study.picture, points), true)
  }
  if (wish.has(...orders.together)) return bench.put(await joined(bench.study, await studied(other)), true)
  return false
}

async function changedFaces(bench: Bench, wish: Wish, named: Part[]): Promise<boolean> {
  const { seed } = bench
  let done = false
  const work = async (act: (face: FaceStudy) => Picture | null | Promise<Picture | null>, moves = false) => {
    done = (await bench.each(wish, act, moves)) || done
  }
  /** A child beside its parents, or who looks aside, stays as they are. */
  const workWhereItCan = async (act: (face: FaceStudy) => Picture | Promise<Picture>) => {
    let refusal: GenerationError | null = null
    await work(async (face) => {
      try {
        return await act(face)
      } catch (error) {
        if (!(error instanceof GenerationError)) throw error
        refusal = error
        return null
      }
    }, true)
    if (refusal && !done) throw refusal
  }
  if (wish.has(...orders.figure))
    await work((face) => littleFigureOf(personOf(bench.study, face), seed, seed % 12), true)
  const years = ageIn(wish.text)
  const isAged = wish.has(...orders.age) && orders.age.some((word) => withoutAgedThings(wish.text).includes(word))
  if (years !== undefined && isAged) {
    const way = /\byears? (older|younger)\b/.exec(wish.text)?.[1]
    // A painting shows one child, so it can only be of one person.
    const [child] = years < grownUp && !way ? bench.faces(wish) : []
    if (child)
      return bench.put(await childhoodOf(await personIn(bench.study.picture, bench.shareOf(child)), seed), true)
    await workWhereItCan(async (face) => {
      const now = way ? (await personOf(bench.study, face).impression()).age : 0
      const wanted = way ? Math.min(95, Math.max(16, now + (way === 'older' ? years : -years))) : years
      return agedIn(bench.study, face, wanted)
    })
  }
  const mood = wish.find(expressions)
  // Behind closed lips there is nothing to laugh with: they smile, and that is said.
  if (mood === 'laugh' && !bench.faces(wish).some((face) => showsBrightTeeth(bench.study.picture, face)))
    bench.unmet.push(...(wish.text.match(/\blaugh\w*/g) ?? []))
  if (mood)
    await workWhereItCan((face) => {
      checkExpression(face, mood)
      return expressed(bench.study, face, mood)
    })
  if (named.includes('hair')) done = (await bench.hair(wish)) || done
  if (named.includes('beard'))
    await work((face) => beardByWords(personOf(bench.study, face), wish.find(beards) ?? 'full', seed, wish.colours[0]))
  if (named.includes('glasses')) await work((face) => glassesByWords(personOf(bench.study, face), wish))
  // New cloth takes the cut of the clothes that are there; other clothes cannot be put on without showing it.
  const cloth = named.includes('clothes') ? clothIn(wish) : {}
  if (cloth.fabric || cloth.pattern) done = (await bench.put(await redressed(bench, wish, cloth))) || done
  return done
}

/** What a photo is of; "blur the people behind me" is also about others who are in it. */
async function keptSharp(bench: Bench, wish: Wish): Promise<Values> {
  if (wish.all(parts).includes('people')) {
    const people = await bench.people()
    const behind = peopleMeant(people, wish)
    const staying = people.filter((one) => !behind.includes(one))
    if (behind.length && staying.length) return merged(...staying.map(({ mask }) => mask))
  }
  return needSubject(bench.study.picture)
}

/** The wall of a portrait studio, where nobody asks for a colour. */
const studioGrey: Colour = [0.72, 0.73, 0.75]

const takenAway = /\b(?:put|place|take|bring|send) (?:me|us|him|her|it|them|my|the|this|our)\b.* (?:in|into|to)\b/
const changedItself =
  /\b(?:make|turn|paint|lighten|brighten|darken|colou?r|clean)(?: up)? (?:the|my|this|that|our) (\w+)/

/** Where somebody wants to be instead. Many a place is named for what is there already, or for something else. */
function otherPlaceIn(wish: Wish, weather?: Weather, season?: 'winter' | 'autumn'): Place | undefined {
  const named = wish.find(places)
  // "Make the room brighter" is about the room that is there.
  const own = changedItself.exec(wish.text)?.[1]
  if (named && own && readWish(own).find(places) === named) return undefined
  if (wish.has('mountain', 'landscape', 'background')) return named
  // "Make it snow" wants flakes in this photo, not another place.
  const isWeather = named === 'snow' && (weather === 'snow' || season === 'winter') && !takenAway.test(wish.text)
  // A silk dress is no wish for a wall of silk.
  const isCloth = named === 'abstract' && wish.all(parts).includes('clothes')
  // Studio light comes without a studio, and so does a figurine.
  const isLight = named === 'studio' && wish.has(...orders.light, ...orders.figure)
  return isWeather || isCloth || isLight ? undefined : named
}

async function changedPlace(bench: Bench, wish: Wish, isPlain: boolean): Promise<boolean> {
  const { study, seed } = bench
  const weather = wish.find(weathers)
  const season = wish.has(...orders.winter) ? 'winter' : wish.has(...orders.autumn) ? 'autumn' : undefined
  let done = false
  const place = otherPlaceIn(wish, weather, season)
  // Nobody has seen it rain from a blue sky.
  const isStormy = weather === 'rain' || weather === 'storm' || weather === 'fog' || wish.has('cloudy', 'overcast')
  const isUnderClouds = isStormy && !wish.has('light', 'lighting')
  const isAway = place !== undefined && place !== 'clouds' && !isPlain
  if (isAway) {
    const subject = await needSubject(study.picture)
    const { picture, isMoved } =
      place === 'studio'
        ? { picture: beforeWall(study.picture, subject, studioGrey), isMoved: false }
        : await placedIn(study.picture, subject, planScene(wish, seed % 3, 'day'), seed)
    done = await bench.put(picture, isMoved)
    // A room can be drawn, but only to live in.
    bench.unmet.push(...(wish.text.match(/\b(?:office|cafe|library|kitchen|bedroom|hotel|restaurant)\b/g) ?? []))
    // Any city can be drawn, but few that somebody knows.
    wish.unmet('tokyo', 'york', 'london', 'manhattan', 'dubai', 'sahara')
  } else if (wish.has(...orders.blur)) {
    done = await bench.put(softBehind({ ...study, person: await keptSharp(bench, wish) }))
  } else if (wish.has('sky') || (wish.find(times) && !wish.has('light', 'lighting')) || isUnderClouds) {
    const daylight = skyFor(wish)
    const outside = await withSky(study, daylight, seed)
    if (!outside && wish.has('sky') && !wish.find(times)) throw noSky()
    // Indoors an hour of the day is seen by its light alone.
    const isUnchanged = daylight.time === 'day' && daylight.weather === 'clear'
    done = await bench.put(outside ?? (isUnchanged ? null : inLightOf(study.picture, daylight, study.person)))
  }
  const isSnowing = weather === 'snow' && !done
  if (season === 'autumn' && !isAway) done = (await bench.put(inAutumn(bench.study.picture, study.person))) || done
  else if ((season || isSnowing) && !done) done = await bench.put(await inWinter(study, seed))
  if (wish.has(...orders.light)) {
    const light = wish.find(lights)
    // "Fix the lighting" leaves it to us.
    const picture = light
      ? relighted(bench.study, lightPlans[light], seed)
      : done || wish.colours.length
        ? null
        : await lightened(bench.study.picture)
    done = (await bench.put(picture)) || done
  }
  const falling = weather ?? (season === 'winter' ? 'snow' : undefined)
  if (
    falling &&
    falling !== 'clear' &&
    falling !== 'cloudy' &&
    (season || !(isAway || wish.has('sky', 'light', 'lighting')))
  ) {
    const before = bench.study.picture
    const fallen = withWeather(before, falling, seed, 0)
    // Fog lies between us and what is far, hardly before who stands in front.
    const near = bench.study.person.map((value) => value * 0.7)
    done = await bench.put(falling === 'fog' ? blended(fallen, before, near) : fallen)
  }
  return done
}

async function changedWhole(bench: Bench, wish: Wish, named: Part[]): Promise<boolean> {
  const { shop, seed } = bench
  let done = false
  const put = async (picture: Picture | null) => {
    done = (await bench.put(picture)) || done
  }
  if (wish.has(...orders.restore) || named.includes('damage'))
    await put(await restored(bench.study.picture, shop.watch))
  if (wish.has(...orders.colourise) || (wish.has('color', 'colour') && isGrey(bench.study.picture)))
    await put(await colourised(bench.study.picture, seed))
  if (wish.has(...orders.grey)) bench.coloured = bench.study
  const tuned = tunedByWords(bench.study.picture, wish)
  // "Make the background darker" leaves whoever stands before it alone.
  const isBehind = tuned !== null && named.includes('background') && !wish.has(...orders.blur)
  const front = isBehind ? await subjectOf(bench.study.picture) : null
  await put(tuned && front ? blended(tuned, bench.study.picture, front) : tuned)
  if (wish.has(...orders.clearer)) await put(await clearer(bench.study.picture, shop.watch))
  const look = wish.find(looks)
  if (look && !done) await put(looked(bench.study.picture, look, seed))
  return done
}

function tunedByWords(picture: Picture, wish: Wish): Picture | null {
  const isBrighter = wish.has(...orders.brighter)
  const light = isBrighter ? 'brighter' : wish.has(...orders.darker) ? 'darker' : undefined
  const grade = {
    contrast: wish.has(...orders.contrast) ? 1.3 : 1,
    saturation: wish.has(...orders.vivid) ? 1.4 : wish.has(...orders.muted) ? 0.6 : 1,
    warmth: wish.has(...orders.warmer) ? 0.9 : wish.has(...orders.colder) ? -0.9 : 0,
    vignette: wish.has(...orders.vignette) ? 0.6 : 0,
  }
  const seen = light ? inMoreLight(picture, light) : picture
  if (wish.has(...orders.grey)) return graded(greyOf(seen), { ...grade, contrast: 1.15 })
  const changed = grade.contrast !== 1 || grade.saturation !== 1 || grade.warmth || grade.vignette
  return changed ? graded(seen, grade) : light ? seen : null
}
