import { type Head, isBesideFace } from '@server/generator/hair/head'
import { middleOf, necklineSeen } from '@server/generator/hair/shoulders'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, sumOf } from '@/platform/numbers'

interface Hidden {
  /** What hair hides, and the part of it that belongs to the body. */
  hole: Values
  onBody: Values
  /** The height of the body's outline in each column. */
  outline: Values
}

export interface Sketch {
  picture: Picture
  /** 1 for what is drawn and need not be thought up. */
  drawn: Values
  /** The colours of skin and clothes, also where hair hides them, and those of the clothes alone. */
  worn: Values[]
  dress: Values[]
  /** Where there can be nothing but clothes, by all that is seen around. */
  isCloth: Values
}

/** How thick the outline is drawn, and how far a neck reaches to both sides and down, in shares of the face's size. */
const thick = 0.035
const neck = { out: 0.36, below: 0.15 }

/** A collar stands close to the neck; a neckline that lies lower than this is wider, the lower the more, to a limit. */
const wideNeckline = { below: 0.28, most: 0.12, wider: 1.6 }

/** No neckline is wider than this on both sides, and what counts for shoulders lies so near below their line. */
const [beyondNeck, deep] = [0.45, 0.3]
/** Shoulders are dressed if less than this share of what is seen on them is bare. */
const mostBare = 0.1
/** Seams, pockets and collars change the light on clothes by more than this share of it: they go on in their own way. */
const mostSeams = 0.2
/** One cloth is as warm everywhere but for so much of its light. */
const mostMixed = 0.06
/** Where no neckline is seen, so much of skin and clothes around has to be cloth. */
const mostlyCloth = 0.7

/** One body in front of the camera, and what is seen of it. */
interface Shown {
  middle: number
  size: number
  outline: Values
  isBare: (at: number) => boolean
  isDressed: (at: number) => boolean
}

interface Around {
  isDressed: (at: number) => boolean
  isBare: (at: number) => boolean
  /** Clothes and skin in their own light: in the shade of the hair both are darker than behind it. */
  cloth: Values
  skin: Values
  /** Whether the clothes are of one plain cloth, and whether they leave nothing of the shoulders bare. */
  isPlain: boolean
  isClosed: boolean
}

/** What is seen of a body around the hair. */
export function seenAround(head: Head, { hole, onBody, outline }: Hidden): Around {
  const { picture, light, face, parts, down, chin } = head
  const { width, height } = picture
  const { size } = face
  const middle = Math.round(middleOf(face))
  const soft = (values: Values, reach: number) => blurred(values, width, height, size * reach)
  const isDressed = (at: number) => !hole[at] && parts.clothes[at]! > 0.9
  const isBare = (at: number) =>
    !hole[at] && parts.allSkin[at]! > 0.9 && parts.face[at]! < 0.1 && down[at]! > chin - 0.02 && !isBesideFace(head, at)
  const near = soft(parts.hair, 0.025)
  const lit = (isSeen: (at: number) => boolean) => near.map((value, at) => (value < 0.05 && isSeen(at) ? 1 : 0))
  const [cloth, skin] = [lit(isDressed), lit(isBare)]
  // Where skin shows beside the hair nobody knows what clothes leave bare.
  const beside = soft(onBody, 0.05)
  const onShoulders = (stuff: Values) =>
    sumOf(
      stuff.map((value, at) => {
        const isHigh = Math.floor(at / width) < outline[at % width]! + deep * size
        return beside[at]! > 0.03 && Math.abs((at % width) - middle) > neck.out * size && isHigh ? value : 0
      }),
    )
  const [dressed, bare] = [onShoulders(cloth), onShoulders(skin)]
  const around = combine(cloth, soft(onBody, 0.15), (value, near) => (near > 0.02 ? value : 0))
  const seams = combine(light, soft(light, 0.05), (value, even) => Math.abs(value - even))
  const isRich = statisticsOf(seams, around).mean > mostSeams * statisticsOf(light, around).mean
  const [red, green, blue] = planesOf(picture).map((plane) => soft(plane, 0.02)) as [Values, Values, Values]
  const warmth = red.map((value, at) => (value - blue[at]!) / (value + green[at]! + blue[at]! + 0.15))
  const isMixed = statisticsOf(warmth, around).spread > mostMixed
  const isClosed = bare < mostBare * (bare + dressed)
  return { isDressed, isBare, cloth, skin, isPlain: !isRich && !isMixed, isClosed }
}

