import { meanColour } from '@server/generator/found'
import { type Head, isBesideFace } from '@server/generator/hair/head'
import { type Colour, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, product, statisticsOf } from '@server/generator/pixels/values'
import { mix, smoothStep } from '@/platform/numbers'

/** Necklines lie around here, and down to `deep` below the chin the tips and buttons of collars. */
const isAtCollar = ({ across, down, chin }: Head, at: number, deep = 0.65): boolean =>
  Math.abs(across[at]!) < 0.5 && down[at]! < chin + deep

/** On a chest what shines belongs to the hair only as close as this: necklaces are as thin as locks. */
const onChest = 0.05
const isShining = ({ picture }: Head, at: number, around: Values[]): boolean =>
  planesOf(picture).reduce((sum, plane, channel) => sum + plane[at]! - around[channel]![at]!, 0) > 0

/**
 * Single hairs that lie apart on clothes or before the place: thin, and on the way from the colour around them to that of the
 * hair. `stuff` is all that is seen of one of the two.
 */
function strandsOn(head: Head, stuff: Values): Values {
  const {
    picture,
    face: { size },
    parts,
  } = head
  const { width, height } = picture
  const soft = (values: Values, reach: number) => blurred(values, width, height, size * reach)
  const planes = planesOf(picture)
  const hair = planes.map((plane) => statisticsOf(plane, parts.hair).mean)
  const share = soft(stuff, 0.045)
  const around = planes.map((plane) =>
    combine(soft(product(plane, stuff), 0.045), share, (sum, all) => sum / (all + 1e-4)),
  )
  const [near, close] = [soft(parts.hair, 0.18), soft(parts.hair, 0.04)]
  let [far, alike] = [1, 0]
  const found = stuff.map((value, at) => {
    if (value < 0.5 || share[at]! < 0.05) return 0
    let [way, length] = [0, 0]
    for (let channel = 0; channel < 3; channel++) {
      const usual = around[channel]![at]!
      way += (planes[channel]![at]! - usual) * (hair[channel]! - usual)
      length += (hair[channel]! - usual) ** 2
    }
    // The shade along the edge of a collar is on its way to dark hair, too, but not as far.
    const least = close[at]! < 0.003 && isAtCollar(head, at) ? 0.4 : 0.16
    if (close[at]! < onChest && isAtCollar(head, at, 1.3) && isShining(head, at, around)) return 0
    const isStrand = length > 0.02 && way > length * least
    if (near[at]! < 0.003) {
      far++
      if (isStrand) alike++
    }
    return isStrand && near[at]! > 0.003 ? 1 : 0
  })
  // Leaves, stripes and prints are full of such lines.
  return alike > far * 0.03 + size ** 2 * 0.001 ? found.fill(0) : found
}

/** 1 for all that goes with hanging hair: the hair, single hairs on the skin, and what is seen between two locks alone. */
export function hiddenByHair(head: Head): Values {
  const { picture, light, face, parts, across, down } = head
  const { width, height } = picture
  const soft = (values: Values, reach: number) => blurred(values, width, height, face.size * reach)
  const hole = hanging(head)
  const [around, beside] = [soft(hole, 0.25), soft(hole, 0.16)]
  const skin = parts.allSkin.map((value, at) => (value > 0.8 && !hole[at] && isBelowFace(head, at) ? 1 : 0))
  const onSkin = combine(soft(product(light, skin), 0.03), soft(skin, 0.03), (sum, share) => sum / (share + 1e-4))
  const hairs = soft(
    skin.map((value, at) => {
      if (around[at]! < 0.02) return 0
      // A dark lock on a neck is neither skin nor cloth.
      const isLock = parts.hair[at]! > 0.05 && Math.abs(across[at]!) < 0.5 && isBelowFace(head, at)
      return light[at]! < onSkin[at]! * (value ? 0.9 : isLock ? 0.6 : 0) ? 1 : 0
    }),
    0.01,
  )
  // Between the locks on both sides of a neck its own skin and neckline are seen.
  const isSeen = (at: number) =>
    isAtCollar(head, at) && parts.allSkin[at]! + parts.clothes[at]! > 0.7 && down[at]! > head.chin
  const all = hole.map((value, at) => {
    if (value || parts.face[at]! > 0.1 || parts.things[at]! > 0.1) return value
    return hairs[at]! > 0.15 || (beside[at]! > 0.75 && !isSeen(at)) ? 1 : 0
  })
  const free = (values: Values) => combine(values, all, (value, open) => (open ? 0 : value))
  const place = parts.clothes.map(
    (value, at) => 1 - Math.min(1, value + parts.allSkin[at]! + parts.face[at]! + parts.hair[at]! + parts.things[at]!),
  )
  const strands = soft(combine(strandsOn(head, free(parts.clothes)), strandsOn(head, free(place)), Math.max), 0.015)
  // Specks of cloth between locks would be left in the air.
  const near = soft(all, 0.05)
  // On neck and collar what is neither skin nor cloth beside a lock is the shade or the rest of one.
  const leastAround = (at: number) => (isAtCollar(head, at) && down[at]! > head.chin ? 0.12 : 0.8)
  return all.map((value, at) =>
    (near[at]! > leastAround(at) && parts.face[at]! + parts.things[at]! < 0.1 && !isSeen(at)) ||
    (strands[at]! > 0.05 && down[at]! > -0.4)
      ? 1
      : value,
  )
}

