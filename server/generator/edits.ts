import { littleFigureOf } from '@server/generator/characters/littleFigure'
import { aged } from '@server/generator/faces/age'
import { expressed } from '@server/generator/faces/expressions'
import { impressionOf } from '@server/generator/faces/impression'
import { madeUp } from '@server/generator/faces/makeup'
import { type FaceStudy, mainFace, type Study, studied, type Wearer } from '@server/generator/faces/study'
import { faceAt, swapped } from '@server/generator/faces/swap'
import {
  cutSubject,
  mainPart,
  personWith,
  type Subject,
  subjectOf,
  thingIn,
  wearerOf,
  wholly,
} from '@server/generator/found'
import { looked } from '@server/generator/looks/looks'
import { inSeason } from '@server/generator/looks/season'
import { cleaned, cutOutOf, lightened, type PersonMask, personMasks } from '@server/generator/models/photos'
import { type Cloth, clothed, repainted } from '@server/generator/people/cloth'
import { garmentOf, type Meant } from '@server/generator/people/garment'
import { lightPlans, relighted } from '@server/generator/people/lighting'
import { blended, over, stamp } from '@server/generator/pixels/blend'
import { graded, greyOf } from '@server/generator/pixels/colour'
import { type Colour, copyOf, mapPlanes, type Picture, resized, type Values } from '@server/generator/pixels/picture'
import { seedOf } from '@server/generator/pixels/random'
import { blurred, clamp, luminanceOf, smooth } from '@server/generator/pixels/values'
import { colourised, isGrey } from '@server/generator/repair/colourise'
import { enhanced, enlargedPortrait } from '@server/generator/repair/enhance'
import { without } from '@server/generator/repair/inpaint'
import { restored } from '@server/generator/repair/restore'
import { inLightOf, noSky, withSky } from '@server/generator/repair/sky'
import { finished } from '@server/generator/scenes/finish'
import { planScene, stageOf } from '@server/generator/scenes/scene'
import { withWeather } from '@server/generator/scenes/weather'
import {
  beards,
  expressions,
  lights,
  looks,
  type Part,
  parts,
  places,
  removing,
  times,
  weathers,
} from '@server/generator/words/vocabulary'
import { ageIn, partsOfWish, readWish, type Wish } from '@server/generator/words/wish'
import {
  beardByWords,
  clothIn,
  glassesByWords,
  hairByWords,
  layerIn,
  noClothes,
  usualColour,
} from '@server/generator/wornByWords'
import { GenerationError, unknownWish } from '@server/jobs/generator'
import type { Box } from '@/engine/vision/models'
import type { Watch } from '@/platform/errors'

export interface Edited {
  picture: Picture
  /** The person's own words that could not be done. */
  missing?: readonly string[]
  /** It only stands in for what was asked, though no single word says which part. */
  standIn?: boolean
}

/** What edits of one job share. */
export interface Workshop {
  contentFolder: string
  seed: number
  /** Further pictures that were sent along. */
  others: Picture[]
  /** The face that a person tapped, in shares of the picture; else the largest one. */
  point?: { x: number; y: number }
  /** Steps of minutes tell how far they are, and stop when nobody waits any more. */
  watch?: Watch
}

export function chosenFace(study: Study, point: Workshop['point']): FaceStudy | undefined {
  const { width, height } = study.picture
  return point ? faceAt(study, { x: point.x * width, y: point.y * height }) : mainFace(study)
}

export const noFace = () =>
  new GenerationError(415, 'no_face', 'No face can be seen in this photo; use one that shows the face from the front.')

/** Whose clothes are meant: also somebody's who is seen from the side. */
export function chosenWearer(study: Study, point: Workshop['point']): Wearer | undefined {
  const { width, height } = study.picture
  const isMeant = (box: Box) =>
    !point ||
    (Math.abs(point.x * width - box.x - box.width / 2) < box.width &&
      Math.abs(point.y * height - box.y - box.height / 2) < box.height)
  const [side] = (study.profiles ?? []).filter(isMeant).sort((one, other) => other.height - one.height)
  const middle = side && side.x + side.width / 2
  return (
    chosenFace(study, point) ??
    (side && {
      size: side.height,
      centre: { x: middle!, y: side.y + side.height / 2 },
      chin: { x: middle!, y: side.y + side.height },
    })
  )
}

