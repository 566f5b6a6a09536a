// Writes the stickers with their names and words. Their sources are large, so they are no packages of the project: install
// `@lobehub/fluent-emoji-3d`, `@lobehub/fluent-emoji-anim-1` to `-4` and `cldr-annotations-full` in a folder elsewhere, then
// `node tools/run.mjs tools/stickers.ts that/folder`.
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { updatedAt, writeJson } from './content/catalogue'
import { type Doodle, doodles } from './content/doodles'
import { movingStickers, stickerTabs, stillStickers } from './content/stickers'

const [packages = '.'] = process.argv.slice(2)
const target = 'public/packages/gui_editor_video/assets/stickers'
const side = 256
const mostBytes = 100_000

/** Half of the frames are enough. How well they are kept: the first quality that is small enough. */
const every = 2
const qualities = [60, 40, 20, 5]

/** Emoji files bear their code points; some leave out the sign for "as a picture". */
function emojiFile(emoji: string, folders: readonly string[]): string {
  // Spreading goes by code points, so a sign outside the first 65,536 stays whole: 😀 gives
  // "1f600". Short codes are filled up to four digits: the keycap 1️⃣ gives "0031-fe0f-20e3", and
  // its second name is "0031-20e3".
  const code = [...emoji].map((sign) => sign.codePointAt(0)!.toString(16).padStart(4, '0')).join('-')
  const names = [code, code.replaceAll('-fe0f', '')]
  const files = folders.flatMap((folder) =>
    names.map((name) => join(packages, 'node_modules/@lobehub', folder, 'assets', `${name}.webp`)),
  )
  const found = files.find((file) => existsSync(file))
  if (!found) throw new Error(`There is no picture of ${emoji}`)
  return found
}

/**
 * Decodes all frames to raw pixels, drops every second one and encodes the rest with falling
 * quality until the file has at most `mostBytes`. If even the last quality is too large, it throws
 * and the script stops.
 */
async function movingEmoji(emoji: string): Promise<Buffer> {
  const folders = [1, 2, 3, 4].map((part) => `fluent-emoji-anim-${part}`)
  const image = sharp(emojiFile(emoji, folders), { animated: true })
  const { delay = [] } = await image.metadata()
  const { data, info } = await image.raw().toBuffer({ resolveWithObject: true })
  const { width, channels, pageHeight = info.height } = info
  const length = width * pageHeight * channels
  // Raw frames lie one below the other, each `length` bytes long, so a frame is a plain slice of
  // the data. With `every` at 2, the frames 0, 2, 4 and so on stay.
  const kept = delay.flatMap((_, index) => (index % every ? [] : [data.subarray(index * length, (index + 1) * length)]))
  // A kept frame is also shown for the time of the one dropped after it, or the sticker would play
  // too fast: delays of 40, 40 and 40 ms become 80 and 40.
  const delays = kept.map((_, index) =>
    delay.slice(index * every, (index + 1) * every).reduce((sum, ms) => sum + ms, 0),
  )
  // The height is that of the whole strip of kept frames; `pageHeight` tells sharp where one frame
  // ends and the next begins.
  const raw = { width, height: pageHeight * kept.length, channels, pageHeight }
  const frames = Buffer.concat(kept)
  for (const quality of qualities) {
    const result = await sharp(frames, { raw }).webp(movingWebp(delays, quality)).toBuffer()
    if (result.length <= mostBytes) return result
  }
  throw new Error(`${emoji} is too large in any quality`)
}

/**
 * Shared by emoji and doodles. `delay` holds one time in milliseconds per frame, and a `loop` of 0
 * repeats without end.
 */
const movingWebp = (delay: number[], quality: number) => ({
  ...{ quality, alphaQuality: 10, effort: 4, minSize: true, loop: 0 },
  delay,
})

