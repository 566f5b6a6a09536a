import { dyed, type Hair } from '@server/generator/faces/dye'
import { softOn } from '@server/generator/faces/hairMask'
import type { FaceStudy } from '@server/generator/faces/study'
import { tintOf } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf } from '@server/generator/pixels/picture'
import { statisticsOf } from '@server/generator/pixels/values'
import { endsOf } from '@server/generator/repair/levels'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Hair, beard and brows turn grey strand by strand; `grey` from 0 to 1. */
export function greyed(hair: Hair, picture: Picture, grey: number): Picture {
  const { study, face, parts } = hair
  const skinLight = statisticsOf(study.light, parts.skin).mean
  const bright = clamp(0.46 + 0.36 * skinLight, 0.56, 0.76) + 0.05 * smoothStep(grey, 0.7, 1)
  // In a dim room white hair is dim as well.
  const white = Math.min(bright, Math.max(0.3, endsOf(study.light).high * 0.95))
  // White hair is never quite neutral.
  const tone: Colour = [white * 1.008, white * 0.996, white * 0.98]
  const { width } = picture
  const amount = (at: number) => greyAt(face, at % width, Math.floor(at / width), grey)
  return withGreyBrows(hair, dyed(hair, picture, { colour: () => tone, amount }), skinLight, grey)
}

/** The temples turn first, the crown last. */
function greyAt({ centre, right, down, size }: FaceStudy, x: number, y: number, grey: number): number {
  const [dx, dy] = [x - centre.x, y - centre.y]
  const across = Math.abs(dx * right.x + dy * right.y) / size
  const below = (dx * down.x + dy * down.y) / size
  const temple = smoothStep(across, 0.3, 0.5) * smoothStep(below, -0.75, -0.4) * smoothStep(below, 0.5, 0.1)
  return clamp(grey * 1.02 + temple * 0.25 * smoothStep(grey, 0, 0.3) * (1 - grey))
}

/** The hairs of the brows pale, the skin between them stays. */
function withGreyBrows({ study, face, parts, mask }: Hair, picture: Picture, skinLight: number, grey: number): Picture {
  const { light } = study
  const soft = softOn(picture.width, picture.height, face.size)
  const tint = tintOf(parts.skinColour)
  const even = soft(light, 0.012)
  for (let at = 0; at < light.length; at++) {
    const dark = mask.brows[at]!
    const share = Math.max(dark, parts.brows[at]! * 0.4) * grey
    if (share < 0.01) continue
    const pale = light[at]! + (skinLight * 0.78 - even[at]!) * dark * (0.25 + 0.35 * grey)
    for (const [index, plane] of planesOf(picture).entries())
      plane[at] = clamp(mix(plane[at]!, pale * mix(1, tint[index]!, 0.6), share))
  }
  return picture
}