/** A photo while a sentence changes it, taken apart as far as somebody asked. */
class Bench {
  study: Study
  readonly shop: Workshop
  readonly seed: number
  /** The person's own words of which only something near could be done. */
  readonly unmet: string[] = []
  #people: Promise<PersonMask[]> | null = null

  constructor(study: Study, shop: Workshop, seed: number) {
    this.study = study
    this.shop = shop
    this.seed = seed
  }

  /** Landmarks and masks stay good for as long as nothing has moved. */
  async put(picture: Picture | null, moved = false): Promise<boolean> {
    if (!picture) return false
    if (moved) {
      this.study = await studied(picture, this.shop.contentFolder)
      this.#people = null
    } else this.study = { ...this.study, picture, light: luminanceOf(picture) }
    return true
  }

  /** Everybody with a mask of their own, as the photo was when somebody asked first. */
  people(): Promise<PersonMask[]> {
    this.#people ??= personMasks(this.study.picture, this.shop.contentFolder).then(({ people }) => people)
    return this.#people
  }

  async hair(face: FaceStudy, wish: Wish): Promise<Picture> {
    const { picture, missing = [] } = await hairByWords(this.study, face, wish, this.seed, this.shop)
    this.unmet.push(...missing)
    return picture
  }

  /** What a photo without people is of. */
  async thing(): Promise<Subject | null> {
    return (await this.people()).length ? null : thingIn(this.study.picture, this.shop.contentFolder)
  }

  async garment(face: Wearer, meant: Meant): Promise<Values | null> {
    const person = personWith(await this.people(), face)
    return person ? garmentOf(this.study, face, person.mask, this.shop.contentFolder, meant) : null
  }

