/*
 * Paints a close view of flowers that sway a little and slowly grow. The flowers are painted once
 * as square pictures with an alpha plane, the far ones blurred, and kept in the order in which
 * they have to be drawn. The still ground with its spots of sun, stems and leaves is built once
 * for each size. A frame copies that ground and lays the flowers over it from far to near, so time
 * changes nothing but their place and size.
 */
import { stamp } from '@server/generator/pixels/blend'
import { fromHsl, mixed, scaled } from '@server/generator/pixels/colour'
import { clearPicture, strand } from '@server/generator/pixels/dabs'
import { type Colour, copyOf, emptyPicture, mapPlanes, type Picture } from '@server/generator/pixels/picture'
import { layered, noiseFrom, type Random, randomFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import { addGlow } from '@server/generator/scenes/sky'
import { builtOnce, type Stage, type Works } from '@server/generator/scenes/stage'
import { clamp, smoothStep } from '@/platform/numbers'

interface Bloom {
  x: number
  y: number
  size: number
  far: number // 0 near, 1 far: out of focus
  picture: Picture
}

/** Flowers from close by: some in focus, the others melting into soft discs of colour. */
export function bloomsStage(seed: number, wished: Colour[], dark: boolean, works: Works): Stage {
  const random = randomFrom(seed)
  const hue = random()
  const colours = wished.length
    ? wished
    : [fromHsl(hue, 0.75, 0.62), fromHsl(hue + 0.08, 0.8, 0.68), fromHsl(hue - 0.1, 0.6, 0.75)]
  const blooms = builtOnce(works, 'blooms', () => arranged(colours, seed, random))
  const ground: Colour = dark ? [0.05, 0.08, 0.07] : mixed([0.3, 0.42, 0.24], colours[0]!, 0.12)
  return {
    frame: (width, height, seconds) => {
      // draw writes into the picture it is given, so the garden is copied first; otherwise the
      // flowers of one frame would stay in the next.
      const picture = copyOf(
        builtOnce(works, `garden ${width} ${height}`, () => garden(width, height, blooms, ground, seed, dark)),
      )
      const unit = Math.max(width, height)
      for (const bloom of blooms) {
        // Near flowers move more: with a longer side of 1000 pixels one at far 0 sways by up to
        // 7.2 pixels, one at far 1 by 1.2. The place across shifts the phase, so that they don't
        // all nod together.
        const sway = Math.sin(seconds * 0.9 + bloom.x * 9) * unit * 0.006 * (1.2 - bloom.far)
        draw(
          picture,
          bloom.picture,
          bloom.x * width + sway,
          bloom.y * height,
          bloom.size * unit * (1 + seconds * 0.012 * (1 - bloom.far)),
          1 - bloom.far * 0.25,
        )
      }
      return picture
    },
  }
}

/** What does not move: the light of the ground, spots of sun, stems and leaves. */
function garden(width: number, height: number, blooms: Bloom[], ground: Colour, seed: number, dark: boolean): Picture {
  const picture = emptyPicture(width, height)
  const noise = noiseFrom(seed)
  const unit = Math.max(width, height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const [u, v] = [x / unit, y / unit]
      // Brightest at the upper left with 1.35, and falling with the distance; the lower right
      // corner of a square picture still gets about 0.05, so the light does not turn negative.
      const light = 1.35 - Math.sqrt((u - 0.24) ** 2 + (v - 0.16) ** 2) * 1.15
      const tone = mixed(ground, scaled(ground, 1.75), smoothStep(layered(noise, u * 4, v * 4, 2), 0.35, 0.7))
      const at = y * width + x
      picture.red[at] = tone[0] * light
      picture.green[at] = tone[1] * light
      picture.blue[at] = tone[2] * light
    }
  }
  // Spots and stems have sequences of their own, so a change in the number of spots leaves stems
  // and flowers as they are.
  const spots = randomFrom(seed + 1)
  for (let spot = 0; spot < 34; spot++)
    addGlow(
      picture,
      spots() * width,
      spots() * height,
      unit * (0.012 + spots() * 0.03),
      dark ? [0.5, 0.6, 0.9] : [1, 0.96, 0.72],
      0.05 + spots() * 0.16,
    )
  const leaves = clearPicture(width, height)
  const stems = randomFrom(seed + 2)
  for (const bloom of blooms) {
    // Flowers this blurred get no stem. The other stems end below the lower edge, at 1.05 of the
    // height, so no loose end shows.
    if (bloom.far > 0.6) continue
    const tone: Colour = [0.2 + stems() * 0.14, 0.38 + stems() * 0.16, 0.16]
    strand(
      leaves,
      { x: bloom.x * width, y: bloom.y * height },
      { x: (bloom.x + (stems() - 0.5) * 0.2) * width, y: height * 1.05 },
      (stems() - 0.5) * unit * 0.06,
      unit * 0.012,
      scaled(tone, 1 - bloom.far * 0.5),
      1,
      0.8,
    )
  }
  stamp(picture, softened(leaves, unit * 0.0012), 0, 0)
  return picture
}

