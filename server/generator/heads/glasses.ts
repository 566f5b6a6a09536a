import { type LensForm, lensFormOf } from '@server/generator/characters/eyeglasses'
import { lightOf } from '@server/generator/characters/growth'
import { solid } from '@server/generator/characters/surfaces'
import type { EyeWear } from '@server/generator/faces/bareEyes'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import type { Sculpture } from '@server/generator/heads/sculpture'
import { brightness, mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { statisticsOf } from '@server/generator/pixels/values'
import { type Mesh, sheet, tube } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { clamp, mix, sumOf } from '@/platform/numbers'

export interface OwnGlasses extends LensForm {
  thick: number
  colour: Colour
  /** Hides the eyes. */
  isDark: boolean
}

const usualLens: LensForm = { wide: 2.6, tall: 2.2, corners: 1.05 }

export function glassesIn({ study: { picture }, face }: KnownPerson, { mask: frame, isDark }: EyeWear): OwnGlasses {
  const form = (!isDark && lensFormOf(picture, face, frame)) || usualLens
  // Both rims and the bridge, as long as they are.
  const long = 2 * Math.PI * (form.wide + form.tall) + 1.5
  const thick = (sumOf(frame) * (15 / face.size) ** 2) / long
  return { ...form, thick: isDark ? 0.4 : clamp(thick * 1.2, 0.2, 0.46), colour: frameColour(picture, frame), isDark }
}

/** What a frame is like without the room that it mirrors. */
function frameColour(picture: Picture, mask: Values): Colour {
  const sure = mask.map((value) => (value > 0.7 ? 1 : 0))
  const seen = planesOf(picture).map((plane) => statisticsOf(plane, sure).mean) as unknown as Colour
  const light = brightness(seen)
  return scaled(mixed(seen, [light * 1.1, light, light * 0.9], 0.6), 0.6)
}

/** The same frames, as large as a child's eyes need them. */
export function glassesOn(
  { eye, front, age }: Sculpture,
  { wide, tall, corners, thick, colour, isDark }: OwnGlasses,
  hidesEars: boolean,
): Mesh[] {
  const frame = { ...solid(lightOf(colour), 0.5, 40), light: true }
  const [x0, y0] = [eye.centre[0] + 0.05, eye.centre[1] + 0.1]
  const size = Math.max(mix(1.13, 0.98, age.grown), (eye.wide + 0.45) / wide, (eye.upper + 0.35) / tall)
  const [across, up] = [Math.min(wide * size, x0 - 0.3), Math.min(tall * size, 2.75)]
  // They clear the lashes and the bone of the brows.
  const ahead = Math.max(
    eye.centre[2] + eye.radius + 0.75,
    front(x0, y0 + up) + 0.35,
    front(x0 - across, y0 + up) + 0.2,
  )
  const radius = clamp(thick * 0.5, 0.1, 0.23)
  // 1 is an oval; less goes further into the corners.
  const power = clamp(1 - Math.log(corners) / Math.log(Math.SQRT2), 0.5, 1)
  const soft = (value: number) => Math.sign(value) * Math.abs(value) ** power
  const back = (x: number) => ahead - 0.035 * x * x
  const dark = { ...solid([0.012, 0.011, 0.013], 0.9, 60), light: true }
  const lens = (side: number) =>
    sheet(
      48,
      6,
      (u, v): Vec => {
        const turn = side * u * 2 * Math.PI
        const x = x0 + soft(Math.cos(turn)) * across * (1 - v)
        return [side * x, y0 + soft(Math.sin(turn)) * up * (1 - v), back(x) + 0.25 * (1 - (1 - v) ** 2)]
      },
      dark,
      true,
    )
  return [
    ...[-1, 1].flatMap((side) => {
      const rim = Array.from({ length: 65 }, (_, index): Vec => {
        const turn = (index / 64) * 2 * Math.PI
        const x = x0 + soft(Math.cos(turn)) * across
        return [side * x, y0 + soft(Math.sin(turn)) * up, back(x)]
      })
      const hinge = x0 + across
      const arm: Vec[] = [
        [side * hinge, y0 + 0.6, back(hinge)],
        // Under hair it lies on the temple.
        ...(hidesEars
          ? [[side * (hinge + 0.35), y0 + 0.6, back(hinge) - 2.6] as const]
          : [
              [side * Math.max(hinge + 0.3, 7.5), y0 + 0.6, back(hinge) - 2.6] as const,
              [side * 8.2, y0 + 0.3, -2] as const,
            ]),
      ]
      return [
        tube(rim, () => radius, frame, 10, true),
        tube(arm, () => radius, frame, 8),
        ...(isDark ? [lens(side)] : []),
      ]
    }),
    tube(
      Array.from({ length: 9 }, (_, index): Vec => {
        const x = (index / 4 - 1) * (x0 - across)
        return [x, y0 + 0.35 + 0.25 * Math.cos((index / 4 - 1) * 1.5), Math.max(ahead, front(0, y0 + 0.4) + 0.2)]
      }),
      () => radius,
      frame,
      8,
    ),
  ]
}
