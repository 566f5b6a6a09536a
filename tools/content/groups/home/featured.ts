/*
 * Makes the large clips at the top of the home page, nearly all as a pair: one standing and one
 * lying, from the same function called with a size. Such a function makes its pictures first and
 * returns another that draws the frame for a share of the clip. Because the size is passed in,
 * places are mostly worked out from width and height. The parallax clip differs in that its moment
 * comes straight from filming a photo. The helper from the kit is renamed on import, since this
 * module exports a `featured` of its own.
 */
import { mix, smoothStep } from '@/platform/numbers'
import { flow, portrait, requestOf, upperPart, versions } from '../../edited'
import { filmed, fine, photographed } from '../../filmed'
import { lights } from '../../grounds'
import { generated, type Model, photoFile } from '../../people'
import { faded, type Plate, stacked } from '../../plate'
import type { Task } from '../../task'
import { falling, inTurn, thereAndBack } from '../../tricks'
import { family, swapped } from './encounters'
import { badgeOf, featured as both, type Moment, type Size } from './kit'

/** Portraits in turn, with something in the air. */
async function seasonal(
  people: readonly (readonly [Model, string])[],
  size: Size,
  air: (share: number) => string,
): Promise<Moment> {
  const plates: Plate[] = []
  // Made one after the other, so the plates keep the order of the list.
  for (const [who, prompt] of people) plates.push(await portrait(who, prompt, size))
  // The portraits change underneath, while whatever is in the air is drawn anew for each frame and
  // lies over all of them.
  return (share) => stacked(inTurn(plates, share, 0.2), [air(share)])
}

/**
 * `flap` scales the height alone, so the wings beat while the span stays as it is. The caller
 * keeps it between 0.35 and 1.15, so the bat never turns upside down.
 */
const bat = (x: number, y: number, s: number, flap: number) =>
  `<path transform="translate(${x} ${y}) scale(${s} ${s * flap})" d="M0 0c6-10 10-10 12-16c12 4 26 4 36-4c-2 14-8 20-16 20c0 8-10 8-14 4c-4 6-14 8-18 14c-4-6-14-8-18-14c-4 4-14 4-14-4c-8 0-14-6-16-20c10 8 24 8 36 4c2 6 6 6 12 16z" fill="#170b26"/>`
/**
 * Place in shares of the picture, then scale. The index shifts each bat's path and beat, so that
 * they do not fly in step.
 */
const bats = [
  [0.14, 0.16, 0.9],
  [0.8, 0.1, 1.2],
  [0.9, 0.36, 0.7],
  [0.1, 0.48, 0.6],
] as const

/** Where the age changer stops, and the age of the photo itself. */
const stops = [20, 32, 45, 65, 85] as const
/**
 * Has to be one of the stops: at this age the photo itself is shown and nothing is generated.
 */
const own = 32

/** From one age to the next and back, with a slider that tells it. */
async function ages(size: Size): Promise<Moment> {
  const photo = await photographed({ who: 'finn', face: 0.42 }, fine(size))
  // One change for each stop, in the same order. All start from the original photo, not from the
  // age before, so changes do not pile up.
  const changes = stops.map((age) => (age === own ? async () => photo : flow('agechanger', `${age} years old`)))
  // The first version is the untouched photo and is dropped, as it already has its place among the
  // stops. Five plates remain for five ages, and the index fits both.
  const [, ...plates] = await versions(size, photo, ...changes)
  const [from, to, y] = [size.width * 0.14, size.width * 0.86, size.height * 0.76]
  return (share) => {
    const step = thereAndBack(share, 0.06)
    // Runs from 0 to 4 for five plates: the whole part is the stop behind, the rest the way to the
    // next.
    const place = step * (plates.length - 1)
    // Held at 3 at most. At the very end `place` is 4, and without the limit the next plate would
    // be missing; with it, the rest is 1 and the last plate shows in full.
    const first = Math.min(Math.floor(place), plates.length - 2)
    // Faces fade only in the middle half between two stops, so each age rests for a moment while
    // the slider moves on.
    const plate = faded(plates[first]!, plates[first + 1]!, smoothStep(place - first, 0.25, 0.75))
    const x = mix(from, to, step)
    // The number moves evenly, unlike the face: at place 1.5 it lies halfway from 32 to 45 and
    // reads 39.
    const age = Math.round(mix(stops[first]!, stops[first + 1]!, place - first))
    return stacked(plate, [
      `<g stroke-linecap="round"><path d="M${from} ${y}H${to}" stroke="#fff" stroke-opacity=".5" stroke-width="7"/><path d="M${from} ${y}H${x}" stroke="#fff" stroke-width="7"/></g><circle cx="${x}" cy="${y}" r="21" fill="#fff"/><text x="${x}" y="${y + 7}" font-family="DejaVu Sans" font-weight="700" font-size="19" text-anchor="middle" fill="#c4631a">${age}</text>`,
    ])
  }
}

