import { darkRoom } from '@server/generator/faces/darkRoom'
import { linesOn } from '@server/generator/faces/fringe'
import { type HairLight, hairLight } from '@server/generator/faces/hairLight'
import { type HairMask, type Soft, softOn } from '@server/generator/faces/hairMask'
import { hairTones } from '@server/generator/faces/hairTones'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import type { LooseParts, SeenParts } from '@server/generator/faces/seenParts'
import { singleHairs } from '@server/generator/faces/singleHairs'
import { type FaceStudy, faceStudy, type Study } from '@server/generator/faces/study'
import { withWisps } from '@server/generator/faces/wisps'
import { cutValues, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { type Colours, unmixed } from '@server/generator/pixels/unmixed'
import { combine, merged, product, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import type { Box } from '@/engine/vision/seen'
import { solvedByColours } from '@/engine/vision/trained/colourSolution'
import { piecesOn } from '@/engine/vision/trained/pieces'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** The hair of the head without the beard, hair by hair. */
export interface HairOnHead {
  /** How much of each pixel is hair. */
  share: Values
  /** Nothing but hair. */
  core: Values
  /** Its own colour, without what shines through. */
  front: Colours
  light: HairLight
}

/** The equations of the mixtures are solved in so many steps, on a quarter of the pixels and on all. */
const rounds = { rough: 30, fine: 10 }

/** A thin fringe darkens at least so much of the middle of a forehead, in squares of the face's size. */
const leastFringe = 0.012

/** Where light changes less than so much across a forehead as along it, that is wrinkled. */
const mostWrinkled = 0.7

/** So far beside the mask loose hair is looked for, in shares of the face's size. */
const margin = 0.4

/**
 * A mask knows locks at best; the photo shows single hairs. Colours tell what surely is hair, strand or not, and each pixel
 * between is solved for as a mixture of the colours around it.
 */
export async function hairOnHead(
  study: Study,
  face: FaceStudy,
  looseParts: LooseParts,
  hairAndBeard: HairMask,
  hat: Values | null = null,
): Promise<HairOnHead> {
  const { width, height } = study.picture
  const { parts, mask, room } = beforeRoom(study, face, looseParts, hairAndBeard)
  const { x, y, ...size } = boxOf(merged(mask.hair, parts.allHair), width, height, margin * face.size)
  const cut = (plane: Values) => cutValues(plane, width, height, x, y, size.width, size.height)
  const cutAll = <Planes extends object>(planes: Planes) =>
    Object.fromEntries(
      Object.entries(planes).map(([name, plane]) => [name, plane instanceof Float32Array ? cut(plane) : plane]),
    ) as Planes
  const picture = { ...cutAll(study.picture), ...size }
  const near = faceStudy(face.landmarks.map((value, at) => value - [x, y, 0][at % 3]!))
  const found = await shareIn({ ...cutAll(study), picture }, near, cutAll(parts), cutAll(mask), hat && cut(hat))
  const seen = room ? combine(found, cut(room), (value, dark) => value * (1 - dark)) : found
  const {
    share,
    core,
    front,
    light: { locks, strands, usual },
  } = hairFrom(picture, near, seen, cut(parts.allSkin))
  const back = (plane: Values) => {
    const whole = new Float32Array(width * height)
    for (let row = 0; row < size.height; row++)
      whole.set(plane.subarray(row * size.width, (row + 1) * size.width), (y + row) * width + x)
    return whole
  }
  return {
    share: back(share),
    core: back(core),
    front: front.map(back) as Colours,
    light: { locks: back(locks), strands: back(strands), usual },
  }
}

/** Without the dark room behind the head. */
function beforeRoom(study: Study, face: FaceStudy, parts: LooseParts, mask: HairMask) {
  const room = darkRoom(study, face, merged(mask.hair, parts.allHair), merged(parts.allSkin, parts.things))
  if (!room) return { parts, mask, room }
  const lit = (hair: Values) => combine(hair, room, (value, dark) => value * (1 - dark))
  return {
    parts: { ...parts, hair: lit(parts.hair), allHair: lit(parts.allHair) },
    mask: { ...mask, hair: lit(mask.hair), kept: merged(mask.kept, room) },
    room,
  }
}

function hairFrom(picture: Picture, face: FaceStudy, seen: Values, skin: Values): HairOnHead {
  const { width, height } = picture
  const soft = softOn(width, height, face.size)
  const share = withWisps(picture, face.size, seen, skin)
  const core = soft(share, 0.008).map((value) => smoothStep(value, 0.8, 0.99))
  const front = unmixed(picture, share)
  return { share, core, front, light: hairLight(picture, face, { share, core, front }, skin) }
}

/** Where a mask holds anything, with some room around. */
function boxOf(mask: Values, width: number, height: number, room: number): Box {
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]! < 0.1) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    left = Math.min(left, x)
    right = Math.max(right, x + 1)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y + 1)
  }
  if (!right) return { x: 0, y: 0, width, height }
  const [x, y] = [Math.max(0, Math.floor(left - room)), Math.max(0, Math.floor(top - room))]
  return {
    ...{ x, y },
    width: Math.min(width, Math.ceil(right + room)) - x,
    height: Math.min(height, Math.ceil(bottom + room)) - y,
  }
}

