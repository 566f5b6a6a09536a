import { turnOf } from '@server/generator/faces/study'
import { type Head, isBesideFace } from '@server/generator/hair/head'
import { blended } from '@server/generator/pixels/blend'
import { copyOf, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, product } from '@server/generator/pixels/values'
import { filledIn } from '@server/generator/repair/inpaint'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface BehindHair {
  /** The picture without the hair that hangs beside and below the face. */
  picture: Picture
  /** 1 where something had to be thought up. */
  hole: Values
}

/**
 * What hair hides is partly the place and partly shoulders. Each is continued from what is seen of itself, up to the line
 * that shoulders have: asked for both at once, the filler draws a jumper up to the ears or a wall through an arm.
 */
export async function behindHair(head: Head, person: Values): Promise<BehindHair> {
  const { picture, face, parts } = head
  const { width, height } = picture
  const hole = hanging(head)
  const seen = parts.hair.map((hair, at) => Math.max(parts.clothes[at]!, parts.allSkin[at]!) * (1 - hair))
  const body = shoulders(head, seen, hole)
  const [onPlace, onBody] = [new Float32Array(hole.length), new Float32Array(hole.length)]
  for (let at = 0; at < hole.length; at++) if (hole[at]) (body[at]! > 0.5 ? onBody : onPlace)[at] = 1
  // Both holes reach a little over the line between them.
  const edge = Math.max(1, face.size * 0.02)
  const wider = (values: Values) =>
    blurred(values, width, height, edge).map((value, at) => (hole[at] && value > 0.02 ? 1 : 0))
  // People, and hair above all, would go on in the place.
  const somebody = person.map((value, at) => Math.max(value, parts.hair[at]!, body[at]!))
  const place = await filledIn(picture, wider(onPlace), { avoid: somebody })
  const dressed = await continuedBody(head, place, wider(onBody))
  const line = blurred(body, width, height, Math.max(0.7, face.size * 0.006))
  const cover = line.map((value, at) => (hole[at] ? smoothStep(value, 0.2, 0.8) : 0))
  return { picture: blended(place, dressed, cover), hole }
}

/** Bare skin goes on evenly, as necks do; clothes go on with their folds and patterns, seen alone. */
async function continuedBody(
  { picture, face: { size }, parts, across }: Head,
  place: Picture,
  hole: Values,
): Promise<Picture> {
  const { width, height } = picture
  const known = (values: Values) =>
    values.map((value, at) => (hole[at] || parts.hair[at]! > 0.05 ? 0 : smoothStep(value, 0.7, 1)))
  const [skin, cloth] = [
    known(combine(parts.allSkin, parts.face, (all, face) => all * (1 - face))),
    known(parts.clothes),
  ]
  const near = (values: Values, reach: number) => blurred(values, width, height, size * reach)
  const evenly = (known: Values) => {
    const reaches = [0.1, 0.25, 0.5]
    const weights = reaches.map((reach) => near(known, reach))
    return mapPlanes(copyOf(place), (plane) => {
      const lit = reaches.map((reach) => near(product(plane, known), reach))
      return plane.map((value, at) => {
        if (!hole[at]) return value
        let [sum, weight] = [0, 1e-7]
        for (let index = 0; index < reaches.length; index++) {
          // What is near counts for more.
          const share = 0.05 ** index
          sum += lit[index]![at]! * share
          weight += weights[index]![at]! * share
        }
        return sum / weight
      })
    })
  }
  // What a shoulder wears is seen below the hair rather than beside it, at the neck.
  const lower = Math.round(size * 0.2) * width
  const [bare, clothes] = [near(skin, 0.2), near(cloth, 0.2)]
  const isSkin = bare.map((_, at) => {
    const from = Math.abs(across[at]!) < 0.42 ? at : Math.min(at + lower, bare.length - width + (at % width))
    return smoothStep((bare[from]! + 1e-5) / (bare[from]! + clothes[from]! + 2e-5), 0.35, 0.6)
  })
  const strange = cloth.map((value) => (value > 0.5 ? 0 : 1))
  // A strip of cloth shows no folds that could go on.
  const isStrip = cloth.reduce((sum, value) => sum + value, 0) < size ** 2 * 0.4
  const dressed = isStrip ? evenly(cloth) : await filledIn(place, hole, { avoid: strange })
  return blended(dressed, evenly(skin), isSkin)
}