/** Figures in turn, each with the photo that it was made of. */
async function littleFigures(size: Size): Promise<Moment> {
  // Taken from the width in both shapes.
  const radius = Math.round(size.width * 0.15)
  // A banner is shown lower than it is.
  const y = size.height > size.width ? radius * 1.3 : size.height * 0.34
  const plates: Plate[] = []
  for (const who of ['luis', 'ella', 'zoe'] as const) {
    // Made from the person's photo file, and again for each size, as nothing is kept between the
    // two calls.
    const figure = await generated({ parameters: requestOf('littlefigure'), inputs: { image: photoFile(who) } })
    const badge = await badgeOf(who, radius)
    // The badge's middle is 1.3 radii from the right edge, which leaves 0.3 of a radius free. It
    // is laid on after the figure has been cut to size, so the cut cannot touch it.
    plates.push(await stacked(await upperPart(figure, size), [badge(size.width - radius * 1.3, y)]))
  }
  return (share) => inTurn(plates, share, 0.2)
}

/**
 * Each pair gives two tasks, hence the spread. The names are in the order standing, lying.
 */
export const featured: Task[] = [
  ...both(
    ['christmasPortrait', 'christmasLandscape'],
    3.5,
    (size) => {
      // Drawn once for each size and outside the frame function, so the lights stay where they are
      // while the snow falls in front.
      const bright = lights(size.width, size.height, 4, ['#ffd98a', '#ffe9c0', '#ffb35c'], 22)
      return seasonal(
        [
          ['zoe', 'on film with a santa-hat, snow at night'],
          ['marco', 'on film with a santa-hat, plain red studio'],
          ['leyla', 'on film with a beanie, snow at night, aurora'],
        ],
        size,
        (share) => `<g opacity=".25">${bright}</g>${falling(size.width, size.height, share, ['#fff'], 46, 0.011)}`,
      )
    },
    0.02,
    0.075,
  ),
  ...both(
    ['halloweenfeatured', 'halloweenLandscape'],
    3.5,
    (size) =>
      seasonal(
        [
          ['samira', 'on film with a wizard-hat, forest at night'],
          ['finn', 'on film with a wizard-hat, plain orange studio'],
          ['leyla', 'on film with a wizard-hat, plain violet studio'],
        ],
        size,
        (share) =>
          bats
            .map(([x, y, s], index) =>
              bat(
                (x + Math.sin((share + index * 0.3) * 6.283) * 0.05) * size.width,
                (y + Math.cos((share + index * 0.2) * 6.283) * 0.02) * size.height,
                s,
                0.75 + 0.4 * Math.sin((share * 6 + index * 0.4) * 6.283),
              ),
            )
            .join(''),
      ),
    0.02,
    0.075,
  ),
  ...both(['littleFiguresPortrait', 'littleFiguresLandscape'], 3, littleFigures, 0.1),
  ...both(['futureChildPortrait', 'futureChildLandscape'], 3, (size) => family(['leyla', 'marco'], size), 0.75),
  ...both(['faceswapPortrait', 'faceswapLandscape'], 3, (size) => swapped(['ella', 'luis'], size), 0.7),
  ...both(['ageChangerPortrait', 'ageChangerLandscape'], 4, ages, 0.5, 0.068),
  ...both(
    ['parallaxPortrait', 'parallaxLandscape'],
    3,
    async (size) =>
      filmed([await photographed({ who: 'anjali', face: 0.36 }, fine(size))], '', size, {
        move: 'circle',
      }),
    0.25,
  ),
]