/** How much of each pixel is hair, in a picture that shows little else than the head with its hair. */
async function shareIn(
  study: Study,
  face: FaceStudy,
  parts: LooseParts,
  mask: HairMask,
  hat: Values | null,
): Promise<Values> {
  const { picture, light } = study
  const { width, height } = picture
  const soft = softOn(width, height, face.size)
  const { head: own, kept } = withoutBeard(study, face, parts, mask, soft)
  const asked = soft(own, 0.45)
  // What a hand, a collar or headphones part from the head is still this hair.
  const head = own.map((value, at) =>
    Math.max(value, parts.allHair[at]! * (1 - kept[at]!) * smoothStep(asked[at]!, 1e-4, 2e-3)),
  )
  const [close, near, far] = [soft(head, 0.01), soft(head, 0.03), soft(head, 0.12)]
  const features = soft(
    parts.eyes.map((value, at) => Math.max(value, parts.brows[at]!, mask.brows[at]!, parts.lips[at]!)),
    0.025,
  )
  const fixed = head.map((value, at) =>
    Math.max(
      parts.things[at]!,
      (1 - value) * Math.max(smoothStep(features[at]!, 0.02, 0.12), kept[at]! * (1 - parts.clothes[at]!)),
    ),
  )
  const brow = foreheadOf(study, face)
  const forehead = hat ? combine(brow, hat, (value, worn) => value * (1 - worn)) : brow
  // Below a thin fringe the skin is darker than the rest of it, though no hair is seen by itself.
  const bare = combine(parts.skin, far, (skin, hair) => skin * smoothStep(hair, 0.06, 0.02))
  const [lit, weight] = [soft(product(light, bare), 0.15), soft(bare, 0.15)]
  // A shadow is smooth.
  const rough = soft(
    combine(light, soft(light, 0.01), (value, mean) => Math.abs(value - mean)),
    0.03,
  )
  const [across, along] = [face.right, face.down].map((way) => soft(changeAlong(light, width, way), 0.02)) as [
    Values,
    Values,
  ]
  const dark = light.map((value, at) => {
    const usual = lit[at]! / (weight[at]! + 1e-4)
    // Hair hangs down, wrinkles run across.
    const isHanging = across[at]! > mostWrinkled * along[at]!
    return forehead[at]! > 0.3 && value < 0.84 * usual && rough[at]! > 0.03 * usual && isHanging ? 1 : 0
  })
  // A fringe hangs over the middle as well; at a temple alone it is the shadow of the hair beside it.
  const inMiddle = dark.map((value, at) => {
    const [x, y] = [(at % width) - face.centre.x, Math.floor(at / width) - face.centre.y]
    const aside = Math.abs(x * face.right.x + y * face.right.y) / face.size
    return aside < 0.2 && near[at]! < 0.03 ? value : 0
  })
  // Raised brows fold a forehead across.
  const lines = linesOn(study, face, inMiddle)
  const hasFringe = sumOf(inMiddle) > leastFringe * face.size ** 2 && lines.down > lines.across
  const veiled = hasFringe ? dark : dark.fill(0)
  const fringed = hasFringe ? forehead : new Float32Array(forehead.length)
  const isOther = (value: number, at: number) =>
    value < 0.03 && !veiled[at] && (fixed[at]! < 0.3 || parts.eyes[at]! > 0.5 || (hat && hat[at]! > 0.5)) ? 1 : 0
  let core = near.map((value) => (value > 0.97 ? 1 : 0))
  let other = near.map(isOther)
  let tones = hairTones(picture, face.size, core, other, asked)
  /** How much of what surely is no hair has its colour nevertheless: leaves, a crowd, a dark wall. */
  const fooling = (alike: Values) => {
    const away = combine(other, far, (value, hair) => value * smoothStep(hair, 0.03, 0.005))
    return combine(soft(product(alike, away), 0.12), soft(away, 0.12), (sum, all) => sum / (all + 0.002))
  }
  let fooled = fooling(tones)
  // Sunlit or shaded skin passes for fair or brown hair.
  const flesh = combine(parts.allSkin, fringed, (skin, brow) => skin * (1 - brow))
  // Dark furniture, a dark hat or cardigan has the colour of dark hair as well, but is known for what it is.
  const [body, cloth] = [soft(study.person, 0.02), soft(parts.clothes, 0.02)]
  const foreign = body.map((person, at) =>
    Math.max(smoothStep(person, 0.4, 0.05), smoothStep(cloth[at]!, 0.6, 0.95), hat ? hat[at]! : 0),
  )
  /** From the mask as well as from the colour. */
  const likely = (at: number) => {
    const reach = Math.max(
      0.15 *
        smoothStep(far[at]!, 0, 0.1) *
        smoothStep(fooled[at]!, 0.3, 0.05) *
        (1 - 0.8 * flesh[at]!) *
        (1 - 0.99 * foreign[at]!),
      0.25 * fringed[at]! * smoothStep(far[at]!, 0, 0.02),
    )
    const before = clamp(Math.max(close[at]! * 0.97, reach * (1 - fixed[at]!)), 0.001, 0.97)
    const tone = clamp(tones[at]!, 0.004, 0.996)
    return (before * tone) / (before * tone + (1 - before) * (1 - tone))
  }
  // Whatever the mask got wrong would speak for the wrong side.
  const first = head.map((_, at) => likely(at))
  core = first.map((value) => (value > 0.9 ? 1 : 0))
  other = first.map((value, at) => isOther(value * 0.3, at))
  tones = hairTones(picture, face.size, core, other, asked)
  fooled = fooling(tones)
  const { strand, sure } = singleHairs(study, face, core, other, fringed)
  const fooledBySingle = fooling(strand)
  // A single hair is thin: what fills a place is something else.
  const outside = close.map((value) => smoothStep(value, 0.5, 0.05))
  const wide = combine(soft(product(strand, outside), 0.02), soft(outside, 0.02), (sum, all) => sum / (all + 0.02))
  const weights = new Float32Array(head.length)
  const wanted = head.map((_, at) => {
    weights[at] = 100
    if (far[at]! < 0.004) return 0
    const value = likely(at)
    const clearly = Math.abs(2 * tones[at]! - 1) * Math.abs(2 * value - 1)
    const deep = smoothStep(Math.abs(2 * near[at]! - 1), 0.9, 1)
    // Before a plain wall even the finest frizz can be told.
    const solid = foreign[at]! * smoothStep(wide[at]!, 0.6, 0.9)
    const plain = smoothStep(fooledBySingle[at]!, 0.025, 0.008) * (1 - solid)
    const thin = Math.max(smoothStep(wide[at]!, 0.55, 0.3), plain)
    const calm = Math.max(forehead[at]!, smoothStep(fooledBySingle[at]!, 0.06, 0.015) * thin)
    // In the mask hairs count one by one where something else is seen between them.
    const loose = Math.max(smoothStep(near[at]!, 0.8, 0.4), smoothStep(value, 0.7, 0.3))
    const single =
      smoothStep(sure[at]!, 1.5 + flesh[at]!, 4 + 2 * flesh[at]!) *
      loose *
      calm *
      (1 - fixed[at]!) *
      smoothStep(far[at]!, 0.004, 0.02)
    const bareSkin = flesh[at]! * smoothStep(close[at]!, 0.3, 0.05)
    // In the dark nothing parts hair from the wall behind it but the mask.
    const hidden = smoothStep(light[at]!, 0.05, 0.02)
    // A dark hat looks like the hair below it: only what clearly is a single strand lies on it.
    const worn = hat ? hat[at]! * smoothStep(close[at]!, 0.6, 0.2) : 0
    const beside = foreign[at]! * smoothStep(close[at]!, 0.3, 0.05)
    // White hair before a bright window is told by the mask alone.
    const alike = smoothStep(sure[at]!, 2, 1) * (1 - fixed[at]!)
    weights[at] = mix(
      0.002 + 0.3 * clearly ** 4 + 0.02 * deep + 0.1 * Math.max(bareSkin, hidden, beside, 3 * worn, alike),
      0.15,
      single,
    )
    const toned = mix(smoothStep(value, 0.25, 0.75), smoothStep(close[at]!, 0.1, 0.9), alike)
    return mix(toned * (1 - worn), strand[at]!, single)
  })
  // What passes for hair and lies apart from somebody is furniture in the colour of it.
  const beside = soft(study.person, 0.025)
  const known = study.person.map((value, at) =>
    Math.max(value, parts.allHair[at]! * smoothStep(beside[at]!, 0.05, 0.35)),
  )
  const share = grownFrom(head, withoutWall(await mattedBy(picture, wanted, weights), known, soft), width, height, soft)
  // Between fair locks and a temple lies their own dark shade, which has the colour of neither.
  const besideFace = soft(parts.allSkin, 0.06)
  return share.map((value, at) => {
    const shade = own[at]! * smoothStep(light[at]!, 0.35, 0.2) * smoothStep(besideFace[at]!, 0.01, 0.1)
    return Math.max(value, shade * (1 - foreign[at]!))
  })
}