/** Cut to what is drawn in any of its frames, so that its frame in the editor fits. */
async function drawnSticker({ frames, ms }: Doodle): Promise<Buffer> {
  const pictures = frames.map((frame) => Buffer.from(frame))
  // All frames are laid over one another, so that trimming finds one box that holds the drawing in
  // each of them. The result goes to a buffer first, because within one pipeline sharp trims
  // before it composites.
  const all = await sharp({ create: { width: side, height: side, channels: 4, background: '#0000' } })
    .composite(pictures.map((input) => ({ input })))
    .png()
    .toBuffer()
  const { info } = await sharp(all).trim({ background: '#0000', threshold: 1 }).toBuffer({ resolveWithObject: true })
  // sharp tells the trimmed offsets as negative numbers: -20 from the left means that the box
  // starts at 20. Every frame is cut with this same box, or the drawing would jump between frames.
  const box = {
    left: -(info.trimOffsetLeft ?? 0),
    top: -(info.trimOffsetTop ?? 0),
    width: info.width,
    height: info.height,
  }
  const cut = await Promise.all(pictures.map((input) => sharp(input).extract(box).png().toBuffer()))
  // A doodle with a single frame becomes a still picture, kept without loss.
  if (cut.length === 1) return sharp(cut[0]).webp({ lossless: true }).toBuffer()
  const delays = cut.map(() => ms)
  return sharp(cut, { join: { animated: true } })
    .webp(movingWebp(delays, 80))
    .toBuffer()
}

interface Annotation {
  readonly default?: readonly string[]
  readonly tts?: readonly string[]
}
/** Simplified Chinese shows "zh". */
const languages = [
  'en',
  ...readdirSync('src/l10n/texts').map((file) => file.replace('.json', '').replace('_', '-')),
].filter((language) => language !== 'zh-Hans')
/**
 * Read once for each language, since every sticker asks for its name and words in all of them. A
 * text file "pt_BR.json" would ask for the folder "pt-BR"; a language without annotations stops
 * the script here.
 */
const annotations = new Map(
  languages.map((language) => {
    const file = join(packages, 'node_modules/cldr-annotations-full/annotations', language, 'annotations.json')
    const { annotations } = JSON.parse(readFileSync(file, 'utf8')).annotations
    return [language, annotations as Record<string, Annotation>]
  }),
)

/**
 * Tries the emoji as written, then without U+FE0F, as the keys may lack that sign. A missing name
 * is an error, so callers may read `tts` unchecked; missing words under `default` are allowed.
 */
function annotationOf(emoji: string, language: string): Annotation {
  const all = annotations.get(language)!
  const found = all[emoji] ?? all[emoji.replaceAll('\ufe0f', '')]
  if (!found?.tts) throw new Error(`${emoji} has no name in ${language}`)
  return found
}

const inAll = <T>(of: (language: string) => T): Record<string, T> =>
  Object.fromEntries(languages.map((language) => [language, of(language)]))

/**
 * The language matters for the first letter: in Turkish, "i" becomes "İ".
 */
const capitalised = (text: string, language: string) => text.charAt(0).toLocaleUpperCase(language) + text.slice(1)

// Emptied before anything is written, so that a sticker taken off the lists leaves no file behind.
rmSync(target, { recursive: true, force: true })
mkdirSync(target, { recursive: true })
/**
 * `make` is a function so that a picture is only worked on when its turn comes, not when the list
 * is put together.
 */
interface Sticker {
  readonly name: string
  readonly emoji: string
  readonly make: () => Buffer | Promise<Buffer>
}
/**
 * These files are copied as they are, without the limit on size that moving emoji have.
 */
const still = (emoji: string) => readFileSync(emojiFile(emoji, ['fluent-emoji-3d']))
const stickers: readonly Sticker[] = [
  ...Object.entries(movingStickers).map(([name, emoji]) => ({ name, emoji, make: () => movingEmoji(emoji) })),
  ...Object.entries(stillStickers).map(([name, emoji]) => ({ name, emoji, make: () => still(emoji) })),
  ...Object.entries(doodles).map(([name, doodle]) => ({ name, emoji: doodle.emoji, make: () => drawnSticker(doodle) })),
]

