import { turnOf } from '@server/generator/faces/study'
import { type Head, isBesideFace } from '@server/generator/hair/head'
import { blended } from '@server/generator/pixels/blend'
import { copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { grain } from '@server/generator/pixels/random'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, product, statisticsOf } from '@server/generator/pixels/values'
import { filledIn } from '@server/generator/repair/inpaint'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface BehindHair {
  /** The picture without the hair that hangs beside and below the face. */
  picture: Picture
  /** How much of each pixel had to be thought up. */
  hole: Values
}

/**
 * What hair hides is partly the place, partly clothes and partly skin. Each is continued from what is seen of itself, up to
 * the line that shoulders have: asked for all at once, the filler draws a jumper up to the ears or a wall through an arm.
 */
export async function behindHair(known: Head, person: Values): Promise<BehindHair> {
  const { head: dressed, neckline } = withCollar(known, person)
  const head = { ...dressed, parts: { ...dressed.parts, hair: withLostLocks(dressed, person) } }
  const { picture, face, parts } = head
  const { width, height } = picture
  const { size } = face
  const hole = hanging(head)
  const body = bodyBehind(head, hole)
  const isBody = (at: number) => body[at]! > 0.5
  const part = (counts: (at: number) => boolean) => hole.map((value, at) => (value && counts(at) ? 1 : 0))
  // Both holes reach a little over the line between them.
  const wider = (values: Values) =>
    blurred(values, width, height, Math.max(1, size * 0.02)).map((value, at) => (hole[at] && value > 0.02 ? 1 : 0))
  const hair = (at: number) => parts.hair[at]! > 0.05

  // People, and hair above all, would go on in the place.
  const somebody = person.map((value, at) => Math.max(value, parts.hair[at]!, body[at]!))
  const onPlace = wider(part((at) => !isBody(at)))
  const place = seamless(picture, await filledIn(picture, onPlace, { avoid: somebody }), {
    hole: onPlace,
    known: somebody.map((value, at) => (hole[at] || value > 0.05 ? 0 : 1)),
    reach: size * 0.05,
  })

  const onBody = wider(part(isBody))
  const cloth = parts.clothes.map((value, at) => (hole[at] || hair(at) ? 0 : smoothStep(value, 0.8, 1)))
  const skin = bareBody(head, hole)
  const clothed = await continuedCloth(head, place, onBody, cloth)
  const bare = continuedSkin(head, skin, body)
  // Necklines and straps go on to where they are seen again.
  const [isSkin] = spanned(
    [skin],
    skin.map((value, at) => Math.max(value, cloth[at]!)),
    width,
    height,
  )
  const seam = blurred(
    isSkin!.map((value, at) => (value > 0.5 && head.down[at]! < neckline(head.across[at]!) ? 1 : 0)),
    width,
    height,
    Math.max(0.7, size * 0.008),
  )
  const wholeBody = blended(clothed, bare, seam)
  const line = blurred(body, width, height, Math.max(0.7, size * 0.007))
  const thought = blended(
    place,
    wholeBody,
    line.map((value, at) => (hole[at] ? smoothStep(value, 0.2, 0.8) : 0)),
  )
  // Around the hair the photo itself goes over into it.
  const soft = blurred(hole, width, height, size * 0.02)
  return { picture: thought, hole: hole.map((value, at) => value * smoothStep(soft[at]!, 0.5, 0.97)) }
}

/** In shares of the face's size, and of the light on the neck. */
const collar = { out: 0.45, least: 0.01, light: 0.68 }
/** So much of the clothes is surely seen where there can be a collar, in squares of the face's size. */
const leastClothes = 0.05

/**
 * A collar between locks lies in their shade and passes for skin: the clothes would end beside it. It is what is dark below
 * the neck, down to the clothes or the end of the photo; the shade on a bare neck ends on lit skin.
 * `neckline` tells how far down skin can be seen.
 */