/** Beyond what is known as this person only single hairs stand off: what fills a place there is a dark spot of the wall. */
function withoutWall(share: Values, known: Values, soft: Soft): Values {
  const beyond = soft(known, 0.02).map((value) => smoothStep(value, 0.35, 0.1))
  const [filled, all] = [soft(product(share, beyond), 0.02), soft(beyond, 0.02)]
  return share.map((value, at) => value * (1 - beyond[at]! * smoothStep(filled[at]! / (all[at]! + 0.02), 0.12, 0.35)))
}

/** What looks like hair and hangs together with none is something behind the head. */
function grownFrom(head: Values, share: Values, width: number, height: number, soft: Soft): Values {
  const near = soft(share, 0.015)
  const inside = Uint8Array.from(near, (value) => (value > 0.03 ? 1 : 0))
  const roots = Uint8Array.from(head, (value) => (value > 0.5 ? 1 : 0))
  const own = piecesOn(inside, roots, width, height)
  return share.map((value, at) => (own[at] ? value : 0))
}

/** Solves for the shares, on a quarter of the pixels first. */
async function mattedBy(picture: Picture, wanted: Values, weights: Values): Promise<Values> {
  const { width, height } = picture
  const [w, h] = [Math.ceil(width / 2), Math.ceil(height / 2)]
  const half = (plane: Values) => reducedValues(plane, width, height, w, h)
  const [red, green, blue] = planesOf(picture).map(half) as [Values, Values, Values]
  const small = { width: w, height: h, red, green, blue }
  const rough = await solvedByColours(small, half(wanted), half(weights), rounds.rough, async () => {})
  const start = stretchedValues(rough.solved, w, h, width, height)
  for (let at = 0; at < start.length; at++)
    start[at] = mix(start[at]!, wanted[at]!, smoothStep(weights[at]!, 0.002, 0.05))
  const { solved: found } = await solvedByColours(picture, start, weights, rounds.fine, async () => {})
  // The solution leaves a haze beside the hair and within it.
  return found.map((value) => clamp((value - 0.05) / 0.88))
}

