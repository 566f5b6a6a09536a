import { beanie } from '@server/generator/characters/extras'
import { lightOf } from '@server/generator/characters/growth'
import { hatMeshes } from '@server/generator/characters/hats'
import type { OwnHair } from '@server/generator/characters/ownHair'
import type { Study } from '@server/generator/faces/study'
import type { IntoPhoto } from '@server/generator/heads/cells'
import { copiedHat } from '@server/generator/heads/copiedHat'
import { scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import { hex } from '@server/generator/render/colour'
import type { Mesh } from '@server/generator/render/mesh'

export interface SeenHat {
  colour: Colour
}

/** The hat of the photo: with a brim it is made anew, a cap or a scarf keeps its cloth, band and badge. */
export function hatOn(
  { colour }: SeenHat,
  isAside: boolean,
  own: OwnHair,
  into: IntoPhoto,
  under: readonly Mesh[],
): Mesh[] {
  if (own.brimmed) {
    const { low, tall, back, colour, band } = own.brimmed
    // The sculpted skull is larger than life, and must not look out of the crown.
    const roomy = { ...own.brimmed, low: low - 0.5, back: Math.min(back, 0.14), tall: Math.max(tall, 16 - low) }
    return hatMeshes(roomy, hex(colour), hex(band))
  }
  if (!own.hat) return []
  // A cap seen from the side can't be copied to the front.
  if (!isAside) return copiedHat(own.hat, into, under)
  return beanie(lightOf(colour), lightOf(scaled(colour, 0.6)))
}

/** What is as green as the trees around it hangs from one of them. */
export function isLeaves({ picture: { red, green, blue }, person }: Study, [r, g, b]: Colour): boolean {
  if (g < Math.max(r, b) * 1.4) return false
  let [leaves, all] = [0, 0]
  for (let at = 0; at < person.length; at += 31) {
    if (person[at]! > 0.3) continue
    all++
    if (green[at]! > Math.max(red[at]!, blue[at]!) * 1.12) leaves++
  }
  return leaves > all * 0.4
}