export function withCollar(head: Head, person: Values): { head: Head; neckline: (across: number) => number } {
  const { picture, light, face, parts, across, down, chin } = head
  const { width, height } = picture
  const isNeck = (at: number) => Math.abs(across[at]!) < collar.out && down[at]! > chin && parts.hair[at]! < 0.15
  const neck = parts.allSkin.map((value, at) =>
    value > 0.9 && parts.face[at]! < 0.1 && isNeck(at) && down[at]! < chin + 0.25 ? 1 : 0,
  )
  const open = () => Number.POSITIVE_INFINITY
  const least = face.size ** 2
  const seen = parts.clothes.reduce((sum, value) => sum + (value > 0.9 ? 1 : 0), 0)
  if (seen < least * leastClothes || !neck.includes(1)) return { head, neckline: open }
  const darkest = statisticsOf(light, neck).mean * collar.light
  const found: number[] = []
  const tops: number[] = []
  for (let x = 0; x < width; x++) {
    let at = (height - 1) * width + x
    while (at >= width && isNeck(at) && parts.clothes[at]! > 0.5) at -= width
    for (; at >= 0 && isNeck(at) && person[at]! > 0.5 && light[at]! < darkest; at -= width) found.push(at)
    if (found.at(-1) === at + width) tops.push(at + width)
  }
  if (found.length < least * collar.least) return { head, neckline: open }
  const [clothes, allSkin] = [parts.clothes.slice(), parts.allSkin.slice()]
  for (const at of found) [clothes[at], allSkin[at]] = [1, 0]
  // Collars lie lowest in front and rise around the neck.
  const lowest = tops.map((at) => down[at]!).sort((one, other) => one - other)[tops.length >> 1]!
  const middle = tops.reduce((sum, at) => sum + across[at]!, 0) / tops.length
  return {
    head: { ...head, parts: { ...parts, clothes, allSkin } },
    neckline: (beside) => lowest - 0.8 * (beside - middle) ** 2,
  }
}

/** Thin locks on clothes are taken for nothing at all: what is neither cloth nor skin there and looks like the hair. */
function withLostLocks({ picture, face: { size }, parts }: Head, person: Values): Values {
  const { width, height } = picture
  const planes = planesOf(picture)
  const colourOf = (mask: Values) => {
    const total = mask.reduce((sum, value) => sum + value, 1e-6)
    return planes.map((plane) => plane.reduce((sum, value, at) => sum + value * mask[at]!, 0) / total)
  }
  const [hair, cloth] = [colourOf(parts.hair), colourOf(parts.clothes)]
  const awayFrom = (colour: number[], at: number) =>
    planes.reduce((sum, plane, channel) => sum + (plane[at]! - colour[channel]!) ** 2, 0)
  const near = blurred(parts.hair, width, height, size * 0.2)
  return parts.hair.map((value, at) => {
    if (value > 0.9 || near[at]! < 0.01 || parts.allSkin[at]! + parts.face[at]! > 0.3) return value
    // Cloth has to look much more like hair than like itself.
    const likely = awayFrom(hair, at) < awayFrom(cloth, at) * mix(1, 0.2, parts.clothes[at]!)
    return likely ? Math.max(value, person[at]!) : value
  })
}

/** Fills are a little too dark or too warm at times: what they differ by where they meet the photo is taken out of them. */
function seamless(
  picture: Picture,
  made: Picture,
  { hole, known, reach }: { hole: Values; known: Values; reach: number },
): Picture {
  const { width, height } = picture
  const near = (values: Values) => blurred(values, width, height, reach)
  const [inner, outer] = [near(hole), near(known)]
  const edge = hole.map((value, at) => (value && outer[at]! > 0.15 && inner[at]! > 0.15 ? 1 : 0))
  if (!edge.includes(1)) return made
  const [olds, news] = [planesOf(picture), planesOf(made)]
  const steps = olds.map((old, channel) => {
    const [outside, inside] = [near(product(old, known)), near(product(news[channel]!, hole))]
    return edge.map((value, at) =>
      value ? clamp(outside[at]! / outer[at]! - inside[at]! / inner[at]!, -0.12, 0.12) : 0,
    )
  })
  const change = spanned(steps, edge, width, height)
  const planes = news.map((plane, channel) =>
    plane.map((value, at) => (hole[at] ? clamp(value + change[channel]![at]!) : value)),
  )
  return { ...made, red: planes[0]!, green: planes[1]!, blue: planes[2]! }
}

/** Skin of neck and shoulders that surely is seen; hands before them and the face have a light of their own. */
function bareBody(head: Head, hole: Values): Values {
  const { parts, down, chin } = head
  const { width, height } = head.picture
  const near = blurred(parts.hair, width, height, head.face.size * 0.015)
  return parts.allSkin.map((value, at) =>
    hole[at] || near[at]! > 0.03 || parts.face[at]! > 0.1 || down[at]! < chin - 0.02 || isBesideFace(head, at)
      ? 0
      : smoothStep(value, 0.8, 1),
  )
}