/**
 * The first eleven are the blurred ones, the last six are in focus. Steps of 2.4 radians, close to
 * the golden angle, spread them round the middle without lining up in spokes; the six sharp ones
 * move outward from 0.1 to 0.325.
 */
function arranged(colours: Colour[], seed: number, random: Random): Bloom[] {
  const blooms: Bloom[] = []
  for (let index = 0; index < 17; index++) {
    const far = index < 11 ? 0.35 + random() * 0.65 : 0
    const angle = index * 2.4
    const away = index < 11 ? 0.25 + random() * 0.32 : 0.1 + (index - 11) * 0.045
    const size = far ? 0.13 + random() * 0.1 : 0.2 + random() * 0.12
    const picture = paintBloom(420, colours[index % colours.length]!, seed + index, index % 3)
    const soft = far * 9
    blooms.push({
      x: 0.5 + Math.cos(angle) * away,
      y: 0.54 + Math.sin(angle) * away * 0.8,
      size,
      far,
      picture: far ? softened(picture, soft) : picture,
    })
  }
  // Far ones come first, as frame draws in this order and later flowers cover earlier ones.
  return blooms.sort((one, other) => other.far - one.far)
}

const softened = (picture: Picture, spread: number): Picture => {
  const { width, height } = picture
  const alpha = blurred(picture.alpha!, width, height, spread)
  // Colours count by their cover, or the clear surroundings would darken the rim.
  const soft = mapPlanes(picture, (plane) => {
    const sum = blurred(
      plane.map((value, at) => value * picture.alpha![at]!),
      width,
      height,
      spread,
    )
    // Dividing by the blurred cover brings the colour back: 0.8 at full cover beside a clear pixel
    // averages to 0.4 with cover 0.5, which gives 0.8 again. The floor of 0.004 avoids a division
    // by zero where nothing is.
    return sum.map((value, at) => value / Math.max(0.004, alpha[at]!))
  })
  return { ...soft, alpha }
}

function draw(picture: Picture, shape: Picture, x: number, y: number, size: number, strength: number): void {
  const [left, top] = [x - size / 2, y - size / 2]
  for (let row = Math.max(0, Math.ceil(top)); row < Math.min(picture.height, top + size); row++) {
    for (let column = Math.max(0, Math.ceil(left)); column < Math.min(picture.width, left + size); column++) {
      const from =
        Math.min(shape.height - 1, Math.floor(((row - top) / size) * shape.height)) * shape.width +
        Math.min(shape.width - 1, Math.floor(((column - left) / size) * shape.width))
      const cover = shape.alpha![from]!
      if (cover < 0.004) continue
      const at = row * picture.width + column
      // Strength dims the colour and not the cover, so a far flower gets darker but hides as much
      // as before.
      picture.red[at]! += (shape.red[from]! * strength - picture.red[at]!) * cover
      picture.green[at]! += (shape.green[from]! * strength - picture.green[at]!) * cover
      picture.blue[at]! += (shape.blue[from]! * strength - picture.blue[at]!) * cover
    }
  }
}

