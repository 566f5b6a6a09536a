/*
 * Gives each logo style its font, its palettes and a function that writes the logo as svg on a
 * square of 1000. The caller picks the style and a palette, and hands over letters already set in
 * the style's font. Marks come in units of 256 and are scaled into place, while marks and letters
 * mostly take their colour from a group around them. Later markup covers earlier markup, so each
 * style starts with the ground and builds upwards. Ids such as "one" or "wall" need to be unique
 * only within a single logo.
 */
import type { FontName, Letters } from '@server/generator/logos/lettering'
import { hex } from '@server/generator/pixels/colour'
import type { Random } from '@server/generator/pixels/random'
import { drawn } from '@server/generator/pixels/svg'

/** A sign in a square of 256, as outlines. */
export interface Mark {
  /** The whole sign in one colour, with its details left open. */
  fill: string
  /** The shape without details, to lie in colour under the lines. */
  area: string
  /** Thin lines, either as outlines or to be stroked. */
  line?: string
  /**
   * A mark needs either line or strokes; where both are given, line is used.
   */
  strokes?: string
}

/** The ground, and the two colours on it. */
export type Palette = [paper: string, main: string, second: string]

/**
 * The name may be empty, and the palette need not be one of the style's own: colours named in the
 * order replace main and second, but not the ground. Drawing code therefore can't count on the
 * listed pairs.
 */
interface Sketch {
  mark: Mark
  name: string
  letters: Letters
  palette: Palette
  random: Random
}

interface Style {
  font: FontName
  /**
   * The first colour must be the paper, since logoOf measures the order's colours against it.
   */
  palettes: readonly Readonly<Palette>[]
  /** Shapes on a square of 1000. */
  draw(sketch: Sketch): string | Promise<string>
}

/**
 * The weights add up to 1, so black gives 0, white 1 and pure red 0.3.
 */
export function lightness(colour: string): number {
  const [red, green, blue] = hex(colour)
  return red * 0.3 + green * 0.59 + blue * 0.11
}

/**
 * Compares lightness alone, so two different hues can have no contrast at all. White and #ffff00
 * differ by only 0.11.
 */
export const contrast = (one: string, other: string): number => Math.abs(lightness(one) - lightness(other))

/**
 * Takes anything that a fill accepts; the solid style passes a gradient here.
 */
const paper = (colour: string) => `<rect width="1000" height="1000" fill="${colour}"/>`
/**
 * x and y are the middle of the sign, not its corner. A size of 560 at 500, 390 scales by 2.1875
 * and starts at 220, 110. Stroke widths inside grow by the same factor.
 */
const placed = (x: number, y: number, size: number, shapes: string, more = '') =>
  `<g transform="translate(${x - size / 2} ${y - size / 2}) scale(${size / 256})" ${more}>${shapes}</g>`
const filled = ({ fill }: Mark) => `<path d="${fill}"/>`
/**
 * The extra width thickens both kinds of mark alike: 34 adds 17 on either side, whether it is a
 * stroke around an outline or a wider line. For strokes it may be negative, down to thinner than
 * the usual 12.
 */
const lines = ({ line, strokes }: Mark, colour: string, extra = 0) =>
  line
    ? `<path d="${line}" fill="${colour}" stroke="${colour}" stroke-width="${extra}" stroke-linejoin="round"/>`
    : `<path d="${strokes}" fill="none" stroke="${colour}" stroke-width="${12 + extra}" stroke-linecap="round" stroke-linejoin="round"/>`
/**
 * Works only for shapes without a fill of their own, as they inherit it from the group.
 */
const painted = (colour: string, shapes: string) => `<g fill="${colour}">${shapes}</g>`
/**
 * Runs from the top left to the bottom right of each shape that uses it. A name in two lines
 * therefore shows the full run in both.
 */
const gradient = (id: string, from: string, to: string) =>
  `<linearGradient id="${id}" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`
/** Where the sign and the name stand; a sign alone is larger and in the middle. */
const layout = (name: string) => (name ? { y: 390, size: 560 } : { y: 500, size: 720 })

