import type { FaceStudy, Study } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import { mixed } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred, combine, guided, luminanceOf, product, statisticsOf } from '@server/generator/pixels/values'
import { warped, warpedValues, warpFrom } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface HairWish {
  colour?: Colour
  /** The ends in another colour than the roots. */
  ends?: Colour
  waves?: boolean
  volume?: boolean
}

/** Changes the hair that is there; `hair` tells where. */
export function withHair(study: Study, face: FaceStudy, wish: HairWish, seed: number, hair: Values): Picture {
  const { picture } = study
  const coloured = wish.colour ? dyed(picture, hair, wish.colour, face, wish.ends) : picture
  return wish.volume || wish.waves ? shapedHair(coloured, hair, face, wish, seed) : coloured
}

/**
 * Dye moves the mean of the hair's light to the new colour and keeps what each strand and each shadow differ from it. At
 * soft edges only the hair's share of a pixel changes: the background shining through must not count as light hair.
 */
function dyed(picture: Picture, hair: Values, colour: Colour, face: FaceStudy, ends?: Colour): Picture {
  const { width, height } = picture
  const core = blurred(hair, width, height, face.size * 0.01).map((value) => smoothStep(value, 0.88, 0.99))
  const around = (spread: number) => {
    const weight = blurred(core, width, height, face.size * spread)
    return planesOf(picture).map((plane) => {
      const soft = blurred(product(plane, core), width, height, face.size * spread)
      return soft.map((value, at) => value / Math.max(1e-4, weight[at]!))
    })
  }
  const [close, wide] = [around(0.02), around(0.12)]
  const covered = blurred(core, width, height, face.size * 0.02)
  // What the hair alone looks like, also where something else shows through it.
  const own = planesOf(picture).map((plane, index) =>
    plane.map((value, at) => {
      const beside = mix(wide[index]![at]!, close[index]![at]!, smoothStep(covered[at]!, 0.02, 0.15))
      return mix(beside, value, core[at]!)
    }),
  ) as [Values, Values, Values]
  const seen = luminanceOf({ ...picture, red: own[0], green: own[1], blue: own[2] })
  const broad = luminanceOf({ ...picture, red: wide[0]!, green: wide[1]!, blue: wide[2]! })
  const mean = statisticsOf(seen, core).mean
  // In relative steps black hair has much more contrast, and noise, than fair hair.
  const steps = (value: number, from: number) => Math.log((value + 0.03) / (from + 0.03))
  const [dye, endDye] = [hairTone(colour), ends && hairTone(ends)]
  const wanted = brightness(dye)
  const lift = smoothStep(wanted - mean, 0.02, 0.36)
  // Bleaching would turn the noise of black hair into sand.
  const calm = guided(seen, seen, width, height, Math.max(1, face.size * 0.012), 0.04)
  const light = combine(seen, calm, (value, even) => mix(value, even, lift * 0.75))
  const strands = light.map((value, at) => steps(value, broad[at]!))
  const shades = broad.map((value) => steps(value, mean))
  const [fine, coarse] = [statisticsOf(strands, core).spread, statisticsOf(shades, core).spread]
  const strandGain = clamp(mix(0.46, 0.27, lift) / (fine + 0.02), 0.3, 2.2)
  const shadeGain = clamp(mix(0.42, 0.25, lift) / (coarse + 0.02), 0.3, 1.6)
  const result = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  const planes = planesOf(result)
  for (let at = 0; at < hair.length; at++) {
    const share = hair[at]!
    if (share < 0.004) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    const below = ((x - face.centre.x) * face.down.x + (y - face.centre.y) * face.down.y) / face.size
    const tone = endDye ? mixed(dye, endDye, smoothStep(below, -0.1, 0.75)) : dye
    const base = brightness(tone)
    const value =
      base *
      (1 - 0.24 * lift * smoothStep(mean, 0.45, 0.15)) *
      Math.exp(strands[at]! * strandGain + shades[at]! * shadeGain)
    // Blonde in the shade is brown, not olive.
    const brown = tone[0] > tone[1] ? 0.5 * clamp(tone[1] - tone[2]) * clamp(1 - value / base) : 0
    for (let index = 0; index < 3; index++) {
      const full = tone[index]! * (index === 1 ? 1 - brown : 1)
      // Shadows between strands are deeper in colour, shine is paler.
      const target =
        value < base
          ? value * (full / base) ** (1 + 0.25 * (1 - value / base))
          : mix(full, base, 0.15) * (1 + 0.45 * (1 - Math.exp((1 - value / base) / 0.6)) + 0.06 * (value / base - 1))
      const old = planes[index]![at]!
      const dyedValue = old + (target - own[index]![at]!) * share
      // Never past both: that would draw a rim where the mask holds a little too much.
      planes[index]![at] = clamp(dyedValue, Math.min(old, target), Math.max(old, target))
    }
  }
  return result
}

/** The blackest hair still shines. */
const hairTone = (colour: Colour): Colour =>
  mixed(colour, [0.3, 0.29, 0.29], 0.25 * smoothStep(brightness(colour), 0.2, 0.05))

const brightness = ([red, green, blue]: Colour): number => 0.299 * red + 0.587 * green + 0.114 * blue

function shapedHair(
  picture: Picture,
  hair: Float32Array,
  face: FaceStudy,
  { volume, waves }: HairWish,
  seed: number,
): Picture {
  const { width, height } = picture
  const noise = noiseFrom(seed)
  const { size, centre } = face
  // Ears, neck and face keep their shape.
  const near = blurred(hair, width, height, size * 0.07)
  const below = (x: number, y: number) => ((x - centre.x) * face.down.x + (y - centre.y) * face.down.y) / size
  /** Locks lie side by side, and each swings in its own time. */
  const swing = (x: number, y: number) => (y / size) * 13 + noise(x / size / 0.3, y / size / 1.1) * 8
  const movable = (x: number, y: number, at: number) =>
    smoothStep(Math.hypot(x - centre.x, y - centre.y) / size, 0.5, 0.75) * smoothStep(near[at]!, 0.03, 0.5)
  const waved = (x: number, y: number) => (waves ? smoothStep(below(x, y), -0.25, 0.35) : 0)
  const warp = warpFrom(width, height, 4, (x, y) => {
    const at = Math.round(clamp(y, 0, height - 1)) * width + Math.round(clamp(x, 0, width - 1))
    const [dx, dy] = [x - centre.x, y - centre.y]
    const free = movable(x, y, at)
    const grow = volume ? 0.15 * free * smoothStep(Math.hypot(dx, dy) / size, 1.6, 1) : 0
    return {
      x: x - dx * grow + Math.sin(swing(x, y)) * free * waved(x, y) * size * 0.042,
      y: y - dy * grow,
    }
  })
  const moved = warpedValues(hair, width, height, warp)
  // Fuller hair lies over what was there; forehead and ears must not grow with it.
  const shaped = volume ? blended(picture, warped(picture, warp), moved) : warped(picture, warp)
  if (!waves) return shaped
  // Where a lock bends towards the light it shines, and behind each bend lies a shade.
  const shade = moved.map((share, at) => {
    if (share < 0.01) return 1
    const [x, y] = [at % width, Math.floor(at / width)]
    return 1 + Math.cos(swing(x, y)) * share * movable(x, y, at) * waved(x, y) * 0.24
  })
  return mapPlanes(shaped, (plane) => plane.map((value, at) => clamp(value * shade[at]!)))
}