  /** Whose face a wish is about: everybody's, those on a side, the tapped one, or else the largest. */
  faces(wish: Wish): FaceStudy[] {
    const { faces } = this.study
    const row = [...faces].sort((one, other) => one.centre.x - other.centre.x)
    if (wish.has('everybody', 'everyone', 'all', 'both', 'them', 'their', 'us', 'our')) return row
    if (wish.has('left')) return row.slice(0, 1)
    if (wish.has('right')) return row.slice(-1)
    if (wish.has('middle', 'center', 'centre')) return row.slice(row.length >> 1, (row.length >> 1) + 1)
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

/** Changes a photo as a sentence asks. Whatever it does not name stays as it is. */
export async function editedByWords(picture: Picture, prompt: string, shop: Workshop): Promise<Edited> {
  const bench = new Bench(await studied(picture, shop.contentFolder), shop, seedOf(readWish(prompt).text, shop.seed))
  const missing: string[] = []
  let done = false
  for (const part of partsOfWish(prompt)) {
    const wish = readWish(part, prompt)
    if (wish.has('keep')) continue
    if (await changed(bench, wish)) {
      done = true
      missing.push(...wish.missing())
    } else missing.push(...wish.meant())
  }
  missing.push(...bench.unmet)
  const isAboutSomebody = readWish(prompt)
    .all(parts)
    .some((part) => ['hair', 'beard', 'glasses', 'lips', 'clothes'].includes(part))
  if (!done && isAboutSomebody && !bench.study.faces.length) throw noFace()
  if (!done && missing.length) throw unknownWish(eachOnce(missing))
  // "Make it nicer" names nothing: then it is the light that makes a photo nicer.
  if (!done) await bench.put(await lightened(bench.study.picture, shop.contentFolder))
  return { picture: bench.study.picture, missing: eachOnce(missing) }
}

/** "Bob" is told with "bob haircut" already. */
const eachOnce = (words: string[]): string[] =>
  [...new Set(words)].filter((one, _, all) => !all.some((other) => other !== one && ` ${other} `.includes(` ${one} `)))

/** Does what one part of a wish asks for; false when it is nothing that can be done with this photo. */
async function changed(bench: Bench, wish: Wish): Promise<boolean> {
  // "Add the text happy birthday" is about letters, not about a mood.
  if (wish.has('text', 'write', 'caption', 'letter')) return false
  if (wish.has(...removing)) return removed(bench, wish)
  const moved = wish.has('move', 'shift', 'push') && (await movedPerson(bench, wish))
  const words = wish.all(parts)
  // "Make her a redhead" is about the hair, too.
  const isHair = !words.includes('hair') && wish.has('blonde', 'brunette', 'redhead')
  const named: Part[] = isHair ? [...words, 'hair'] : words
  const dyedPart = !moved && wish.colours.length ? await colouredPart(bench, wish, named) : undefined
  const withOther = bench.shop.others.length > 0 && (await joinedPhotos(bench, wish))
  const faces = await changedFaces(
    bench,
    wish,
    named.filter((part) => part !== dyedPart),
  )
  const place = await changedPlace(bench, wish, dyedPart === 'background')
  const whole = await changedWhole(bench, wish, named)
  return [moved, dyedPart !== undefined, withOther, faces, place, whole].includes(true)
}

async function removed(bench: Bench, wish: Wish): Promise<boolean> {
  const { study, shop, seed } = bench
  const { picture } = study
  const named = wish.all(parts)
  if (named.includes('background') && !named.includes('people')) {
    const subject = await subjectOf(picture, shop.contentFolder)
    return bench.put(subject && (await cutSubject(picture, subject)))
  }
  let done = false
  if (named.includes('beard'))
    done = await bench.each(wish, (face) => beardByWords(bench.study, face, 'none', seed, shop))
  // "The beard of the man" is about the beard.
  const isAboutPeople = named.every((part) => part === 'people' || part === 'background')
  if (named.includes('people') && isAboutPeople) done = await bench.put(await withoutPeople(bench, wish), true)
  if (named.includes('thing')) {
    const thing = await bench.thing()
    const { width, height } = picture
    done = await bench.put(thing && (await without(picture, wholly(thing.mask, width, height), shop.contentFolder)))
  }
  if (named.includes('damage')) done = await bench.put(await restored(picture, shop.contentFolder, shop.watch))
  if (named.includes('noise')) done = await bench.put(await cleaned(picture, shop.contentFolder))
  if (named.includes('shake')) done = await bench.put(await enhanced(picture, shop.contentFolder))
  return done
}

/** Fills the places where people stood. Whoever is not clearly meant stays. */
async function withoutPeople(bench: Bench, wish: Wish): Promise<Picture | null> {
  const { picture } = bench.study
  const people = await bench.people()
  const going = peopleMeant(people, wish)
  if (!going.length) return null
  const { width, height } = picture
  const sum = (some: PersonMask[]): Values => {
    const all = new Float32Array(width * height)
    for (const { mask } of some) for (let at = 0; at < all.length; at++) all[at] = Math.max(all[at]!, mask[at]!)
    return all
  }
  const others = people.filter((one) => !going.includes(one))
  const staying = others.length ? sum(others) : undefined
  return without(picture, wholly(sum(going), width, height), bench.shop.contentFolder, { staying })
}

function peopleMeant(people: PersonMask[], wish: Wish): PersonMask[] {
  const bySize = [...people].sort((one, other) => other.face.height - one.face.height)
  if (wish.has('left')) return people.slice(0, 1)
  if (wish.has('right')) return people.slice(-1)
  if (wish.has('middle', 'center', 'centre') && people.length > 2)
    return people.slice(people.length >> 1, (people.length >> 1) + 1)
  if (wish.has('everybody', 'everyone', 'all', 'people', 'others', 'other', 'else', 'crowd', 'background', 'behind'))
    return wish.has('everybody', 'all') && !wish.has('other', 'others', 'else') ? people : bySize.slice(1)
  if (people.length === 1) return people
  const [smallest, next] = bySize.slice(-2).reverse()
  return smallest && next && smallest.face.height < next.face.height * 0.7 ? [smallest] : []
}

/** Takes a person out of the photo and sets the same person down further to a side. */
async function movedPerson(bench: Bench, wish: Wish): Promise<boolean> {
  const people = await bench.people()
  const ways = wish.text.match(/\b(left|right|up|down)\b/g) ?? []
  const way = ways.at(-1)
  if (!way || !people.length) return false
  const from = ways.length > 1 ? ways[0] : undefined
  const one = from === 'left' ? people[0]! : from === 'right' ? people.at(-1)! : people.length === 1 ? people[0]! : null
  if (!one) return false
  wish.has('left', 'right', 'up', 'down')
  const { picture } = bench.study
  const { width, height } = picture
  const cut = await cutOutOf(picture, one.mask, one.face.height * 0.1)
  const others = people.filter((other) => other !== one)
  const staying = others.length
    ? others.reduce(
        (all, { mask }) => all.map((value, at) => Math.max(value, mask[at]!)),
        new Float32Array(width * height),
      )
    : undefined
  const behind = await without(picture, wholly(one.mask, width, height), bench.shop.contentFolder, { staying })
  const far = Math.round(way === 'up' || way === 'down' ? height * 0.12 : width * 0.25)
  const [dx, dy] = { left: [-far, 0], right: [far, 0], up: [0, -far], down: [0, far] }[way]!
  return bench.put(over(behind, shifted(cut, dx!, dy!)), true)
}

function shifted(picture: Picture, dx: number, dy: number): Picture {
  const { width, height } = picture
  const move = (plane: Values) =>
    plane.map((_, at) => {
      const [x, y] = [(at % width) - dx, Math.floor(at / width) - dy]
      return x < 0 || y < 0 || x >= width || y >= height ? 0 : plane[y * width + x]!
    })
  return { ...mapPlanes(picture, move), alpha: move(picture.alpha!) }
}

/** Answers what got another colour, when there is something to colour. */
async function colouredPart(bench: Bench, wish: Wish, named: Part[]): Promise<Part | undefined> {
  const part = named.find((one) => ['hair', 'lips', 'clothes', 'background', 'thing'].includes(one))
  // "The red dress blue": the last colour is the new one, one before it tells which dress.
  const colour = wish.colours.at(-1)!
  const old = wish.colours.length > 1 ? wish.colours[0] : undefined
  const done = {
    thing: async () => {
      const thing = await bench.thing()
      // A red sofa asks for no living room.
      wish.spend({ thing: parts.thing })
      return bench.put(thing && repainted(bench.study.picture, mainPart(bench.study.picture, thing.mask), colour))
    },
    hair: () => bench.each(wish, (face) => bench.hair(face, wish)),
    lips: () => bench.each(wish, (face) => madeUp(bench.study, face, bench.shop.contentFolder, colour)),
    clothes: async () => {
      const cloth = clothIn(wish)
      // "White and navy stripes" need both colours.
      const [first, second] = wish.colours
      const wanted = cloth.pattern ? { ...cloth, colour: first, second } : { ...cloth, colour }
      return bench.put(await redressed(bench, wish, wanted, cloth.pattern ? undefined : old))
    },
    background: async () => {
      const { picture } = bench.study
      const subject = await subjectOf(picture, bench.shop.contentFolder)
      return bench.put(subject && over(plainWall(picture, colour), await cutSubject(picture, subject)))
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
    const mask = await bench.garment(face, { colour: old, layer: layerIn(wish) })
    if (!mask) continue
    const colour = cloth.colour ?? usualColour(study.picture, mask, cloth)
    picture = clothed({ ...study, picture: picture ?? study.picture }, face, mask, { ...cloth, colour })
  }
  if (faces.length && !picture) throw noClothes()
  return picture
}

async function joinedPhotos(bench: Bench, wish: Wish): Promise<boolean> {
  const { shop } = bench
  const other = await studied(shop.others[0]!, shop.contentFolder)
  const theirs = mainFace(other)
  if (theirs && wish.has('swap', 'face'))
    return bench.each(wish, (face) => swapped(other, theirs, bench.study, face, shop.contentFolder))
  if (wish.has('together', 'add', 'join', 'beside', 'next', 'couple', 'friend'))
    return bench.put(await together(bench.study, other, shop.contentFolder), true)
  return false
}

async function changedFaces(bench: Bench, wish: Wish, named: Part[]): Promise<boolean> {
  const { seed } = bench
  let done = false
  const work = async (act: (face: FaceStudy) => Picture | null | Promise<Picture | null>, moves = false) => {
    done = (await bench.each(wish, act, moves)) || done
  }
  if (wish.has('figurine', 'figure', 'funko', 'action-figure', 'bobblehead'))
    await work((face) => littleFigureOf({ study: bench.study, face }, bench.shop.contentFolder, seed, seed % 12), true)
  const years = ageIn(wish.text) ?? (wish.has('younger') ? 20 : wish.has('older') ? 76 : undefined)
  if (
    years !== undefined &&
    wish.has('old', 'older', 'young', 'younger', 'year', 'age', 'aged', 'child', 'baby', 'teenager')
  )
    await work(async (face) => {
      const way = /\byears? (older|younger)\b/.exec(wish.text)?.[1]
      const now = way ? (await impressionOf(bench.study, face, bench.shop.contentFolder)).age : 0
      const wanted = way ? Math.min(95, Math.max(16, now + (way === 'older' ? years : -years))) : years
      return aged(bench.study, face, wanted, seed, bench.shop.contentFolder)
    }, true)
  const mood = wish.find(expressions)
  if (mood) await work((face) => expressed(bench.study, face, mood), true)
  if (named.includes('hair')) await work((face) => bench.hair(face, wish))
  if (named.includes('beard'))
    await work((face) =>
      beardByWords(bench.study, face, wish.find(beards) ?? 'full', seed, bench.shop, wish.colours[0]),
    )
  if (named.includes('glasses')) await work((face) => glassesByWords(bench.study, face, wish, bench.shop))
  // New cloth takes the cut of the clothes that are there; other clothes cannot be put on without showing it.
  const cloth = named.includes('clothes') ? clothIn(wish) : {}
  if (cloth.fabric || cloth.pattern) done = (await bench.put(await redressed(bench, wish, cloth))) || done
  if (wish.has('makeup', 'make-up', 'lipstick', 'cosmetic', 'blush', 'eyeshadow'))
    await work((face) => madeUp(bench.study, face, bench.shop.contentFolder, ...wish.colours.slice(0, 2)))
  return done
}

async function changedPlace(bench: Bench, wish: Wish, isPlain: boolean): Promise<boolean> {
  const { study, shop, seed } = bench
  const weather = wish.find(weathers)
  const named = wish.find(places)
  const season = wish.has('winter') ? 'winter' : wish.has('autumn', 'fall') ? 'autumn' : undefined
  let done = false
  // "Make it snow" wants flakes in this photo, not another place.
  const isWeather = named === 'snow' && (weather === 'snow' || season === 'winter')
  // A silk dress is no wish for a wall of silk.
  const isCloth = named === 'abstract' && wish.all(parts).includes('clothes')
  const place = (isWeather || isCloth) && !wish.has('mountain', 'landscape', 'background') ? undefined : named
  if (place && place !== 'clouds' && !isPlain) {
    const subject = await subjectOf(study.picture, shop.contentFolder)
    done = await bench.put(subject && (await placedIn(study.picture, subject, wish, seed)))
    // Any city can be drawn, but none that somebody knows.
    wish.unmet('tokyo', 'york', 'london', 'paris', 'manhattan', 'dubai', 'sahara')
  } else if (wish.has('blur', 'bokeh', 'blurred', 'blurry')) {
    const subject = await subjectOf(study.picture, shop.contentFolder)
    done = await bench.put(subject && softBehind({ ...study, person: subject.mask }))
  } else if (wish.has('sky') || (wish.find(times) && !wish.has('light', 'lighting'))) {
    const { daylight } = planScene(wish)
    const outside = await withSky(study, daylight, seed, shop.contentFolder)
    if (!outside && !wish.find(times)) throw noSky()
    // Indoors an hour of the day is seen by its light alone.
    done = await bench.put(outside ?? inLightOf(study.picture, daylight, study.person))
  }
  if (season && !done) done = await bench.put(inSeason(bench.study.picture, study.person, season))
  if (wish.has('light', 'lighting', 'lit', 'spotlight')) {
    const light = wish.find(lights)
    // "Fix the lighting" leaves it to us.
    const picture = light
      ? relighted(bench.study, lightPlans[light], seed)
      : done || wish.colours.length
        ? null
        : await lightened(bench.study.picture, shop.contentFolder)
    done = (await bench.put(picture)) || done
  }
  const falling = weather ?? (season === 'winter' ? 'snow' : undefined)
  if (falling && falling !== 'clear' && falling !== 'cloudy' && (!done || season))
    done = await bench.put(withWeather(bench.study.picture, falling, seed, 0))
  return done
}

async function changedWhole(bench: Bench, wish: Wish, named: Part[]): Promise<boolean> {
  const { shop, seed } = bench
  let done = false
  const put = async (picture: Picture | null) => {
    done = (await bench.put(picture)) || done
  }
  if (wish.has('restore', 'repair') || named.includes('damage'))
    await put(await restored(bench.study.picture, shop.contentFolder, shop.watch))
  if (
    wish.has('colorize', 'colourise', 'colorise', 'colourize') ||
    (wish.has('color', 'colour') && isGrey(bench.study.picture))
  )
    await put(await colourised(bench.study.picture, seed, shop.contentFolder))
  await put(tunedByWords(bench.study.picture, wish))
  if (wish.has('sharpen', 'sharper', 'sharp', 'enhance', 'quality', 'clearer', 'upscale', 'unblur'))
    await put(await enhanced(bench.study.picture, shop.contentFolder))
  const look = wish.find(looks)
  if (look && !done) await put(looked(bench.study.picture, look, seed))
  return done
}

/** The people or things of the photo in another place, in its light. */
async function placedIn(picture: Picture, subject: Subject, wish: Wish, seed: number): Promise<Picture> {
  const { width, height } = picture
  const plan = planScene(wish, seed % 3)
  const scene = await stageOf({ ...plan, subjects: [] }).frame(width, height, 0)
  const spread = Math.max(width, height) / 500
  const behind = finished(
    mapPlanes(scene, (plane) => blurred(plane, width, height, spread)),
    seed,
    { grainy: 0.006 },
  )
  const { ambient, sun, time } = plan.daylight
  const dark = { day: 0, dawn: -0.05, sunset: -0.1, dusk: -0.4, night: -0.6 }[time]
  const tone = (colour: readonly number[]) =>
    colour.map((value) => 0.5 + (value - (colour[0]! + colour[1]! + colour[2]!) / 3) * 0.5) as unknown as [
      number,
      number,
      number,
    ]
  const cut = await cutSubject(picture, subject)
  return over(behind, graded(cut, { exposure: dark, tint: 0.28, shadows: tone(ambient), lights: tone(sun) }))
}

function plainWall(picture: Picture, colour: Colour): Picture {
  const { width, height } = picture
  let index = 0
  return mapPlanes(picture, (plane) => {
    const tone = colour[index++]!
    return plane.map((_, at) => {
      const [x, y] = [(at % width) / width, Math.floor(at / width) / height]
      return clamp(tone * (1.12 - Math.sqrt((x - 0.3) ** 2 + (y - 0.25) ** 2) * 0.42))
    })
  })
}

/** A shallow depth of field; people stay sharp, and their colours do not bleed into the background. */
export function softBehind({ picture, person }: Study): Picture {
  const { width, height } = picture
  const spread = Math.max(width, height) / 70
  const free = person.map((value) => 1 - smooth(0.02, 0.5, value))
  const weight = blurred(free, width, height, spread)
  const soft = mapPlanes(picture, (plane) => {
    // Bright points spread more, as through a real lens.
    const lights = blurred(
      plane.map((value, at) => Math.max(0, value) ** 2.2 * free[at]!),
      width,
      height,
      spread,
    )
    return lights.map((value, at) => (Math.max(0, value) / Math.max(0.01, weight[at]!)) ** (1 / 2.2))
  })
  return blended(soft, picture, person)
}

/** The person of another photo as they are there, set behind the shoulder of the one in this photo. */
async function together(study: Study, other: Study, contentFolder: string): Promise<Picture | null> {
  const [face, theirs] = [mainFace(study), mainFace(other)]
  if (!face || !theirs) return null
  const { people } = await personMasks(other.picture, contentFolder)
  const guest = personWith(people, theirs)
  if (!guest) return null
  const { width, height } = study.picture
  const scale = (face.size * 0.95) / theirs.size
  const cut = await resized(
    await cutOutOf(other.picture, guest.mask, theirs.size * 0.12),
    Math.max(1, Math.round(other.picture.width * scale)),
    Math.max(1, Math.round(other.picture.height * scale)),
  )
  const side = face.centre.x > width / 2 ? -1 : 1
  const room = face.size * 0.65
  const beside = clamp(face.centre.x + side * face.size * 1.6, room, width - room)
  const level = Math.round(face.centre.y - theirs.centre.y * scale)
  // A photo that ends at the chest has to end at the lower edge here, too.
  const isTight = Math.abs(beside - face.centre.x) < face.size * 1.4
  const top = Math.max(level + (isTight ? Math.round(face.size * 0.45) : 0), height - cut.height)
  const picture = copyOf(study.picture)
  stamp(picture, cut, Math.round(beside - theirs.centre.x * scale), top)
  // Who sits lower sits in front, as friends do where there is little room.
  if (top - level > face.size * 0.25) return picture
  const near = study.person.map(
    (value, at) => value * smooth(2.4, 1.9, Math.abs((at % width) - face.centre.x) / face.size),
  )
  return blended(picture, study.picture, near)
}

function tunedByWords(picture: Picture, wish: Wish): Picture | null {
  const grade = {
    exposure: wish.has('brighter', 'brighten', 'lighter', 'lighten') ? 0.45 : wish.has('darker', 'darken') ? -0.5 : 0,
    contrast: wish.has('contrast', 'punchy') ? 1.3 : 1,
    saturation: wish.has('saturated', 'saturation', 'colorful', 'colourful')
      ? 1.4
      : wish.has('muted', 'desaturated', 'pale')
        ? 0.6
        : 1,
    warmth: wish.has('warmer') ? 0.5 : wish.has('colder', 'cooler', 'cool') ? -0.5 : 0,
    vignette: wish.has('vignette') ? 0.6 : 0,
  }
  if (wish.has('monochrome', 'greyscale', 'grayscale', 'black-and-white'))
    return graded(greyOf(picture), { ...grade, contrast: 1.15 })
  const changed = grade.exposure || grade.contrast !== 1 || grade.saturation !== 1 || grade.warmth || grade.vignette
  return changed ? graded(picture, grade) : null
}

/** Portraits that come as small crops leave in a size worth looking at. */
export async function portraitSize(picture: Picture): Promise<Picture> {
  const longer = Math.max(picture.width, picture.height)
  if (longer > 1600) {
    return resized(picture, Math.round((picture.width * 1600) / longer), Math.round((picture.height * 1600) / longer))
  }
  return longer >= 1000 ? picture : enlargedPortrait(picture, 1024 / longer)
}
