import { type Head, isBesideFace } from '@server/generator/hair/head'
import { middleOf } from '@server/generator/hair/shoulders'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, merged, product, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** How thick the lines are, and where a shoulder's begins beside the middle of the neck, in shares of the face's size. */
const [thick, fromNeck] = [0.035, 0.34]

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
  /** How clothes look in the large, also where hair hides them. */
  dress: Values[]
  /** Where there can be nothing but clothes, by all that is seen around. */
  isCloth: Values
}

/**
 * What is sure about a body behind the hair: the skin of its neck down to the neckline, and the lines of neckline and
 * shoulders in the colour of the clothes, or of the skin where shoulders are bare. The rest can be thought up between them,
 * but nobody would guess where a body ends.
 */
export function sketched(head: Head, place: Picture, hidden: Hidden): Sketch {
  const { picture, face, parts } = head
  const { hole, onBody, outline } = hidden
  const { width, height } = picture
  const { size } = face
  const middle = middleOf(face)
  const cloth = combine(parts.clothes, hole, (value, open) => (open ? 0 : smoothStep(value, 0.8, 1)))
  const skin = bareBody(head, hole)
  const { isDressed, isHidden } = dressedIn(head, hidden, { cloth, skin })
  const neckline = necklineOf(head, hidden, cloth)
  const isNeck = (x: number) => neckline[x]! > 0 || Math.abs(x - middle) <= fromNeck * size
  const lines = onBody.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const top = isNeck(x) ? neckline[x] || height : outline[x]!
    return value && y > top - 1 && y < top + thick * size ? 1 : 0
  })
  const bare = onBody.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    return value && neckline[x] ? clamp(neckline[x]! - y + 0.5) : 0
  })
  const soft = (values: Values) => blurred(values, width, height, size * 0.03)
  const [dress, flesh] = [cloth, skin].map((seen) => {
    const share = soft(seen)
    const even = planesOf(picture).map((plane) =>
      combine(soft(product(plane, seen)), share, (sum, near) => sum / (near + 1e-5)),
    )
    return spanned(even, seen, width, height)
  }) as [Values[], Values[]]
  /** A shoulder that hair hides wears what the other one does. */
  const likeAt = (at: number) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const across = 2 * Math.round(middle) - x
    if (!isHidden(x) || across < 0 || across >= width) return at
    return clamp(Math.round(y - outline[x]! + outline[across]!), 0, height - 1) * width + across
  }
  const relief = reliefOf(picture, skin, size)
  const [red, green, blue] = planesOf(place).map((plane, channel) =>
    plane.map((value, at) => {
      const line = lines[at] ? (isDressed[at % width] ? dress : flesh)[channel]![likeAt(at)]! : value
      if (!bare[at]) return line
      const across = 2 * Math.round(middle) - (at % width)
      const other = across < 0 || across >= width ? 0 : relief[channel]![at - (at % width) + across]!
      return mix(line, clamp(flesh[channel]![at]! + other), bare[at]!)
    }),
  ) as [Values, Values, Values]
  const drawn = merged(lines, bare)
  const worn = lines.map((line, at) => (line && !bare[at] && isDressed[at % width] ? 1 : cloth[at]!))
  const [share] = spanned([worn], merged(worn, skin, drawn), width, height)
  const isCloth = onBody.map((value, at) => (value && !drawn[at] && share![at]! > 0.85 ? 1 : 0))
  return { picture: { ...place, red, green, blue }, drawn, dress, isCloth }
}

/** Collarbones, pores and the shade of a neck, as far as skin is seen: the hidden side has them, too. */
function reliefOf(picture: Picture, skin: Values, size: number): Values[] {
  const { width, height } = picture
  const soft = (values: Values) => blurred(values, width, height, size * 0.1)
  const share = soft(skin)
  const inner = blurred(skin, width, height, size * 0.025)
  return planesOf(picture).map((plane) => {
    const even = combine(soft(product(plane, skin)), share, (sum, near) => sum / (near + 1e-5))
    return plane.map((value, at) => clamp(value - even[at]!, -0.1, 0.1) * smoothStep(inner[at]!, 0.6, 1))
  })
}

/** One shoulder is hidden if less than this share of what the other one shows is seen of it. */
const leastSeen = 0.3

/**
 * Whether shoulders are dressed in each column: by what is seen first below their outline, on either side of the body, or else
 * by what lies nearest. And which columns belong to a shoulder that only the other one tells about.
 */
