/*
 * Makes the pairs of before and after pictures that explain the tools of the photo editor. Each
 * entry of a table yields two plates, mostly by photographing somebody, spoiling the photo if the
 * tool needs something to mend, and then applying the tool's change. The exported tasks turn each
 * entry into two PNG files, though only the first is named as the task's path. Every plate passes
 * through one function on its way to disk, which lowers the quality until the file is light
 * enough.
 */
import { writeFileSync } from 'node:fs'
import { outpainted } from '@server/generator/repair/outpaint'
import sharp from 'sharp'
import { tuneMatrix } from '@/engine/looks/tune'
import { blurFace } from '@/engine/vision/face/blur'
import { sculpted } from '@/engine/vision/face/sculpt'
import { groups } from '../colourLooks'
import { beautified, type Change, enlarged, flow, versions, withoutWriting } from '../edited'
import { lampBefore, onFace } from '../faceTools'
import { fine, photographed, type Sitter } from '../filmed'
import { gradedColour } from '../grading'
import { pictureFrom, plateFrom } from '../grounds'
import { figureOf, photoOf, triedOn } from '../people'
import { changedBy, type Plate, stacked } from '../plate'
import type { Task } from '../task'
import { overEyes } from './home/aiTools'
import { inColour, shaped, whiterTeeth } from './home/beauty'
import { overStamp, stamp } from './home/eraser'
import { aged, chequered, shrunk } from './home/kit'
import { lifted, withStranger } from './home/passerBy'

/**
 * Coordinates that are written out below, such as the 240 in the middle of the added text, count
 * on this width.
 */
const size = { width: 480, height: 360 }

/** A photo, and what a tool makes of it; `spoilt` is what had happened to it before. */
const changedPhoto =
  (sitter: Sitter, change: Change, spoilt: Change = async (photo) => photo) =>
  async (): Promise<Plate[]> =>
    versions(size, await spoilt(await photographed(sitter, fine(size))), change)

/**
 * Takes the same first argument as tuneMatrix and makes a change of it, so that it can serve as
 * the tool or as the damage before it. The cast switches off the type check on the matrix, so its
 * shape has to suit recomb.
 */
const tuned =
  (...[values]: Parameters<typeof tuneMatrix>): Change =>
  (photo) =>
    changedBy(photo, (image) => image.recomb(tuneMatrix(values) as never))

/**
 * A callback that does nothing, for sculpted, which wants one as its last argument.
 */
const still = async () => {}

