// Things that words name, such as "the drum" or "the car on the left": where they are in a photo.
import { cutSubject, likeness, meanColour, smallCopy, subjectOf } from '@server/generator/found'
import { nouns } from '@server/generator/illustrated/nouns'
import { isAnimal } from '@server/generator/illustrated/reading'
import { greeneryIn } from '@server/generator/looks/season'
import { groupIn, isBody, likeNobody, nobodies, peopleOf } from '@server/generator/models/people'
import { fitted, seenIn } from '@server/generator/models/photos'
import { sessions } from '@server/generator/models/sessions'
import { visionModels } from '@server/generator/models/visionModels'
import { bodiesIn } from '@server/generator/models/wholeBodies'
import { paintIn } from '@server/generator/paint'
import { repainted } from '@server/generator/people/cloth'
import { blended } from '@server/generator/pixels/blend'
import { type Colour, mapPlanes, type Picture, toPixels, type Values, within } from '@server/generator/pixels/picture'
import { blurred, merged, reducedValues } from '@server/generator/pixels/values'
import { takenOut } from '@server/generator/takenOut'
import { kindsOf, type ThingAsked } from '@server/generator/words/meaning/things'
import type { Body } from '@/engine/film/faces/bodyLooks'
import { firstShape } from '@/engine/vision/subject/shape'
import { bodiesSeen, overlappingParts } from '@/engine/vision/trained/bodiesSeen'
import { stretched, wholeOf, windowMeans } from '@/engine/vision/trained/colourFit'
import { type NamedThing, obviousness, thingsNamed } from '@/engine/vision/trained/namedThings'
import { likenessAlone, likenessAt } from '@/engine/vision/trained/naming'
import { paintingsIn } from '@/engine/vision/trained/paintings'
import { boxOf, piecesOf } from '@/engine/vision/trained/pieces'
import { answerSizeOf } from '@/engine/vision/trained/tapModel'
import { twinOf, twinsOf } from '@/engine/vision/trained/twins'
import { sumOf } from '@/platform/numbers'

/** Which of several are meant. */
type Which = Pick<ThingAsked, 'all' | 'side' | 'far'> & { colour?: Colour }

/** Things are named in a copy of this size. */
const namedSide = 1600

/** Nobody stands before what is smaller, in shares of the photo. */
const leastBehind = 0.12
const leastSomebody = 0.002
/** Far away people stand: what is small and wide is the lamp of a motorcycle. */
const leastLying = 0.02
const leastUpright = 1.3
const leastBeside = 0.25
/** Cups and plates, with what is in them. */
const served = () => new Set('cup bowl plate'.split(' ').flatMap((name) => [...kindsOf(name)]))
const surelyServed = 0.8
/** The legs of a chair are thinner than twice this, in pixels of the answers. */
const thinnest = 6
/** From this share of somebody on, what stands out is no thing. */
const mostlyPeople = 0.25
const mostlySubject = 0.5
/** What hangs on a thing is smaller than this share of it. */
const mostHanging = 0.35
/** Who names a side means one that is nearly as clear as the clearest. */
const surely = 0.6
/** From this share of the photo's width on something is surely on the other side. */
const aside = 0.6

/** No network was shown what a tree is called: what stands out and is green must be the one. */
const growing = /^(tree|bush|palm|palm tree|pine|oak|fir|hedge|shrub)$/
const yellowestLeaf = -0.2
const leastGreen = 0.3

/** What hangs on a wall shows anything, and no network was shown what it is called either. */
const hung = /^(painting|picture frame|framed picture)$/
const furniture = 'television screen cupboard shelf table desk door refrigerator blind radiator entertainment-center'
  .split(' ')
  .map((one) => one.replace('-', ' '))

/** Things in a photo, and whoever is there beside or before them. */
interface Found {
  thing: Values
  people: Values
}

/** Does what was asked with things in a photo; `null` where there are none of that name. */
export async function changedThings(picture: Picture, asked: ThingAsked, colour?: Colour): Promise<Picture | null> {
  const found: Found[] = []
  for (const name of asked.names) {
    const one = await namedIn(picture, name, { ...asked, colour: asked.deed === 'paint' ? undefined : colour })
    if (one) found.push(one)
  }
  if (!found.length) return null
  const { width, height } = picture
  const thing = merged(...found.map((one) => one.thing))
  if (asked.deed === 'remove') {
    const findAgain = async (after: Picture) =>
      (await namedIn(after, asked.names[0]!, { all: false, far: false }))?.thing ?? null
    return takenOut(picture, thing, found[0]!.people, asked.names, findAgain)
  }
  if (asked.deed === 'cut out') {
    // With its loose hair, when the photo is of it.
    const subject = await subjectOf(picture)
    return cutSubject(picture, subject && likeness(subject, thing) > mostlySubject ? subject : thing)
  }
  if (asked.deed === 'paint') {
    const isVessel = !asked.names.some((name) =>
      /\b(car|bus|van|truck|tram|train|taxi|bike|bicycle|motor\w*)\b/.test(name),
    )
    // Fur has spots, and no windows.
    const isFur = asked.names.some((name) => isAnimal(nouns().words.get(name)?.name ?? ''))
    return colour ? repainted(picture, isFur ? thing : await paintIn(picture, thing, isVessel), colour) : null
  }
  const soft = mapPlanes(picture, (plane) => blurred(plane, width, height, Math.max(width, height) / 60))
  return blended(picture, soft, blurred(thing, width, height, Math.max(width, height) / 400))
}