/** Neck and shoulders; a hand at the cheek is none of them. */
function isBelowFace(head: Head, at: number): boolean {
  const { parts, across, down, chin } = head
  const top = chin + (Math.abs(across[at]!) < 0.5 ? -0.25 : 0.05)
  return down[at]! > top && parts.face[at]! < 0.05 && !isBesideFace(head, at)
}

/** In shares of the face's size, and of the light on the neck. */
const collar = { out: 0.45, least: 0.01, light: 0.68 }
/** So much of the clothes is surely seen where there can be a collar, in squares of the face's size. */
const leastClothes = 0.05

/**
 * A collar between locks lies in their shade and passes for skin: the clothes would end beside it. It is what is dark below
 * the neck, down to the clothes or the end of the photo; the shade on a bare neck ends on lit skin.
 */
export function withCollar(head: Head, person: Values): Head {
  const { picture, light, face, parts, across, down, chin } = head
  const { width, height } = picture
  const isNeck = (at: number) => Math.abs(across[at]!) < collar.out && down[at]! > chin && parts.hair[at]! < 0.15
  const neck = parts.allSkin.map((value, at) =>
    value > 0.9 && parts.face[at]! < 0.1 && isNeck(at) && down[at]! < chin + 0.25 ? 1 : 0,
  )
  const least = face.size ** 2
  const seen = parts.clothes.reduce((sum, value) => sum + (value > 0.9 ? 1 : 0), 0)
  if (seen < least * leastClothes || !neck.includes(1)) return head
  const darkest = statisticsOf(light, neck).mean * collar.light
  const found: number[] = []
  for (let x = 0; x < width; x++) {
    let at = (height - 1) * width + x
    while (at >= width && isNeck(at) && parts.clothes[at]! > 0.5) at -= width
    for (; at >= 0 && isNeck(at) && person[at]! > 0.5 && light[at]! < darkest; at -= width) found.push(at)
  }
  if (found.length < least * collar.least) return head
  const [clothes, allSkin] = [parts.clothes.slice(), parts.allSkin.slice()]
  for (const at of found) [clothes[at], allSkin[at]] = [1, 0]
  return { ...head, parts: { ...parts, clothes, allSkin } }
}