/** Layers of petals from the outside in, each lit from the upper left and shading the one below. */
function paintBloom(size: number, colour: Colour, seed: number, kind: number): Picture {
  const picture = clearPicture(size, size)
  const noise = noiseFrom(seed)
  const random = randomFrom(seed)
  const half = size / 2
  const [layers, petals] = kind === 0 ? [6, 7] : kind === 1 ? [2, 13] : [3, 5]
  for (let layer = 0; layer < layers; layer++) {
    const reach = half * 0.95 * (1 - (layer / layers) * 0.78)
    const turn = random() * 6
    const own = mixed(colour, kind === 0 ? scaled(colour, 0.62) : [1, 0.95, 0.85], (layer / layers) * 0.5)
    for (let petal = 0; petal < petals; petal++) {
      const angle = turn + (petal / petals) * Math.PI * 2
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
      const wide = (kind === 1 ? 0.15 : kind === 0 ? 0.46 : 0.5) * reach
      const facing = clamp(0.62 - cos * 0.2 - sin * 0.24 + random() * 0.1)
      for (let y = Math.floor(half - reach - 2); y <= half + reach + 2; y++) {
        for (let x = Math.floor(half - reach - 2); x <= half + reach + 2; x++) {
          if (x < 0 || y < 0 || x >= size || y >= size) continue
          const [dx, dy] = [x - half, y - half]
          // along runs from 0 at the centre to 1 at the tip, and across measures sideways in units
          // of the petal's half width. Pixels behind the centre are left to other petals.
          const along = (dx * cos + dy * sin) / reach
          if (along < 0 || along > 1.03) continue
          const across = (dy * cos - dx * sin) / wide
          // Half the width of the petal at this point: about 0.2 at the base, full near 0.39 of
          // the way and about 0.24 at the tip, with a ripple of 7 percent.
          const outline =
            Math.sin(Math.min(1, along) ** 0.72 * Math.PI * 0.86 + 0.2) * (1 + 0.07 * Math.sin(along * 18 + petal))
          const edge = Math.abs(across) / Math.max(0.02, outline)
          if (edge > 1) continue
          const cover = smoothStep(edge, 1, 1 - 2.4 / wide) * smoothStep(along, 1.03, 1 - 2 / reach)
          const veins = (noise(across * 9 + petal * 7, along * 2) - 0.5) * 0.14
          const curl = smoothStep(along, 0.62, 1) * 0.26 - (1 - smoothStep(along, 0, 0.42)) * 0.42
          const rim = smoothStep(edge, 0.82, 1) * 0.16
          const light = facing + veins + curl + rim - across * 0.1
          const at = y * size + x
          const tone = scaled(own, 0.45 + light * 0.95)
          // A petal is laid over what is there, which may itself be half clear. Cover 0.5 over 0.5
          // gives a total of 0.75, and the new colour takes 0.5 / 0.75, two thirds; on a clear
          // spot it takes all.
          const total = picture.alpha![at]! + (1 - picture.alpha![at]!) * cover
          const share = total ? cover / total : 0
          picture.red[at]! += (clamp(tone[0] + rim * 0.3) - picture.red[at]!) * share
          picture.green[at]! += (clamp(tone[1] + rim * 0.3) - picture.green[at]!) * share
          picture.blue[at]! += (clamp(tone[2] + rim * 0.3) - picture.blue[at]!) * share
          picture.alpha![at] = total
        }
      }
    }
  }
  if (kind !== 0) {
    const radius = half * 0.17
    for (let grain = 0; grain < 260; grain++) {
      // The square root spreads the grains evenly over the disc; without it they would crowd in
      // the middle.
      const [angle, away] = [grain * 2.4, Math.sqrt(grain / 260) * radius]
      const light = 0.75 - Math.cos(angle) * 0.18 - Math.sin(angle) * 0.2 + random() * 0.2
      strand(
        picture,
        { x: half + Math.cos(angle) * away, y: half + Math.sin(angle) * away },
        { x: half + Math.cos(angle) * away * 1.04, y: half + Math.sin(angle) * away * 1.04 - 3 },
        0,
        6,
        [0.93 * light, 0.68 * light, 0.18 * light],
        1,
        0.8,
      )
    }
  }
  return picture
}
