/*
 * Makes a sample picture for each logo style and a config file from the same table. Most samples
 * are SVG text that is drawn when its task runs; the knot is a function that builds a mesh,
 * renders it and lays it on a ground. The key of a style becomes the name of its picture, so the
 * table decides which files there are. The texts are put together as soon as the module loads,
 * while the knot is rendered only when its task is made.
 */
import { solid } from '@server/generator/characters/surfaces'
import { hex } from '@server/generator/render/colour'
import { ball, tube } from '@server/generator/render/mesh'
import { photographed } from '@server/generator/render/picture'
import type { Vec } from '@server/generator/render/vector'
import { writeStyles } from '../catalogue'
import { ground } from '../grounds'
import { drawn, type Plate, save, stacked } from '../plate'
import type { Task } from '../task'

/**
 * Both the samples and the config file go into this folder.
 */
const root = 'packages/funnel_logomaker/assets/logo_maker/styles/'
/**
 * The drawings have their coordinates written out for 240, so another value here calls for new
 * numbers in the samples and in paper too.
 */
const side = 240

/**
 * A sample given as text is the inside of an SVG and still has to be drawn. One given as a
 * function returns a finished plate, which is saved as it comes, so it has to keep to the same
 * size by itself.
 */
interface Style {
  name: string
  prompt: string
  /** Drawn on 240 by 240. */
  sample: string | (() => Promise<Plate>)
}

/**
 * Has to stand before the visible shapes of a sample, since SVG paints later elements over earlier
 * ones. Definitions may come before it, because they paint nothing by themselves.
 */
const paper = (color: string) => `<rect width="240" height="240" fill="${color}"/>`
/**
 * The feet of the hills, at 42, 164 and 198, 164, lie about 89.6 from the middle at 120, 120. That
 * is beyond the thin ring of the badge, at 80, but still on its disc, which has a radius of 92.
 */
const hills = 'M42 164L92 88L118 126L140 96L198 164z'

/** A ring that is wound into a knot, in shiny material. */
async function knot(): Promise<Plate> {
  // The 181 points take in both ends of the turn, 0 and 2π, so the last falls on the first and the
  // ring closes, apart from rounding.
  const path = Array.from({ length: 181 }, (_, index): Vec => {
    const turn = (index / 180) * 2 * Math.PI
    // The distance from the middle swings three times between 4.8 and 11.2 while the line goes
    // round twice. At turn 0 it passes x 11.2 and at turn π x 4.8, both at y 0, so the two rounds
    // lie side by side there; the third coordinate lifts one over the other where they cross.
    const size = 8 + 3.2 * Math.cos(3 * turn)
    return [size * Math.cos(2 * turn), size * Math.sin(2 * turn), 3.4 * Math.sin(3 * turn)]
  })
  const surface = solid([1, 1, 1], 0.9, 24, (spot) => {
    // A sine has the same value at v and v + 1, so the colour has no seam where v wraps round.
    // Share 0 gives a blue of 0.05, 0.32, 0.85 and share 1 a pinkish red of 0.95, 0.2, 0.45. The
    // semicolon that starts the next line is needed: without it the bracket would be read as an
    // index into the 2 above.
    const share = (Math.sin(spot.v * 2 * Math.PI) + 1) / 2
    ;[spot.red, spot.green, spot.blue] = [0.05 + 0.9 * share, 0.2 + 0.12 * (1 - share), 0.85 - 0.4 * share]
  })
  const colours = ['#eef2ff', '#b8c4f0'] as const
  // The camera looks from positive z. The key lamp is on its side, while the rim lamp has a
  // negative z and so reaches the knot from behind, where it can light the edges.
  const layer = photographed(
    {
      meshes: [tube(path, () => 2.5, surface, 24, true), ball([0, 0, 0], [0.1, 0.1, 0.1], surface, 4)],
      camera: { eye: [0, 0, 90], target: [0, 0, 0], opening: 32 },
      lamps: {
        key: { from: [-0.7, 0.8, 0.8], colour: [1.4, 1.3, 1.25] },
        rim: { from: [0.8, -0.2, -0.5], colour: hex('#9fb4ff') },
        above: [0.4, 0.4, 0.55],
        below: [0.25, 0.2, 0.35],
      },
    },
    side,
    side,
    3,
  )
  // The ground has the same side as the rendered layer, so the knot needs no shift to lie in the
  // middle.
  return stacked(await ground(colours, side, side, 'plain'), [layer])
}

/**
 * Each # becomes a square of 14. Ten columns from x 50 end at 190, and nine rows from y 58 end at
 * 184, so the heart stands about in the middle of 240; more rows or columns need another start.
 * The colour follows from the place: the upper left is light, and cells whose x and y add up to
 * more than 12 are dark, such as x 9, y 4, drawn at 176, 114.
 */
