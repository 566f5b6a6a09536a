import type { HairLight } from '@server/generator/faces/hairLight'
import { type HairMask, type Soft, softOn } from '@server/generator/faces/hairMask'
import { hairTones } from '@server/generator/faces/hairTones'
import type { LooseParts, SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { feathered, pairs, solved } from '@server/generator/pixels/feathered'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, combine, product, stretchedValues } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** The hair of the head without the beard, hair by hair. */
export interface HairOnHead {
  /** Nothing but hair. */
  core: Values
  /** How much of each pixel is hair. */
  share: Values
  /** How far it is known what shines through between the hairs. */
  known: Values
  /** That itself, red, green and blue, on a coarse grid of this width and height. */
  behind: Values[]
  grid: [width: number, height: number]
}

/**
 * A mask knows locks at best; the photo shows single hairs. Around each place the colours of sure hair and of what surely is
 * none are compared. The direction that tells them apart best, whatever shine one has and whatever pattern the other, says how
 * far a pixel is on the way. The mask alone decides where both look alike.
 */
export function hairOnHead(
  study: Study,
  face: FaceStudy,
  parts: LooseParts,
  mask: HairMask,
  light: HairLight,
): HairOnHead {
  const { picture } = study
  const { width, height, red, green, blue } = picture
  const { clothes } = parts
  const soft = softOn(width, height, face.size)
  const { head, core, kept } = withoutBeard(study, face, parts, mask, light, soft)
  const [edge, near, around] = [soft(head, 0.008), soft(head, 0.03), soft(head, 0.09)]
  // Hair lies on clothes as it does before a wall.
  const other = combine(kept, clothes, (value, cloth) => value * (1 - cloth))
  const free = near.map(
    (value, at) => smoothStep(value, 0.1, 0.01) * (1 - other[at]!) * smoothStep(around[at]!, 0, 0.01),
  )
  const { ways, clear, sure, behind, grid } = waysToTell(study, face, core, free)
  const hairy = head.map((_, at) => {
    if (clear[at]! < 0.5) return 0
    const way = ways[0]![at]! * red[at]! + ways[1]![at]! * green[at]! + ways[2]![at]! * blue[at]! + ways[3]![at]!
    // Small differences are the pattern of what lies behind, or the shadow of a lock on the skin.
    const pattern = Math.min(0.4, mix(1.1, 0.5, smoothStep(near[at]!, 0.02, 0.3)) / clear[at]!)
    const doubt = Math.max(pattern, 0.09 * parts.allSkin[at]!)
    return clamp((way - doubt) / (0.94 - doubt))
  })
  // Where leaves or a crowd farther off look like hair, too, none is looked for beside the locks.
  const far = combine(free, around, (value, hair) => value * smoothStep(hair, 0.08, 0.02))
  const [beside, fooled] = [soft(far, 0.1), soft(product(hairy, far), 0.1)]
  const forehead = foreheadOf(study, face, soft(parts.allSkin, 0.03))
  const others = soft(other, 0.012)
  const known = new Float32Array(head.length)
  const share = head.map((value, at) => {
    if (around[at]! < 0.004) return 0
    // Sunlit skin can pass for fair hair.
    const flesh = parts.allSkin[at]!
    const isClear = smoothStep(sure[at]!, 1.2 + flesh, 2.6 + 3 * flesh) * (1 - kept[at]! * (1 - clothes[at]! * 0.8))
    const calm = Math.max(
      forehead[at]! * smoothStep(around[at]!, 0.02, 0.1),
      1 - smoothStep(fooled[at]! / (beside[at]! + 0.004), 0.01, 0.03) * smoothStep(beside[at]!, 0.02, 0.2),
    )
    const reach = mix(smoothStep(edge[at]!, 0.02, 0.3), smoothStep(around[at]!, 0.008, 0.03), calm)
    known[at] = isClear * reach * mix(0.3, 1, calm) * smoothStep(others[at]!, 0.15, 0.02)
    const inside = core[at]! * smoothStep(near[at]!, 0.85, 0.97)
    return mix(Math.min(value, smoothStep(edge[at]!, 0.2, 0.9)), hairy[at]! * reach, isClear * (1 - inside))
  })
  const fixed = combine(other, parts.things, (value, thing) => value * (1 - thing))
  // A hole in the mask that hair surrounds shows hair.
  const beyond = near.map(
    (value, at) =>
      smoothStep(value, 0.1, 0.01) * smoothStep(around[at]!, 0.4, 0.25) * (1 - fixed[at]!) * (1 - parts.allHair[at]!),
  )
  const tones = hairTones(picture, face.size, core, beyond, soft(head, 0.45))
  const trust = trustIn(tones, core, beyond, soft)
  const depth = soft(head, 0.05)
  const flesh = combine(parts.allSkin, parts.face, Math.max)
  // Where much of what lies behind would pass for hair, none is looked for outside the mask.
  const alikeBehind = combine(tones, beyond, (value, rest) => smoothStep(value, 0.5, 0.75) * rest)
  const plain = combine(soft(alikeBehind, 0.15), soft(beyond, 0.15), (sum, weight) =>
    smoothStep(sum / (weight + 1e-3), 0.1, 0.04),
  )
  const toned = share.map((value, at) => {
    // Deep in the hair a colour of the wall is shine.
    const hole = smoothStep(around[at]!, 0.3, 0.45) * smoothStep(near[at]!, 0.5, 0.2)
    const rim = smoothStep(depth[at]!, 0.95, 0.75) * (1 - fixed[at]!) * (1 - hole)
    // Where the mask is sure, only the plainest wall shows between the strands.
    const certain = value * smoothStep(depth[at]!, 0.35, 0.7)
    const hair =
      smoothStep(tones[at]!, mix(0.3, 0.04, certain), mix(0.75, 0.25, certain)) * smoothStep(near[at]!, 0.04, 0.2)
    // Sunlit skin passes for hair, too.
    const onlyLess = Math.max(flesh[at]!, 1 - plain[at]!)
    return mix(value, mix(hair, Math.min(hair, value), onlyLess), rim * trust[at]!)
  })
  const alike = tones.map(
    (value, at) =>
      smoothStep(value, 0.45, 0.8) * smoothStep(Math.max(fixed[at]!, flesh[at]!), 0.6, 0.2) * plain[at]! * trust[at]!,
  )
  // A lock that a hand or a collar parts from the head is still this hair if it has its colours.
  const parted = soft(head, 0.45)
  const hands = soft(
    combine(parts.allSkin, parts.facial, (skin, face) => skin * (1 - face)),
    0.04,
  )
  const locks = parts.allHair.map(
    (value, at) =>
      value *
      smoothStep(hands[at]!, 0.5, 0.3) *
      smoothStep(tones[at]!, 0.1, 0.3) *
      smoothStep(fixed[at]!, 0.6, 0.2) *
      smoothStep(parted[at]!, 1e-4, 2e-3),
  )
  const all = looseEnds(combine(toned, locks, Math.max), alike, soft)
  const ends = withSoftEdges(picture, face, { share: all, tones, kept: combine(fixed, mask.brows, Math.max) }, soft)
  const even = plainness(study.light, beyond, soft)
  return {
    core: soft(ends, 0.008).map((value) => smoothStep(value, 0.8, 0.99)),
    share: ends,
    known: product(known, even),
    ...{ behind, grid },
  }
}

