import { turnOf } from '@server/generator/faces/study'
import { type Inks, inkSets, printed } from '@server/generator/looks/inks'
import { type Look, looked } from '@server/generator/looks/looks'
import { unitOf } from '@server/generator/looks/subject'
import { blended, over } from '@server/generator/pixels/blend'
import { mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture, mapPlanes, type Picture, planesOf } from '@server/generator/pixels/picture'
import { pick, type Random, randomFrom } from '@server/generator/pixels/random'
import { blurred, luminanceOf, merged } from '@server/generator/pixels/values'
import { dressedAs } from '@server/generator/portraits/costume'
import { dotted, type FilmStock, filmed, rayed } from '@server/generator/portraits/finishes'
import { byDay, evened, litBy, type SceneLight } from '@server/generator/portraits/light'
import { pairFor } from '@server/generator/portraits/pair'
import { placeFor } from '@server/generator/portraits/place'
import { hatOf, standsInRole, withoutBody } from '@server/generator/portraits/role'
import type { Sitter } from '@server/generator/portraits/sitter'
import { bodyBelow, gathered, type Stand } from '@server/generator/portraits/standing'
import type { PortraitStyle } from '@server/generator/portraits/style'
import { coversHair, isEyeWear, isTall, keepsOwn, type Worn, wearing } from '@server/generator/portraits/worn'
import { planBehind } from '@server/generator/scenes/behind'
import { readWish } from '@server/generator/words/wish'
import { clamp, smoothStep } from '@/platform/numbers'

const alone: Stand = { face: 0.37, x: 0.5, y: 0.46 }
const underHat: Stand = { face: 0.335, x: 0.5, y: 0.55 }
/** Whoever is somewhere leaves room for that place, most of it where they look. */
const travelling = ({ face }: Sitter): Stand => ({ face: 0.29, x: turnOf(face) > 0.1 ? 0.4 : 0.6, y: 0.5 })

/** Drawn films play where the grass is green. */
const meadow = planBehind(readWish('meadow by day'))

/** In prints and drawings only things to wear need light; dark ones would become one black spot. */
const paperLight: SceneLight = {
  fill: [1, 1, 1],
  lamps: [{ from: [-0.5, 0.6, 0.7], colour: [1, 1, 1], power: 1.2 }],
}

/** One or two people, cut out of their photos, in the scene, the light and the finish of a style. */
export async function portraitOf(
  sitters: readonly Sitter[],
  style: PortraitStyle,
  { width, height }: { width: number; height: number },
  seed: number,
): Promise<Picture> {
  const { light, colours } = style
  const scene = style.scene ?? (style.look === 'anime' ? meadow : undefined)
  const inRole = sitters.some(({ part }) => part)
  const wornBy = (sitter: Sitter): Worn | undefined => {
    const thing = style.worn ?? hatOf(sitter)
    return thing && !keepsOwn(thing, sitter) ? thing : undefined
  }
  // Prints forgive poor photos: they are what comes when nothing else is asked for.
  const look = style.look ?? (scene || light || inRole ? 'cinema' : 'pop')
  const things = sitters.flatMap((sitter) => wornBy(sitter) ?? [])
  const roomAbove = things.some(isTall)
  // Whose photo ends soon below the chin can only stand in front.
  const inOrder = sitters.length > 1 ? sitters.toSorted((one, other) => bodyBelow(one) - bodyBelow(other)) : sitters
  const shown = inOrder.map((sitter) => {
    const thing = wornBy(sitter)
    const person = sitter.part ? withoutBody(sitter, height / width) : sitter
    return thing && coversHair(thing) ? { ...person, cut: { ...person.cut, top: false } } : person
  })
  const isAway = scene !== undefined && scene !== 'studio'
  // Hair that the photo cuts off has to end with the frame.
  const isFree = isAway && !inRole && shown.length === 1 && !shown[0]!.cut.top
  const ownStand = isFree ? travelling(shown[0]!) : roomAbove ? underHat : alone
  const stands = inRole
    ? standsInRole(shown, height / width, roomAbove)
    : shown.length > 1
      ? pairFor(shown, width, height, roomAbove)
      : [ownStand]
  const people = gathered(shown, stands, width, height, roomAbove || isFree || inRole)
  /** Everybody as `drawn` shows them, with what the style puts on them. */
  const group = async (lamps: SceneLight, drawn: (person: Sitter) => Picture): Promise<Picture> => {
    const pictures: Picture[] = []
    for (const person of people) {
      const lit = drawn(person)
      const picture = person.part ? await dressedAs(lit, person, person.part, lamps) : lit
      const thing = wornBy(person)
      pictures.push(thing ? await wearing(picture, person, thing, lamps) : picture)
    }
    return together(pictures, people)
  }
  // Glasses would be taken for shadows of the face.
  const isBare = ({ wears }: Sitter) => !wears.glasses && !(style.worn && isEyeWear(style.worn))
  const faces = people.filter(isBare).map(({ face }) => face)
  if (look === 'pop' || (!isAway && (look === 'sketch' || look === 'comic'))) {
    const { person, ground, dots } = inksFor(colours, randomFrom(seed))
    const tones = { pop: evened, comic: byDay, sketch: ({ picture }: Sitter) => picture }[look]
    const flat = await group(paperLight, tones)
    const paper = over(emptyPicture(width, height, look === 'sketch' ? [1, 1, 1] : ground), flat)
    if (look === 'sketch') return looked(paper, look, seed, { faces })
    const subject = { picture: paper, unit: unitOf(paper), seed, faces }
    const drawn = look === 'pop' ? printed(subject, person) : looked(paper, look, seed, { faces })
    const behind = look === 'pop' ? dotted(width, height, ground, dots) : rayed(width, height, ground, dots)
    return blended(
      behind,
      drawn,
      flat.alpha!.map((value) => smoothStep(value, 0.5, 0.8)),
    )
  }
  const eyes = clamp((people[0]!.face.centre.y + people[0]!.face.size * 0.5) / height, 0.4, 0.66)
  const isRight = isFree ? ownStand.x > 0.5 : people[0]!.face.centre.x > width / 2
  // Of two people the first one is smaller, with room above.
  const isSightRight = people.length > 1 ? isRight : !isRight
  const sightAt = isSightRight ? 'right' : 'left'
  const place = await placeFor({ ...style, scene }, width, height, seed, { eyes, sightAt })
  const asLit = (person: Sitter): Picture => {
    // Flat colours know no lamps.
    if (look === 'sketch' || look === 'comic' || look === 'anime') return byDay(person)
    const isPainted = look === 'oil' || look === 'watercolour'
    return litBy(isPainted ? { ...person, picture: byDay(person) } : person, place.light)
  }
  const whole = withSpill(place.ground, await group(place.light, asLit))
  const stock = isAway && !style.look ? asTaken : stocks[look]
  return stock
    ? filmed(whole, stock, seed)
    : looked(whole, look, seed, { faces, person: merged(...people.map(({ picture }) => picture.alpha!)) })
}