/** The things of that name in a photo, as one mask; `null` where there are none. */
async function namedIn(picture: Picture, name: string, which: Which): Promise<Found | null> {
  const kinds = kindsOf(name)
  const small = await smallCopy(picture)
  // What is small can only be named from close by.
  const pixels = toPixels(await within(picture, namedSide))
  const seen = await seenIn(small)
  const { width, height } = answerSizeOf(seen)
  const shape = await firstShape(toPixels(small), { sessions, size: 'large' })
  const standing = stretched(shape.data, shape.width, shape.height, width, height)
  const { people, known } = await everybodyIn(small, kinds, width, height)
  const isOfPeople = sumOf(standing.map((value, at) => value * people[at]!)) > mostlyPeople * sumOf(standing)
  const subject = isOfPeople ? new Float32Array(standing.length) : standing
  const { side } = which
  const isOne = !which.all && !which.far && !which.colour
  const all = hung.test(name)
    ? await paintingsIn(pixels, seen, new Set(furniture.flatMap((one) => [...kindsOf(one)])), sessions)
    : await thingsNamed(pixels, seen, subject, known, kinds, sessions, side ? 'several' : isOne ? 'one' : 'all')
  const things = chosen(all, which, width, small)
  if (!things.length && all[0] && (side === 'left' || side === 'right')) {
    const twin = await twinOf(pixels, seen, all[0], side, sessions)
    if (twin) things.push(twin)
  }
  if (which.all && things.length && !hung.test(name)) things.push(...(await twinsOf(pixels, seen, things, sessions)))
  if (!things.length && !(growing.test(name) && isGreen(small, subject, width, height))) return null
  const shown = things.length ? merged(...things.map(({ inside }) => Float32Array.from(inside))) : subject
  const thing = hung.test(name) ? shown : withHanging(shown, subject, people, width, height)
  // Who stands before a large thing is no part of it.
  const free = thing.map((value, at) => (people[at]! > 0.5 ? 0 : value))
  const isBehind = sumOf(thing) > leastBehind * thing.length && sumOf(free) > sumOf(thing) / 2
  const fine = (mask: Values) => fitted(picture, mask, width, height)
  const whole = isBehind ? free : thing
  // Through glass one sees what is behind it, but it is there.
  const deep = windowMeans(Float32Array.from(whole), width, height, 1).map((value) => (value > 0.95 ? 1 : 0))
  const inside = stretched(deep, width, height, picture.width, picture.height)
  return { thing: merged(fine(whole), inside), people: fine(people) }
}

/** Smaller things that stand out and touch it, such as antlers, go with a thing: alone they would float in the air. */
export function withHanging(thing: Values, subject: Values, people: Values, width: number, height: number): Values {
  const near = blurred(thing, width, height, 1)
  const rest = Uint8Array.from(subject, (value, at) => (value > 0.5 && thing[at]! < 0.5 && people[at]! < 0.5 ? 1 : 0))
  const whole = thing.slice()
  for (const piece of piecesOf(rest, width, height)) {
    if (piece.length > mostHanging * sumOf(thing) || !piece.some((at) => near[at]! > 0.1)) continue
    for (const at of piece) whole[at] = 1
  }
  return whole
}

function isGreen(picture: Picture, subject: Values, width: number, height: number): boolean {
  const shown = stretched(Float32Array.from(subject), width, height, picture.width, picture.height)
  const green = greeneryIn(picture, new Float32Array(shown.length), yellowestLeaf)
  return sumOf(green.map((value, at) => value * shown[at]!)) > leastGreen * sumOf(shown) && sumOf(shown) > 0
}

