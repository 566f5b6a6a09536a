/*
 * Holds the looks of the frames round collage photos and makes the tiles that those looks name as
 * their textures. A tile comes about in one of two ways: `painted` gives a colour for each pixel,
 * built from wrapping noise, while `drawn` holds SVG for patterns with hard edges. `writeTextures`
 * goes through both tables and writes one WebP file per key, so a key has to match the file name
 * in `frameStyles`: `kraft` becomes `kraft.webp`. Without random numbers, a new run paints the
 * same pixels.
 */
import sharp from 'sharp'

/**
 * The shadow falls straight down by half its blur: `shadow(1.6, 0.3)` gives the offset [0, 0.8].
 */
const shadow = (blur: number, opacity: number) => ({ blur, offset: [0, blur / 2], opacity })

// A photo that is torn by next to nothing keeps sharp corners, as a print has them.
export const frameStyles = [
  {
    name: 'polaroid',
    padding: [2, 2, 2, 5.5],
    innerRoughness: 0.02,
    shadow: shadow(1.6, 0.3),
    texture: 'paper.webp',
    minInsideBorder: 0.7,
  },
  {
    name: 'torn-paper',
    padding: 2.6,
    roughness: 1.3,
    innerRoughness: 0.5,
    shadow: shadow(1.2, 0.3),
    texture: 'paper.webp',
    minInsideBorder: 0.5,
  },
  { name: 'film', padding: [3, 1, 3, 1], innerRoughness: 0.02, texture: 'film.webp', minInsideBorder: 0.4 },
  { name: 'tape', padding: 2.4, roughness: 0.45, shadow: shadow(0.5, 0.2), texture: 'tape.webp', minInsideBorder: 0.4 },
  { name: 'brush', padding: 2.4, roughness: 2.2, innerRoughness: 1.1, texture: 'brush.webp', minInsideBorder: 0.75 },
  { name: 'kraft', padding: 2.6, shadow: shadow(1.4, 0.35), texture: 'kraft.webp', minInsideBorder: 0.5 },
  { name: 'linen', padding: 3, shadow: shadow(1, 0.25), texture: 'linen.webp', minInsideBorder: 0.5 },
  { name: 'wood', padding: 2.2, shadow: shadow(1.6, 0.45), texture: 'wood.webp', minInsideBorder: 0.4 },
  { name: 'gold', padding: 1.1, shadow: shadow(0.8, 0.35), texture: 'gold.webp', minInsideBorder: 0.25 },
  { name: 'newsprint', padding: 2.4, roughness: 0.6, texture: 'newsprint.webp', minInsideBorder: 0.4 },
  {
    name: 'watercolour',
    padding: 2.8,
    roughness: 1.7,
    innerRoughness: 0.8,
    texture: 'watercolour.webp',
    minInsideBorder: 0.5,
  },
  { name: 'marble', padding: 2.2, shadow: shadow(1.2, 0.3), texture: 'marble.webp', minInsideBorder: 0.4 },
  { name: 'confetti', padding: 2.6, texture: 'confetti.webp', minInsideBorder: 0.45 },
  { name: 'floating', padding: 0.7, shadow: shadow(3.2, 0.5), minInsideBorder: 0.35 },
]

/**
 * Side of a painted tile in pixels. Noise and waves are measured against it, so their repeats
 * still meet at the edges when it changes.
 */
const size = 256

/** Soft noise from 0 to 1 that goes on over the edges of the tile. */
function noise(across: number, down: number, seed: number): (x: number, y: number) => number {
  // The remainders make the column after the last one the first again. With 5 cells across, pixel
  // 255 lies at 4.98 and blends column 4 with column 5, which is column 0. This needs whole
  // numbers of cells.
  const lattice = (column: number, row: number) => {
    const value = Math.sin((column % across) * 127.1 + (row % down) * 311.7 + seed * 74.7) * 43758.5453
    // Taking off the floor, not the remainder by 1, keeps negative values within 0 to 1 too.
    return value - Math.floor(value)
  }
  // Level at 0 and at 1, so neighbouring cells join without a visible crease.
  const smooth = (t: number) => t * t * (3 - 2 * t)
  return (x, y) => {
    const [column, row] = [(x / size) * across, (y / size) * down]
    const [left, top] = [Math.floor(column), Math.floor(row)]
    const [s, t] = [smooth(column - left), smooth(row - top)]
    const upper = lattice(left, top) * (1 - s) + lattice(left + 1, top) * s
    const lower = lattice(left, top + 1) * (1 - s) + lattice(left + 1, top + 1) * s
    return upper * (1 - t) + lower * t
  }
}

type Colour = readonly [red: number, green: number, blue: number]
type Paint = (x: number, y: number) => Colour

const mix = (one: Colour, other: Colour, share: number): Colour => [
  one[0] + (other[0] - one[0]) * share,
  one[1] + (other[1] - one[1]) * share,
  one[2] + (other[2] - one[2]) * share,
]
const shade = (colour: Colour, by: number): Colour => [colour[0] * by, colour[1] * by, colour[2] * by]

const [grain, fibres, clouds, veins] = [noise(128, 128, 1), noise(64, 20, 2), noise(5, 5, 3), noise(9, 9, 4)]
/**
 * Few cells across and many down stretch the noise into level streaks: those of `bristles` are 64
 * pixels long and 2 high.
 */