/** Somewhere else, a photo looks like any other of the journey. */
const asTaken: FilmStock = {
  lights: [1.01, 1, 0.985],
  shades: [0, 0.002, 0.01],
  contrast: 0.2,
  colour: 1.03,
  lens: 0.3,
}

const stocks: Partial<Record<Look, FilmStock>> = {
  cinema: { lights: [1.04, 0.99, 0.95], shades: [-0.012, 0.004, 0.03], contrast: 0.45, colour: 1 },
  golden: { lights: [1.08, 1, 0.86], shades: [0.02, 0.004, 0.01], contrast: 0.35, colour: 1.05 },
  frost: { lights: [0.96, 1, 1.05], shades: [-0.015, 0.008, 0.045], contrast: 0.4, colour: 0.85 },
  vintage: { lights: [1.09, 0.98, 0.85], shades: [0.055, 0.03, 0.045], contrast: 0.2, colour: 0.85 },
  vivid: { lights: [1.02, 1, 0.97], shades: [-0.01, 0, 0.01], contrast: 0.5, colour: 1.25 },
  dream: { lights: [1.05, 1, 1], shades: [0.035, 0.03, 0.05], contrast: 0.2, colour: 0.95 },
  noir: { lights: [1, 1, 1], shades: [0, 0, 0], contrast: 0.8, colour: 0 },
  neon: { lights: [1.02, 0.98, 1.03], shades: [0, -0.004, 0.03], contrast: 0.5, colour: 1.15 },
}

/** All people as one layer, the first one in front, with a soft shadow on whoever stands behind. */
function together(pictures: readonly Picture[], people: readonly Sitter[]): Picture {
  const [front, back] = pictures as [Picture, Picture?]
  if (!back) return front
  const { width, height } = front
  const [over, under] = [front.alpha!, back.alpha!]
  const shade = blurred(over, width, height, people[0]!.face.size * 0.12)
  const alpha = over.map((value, at) => value + under[at]! * (1 - value))
  let index = 0
  const behind = planesOf(back)
  return mapPlanes({ ...front, alpha }, (plane) => {
    const other = behind[index++]!
    return plane.map((value, at) => {
      const rest = under[at]! * (1 - over[at]!)
      return (value * over[at]! + other[at]! * (1 - 0.4 * shade[at]!) * rest) / Math.max(1e-4, alpha[at]!)
    })
  })
}

/** The people before their scene, whose light makes their edges brighter: pale ones much, black hair hardly. */
function withSpill(ground: Picture, people: Picture): Picture {
  const { width, height } = ground
  const edge = blurred(people.alpha!, width, height, width * 0.008).map((value) => smoothStep(value, 1, 0.4) * 0.3)
  const around = blurred(luminanceOf(ground), width, height, width * 0.018)
  const spilled = mapPlanes(people, (plane) =>
    plane.map((value, at) => 1 - (1 - value) * (1 - clamp(value * around[at]! * edge[at]!))),
  )
  return over(ground, spilled)
}

/** The ground in the first colour that is named; the inks of the person are those that stand out best before it. */
function inksFor(named: readonly Colour[], random: Random): Inks {
  const [ground] = named
  if (!ground) return pick(random, inkSets)
  const apart = (inks: Inks) => Math.hypot(...ground.map((value, index) => value - inks.person[2][index]!))
  const best = [...inkSets].sort((one, other) => apart(other) - apart(one))[0]!
  return { ...best, ground: mixed(ground, [1, 1, 1], 0.12), dots: scaled(ground, 0.8) }
}
