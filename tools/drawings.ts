// Writes the drawings that new pictures are put together from. Their source is large, so it is no package of the project:
// install `@iconify-json/noto` in a folder elsewhere, then `node tools/run.mjs tools/drawings.ts that/folder`.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, constants } from 'node:zlib'
import type { Drawing } from '@server/generator/illustrated/drawings'
import { furnishing, onlyParts, type Part, paintedHues, tones } from './content/drawings'

const [packages = '.'] = process.argv.slice(2)
const source = join(packages, 'node_modules/@iconify-json/noto')
const folder = 'public/assets/drawings'
const side = 128

const read = (name: string) => JSON.parse(readFileSync(join(source, `${name}.json`), 'utf8'))
const icons: Record<string, { body: string }> = read('icons').icons
const kinds: Record<string, Drawing['kind']> = {
  'Food & Drink': 'food',
  'Animals & Nature': 'nature',
  Objects: 'object',
  Activities: 'object',
  'Travel & Places': 'travel',
  'People & Body': 'person',
}
const kindOf = new Map(
  Object.entries<string[]>(read('metadata').categories).flatMap(([name, all]) =>
    all.map((one): [string, Drawing['kind']] => [one, kinds[name]]),
  ),
)

/** What the English words ask for, and people in every skin. */
const wanted = new Set([
  ...furnishing,
  ...readFileSync(join(folder, 'words/english.txt'), 'utf8')
    .split('\n')
    .filter((line) => line && !line.startsWith('#'))
    .flatMap((line) =>
      line
        .split('|')[0]!
        .split('+')
        .map((name) => name.trim()),
    ),
])
const isWanted = (name: string) => wanted.has(name.replace(tones, '')) && (name.match(/skin-tone/g)?.length ?? 0) < 2

/** The outermost shapes of a drawing, apart from the gradients and masks that they refer to. */
function shapesOf(body: string): [shapes: string[], helps: string[]] {
  const all: string[] = []
  let [depth, from] = [0, 0]
  for (const { 0: tag, index } of body.matchAll(/<[^>]+>/g)) {
    if (!depth) from = index
    if (tag.startsWith('</')) depth--
    else if (!tag.endsWith('/>')) depth++
    if (!depth) all.push(body.slice(from, index + tag.length))
  }
  const isHelp = (one: string) => /^<(linearGradient|radialGradient|defs|clipPath|mask|filter)/.test(one)
  return [all.filter((one) => !isHelp(one)), all.filter(isHelp)]
}

function partOf({ of, shapes: kept, more = '', colours = {} }: Part): string {
  const [shapes, helps] = shapesOf(icons[of]!.body)
  const seen = shapes.filter((_, index) => kept.includes(index)).join('') + more
  const ids = (help: string) => [...help.matchAll(/ id="([^"]+)"/g)].map(([, id]) => `#${id}`)
  const needed = helps.filter((help) => ids(help).some((id) => `${seen}${helps.join('')}`.includes(id)))
  const used = needed.filter((help) => /^<(defs|clipPath)/.test(help) || seen.includes(ids(help)[0]!))
  return (used.join('') + seen).replace(/#[0-9a-f]{6}\b/g, (code) => colours[code] ?? code)
}

/** Two decimals are finer than anybody sees. A rounded number must not grow together with the one before it. */
const shortened = (numbers: string): string =>
  numbers.replace(/-?(\d+\.?\d*|\.\d+)/g, (number, _, at: number) => {
    if (!/\.\d{3}/.test(number)) return number
    const whole = String(Number(Number(number).toFixed(2))).replace(/^(-?)0\./, '$1.')
    const short = !whole.includes('.') && numbers[at + number.length] === '.' ? `${whole} ` : whole
    return /[\d.]/.test(numbers[at - 1] ?? '') && !/^[-.]/.test(short) ? ` ${short}` : short
  })
/** The flags of arcs stand without a space before the next number, so arcs stay as they are. */
const rounded = (body: string): string =>
  body.replace(/([a-z"])([^a-z"]+)/gi, (all, letter: string, numbers: string) =>
    letter.toLowerCase() === 'a' ? all : letter + shortened(numbers),
  )

const pixelsOf = async (body: string, box = `0 0 ${side} ${side}`): Promise<Buffer> => {
  const { default: sharp } = await import('sharp')
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="${side}" height="${side}" viewBox="${box}">${body}</svg>`
  return sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer()
}

/** The hue that covers most of it, which a wished colour replaces; none where grey prevails. */
function hueOf(pixels: Buffer): number | undefined {
  const hues = new Array<number>(36).fill(0)
  let seen = 0
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3]! < 200) continue
    seen++
    const [r, g, b] = pixels.subarray(at, at + 3) as unknown as [number, number, number]
    const [high, low] = [Math.max(r, g, b), Math.min(r, g, b)]
    const spread = high - low
    if (spread < 50) continue
    const hue = high === r ? ((g - b) / spread + 6) % 6 : high === g ? (b - r) / spread + 2 : (r - g) / spread + 4
    hues[Math.floor(hue * 6) % 36]!++
  }
  const around = hues.map((_, at) => [-2, -1, 0, 1, 2].reduce((sum, by) => sum + hues[(at + by + 36) % 36]!, 0))
  const most = Math.max(...around)
  return most > seen * 0.22 ? around.indexOf(most) * 10 + 5 : undefined
}

/** The colour of what somebody wears, which most of the lowest rows show. */
function clothOf(pixels: Buffer): string {
  const found = new Map<string, number>()
  for (let at = side * (side - 14) * 4; at < pixels.length; at += 4) {
    if (pixels[at + 3]! < 250) continue
    const code = `#${[...pixels.subarray(at, at + 3)].map((value) => (value & 0xf8).toString(16).padStart(2, '0')).join('')}`
    found.set(code, (found.get(code) ?? 0) + 1)
  }
  return [...found].sort(([, one], [, other]) => other - one)[0]?.[0] ?? '#6d7488'
}