const [strokes, bristles, rings] = [noise(3, 48, 5), noise(4, 128, 6), noise(2, 10, 7)]

const painted: Record<string, Paint> = {
  paper: (x, y) => shade([255, 253, 248], 0.93 + 0.04 * grain(x, y) + 0.03 * clouds(x, y)),
  kraft: (x, y) => shade([206, 165, 118], 0.84 + 0.1 * grain(x, y) + 0.12 * fibres(x, y)),
  linen: (x, y) => {
    // 32 whole waves fit into the tile, one every 8 pixels, so the weave goes on over the edge.
    const thread = Math.sin((x / size) * Math.PI * 64) * Math.sin((y / size) * Math.PI * 64)
    return shade([226, 218, 202], 0.9 + 0.07 * thread + 0.08 * fibres(x, y))
  },
  wood: (x, y) => {
    const ring = 0.5 + 0.5 * Math.sin(rings(x, y) * 40 + clouds(x, y) * 4)
    return shade(mix([124, 78, 46], [176, 122, 76], ring), 0.85 + 0.2 * bristles(x, y))
  },
  brush: (x, y) => shade(mix([58, 92, 148], [132, 178, 214], strokes(x, y)), 0.88 + 0.2 * bristles(x, y)),
  watercolour: (x, y) => mix(mix([246, 182, 196], [176, 205, 240], clouds(x, y)), [255, 244, 226], veins(x, y) * 0.55),
  marble: (x, y) => {
    // The small power lifts all but the lowest values, 0.1 to about 0.45, which leaves the dark
    // colour to thin lines where the sine crosses zero.
    const vein = Math.abs(Math.sin(clouds(x, y) * 9 + veins(x, y) * 5)) ** 0.35
    return mix([150, 154, 166], [248, 248, 250], vein)
  },
  gold: (x, y) => {
    const shine = 0.5 + 0.5 * Math.sin(((x + y) / size) * Math.PI * 2)
    return shade(mix([201, 156, 74], [250, 222, 150], shine), 0.94 + 0.08 * grain(x, y))
  },
}

const dots = (count: number, colours: readonly string[]): string =>
  Array.from({ length: count }, (_, index) => {
    // Scatters the dots evenly without chance: dot 1 lies at about 187, 144. Centres stay between
    // 12 and 244 and the largest radius is 11, so no dot is cut off at an edge.
    const [x, y] = [((index * 0.7549) % 1) * 232 + 12, ((index * 0.5698) % 1) * 232 + 12]
    return `<circle cx="${x}" cy="${y}" r="${5 + (index % 3) * 3}" fill="${colours[index % colours.length]}"/>`
  }).join('')

/**
 * These sides differ from `size`, and each pattern has to fit its own: newsprint has a dot every
 * 16 from 8 on, so the gap over the edge of 64 is 16 too.
 */
const drawn: Record<string, readonly [side: number, content: string]> = {
  // One hole a tile, as wide as the border.
  film: [
    96,
    '<rect width="96" height="96" fill="#1c1b20"/><rect x="26" y="34" width="44" height="34" rx="8" fill="#f4f1e8"/>',
  ],
  tape: [
    128,
    '<rect width="128" height="128" fill="#f7d2c4"/><path d="M-32 64 64-32M0 160 160 0M-32 192 192-32" stroke="#e9907c" stroke-width="22"/>',
  ],
  newsprint: [
    64,
    `<rect width="64" height="64" fill="#f3eee2"/><g fill="#3b3a3e">${[0, 1, 2, 3]
      .flatMap((row) =>
        [0, 1, 2, 3].map(
          (column) => `<circle cx="${column * 16 + 8}" cy="${row * 16 + 8}" r="${(row + column) % 2 ? 2.5 : 5}"/>`,
        ),
      )
      .join('')}</g>`,
  ],
  confetti: [
    256,
    `<rect width="256" height="256" fill="#fffaf0"/>${dots(34, ['#ff7a6b', '#ffc145', '#5bc0be', '#6c8cff', '#c77dff'])}`,
  ],
}

export async function writeTextures(folder: string): Promise<void> {
  for (const [name, paint] of Object.entries(painted)) {
    const pixels = Buffer.alloc(size * size * 3)
    // Row by row, three bytes a pixel: index 300 is x 44, y 1 and fills bytes 900 to 902. Shades
    // may go beyond 1, and a buffer would wrap 256 to 0, a black speck in a bright place, hence
    // the limits.
    for (let index = 0; index < size * size; index++)
      for (const [channel, value] of paint(index % size, Math.floor(index / size)).entries())
        pixels[index * 3 + channel] = Math.max(0, Math.min(255, value))
    const picture = sharp(pixels, { raw: { width: size, height: size, channels: 3 } })
    await picture.webp({ quality: 88 }).toFile(`${folder}/${name}.webp`)
  }
  for (const [name, [side, content]] of Object.entries(drawn)) {
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}">${content}</svg>`
    await sharp(Buffer.from(drawing)).webp({ quality: 85 }).toFile(`${folder}/${name}.webp`)
  }
}
