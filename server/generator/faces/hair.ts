import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { over } from '@server/generator/pixels/blend'
import { mixed, recoloured, scaled } from '@server/generator/pixels/colour'
import { clearPicture, strand } from '@server/generator/pixels/dabs'
import type { Colour, Picture, Values } from '@server/generator/pixels/picture'
import { noiseFrom, type Random, randomFrom } from '@server/generator/pixels/random'
import { clamp, guided, luminanceOf, smooth } from '@server/generator/pixels/values'
import { type Point, warped, warpFrom } from '@server/generator/pixels/warp'

export interface HairWish {
  colour?: Colour
  /** The ends in another colour than the roots. */
  ends?: Colour
  long?: boolean
  waves?: boolean
  volume?: boolean
}

/** `hair` is where it grows, when somebody knows it better than the face's parts do. */
export function withHair(study: Study, face: FaceStudy, wish: HairWish, seed: number, hair?: Values): Picture {
  const known = partsOf(study, face)
  const parts = hair ? { ...known, hair } : known
  let { picture } = study
  const { width, height } = picture
  if (wish.colour) picture = dyed(picture, parts.hair, wish.colour, face, wish.ends)
  const tone = wish.colour ?? parts.hairColour
  const random = randomFrom(seed)
  if (wish.volume || wish.waves) picture = shapedHair(picture, parts.hair, face, wish, seed)
  if (wish.long) {
    const strands = longStrands(face, width, height, tone, random, wish.waves, wish.ends)
    // It falls beside the face, never over it.
    picture = over(picture, {
      ...strands,
      alpha: strands.alpha!.map((value, at) => value * (1 - smooth(0.2, 0.75, parts.face[at]!))),
    })
  }
  return picture
}

/** Dye keeps the light on each strand, from the darkest to the brightest, around the brightness of the new colour. */
function dyed(picture: Picture, hair: Float32Array, colour: Colour, face: FaceStudy, ends?: Colour): Picture {
  const { width, height } = picture
  const light = luminanceOf(picture)
  // Bleaching would turn the noise of black hair into sand.
  const calm = guided(light, light, width, height, Math.max(1, face.size * 0.006), 0.03)
  const inside: number[] = []
  const every = Math.max(1, Math.floor(light.length / 60_000))
  for (let at = 0; at < light.length; at += every) if (hair[at]! > 0.7) inside.push(calm[at]!)
  if (inside.length < 20) return picture
  inside.sort((one, other) => one - other)
  const [dark, bright] = [0.08, 0.94].map((share) => inside[Math.floor(inside.length * share)]!) as [number, number]
  const wanted = 0.299 * colour[0] + 0.587 * colour[1] + 0.114 * colour[2]
  const bleached = { ...picture, red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
  for (let at = 0; at < hair.length; at++) {
    const share = hair[at]!
    if (share < 0.01) continue
    const shine = clamp((calm[at]! - dark) / (bright - dark + 0.03), -0.15, 1.2)
    const value = clamp(wanted * (0.42 + 0.68 * shine))
    for (const plane of [bleached.red, bleached.green, bleached.blue]) plane[at]! += (value - plane[at]!) * share
  }
  if (!ends) return recoloured(bleached, colour, hair, 0.94)
  const lower = hair.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const below = ((x - face.centre.x) * face.down.x + (y - face.centre.y) * face.down.y) / face.size
    return value * smooth(-0.25, 0.4, below)
  })
  return recoloured(recoloured(bleached, colour, hair, 0.94), ends, lower, 0.94)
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
  const warp = warpFrom(width, height, 4, (x, y) => {
    const at = Math.round(clamp(y, 0, height - 1)) * width + Math.round(clamp(x, 0, width - 1))
    const [dx, dy] = [x - centre.x, y - centre.y]
    const away = Math.sqrt(dx * dx + dy * dy) / size
    const outside = smooth(0.5, 0.7, away) * smooth(1.5, 1, away)
    const grow = volume ? 0.11 * outside : 0
    const wave = waves ? hair[at]! * outside * size * 0.022 : 0
    return {
      x: x - dx * grow + Math.sin((y / size) * 34 + noise(x / size / 0.12, y / size / 0.4) * 5) * wave,
      y: y - dy * grow + Math.cos((x / size) * 20 + (y / size) * 9) * wave * 0.5,
    }
  })
  return warped(picture, warp)
}

/** Falls from the temples over the shoulders, in locks that share a direction. */
function longStrands(
  face: FaceStudy,
  width: number,
  height: number,
  colour: Colour,
  random: Random,
  waves?: boolean,
  ends?: Colour,
): Picture {
  const hair = clearPicture(width, height)
  const thick = Math.max(1, face.size * 0.0065)
  for (const side of [-1, 1]) {
    for (let lock = 0; lock < 90; lock++) {
      const start = random()
      const root = face.from(side < 0 ? 127 : 356, side * (start * 0.24 - 0.03), -0.44 + start * 0.34)
      const out = side * (random() * 0.2 - 0.06 - start * 0.05)
      const far = 1.25 + random() * 0.3 - start * 0.1
      const shade = 0.6 + random() * 0.6
      const phase = random() * 6
      for (let single = 0; single < 20; single++) {
        const [shiftU, tone] = [(random() - 0.5) * 0.055, shade * (0.78 + random() * 0.42)]
        let before = face.from(root, shiftU, (random() - 0.5) * 0.05)
        for (let part = 1; part <= 12; part++) {
          const share = part / 12
          const wave = waves ? Math.sin(share * 13 + phase) * 0.034 * share : Math.sin(share * 3 + phase) * 0.012
          const next: Point = face.from(
            root,
            shiftU * (1 + share * 0.5) + out * Math.sin(share * 2) + wave,
            share * far,
          )
          // Light lies across the hair in a band, as on anything round and smooth.
          const gloss = 1 + 0.42 * Math.exp(-(((share - 0.24) / 0.1) ** 2)) - share * 0.18
          const own = ends ? mixed(colour, ends, smooth(0.35, 0.9, share)) : colour
          strand(hair, before, next, 0, thick * (1 - share * 0.35), scaled(own, tone * gloss), 0.9, 1)
          before = next
        }
      }
    }
  }
  return hair
}