/** Skin is even, but round: towards its outline it turns away from the light. It has the photo's own grain. */
function continuedSkin({ picture, light, face: { size } }: Head, skin: Values, body: Values): Picture {
  const { width, height } = picture
  // The shade right under hair went with it.
  const { mean } = statisticsOf(light, skin)
  const lit = skin.map((value, at) => value * smoothStep(light[at]!, mean * 0.6, mean * 0.85))
  const planes = spanned(planesOf(picture), lit, width, height)
  const inner = blurred(body, width, height, size * 0.05)
  const shade = inner.map((value) => mix(0.8, 1, smoothStep(value, 0.45, 0.98)))
  const texture = [1, size * 0.012].map((coarse) => {
    const even = blurred(light, width, height, coarse * 1.5)
    const { spread } = statisticsOf(
      light.map((value, at) => value - even[at]!),
      lit,
    )
    const noise = blurred(grain(width, height, 5), width, height, coarse - 1)
    return product(noise, new Float32Array(noise.length).fill(Math.min(0.012, spread) * 0.8))
  })
  return mapPlanes({ ...picture, red: planes[0]!, green: planes[1]!, blue: planes[2]! }, (plane) =>
    plane.map((value, at) => clamp(value * shade[at]! + texture[0]![at]! + texture[1]![at]!)),
  )
}

/** Clothes go on with their folds and patterns, seen alone. */
async function continuedCloth({ face: { size } }: Head, place: Picture, hole: Values, cloth: Values): Promise<Picture> {
  const { width, height } = place
  const amount = cloth.reduce((sum, value) => sum + value, 0)
  if (!amount) return place
  // A strip of cloth shows no folds that could go on.
  if (amount < size ** 2 * 0.4) {
    const planes = spanned(planesOf(place), cloth, width, height)
    return { ...copyOf(place), red: planes[0]!, green: planes[1]!, blue: planes[2]! }
  }
  const strange = cloth.map((value) => (value > 0.5 ? 0 : 1))
  return seamless(place, await filledIn(place, hole, { avoid: strange }), { hole, known: cloth, reach: size * 0.05 })
}

/** 1 for hair that a cut could take away, with its loose ends: a single hair that is left is continued as a thing of its own. */
function hanging(head: Head): Values {
  const {
    picture: { width, height },
    face: { size },
    parts,
    across,
    down,
    chin,
  } = head
  const [near, wide] = [0.045, 0.11].map((reach) => blurred(parts.hair, width, height, size * reach)) as [
    Values,
    Values,
  ]
  return near.map((value, at) => {
    // Around ears hair stays: no cut moves it, and nothing else could be behind them.
    const free = down[at]! > chin - 0.1 ? 0 : mix(0.66, 0.22, smoothStep(down[at]!, 0.12, chin - 0.12))
    if (down[at]! < -0.55 || Math.abs(across[at]!) < free) return 0
    // A lock over the cheek hides what nobody can think up.
    if (parts.face[at]! > 0.5 && down[at]! < chin - 0.1) return 0
    const isEar = parts.allSkin[at]! > 0.5 && isBesideFace(head, at)
    if ((parts.face[at]! > 0.5 || isEar) && parts.hair[at]! < 0.5) return 0
    // Ears, neck and clothes are worth keeping up to the hair.
    const isBody = parts.allSkin[at]! > 0.6 || parts.clothes[at]! > 0.7
    return (isBody && parts.hair[at]! < 0.15 ? value > 0.03 : value > 0.02 || wide[at]! > 0.02) ? 1 : 0
  })
}

/** In shares of the face's size: half a neck, where it leaves the head, and the end of a shoulder that nothing shows. */
const neck = { out: 0.33, below: 0.02 }
const shoulder = { out: 1.08, below: 0.72 }

