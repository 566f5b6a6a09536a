import { place } from '@server/generator/faces/landmarks'
import type { FaceParts, FaceStudy, Study } from '@server/generator/faces/study'
import { type Colour, emptyPicture, type Picture, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, clamp, reducedValues, smooth, stretchedValues } from '@server/generator/pixels/values'
import { type Point, placed } from '@server/generator/pixels/warp'

/** A head cut out of its photo, standing upright, to be set on another body. */
export interface Head {
  picture: Picture
  chin: Point
  centre: Point
  size: number // from ear to ear, in pixels
  /** Hair that falls below the chin also shows behind the neck. */
  longHair: Colour | null
}

export interface HeadWishes {
  /** Hair ends at about the height of the chin. */
  short?: boolean
}

/** The crops that arrive here often cut hair off at their edges: it is completed above and runs out softly elsewhere. */
export function headOf(study: Study, face: FaceStudy, parts: FaceParts, size: number, wishes: HeadWishes = {}): Head {
  const { picture } = study
  const mask = headMask(study, face, parts, wishes)
  const pad = Math.ceil(face.size * 0.55)
  const tall = extended({ ...picture, alpha: mask }, pad, face)
  const width = Math.round(size * 3)
  const height = Math.round(size * 3.3)
  const centre = { x: width / 2, y: height * 0.46 }
  const scale = size / face.size
  // The head stands upright on its new neck, but a little of its own lean stays.
  const lean = Math.atan2(face.right.y, face.right.x) * 0.82
  const [a, b] = [Math.cos(-lean) * scale, Math.sin(-lean) * scale]
  const from = { x: face.centre.x, y: face.centre.y + pad }
  const map = { a, b, x: centre.x - a * from.x + b * from.y, y: centre.y - b * from.x - a * from.y }
  const chin = face.at(place.chin)
  const hangs = [-0.42, -0.34, 0.34, 0.42].filter((side) => {
    const { x, y } = face.from(chin, side, 0.06)
    return (
      x >= 0 &&
      y >= 0 &&
      x < picture.width &&
      y < picture.height &&
      mask[Math.floor(y) * picture.width + Math.floor(x)]! > 0.5
    )
  }).length
  return {
    longHair: !wishes.short && hangs > 0 ? parts.hairColour : null,
    picture: placed(tall, map, width, height),
    centre,
    chin: { x: a * chin.x - b * (chin.y + pad) + map.x, y: b * chin.x + a * (chin.y + pad) + map.y },
    size,
  }
}

function headMask(study: Study, face: FaceStudy, parts: FaceParts, { short }: HeadWishes): Values {
  const { picture, person } = study
  const { width, height } = picture
  const strands = hangingStrands(parts.hair, width, height, face)
  const noise = noiseFrom(11)
  const chin = face.at(place.chin)
  const mask = new Float32Array(person.length)
  const soft = face.size * 0.09
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (person[at]! < 0.01 && parts.face[at]! < 0.01) continue
      const side = Math.abs((x - chin.x) * face.right.x + (y - chin.y) * face.right.y) / face.size
      const below = ((x - chin.x) * face.down.x + (y - chin.y) * face.down.y) / face.size
      const fray = noise(x / (face.size * 0.02), y / (face.size * 0.2)) * 0.1
      // Above the chin a person is all head, but for bare shoulders and necks of people who lean; below it only hair is.
      const bare = parts.allSkin[at]! * (1 - parts.face[at]!) * smooth(-0.42, -0.28, below) * smooth(0.12, 0.22, side)
      const upper = smooth(-0.1, -0.2, below + parts.clothes[at]! * 0.3) * smooth(1.1, 0.92, side) * (1 - bare)
      const length = short ? smooth(-0.02 + fray, -0.16 + fray, below - smooth(0.3, 0.1, side) * 0.1) : 1
      const hair = strands[at]! * length
      const trimmed = short ? Math.max(1 - parts.hair[at]!, length) : 1
      const own = Math.max(parts.face[at]! * smooth(0.04, 0, below), upper * trimmed, hair)
      const edge = Math.min(x, width - 1 - x, height - 1 - y) - fray * soft * 6
      mask[at] = clamp(own) * Math.max(person[at]!, parts.face[at]! * 0.999) * smooth(0, soft, edge)
    }
  }
  return connected(mask, width, height, face.centre)
}

/** Below the jaw only what falls from the hair above, straight or a little aslant: dark clothes beside the neck stay behind. */
function hangingStrands(hair: Values, width: number, height: number, face: FaceStudy): Values {
  const above = (side: number, below: number, slant: number) => {
    let least = 1
    for (let share = 0.2; share <= 1; share += 0.2) {
      const point = face.from(face.centre, side * (1 + (slant - 1) * share), below + (0.05 - below) * share)
      const column = Math.round(clamp(point.x, 0, width - 1))
      const row = Math.round(clamp(point.y, 0, height - 1))
      least = Math.min(least, hair[row * width + column]!)
    }
    return least
  }
  return hair.map((value, at) => {
    if (value < 0.01) return 0
    const [dx, dy] = [(at % width) - face.centre.x, Math.floor(at / width) - face.centre.y]
    const below = (dx * face.down.x + dy * face.down.y) / face.size
    if (below < 0.2) return value
    const side = (dx * face.right.x + dy * face.right.y) / face.size
    let best = 0
    for (const slant of [1, 1.15, 0.85, 1.3, 0.7]) if (best < 0.4) best = Math.max(best, above(side, below, slant))
    return value * Math.max(smooth(0.45, 0.2, below), smooth(0.05, 0.4, best))
  })
}