/** The colours of some stuff, also where nothing is seen of it. */
export function goingOn(picture: Picture, size: number, stuff: Values): Values[] {
  const { width, height } = picture
  const soft = (values: Values) => blurred(values, width, height, size * 0.02)
  const share = soft(stuff)
  const even = planesOf(picture).map((plane) =>
    combine(soft(product(plane, stuff)), share, (sum, all) => sum / (all + 1e-5)),
  )
  return spanned(even, stuff, width, height)
}

/**
 * The outline of a body behind the hair, in the colours of what is seen next to it. The rest can be thought up inside of it,
 * but nobody would guess where a body ends.
 */
export function sketched(head: Head, place: Picture, { hole, onBody, outline }: Hidden): Sketch {
  const { picture, face } = head
  const { width, height } = picture
  const { size } = face
  const middle = Math.round(middleOf(face))
  const { isDressed, isBare, cloth, skin, ...around } = seenAround(head, { hole, onBody, outline })
  const isKnown = around.isPlain && around.isClosed
  const seen = merged(cloth, skin)
  const coloursOf = (stuff: Values) => goingOn(picture, size, stuff)
  const [dress, worn] = [coloursOf(cloth), coloursOf(seen)]
  const flesh = skin.includes(1) ? coloursOf(skin) : worn

  const outOf = (at: number) => Math.abs((at % width) - middle) / size
  // Clothes go on from the neckline, as far as it is seen, in a bow up to where it meets the shoulder.
  const edge = necklineSeen(head, hole).at(-1)
  const { below: closed, most, wider } = wideNeckline
  const collar = neck.out + wider * clamp((edge?.below ?? 0) - closed, 0, most)
  const topAt = (at: number) => {
    const x = at % width
    if (outOf(at) >= collar) return outline[x]!
    if (!edge || outOf(at) < edge.out) return height
    const foot = outline[clamp(Math.round(middle + Math.sign(x - middle) * collar * size), 0, width - 1)]!
    const way = (outOf(at) - edge.out) / (collar - edge.out)
    return mix(face.chin.y + edge.below * size, foot, way ** 2)
  }
  const [share] = spanned([cloth], seen, width, height)
  const isBelow = (at: number) => (edge ? Math.floor(at / width) > topAt(at) - 1 : share![at]! > mostlyCloth)
  const isCloth = onBody.map((value, at) => (value && isKnown && isBelow(at) ? 1 : 0))

  const isNeck = (at: number) => {
    if (isCloth[at] || outOf(at) >= collar) return false
    const below = (Math.floor(at / width) - face.chin.y) / size
    // Above a wide neckline there is nothing but skin.
    const isOpen = isKnown && edge && collar > neck.out && (outOf(at) >= edge.out || below < edge.below)
    return isOpen || (outOf(at) < neck.out && below < neck.below)
  }
  const likeOther = otherShoulder({ middle, size, outline, isBare, isDressed }, onBody, height)
  const other = onBody.map((value, at) => (value && !isNeck(at) ? likeOther(at) : -1))
  const drawn = onBody.map((value, at) => {
    const below = Math.floor(at / width) - outline[at % width]!
    return value && ((below > -1 && below < thick * size) || isNeck(at) || other[at]! >= 0) ? 1 : 0
  })
  // The rim of a shoulder looks like what is known next below it.
  const below = outline.map((top, x) => {
    for (let y = Math.max(0, Math.round(top)); y < Math.min(height, top + deep * size); y++) {
      const at = y * width + x
      if (other[at]! >= 0) return other[at]!
      if (isBare(at) || isDressed(at)) return at
    }
    return -1
  })
  const [red, green, blue] = planesOf(place).map((plane, channel) =>
    plane.map((value, at) => {
      if (!drawn[at]) return value
      if (other[at]! >= 0) return planesOf(picture)[channel]![other[at]!]!
      if (isNeck(at)) return flesh[channel]![at]!
      if (isCloth[at]) return dress[channel]![at]!
      const next = below[at % width]!
      return worn[channel]![next < 0 ? at : next]!
    }),
  ) as [Values, Values, Values]

  return { picture: { ...place, red, green, blue }, drawn, worn, dress, isCloth }
}

