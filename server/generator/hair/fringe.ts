import { place } from '@server/generator/faces/landmarks'
import { type Head, hairOf } from '@server/generator/hair/head'
import { inLocks, painted, type Strand, shadesOf } from '@server/generator/hair/strands'
import { blended } from '@server/generator/pixels/blend'
import { copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { spanned } from '@server/generator/pixels/spanned'
import { blurred, statisticsOf } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Only a free forehead has room for one. */
export const hasFreeForehead = (head: Head): boolean => {
  const tops = hairTops(head)
  const line = middleOf(tops)
  // Hair that falls across the forehead would lie under the fringe.
  const covered = tops.filter((top) => head.brows - top < 0.14).length
  return head.brows - line > 0.2 && line > -1.2 && covered < 5
}

const middleOf = (tops: number[]) => tops.toSorted((one, other) => one - other)[tops.length >> 1]!

/** How high the forehead reaches in its middle. */
const hairlineOf = (head: Head) => middleOf(hairTops(head))

/** Where the hair begins above the brows, from the left to the right. */
const hairTops = ({ picture: { width }, parts, brows, at }: Head): number[] =>
  Array.from({ length: 21 }, (_, index) => {
    let down = brows - 0.1
    for (; down > -1.3; down -= 0.01) {
      const { x, y } = at((index - 10) / 50, down)
      if (y < 1 || parts.hair[Math.round(y) * width + Math.round(x)]! > 0.5) break
    }
    return down
  })

/** A fringe painted strand by strand in the colours of the person's own hair. */
export function withFringe(head: Head): Picture {
  const { picture, face, parts, across, down } = head
  const { width, height } = picture
  const hair = hairOf(head)
  const line = hairlineOf(head)
  const { shades, usual } = shadesOf(head, hair, (at) => Math.abs(across[at]!) < 0.45 && down[at]! < line + 0.1)
  const strands = full(head, line, clamp(mix(0.5, usual, 0.5), 0.3, 0.7))
  const fringe = painted(width, height, strands, shades, (face.size / 300) * 0.8)
  // It comes out from under the hair at the hairline, and hair beside the face lies over it.
  const bare = parts.facial.map((value, at) => (down[at]! < head.brows + 0.3 ? value * (1 - parts.hair[at]!) : 0))
  const forehead = blurred(bare, width, height, face.size * 0.045)
  // Above the hairline single strands already lie on the rest, or a ring would show where it begins.
  const above = blurred(bare, width, height, face.size * 0.1)
  fringe.alpha = fringe.alpha.map((value, at) => {
    const upper = smoothStep(above[at]!, 0.01, 0.3) * smoothStep(down[at]!, line + 0.15, line - 0.02)
    const share = Math.max(smoothStep(forehead[at]!, 0.01, 0.3), upper)
    return (1 - (1 - value) ** 2) * share
  })
  // Along its edge hair has the colour of the place.
  const inner = blurred(hair.alpha, width, height, face.size * 0.03).map((value) => smoothStep(value, 0.9, 0.98))
  matched(
    fringe,
    { ...hair, alpha: inner },
    (at) => Math.abs(across[at]!) < 0.5 && down[at]! < line + 0.08,
    (at) => Math.abs(across[at]!) > 0.35 && Math.abs(down[at]! + 0.15) < 0.3,
  )

  const cast = blurred(fringe.alpha, width, height, face.size * 0.025)
  const shift = Math.round(face.size * 0.02) * width
  const shaded = copyOf(picture)
  for (const [channel, plane] of planesOf(shaded).entries())
    for (let at = shift; at < plane.length; at++)
      plane[at]! *= 1 - (0.34 + 0.06 * channel) * cast[at - shift]! * (1 - parts.hair[at]!)
  return blended(shaded, lit(head, line, fringe), fringe.alpha)
}

/** Along the brows from temple to temple, on whatever side the head shows. */
const browLine = [127, 70, 63, 105, 66, 107, 336, 296, 334, 293, 300, 356]

/** Locks come over the hairline from the crown, follow the forehead's round, and each runs out into a point of its own. */
function full({ at, face, brows }: Head, line: number, usual: number): Strand[] {
  // The middle of a turned forehead lies beside that of the face.
  const [top, { centre, right, size }] = [face.at(place.top), face]
  const middle = ((top.x - centre.x) * right.x + (top.y - centre.y) * right.y) / size
  const overBrows = (beside: number) => {
    const share = clamp((beside + 1) / 2, 0, 0.999) * (browLine.length - 1)
    const [one, other] = [face.at(browLine[Math.floor(share)]!), face.at(browLine[Math.floor(share) + 1]!)]
    return { x: mix(one.x, other.x, share % 1), y: mix(one.y, other.y, share % 1) }
  }
  return inLocks(64, 100, 7, ({ place: lock, deep, across, random }) => {
    // What all strands of a lock have in common.
    const own = (kind: number) => (lock * 7919.7 * kind) % 1
    const beside = lock * 2.3 - 1.15
    const slim = mix(0.4, 1.1, own(1))
    // Some strands go their own way, and through them locks hang together.
    const lean = (own(2) - 0.5) * 0.1 + (random() < 0.2 ? (random() - 0.5) * 0.22 : 0)
    const [root, middleOf, tip] = [beside + across * 0.07, beside + across * 0.1, beside + lean + across * 0.1 * slim]
    const long = 0.02 + 0.05 * beside * beside + (own(3) - 0.5) * 0.07 - 0.04 * Math.abs(across) - random() ** 2 * 0.12
    const end = overBrows(tip)
    return {
      path: [
        at(middle + root * 0.24, line - 0.3 + 0.1 * beside * beside),
        at(middle + middleOf * 0.4, line - 0.17 + 0.05 * beside * beside),
        at(middle + middleOf * 0.52, mix(line, brows, 0.3) + 0.08 * beside * beside),
        { x: end.x + face.down.x * long * face.size, y: end.y + face.down.y * long * face.size },
      ],
      from: random() ** 0.7 * 0.42,
      tone: clamp(
        usual + 0.24 * (deep - 0.6) + (own(5) - 0.5) * 0.34 - 0.14 * across * across + (random() - 0.5) * 0.22,
      ),
      shine: 0.08 + 0.3 * own(4) * deep,
    }
  })
}

/** A fringe lies in the light that falls on the forehead: dark on the side that is. */
function lit({ picture: { width, height }, light, parts, brows, down }: Head, line: number, fringe: Picture): Picture {
  const skin = parts.facial.map((value, at) =>
    down[at]! < brows + 0.35 ? smoothStep(value - parts.hair[at]!, 0.8, 1) : 0,
  )
  const [around] = spanned([light], skin, width, height)
  const { mean } = statisticsOf(light, skin)
  return mapPlanes(fringe, (plane) =>
    plane.map((value, at) => {
      // Its roots lie in the shade of the hair above.
      const root = mix(0.72, 1, smoothStep(down[at]!, line - 0.05, line + 0.2))
      return clamp(value * root * clamp(Math.sqrt(around![at]! / (mean + 0.01)), 0.65, 1.15))
    }),
  )
}

/** As warm as the hair that it grows from, and with more difference between the strands, as each covers its neighbours. */
function matched(
  fringe: Picture & { alpha: Values },
  hair: Picture & { alpha: Values },
  isNear: (at: number) => boolean,
  isBeside: (at: number) => boolean,
): void {
  const total = (colour: number[]) => colour[0]! + colour[1]! + colour[2]!
  const meanOf = (
    picture: Picture & { alpha: Values },
    counts: (at: number) => boolean,
    [darkest, lightest] = [0, 3],
  ): number[] => {
    const sum = [0, 0, 0]
    let count = 1e-6
    const { red, green, blue, alpha } = picture
    for (let at = 0; at < alpha.length; at++) {
      if (alpha[at]! < 0.9 || !counts(at)) continue
      const light = red[at]! + green[at]! + blue[at]!
      if (light < darkest || light > lightest) continue
      count++
      sum[0]! += red[at]!
      sum[1]! += green[at]!
      sum[2]! += blue[at]!
    }
    return sum.map((value) => value / count + 1e-4)
  }
  // In the shade hair has the colour of the sky, and in its shine that of the lamp: its own lies between. On top it
  // mirrors the place more than beside the face.
  const colourOf = (counts: (at: number) => boolean) => {
    const light = total(meanOf(hair, counts))
    const colour = meanOf(hair, counts, [light * 0.9, light * 1.7])
    return colour.map((value) => value / total(colour))
  }
  const [near, drawn] = [meanOf(hair, isNear), meanOf(fringe, () => true)]
  const [crown, lengths] = [colourOf(isNear), colourOf(isBeside)]
  // Painted strands are never as deep as real ones: a little more colour makes up for it.
  const own = crown.map((value, channel) => total(near) * (1 / 3 + 1.05 * (mix(value, lengths[channel]!, 0.6) - 1 / 3)))
  // Fair strands differ less; more would be stripes.
  const contrast = mix(1.35, 1.1, smoothStep(total(own), 0.6, 1.3))
  const planes = planesOf(fringe)
  for (const [channel, plane] of planes.entries()) {
    const mean = drawn[channel]!
    const gain = own[channel]! / mean
    for (let at = 0; at < plane.length; at++)
      if (fringe.alpha[at]! > 0) plane[at] = clamp(mean * gain * (plane[at]! / mean) ** contrast)
  }
  // Light strands took something of what lies around the hair.
  for (let at = 0; at < fringe.alpha.length; at++) {
    if (!fringe.alpha[at]) continue
    const share = total(planes.map((plane) => plane[at]!)) / total(own)
    for (const [channel, plane] of planes.entries()) plane[at] = clamp(mix(plane[at]!, own[channel]! * share, 0.7))
  }
}