/** Keeps what hangs together with the middle of the face; crumbs of the background go. */
export function connected(mask: Values, width: number, height: number, centre: Point): Values {
  const step = Math.max(1, Math.round(Math.max(width, height) / 200))
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const small = reducedValues(mask, width, height, w, h)
  const kept = new Float32Array(w * h)
  const open = [Math.round(clamp(centre.y / step, 0, h - 1)) * w + Math.round(clamp(centre.x / step, 0, w - 1))]
  while (open.length) {
    const at = open.pop()!
    if (kept[at] || small[at]! < 0.45) continue
    kept[at] = 1
    const x = at % w
    if (x > 0) open.push(at - 1)
    if (x < w - 1) open.push(at + 1)
    if (at >= w) open.push(at - w)
    if (at + w < kept.length) open.push(at + w)
  }
  const soft = stretchedValues(blurred(kept, w, h, 1.6), w, h, width, height)
  return mask.map((value, at) => value * smooth(0.08, 0.4, soft[at]!))
}

/** Continues hair that the upper edge of the photo cuts off, in a round outline. */
function extended(picture: Picture, pad: number, { size, at: point }: FaceStudy): Picture {
  const { width, height } = picture
  const alpha = picture.alpha!
  const spanAt = (y: number): [number, number] => {
    let [left, right] = [width, 0]
    for (let x = 0; x < width; x++) {
      if (alpha[width * Math.round(clamp(y, 0, height - 1)) + x]! < 0.5) continue
      left = Math.min(left, x)
      right = Math.max(right, x)
    }
    return [left, right]
  }
  const tall: Picture = { ...emptyPicture(width, height + pad), alpha: new Float32Array(width * (height + pad)) }
  const [left, right] = spanAt(2)
  const cut = right - left > width * 0.06
  // Hair ends about half a head above the hairline. What the photo shows of it is rounded off, the rest is added.
  const shown = Math.max(0, point(place.top).y)
  const rise = clamp(size * 0.56 - shown, size * 0.1, pad * 0.9)
  const reach = rise + size * 0.46
  const centre = reach - rise
  const [low, high] = spanAt(centre)
  const [middle, half] = [(low + high) / 2, Math.max((high - low) / 2, (right - left) / 2) * 1.02]
  const noise = noiseFrom(5)
  const inDome = (x: number, y: number): number => {
    if (y >= centre) return 1
    const [u, v] = [Math.abs(x - middle) / half, (centre - y) / reach]
    const away = (u ** 2.3 + v ** 2.3) ** (1 / 2.3) * (0.985 + 0.03 * layered(noise, x * 0.06, y * 0.06, 2))
    return smooth(1, 1 - 3 / reach, away)
  }
  /** What is added stands on what the edge cut off, not beside it. */
  const inCap = (x: number, above: number): number => {
    const [u, v] = [(x - (left + right) / 2) / Math.max(1, (right - left) / 2), above / rise]
    return smooth(1, 1 - 3 / rise, Math.sqrt(u * u * u * u + v * v))
  }
  for (let y = 0; y < height + pad; y++) {
    const above = pad - y
    if (above > 0 && !cut) continue
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const cover = cut ? Math.min(inDome(x, -above), above > 0 ? inCap(x, above) : 1) : 1
      if (above <= 0) {
        const from = -above * width + x
        tall.red[at] = picture.red[from]!
        tall.green[at] = picture.green[from]!
        tall.blue[at] = picture.blue[from]!
        tall.alpha![at] = alpha[from]! * cover
        continue
      }
      if (cover <= 0) continue
      // Above the edge the hair below it is mirrored; a bend keeps the mirror from showing.
      const bend = (layered(noise, x * 0.02, y * 0.02, 2) - 0.5) * above * 0.5
      const column = Math.round(clamp(middle + (x - middle) * (1 - above / (pad * 4)) + bend, 0, width - 1))
      const from = Math.min(height - 1, Math.round(Math.min(above * 0.9, Math.max(2, shown * 0.6)))) * width + column
      // The crown turns away from the viewer and gets darker.
      const shade = 1 - 0.28 * (above / rise) ** 2
      tall.red[at] = picture.red[from]! * shade
      tall.green[at] = picture.green[from]! * shade
      tall.blue[at] = picture.blue[from]! * shade
      tall.alpha![at] = cover
    }
  }
  return tall
}
