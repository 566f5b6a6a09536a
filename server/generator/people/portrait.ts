import { type Costume, dressed } from '@server/generator/people/costumes'
import type { Head } from '@server/generator/people/head'
import { over, stamp } from '@server/generator/pixels/blend'
import { scaled } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, resized } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { blurred, clamp, smooth } from '@server/generator/pixels/values'
import { type Part, photographed } from '@server/generator/solids/photograph'
import { egg } from '@server/generator/solids/shapes'

/** Skin is measured in the light of a photo; the lamps here would light it a second time. */
const unlit = 0.76

/** So much of the neck is hidden behind the chin when one looks at a person from the front. */
const neckTucked = 0.34

export interface Light {
  key: Colour
  fill: Colour
}

/** A head on new shoulders, with a clear background. The head's ear-to-ear width decides the scale of all else. */
export async function bust(
  head: Head,
  costume: Costume,
  colour: Colour,
  skin: Colour,
  light: Light,
  width: number,
  height: number,
  chin: { x: number; y: number },
  { shoulders = 1, tucked = neckTucked } = {},
): Promise<Picture> {
  const { behind, before } = dressed(costume, colour, scaled(skin, unlit))
  const share = Math.min(1, 640 / Math.max(width, height)) // Soft bodies need fewer rays than the picture has pixels.
  const render = (parts: Part[], scale: number, lift = 0) => {
    const unit = head.size * scale
    const far = 16
    const [x, y] = [(width / 2 - chin.x) / unit, (chin.y - height / 2) / unit - lift]
    return photographed(
      {
        parts,
        eye: [x, y + 0.35, far],
        target: [x, y, 0],
        opening: height / unit / far,
        farthest: far + 4,
        keyColour: light.key,
        fill: light.fill,
      },
      Math.round(width * share),
      Math.round(height * share),
    )
  }
  // The hidden head throws its shadow onto neck and collar.
  const shadowCaster: Part = {
    solid: (x, y, z) => Math.hypot(x / 0.5, (y - 0.72) / 0.7, (z - 0.02) / 0.55) * 0.5 - 0.5,
    material: { colour: skin },
    hidden: true,
  }
  if (head.longHair) behind.push(hairBehind(head.longHair))
  const body = await resized(render([...behind, shadowCaster], shoulders * 0.94, tucked), width, height)
  const picture = underChin(body, chin, head.size)
  stamp(picture, settled(head), Math.round(chin.x - head.chin.x), Math.round(chin.y - head.chin.y))
  if (!before.length) return picture
  return over(picture, await resized(render(before, 1), width, height))
}

/** The chin shades the neck, softly at its lower end: without it a head seems to float. */
function underChin(body: Picture, chin: { x: number; y: number }, size: number): Picture {
  const { width, height } = body
  const picture = copyOf(body)
  const end = Math.min(height, Math.ceil(chin.y + size * 0.5))
  for (let y = Math.max(0, Math.floor(chin.y - size * 0.5)); y < end; y++) {
    for (let x = Math.max(0, Math.floor(chin.x - size * 0.6)); x < Math.min(width, chin.x + size * 0.6); x++) {
      const [aside, below] = [(x - chin.x) / size, (y - chin.y) / size]
      // The shadow follows the jaw, which rises to both sides.
      const depth = below + aside * aside * 1.5
      const dark = 0.46 * smooth(0.34, 0.03, depth) * smooth(0.6, 0.42, Math.abs(aside))
      const at = y * width + x
      picture.red[at]! *= 1 - dark * 0.86
      picture.green[at]! *= 1 - dark
      picture.blue[at]! *= 1 - dark
    }
  }
  return picture
}

function hairBehind(colour: Colour): Part {
  const strands = noiseFrom(31)
  return {
    solid: egg([0, -0.2, -0.62], [0.56, 0.82, 0.26]),
    material: { colour: scaled(colour, 0.7), gloss: 0.2, bumps: (x, y) => (strands(x * 26, y * 1.5) - 0.5) * 0.05 },
  }
}

/** The head's lower edge lies in the shade of its own chin. */
function settled(head: Head): Picture {
  const { picture, chin, size } = head
  const { width, height } = picture
  const alpha = blurred(picture.alpha!, width, height, 0.6)
  const shaded = {
    ...picture,
    red: picture.red.slice(),
    green: picture.green.slice(),
    blue: picture.blue.slice(),
    alpha: picture.alpha!.map((value, at) => Math.min(value, alpha[at]! * 1.1)),
  }
  for (let y = Math.floor(chin.y); y < height; y++) {
    const dark = 1 - 0.38 * smooth(chin.y, chin.y + size * 0.1, y)
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      if (Math.abs(x - chin.x) > size * 0.45) continue
      shaded.red[at] = clamp(picture.red[at]! * dark)
      shaded.green[at] = clamp(picture.green[at]! * dark)
      shaded.blue[at] = clamp(picture.blue[at]! * dark)
    }
  }
  return shaded
}