/** Also those who show no face. Fur, chairs and motorcycles pass for people: what looks like the thing itself is nobody. */
async function everybodyIn(
  picture: Picture,
  kinds: ReadonlySet<number>,
  width: number,
  height: number,
): Promise<{ people: Values; known: Values }> {
  const pixels = toPixels(picture)
  const scale = picture.width / width
  const people = new Float32Array(width * height)
  const add = async (mask: Values, others: ReadonlySet<number>, faceless = false) => {
    const shown = Uint8Array.from(mask, (value) => (value > 0.5 ? 1 : 0))
    for (const piece of piecesOf(shown, width, height)) {
      if (piece.length < leastSomebody * shown.length) continue
      const { x, y, width: wide, height: high } = boxOf(piece, width)
      const isUpright = high > wide * leastUpright
      if (faceless && !isUpright && piece.length < leastLying * shown.length) continue
      // Beside somebody who shows a face the leg of a chair is nobody.
      if (faceless && piece.length < leastBeside * sumOf(people)) continue
      const alone = new Uint8Array(shown.length)
      for (const at of piece) alone[at] = 1
      const box = { x: x * scale, y: y * scale, width: wide * scale, height: high * scale }
      const holdsHips = ({ region: { x, y } }: Body) =>
        x > box.x && x < box.x + box.width && y > box.y && y < box.y + box.height
      if (faceless && !(await isBody(pixels, box))) continue
      // Brown leather has the colour of skin, and an armchair has arms.
      if (faceless && !hasFaces && !bodies.some(holdsHips)) continue
      // Around somebody who stands before a bus there is mostly bus.
      const like =
        faceless && isUpright
          ? await likenessAlone(pixels, alone, width, others, sessions)
          : await likenessAt(pixels, box, others, sessions)
      // Foam and saucers have faces, too.
      if (like > likeNobody || (await likenessAt(pixels, box, served(), sessions)) > surelyServed) continue
      for (const at of piece) people[at] = Math.max(people[at]!, mask[at]!)
    }
  }
  const hasFaces = (await peopleOf(picture).faces()).length > 0
  // A saucer has the outline of somebody as well, but whoever knows how people are built sees none there.
  const bodies = hasFaces ? [] : await bodiesIn(picture)
  if (!hasFaces && !bodies.length) return { people, known: people }
  // Dogs have faces, too.
  if (hasFaces) {
    const group = merged(...(await groupIn(picture)).people.map(({ mask }) => mask))
    await add(reducedValues(group, picture.width, picture.height, width, height), nobodies)
  }
  const known = people.slice()
  const boxes = [wholeOf(pixels), ...overlappingParts(pixels)]
  const shares = await bodiesSeen(pixels, boxes, visionModels, width, height)
  const near = blurred(known, width, height, 1.5)
  const others = shares.map((value, at) => (near[at]! > 0.1 ? 0 : value))
  await add(others, new Set([...kinds, ...nobodies]), true)
  return { people: withoutLegs(people, width, height), known }
}

/** The legs of a chair beside somebody pass for theirs. */
function withoutLegs(people: Values, width: number, height: number): Values {
  const thick = windowMeans(people, width, height, thinnest).map((value) => (value > 0.62 ? 1 : 0))
  const near = windowMeans(thick, width, height, thinnest)
  return people.map((value, at) => (near[at]! > 0 ? value : 0))
}

/** Which of the things of one name are meant. */
export function chosen(
  things: NamedThing[],
  { all, side, far, colour }: Partial<Which>,
  width: number,
  small: Picture,
): NamedThing[] {
  const middleOf = ({ inside }: NamedThing) => {
    const places = Array.from(inside.keys()).filter((at) => inside[at])
    const box = boxOf(places, width)
    return box.x + box.width / 2
  }
  // Of a herd perhaps one alone was told from the others, and not the one that is meant.
  const isOpposite = (thing: NamedThing) =>
    side === 'left' ? middleOf(thing) > width * aside : side === 'right' && middleOf(thing) < width * (1 - aside)
  if (things.length === 1 && isOpposite(things[0]!)) return []
  if (all || things.length < 2) return things
  if (side) {
    const row = things
      .filter(({ like }) => like > surely * things[0]!.like)
      .sort((one, other) => middleOf(one) - middleOf(other))
    const one = row[side === 'left' ? 0 : side === 'right' ? row.length - 1 : row.length >> 1]!
    return isOpposite(one) ? [] : [one]
  }
  if (colour) {
    const away = ({ inside }: NamedThing) => {
      const mask = stretched(Float32Array.from(inside), width, inside.length / width, small.width, small.height)
      const own = meanColour(small, mask)
      return Math.hypot(...own.map((value, index) => value - colour[index]!))
    }
    return [...things].sort((one, other) => away(one) - away(other)).slice(0, 1)
  }
  const bySize = [...things].sort((one, other) => other.area - one.area)
  if (far) return bySize.slice(1)
  return [...things].sort((one, other) => obviousness(other) - obviousness(one)).slice(0, 1)
}
