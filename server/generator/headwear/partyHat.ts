// A paper cone for birthdays: it stands on the hair, a little aslant.
import type { Made } from '@server/generator/headwear/crowns'
import { pompom } from '@server/generator/headwear/hats'
import type { HeadFit } from '@server/generator/headwear/headFit'
import { tint } from '@server/generator/headwear/walls'
import { hex, type Light } from '@server/generator/render/colour'
import { type Surface, sheet } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

const [pink, sun, white] = [hex('#e5397a'), hex('#f7c531'), hex('#fbf7ef')]

/** Stripes run around it from the rim to the tip, and small dots lie between them. */
const paper = (colour: Light): Surface => ({
  paint(spot) {
    const stripe = (spot.u * 6 + spot.v * 1.5) % 1
    const [across, along] = [((stripe * 2) % 1) - 0.5, ((spot.v * 7) % 1) - 0.5]
    const isDot = stripe < 0.5 && Math.hypot(across, along * 1.1) < 0.2
    tint(spot, isDot ? sun : stripe < 0.5 ? colour : white, 1)
    spot.gloss = 0.12
    spot.tight = 12
  },
})

/** Half as wide as the head, and so far below the top of the hair that nothing shows between both. */
const [wide, sunk] = [4.9, 1.9]
const lean = 0.16

export function partyHat({ top, end }: HeadFit, own?: Light): Made {
  const foot = top - sunk
  // Where the photo ends above the head, it is a smaller one.
  const tall = clamp(end - foot - 1.2, 8, 13)
  const slim = mix(0.74, 1, smoothStep(tall, 8, 12))
  const at = (right: number, up: number, near: number): Vec => [
    0.8 + right + up * lean,
    foot + up - right * lean,
    near - 3.4,
  ]
  const cone = sheet(
    96,
    60,
    (u, v) => {
      const turn = u * 2 * Math.PI
      const half = wide * slim * (1 - v) + 0.12
      return at(Math.sin(turn) * half, v * tall, Math.cos(turn) * half)
    },
    paper(own ?? pink),
    true,
  )
  const tip = smoothStep(tall, 5, 13) * 0.7 + 0.7
  return { front: [cone, pompom(at(0, tall, 0), tip, sun)], back: [] }
}