/** Where something could stand on it: the upper edge around the middle, as a share of its height. */
function seatOf(pixels: Buffer, [left, top, width, height]: Drawing['box']): number {
  const edges = Array.from({ length: 9 }, (_, index) => {
    const x = Math.round(left + width * (0.34 + index * 0.04))
    const first = Array.from({ length: height }, (_, y) => y).find((y) => pixels[((top + y) * side + x) * 4 + 3]! > 90)
    return 1 - (first ?? height) / height
  }).sort((one, other) => one - other)
  return Number(edges[4]!.toFixed(2))
}

/** A few have leftovers beside their picture, which would show as soon as it is put into a larger one. */
async function framed(body: string): Promise<string> {
  for (const step of [1.25, 7.25]) {
    const from = (1 - step) * (side / 2)
    const around = await pixelsOf(body, `${from} ${from} ${step * side} ${step * side}`)
    const isOut = (at: number) =>
      [at % side, Math.floor(at / side)].some((one) => Math.abs((one + 0.5) * step + from - side / 2) > side / 2 + step)
    if ([...Array(side * side).keys()].some((at) => around[at * 4 + 3]! > 8 && isOut(at)))
      return `<clipPath id="frame"><path d="M0 0h128v128H0z"/></clipPath><g clip-path="url(#frame)">${body}</g>`
  }
  return body
}

const drawings: Record<string, Drawing> = {}
const all: [name: string, source: string, body: string][] = [
  ...Object.keys(icons)
    .filter((name) => isWanted(name) && !onlyParts[name])
    .map((name): [string, string, string] => [name, name, icons[name]!.body]),
  ...Object.entries(onlyParts).map(([name, part]): [string, string, string] => [name, part.of, partOf(part)]),
]
for (const [name, from, whole] of all) {
  const body = await framed(rounded(whole))
  const pixels = await pixelsOf(body)
  const seen = [...Array(side * side).keys()].filter((at) => pixels[at * 4 + 3]! > 90)
  const [columns, rows] = [seen.map((at) => at % side), seen.map((at) => Math.floor(at / side))]
  const [left, top] = [Math.min(...columns), Math.min(...rows)]
  const kind = kindOf.get(from)
  const box: Drawing['box'] = [left, top, Math.max(...columns) - left + 1, Math.max(...rows) - top + 1]
  const cloth = kind === 'person' ? clothOf(pixels) : undefined
  drawings[name] = { kind, body, hue: paintedHues[name] ?? hueOf(pixels), cloth, seat: seatOf(pixels, box), box }
}
const packed = brotliCompressSync(JSON.stringify(drawings), {
  params: { [constants.BROTLI_PARAM_QUALITY]: 11, [constants.BROTLI_PARAM_LGWIN]: 24 },
})
writeFileSync(join(folder, 'drawings.br'), packed)
console.log(`${all.length} drawings, ${(packed.length / 1e6).toFixed(1)} MB`)
