import { type Look, looked } from '@server/generator/looks/looks'
import { over } from '@server/generator/pixels/blend'
import { hex, mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { pick, type Random, randomFrom } from '@server/generator/pixels/random'
import { blurred, merged } from '@server/generator/pixels/values'
import { dressedAs, hasHat, hidesHair } from '@server/generator/portraits/costume'
import {
  type FilmStock,
  filmed,
  type Inks,
  inkedFlat,
  oiled,
  pencilled,
  printed,
} from '@server/generator/portraits/finishes'
import { evened, litBy, type SceneLight } from '@server/generator/portraits/light'
import { pairFor } from '@server/generator/portraits/pair'
import { placeFor } from '@server/generator/portraits/place'
import { cutSides, type Sitter } from '@server/generator/portraits/sitter'
import { bodyBelow, gathered, type Stand } from '@server/generator/portraits/standing'
import type { PortraitStyle } from '@server/generator/portraits/style'
import { coversHair, isTall, keepsOwn, wearing } from '@server/generator/portraits/worn'
import { clamp, smoothStep } from '@/platform/numbers'

const alone: Stand = { face: 0.37, x: 0.5, y: 0.46 }
const underHat: Stand = { face: 0.335, x: 0.5, y: 0.55 }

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
  const { scene, light, colours, role } = style
  const worn = style.worn && sitters.every((sitter) => keepsOwn(style.worn!, sitter)) ? undefined : style.worn
  // Prints forgive poor photos: they are what comes when nothing else is asked for.
  const look = style.look ?? (scene || light || role ? 'cinema' : 'pop')
  const roomAbove = role ? hasHat(role) : worn && isTall(worn)
  // Whose photo ends soon below the chin can only stand in front.
  const inOrder = sitters.length > 1 ? sitters.toSorted((one, other) => bodyBelow(one) - bodyBelow(other)) : sitters
  const hatted = role ? hidesHair(role) : worn && coversHair(worn)
  const shown = inOrder.map((sitter) => {
    const { hair, picture, face, wears } = sitter
    // A costume goes on where the photo ends; only long hair does not.
    const cut = role ? cutSides(hair, picture.width, picture.height, face) : sitter.cut
    return { ...sitter, cut: hatted && !wears.hat ? { ...cut, top: false } : cut }
  })
  const stands = shown.length > 1 ? pairFor(shown, width, height, roomAbove) : [roomAbove ? underHat : alone]
  const people = gathered(shown, stands, width, height, roomAbove)
  /** Everybody as `drawn` shows them, with what the style puts on them. */
  const group = async (lamps: SceneLight, drawn: (person: Sitter) => Picture): Promise<Picture> => {
    const pictures: Picture[] = []
    for (const person of people) {
      const picture = drawn(person)
      if (role) pictures.push(await dressedAs(picture, person, role, lamps))
      else pictures.push(worn ? await wearing(picture, person, worn, lamps) : picture)
    }
    return together(pictures, people)
  }
  if (look === 'sketch') return pencilled(await group(paperLight, ({ picture }) => picture), seed)
  if (look === 'pop' || look === 'comic' || look === 'anime') {
    const inks = inksFor(colours, randomFrom(seed))
    const flat = await group(paperLight, evened)
    const skin = merged(...people.map((person) => person.skin))
    return look === 'pop' ? printed(flat, skin, inks) : inkedFlat(flat, skin, inks.ground, inks.dots)
  }
  const place = await placeFor(style, width, height, seed)
  const whole = withSpill(place.ground, await group(place.light, (person) => litBy(person, place.light)))
  if (look === 'oil') return oiled(whole, faceDetail(people, width, height), seed)
  const stock = stocks[look]
  return stock ? filmed(whole, stock, seed) : looked(whole, look, seed)
}

const stocks: Partial<Record<Look, FilmStock>> = {
  cinema: { lights: [1.03, 1, 0.94], shades: [-0.012, 0.004, 0.03], contrast: 0.45, colour: 1 },
  golden: { lights: [1.08, 1, 0.86], shades: [0.02, 0.004, 0.01], contrast: 0.35, colour: 1.05 },
  frost: { lights: [0.96, 1, 1.05], shades: [-0.015, 0.008, 0.045], contrast: 0.4, colour: 0.85 },
  vintage: { lights: [1.06, 1, 0.84], shades: [0.05, 0.035, 0.05], contrast: 0.2, colour: 0.72 },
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

/** The people before their scene; some of its light spills over their edges. */
function withSpill(ground: Picture, people: Picture): Picture {
  const { width, height } = ground
  const edge = blurred(people.alpha!, width, height, width * 0.008).map((value) => smoothStep(value, 1, 0.4) * 0.2)
  const around = planesOf(ground).map((plane) => blurred(plane, width, height, width * 0.018))
  let index = 0
  const spilled = mapPlanes(people, (plane) => {
    const light = around[index++]!
    return plane.map((value, at) => 1 - (1 - value) * (1 - clamp(light[at]! * edge[at]!)))
  })
  return over(ground, spilled)
}

/** Where a painter takes the fine brush: 1 in the middle of faces. */
function faceDetail(people: readonly Sitter[], width: number, height: number): Values {
  const detail = new Float32Array(width * height)
  for (const { face, picture } of people) {
    const { x: cx, y: cy } = face.centre
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const away = Math.hypot((x - cx) / 0.85, y - cy) / face.size
        if (away > 0.85) continue
        const at = y * width + x
        detail[at] = Math.max(detail[at]!, smoothStep(away, 0.85, 0.45) * picture.alpha![at]!)
      }
    }
  }
  return detail
}

const ink = (dark: string, middle: string, light: string, paper: string, ground: string, dots: string): Inks => ({
  person: [hex(dark), hex(middle), hex(light), hex(paper)],
  ground: hex(ground),
  dots: hex(dots),
})

const inkSets: readonly Inks[] = [
  ink('#1b1430', '#d8325a', '#ff9a5c', '#ffe9c7', '#2ec4b6', '#159a92'),
  ink('#14213d', '#1f7a8c', '#f28482', '#fff1d6', '#ffd23f', '#ffb01f'),
  ink('#221136', '#7b2cbf', '#ff7aa2', '#ffeccc', '#3ddad7', '#22aeb4'),
  ink('#10243e', '#e4572e', '#ffb35c', '#fff4dd', '#ffc6d9', '#ff8fb5'),
]

/** The ground in the first colour that is named; the inks of the person are those that stand out best before it. */
function inksFor(named: readonly Colour[], random: Random): Inks {
  const [ground] = named
  if (!ground) return pick(random, inkSets)
  const apart = (inks: Inks) => Math.hypot(...ground.map((value, index) => value - inks.person[2][index]!))
  const best = [...inkSets].sort((one, other) => apart(other) - apart(one))[0]!
  return { ...best, ground: mixed(ground, [1, 1, 1], 0.12), dots: scaled(ground, 0.8) }
}
