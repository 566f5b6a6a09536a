import { type Head, hairOf, leastStraight, straightness } from '@server/generator/hair/head'
import { inLocks, type Lock, painted, type Strand, shadesOf } from '@server/generator/hair/strands'
import { blended } from '@server/generator/pixels/blend'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Straight strands on frizz or curls look glued on; without a free forehead there is nothing to change. */
export const carriesFringe = (head: Head): boolean => {
  const line = hairlineOf(head)
  return straightness(head) > leastStraight && head.brows - line > 0.2 && line > -1.2
}

/** How high the forehead reaches in its middle. */
function hairlineOf({ picture: { width }, parts, brows, at }: Head): number {
  const tops = Array.from({ length: 21 }, (_, index) => {
    let down = brows - 0.1
    for (; down > -1.3; down -= 0.01) {
      const { x, y } = at((index - 10) / 50, down)
      if (y < 1 || parts.hair[Math.round(y) * width + Math.round(x)]! > 0.5) break
    }
    return down
  })
  return tops.sort((one, other) => one - other)[tops.length >> 1]!
}

/** A fringe painted strand by strand in the colours of the person's own hair. */
export function withFringe(head: Head): Picture {
  const { picture, face, parts, across, down } = head
  const { width, height } = picture
  const hair = hairOf(head)
  const line = hairlineOf(head)
  const { shades, usual } = shadesOf(head, hair, (at) => Math.abs(across[at]!) < 0.45 && down[at]! < line + 0.1)
  const tone = mix(0.5, usual, 0.35)
  const light = ({ deep, across: beside, random }: Lock) => ({
    tone: clamp(tone - 0.18 + 0.3 * deep + (random() - 0.5) * 0.6 - 0.12 * beside * beside),
    shine: 0.1 + 0.35 * random(),
  })
  const fringe = painted(width, height, full(head, line, light), shades, (face.size / 260) * 0.85)
  matched(fringe, hair, (at) => Math.abs(across[at]!) < 0.6 && down[at]! < line + 0.25)

  const cast = blurred(fringe.alpha, width, height, face.size * 0.025)
  const shift = Math.round(face.size * 0.02) * width
  const shaded = copyOf(picture)
  for (const [channel, plane] of planesOf(shaded).entries())
    for (let at = shift; at < plane.length; at++)
      plane[at]! *= 1 - (0.34 + 0.06 * channel) * cast[at - shift]! * (1 - parts.hair[at]!)
  return blended(shaded, fringe, fringe.alpha)
}

type Light = (lock: Lock) => Pick<Strand, 'tone' | 'shine'>

const full = ({ at, brows }: Head, line: number, light: Light): Strand[] =>
  inLocks(90, 70, 7, (lock) => {
    const { deep, across, random } = lock
    const place = lock.place * 2 - 1
    const [root, tip] = [place + across * 0.08, place + across * 0.04]
    const long = (deep - 0.5) * 0.07 + (random() - 0.5) * 0.06 - random() ** 5 * 0.16
    return {
      path: [
        at(root * 0.28, line - 0.24 + 0.1 * place * place),
        at(root * 0.36, line - 0.12),
        at(root * 0.47, line + 0.08),
        at(tip * 0.47, brows + 0.04 + 0.13 * place * place + long),
      ],
      from: random() ** 0.7 * 0.45,
      ...light(lock),
    }
  })

/** As warm as the hair that it grows from, and with more difference between the strands, as each covers its neighbours. */
function matched(
  fringe: Picture & { alpha: Values },
  hair: Picture & { alpha: Values },
  isNear: (at: number) => boolean,
): void {
  const meanOf = (picture: Picture & { alpha: Values }, counts: (at: number) => boolean) => {
    const sum = [0, 0, 0]
    let count = 1e-6
    for (let at = 0; at < picture.alpha.length; at++) {
      if (picture.alpha[at]! < 0.9 || !counts(at)) continue
      count++
      for (const [channel, plane] of planesOf(picture).entries()) sum[channel]! += plane[at]!
    }
    return sum.map((value) => value / count + 1e-4)
  }
  const [own, drawn] = [meanOf(hair, isNear), meanOf(fringe, () => true)]
  const total = (colour: number[]) => colour[0]! + colour[1]! + colour[2]!
  const lighter = total(own) / total(drawn)
  // Fair strands differ less; more would be stripes.
  const contrast = mix(1.35, 1.05, smoothStep(total(own), 0.6, 1.3))
  for (const [channel, plane] of planesOf(fringe).entries()) {
    const mean = drawn[channel]!
    const gain = (mix(1, lighter, 0.5) / lighter) * (own[channel]! / mean)
    for (let at = 0; at < plane.length; at++)
      if (fringe.alpha[at]! > 0) plane[at] = clamp(mean * gain * (plane[at]! / mean) ** contrast)
  }
}
