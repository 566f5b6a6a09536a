import { leftEye, lips, mouth, nostrils, oval, rightEye } from '@server/generator/faces/landmarks'
import { areaOf, belowOf, browsOf } from '@server/generator/faces/swap/areas'
import type { Head } from '@server/generator/faces/swap/head'
import { brightness } from '@server/generator/pixels/colour'
import type { Picture, Values } from '@server/generator/pixels/picture'
import { blurred, combine, luminanceOf, merged, product } from '@server/generator/pixels/values'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Blots are wider than pores and narrower than the light on a whole face, in shares of it. */
const [finest, widest] = [0.005, 0.4]
/** So much of a blot goes; whoever blushes still does a little. */
const wayToEven = 0.85
/** A window that shines on lips makes them pale and blue; on another head they are at least as red as skin. */
const mostBlue = 0.14

/**
 * A head whose skin has one colour, whatever is red, yellow or grey in places: two faces have their blots in different ones,
 * and together they look like bruises. Its light stays.
 */
export function withEvenSkin(head: Head): Head {
  const { picture, face, covered, beard, glasses } = head
  const { width, height } = picture
  const part = areaOf(face, width, height)
  const others = merged(
    ...[leftEye, rightEye].map((eye) => part(eye, 1.2, 0.012)),
    ...browsOf(face, width, height, 1.05),
    ...[part(lips, 1.25, 0.012), part(nostrils, 1.2), covered, beard, glasses],
  )
  // A forehead goes on above the outline, up to the hair.
  const below = belowOf(face, 9, width)
  const forehead = part(oval, 1.35, 0.05).map((value, at) => value && value * smoothStep(below(at), 0.02, -0.1))
  const skin = combine(merged(part(oval, 0.98, 0.02), forehead), others, (value, other) => value * (1 - other))
  const light = luminanceOf(picture)
  const around = (plane: Values, spread: number) => {
    const [sum, weight] = [product(plane, skin), skin].map((values) =>
      blurred(values, width, height, face.size * spread),
    ) as [Values, Values]
    return combine(sum, weight, (value, share) => value / (share + 1e-4))
  }
  const shining = combine(part(lips, 1.25, 0.012), part(mouth, 1.1), (value, inside) => value * (1 - inside))
  const [reds, blues] = [picture.red, picture.blue].map((plane, channel) => {
    const tint = combine(plane, picture.green, (value, green) => Math.log((value + least) / (green + least)))
    const [near, far] = [around(tint, finest), around(tint, widest)]
    return tint.map((value, at) => {
      const usual = far[at]!
      const onLips = channel ? Math.min(value, usual + mostBlue) : Math.max(value, usual)
      return mix(value - (near[at]! - usual) * skin[at]! * wayToEven, onLips, shining[at]!)
    })
  }) as [Values, Values]
  const result: Picture = {
    width,
    height,
    red: picture.red.slice(),
    green: picture.green.slice(),
    blue: picture.blue.slice(),
  }
  for (let at = 0; at < light.length; at++) {
    if (skin[at]! < 0.01 && shining[at]! < 0.01) continue
    const [red, blue] = [Math.exp(reds[at]!), Math.exp(blues[at]!)]
    const green = light[at]! / brightness([red, 1, blue])
    result.red[at] = clamp(green * red)
    result.green[at] = clamp(green)
    result.blue[at] = clamp(green * blue)
  }
  return { ...head, picture: result }
}
const least = 0.01