/** From 0 to 1: how well colours alone tell the hair from what is beside it. */
function trustIn(tones: Values, core: Values, beyond: Values, soft: Soft): Values {
  // Where one of the two is far away, nothing speaks against the other.
  const meanIn = (mask: Values, usual: number) =>
    combine(soft(product(tones, mask), 0.15), soft(mask, 0.15), (sum, weight) => (sum + usual * 1e-3) / (weight + 1e-3))
  return combine(
    meanIn(core, 1),
    meanIn(beyond, 0),
    (hair, rest) => smoothStep(hair, 0.65, 0.85) * smoothStep(rest, 0.4, 0.2),
  )
}

/** Before blinds or a crowd nobody knows which of their colours a lock hides. */
function plainness(light: Values, beyond: Values, soft: Soft): Values {
  const weight = soft(beyond, 0.07)
  const mean = combine(soft(product(light, beyond), 0.07), weight, (sum, all) => sum / (all + 1e-4))
  const squares = soft(product(product(light, light), beyond), 0.07)
  return squares.map((sum, at) => {
    const spread = Math.sqrt(Math.max(0, sum / (weight[at]! + 1e-4) - mean[at]! ** 2))
    return smoothStep(spread, 0.16, 0.08)
  })
}

/** With the tips that the mask takes for clothes or for what lies behind. */
function looseEnds(share: Values, alike: Values, soft: Soft): Values {
  let ends = share
  // Each round reaches a little further along a lock.
  for (let round = 0; round < 5; round++) {
    const near = soft(ends, 0.07)
    ends = share.map((value, at) => Math.max(value, alike[at]! * smoothStep(near[at]!, 0.015, 0.07)))
  }
  return ends
}

/**
 * Colours tell a lock from a wall, but hair by hair only beside each other: along the edge both are compared once more.
 * Lashes and brows, which are `kept`, have the colour of the hair as well, and what shows the wall alone is air.
 */
function withSoftEdges(
  picture: Picture,
  { size }: FaceStudy,
  { share, tones, kept }: Record<'share' | 'tones' | 'kept', Values>,
  soft: Soft,
): Values {
  const around = soft(share, 0.02)
  const trust = around.map((value) => 0.05 + 0.95 * smoothStep(Math.abs(value - 0.5), 0.3, 0.48))
  return feathered(picture, share, trust, size * 0.03, 0.01).map((value, at) =>
    Math.max(
      smoothStep(around[at]!, 0.97, 1),
      clamp((value - 0.1) / 0.8) * mix((1 - kept[at]!) * smoothStep(tones[at]!, 0.04, 0.3), 1, share[at]!),
    ),
  )
}

