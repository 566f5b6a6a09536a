import { lips, oval, pointsAt } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { connected } from '@server/generator/people/connected'
import { mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, luminanceOf, merged } from '@server/generator/pixels/values'
import { type Pose, toHead, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import { minus, unit } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

/** Hair and beard in whole locks: no gaps, and no dark strings of the old clothes. */
export function locksOf({ hair, face, picture: { width, height } }: Sitter): Values {
  const near = blurred(hair, width, height, face.size * 0.05)
  return hair.map((value, at) => Math.max(value * smoothStep(near[at]!, 0.25, 0.5), smoothStep(near[at]!, 0.5, 0.7)))
}

/** Between the ends of long hair the old clothes show: there it takes its own colour. */
function withOwnHair(person: Picture, { hair, face }: Sitter, locks: Values, pose: Pose, isMan: boolean): Picture {
  const { width } = person
  const light = luminanceOf(person)
  const chin = face.chin.y - face.size * 0.1
  const own = [0, 0, 0]
  const lights: number[] = []
  for (let at = 0; at < chin * width; at += 3) {
    if (hair[at]! < 0.95) continue
    lights.push(light[at]!)
    for (const [channel, plane] of planesOf(person).entries()) own[channel]! += plane[at]!
  }
  if (lights.length < 50) return person
  lights.sort((one, other) => one - other)
  const brightest = lights[Math.floor(lights.length * 0.97)]! * 1.1 + 0.04
  const mean = lights.reduce((sum, value) => sum + value, 0) / lights.length
  // Fair hair shines as bright as any cloth.
  const isDark = smoothStep(mean, 0.42, 0.3)
  const tint = own.map((value) => value / lights.length / (mean + 1e-3))
  const planes = planesOf(person)
  const strange = light.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    // Beards have a colour of their own.
    const isBeside = Math.abs(x - face.centre.x) > (y < chin || isMan ? pose.scale * 7.5 : 0)
    if (locks[at]! < 0.05 || y < face.centre.y || !isBeside) return 0
    const apart = Math.hypot(...planes.map((plane, channel) => plane[at]! - tint[channel]! * value))
    // What shines has more of every colour.
    const away = apart * (0.5 / Math.max(value, 0.5)) ** 1.5
    return (
      smoothStep(y, face.centre.y, face.centre.y + pose.scale * 3) *
      Math.max(smoothStep(away, 0.13, 0.24), isDark * smoothStep(value, brightest + 0.12, brightest + 0.25))
    )
  })
  let index = 0
  return mapPlanes(person, (plane) => {
    const channel = index++
    return plane.map((value, at) => mix(value, tint[channel]! * mean ** 0.35 * light[at]! ** 0.65, strange[at]!))
  })
}

/** The head without clothes and hands, hair wherever it hangs, and what the photo shows of the neck within `throat`. */
export function headOnly(
  photo: Picture,
  sitter: Sitter,
  locks: Values,
  pose: Pose,
  throat: Values,
  isMan: boolean,
): Picture {
  const { face, skin, hair, wears } = sitter
  const person = withOwnHair(photo, sitter, locks, pose, isMan)
  const { width, height } = person
  const corner = toHead(pose, 0, 0)
  const [toRight, down] = [minus(toHead(pose, 1, 0), corner), minus(toHead(pose, 0, 1), corner)]
  const near = blurred(hair, width, height, face.size * 0.05)
  // Lips and teeth are no skin; from the side, lips stand out of the face.
  const rings = [grown(pointsAt(face.landmarks, oval), 1.03), grown(pointsAt(face.landmarks, lips), 1.3)]
  const inner = merged(...rings.map((ring) => filled(width, height, ring, face.size * 0.015)))
  const [middleX, middleY] = toPhoto(pose, [0, 2, -4.5])
  const [upX, upY] = unit([pose.axes[1][0], pose.axes[1][1], 0])
  const alpha = person.alpha!.map((value, at) => {
    if (value < 0.003) return 0
    const [x, y] = [at % width, Math.floor(at / width)]
    const high = corner[1] + toRight[1] * x + down[1] * y
    const [across, up] = [(x - pose.middle[0]) / pose.scale, (-y - pose.middle[1]) / pose.scale]
    const right = (across - middleX) * upY - (up - middleY) * upX
    // A face seen from the side stands out before its head.
    const aside = Math.abs(right) - 5 * Math.max(0, Math.sign(right) * pose.axes[2][0])
    // Beside the jaw a collar can stand up, and a neck is only as wide as the one that stands in the costume.
    const atEars = high - 4 * pose.axes[1][2]
    const isBody = Math.max(smoothStep(atEars, -3, -1.5), smoothStep(Math.max(skin[at]!, locks[at]!), 0.2, 0.6))
    const jaw = mix(5.6, 8.6, smoothStep(atEars, -5.5, -1.8))
    const isHead = Math.max(inner[at]!, smoothStep(aside, jaw + 0.25, jaw - 0.25) * isBody)
    // Beside the head there are hands and shoulders, and loose hair.
    const solid = smoothStep(value, 0.8, 0.97)
    const isLoose = smoothStep(near[at]!, mix(0.02, 0.3, solid), mix(0.1, 0.6, solid)) * (1 - skin[at]!)
    const isHand = skin[at]! * smoothStep(aside, 9.2, 10)
    const isOwn = wears.hat
      ? 1
      : Math.max(inner[at]!, Math.max(locks[at]!, isLoose, skin[at]!, smoothStep(aside, 9.4, 8.6)) * (1 - isHand))
    return (
      value *
      mix(Math.min(1, Math.max((locks[at]! + skin[at]! * throat[at]!) * 1.4, isHead)), isOwn, smoothStep(high, -1, 1))
    )
  })
  return behindNeck({ ...person, alpha: connected(alpha, width, height, face.centre) }, locks, face)
}

/** Between the neck and long hair there is more hair, in the dark. */
function behindNeck(head: Picture, locks: Values, { centre, size }: FaceStudy): Picture {
  const { width, height } = head
  const seen = head.alpha!
  const dark = new Float32Array(seen.length)
  const [middle, beside] = [centre.x, size * 0.5]
  for (let y = Math.round(centre.y); y < height; y++) {
    let [first, last, hairs] = [width, -1, 0]
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (seen[at]! < 0.6) continue
      first = Math.min(first, x)
      last = x
      // A beard hides no hair.
      if (locks[at]! > 0.6 && Math.abs(x - middle) > beside) hairs++
    }
    if (hairs > (last - first) * 0.12) dark.fill(1, y * width + first, y * width + last)
  }
  const soft = blurred(dark, width, height, 1.2).map(
    // The tips of locks stay free.
    (value, at) => smoothStep(value, 0.5, 1) * smoothStep(locks[at]!, 0.9, 0.5),
  )
  const hair = planesOf(head).map((plane) => {
    let [sum, count] = [0, 1e-6]
    for (let at = 0; at < plane.length; at += 5) {
      if (locks[at]! < 0.9) continue
      sum += plane[at]!
      count++
    }
    return (sum / count) * 0.5
  })
  let index = 0
  const alpha = seen.map((value, at) => Math.max(value, soft[at]!))
  return mapPlanes({ ...head, alpha }, (plane) => {
    const own = hair[index++]!
    return plane.map((value, at) => (soft[at]! > seen[at]! ? mix(own, value, seen[at]! / alpha[at]!) : value))
  })
}