/** 1 for neck, shoulders and what is below them, as the photo shows them or, behind the hair, as they go on. */
function bodyBehind(
  { picture: { width, height }, face, parts, at: placeAt, chin: chinDown }: Head,
  hole: Values,
): Values {
  const { size, chin } = face
  const seen = parts.hair.map((hair, at) => Math.max(parts.clothes[at]!, parts.allSkin[at]!) * (1 - hair))
  // A head leans on its neck, and the chin of a turned one stands beside it.
  const middle = placeAt(0, chinDown + 0.2).x - turnOf(face) * size * 0.5
  const sides = [-1, 1].map((side) => lineSeen(side))
  const free = freeBelow(seen, hole, width, height, size)
  const body = new Float32Array(hole.length)
  for (const [index, side] of [-1, 1].entries()) {
    // Shoulders are alike: what one side hides, the other may show.
    const own = sides[index]!
    const points = own.length ? own : sides[1 - index]!
    const first = points[0] ?? shoulder
    for (let x = Math.round(middle); x >= 0 && x < width; x += side) {
      const out = Math.abs(x - middle) / size
      const isFree = free[x]! > 0.5
      if (isFree && out > neck.out + 0.1) continue
      const from = chin.y + size * heightAt(out, first, points)
      // Of somebody who turns away only the neck is sure.
      const until = isFree ? Math.min(height, chin.y + 0.3 * size) : height
      for (let y = Math.max(0, Math.round(from)); y < until; y++) body[y * width + x] = 1
    }
  }
  // Where the outline comes out from behind the hair it is met; only further in the usual shape counts.
  const near = blurred(hole, width, height, size * 0.03)
  const known = near.map((value, at) => (value > 0.03 || parts.face[at]! > 0.05 ? 0 : 1))
  const [goingOn] = spanned([seen], known, width, height)
  const [beside, usual] = [blurred(known, width, height, size * 0.1), blurred(body, width, height, size * 0.05)]
  return hole.map((value, at) => {
    if (!value) return seen[at]! > 0.5 && !parts.face[at] ? 1 : 0
    return mix(usual[at]!, goingOn![at]!, smoothStep(beside[at]!, 0.01, 0.2)) > 0.5 ? 1 : 0
  })

  /** Places of a shoulder's line that no hair hides, from the neck outwards. */
  function lineSeen(side: number) {
    const points: (typeof neck)[] = []
    for (let out = 0.5; out < 1.7; out += 0.03) {
      const x = Math.round(middle + side * out * size)
      if (x < 0 || x >= width) break
      // Above the chin only cloth is a shoulder; skin is a hand.
      const isBody = (y: number) =>
        (y < chin.y + 0.1 * size ? parts.clothes[y * width + x]! : seen[y * width + x]!) > 0.6 && !hole[y * width + x]
      let y = Math.max(0, Math.round(chin.y - 0.2 * size))
      while (y < height && !isBody(y)) y++
      const above = (y - Math.round(size * 0.05)) * width + x
      const below = (y - chin.y) / size
      if (y < height && above >= 0 && !hole[above] && seen[above]! < 0.3 && below < 1.3) points.push({ out, below })
    }
    // Towards the neck shoulders only rise; what lies lower is a gap beside the hair.
    for (let index = points.length - 2; index >= 0; index--)
      points[index]!.below = Math.min(points[index]!.below, points[index + 1]!.below)
    return points
  }
}

/** Nobody's shoulder hangs above the open place: 1 for columns that show it below the hair. */
function freeBelow(seen: Values, hole: Values, width: number, height: number, size: number): Values {
  const free = new Float32Array(width)
  for (let x = 0; x < width; x++) {
    let y = height - 1
    while (y > 0 && !hole[y * width + x]) y--
    const under = (y + Math.round(size * 0.03)) * width + x
    if (y > 0 && under < hole.length && seen[under]! < 0.4) free[x] = 1
  }
  return blurred(free, width, 1, size * 0.05)
}

/** From the neck the line falls steeply, then runs out to the shoulder, and down over an arm. */
function heightAt(out: number, first: typeof neck, points: (typeof neck)[]): number {
  if (out < neck.out) return neck.below - 0.35
  if (out < first.out)
    return mix(neck.below, first.below, ((out - neck.out) / Math.max(0.05, first.out - neck.out)) ** 0.45)
  const next = points.findIndex((point) => point.out >= out)
  if (next > 0) {
    const [one, other] = [points[next - 1]!, points[next]!]
    return mix(one.below, other.below, (out - one.out) / (other.out - one.out))
  }
  const last = points.at(-1) ?? first
  const round = clamp((out - Math.max(last.out, shoulder.out)) / 0.25)
  return out < shoulder.out
    ? last.below + 0.25 * (out - last.out)
    : last.below + 0.25 * Math.max(0, shoulder.out - last.out) + (round < 1 ? 0.5 * (1 - Math.sqrt(1 - round ** 2)) : 4)
}
