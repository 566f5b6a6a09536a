/*
 * Makes short clips in which one picture gives way to others: wishes with their pictures, a film
 * that changes its look, and photos that are enlarged, restored or put before new backgrounds.
 * Each clip prepares its pictures or its film once and hands back a function, which then composes
 * the picture for a given share of the clip. The film is styled again at each call, since its base
 * picture depends on the share.
 */
import type { Look } from '@server/generator/looks/looks'
import { smoothStep } from '@/platform/numbers'
import { enlarged, flow, picturedByWords, versions } from '../../edited'
import { filmed, fine, photographed } from '../../filmed'
import { ground, scenery } from '../../grounds'
import { styled } from '../../looks'
import { figureOf, photoOf } from '../../people'
import { masked, type Plate, stacked } from '../../plate'
import type { Task } from '../../task'
import { inTurn, wiped } from '../../tricks'
import { aged, clip, shrunk, wide } from './kit'

/** A line of words as bars, of which so much is written already. */
function typed(words: readonly number[], share: number): string {
  const letter = 11
  // Counts the letters written so far, with one space between words. 'A fox in a snowy forest' has
  // 18 letters and 5 spaces, so at share 0.5 there are 11.5 to spend: the first four words are
  // whole, 'snowy' gets half a letter, 5.5 wide, and 'forest' no bar.
  let left = share * (words.reduce((sum, length) => sum + length, 0) + words.length - 1)
  let x = 76
  return words
    .map((length) => {
      const width = Math.min(length, left) * letter
      const bar = width > 0 ? `<rect x="${x}" y="377" width="${width}" height="10" rx="5" fill="#fff"/>` : ''
      // This falls below zero once the letters are spent, which is why a bar needs a width above
      // 0.
      left -= length + 1
      x += (length + 1) * letter
      return bar
    })
    .join('')
}

/**
 * The longest wish has 25 letters with its spaces, so its bars end at 76 + 25 * 11 = 351, inside
 * the field that ends at 394.
 */
const wishes = [
  'A fox in a snowy forest',
  'Desert dunes at sunset',
  'A sailboat on a calm lake',
  'A rainy city at night',
]

const card = { width: 480, height: 306 }

export const others: Task[] = [
  clip(
    '1',
    4,
    async () => {
      const size = { width: 420, height: 430 }
      const plates: Plate[] = []
      for (const wish of wishes) plates.push(await picturedByWords(wish, size))
      return (share) => {
        const way = share * 4
        // At share 1 the floor is 4, and the remainder leads back to the first wish.
        const index = Math.floor(way) % 4
        const part = way - Math.floor(way)
        // Bars stand for the words, since every language reads others.
        const words = wishes[(index + (part > 0.62 ? 1 : 0)) % 4]!.split(' ').map(({ length }) => length)
        // The next wish is written while part goes from 0.62 to 0.98; beyond that the share
        // exceeds 1, and typed stops at the length of each word.
        return stacked(inTurn(plates, share, 0.16), [
          `<rect x="26" y="358" width="368" height="48" rx="24" fill="#10142e" fill-opacity=".78"/><path transform="translate(54 382)" d="M0-10Q1.4-1.4 10 0Q1.4 1.4 0 10Q-1.4 1.4-10 0Q-1.4-1.4 0-10z" fill="#7fe9d8"/>${typed(words, part > 0.62 ? (part - 0.62) / 0.36 : 1)}`,
        ])
      }
    },
    0.1,
    0.055,
  ),
  clip(
    'ai_edit',
    4,
    async () => {
      const size = { width: wide.width, height: 320 }
      const looks: (Look | null)[] = [null, 'comic', 'watercolour', 'pop']
      const film = await filmed(
        [await photographed({ who: 'nora', face: 0.2, y: 0.5 }, fine(size))],
        'The person smiles',
        size,
      )
      return async (share) => {
        const way = share * looks.length
        const index = Math.floor(way)
        const base = await film(share)
        // The remainder lets the last look give way to the first, the plain film, so the clip
        // closes where it began.
        const look = async (at: number) => {
          const name = looks[at % looks.length]
          return name ? styled(base, name) : base
        }
        // At 1 the slanted edge of the mask stands at x 600 above and 550 below, past the whole
        // width of 540.
        const next = smoothStep(way - index, 0.72, 1)
        if (!next) return look(index)
        return masked(
          await look(index),
          await look(index + 1),
          `<path d="M-40 0H${next * 640 - 40}L${next * 640 - 90} 320H-40z" fill="#fff"/>`,
        )
      }
    },
    0.3,
    0.06,
  ),
  clip('autoEnhancePortrait', 3, async () => {
    const before = await shrunk(await photographed({ who: 'luis', face: 0.3 }, fine(card)), 220)
    const [soft, clear] = await versions(card, before, enlarged)
    return (share) => wiped(soft!, clear!, share)
  }),
  clip('restoreoldlandscape', 3, async () => {
    const photo = await photographed({ who: 'ella', face: 0.3 }, fine(card))
    const [old, restored] = await versions(card, await aged(photo), flow('restoreold'))
    return (share) => wiped(old!, restored!, share)
  }),
  clip(
    'autoBackgroundPortrait',
    3.5,
    async () => {
      // One frame serves both the photo and the cut-out, so the person keeps their place when the
      // background changes.
      const frame = { ...card, face: 0.26, y: 0.45 }
      const photo = await photoOf('anjali', 'selfie', frame)
      const person = await figureOf('anjali', 'selfie', frame, true)
      const backs = [
        await scenery({ place: 'sea', time: 'day', sun: -0.5 }, card.width, card.height, 2),
        await ground(['#ffd0e0', '#d04a90'], card.width, card.height, 'rays'),
        await scenery({ place: 'city', time: 'dusk', seed: 8 }, card.width, card.height, 3),
      ]
      const plates = await Promise.all(backs.map((back) => stacked(back, [person])))
      return (share) => inTurn([photo, ...plates], share, 0.2)
    },
    0.3,
  ),
]