function dressedIn(
  { picture: { width, height }, face }: Head,
  { hole, outline }: Hidden,
  { cloth, skin }: { cloth: Values; skin: Values },
): { isDressed: boolean[]; isHidden: (x: number) => boolean } {
  const { size } = face
  const middle = Math.round(middleOf(face))
  const deep = Math.round(size * 0.03)
  const own = Int8Array.from({ length: width }, (_, x) => {
    // Nearer to the neck skin shows in every neckline.
    if (Math.abs(x - middle) < 0.55 * size) return 0
    for (let y = Math.round(outline[x]!) + deep; y < Math.min(height, outline[x]! + 0.5 * size); y++) {
      const at = y * width + x
      const sure = y < outline[x]! + 0.15 * size ? 2 : 1
      if (!hole[at] && cloth[at]! > 0.5) return sure
      if (!hole[at] && skin[at]! > 0.5) return -sure
    }
    return 0
  })
  // A hand at the chin is bare beside any sleeve.
  const isBare = own.reduce((sum, kind) => sum + (Math.abs(kind) > 1 ? kind : 0), 0) < 0
  const seen = own.map((kind, x) => {
    const across = own[2 * middle - x] ?? 0
    const other = across < 0 && !isBare ? 0 : across
    // What lies far below the line can be the edge of a low neckline.
    return Math.abs(kind) === Math.abs(other) ? Math.max(kind, other) : Math.abs(kind) > Math.abs(other) ? kind : other
  })
  const isDressed = Array.from(seen, (_, x) => {
    for (let away = 0; away < width; away++) {
      const kind = seen[x - away] || seen[x + away]
      if (kind) return kind > 0
    }
    return true
  })
  const [left, right] = [own.subarray(0, middle), own.subarray(middle)].map(
    (side) => side.filter((kind) => Math.abs(kind) > 1).length,
  ) as [number, number]
  return { isDressed, isHidden: (x) => (x < middle ? left < leastSeen * right : right < leastSeen * left) }
}

/** Skin of neck and shoulders that surely is seen; hands before them and the face have a light of their own. */
function bareBody({ picture, face, parts, across, down, chin, sides }: Head, hole: Values): Values {
  const near = blurred(parts.hair, picture.width, picture.height, face.size * 0.015)
  return parts.allSkin.map((value, at) =>
    hole[at] ||
    near[at]! > 0.03 ||
    parts.face[at]! > 0.1 ||
    down[at]! < chin - 0.02 ||
    isBesideFace({ across, down, sides }, at)
      ? 0
      : smoothStep(value, 0.8, 1),
  )
}

/** A neckline ends before this, and bends up to the shoulders in a bow of this radius, in shares of the face's size. */
const [widest, bend] = [0.7, 0.12]
/** So far beside the middle a round neckline that hair hides meets the shoulder. */
const round = 0.46
/** The shade of a hem, between skin and cloth, is less deep than this. */
const hem = 0.4

/**
 * For each column of the neck the height where clothes begin, or 0: as it is seen, or as on the other side, and from there up
 * to where the shoulders do.
 */
function necklineOf(
  { picture: { width, height }, face, parts }: Head,
  { hole, outline }: Hidden,
  cloth: Values,
): Values {
  const { size, chin } = face
  const middle = Math.round(middleOf(face))
  const result = new Float32Array(width)
  const thin = Math.round(size * 0.03)
  const [left, right] = [-1, 1].map((side) =>
    Array.from({ length: Math.round(widest * size) }, (_, away) => {
      const x = middle + side * away
      if (x < 0 || x >= width) return 0
      let last = 0
      for (let y = Math.round(chin.y); y < Math.min(height, chin.y + size); y++) {
        const at = y * width + x
        if (!hole[at] && parts.allSkin[at]! > 0.5 && parts.face[at]! < 0.1) last = y
        if (cloth[at]! > 0.5)
          return last && y - last < hem * size ? Math.min(Math.round((y + last) / 2), last + thin) : 0
      }
      return 0
    }),
  ) as [number[], number[]]
  for (const side of [-1, 1]) {
    const [own, other] = side < 0 ? [left, right] : [right, left]
    const whole = own.map((y, away) => y || other[away]!)
    // Hems are smooth, whatever lies on them.
    const seen = whole.map((y, away) => {
      const near = whole.slice(Math.max(0, away - 3 * thin), away + 3 * thin + 1).filter(Boolean)
      return y && near.reduce((sum, one) => sum + one, 0) / near.length
    })
    const last = seen.findLastIndex(Boolean)
    if (last < 0) continue
    const before = seen.findIndex((y, away) => y && away >= last - 0.08 * size)
    const rise = Math.max(0, seen[before]! - seen[last]!) / (last - before || 1)
    const reach = round * size
    // One that is wider than the neck shows by itself how it goes on.
    const isWide = last > 0.8 * reach
    const foot = outline[middle + side * (Math.round(reach) + 1)] ?? height
    const low = Math.min(...seen.filter(Boolean))
    const deep = Math.max(0, low - foot) / Math.sqrt(1 - Math.min(0.8, last / reach) ** 2)
    for (let away = 0, y = seen.find(Boolean)!; away < seen.length; away++) {
      const x = middle + side * away
      const on = away - last
      // No neckline falls on its way out.
      if (on <= 0) y = Math.min(y, seen[away] || y)
      else if (isWide) y = low - rise * on - (Math.max(0, 1 - rise) * on ** 2) / (2 * bend * size)
      else y = Math.min(low, foot + deep * Math.sqrt(Math.max(0, 1 - (away / reach) ** 2)))
      if (x < 0 || x >= width || (on > 0 && (isWide ? y < outline[x]! : away > reach))) break
      result[x] = y
    }
  }
  return result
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