/** How much the light changes from each pixel to the next in one direction. */
function changeAlong(light: Values, width: number, way: Point): Values {
  return light.map((value, at) => {
    const [right, below] = [light[at + 1] ?? value, light[at + width] ?? value]
    return Math.abs((right - value) * way.x + (below - value) * way.y)
  })
}

/** The face above the brows, up to where hair begins: whatever is no skin there is hair. */
function foreheadOf({ picture: { width, height } }: Study, { at: pointAt, down, size, landmarks }: FaceStudy): Values {
  const brows = pointAt(9)
  return filled(width, height, grown(pointsAt(landmarks, oval), 1.25), size * 0.04).map((value, at) => {
    const below = ((at % width) - brows.x) * down.x + (Math.floor(at / width) - brows.y) * down.y
    return value * smoothStep(below / size, -0.02, -0.08)
  })
}

/** Only what grows on the head. */
function withoutBeard(
  study: Study,
  face: FaceStudy,
  parts: SeenParts,
  mask: HairMask,
  soft: Soft,
): Record<'head' | 'kept', Values> {
  const { hair, beard } = mask
  // The edge of a hat is nobody's hair; but hair that lies on clothes is hair.
  const worn = soft(parts.things, 0.03)
  const kept = mask.kept.map((value, at) => Math.max(value, smoothStep(worn[at]!, 0.03, 0.12)) * (1 - hair[at]!))
  if (!beard) return { head: hair, kept }
  const { width } = study.picture
  const { size, down } = face
  const mouth = face.at(13)
  const belowMouth = (at: number) =>
    (((at % width) - mouth.x) * down.x + (Math.floor(at / width) - mouth.y) * down.y) / size
  const [close, around] = [soft(beard, 0.012), soft(beard, 0.06)]
  // Locks at the neck lie right beside the beard: what tells them from its rim is how much there is.
  let long = 0
  for (let at = 0; at < hair.length; at++)
    if (belowMouth(at) > -0.12) long += parts.hair[at]! * (1 - parts.face[at]!) * (1 - close[at]!)
  // The rim of a beard looks like hair; short hair ends at the ears, and behind them at the nape.
  const isShort = smoothStep(long / size ** 2, 0.065, 0.035)
  const bearded = close.map((value, at) => {
    const below = belowMouth(at)
    const rim = isShort * Math.max(smoothStep(around[at]!, 0.01, 0.06), smoothStep(below, 0.14, 0.24))
    const onFace = parts.face[at]! * smoothStep(parts.hair[at]!, 0.9, 0.4)
    return Math.max(
      smoothStep(value, 0.1, 0.6) * smoothStep(parts.hair[at]!, 1, 0.5),
      Math.max(rim, onFace) * smoothStep(below, -0.25, -0.12),
    )
  })
  const bare = (values: Values) => combine(values, bearded, (value, share) => value * (1 - share))
  return { head: bare(hair), kept: combine(kept, bearded, Math.max) }
}
