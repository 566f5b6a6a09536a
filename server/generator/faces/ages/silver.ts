import type { Ageing } from '@server/generator/faces/ages/ages'
import { inside } from '@server/generator/faces/hairLight'
import { type Soft, softOn } from '@server/generator/faces/hairMask'
import type { FaceStudy } from '@server/generator/faces/study'
import { brightness, mixed, tintOf } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, product, statisticsOf } from '@server/generator/pixels/values'
import { endsOf } from '@server/generator/repair/levels'
import { clamp, mix, smoothStep } from '@/platform/numbers'

interface Greying extends Ageing {
  soft: Soft
  /** From 0 to 1. */
  grey: number
  skinLight: number
  /** How light the skin nearby is. */
  skinAround: Values
  /** A white hair in full light. */
  white: number
}

/**
 * Hair, beard and brows turn grey strand by strand; `grey` from 0 to 1.
 */
export function greyed(sitter: Ageing, picture: Picture, grey: number): Picture {
  const { study, face, parts } = sitter
  const skinLight = statisticsOf(study.light, parts.skin).mean
  // In a dim room white hair is dim as well.
  const bright = (0.34 + 0.58 * skinLight) * mix(1.02, 1.22, smoothStep(grey, 0.75, 1))
  const white = Math.min(bright, Math.max(0.3, endsOf(study.light).high * 0.98))
  const soft = softOn(picture.width, picture.height, face.size)
  const [lit, cover] = [soft(product(study.light, parts.skin), 0.05), soft(parts.skin, 0.05)]
  const skinAround = combine(lit, cover, (sum, share) => (sum + 0.02 * skinLight) / (share + 0.02))
  const greying = { ...sitter, soft, grey, skinLight, skinAround, white }
  const result = greyHair(greying, picture)
  greyBeard(greying, result)
  greyBrows(greying, result)
  return result
}

/** White hair is a little warm, more so by a warm lamp, which shows on the skin, and where it was brown or red. */
function whiteTint(skin: Colour, before: Colour): Colour {
  const [lamp, old] = [skin, before].map(([red, , blue]) => Math.log((red + 0.02) / (blue + 0.02)) - 0.47)
  const warm = clamp(0.08 + 0.1 * lamp! + 0.025 * Math.max(0, old!), 0, 0.11)
  // Between red and blue as lamps have it: otherwise it would be lilac, or green.
  return tintOf([1 + warm, 1 - 0.2 * warm, 1 - 1.1 * warm])
}

/**
 * Lit strands turn silver, and the shade between them stays as dark as it is: that is how hair turns grey, and what gives
 * it depth. Towards its edge hair only loses its colour, so no border of it can ever show.
 */