/** What each tool of the photo editor does, by the names of its two pictures. */
const pairs: Record<string, () => Promise<readonly Plate[]>> = {
  'erase erase-1': () =>
    withStranger(size, { who: 'nora', face: 0.13, x: 0.62, y: 0.3 }, { who: 'marco', face: 0.055, x: 0.22, y: 0.32 }),
  'text_eraser text_eraser1': changedPhoto(
    { who: 'luis', pose: 'outdoors', face: 0.2, y: 0.24 },
    withoutWriting(overStamp),
    async (photo) => stacked(photo, [stamp(photo)]),
  ),
  'cut cut1': async () => {
    // Photo and cut-out share one frame, so the person stands on the same spot in both pictures
    // and only the background changes.
    const frame = { ...size, face: 0.3, y: 0.46 }
    const person = await figureOf('samira', 'selfie', frame, true)
    return [await photoOf('samira', 'selfie', frame), await stacked(await chequered(size), [person])]
  },
  'move move1': async () => {
    // The person and the emptied scene come apart here, so the same figure can be laid down twice
    // without a hole where it stood.
    const { empty, person } = await lifted({ ...size, who: 'samira', face: 0.1, y: 0.26 })
    // The shift is added to where the person already is, and a missing `left` counts as 0. The two
    // pictures lie 180 pixels apart, 90 to either side.
    const at = (x: number) => stacked(empty, [{ ...person, left: (person.left ?? 0) + x }])
    return [await at(-90), await at(90)]
  },
  'add_text add_text1': async () => {
    // Taken at the final size and not the finer one, because the text is placed in pixels of a 480
    // by 360 picture.
    const before = await photographed({ who: 'finn', pose: 'outdoors', face: 0.12, y: 0.5 }, size)
    const text =
      '<text transform="rotate(-4 240 65)" x="240" y="75" font-size="49" text-anchor="middle" fill="#fff" font-weight="700" style="font-family:DejaVu Serif;font-style:italic" stroke="#e2603f" stroke-width="10" paint-order="stroke" stroke-linejoin="round">hello sunshine</text>'
    return [before, await stacked(before, [text])]
  },
  'blur blur1': changedPhoto(
    { who: 'marco', face: 0.3 },
    onFace((picture, face) => {
      // blurFace works on the picture that it is given, and its return value is not used. The
      // copied data keeps the photo sharp, which is still needed as the picture before.
      const result = { ...picture, data: picture.data.slice() }
      blurFace(result, face, 0.6)
      return result
    }),
  ),
  'resolution resolution1': changedPhoto({ who: 'anjali', face: 0.36 }, enlarged, (photo) => shrunk(photo, 160)),
  'colorize colorize1': changedPhoto({ who: 'zoe', pose: 'studio', face: 0.3 }, flow('colorize'), (photo) =>
    changedBy(photo, (image) => image.greyscale()),
  ),
  'restore restore1': changedPhoto({ who: 'ella', face: 0.3 }, flow('restoreold'), aged),
  'retake retake1': changedPhoto(
    { who: 'samira', face: 0.56, y: 0.44 },
    flow('retake'),
    onFace((picture, face) => sculpted(picture, face, { eyesVerSize: -50, eyesSize: -20 }, still)),
  ),
  'alter alter1': changedPhoto({ who: 'zoe', face: 0.34, y: 0.44 }, flow('editpaint', 'sunglasses', overEyes)),
  'sky sky1': changedPhoto(
    {
      ...{ who: 'marco', pose: 'outdoors', face: 0.14, y: 0.5 },
      before: { colours: ['#f3dccb', '#b58a90'], view: { place: 'hills', time: 'day', seed: 11 }, soft: 2 },
    },
    flow('skypaint', 'red sunset'),
  ),
  'ai_light ai_light1': changedPhoto({ who: 'luis', face: 0.34 }, flow('ailighting', 'neon')),
  'dress dress1': changedPhoto({ who: 'anjali', face: 0.27, y: 0.32 }, flow('dress', 'red and black checked clothes')),
  'glasses glasses1': changedPhoto({ who: 'nora', face: 0.34 }, flow('glasses', 'black round glasses')),
  'hair hair1': changedPhoto({ who: 'samira', face: 0.3 }, (photo) => triedOn(photo, 'hair/copper')),
  'beard beard1': changedPhoto({ who: 'luis', face: 0.36 }, flow('beard', 'full beard')),
  'expand expand1': async () => {
    const photo = await photographed({ who: 'samira', pose: 'outdoors', face: 0.08, y: 0.3 }, fine(size))
    // The middle three fifths stay. In a photo 480 wide that would be the columns from 96 up to,
    // but not including, 384.
    const [from, to] = [photo.width * 0.2, photo.width * 0.8]
    // One value for each pixel, row by row, so `at % photo.width` is the column: 1 where the photo
    // is kept, 0 where outpainting has to fill in.
    const alpha = Float32Array.from({ length: photo.width * photo.height }, (_, at) =>
      at % photo.width >= from && at % photo.width < to ? 1 : 0,
    )
    // Covers the same two strips that are 0 in the mask. The result is the picture before and also
    // what gets outpainted, so both have to use `from` and `to`.
    const narrow = await stacked(photo, [
      `<path d="M0 0H${from}V${photo.height}H0zM${to} 0H${photo.width}V${photo.height}H${to}z" fill="#1b2038"/>`,
    ])
    // The change ignores the photo that it is handed and takes `narrow` itself, because the mask
    // was measured for exactly that size.
    return versions(size, narrow, async () => plateFrom(await outpainted({ ...pictureFrom(narrow), alpha })))
  },
  'face_sculpt face_sculpt1': changedPhoto({ who: 'finn', face: 0.4 }, onFace(shaped(-1)), onFace(shaped(1))),
  'beautify beautify1': changedPhoto({ who: 'ella', face: 0.36 }, beautified),
  'make-up make-up1': changedPhoto({ who: 'leyla', face: 0.42 }, (photo) => triedOn(photo, 'makeup/evening')),
  'light light1': changedPhoto({ who: 'zoe', pose: 'studio', face: 0.36 }, async (photo) =>
    (await lampBefore(photo))(0.2, 0.25),
  ),
  'eyes eyes1': changedPhoto({ who: 'leyla', pose: 'studio', face: 0.8, y: 0.5 }, onFace(inColour('#3f9ad8'))),
  'teeth teeth1': changedPhoto({ who: 'samira', face: 0.6, y: 0.4 }, onFace(whiterTeeth)),
  'adjust adjust1': changedPhoto(
    { who: 'samira', face: 0.3 },
    (photo) =>
      changedBy(photo, (image) => image.recomb(tuneMatrix({ saturation: 30, warmth: 12 }) as never).linear(1.35, -18)),
    tuned({ saturation: -20 }),
  ),
  'filter filter1': changedPhoto({ who: 'finn', face: 0.28 }, async (photo) => {
    // Graded in a copy, since the untouched photo is the picture before.
    const data = Buffer.from(photo.data)
    // Three bytes make a pixel, red, green and blue, with no alpha between them.
    for (let at = 0; at < data.length; at += 3) {
      // Grading works on shares from 0 to 1. A byte of 51 goes in as 0.2, and a result of 0.5
      // comes back as 127.5, rounded to 128.
      const colour = [data[at]! / 255, data[at + 1]! / 255, data[at + 2]! / 255] as const
      data.set(
        gradedColour(colour, groups.film!.looks.Sundown!).map((value) => Math.round(value * 255)),
        at,
      )
    }
    return { ...photo, data }
  }),
  'color color1': changedPhoto({ who: 'luis', face: 0.28 }, tuned({ colorRed: 14, colorGreen: -6, colorBlue: 14 })),
}