/**
 * Ten corners, 36 degrees apart and starting at the top, lie in turn on the full reach and on 0.42
 * of it.
 */
const star = (x: number, y: number, size: number) =>
  `<path d="${Array.from({ length: 10 }, (_, index) => {
    const reach = index % 2 ? size * 0.42 : size
    const turn = (index / 5) * Math.PI
    return `${index ? 'L' : 'M'}${x + reach * Math.sin(turn)},${y - reach * Math.cos(turn)}`
  }).join('')}Z"/>`

export const logoStyles = {
  minimal: {
    font: 'lexend',
    palettes: [
      ['#fbfaf7', '#17352c', '#17352c'],
      ['#ffffff', '#1b2a6b', '#1b2a6b'],
      ['#f6efe6', '#a4442c', '#3a2620'],
      ['#f3f5f1', '#22252b', '#22252b'],
    ],
    // An empty name needs no case of its own, as block then gives an outline without points. A
    // sign with a name ends at 670, which leaves room for two lines around 790.
    draw({ mark, name, letters, palette: [ground, main, second] }) {
      const { y, size } = layout(name)
      return `${paper(ground)}${painted(main, placed(500, y, size, filled(mark)))}${painted(second, letters.block(name, { x: 500, y: 790, width: 780, size: 128, spacing: -0.02 }))}`
    },
  },
  gradient: {
    font: 'lexend',
    palettes: [
      ['#ffffff', '#ff3d8f', '#7b5cff'],
      ['#ffffff', '#ff8a3c', '#ff3d6e'],
      ['#ffffff', '#22c1e8', '#4a54ff'],
      ['#ffffff', '#1fc8a0', '#2b7bff'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second] }) {
      const { y, size } = layout(name)
      // With a name the circles have a radius of about 213 and lie about 89 to either side of the
      // middle, so they overlap behind the sign.
      const reach = size * 0.38
      // The second gradient is the first one reversed, so that the circles stay apart where they
      // overlap.
      return `<defs>${gradient('one', main, second)}${gradient('two', second, main)}</defs>${paper(ground)}
        <circle cx="${500 - reach * 0.42}" cy="${y - reach * 0.1}" r="${reach}" fill="url(#one)"/>
        <circle cx="${500 + reach * 0.42}" cy="${y + reach * 0.1}" r="${reach}" fill="url(#two)" opacity="0.82"/>
        ${painted('#ffffff', placed(500, y, size * 0.5, filled(mark)))}
        ${painted('url(#one)', letters.block(name, { x: 500, y: 800, width: 800, size: 128, spacing: -0.02 }))}`
    },
  },
  line: {
    font: 'oswald',
    palettes: [
      ['#f4efe6', '#2b2a33', '#b0793f'],
      ['#ffffff', '#254441', '#43aa8b'],
      ['#1f2430', '#f2e9dc', '#d8a657'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second] }) {
      const { y, size } = layout(name)
      // The sign at 0.68 fits inside the ring up to its corners: with a name it is 381 wide, so a
      // corner lies 269 from the middle, and the ring has a radius of 280.
      return `${paper(ground)}<g fill="none" stroke="${main}" stroke-width="7"><circle cx="500" cy="${y}" r="${size * 0.5}"/></g>
        <circle cx="500" cy="${y}" r="${size * 0.535}" fill="none" stroke="${second}" stroke-width="3"/>
        ${placed(500, y, size * 0.68, lines(mark, main, -4))}
        ${painted(main, letters.block(name.toUpperCase(), { x: 500, y: 825, width: 780, size: 92, spacing: 0.22 }))}`
    },
  },
  badge: {
    font: 'oswald',
    palettes: [
      ['#f3ead9', '#1f3b4d', '#e2703a'],
      ['#f2efe4', '#24523f', '#d9a441'],
      ['#fbf3e6', '#7a2330', '#e0a458'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second] }) {
      // Turns are in radians, clockwise from the top. The star at exactly Math.PI, the lowest, is
      // the larger one.
      const stars = (radius: number, turns: number[]) =>
        turns
          .map((turn) => star(500 + radius * Math.sin(turn), 500 - radius * Math.cos(turn), turn === Math.PI ? 34 : 24))
          .join('')
      const bottom = [Math.PI - 0.3, Math.PI, Math.PI + 0.3]
      const words = name.toUpperCase()
      // Name and stars share the radius 332, halfway between the rings at 262 and 402. The name's
      // width of 1250 along that circle is about 216 degrees, which keeps the bottom free for the
      // stars. Without a name three more stars fill the top.
      return `${paper(ground)}<circle cx="500" cy="500" r="430" fill="${main}"/>
        <g fill="none" stroke="${ground}"><circle cx="500" cy="500" r="402" stroke-width="8"/><circle cx="500" cy="500" r="262" stroke-width="5"/></g>
        ${painted(ground, placed(500, 500, 380, filled(mark)))}
        ${painted(ground, letters.arc(words, { x: 500, y: 500, radius: 332, width: 1250, size: 96, spacing: 0.1 }))}
        ${painted(second, stars(332, name ? bottom : [...bottom, -0.3, 0, 0.3]))}`
    },
  },
  mascot: {
    font: 'baloo',
    palettes: [
      ['#ffe3a8', '#ee7a35', '#2b1a38'],
      ['#c9ecff', '#ffb52e', '#15305c'],
      ['#d9f5d0', '#ff6b6b', '#1d3b36'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second] }) {
      const { y, size } = layout(name)
      // Fill and stroke have the same colour, so the shape grows by half the width on every side.
      const edge = (colour: string, width: number, shapes: string) =>
        `<g fill="${colour}" stroke="${colour}" stroke-width="${width}" stroke-linejoin="round" stroke-linecap="round">${shapes}</g>`
      const area = `<path d="${mark.area}"/>`
      const outline = (colour: string, width: number) => `${edge(colour, width, area)}${lines(mark, colour, width)}`
      // The widest layer has to come first: white, then the dark edge, then the coloured area and
      // the lines on top. White shows 12 units beyond the dark edge, being half of 34 less 10.
      const sign = `${outline('#ffffff', 34)}${outline(second, 10)}${painted(main, area)}${lines(mark, second, 4)}`
      const words = letters.block(name, { x: 500, y: 815, width: 800, size: 170 })
      // The name is layered like the sign, and turns around its own middle at 500, 815, so the
      // tilt doesn't move it.
      return `${paper(ground)}<circle cx="500" cy="${y}" r="${size * 0.6}" fill="#ffffff" opacity="0.45"/>
        ${placed(500, y, size * 0.86, sign)}
        <g transform="rotate(-4 500 815)">${edge('#ffffff', 58, words)}${edge(second, 34, words)}${painted(main, words)}</g>`
    },
  },
  vintage: {
    font: 'playfair',
    palettes: [
      ['#e9dcc0', '#6b2f26', '#d9a13c'],
      ['#ece3cf', '#2d4236', '#c98b3a'],
      ['#e6dccb', '#28364f', '#c46a4a'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second], random }) {
      // The ribbon reaches from 610 to 770, so its middle is the 690 at which the name is set.
      const ribbon = `<path d="M96,610H904L850,690L904,770H96L150,690Z" fill="${second}"/><path d="M150,622H850M150,758H850" stroke="${main}" stroke-width="4" opacity="0.7"/>`
      // The matrix turns the noise's green into opacity, 9 times green less 5.9: nothing below
      // about 0.66, full from about 0.77. Those spots are flooded with the ground colour and laid
      // over everything, which makes the print look worn. The last rectangle shows only the
      // filter's result, never its own black. The name takes the main colour only if that stands
      // out from the ribbon, as ordered colours may be close to each other.
      return `<defs><filter id="worn" x="0" y="0" width="100%" height="100%"><feTurbulence type="fractalNoise" baseFrequency="0.09" numOctaves="4" seed="${Math.floor(random() * 99)}"/><feColorMatrix values="0 0 0 0 0  0 0 0 0 0  0 0 0 0 0  0 9 0 0 -5.9" result="holes"/><feFlood flood-color="${ground}"/><feComposite operator="in" in2="holes"/></filter></defs>${paper(ground)}
        <path d="M500,80L800,162V480C800,690 660,830 500,920C340,830 200,690 200,480V162Z" fill="${main}"/>
        <path d="M500,116L768,190V480C768,668 640,796 500,880C360,796 232,668 232,480V190Z" fill="none" stroke="${ground}" stroke-width="7"/>
        ${painted(ground, placed(500, name ? 390 : 470, name ? 330 : 420, filled(mark)))}
        ${name && `${ribbon}${painted(contrast(main, second) > 0.3 ? main : ground, letters.block(name, { x: 500, y: 690, width: 640, size: 92 }))}`}
        <rect width="1000" height="1000" filter="url(#worn)" opacity="0.75"/>`
    },
  },
  neon: {
    font: 'pacifico',
    palettes: [
      ['#15102b', '#ff5ac8', '#3fe0ff'],
      ['#0e1a24', '#ffb02e', '#ff4d6d'],
      ['#120d1f', '#6dff9c', '#a77bff'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second] }) {
      const { y, size } = layout(name)
      const words = letters.block(name, { x: 500, y: 815, width: 780, size: 150 })
      // Called with 0 for the coloured tubes and with 1 for the thin core inside them: the ring
      // goes from 14 to 4, and stroked marks from 12 to 4.
      const tubes = (white: number) => `
        <circle cx="500" cy="${y}" r="${size * 0.5}" fill="none" stroke="${second}" stroke-width="${white ? 4 : 14}"/>
        ${placed(500, y, size * 0.66, lines(mark, main, white ? -8 : 0))}
        <g fill="${second}" opacity="${white ? 0.8 : 1}">${words}</g>`
      // The blur spreads past the shapes, so the filter gets a fifth of their size as room on each
      // side.
      const blur = (id: string, spread: number) =>
        `<filter id="${id}" x="-20%" y="-20%" width="140%" height="140%"><feGaussianBlur stdDeviation="${spread}"/></filter>`
      // Recolours by replacing text, which works because both colours stand in the markup exactly
      // as the palette has them.
      const bright = tubes(1).replaceAll(main, '#ffffff').replaceAll(second, '#ffffff')
      // The light builds up from below: wide glow, near glow, the tubes themselves, then the white
      // core.
      return `<defs>${blur('wide', 46)}${blur('near', 12)}<radialGradient id="wall"><stop stop-color="${main}" stop-opacity="0.28"/><stop offset="1" stop-color="${main}" stop-opacity="0"/></radialGradient></defs>
        ${paper(ground)}<circle cx="500" cy="${y}" r="560" fill="url(#wall)"/>
        <g filter="url(#wide)">${tubes(0)}</g><g filter="url(#near)">${tubes(0)}</g>${tubes(0)}<g opacity="0.85">${bright}</g>`
    },
  },
  solid: {
    font: 'baloo',
    palettes: [
      ['#dfe6ff', '#5b7cff', '#e0559b'],
      ['#ffe9dc', '#ff7a4d', '#d83a7a'],
      ['#dcf5ec', '#21b58a', '#1f7fd0'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second] }) {
      const { y, size } = layout(name)
      // The gradient is measured in the units of the shape that uses it, so its 256 span the
      // mark's own square and scale with it.
      const thick = (shapes: string, width: number) =>
        `<g fill="url(#colour)" stroke="url(#colour)" stroke-width="${width}" stroke-linejoin="round">${shapes}</g>`
      // The blurred shape serves as a height map: lamps from one side light its slopes, and more
      // height gives rounder edges. Full light multiplies the colour by 1.1 and no light by 0.25.
      // Cutting with SourceAlpha keeps the light inside the shape, and a soft shadow 30 lower goes
      // beneath it. The region is the whole square, so the filter must sit on a group outside any
      // scaling.
      const puffed = (id: string, height: number) =>
        `<filter id="${id}" filterUnits="userSpaceOnUse" x="0" y="0" width="1000" height="1000">
          <feGaussianBlur in="SourceAlpha" stdDeviation="${height}" result="hill"/>
          <feDiffuseLighting in="hill" surfaceScale="${height * 1.5}" diffuseConstant="1.15" lighting-color="#ffffff" result="light"><feDistantLight azimuth="235" elevation="52"/></feDiffuseLighting>
          <feComposite in="SourceGraphic" in2="light" operator="arithmetic" k1="0.85" k2="0.25" result="lit"/>
          <feSpecularLighting in="hill" surfaceScale="${height}" specularConstant="0.9" specularExponent="26" lighting-color="#ffffff" result="shine"><feDistantLight azimuth="235" elevation="46"/></feSpecularLighting>
          <feComposite in="shine" in2="SourceAlpha" operator="in" result="inside"/>
          <feComposite in="lit" in2="inside" operator="arithmetic" k2="1" k3="0.8" result="glossy"/>
          <feComposite in="glossy" in2="SourceAlpha" operator="in" result="body"/>
          <feGaussianBlur in="SourceAlpha" stdDeviation="18"/><feOffset dy="30"/><feComponentTransfer result="shade"><feFuncA type="linear" slope="0.3"/></feComponentTransfer>
          <feMerge><feMergeNode in="shade"/><feMergeNode in="body"/></feMerge></filter>`
      return `<defs><linearGradient id="colour" gradientUnits="userSpaceOnUse" x1="0" y1="0" x2="256" y2="256"><stop stop-color="${main}"/><stop offset="1" stop-color="${second}"/></linearGradient>
        <radialGradient id="studio" cy="0.35"><stop stop-color="#ffffff"/><stop offset="1" stop-color="${ground}"/></radialGradient>${puffed('high', 11)}${puffed('low', 5)}</defs>
        ${paper('url(#studio)')}<g filter="url(#high)">${placed(500, y, size, thick(filled(mark), 6))}</g>
        <g filter="url(#low)" fill="${second}">${letters.block(name, { x: 500, y: 815, width: 800, size: 160 })}</g>`
    },
  },
  monogram: {
    font: 'playfair',
    palettes: [
      ['#102a43', '#e8c37a', '#f7e6bf'],
      ['#f7f3ec', '#3a2a3f', '#b08a4f'],
      ['#15382f', '#e6d3a3', '#c9a25c'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second] }) {
      // "Fish & Chips" gives FC, since a run of spaces, ampersands and hyphens counts as one gap.
      // Empty pieces add no letter, and cutting to three comes last because capitals can be longer
      // than the letter they come from.
      const initials = name
        .split(/[\s&-]+/)
        .flatMap((word) => [...word].slice(0, 1))
        .join('')
        .toUpperCase()
        .slice(0, 3)
      // A square on its tip around 500, 440; the radius reaches to the corners.
      const frame = (radius: number, width: number) =>
        `<path d="M500,${440 - radius}L${500 + radius},440L500,${440 + radius}L${500 - radius},440Z" fill="none" stroke="${main}" stroke-width="${width}"/>`
      // Each letter runs a little over the one before and is cut free of it.
      const step = 190 - initials.length * 18
      const woven = [...initials]
        .map((letter, index) => {
          // Two letters stand at 423 and 577, three at 364, 500 and 636.
          const x = 500 + (index - (initials.length - 1) / 2) * step
          // Only a pair is staggered, with the first letter at 405 and the second at 475.
          const y = 440 + (initials.length === 2 ? (index - 0.5) * 70 : 0)
          const shape = letters.block(letter, { x, y, width: 400, size: 380 - initials.length * 40 })
          // The stroke in the ground colour reaches 11 beyond the letter and cuts into the one
          // before; the coloured letter then covers its inner half.
          return `<g stroke="${ground}" stroke-width="22">${shape}</g>${painted(index % 2 ? second : main, shape)}`
        })
        .join('')
      // Without a name the sign takes the place of the initials, and everything moves down by 60
      // to be centred on 500.
      if (!name)
        return `${paper(ground)}<g transform="translate(0 60)">${frame(400, 12)}${frame(368, 4)}${painted(main, placed(500, 440, 420, filled(mark)))}</g>`
      // The disc in the ground colour breaks the frame at its lower corner, where the small sign
      // then stands.
      return `${paper(ground)}${frame(360, 10)}${frame(334, 3)}${woven}
        <circle cx="500" cy="782" r="64" fill="${ground}"/>${painted(second, placed(500, 782, 84, filled(mark)))}
        ${painted(main, letters.block(name.toUpperCase(), { x: 500, y: 900, width: 800, size: 56, spacing: 0.2 }))}`
    },
  },
  geometric: {
    font: 'lexend',
    palettes: [
      ['#ffffff', '#3a86ff', '#ff006e'],
      ['#ffffff', '#12b5a6', '#fb5607'],
      ['#12142b', '#ffbe0b', '#8338ec'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second], random }) {
      const { y, size } = layout(name)
      const colours = [main, second, '#ffb703', '#8338ec', '#12b5a6', '#fb5607', main, second]
      const cells = 5
      // Corner points of a grid of 5 by 5 squares, six in each row and column.
      const spots = Array.from({ length: (cells + 1) ** 2 }, (_, at) => {
        const [column, row] = [at % (cells + 1), Math.floor(at / (cells + 1))]
        // The outer lines stay put, so the triangles still fill the whole square. Inner points
        // move by at most 15 either way, too little for neighbours 51 apart to cross.
        const shift = (line: number) => (line % cells ? (random() - 0.5) * 30 : 0)
        return [(column * 256) / cells + shift(column), (row * 256) / cells + shift(row)].map(Math.round).join(',')
      })
      const triangles = Array.from({ length: cells * cells }, (_, at) => {
        // A row has one more point than it has squares, so each finished row adds one: square 5
        // starts at point 6.
        const start = at + Math.floor(at / cells)
        const [a, b, c, d] = [0, 1, cells + 1, cells + 2].map((next) => spots[start + next])
        // Chance decides along which diagonal the square is cut. The corners a and b are the upper
        // ones, c and d the lower.
        const halves = random() < 0.5 ? [`${a} ${b} ${c}`, `${b} ${d} ${c}`] : [`${a} ${b} ${d}`, `${a} ${d} ${c}`]
        return halves
          .map((points, index) => {
            // Steps of 3 through eight colours reach them all before repeating, and the halves of
            // a square lie 5 places apart.
            const colour = colours[(at * 3 + index * 5) % colours.length]
            return `<polygon points="${points}" fill="${colour}" stroke="${colour}" stroke-width="0.7"/>`
          })
          .join('')
      }).join('')
      return `<defs><clipPath id="sign"><path d="${mark.fill}"/></clipPath></defs>${paper(ground)}
        ${placed(500, y, size, `<g clip-path="url(#sign)">${triangles}</g>`)}
        ${painted(ground === '#ffffff' ? '#1b1d33' : '#ffffff', letters.block(name, { x: 500, y: 805, width: 800, size: 128, spacing: -0.01 }))}`
    },
  },
  brush: {
    font: 'pacifico',
    palettes: [
      ['#fdf6ec', '#d8412f', '#22222c'],
      ['#f7f5ef', '#1f6f78', '#27262b'],
      ['#fbf3e4', '#e0902b', '#3a2417'],
    ],
    draw({ mark, name, letters, palette: [ground, main, second], random }) {
      const { y, size } = layout(name)
      // Noise pushes the edges about by up to half the strength. Each call draws a seed, so wash
      // has to stay before hand for the same order to look the same.
      const rough = (id: string, strength: number, frequency: string) =>
        `<filter id="${id}" x="-10%" y="-10%" width="120%" height="120%"><feTurbulence type="fractalNoise" baseFrequency="${frequency}" numOctaves="3" seed="${Math.floor(random() * 99)}"/><feDisplacementMap in="SourceGraphic" scale="${strength}" xChannelSelector="R" yChannelSelector="G"/></filter>`
      const reach = size * 0.48
      const strokes = Array.from({ length: 34 }, (_, index) => {
        // The lanes run from -0.97 to 0.97 of the reach, about 16 apart for a size of 560. Strokes
        // are 20 wide there, so they close into one patch.
        const lane = ((index - 16.5) / 17) * reach
        // Half the width of a circle at this lane, which makes the patch round: about 65 at the
        // outermost lanes and nearly 269 in the middle.
        const half = Math.sqrt(Math.max(0, reach * reach - lane * lane))
        // Uneven overshoot, larger on the right, makes the strokes look as if they ran dry.
        const [left, right] = [half + random() * 34, half + random() * 60]
        return `M${500 - left},${y + lane}Q500,${y + lane - 26} ${500 + right},${y + lane + (random() - 0.5) * 16}`
      }).join('')
      return `<defs>${rough('wash', 26, '0.012 0.05')}${rough('hand', 12, '0.02')}</defs>${paper(ground)}
        <path d="${strokes}" fill="none" stroke="${main}" stroke-width="${size * 0.036}" stroke-linecap="round" filter="url(#wash)" transform="rotate(-14 500 ${y})"/>
        <g filter="url(#hand)">${painted(ground, placed(500, y, size * 0.56, filled(mark)))}</g>
        <g filter="url(#hand)">${painted(second, letters.block(name, { x: 500, y: 825, width: 800, size: 150 }))}</g>`
    },
  },
  pixel: {
    font: 'pixel',
    palettes: [
      ['#20234a', '#ff4d74', '#ffd166'],
      ['#1d3b36', '#7ddf64', '#f4f1de'],
      ['#2b1a38', '#4cc9f0', '#ffd166'],
    ],
    async draw({ mark, name, letters, palette: [ground, main, second] }) {
      const { y, size } = layout(name)
      const cells = 26
      // The sign is first drawn at 26 by 26 pixels just to learn which cells it covers. Only the
      // opacity is read, so its colour doesn't matter.
      const { alpha } = await drawn(cells, cells, '0 0 256 256', filled(mark))
      // Cells outside the grid count as empty. Without that check, column -1 would read the end of
      // the row above.
      const set = (column: number, row: number) =>
        column >= 0 && column < cells && row >= 0 && row < cells && alpha![row * cells + column]! > 0.5
      const cell = size / cells
      const squares = Array.from({ length: cells * cells }, (_, at) => {
        const [column, row] = [at % cells, Math.floor(at / cells)]
        if (!set(column, row)) return ''
        // A cell open above or to the left is lit, and this wins over shadow when it is open below
        // as well.
        const shade = !set(column, row - 1) || !set(column - 1, row) ? ['#ffffff', 0.35] : ['#000000', 0.25]
        // Cells with neighbours on all four sides get the plain colour only.
        const edge = shade[0] === '#ffffff' || !set(column, row + 1) || !set(column + 1, row)
        // The extra half unit lets squares overlap, so that no hairline shows between them.
        const box = `x="${500 - size / 2 + column * cell}" y="${y - size / 2 + row * cell}" width="${cell + 0.5}" height="${cell + 0.5}"`
        return `<rect ${box} fill="${main}"/>${edge ? `<rect ${box} fill="${shade[0]}" opacity="${shade[1]}"/>` : ''}`
      }).join('')
      return `${paper(ground)}${squares}${painted(second, letters.block(name, { x: 500, y: 815, width: 820, size: 92 }))}`
    },
  },
} satisfies Record<string, Style>

/**
 * The names come from the object itself, which satisfies checks without widening its keys to
 * string. A new style therefore also needs its entry in the styleWords of logoOf.
 */
export type LogoStyle = keyof typeof logoStyles
