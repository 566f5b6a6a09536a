import { type Soft, softOn } from '@server/generator/faces/hairMask'
import type { FaceStudy } from '@server/generator/faces/study'
import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { combine, luminanceOf, product, reducedValues, stretchedValues } from '@server/generator/pixels/values'
import { mix, smoothStep } from '@/platform/numbers'

/** What surrounds a hairline is smooth: it is worked out in a picture where a face has this size. */
export const faceSize = 80

/** How far sure colours are looked for, in shares of the face's size, and how much those count: the nearest, or the usual. */
const reaches = {
  nearest: [
    [0.02, 1],
    [0.05, 0.03],
    [0.15, 0.001],
  ],
  usual: [
    [0.15, 1],
    [0.4, 0.01],
  ],
} as const

/**
 * Where hair begins it gets thin, and a mask ends by a line of its own. There each pixel is as much hair as its colour is on
 * the way from the skin beside it to the hair above. What is `kept` is no hair, however dark.
 */
export function thinnedAtSkin(picture: Picture, face: FaceStudy, share: Values, skin: Values, kept: Values): Values {
  const { size, down } = face
  const { width, height } = picture
  const scale = Math.min(1, faceSize / size)
  const [w, h] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const small = (plane: Values) => reducedValues(plane, width, height, w, h)
  const { flesh, hair, beside, reach } = besideSkin(planesOf(picture).map(small), w, h, size * scale, {
    ...{ share: small(share), skin: small(skin), kept: small(kept) },
  })
  const large = (plane: Values) => stretchedValues(plane, w, h, width, height)
  const [near, free] = [large(beside), large(reach)]
  const { along, sure, strange } = wayToHair(planesOf(picture), flesh.map(large), hair.map(large))
  const soft = softOn(width, height, size)
  const [even, deep] = [soft(share, 0.02), soft(share, 0.035).map((value) => smoothStep(value, 0.85, 0.99))]
  const light = luminanceOf(picture)
  const [pale, usual] = [flesh, hair].map(([red, green, blue]) =>
    large(luminanceOf({ width: w, height: h, red: red!, green: green!, blue: blue! })),
  ) as [Values, Values]
  // What is darker than both is the hair's own shade, if it is no skin, and all the more where the mask shows hair.
  const darker = light.map((value, at) => value / (Math.min(pale[at]!, usual[at]!) + 0.01))
  const hole = darker.map((value, at) => smoothStep(value, 0.6, 0.4) * smoothStep(skin[at]!, 0.6, 0.2))
  // Shade on the skin is no hair, and shine on the hair no skin: least of all far inside.
  const thin = along.map((value, at) =>
    Math.max(
      smoothStep(value, mix(0.1, 0, deep[at]!), mix(0.75, 0.3, deep[at]!)),
      share[at]! * Math.max(smoothStep(strange[at]!, 0.2, 0.4), smoothStep(darker[at]!, 0.95, 0.75)),
      hole[at]!,
    ),
  )
  const brows = face.at(9)
  const aboveBrows = (at: number) =>
    smoothStep(
      ((at % width) - brows.x) * down.x + (Math.floor(at / width) - brows.y) * down.y,
      -0.06 * size,
      -0.14 * size,
    )
  // A lash beside the hair is none of it, but a thin lock on the forehead is.
  const solid = soft(thin, 0.012).map((value) => smoothStep(value, 0.4, 0.8))
  return share.map((value, at) => {
    const hairy = thin[at]!
    // Where the mask shows none, the shade of a lock lies on the skin.
    const grown =
      Math.max(hole[at]!, smoothStep(along[at]!, 0.4, 0.85)) * free[at]! * Math.max(solid[at]!, aboveBrows(at))
    const told = hairy > value ? mix(value, hairy, grown) : hairy
    // Fair hair has the colour of skin: nobody sees where it begins.
    return mix(value, mix(even[at]!, told, Math.max(sure[at]!, hole[at]!)), near[at]!)
  })
}