function greyHair(greying: Greying, picture: Picture): Picture {
  const { study, face, parts, grey, white, skinLight, skinAround, onHead, soft } = greying
  const share = shareOfHair(greying)
  const neighbours = study.faces.filter((other) => other !== face)
  const front = soft(parts.allSkin, 0.08)
  const beside = soft(parts.allSkin, 0.035)
  const [within, around] = [soft(onHead.share, 0.022), soft(onHead.share, 0.06)]
  const [strands, locks] = [soft(study.light, 0.002), soft(study.light, 0.014)]
  // In a dark photo black hair shows only what the light reaches.
  const usual = Math.max(statisticsOf(study.light, onHead.core).mean, 0.07 * skinLight) + 0.005
  // Black curls shine hard; as silver they would look like metal.
  const steps = study.light.map((value) => Math.log(value + 0.01))
  const depth = clamp(0.75 / (statisticsOf(steps, onHead.core).spread + 0.01), 0.6, 1)
  const ownLight = lightOfCrown(greying)
  const dark = smoothStep(usual / skinLight, 0.75, 0.2)
  // Between black curls at the rim the wall is seen, which is lighter than they are.
  const gaps = soft(
    locks.map(
      (_, at) =>
        dark *
        smoothStep(around[at]!, 0.97, 0.8) *
        smoothStep(strands[at]! / usual, 2, 3.5) *
        smoothStep(front[at]!, 0.04, 0.005),
    ),
    0.006,
  )
  const old = smoothStep(grey, 0.75, 1)
  const target = Math.max(white * mix(0.76, 0.86, old), usual * 1.12)
  // Colour goes before the dark does.
  const faded = smoothStep(grey, 0.1, 0.75) * 0.94
  const tint = whiteTint(parts.skinColour, parts.hairColour)
  const skinTint = tintOf(parts.skinColour)
  const result = copyOf(picture)
  const planes = planesOf(result)
  for (let at = 0; at < share.length; at++) {
    if (share[at]! < 0.004) continue
    const [x, y] = [at % picture.width, Math.floor(at / picture.width)]
    // Somebody whose face the photo leaves out can still have hair in it, of another colour.
    const beyond = smoothStep(Math.abs(x - face.centre.x) / face.size, 0.92, 1.15)
    const unlike = ownLight ? smoothStep(Math.abs(Math.log((locks[at]! + 0.02) / ownLight)), 0.7, 1.2) : 0
    // Where skin is seen through thin hair, little of it is painted.
    const thin = mix(1, share[at]!, smoothStep(beside[at]!, 0.08, 0.35))
    const own = study.light[at]!
    const bright = mix(own, strands[at]!, dark * 0.6) / usual
    const lit = bright ** depth
    // Along the forehead only what is darker than the skin beside it is hair.
    const pale = strands[at]! / skinAround[at]!
    const bare = dark * smoothStep(beside[at]!, 0.04, 0.2) * smoothStep(pale, 0.4, 0.8)
    const coloured =
      share[at]! *
      ownPart(face, neighbours, x, y) *
      (1 - beyond * unlike) *
      (1 - Math.max(smoothStep(gaps[at]!, 0.05, 0.35), bare))
    const hair = coloured * thin
    if (hair < 0.004) continue
    const amount = greyAt(face, x, y, front[at]!, grey)
    const deep =
      smoothStep(within[at]!, 0.45, 0.95) *
      mix(0.5, 1, smoothStep(around[at]!, 0.6, 0.98)) *
      mix(1, 0.45, smoothStep(beside[at]!, 0.06, 0.35))
    const turned = smoothStep(lit, mix(-0.4, -0.7, old), mix(1.5, 0.95, old)) * deep
    const silver = target * (lit < 1 ? lit ** 0.7 : 1 + Math.log(lit) * mix(0.36, 0.25, old))
    // Each strand stays what it is among the others.
    const fine = clamp((own + 0.04) / (locks[at]! + 0.04), 0.6, 1.5) ** 0.5
    const light = own + Math.max(0, Math.min(silver * fine, white * 1.15) - own) * turned * amount * hair
    // Skin shines through where hair begins: a neutral grey would be blue there.
    const between = smoothStep(beside[at]!, 0.12, 0.4) * (1 - hair * 0.85) * smoothStep(pale, 0.25, 0.6)
    for (const [index, plane] of planes.entries()) {
      const plain = mix(tint[index]!, skinTint[index]!, between)
      plane[at] = clamp(mix(plane[at]! + light - own, light * plain, faded * mix(hair, coloured, 0.6)))
    }
  }
  return result
}

/**
 * How much of each pixel is hair. Around its core the colour tells: how far it is on the way from what lies beside, skin or
 * wall, to the hair's own. A mask knows locks at best, and leaves a rim.
 */
