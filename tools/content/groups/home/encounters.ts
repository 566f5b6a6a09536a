/*
 * Two scenes with a pair of people, each for a picture that is either lying or standing. Both
 * prepare what is slow at the start, and return a function that draws the frame for a share of the
 * clip. Whatever moves or fades in is taken back before the share reaches 1, so that the clip can
 * run in a loop. The side on which people stand follows from comparing width and height: next to
 * each other when lying, otherwise one above the other.
 */
import { mix, smoothStep } from '@/platform/numbers'
import { childOf } from '../../edited'
import { fine, photographed } from '../../filmed'
import { ground } from '../../grounds'
import { generated, type Model } from '../../people'
import { changedBy, drawn, faded, type Plate, stacked } from '../../plate'
import { badgeOf, layerAt, type Moment, type Size } from './kit'

type Two = readonly [Model, Model]

/** Two parents come together, and their child appears. */
export async function family(parents: Two, size: Size): Promise<Moment> {
  const { width, height } = size
  const lying = width > height
  // A fifth of the longer side in both cases.
  const radius = Math.round((lying ? width : height) * 0.2)
  const badges = await Promise.all(parents.map((who) => badgeOf(who, radius)))
  const plain = await ground(['#ffd3dc', '#e0607e'], width, height, 'plain')
  const child = await childOf(parents, size)
  return async (share) => {
    // Together between 0.08 and 0.4, apart again from 0.94 on, ready for the next round.
    const meet = smoothStep(share, 0.08, 0.4) - smoothStep(share, 0.94, 1)
    // The child fades in only after the parents have met at 0.4, and is gone by 0.99.
    const born = smoothStep(share, 0.42, 0.54) * (1 - smoothStep(share, 0.9, 0.99))
    // The distance of each badge from the middle, as a share of the side along which they move.
    const away = mix(0.26, 0.12, meet)
    const circles = badges.map((badge, index) => {
      // The first parent is on the left or above, the second opposite. When standing, they also
      // keep 0.7 of the distance sideways and so meet on a slant.
      const side = index ? away : -away
      return badge(width * (0.5 + (lying ? side : side * 0.7)), height * (0.5 + (lying ? 0 : side)))
    })
    // Swings between 1.32 and 1.68. 25 is close to four full turns of the sine, so the heart
    // hardly jumps where the loop closes.
    const beat = 1.5 + 0.18 * Math.sin(share * 25)
    const heart = `<path transform="translate(${width / 2} ${height / 2}) scale(${beat})" d="M0 16C-26 0-18-18-8-17C-3-17 0-12 0-10C0-12 3-17 8-17C18-18 26 0 0 16z" fill="#fff" stroke="#e0607e" stroke-width="3"/>`
    return faded(await stacked(plain, [...circles, heart]), child, born)
  }
}

/** Two people whose faces change places; hair, clothes and light stay. */
export async function swapped(people: Two, size: Size): Promise<Moment> {
  const lying = size.width > size.height
  // Each photo fills one half, cut across the longer side.
  const half = lying ? { ...size, width: size.width / 2 } : { ...size, height: size.height / 2 }
  const photos = await Promise.all(people.map((who) => photographed({ who, face: 0.42, y: 0.46 }, fine(half))))
  const changed = []
  // One swap after the other, each waiting for the last. `1 - index` picks the other person: photo
  // 0 is the target for the face from photo 1, and the other way round.
  for (const [index, target] of photos.entries())
    changed.push(
      await generated({
        ...{ route: '/image/faceswap_single', parameters: {} },
        inputs: { image: photos[1 - index]!, target },
      }),
    )
  const black = await drawn(size.width, size.height, '')
  const joined = async (plates: readonly Plate[]) => {
    // The photos were taken at a finer size and have to be brought down to half a picture before
    // they are put in place.
    const parts = await Promise.all(plates.map((plate) => changedBy(plate, (image) => image.resize(half))))
    return stacked(
      black,
      parts.map((part, index) => layerAt(part, lying ? index * half.width : 0, lying ? 0 : index * half.height)),
    )
  }
  const [before, after] = [await joined(photos), await joined(changed)]
  return (share) => {
    // Must be back at 0 by the end, when the first faces are due again.
    const way = smoothStep(share, 0.3, 0.46) - smoothStep(share, 0.86, 1)
    // Half a turn with the swap and half with the way back: 360 degrees in all, so the arrows end
    // as they began.
    const spin = smoothStep(share, 0.24, 0.52) * 180 + smoothStep(share, 0.8, 1) * 180
    const arrows = `<circle cx="${size.width / 2}" cy="${size.height / 2}" r="33" fill="#fff"/><g transform="translate(${size.width / 2} ${size.height / 2}) rotate(${spin + (lying ? 0 : 90)})" fill="none" stroke="#e8792b" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"><path d="M-15 -7H13l-7 -7M15 7H-13l7 7"/></g>`
    return stacked(faded(before, after, way), [arrows])
  }
}
