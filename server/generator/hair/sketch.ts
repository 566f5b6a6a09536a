import { type Head, isBesideFace } from '@server/generator/hair/head'
import { middleOf } from '@server/generator/hair/shoulders'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, combine, product } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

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
  const isDressed = dressedIn(head, hidden, { cloth, skin })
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
  const [red, green, blue] = planesOf(place).map((plane, channel) =>
    plane.map((value, at) => (lines[at] ? (isDressed[at % width] ? dress : flesh)[channel]![at]! : value)),
  ) as [Values, Values, Values]
  return { picture: { ...place, red, green, blue }, lines }
}

/**
 * Whether shoulders are dressed in each column: by what is seen first below their outline, on either side of the body, or else
 * by what lies nearest.
 */
function dressedIn(
  { picture: { width, height }, face }: Head,
  { hole, outline }: Hidden,
  { cloth, skin }: { cloth: Values; skin: Values },
): boolean[] {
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
  const seen = own.map((kind, x) => {
    const other = own[2 * middle - x] ?? 0
    // What lies far below the line can be the edge of a low neckline.
    return Math.abs(kind) === Math.abs(other) ? Math.max(kind, other) : Math.abs(kind) > Math.abs(other) ? kind : other
  })
  return Array.from(seen, (_, x) => {
    for (let away = 0; away < width; away++) {
      const kind = seen[x - away] || seen[x + away]
      if (kind) return kind > 0
    }
    return true
  })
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
  for (const side of [-1, 1]) {
    const foot = outline[middle + side * (reach + 1)]
    if (foot === undefined) continue
    let [outermost, lowest] = [-1, 0]
    for (let away = 0; away < reach; away++) {
      const x = middle + side * away
      for (let y = Math.round(chin.y); y < Math.min(height - step, chin.y + size); y++) {
        if (!(skin[(y - step) * width + x]! > 0.5 && cloth[(y + step) * width + x]! > 0.5)) continue
        ;[outermost, lowest] = [away, y]
        break
      }
    }
    // What shows nearly all of itself needs no help.
    if (outermost < 0 || outermost > 0.6 * reach || lowest < foot) continue
    const deep = (lowest - foot) / Math.sqrt(1 - (outermost / reach) ** 2)
    for (let away = outermost; away <= reach; away++)
      result[middle + side * away] = foot + deep * Math.sqrt(1 - (away / reach) ** 2)
  }
  return result
}
