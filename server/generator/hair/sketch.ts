import { type Head, isBesideFace } from '@server/generator/hair/head'
import { middleOf } from '@server/generator/hair/shoulders'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, product } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

/** How thick the lines are, and where a shoulder's begins beside the middle of the neck, in shares of the face's size. */
const [thick, fromNeck] = [0.035, 0.34]

interface Hidden {
  /** What hair hides, and the part of it that belongs to the body. */
  hole: Values
  onBody: Values
  /** The height of the body's outline in each column. */
  outline: Values
}

/**
 * The lines of shoulders and neckline behind the hair, in the colour of the clothes, or of the skin where shoulders are bare:
 * between them a body can be thought up, but nobody would guess where it ends.
 */
export function sketched(head: Head, place: Picture, hidden: Hidden): { picture: Picture; lines: Values } {
  const { picture, face, parts } = head
  const { hole, onBody, outline } = hidden
  const { width, height } = picture
  const { size } = face
  const middle = middleOf(face)
  const cloth = combine(parts.clothes, hole, (value, open) => (open ? 0 : smoothStep(value, 0.8, 1)))
  const skin = bareBody(head, hole)
  const { isDressed, isHidden } = dressedIn(head, hidden, { cloth, skin })
  const neckline = necklineOf(head, hidden, { cloth, skin })
  const lines = onBody.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const top = Math.abs(x - middle) > fromNeck * size ? outline[x]! : neckline[x]!
    return value && y > top && y < top + thick * size ? 1 : 0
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
  const [red, green, blue] = planesOf(place).map((plane, channel) =>
    plane.map((value, at) => (lines[at] ? (isDressed[at % width] ? dress : flesh)[channel]![likeAt(at)]! : value)),
  ) as [Values, Values, Values]
  return { picture: { ...place, red, green, blue }, lines }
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

/** Where the neckline is seen: so far from the middle, at this height. */
interface Edge {
  away: number
  y: number
}

/** For each column of the neck the height where clothes begin: around from where that is seen to where the shoulders do. */
function necklineOf(
  { picture: { width, height }, face }: Head,
  { outline }: Hidden,
  { cloth, skin }: { cloth: Values; skin: Values },
): Values {
  const { size, chin } = face
  const middle = Math.round(middleOf(face))
  const reach = Math.round(fromNeck * size)
  const result = new Float32Array(width).fill(height)
  const step = Math.round(size * 0.02)
  const [left, right] = [-1, 1].map((side) => {
    const seen: Edge[] = []
    for (let away = 0; away < reach; away++) {
      const x = middle + side * away
      for (let y = Math.round(chin.y); y < Math.min(height - step, chin.y + size); y++) {
        if (!(skin[(y - step) * width + x]! > 0.5 && cloth[(y + step) * width + x]! > 0.5)) continue
        seen.push({ away, y })
        break
      }
    }
    return seen
  }) as [Edge[], Edge[]]
  for (const side of [-1, 1]) {
    const foot = outline[middle + side * (reach + 1)]
    const [own, other] = side < 0 ? [left, right] : [right, left]
    // Where one half is hidden, it begins as low as the other one.
    const edge = own.at(-1) ?? (other[0] && { away: 0, y: other[0].y })
    // What shows nearly all of itself needs no help.
    if (foot === undefined || !edge || edge.away > 0.6 * reach || edge.y < foot) continue
    const deep = (edge.y - foot) / Math.sqrt(1 - (edge.away / reach) ** 2)
    for (let away = edge.away; away <= reach; away++)
      result[middle + side * away] = foot + deep * Math.sqrt(1 - (away / reach) ** 2)
  }
  return result
}
