import { box, circle, fill, ground, heart, line, path, times, turned } from '../content/shapes'
import type { Mood, Piece } from './pieces'

/** Ground from top to bottom, and what stands on it: far things in `soft`, near ones in `clear`, one thing in `light`. */
interface Colours {
  ground: [string, string]
  soft: string
  clear: string
  light: string
}

const colours: Record<Mood, Colours> = {
  happy: { ground: ['#ffc861', '#ff8a5c'], soft: '#ffab52', clear: '#fff6e5', light: '#ffe37a' },
  calm: { ground: ['#b9dcd9', '#5b93a8'], soft: '#86b6bf', clear: '#f3faf8', light: '#fbe6bd' },
  epic: { ground: ['#5d5f9c', '#23244a'], soft: '#444783', clear: '#e9e9f7', light: '#ff9f5a' },
  lofi: { ground: ['#8f78ad', '#4a3a66'], soft: '#6d5890', clear: '#ece3f5', light: '#ffcf7d' },
  party: { ground: ['#ff5fa2', '#6a35e0'], soft: '#b23fc6', clear: '#ffffff', light: '#ffe45c' },
  romantic: { ground: ['#ffc2b4', '#d4607f'], soft: '#ea8a95', clear: '#fff3ee', light: '#ffdf9e' },
}

