/*
 * Makes the clips in which something is taken out of a photo, moved, written on it or coloured.
 * Strokes are given in shares of the picture, and the same ones serve to tell a tool where to work
 * and to show the brush passing over it. Each clip prepares its plates first and then draws frames
 * from them for a share of its time. The stamp and its strokes are also offered to others, and
 * belong together: move the words, and the strokes have to follow.
 */
import { clamp, mix, smoothStep } from '@/platform/numbers'
import { flow, versions, withoutWriting } from '../../edited'
import { fine, photographed } from '../../filmed'
import { ground } from '../../grounds'
import { figureOf, photoOf } from '../../people'
import { changedBy, type Plate, stacked } from '../../plate'
import type { Task } from '../../task'
import { brushed, inTurn, type Stroke, scanned, thereAndBack, wiped } from '../../tricks'
import { chequered, clip, tall } from './kit'
import { lifted, withStranger } from './passerBy'

/** Over the stranger; whoever is brushed over goes as a whole. */
const overStranger: readonly Stroke[] = [
  {
    size: 0.16,
    path: [
      [0.21, 0.34],
      [0.17, 0.5],
      [0.23, 0.62],
      [0.17, 0.76],
      [0.22, 0.92],
    ],
  },
]

/** Words that somebody has put on a photo. */
export const stamp = ({ width, height }: Plate): string =>
  `<g font-family="DejaVu Sans" font-weight="700" fill="#fff" text-anchor="middle" opacity=".94"><text x="${width / 2}" y="${height * 0.7}" font-size="${width * 0.128}" letter-spacing="${width * 0.008}">SUMMER</text><text x="${width / 2}" y="${height * 0.775}" font-size="${width * 0.058}" letter-spacing="${width * 0.019}">PARTY 2019</text></g>`
/**
 * Runs along the two lines of the stamp, whose text stands at 0.7 and 0.775 of the height: there
 * above the first, and back over the second.
 */
export const overStamp: readonly Stroke[] = [
  {
    size: 0.2,
    path: [
      [0.12, 0.67],
      [0.9, 0.67],
      [0.86, 0.75],
      [0.2, 0.76],
    ],
  },
]

export const eraser: Task[] = [
  clip(
    'eraser1',
    3,
    async () => {
      // The picture with the stranger comes first and the one without second, the order that
      // `brushed` is given them in.
      const [before, after] = await withStranger(
        tall,
        { who: 'ella', face: 0.16, x: 0.66, y: 0.28 },
        { who: 'luis', face: 0.06, x: 0.2, y: 0.32 },
      )
      return (share) => brushed(before!, after!, overStranger, share)
    },
    0.4,
  ),
  clip(
    'eraser2',
    3,
    async () => {
      const photo = await photographed({ who: 'zoe', face: 0.34, y: 0.34 }, fine(tall))
      // The stamp is measured by the photo that it is laid on, which is still at the finer size.
      // The stamped photo is the first of the versions, so it is the one that is brushed clean.
      const [before, after] = await versions(tall, await stacked(photo, [stamp(photo)]), withoutWriting(overStamp))
      return (share) => brushed(before!, after!, overStamp, share)
    },
    0.3,
  ),
  clip(
    'eraser3',
    3,
    async () => {
      // One frame for photo and figure, so that the person does not shift when the background
      // goes.
      const frame = { ...tall, face: 0.42 }
      const before = await photoOf('samira', 'selfie', frame)
      const person = await figureOf('samira', 'selfie', frame, true)
      const clear = await stacked(await chequered(tall), [person])
      const colour = await stacked(await ground(['#ffc3a0', '#e8567c'], tall.width, tall.height, 'disc'), [person])
      return async (share) => {
        // The first half of the clip takes the scan up to 0.75.
        if (share < 0.5) return scanned(before, clear, share * 1.5)
        // The second half runs from 0.001 to 0.661, just short of two thirds. `before` stands last
        // in the list because the clip starts with it again.
        return inTurn([clear, colour, before], (share - 0.5) * 1.32 + 0.001, 0.3)
      }
    },
    0.45,
  ),
  clip('move', 3, async () => {
    const { empty, person } = await lifted({ ...tall, who: 'nora', face: 0.14, y: 0.24 })
    return (share) => {
      // The person, the frame and the finger all get their place from this one value, there and
      // back.
      const way = thereAndBack(share, 0.16)
      const x = Math.round(mix(-74, 74, way))
      // True on the way and false at either end, where the finger is drawn larger, 26 instead of
      // 21, as if it had let go.
      const drag = way > 0.01 && way < 0.99
      const finger = `<circle cx="${180 + x}" cy="300" r="${drag ? 21 : 26}" fill="#fff" fill-opacity=".5" stroke="#fff" stroke-width="3"/>`
      // 196 wide from x + 82, so its middle is x + 180, the same as the finger's.
      const frame = `<rect x="${x + 82}" y="22" width="196" height="410" rx="14" fill="none" stroke="#fff" stroke-width="3" stroke-dasharray="11 9" opacity=".9"/>`
      // Laid over the emptied scene from bottom to top: person, frame, finger.
      return stacked(empty, [{ ...person, left: (person.left ?? 0) + x }, frame, finger])
    }
  }),
  clip(
    'addtext',
    3,
    async () => {
      // At the final size, as the words below are placed in its pixels.
      const plate = await photographed({ who: 'marco', face: 0.4, y: 0.56 }, tall)
      const words = 'hello sunshine'
      return (share) => {
        // Typing lasts from 0.08 to 0.53 of the clip. At 0.305 half of the 14 characters are
        // there: 'hello s'.
        const shown = words.slice(0, Math.round(clamp((share - 0.08) / 0.45) * words.length))
        // Until the space is typed there is no second word, and without the default the text would
        // read 'undefined'.
        const [first, second = ''] = shown.split(' ')
        const leave = 1 - smoothStep(share, 0.9, 1)
        // Shown in every other twelfth of the clip, and no longer once the share has reached 0.62,
        // a little after the last letter.
        const caret = Math.floor(share * 12) % 2 && share < 0.62 ? '|' : ''
        const style = `font-family="DejaVu Serif" font-style="italic" font-weight="700" font-size="52" text-anchor="middle" fill="#fff" stroke="#e2603f" stroke-width="9" paint-order="stroke" stroke-linejoin="round"`
        // The caret stays on the first line until the space is typed and then moves to the second,
        // so it is never drawn twice.
        return stacked(plate, [
          `<g opacity="${leave}" transform="rotate(-5 180 90)"><text x="180" y="58" ${style}>${first}${second || shown.includes(' ') ? '' : caret}</text><text x="180" y="110" ${style}>${second}${shown.includes(' ') ? caret : ''}</text></g>`,
        ])
      }
    },
    0.7,
  ),
  clip('colorize', 3, async () => {
    const photo = await photographed({ who: 'anjali', pose: 'studio', face: 0.42 }, fine(tall))
    // The grey photo goes in as the original, so it is the picture before, and colouring starts
    // from it.
    const [before, after] = await versions(tall, await changedBy(photo, (image) => image.greyscale()), flow('colorize'))
    return (share) => wiped(before!, after!, share)
  }),
]
