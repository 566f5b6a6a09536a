import { dyed, type Hair, hairOf } from '@server/generator/faces/dye'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import type { FaceStudy } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import { mixed } from '@server/generator/pixels/colour'
import { type Colour, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import { warped, warpedValues, warpFrom } from '@server/generator/pixels/warp'
import { clamp, smoothStep } from '@/platform/numbers'

export interface HairWish {
  colour?: Colour
  /** The ends in another colour than the roots. */
  ends?: Colour
  waves?: boolean
  volume?: boolean
}

/** Changes the hair that is there. */
export async function withHair(person: KnownPerson, wish: HairWish, seed: number): Promise<Picture> {
  const { study, face } = person
  const coloured = wish.colour ? inColour(await hairOf(person), wish.colour, wish.ends) : study.picture
  if (!wish.volume && !wish.waves) return coloured
  return shapedHair(coloured, (await person.looseParts()).hair, face, wish, seed)
}

/** The beard keeps its colour: whoever dyes the hair rarely means it. */
function inColour(hair: Hair, colour: Colour, ends?: Colour): Picture {
  const { picture } = hair.study
  const { centre, down, size } = hair.face
  const [dye, endDye] = [naturalDye(colour), ends && naturalDye(ends)]
  const below = (at: number) =>
    (((at % picture.width) - centre.x) * down.x + (Math.floor(at / picture.width) - centre.y) * down.y) / size
  return dyed(hair, picture, {
    colour: endDye ? (at) => mixed(dye, endDye, smoothStep(below(at), -0.1, 0.75)) : () => dye,
    amount: (at) => smoothStep(hair.mask.beard?.[at] ?? 0, 0.2, 0.02),
  })
}

const copper: Colour = [0.58, 0.27, 0.13]

/** The blackest hair still shines, and red hair is the colour of copper: a pure red is only ever a wig. */
function naturalDye(colour: Colour): Colour {
  const [red, green, blue] = colour
  const pureRed = smoothStep(red - Math.max(green, blue), 0.35, 0.5) * smoothStep(green / (red + 0.01), 0.45, 0.3)
  const light = 0.299 * red + 0.587 * green + 0.114 * blue
  return mixed(mixed(colour, copper, pureRed), [0.3, 0.29, 0.29], 0.25 * smoothStep(light, 0.2, 0.05))
}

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