function shareOfHair({ study, face, parts, mask, onHead, soft }: Greying): Values {
  const { width } = study.picture
  const brows = face.at(9)
  const belowBrows = (at: number) =>
    (((at % width) - brows.x) * face.down.x + (Math.floor(at / width) - brows.y) * face.down.y) / face.size
  const { core, share: seen } = onHead
  const [close, near, wide, flesh] = [soft(seen, 0.012), soft(seen, 0.05), soft(seen, 0.06), soft(parts.allSkin, 0.05)]
  const usual = statisticsOf(study.light, core).mean
  // A bright spot at the rim is the wall between two locks, and skin shines through a fringe.
  const inner = core.map((value, at) => {
    const rim = smoothStep(wide[at]!, 0.98, 0.75)
    const wall = smoothStep(study.light[at]!, usual * 1.8 + 0.1, usual * 2.4 + 0.2)
    return value * smoothStep(close[at]!, 0.88, 0.99) * (1 - rim * wall) * smoothStep(flesh[at]!, 0.3, 0.06)
  })
  const rest = close.map((value) => smoothStep(value, 0.05, 0))
  const planes = planesOf(study.picture)
  const hairs = planes.map((plane) => inside(plane, inner, soft, 0.035))
  const others = planes.map((plane) => inside(plane, rest, soft, 0.035))
  const rough = inside(
    combine(study.light, soft(study.light, 0.015), (value, mean) => Math.abs(value - mean)),
    rest,
    soft,
    0.05,
  )
  return seen.map((value, at) => {
    const sure = smoothStep(inner[at]!, 0.8, 0.99)
    if (sure === 1) return 1
    // Single hairs lie on the forehead; what is dark on ears and throat is shade.
    const skin = smoothStep(parts.allSkin[at]!, 0.1, 0.6) * mix(0.12, 1, smoothStep(belowBrows(at), -0.06, 0.02))
    const reach =
      smoothStep(near[at]!, mix(0.015, 0.12, skin), mix(0.12, 0.4, skin)) *
      (1 - mask.kept[at]!) *
      smoothStep(close[at]!, 0.01, 0.1)
    if (reach < 0.01) return sure
    let [along, apart] = [0, 1e-6]
    for (const [index, plane] of planes.entries()) {
      const other = others[index]![at]!
      const way = hairs[index]![at]! - other
      along += (plane[at]! - other) * way
      apart += way * way
    }
    // The face has shades of its own; a wall has fewer.
    const doubt = mix(0.06, 0.28, skin)
    const hairy = clamp((along / apart - doubt) / (0.95 - doubt)) * reach
    // Fair hair before a fair wall cannot be told from it, nor does it leave a rim; leaves and crowds look like hair.
    const told = smoothStep(Math.sqrt(apart) / (0.06 + 4 * rough[at]!), 1, 2.5)
    return mix(mix(smoothStep(value, 0.08, 0.65), hairy, told), 1, sure)
  })
}

/** How light the hair above the brows is, which surely is this person's; null under a hat. */
function lightOfCrown({ study: { light, picture }, face, onHead }: Greying): number | null {
  const brows = face.at(9)
  const crown = onHead.core.map((value, at) =>
    at < brows.y * picture.width && Math.abs((at % picture.width) - face.centre.x) < 0.6 * face.size ? value : 0,
  )
  const area = crown.reduce((sum, value) => sum + value, 0)
  return area > 0.03 * face.size ** 2 ? statisticsOf(light, crown).mean + 0.02 : null
}

/** Where heads touch, hair belongs to the nearer one, also the long hair below it, and a neighbour's cheek is no hair. */
function ownPart(face: FaceStudy, neighbours: readonly FaceStudy[], x: number, y: number): number {
  const awayFrom = ({ centre, size }: FaceStudy) =>
    Math.hypot((x - centre.x) / 0.85, (y - centre.y) / (y > centre.y ? 2.4 : 1.1)) / size
  const own = awayFrom(face) + 0.01
  return neighbours.reduce((part, other) => Math.min(part, smoothStep(awayFrom(other) / own, 0.8, 1.1)), 1)
}

/** Temples and the hair around the face turn first, the back of the head and long ends last. */
function greyAt({ centre, right, down, size }: FaceStudy, x: number, y: number, front: number, grey: number): number {
  const [dx, dy] = [x - centre.x, y - centre.y]
  const across = Math.abs(dx * right.x + dy * right.y) / size
  const below = (dx * down.x + dy * down.y) / size
  const temple = smoothStep(across, 0.25, 0.45) * smoothStep(below, -0.75, -0.4) * smoothStep(below, 0.4, 0)
  const first = clamp(smoothStep(front, 0, 0.4) * 0.3 + temple * 0.6) * smoothStep(below, 1, 0.3)
  return mix(grey, grey ** 0.4, first)
}

/**
 * A beard keeps its hairs and its outline: each place gets the difference between grey and dark hair, by how much hair it
 * shows. The chin turns first.
 */