/** One shoulder is hidden if less than this share of what the other one shows is seen of it. */
const leastSeen = 0.4
/** It is no mirror of the other one if so much around the hair is bare on one side and dressed on the other. */
const mostUnlike = 0.12
/** Arms begin so far beside the neck, in shares of the face's size. */
const arm = 1.1

/**
 * Where the place that a hidden shoulder has in common with the one in view is seen, or -1: an open cardigan has two halves.
 * Right beside its own clothes they have to go over from one into the other.
 */
function otherShoulder(
  { middle, size, outline, isBare, isDressed }: Shown,
  onBody: Values,
  height: number,
): (at: number) => number {
  const width = outline.length
  const isSeen = (at: number) => isBare(at) || isDressed(at)
  const acrossFrom = (at: number) => {
    const [x, y] = [2 * middle - (at % width), Math.floor(at / width)]
    if (x < 0 || x >= width) return -1
    return clamp(Math.round(y - outline[at % width]! + outline[x]!), 0, height - 1) * width + x
  }
  const shown = [0, 0]
  for (let x = 0; x < width; x++) {
    const out = Math.abs(x - middle) / size
    if (out < beyondNeck || out > arm) continue
    for (let y = Math.max(0, Math.round(outline[x]!)), end = Math.min(height, y + deep * size); y < end; y++)
      if (isSeen(y * width + x)) shown[x < middle ? 0 : 1]!++
  }
  const [left, right] = shown as [number, number]
  const isHidden = (at: number) => (at % width < middle ? left < leastSeen * right : right < leastSeen * left)
  const around = blurred(onBody, width, height, size * 0.1)
  let [unlike, all] = [0, 0]
  for (let at = 0; at < around.length; at++) {
    if (around[at]! < 0.02 || Math.abs((at % width) - middle) < beyondNeck * size || !isHidden(at) || !isSeen(at))
      continue
    const other = acrossFrom(at)
    if (other < 0 || !isSeen(other)) continue
    all++
    if (isBare(at) !== isBare(other)) unlike++
  }
  if (unlike > mostUnlike * all) return () => -1
  const own = Float32Array.from(onBody, (_, at) => (isSeen(at) ? 1 : 0))
  const close = blurred(own, width, height, size * 0.03)
  return (at) => {
    const other = isHidden(at) && close[at]! < 0.02 ? acrossFrom(at) : -1
    return other >= 0 && isSeen(other) ? other : -1
  }
}

/** Behind hair clothes vary by this times what is usual on them beside it. */
const mostUneven = 0.5

/**
 * Thoughts about cloth keep their folds and seams, but get no smudge and no strand of hair: nothing that stands out more than
 * what is seen of the same cloth.
 */
export function evened(
  { picture, face, parts }: Head,
  worn: Picture,
  hole: Values,
  { dress, isCloth }: Sketch,
): Picture {
  const { width, height } = picture
  const soft = (values: Values, reach: number) => blurred(values, width, height, face.size * reach)
  const near = soft(hole, 0.12)
  const seen = parts.clothes.map((value, at) => (hole[at] || value < 0.9 || near[at]! < 0.005 ? 0 : 1))
  const means = (values: Values, mask: Values, reach: number) =>
    combine(soft(product(values, mask), reach), soft(mask, reach), (sum, share) => sum / (share + 1e-4))
  const planes = planesOf(worn).map((plane, channel) => {
    const own = planesOf(picture)[channel]!
    const even = means(own, seen, 0.03)
    const away = (one: Values, other: Values) => combine(one, other, (value, usual) => value - usual)
    const [large, fine] = [away(even, means(own, seen, 0.2)), away(own, even)].map(
      (values) => 0.005 + mostUneven * statisticsOf(values.map(Math.abs), seen).mean,
    ) as [number, number]
    const thought = means(plane, isCloth, 0.03)
    return plane.map((value, at) => {
      if (!isCloth[at]) return value
      const usual = dress[channel]![at]!
      const folds = clamp(thought[at]! - usual, -large, large)
      const weave = clamp(value - thought[at]!, -fine, fine)
      return clamp(usual + folds + weave)
    })
  }) as [Values, Values, Values]
  return { ...worn, red: planes[0], green: planes[1], blue: planes[2] }
}