/** Everywhere the colour of what the mask holds there. */
export function coloursNear(planes: Values[], mask: Values, soft: Soft, reach: keyof typeof reaches): Values[] {
  const around = (values: Values) =>
    reaches[reach]
      .map(([spread, weight]) => soft(values, spread).map((value) => value * weight))
      .reduce<Values>((one, other) => combine(one, other, (a, b) => a + b), new Float32Array(mask.length))
  const all = around(mask)
  return planes.map((plane) => combine(around(product(plane, mask)), all, (sum, part) => sum / (part + 1e-7)))
}

interface Beside {
  /** The colours of the nearest skin and hair. */
  flesh: Values[]
  hair: Values[]
  /** Where skin is near. */
  beside: Values
  /** Where there may be more hair than the mask holds. */
  reach: Values
}

function besideSkin(
  planes: Values[],
  width: number,
  height: number,
  size: number,
  { share, skin, kept }: Record<'share' | 'skin' | 'kept', Values>,
): Beside {
  const soft = softOn(width, height, size)
  const coloursOf = (mask: Values, reach: keyof typeof reaches) => coloursNear(planes, mask, soft, reach)
  const besideOf = (bare: Values) => soft(bare, 0.05).map((value) => smoothStep(value, 0.01, 0.08))
  const [close, around] = [soft(share, 0.012), soft(share, 0.035)]
  let bare = combine(skin, close, (value, hair) => smoothStep(value, 0.8, 0.99) * smoothStep(hair, 0.06, 0.01))
  const beside = besideOf(bare)
  const inside = combine(around, beside, (value, edge) => smoothStep(value, 0.9, 0.99) * (1 - 0.98 * edge))
  const usual = wayToHair(planes, coloursOf(bare, 'usual'), coloursOf(inside, 'usual'))
  // Hair behind an ear or a cheek passes for their shade, and a patch of skin that the mask holds for hair.
  bare = bare.map((value, at) => value * (1 - usual.sure[at]! * smoothStep(usual.along[at]!, 0.45, 0.65)))
  const thick = inside.map((value, at) => value * (1 - 0.98 * usual.sure[at]! * smoothStep(usual.along[at]!, 0.6, 0.4)))
  const hair = coloursOf(thick, 'nearest')
  let flesh = coloursOf(bare, 'nearest')
  // Towards the hair the skin lies in its shade: from step to step it is told by what is next to it.
  for (let round = 0; round < 2; round++) {
    const way = wayToHair(planes, flesh, hair)
    const reached = soft(bare, 0.02)
    bare = bare.map((value, at) =>
      Math.max(value, smoothStep(way.along[at]!, 0.22, 0.12) * way.sure[at]! * smoothStep(reached[at]!, 0.02, 0.1)),
    )
    flesh = coloursOf(bare, 'nearest')
  }
  const reach = combine(
    soft(share, 0.07),
    soft(kept, 0.02),
    (near, other) => smoothStep(near, 0.01, 0.12) * smoothStep(other, 0.2, 0.02),
  )
  return { flesh, hair, beside: combine(beside, besideOf(bare), Math.max), reach }
}

/**
 * How far each pixel is on the way from the colour of skin to that of hair, how surely one can tell, and how far beside that
 * way it lies, as shine and bright streaks do.
 */
export function wayToHair(
  planes: readonly Values[],
  flesh: Values[],
  hair: Values[],
): Record<'along' | 'sure' | 'strange', Values> {
  const sure = new Float32Array(planes[0]!.length)
  const [along, strange] = [new Float32Array(sure.length), new Float32Array(sure.length)]
  for (let at = 0; at < along.length; at++) {
    let [sum, apart, own] = [0, 1e-6, 0]
    for (let channel = 0; channel < 3; channel++) {
      const from = flesh[channel]![at]!
      const way = hair[channel]![at]! - from
      const change = planes[channel]![at]! - from
      sum += change * way
      own += change * change
      apart += way * way
    }
    along[at] = sum / apart
    strange[at] = Math.sqrt(Math.max(0, own - (sum * sum) / apart) / apart)
    sure[at] = smoothStep(Math.sqrt(apart), 0.15, 0.35)
  }
  return { along, sure, strange }
}