/** A scene for each piece, 96 units wide and high. */
const scenes: Record<string, (colours: Colours) => string> = {
  'Sunny Side': ({ soft, clear, light }) =>
    times(9, (at) => turned(at * 40, path('M48 12v9', line(clear)), 48, 46)) +
    circle(48, 46, 19, fill(light)) +
    path('M0 70q24-12 48 0t48 0v26H0z', fill(soft)),
  'Bike Ride': ({ clear, light, soft }) =>
    box(0, 74, 96, 22, fill(soft)) +
    [27, 69].map((x) => circle(x, 60, 15, line(clear)) + circle(x, 60, 2, fill(clear))).join('') +
    path('M27 60l12-22h22l8 22M39 38l9 22h-21M48 60l15-26h7M34 34h9', line(light)),
  Lemonade: ({ clear, light }) =>
    circle(48, 48, 32, fill(light)) +
    circle(48, 48, 27, fill(clear)) +
    times(8, (at) => turned(at * 45, path('M48 45l-7.5-17a19 19 0 0 1 15 0z', fill(light)))),
  'Good News': ({ clear, light, soft }) =>
    path('M12 74q14-4 22-16', line(soft)) +
    path('M82 20L22 46l17 8z', fill(clear)) +
    path('M82 20L39 54l3 20 10-12z', fill(soft)) +
    path('M82 20L52 62l16 8z', fill(light)),
  'Morning Mist': ({ soft, clear, light }) =>
    circle(62, 32, 12, fill(light)) +
    path('M0 58l26-22 24 18 18-12 28 18v36H0z', fill(soft)) +
    path('M0 62h60M24 71h72M0 80h50', line(clear, 5)),
  'Still Water': ({ clear, light, soft }) =>
    circle(48, 34, 16, fill(light)) +
    path('M0 54h96v42H0z', fill(soft)) +
    path('M34 62h28M26 70h44M38 78h20M42 86h12', line(clear, 3)),
  'First Snow': ({ clear, soft }) =>
    times(6, (at) =>
      turned(at * 60, path('M48 44V16M48 26l-7-6M48 26l7-6M48 34l-5-4M48 34l5-4', line(clear)), 48, 44),
    ) +
    path('M0 82q24-10 48-2t48-4v20H0z', fill(clear)) +
    [14, 80, 20, 84].map((x, at) => circle(x, [20, 26, 62, 60][at]!, 2.5, fill(clear))).join('') +
    circle(48, 44, 3, fill(soft)),
  'Long Way Home': ({ soft, clear, light }) =>
    path('M0 56q30-16 54-6t42-4v50H0z', fill(soft)) +
    path('M28 96q-2-16 18-22t14-14q-4-6 4-10', line(clear, 6)) +
    path('M58 48V36l10-9 10 9v12z', fill(clear)) +
    box(65, 38, 6, 6, fill(light)),
  Summit: ({ soft, clear, light }) =>
    path('M0 96l30-46 20 26 18-22 28 42z', fill(soft)) +
    path('M14 96l36-66 36 66z', fill(clear)) +
    path('M50 30l36 66H54l6-22-10-10z', 'fill="#b9b9dd"') +
    path('M50 30V12l14 5-14 6', `${fill(light)} stroke="${light}" stroke-width="2.5" stroke-linejoin="round"`),
  'Iron Sky': ({ soft, clear, light }) =>
    path('M14 44a12 12 0 0 1 8-20 18 18 0 0 1 34-4 14 14 0 0 1 24 24z', fill(clear)) +
    path('M6 58a9 9 0 0 1 8-14h68a8 8 0 0 1 4 14z', fill(soft)) +
    path('M52 44L36 66h12l-6 20 22-28H52l8-14z', fill(light)),
  'The Crossing': ({ soft, clear, light }) =>
    circle(72, 26, 9, fill(light)) +
    path('M44 14v42H20z', fill(clear)) +
    path('M49 22v34h20z', fill(soft)) +
    path('M16 60h62l-9 13H26z', fill(clear)) +
    path('M0 78q12-8 24 0t24 0 24 0 24 0v18H0z', fill(soft)),
  'Dawn of Heroes': ({ soft, clear, light }) =>
    times(9, (at) => turned(at * 22.5 - 90, path('M48 70l-5-66h10z', fill(soft)), 48, 70)) +
    circle(48, 70, 24, fill(light)) +
    box(0, 70, 96, 26, 'fill="#23244a"') +
    path('M48 24l5 11 12 1-9 8 3 12-11-7-11 7 3-12-9-8 12-1z', fill(clear)),
  'Rainy Window': ({ soft, clear, light }) =>
    box(18, 14, 60, 68, `rx="4" ${fill(clear)}`) +
    [22, 50].map((x) => [18, 49].map((y) => box(x, y, 24, 29, fill(soft))).join('')).join('') +
    box(50, 49, 24, 29, fill(light)) +
    path('M29 24v7M39 32v8M57 23v9M67 30v7M30 56v8M40 63v7', line(clear, 3)),
  'Night Bus': ({ soft, clear, light }) =>
    circle(76, 18, 7, fill(clear)) +
    box(12, 30, 72, 42, `rx="8" ${fill(clear)}`) +
    times(4, (at) => box(18 + at * 16, 37, 12, 13, `rx="2" ${fill(at === 2 ? soft : light)}`)) +
    box(12, 56, 72, 5, fill(soft)) +
    circle(28, 73, 8, 'fill="#3a2d52"') +
    circle(68, 73, 8, 'fill="#3a2d52"'),
  'Second Coffee': ({ soft, clear, light }) =>
    path('M38 34q-5-6 0-11t0-11M52 34q-5-6 0-11t0-11', line(light)) +
    path('M68 46h6a9 9 0 0 1 0 18h-8', line(clear, 5)) +
    path('M20 40h50v20a18 18 0 0 1-18 18H38a18 18 0 0 1-18-18z', fill(clear)) +
    box(14, 82, 62, 5, `rx="2.5" ${fill(soft)}`),
  'Paper Lanterns': ({ soft, clear, light }) =>
    [
      [24, 44, 13, clear],
      [50, 30, 15, light],
      [75, 54, 12, soft],
    ]
      .map(([x, y, radius, colour]) => {
        const [cx, cy, r] = [Number(x), Number(y), Number(radius)]
        return (
          path(`M${cx} 0V${cy + r + 12}`, line(clear, 2)) +
          circle(cx, cy, r, fill(String(colour))) +
          box(cx - 6, cy - r - 2, 12, 4, fill(clear)) +
          box(cx - 6, cy + r - 2, 12, 4, fill(clear))
        )
      })
      .join(''),
  'Neon Jump': ({ clear, light }) =>
    path('M56 8L26 52h18l-6 36 32-48H52z', line(light, 5)) +
    path('M14 26l-6 10M82 60l-6 10M18 70l-4 7M84 22l-5 8', line(clear)),
  'Weekend Lights': ({ clear, light, soft }) =>
    path('M0 22q48 34 96 0M0 58q48 30 96 0', line(clear, 2.5)) +
    [
      [14, 38, light],
      [37, 46, clear],
      [60, 46, light],
      [82, 38, clear],
      [20, 76, clear],
      [48, 82, light],
      [76, 76, soft],
    ]
      .map(([x, y, colour]) => circle(Number(x), Number(y), 6, fill(String(colour))))
      .join(''),
  Confetti: ({ clear, light, soft }) =>
    times(26, (at) => {
      const [x, y] = [8 + ((at * 50) % 81), 8 + at * 3.2]
      const colour = fill([clear, light, soft, '#7df0e0'][at % 4]!)
      return at % 3 ? turned(at * 47, box(x - 4, y - 2, 9, 4, `rx="1" ${colour}`), x, y) : circle(x, y, 3, colour)
    }),
  Rooftop: ({ soft, clear, light }) =>
    circle(68, 26, 11, fill(clear)) +
    path('M0 62h14V44h16v14h10V34h18v30h12V50h14v12h12v34H0z', fill(soft)) +
    times(9, (at) =>
      box([18, 24, 44, 51, 44, 51, 74, 18, 74][at]!, [50, 50, 41, 41, 50, 50, 56, 60, 66][at]!, 4, 5, fill(light)),
    ) +
    box(0, 78, 96, 18, 'fill="#4a22a8"'),
  'Only You': ({ clear, light }) => heart(48, 50, 2.7, fill(clear)) + heart(68, 28, 0.9, fill(light)),
  'Slow Waltz': ({ clear, light }) =>
    circle(38, 48, 20, line(clear, 5)) +
    circle(58, 48, 20, line(light, 5)) +
    path('M48 31a20 20 0 0 1 10-3', line(clear, 5)),
  Letters: ({ clear, soft, light }) =>
    box(14, 28, 68, 46, `rx="4" ${fill(clear)}`) +
    path('M16 31l32 25 32-25', line(soft)) +
    heart(48, 58, 1, fill(light)) +
    heart(48, 58, 0.75, 'fill="#d4607f"'),
  'Golden Hour': ({ soft, clear, light }) =>
    circle(48, 52, 22, fill(light)) +
    box(0, 52, 96, 44, fill(soft)) +
    path('M28 60h40M34 69h28M40 78h16M44 87h8', line(clear)),
}

/** The picture of a piece in the catalogue. */
export function cover({ name, mood }: Piece): string {
  const scene = scenes[name]
  if (!scene) throw new Error(`"${name}" has no cover`)
  return ground(...colours[mood].ground, scene(colours[mood]))
}