/**
 * The limit for one PNG, in bytes; it steers how far the quality is lowered.
 */
const mostBytes = 95_000

/** As good as it may be and still light. */
async function small({ width, height, data }: Plate, path: string): Promise<void> {
  // From the best to the lightest. Fewer colours and less dithering both make a palette PNG
  // smaller, so the order matters: the first that fits is kept.
  for (const [quality, dither] of [
    [100, 0.5],
    [70, 0.3],
    [50, 0.2],
    [30, 0],
    [15, 0],
  ] as const) {
    // The plate's data is raw, so sharp has to be told its size and its three channels.
    const bytes = await sharp(data, { raw: { width, height, channels: 3 } })
      .png({ palette: true, quality, dither, effort: 10 })
      .toBuffer()
    // Written before the size is checked, each try over the one before. If 100 gives 120,000 bytes
    // and 70 gives 90,000, the second stays and the loop ends. If none fits, the file of quality
    // 15 remains, however heavy.
    writeFileSync(path, bytes)
    if (bytes.length <= mostBytes) return
  }
}

/**
 * A task has one path, so it carries the first picture's, and the second is written along with it.
 */
export const help: Task[] = Object.entries(pairs).map(([names, make]) => {
  // The key has to be two names with a single space between them: 'cut cut1' gives
  // assets/info/cut.png and assets/info/cut1.png.
  const [first, second] = names.split(' ').map((name) => `assets/info/${name}.png`) as [string, string]
  return {
    path: first,
    make: async (path) => {
      // Cuts the known ending off to find the folder for both files: 'out/assets/info/cut.png'
      // leaves 'out/'. The path that is handed in therefore has to end with the task's own.
      const folder = path.slice(0, -first.length)
      const [before, after] = await make()
      await small(before!, `${folder}${first}`)
      await small(after!, `${folder}${second}`)
    },
  }
})