/** Bare skin above the brows: whatever is dark there is hair. */
function foreheadOf({ picture: { width } }: Study, { at: pointAt, down, size }: FaceStudy, skin: Values): Values {
  const brows = pointAt(9)
  return skin.map((value, at) => {
    const below = ((at % width) - brows.x) * down.x + (Math.floor(at / width) - brows.y) * down.y
    return smoothStep(value, 0.3, 0.7) * smoothStep(below / size, -0.06, -0.14)
  })
}

/**
 * For each place the weights of red, green and blue, and a start, by which hair becomes 1 and what is beside it 0; how many
 * times farther apart the two are than each varies, and the same as far as one can rely on it; and the colour of what is
 * beside it.
 */
function waysToTell({ picture }: Study, { size }: FaceStudy, core: Values, free: Values) {
  const { width, height } = picture
  const step = Math.max(1, Math.round(size * 0.012))
  const grid: [number, number] = [Math.ceil(width / step), Math.ceil(height / step)]
  const [w, h] = grid
  const planes = planesOf(picture)
  /** Sums around each place: of the mask, of the colours in it, and of their products. */
  const sumsOf = (mask: Values) => {
    const sums = Array.from({ length: 10 }, () => new Float32Array(w * h))
    for (let at = 0; at < mask.length; at++) {
      const weight = mask[at]!
      if (weight < 0.004) continue
      const cell = Math.floor(Math.floor(at / width) / step) * w + Math.floor((at % width) / step)
      sums[0]![cell]! += weight
      for (let index = 0; index < 3; index++) sums[1 + index]![cell]! += weight * planes[index]![at]!
      for (let index = 0; index < 6; index++) {
        const [one, two] = pairs[index]!
        sums[4 + index]![cell]! += weight * planes[one]![at]! * planes[two]![at]!
      }
    }
    return sums.map((sum) => blurred(sum, w, h, (size * 0.07) / step))
  }
  const [hair, rest] = [sumsOf(core), sumsOf(free)]
  const least = 1e-4 * step * step
  const ways = [0, 1, 2, 3].map(() => new Float32Array(w * h))
  const [clear, sure] = [new Float32Array(w * h), new Float32Array(w * h)]
  for (let at = 0; at < clear.length; at++) {
    if (hair[0]![at]! < least || rest[0]![at]! < least) continue
    const meanOf = (sums: Values[], index: number) => sums[index]![at]! / sums[0]![at]!
    const spreadOf = (sums: Values[], index: number) => {
      const [one, two] = pairs[index]!
      return meanOf(sums, 4 + index) - meanOf(sums, 1 + one) * meanOf(sums, 1 + two)
    }
    // Every photo has some noise.
    const spread = pairs.map(
      ([one, two], index) => (spreadOf(hair, index) + spreadOf(rest, index)) / 2 + (one === two ? 8e-4 : 0),
    )
    const apart = [1, 2, 3].map((index) => meanOf(hair, index) - meanOf(rest, index))
    const weights = solved(spread, apart)
    const distance = weights.reduce((sum, value, index) => sum + value * apart[index]!, 0)
    if (!(distance > 0.02)) continue
    const nearby = Math.min(hair[0]![at]!, rest[0]![at]!) / least
    clear[at] = Math.sqrt(distance) * smoothStep(nearby, 1, 10)
    // Next to a place that nothing is known of, little is sure.
    sure[at] = Math.min(7, clear[at]!) * smoothStep(nearby, 1, 100)
    for (const [index, weight] of weights.entries()) {
      ways[index]![at] = weight / distance
      ways[3]![at]! -= (weight * meanOf(rest, 1 + index)) / distance
    }
  }
  const behind = [1, 2, 3].map((index) => combine(rest[index]!, rest[0]!, (sum, weight) => sum / (weight + 1e-6)))
  const large = (plane: Values) => stretchedValues(plane, w, h, width, height)
  return { ways: ways.map(large), clear: large(clear), sure: large(sure), behind, grid }
}

/** Only what grows on the head. */
function withoutBeard(
  study: Study,
  face: FaceStudy,
  parts: SeenParts,
  mask: HairMask,
  { core }: HairLight,
  soft: Soft,
): Record<'head' | 'core' | 'kept', Values> {
  const { hair, beard } = mask
  // The edge of a hat is nobody's hair; but hair that lies on clothes is hair.
  const worn = soft(parts.things, 0.03)
  const kept = mask.kept.map((value, at) => Math.max(value, smoothStep(worn[at]!, 0.03, 0.12)) * (1 - hair[at]!))
  if (!beard) return { head: hair, core, kept }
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
  return { head: bare(hair), core: bare(core), kept: combine(kept, bearded, Math.max) }
}
