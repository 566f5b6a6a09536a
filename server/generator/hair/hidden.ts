import { type Head, isBesideFace } from '@server/generator/hair/head'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { filledHoles } from '@/engine/vision/trained/pieces'
import { mix, smoothStep } from '@/platform/numbers'

/** Gaps between locks are smaller than this, in squares of the face's size: what is seen through them would be left in the air. */
const gaps = 0.03

/** How much the light on clothes varies, in shares of their own. */
const [plain, structured] = [0.22, 0.4]

/** 1 for all that goes with hanging hair: the hair, what is seen between its locks, and its shade on clothes. */
export function hiddenByHair(head: Head): Values {
  const {
    picture: { width, height },
    light,
    face: { size },
    parts,
    across,
    down,
    chin,
  } = head
  const soft = (values: Values, reach: number) => blurred(values, width, height, size * reach)
  // Tips and shades of hair lie on clothes around it; but seams, pockets and lapels are worth more than a clean rim.
  const { mean, spread } = statisticsOf(light, parts.clothes)
  const shade = mix(0.07, 0.03, smoothStep(spread / (mean + 0.01), plain, structured))
  const [near, wide, shaded] = [0.015, 0.1, shade].map((reach) => soft(parts.hair, reach)) as [Values, Values, Values]
  // Single strands show on a calm wall; of a room or of leaves no more than needed is worth losing.
  const fine = combine(light, soft(light, 0.02), (one, other) => Math.abs(one - other))
  const rough = soft(fine, 0.12).map((value) => smoothStep(value, 0.012, 0.03))
  // On shoulders the tips of locks pass for things.
  const isWorn = (at: number) => parts.things[at]! > 0.5 && (down[at]! < chin || Math.abs(across[at]!) < 0.5)
  const isHeld = (at: number) => {
    // Around ears hair stays: no cut moves it, and nothing else could be behind them.
    const free = down[at]! > chin - 0.1 ? 0 : mix(0.66, 0.22, smoothStep(down[at]!, 0.12, chin - 0.12))
    if (down[at]! < -0.55 || Math.abs(across[at]!) < free || isWorn(at)) return true
    // A lock over the cheek hides what nobody can think up.
    if (parts.face[at]! > 0.5 && down[at]! < chin - 0.1) return true
    const isEar = parts.allSkin[at]! > 0.5 && isBesideFace(head, at)
    return (parts.face[at]! > 0.5 || isEar) && parts.hair[at]! < 0.5
  }
  const below = (stuff: Values) =>
    stuff.map((value, at) => (parts.hair[at]! < 0.1 && parts.face[at]! < 0.05 && down[at]! > chin ? value : 0))
  const place = combine(parts.clothes, parts.allSkin, (cloth, skin) => (cloth + skin < 0.1 ? 1 : 0))
  const bare = below(parts.allSkin)
  const loose = soft(
    merged(...[parts.clothes, parts.allSkin, place].map((stuff) => strandsOn(head, below(stuff)))),
    0.008,
  )
  const inside = Uint8Array.from(near, (value, at) => {
    const isPlace = parts.clothes[at]! + parts.allSkin[at]! < 0.3
    return value > 0.04 ||
      loose[at]! > 0.15 ||
      (Math.max(parts.clothes[at]!, bare[at]!) > 0.5 && shaded[at]! > 0.015) ||
      (isPlace && wide[at]! > mix(0.004, 0.04, rough[at]!))
      ? 1
      : 0
  })
  const closed = filledHoles(inside, width, height, gaps * size ** 2)
  // In the corners between locks hardly anything is seen without a hair on it.
  const around = soft(Float32Array.from(closed), 0.06)
  return around.map((value, at) => ((closed[at] || value > 0.45) && !isHeld(at) ? 1 : 0))
}

/** Single hairs lie so near to the others, and go so far from the colour around them to that of the hair. */
const strands = { near: 0.15, least: 0.35 }
/** Prints and stripes are full of such lines. */
const mostAlike = 0.03

/** 1 for single hairs that lie apart on skin or clothes; `stuff` is all that is seen of one of the two. */
function strandsOn({ picture, face: { size }, parts }: Head, stuff: Values): Values {
  const { width, height } = picture
  const soft = (values: Values, reach: number) => blurred(values, width, height, size * reach)
  const planes = planesOf(picture)
  const hair = planes.map((plane) => statisticsOf(plane, parts.hair).mean)
  const share = soft(stuff, 0.045)
  const around = planes.map((plane) =>
    combine(soft(product(plane, stuff), 0.045), share, (sum, all) => sum / (all + 1e-4)),
  )
  const near = soft(parts.hair, strands.near)
  let [far, alike] = [1, 0]
  const found = stuff.map((value, at) => {
    if (value < 0.5 || share[at]! < 0.3) return 0
    let [way, length] = [0, 0]
    for (const [channel, plane] of planes.entries()) {
      const usual = around[channel]![at]!
      way += (plane[at]! - usual) * (hair[channel]! - usual)
      length += (hair[channel]! - usual) ** 2
    }
    const isStrand = length > 0.02 && way > length * strands.least
    if (near[at]! < 0.003) {
      far++
      if (isStrand) alike++
    }
    return isStrand && near[at]! > 0.003 ? 1 : 0
  })
  return alike > far * mostAlike ? found.fill(0) : found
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
