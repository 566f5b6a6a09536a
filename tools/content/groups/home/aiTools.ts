/*
 * Makes the clips for the AI tools on the home page. Each clip gets an async function that first
 * prepares its photos and edited plates, which is the slow part, and then returns a function that
 * draws the frame for a share of the running time. The plates are kept between frames, so drawing
 * only blends, masks or stretches what is already there. Plates made by `versions` start with the
 * untouched photo, followed by one for each change in the order given.
 */
import { stretched } from '@/engine/vision/lines'
import { smoothStep } from '@/platform/numbers'
import { enlarged, flow, upperPart, versions } from '../../edited'
import { pixelsOf, plateFrom } from '../../faceTools'
import { fine, photographed } from '../../filmed'
import { masked, stacked } from '../../plate'
import type { Task } from '../../task'
import { brushed, inTurn, type Stroke, thereAndBack, wiped } from '../../tricks'
import { clip, shrunk, tall } from './kit'

/** Over the eyes of whoever is in the middle of a tile. */
export const overEyes: readonly Stroke[] = [
  {
    size: 0.2,
    path: [
      [0.33, 0.4],
      [0.67, 0.4],
    ],
  },
]

export const aiTools: Task[] = [
  clip(
    'aitools1',
    3.5,
    async () => {
      // `as const` keeps the place and the time as literal types; as plain strings they would be
      // too wide for a view.
      const hills = { place: 'hills', time: 'day', seed: 11 } as const
      const before = { colours: ['#f3dccb', '#b58a90'], view: hills, soft: 2 } as const
      const photo = await photographed({ who: 'marco', pose: 'outdoors', face: 0.22, y: 0.5, before }, fine(tall))
      const skies = ['red sunset', 'starry night']
      // Three plates for two skies, as the photo itself comes first.
      const plates = await versions(tall, photo, ...skies.map((words) => flow('skypaint', words)))
      return (share) => inTurn(plates, share, 0.3)
    },
    0.4,
  ),
  clip(
    'aitools2',
    3,
    async () => {
      const photo = await photographed({ who: 'nora', face: 0.46 }, fine(tall))
      const frames = ['black round glasses', 'red cat-eye glasses', 'sunglasses']
      const plates = await versions(tall, photo, ...frames.map((words) => flow('glasses', words)))
      return (share) => inTurn(plates, share, 0.18)
    },
    0.6,
  ),
  clip(
    'dress',
    3.5,
    async () => {
      const photo = await photographed({ who: 'anjali', face: 0.3, y: 0.32 }, fine(tall))
      const clothes = ['navy and white dotted clothes', 'red and black checked clothes', 'gold sequins']
      const plates = await versions(tall, photo, ...clothes.map((words) => flow('dress', words)))
      return async (share) => {
        // With four plates, a share of 0.6 gives 2.4: plate 2, 0.4 of the way through its turn.
        // The share has to stay below 1, or the index would run past the last plate.
        const way = share * plates.length
        const index = Math.floor(way)
        // The first 66 percent of each turn show one plate at rest, and the change fills the
        // remainder.
        const next = smoothStep(way - index, 0.66, 1)
        if (!next) return plates[index]!
        // The mask's upper edge climbs from 440 to about 167, so new clothes rise from the hem and
        // stop below the face. The remainder leads from the last plate back to the first, which
        // closes the loop.
        return masked(
          plates[index]!,
          plates[(index + 1) % plates.length]!,
          `<rect y="${440 * (1 - next * 0.62)}" width="360" height="440" fill="#fff"/>`,
        )
      }
    },
    0.55,
  ),
  clip('expand', 3, async () => {
    const photo = await photographed({ who: 'zoe', pose: 'outdoors', face: 0.08, y: 0.14 }, fine(tall))
    const picture = pixelsOf(photo)
    // Shares of the height between which the rows are stretched.
    const [from, to] = [0.5, 0.86]
    return async (share) => {
      // A percentage, from 0 up to 34 and back, so that the clip ends as it began.
      const amount = 34 * thereAndBack(share, 0.16)
      const plate = await upperPart(plateFrom(stretched(picture, { along: 'rows', from, to, amount })), tall)
      const line = (y: number) =>
        `<path d="M0 ${y}H360" stroke="#fff" stroke-width="2.5" stroke-dasharray="10 8"/><circle cx="326" cy="${y}" r="11" fill="#fff"/>`
      // The lower line has to follow the stretched strip. At the full 34 percent it moves from
      // 0.86 to 0.86 + 0.36 × 0.34, about 0.98 of the height.
      const end = to + ((to - from) * amount) / 100
      return stacked(plate, [`${line(from * tall.height)}${line(end * tall.height)}`])
    }
  }),
  clip(
    'alter',
    3,
    async () => {
      const photo = await photographed({ who: 'ella', face: 0.42, y: 0.43 }, fine(tall))
      const [before, after] = await versions(tall, photo, flow('editpaint', 'sunglasses', overEyes))
      return (share) => brushed(before!, after!, overEyes, share)
    },
    0.7,
  ),
  clip('hdresolution', 3, async () => {
    // Made small first, so that enlarging has lost detail to bring back.
    const photo = await shrunk(await photographed({ who: 'finn', face: 0.5 }, fine(tall)), 150)
    const [before, after] = await versions(tall, photo, enlarged)
    return (share) => wiped(before!, after!, share)
  }),
]