/**
 * Writes the picture and answers its entry for config.json. Size and number of frames are read
 * back from the finished bytes, since a doodle's box is only known after cutting.
 */
async function cardOf({ name, emoji, make }: Sticker): Promise<[file: string, card: object]> {
  const file = `${name}.webp`
  const bytes = await make()
  writeFileSync(join(target, file), bytes)
  const { width = 1, height = 1, pageHeight = height, pages = 1 } = await sharp(bytes).metadata()
  // Square and still are what a card means when it says nothing: 200 by 150 pixels adds an
  // `aspectRatio` of 1.333, and more than one frame adds `animated`.
  const card = {
    name: inAll((language) => capitalised(annotationOf(emoji, language).tts![0]!, language)),
    ...(width !== pageHeight && { aspectRatio: Math.round((width / pageHeight) * 1000) / 1000 }),
    ...(pages > 1 && { animated: true }),
  }
  console.log(name, bytes.length)
  return [file, card]
}

const atOnce = 3
const cards: [file: string, card: object][] = []
// The number of finished cards is also the place of the next sticker: seven stickers go in groups
// starting at 0, 3 and 6. Promise.all keeps their order, so the catalogue follows the lists
// whichever picture is ready first.
while (cards.length < stickers.length)
  cards.push(...(await Promise.all(stickers.slice(cards.length, cards.length + atOnce).map(cardOf))))

// The full cards stand once, under `all`; each tab only names its files, with empty cards, in the
// order of its list.
writeJson(join(target, 'config.json'), {
  updatedAt,
  all: { data: Object.fromEntries(cards) },
  ...Object.fromEntries(
    Object.entries(stickerTabs).map(([tab, names]) => [
      tab,
      { data: Object.fromEntries(names.split(' ').map((name) => [`${name}.webp`, {}])) },
    ]),
  ),
})
// Words for each file and language, joined to one text such as "face, grin"; it is empty where a
// language has none.
writeJson(
  join(target, 'words.json'),
  Object.fromEntries(
    stickers.map(({ name, emoji }) => [
      `${name}.webp`,
      inAll((language) => (annotationOf(emoji, language).default ?? []).join(', ')),
    ]),
  ),
)

// Both licences ask to stand beside what they are for.
const mit = `MIT License

Copyright (c) Microsoft Corporation

Permission is hereby granted, free of charge, to any person obtaining a copy of this software and associated documentation files (the "Software"), to deal in the Software without restriction, including without limitation the rights to use, copy, modify, merge, publish, distribute, sublicense, and/or sell copies of the Software, and to permit persons to whom the Software is furnished to do so, subject to the following conditions:

The above copyright notice and this permission notice shall be included in all copies or substantial portions of the Software.

THE SOFTWARE IS PROVIDED "AS IS", WITHOUT WARRANTY OF ANY KIND, EXPRESS OR IMPLIED, INCLUDING BUT NOT LIMITED TO THE WARRANTIES OF MERCHANTABILITY, FITNESS FOR A PARTICULAR PURPOSE AND NONINFRINGEMENT. IN NO EVENT SHALL THE AUTHORS OR COPYRIGHT HOLDERS BE LIABLE FOR ANY CLAIM, DAMAGES OR OTHER LIABILITY, WHETHER IN AN ACTION OF CONTRACT, TORT OR OTHERWISE, ARISING FROM, OUT OF OR IN CONNECTION WITH THE SOFTWARE OR THE USE OR OTHER DEALINGS IN THE SOFTWARE.`
const [, owner, terms] = /^(Copyright.+Unicode, Inc\.)$.+^(NOTICE TO USER.+)$/ms.exec(
  readFileSync(join(packages, 'node_modules/cldr-annotations-full/LICENSE'), 'utf8').trim(),
)!
const unicode = `UNICODE LICENSE V3\n\n${owner}\n\n${terms}`
writeFileSync(
  join(target, 'LICENSES.txt'),
  `Pictures, but for those drawn for Tavimo (${Object.keys(doodles).join(', ')}):\n\n${mit}\n\n\nNames and words:\n\n${unicode}\n`,
)