function greyBeard({ study, face, parts, beard, mask, soft, grey, skinLight, white }: Greying, picture: Picture): void {
  if (!beard || !mask.beard) return
  const { light } = study
  const { box, planes: bare } = beard.skin
  const found = grownFrom(face, picture.width, combine(mask.beard, beard.hairs, Math.max), soft)
  // Between hairs there are more of them; how dark a place is tells how many.
  const thick = combine(beard.zone, soft(found, 0.03), (value, near) => value * smoothStep(near, 0.1, 0.4))
  const dark = statisticsOf(light, product(thick, beard.hairs)).mean * 0.9
  const even = soft(light, 0.012)
  const planes = planesOf(picture)
  // Skin shines through every beard.
  const tint = mixed(whiteTint(parts.skinColour, parts.hairColour), tintOf(parts.skinColour), 0.25)
  // Below the chin a short beard lies in the shade.
  const short = smoothStep(beard.below, 0.5, 0.35)
  for (let row = 0, from = 0; row < box.height; row++) {
    for (let column = 0; column < box.width; column++, from++) {
      const [x, y] = [box.x + column, box.y + row]
      const at = y * picture.width + x
      if (thick[at]! < 0.01) continue
      const skin = brightness([bare[0][from]!, bare[1][from]!, bare[2][from]!])
      const hairy = clamp((skin - even[at]!) / Math.max(0.08, skin - dark)) * thick[at]!
      const below = ((x - face.chin.x) * face.down.x + (y - face.chin.y) * face.down.y) / face.size
      const across = ((x - face.chin.x) * face.right.x + (y - face.chin.y) * face.right.y) / face.size
      // The jaw climbs towards the ears.
      const shade = 1 - 0.9 * short * smoothStep(below + 1.6 * across * across, -0.03, 0.07)
      const chin = Math.exp(-((Math.hypot(x - face.chin.x, y - face.chin.y) / (face.size * 0.42)) ** 2))
      const amount = mix(grey ** 2.5 * 0.7, grey ** 0.8 * 0.85, chin)
      // Hairs that catch the light are the grey ones.
      const hair = Math.log((light[at]! + 0.04) / (even[at]! + 0.04))
      const turned = hairy * clamp(amount * (1 + clamp(hair * 0.9, -0.45, 0.4))) * shade
      const pale = Math.max(dark, white * 0.85 * clamp(skin / skinLight, 0.35, 1.1))
      const plain = brightness([picture.red[at]!, picture.green[at]!, picture.blue[at]!]) + turned * (pale - dark)
      for (const [index, plane] of planes.entries())
        plane[at] = clamp(
          mix(
            plane[at]! + turned * (pale - dark),
            plain * tint[index]!,
            Math.max(hairy, found[at]! * 0.7) * amount * shade,
          ),
        )
    }
  }
}

/** The beard as far as it hangs together with what grows above the chin: a shadow on the throat is none. */
function grownFrom({ chin, down, size }: FaceStudy, width: number, beard: Values, soft: Soft): Values {
  let grown: Values = beard.map((value, at) => {
    const below = ((at % width) - chin.x) * down.x + (Math.floor(at / width) - chin.y) * down.y
    return value * smoothStep(below / size, 0.02, -0.02)
  })
  for (let round = 0; round < 6; round++)
    grown = combine(beard, soft(grown, 0.04), (value, near) => value * smoothStep(near, 0.08, 0.3))
  return grown
}

/** Brows get thin and pale, hair by hair: skin shines through them, and most of their colour goes. */
function greyBrows({ study: { light }, parts, soft, skinAround, grey }: Greying, picture: Picture): void {
  const around = soft(parts.brows, 0.02)
  const eyes = soft(parts.eyes, 0.012)
  const even = soft(light, 0.008)
  const tint = mixed(whiteTint(parts.skinColour, parts.hairColour), tintOf(parts.skinColour), 0.55)
  const pale = grey * mix(0.5, 0.62, smoothStep(grey, 0.75, 1))
  for (let at = 0; at < light.length; at++) {
    const near =
      smoothStep(around[at]!, 0.05, 0.25) *
      smoothStep(eyes[at]!, 0.2, 0.04) *
      (1 - parts.things[at]!) *
      (1 - parts.hair[at]!)
    if (near < 0.01) continue
    const skin = skinAround[at]!
    const hairy = smoothStep(even[at]! / skin, 0.88, 0.5) * near
    // What is lifted keeps the strands that it has.
    const strand = clamp((light[at]! + 0.03) / (even[at]! + 0.03), 0.6, 1.5)
    const lifted = Math.max(0, skin * 0.9 - even[at]!) * pale * near * strand
    const plain = brightness([picture.red[at]!, picture.green[at]!, picture.blue[at]!])
    for (const [index, plane] of planesOf(picture).entries())
      plane[at] = clamp(mix(plane[at]!, plain * tint[index]!, hairy * grey * 0.85) + lifted * tint[index]!)
  }
}