/** Hair that a cut could take away, with its loose ends: a single hair that is left is continued as a thing of its own. */
function hanging({ picture: { width, height }, face: { size }, parts, across, down, chin }: Head): Values {
  const [near, wide] = [0.045, 0.11].map((reach) => blurred(parts.hair, width, height, size * reach)) as [
    Values,
    Values,
  ]
  return near.map((value, at) => {
    // Around ears hair stays: no cut moves it, and nothing else could be behind them.
    const free = down[at]! > chin - 0.1 ? 0 : mix(0.66, 0.5, smoothStep(down[at]!, 0.15, chin - 0.1))
    if (down[at]! < -0.55 || Math.abs(across[at]!) < free) return 0
    const isEar = parts.allSkin[at]! > 0.5 && isBesideFace(across[at]!, down[at]!)
    if ((parts.face[at]! > 0.5 || isEar) && parts.hair[at]! < 0.5) return 0
    // Ears, neck and clothes are worth keeping up to the hair.
    const isBody = parts.allSkin[at]! > 0.6 || parts.clothes[at]! > 0.7
    return (isBody && parts.hair[at]! < 0.15 ? value > 0.1 : value > 0.02 || wide[at]! > 0.02) ? 1 : 0
  })
}

/** How far from the neck and how far below the chin shoulders usually are, in shares of the face's size. */
const neck = { out: 0.26, below: 0.22 }
const usualShoulder = [neck, { out: 0.95, below: 0.55 }, { out: 1.15, below: 0.8 }, { out: 1.25, below: 3 }]

/** 1 inside of neck and shoulders: where the photo shows their line it holds, and between its ends and the neck runs a slope. */
function shoulders(
  { picture: { width, height }, face, parts, at: placeAt, chin: chinDown }: Head,
  seen: Values,
  hole: Values,
): Values {
  const { size, chin } = face
  // A head leans on its neck.
  const middle = placeAt(0, chinDown + 0.2).x
  const body = new Float32Array(seen.length)
  const tops = Array.from({ length: width }, (_, x) => {
    // Above the chin only cloth is a shoulder; skin is a hand.
    const isBody = (y: number, at: number) => (y < chin.y + 0.1 * size ? parts.clothes[at]! : seen[at]!) > 0.6
    let y = Math.max(0, Math.round(chin.y - 0.35 * size))
    while (y < height && (hole[y * width + x] || !isBody(y, y * width + x))) y++
    const above = Math.round(y - size * 0.05) * width + x
    let lowest = height - 1
    while (lowest > 0 && !hole[lowest * width + x]) lowest--
    const under = Math.round(lowest + size * 0.03) * width + x
    return {
      y,
      isLine: y < height && above >= 0 && !hole[above] && seen[above]! < 0.3,
      // Nobody's shoulder hangs above the open place.
      isFree: lowest > 0 && under < hole.length && !hole[under] && seen[under]! < 0.4,
    }
  })
  const free = blurred(
    Float32Array.from(tops, ({ isFree }) => (isFree ? 1 : 0)),
    width,
    1,
    size * 0.08,
  )
  for (const side of [-1, 1]) {
    const points = [{ ...neck }]
    for (let out = 0.45; out < 1.9; out += 0.04) {
      const top = tops[Math.round(middle + side * out * size)]
      const below = top ? (top.y - chin.y) / size : 0
      if (top?.isLine && below < 1.3) points.push({ out, below })
    }
    // Towards the neck shoulders only rise; what lies lower is a gap beside the hair.
    for (let index = points.length - 2; index >= 0; index--)
      points[index]!.below = Math.min(points[index]!.below, points[index + 1]!.below)
    const last = points.at(-1)!
    // Beyond the last place that shows it, a shoulder goes over into an arm.
    const rest = usualShoulder.filter(({ out }) => out > last.out + 0.1)
    const line = [...points, ...rest.map(({ out, below }) => ({ out, below: Math.max(below, last.below + 0.1) }))]
    for (let x = Math.round(middle); x >= 0 && x < width; x += side) {
      const out = Math.abs(x - middle) / size
      if (out > neck.out * 0.8 && free[x]! > 0.5) continue
      const next = line.findIndex((point) => point.out >= out)
      const [one, other] = next > 0 ? [line[next - 1]!, line[next]!] : [line.at(next)!, line.at(next)!]
      const share = clamp((out - one.out) / Math.max(0.01, other.out - one.out))
      const below = next === 0 ? neck.below : mix(one.below, other.below, share)
      const from = Math.min(tops[x]!.y, chin.y + below * size)
      for (let y = Math.max(0, Math.round(from)); y < height; y++) body[y * width + x] = 1
    }
  }
  // The neck leans with the head, and the chin of a turned one stands beside it.
  const lean = face.down.x / Math.max(0.4, face.down.y)
  const aside = turnOf(face) * size * 0.5
  for (let y = Math.max(0, Math.round(chin.y - 0.15 * size)); y < Math.min(height, chin.y + 0.3 * size); y++) {
    const axis = chin.x + (y - chin.y) * lean - aside
    const last = Math.min(width - 1, axis + neck.out * size)
    for (let x = Math.max(0, Math.round(axis - neck.out * size)); x <= last; x++) body[y * width + x] = 1
  }
  return body.map((value, at) => (hole[at] ? value : seen[at]! > 0.5 && !parts.face[at] ? 1 : 0))
}