const pixels = [
  '..##..##..',
  '.########.',
  '##########',
  '##########',
  '##########',
  '.########.',
  '..######..',
  '...####...',
  '....##....',
]

/**
 * Each name holds six labels parted by bars, in the same order of languages throughout, and a word
 * that stays the same is still repeated to keep its place. The texts use paper, hills and pixels
 * while this table is being built, so those have to be declared above it. The ids of gradients and
 * filters need to be unique only within one sample, as each is drawn as a picture of its own. The
 * neon sample draws its lines twice, first blurred as a glow and then sharp on top.
 */
const styles: Record<string, Style> = {
  minimal: {
    name: 'Minimal|Minimal|Minimal|Minimalista|Minimale|Minimalista',
    prompt: 'minimal flat logo, one simple shape, one colour, white background',
    sample: `${paper('#fbfaf7')}<path d="M120 44C172 84 184 128 160 164C148 182 132 190 120 194C108 190 92 182 80 164C56 128 68 84 120 44z" fill="#17352c"/><path d="M120 92V194" stroke="#fbfaf7" stroke-width="8" stroke-linecap="round"/>`,
  },
  gradient: {
    name: 'Gradient|Verlauf|Dégradé|Degradado|Sfumato|Gradiente',
    prompt: 'modern gradient logo with overlapping round shapes',
    sample: `<defs><linearGradient id="a" x2="1" y2="1"><stop stop-color="#ff8a5c"/><stop offset="1" stop-color="#ff3d8f"/></linearGradient><linearGradient id="b" x2="1" y2="1"><stop stop-color="#7b5cff"/><stop offset="1" stop-color="#22c1e8"/></linearGradient></defs>${paper('#ffffff')}<circle cx="96" cy="108" r="52" fill="url(#a)"/><circle cx="146" cy="138" r="52" fill="url(#b)" opacity=".86"/>`,
  },
  line: {
    name: 'Line art|Linien|Trait|Líneas|Linee|Linhas',
    prompt: 'elegant line art logo, thin even strokes',
    sample: `${paper('#f4efe6')}<g fill="none" stroke="#2b2a33" stroke-width="4.5" stroke-linecap="round" stroke-linejoin="round"><circle cx="120" cy="120" r="78"/><path d="M50 152L96 92L122 126L146 100L190 152M138 74a14 14 0 1 1-28 0a14 14 0 0 1 28 0zM64 172H176M84 186H156"/></g>`,
  },
  badge: {
    name: 'Badge|Abzeichen|Badge|Insignia|Distintivo|Emblema',
    prompt: 'round badge logo with a ring, stars and a mountain',
    sample: `${paper('#f3ead9')}<circle cx="120" cy="120" r="92" fill="#1f3b4d"/><circle cx="120" cy="120" r="80" fill="none" stroke="#f3ead9" stroke-width="3"/><path d="${hills}" fill="#f3ead9"/><path d="M92 88L106 109L92 116L80 106z" fill="#e2703a"/><g fill="#e2703a"><path d="M120 50l4 9l10 1l-8 6l3 10l-9-5l-9 5l3-10l-8-6l10-1z"/></g><path d="M78 178H162" stroke="#e2703a" stroke-width="6" stroke-linecap="round"/>`,
  },
  mascot: {
    name: 'Mascot|Maskottchen|Mascotte|Mascota|Mascotte|Mascote',
    prompt: 'friendly animal mascot logo with bold shapes',
    sample: `${paper('#ffe3a8')}<path d="M52 56L92 84C110 78 130 78 148 84L188 56C196 100 190 150 120 192C50 150 44 100 52 56z" fill="#ee7a35"/><path d="M120 192C84 170 66 148 58 124C84 122 104 136 120 160C136 136 156 122 182 124C174 148 156 170 120 192z" fill="#fff4e4"/><ellipse cx="92" cy="122" rx="8" ry="11" fill="#2b1a18"/><ellipse cx="148" cy="122" rx="8" ry="11" fill="#2b1a18"/><circle cx="95" cy="118" r="3" fill="#fff"/><circle cx="151" cy="118" r="3" fill="#fff"/><ellipse cx="120" cy="174" rx="11" ry="8" fill="#2b1a18"/>`,
  },
  vintage: {
    name: 'Vintage|Vintage|Vintage|Vintage|Vintage|Vintage',
    prompt: 'vintage crest logo, worn print, two colours',
    sample: `${paper('#e9dcc0')}<path d="M120 34L190 54V116C190 160 160 188 120 206C80 188 50 160 50 116V54z" fill="#6b2f26"/><path d="M120 46L180 63V116C180 152 154 178 120 194C86 178 60 152 60 116V63z" fill="none" stroke="#e9dcc0" stroke-width="3"/><path d="M120 70C140 90 140 108 120 122C100 108 100 90 120 70zM84 104C104 104 116 116 118 138C98 138 86 126 84 104zM156 104C136 104 124 116 122 138C142 138 154 126 156 104z" fill="#e9dcc0"/><path d="M34 142H206L194 160L206 178H34L46 160z" fill="#d9a13c"/><g fill="#6b2f26"><circle cx="84" cy="160" r="4"/><circle cx="156" cy="160" r="4"/><path d="M96 156h48v8H96z"/></g>`,
  },
  neon: {
    name: 'Neon|Neon|Néon|Neón|Neon|Neon',
    prompt: 'glowing neon sign logo on a dark wall',
    sample: `<defs><filter id="g" x="-40%" y="-40%" width="180%" height="180%"><feGaussianBlur stdDeviation="9"/></filter></defs>${paper('#15102b')}${['filter="url(#g)" opacity=".9"', ''].map((glow) => `<g fill="none" stroke-linecap="round" stroke-linejoin="round" stroke-width="7" ${glow}><path d="M134 46L84 128H116L104 194L158 108H124z" stroke="#ff5ac8"/><circle cx="120" cy="120" r="92" stroke="#3fe0ff"/></g>`).join('')}<path d="M134 46L84 128H116L104 194L158 108H124z" fill="none" stroke="#fff" stroke-width="2"/>`,
  },
  solid: { name: '3D|3D|3D|3D|3D|3D', prompt: 'glossy 3D logo, soft studio light', sample: knot },
  monogram: {
    name: 'Monogram|Monogramm|Monogramme|Monograma|Monogramma|Monograma',
    prompt: 'monogram logo made of interlaced letters',
    sample: `${paper('#102a43')}<g fill="none" stroke="#e8c37a" stroke-width="13" stroke-linejoin="round"><path d="M58 176V66L120 136L182 66V176"/><path d="M92 190V52M148 190V52" stroke-width="5"/></g>`,
  },
  geometric: {
    name: 'Geometric|Geometrisch|Géométrique|Geométrico|Geometrico|Geométrico',
    prompt: 'geometric logo built from triangles in bright colours',
    sample: `${paper('#ffffff')}<path d="M40 150L96 78L120 150z" fill="#12b5a6"/><path d="M96 78L160 96L120 150z" fill="#ffb703"/><path d="M160 96L206 66L178 122z" fill="#fb5607"/><path d="M120 150L160 96L178 122z" fill="#8338ec"/><path d="M40 150L120 150L84 190z" fill="#3a86ff"/><path d="M120 150L178 122L150 178z" fill="#ff006e"/>`,
  },
  brush: {
    name: 'Brush|Pinsel|Pinceau|Pincel|Pennello|Pincel',
    prompt: 'hand-painted brush logo, lively strokes',
    sample: `${paper('#fdf6ec')}<g fill="none" stroke-linecap="round"><path d="M62 134C66 58 178 52 182 122C184 176 112 204 82 168" stroke="#d8412f" stroke-width="22"/><path d="M70 120C80 66 168 62 174 118" stroke="#fdf6ec" stroke-width="2.4" opacity=".7"/><path d="M96 190C132 206 176 180 184 146" stroke="#fdf6ec" stroke-width="2" opacity=".6"/><path d="M104 116L126 142L164 84" stroke="#22222c" stroke-width="13"/></g>`,
  },
  pixel: {
    name: 'Pixel|Pixel|Pixel|Píxel|Pixel|Pixel',
    prompt: 'pixel art logo from an old game',
    sample: `${paper('#20234a')}${pixels.flatMap((row, y) => [...row].map((cell, x) => (cell === '#' ? `<rect x="${50 + x * 14}" y="${58 + y * 14}" width="14" height="14" fill="${y < 3 && x < 4 ? '#ff9ab0' : x + y > 12 ? '#c42855' : '#ff4d74'}"/>` : ''))).join('')}`,
  },
}

export const logos: Task[] = [
  ...Object.entries(styles).map(
    ([key, { sample }]): Task => ({
      path: `${root}${key}.webp`,
      // Only the type of the sample tells the two kinds apart. The function is called here and not
      // earlier, so rendering costs nothing until this picture is wanted.
      make: async (path) =>
        save(typeof sample === 'string' ? await drawn(side, side, sample) : await sample(), path, 84),
    }),
  ),
  {
    path: `${root}config.json`,
    // Gets the same table as the pictures above, so a style added there reaches both without
    // another list to keep in step.
    make: async (path) => writeStyles(path, styles),
  },
]