/** Thin locks on clothes are taken for nothing at all: what is neither cloth nor skin there and looks like the hair. */
export function withLostLocks(head: Head, person: Values): Values {
  const {
    picture,
    face: { size },
    parts,
  } = head
  const { width, height } = picture
  const planes = planesOf(picture)
  const [hair, cloth] = [meanColour(picture, parts.hair), meanColour(picture, parts.clothes)]
  const awayFrom = (colour: Colour, at: number) =>
    planes.reduce((sum, plane, channel) => sum + (plane[at]! - colour[channel]!) ** 2, 0)
  const [near, close] = [0.2, 0.09].map((reach) => blurred(parts.hair, width, height, size * reach)) as [Values, Values]
  const usual = planes.map((plane) => blurred(plane, width, height, size * 0.06))
  // Buttons, and the nails of a hand at the chin, are neither dressed nor bare.
  const isNear = (at: number, least: number) => {
    if (isAtCollar(head, at, 1.3) && isShining(head, at, usual)) return close[at]! > onChest
    return (isAtCollar(head, at) ? close : near)[at]! > least
  }
  const isLoose = (at: number) => {
    if (close[at]! < 0.004 || person[at]! > 0.3) return false
    let [like, away] = [0, 0]
    for (let channel = 0; channel < 3; channel++) {
      like += (planes[channel]![at]! - hair[channel]!) * (usual[channel]![at]! - hair[channel]!)
      away += (usual[channel]![at]! - hair[channel]!) ** 2
    }
    // A third of the way from the wall's own colour to that of the hair.
    return away > 0.01 && like < away * 0.66
  }
  // Somebody, but neither dressed nor bare.
  const isWisp = (at: number) =>
    person[at]! > 0.08 && isNear(at, 0.002) && parts.clothes[at]! + parts.allSkin[at]! + parts.face[at]! < 0.05
  // Cloth has to look much more like hair than like itself.
  const isLikely = (at: number) => awayFrom(hair, at) < awayFrom(cloth, at) * mix(1, 0.2, parts.clothes[at]!)
  let [plain, alike] = [1, 0]
  for (let at = 0; at < person.length; at++) {
    if (parts.clothes[at]! < 0.9 || close[at]! > 0.004) continue
    plain++
    if (isLikely(at)) alike++
  }
  // Dark stripes and prints are its own.
  const isPrinted = alike > plain * 0.04
  return parts.hair.map((value, at) => {
    if (value < 0.5 && (isLoose(at) || isWisp(at))) return 0.6
    if (value > 0.9 || !isNear(at, 0.01) || parts.allSkin[at]! + parts.face[at]! > 0.3) return value
    if (isPrinted && parts.clothes[at]! > 0.5) return value
    return isLikely(at) ? Math.max(value, person[at]!) : value
  })
}

/** How much the light on clothes varies, in shares of their own. */
const [plain, structured] = [0.22, 0.4]

/** 1 for hair that a cut could take away, with its loose ends: a single hair that is left is continued as a thing of its own. */
function hanging(head: Head): Values {
  const {
    light,
    picture: { width, height },
    face: { size },
    parts,
    across,
    down,
    chin,
  } = head
  const worn = blurred(parts.things, width, height, size * 0.01)
  const { mean, spread } = statisticsOf(light, parts.clothes)
  // Hair leaves its shade on clothes; but seams, pockets and lapels are worth more than a clean rim.
  const shade = mix(0.05, 0.03, smoothStep(spread / (mean + 0.01), plain, structured))
  const [near, wide, shaded] = [0.025, 0.045, shade].map((reach) =>
    blurred(parts.hair, width, height, size * reach),
  ) as [Values, Values, Values]
  // Single strands show on a calm wall; of a room or of leaves no more than needed is worth losing.
  const fine = combine(light, blurred(light, width, height, size * 0.02), (one, other) => Math.abs(one - other))
  const rough = blurred(fine, width, height, size * 0.12).map((value) => smoothStep(value, 0.012, 0.03))
  return near.map((value, at) => {
    // Around ears hair stays: no cut moves it, and nothing else could be behind them.
    const free = down[at]! > chin - 0.1 ? 0 : mix(0.66, 0.22, smoothStep(down[at]!, 0.12, chin - 0.12))
    if (down[at]! < -0.55 || Math.abs(across[at]!) < free || worn[at]! > 0.1) return 0
    // A lock over the cheek hides what nobody can think up.
    if (parts.face[at]! > 0.5 && down[at]! < chin - 0.1) return 0
    const isEar = parts.allSkin[at]! > 0.5 && isBesideFace(head, at)
    if ((parts.face[at]! > 0.5 || isEar) && parts.hair[at]! < 0.5) return 0
    if (parts.clothes[at]! > 0.7 && !isAtCollar(head, at, 0.35) && shaded[at]! > 0.01) return 1
    // The shade of hair on a neck would stay as its outline.
    const isNeck =
      Math.max(parts.allSkin[at]! - 0.5, parts.hair[at]!) > 0.05 &&
      Math.abs(across[at]!) < 0.5 &&
      down[at]! > chin &&
      down[at]! < chin + 0.6
    if (isNeck) return value > 0.02 ? 1 : 0
    const isBody = parts.allSkin[at]! > 0.6 || parts.clothes[at]! > 0.7
    return (isBody && parts.hair[at]! < 0.15 ? value > 0.03 : value > 0.02 || wide[at]! > mix(0.004, 0.02, rough[at]!))
      ? 1
      : 0
  })
}
