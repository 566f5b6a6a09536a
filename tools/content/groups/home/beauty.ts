/*
 * Makes the beauty clips of the home page, and offers the face changes behind some of them for use
 * elsewhere. A face change takes a picture and a face, and is either wrapped by onFace into a
 * change to a whole photo or run by the worker that faceOf returns. Make-up, eyes and teeth are
 * worked out once and then only shown in turn or wiped over. The lamp and the sculpted face are
 * worked out anew for each frame, because they change without steps.
 */
import { withEyeColor } from '@/engine/vision/face/irisColor'
import { colorOf } from '@/engine/vision/face/paint'
import { sculpted } from '@/engine/vision/face/sculpt'
import { withWhiterTeeth } from '@/engine/vision/face/whitening'
import { mix } from '@/platform/numbers'
import { versions } from '../../edited'
import { type FaceWork, faceOf, lampBefore, onFace } from '../../faceTools'
import { fine, photographed } from '../../filmed'
import { triedOn } from '../../people'
import { stacked } from '../../plate'
import type { Task } from '../../task'
import { inTurn, thereAndBack, wiped } from '../../tricks'
import { clip, slim } from './kit'

/** Slender below 0, full above it. */
export const shaped =
  (share: number): FaceWork =>
  (picture, face) => {
    // At -1 face and chin get -40 and the nose -45, at 1 the same numbers above zero, and 0 asks
    // for no change at all.
    const shape = { faceHorSize: 40 * share, faceChinSize: 40 * share, noseHorSize: 45 * share }
    return sculpted(picture, face, shape, async () => {})
  }
/**
 * The colour is a hex text, read anew at each call, and laid on with a strength of 0.8.
 */
export const inColour =
  (colour: string): FaceWork =>
  (picture, face) =>
    withEyeColor(picture, face, colorOf(colour), 0.8)
export const whiterTeeth: FaceWork = (picture, face) => withWhiterTeeth(picture, face, 1)

/**
 * A glow that fades out at 46 pixels, with a white bulb in it. The gradient's id is fixed, so one
 * drawing should hold one lamp.
 */
const lamp = (x: number, y: number) =>
  `<radialGradient id="g"><stop stop-color="#fff6d8"/><stop offset=".25" stop-color="#ffd98a" stop-opacity=".75"/><stop offset="1" stop-color="#ffb84a" stop-opacity="0"/></radialGradient><circle cx="${x}" cy="${y}" r="46" fill="url(#g)"/><circle cx="${x}" cy="${y}" r="10" fill="#fff"/>`

export const beauty: Task[] = [
  clip('beauty1', 3, async () => {
    const photo = await photographed({ who: 'leyla', face: 0.56 }, fine(slim))
    const [before, after] = await versions(slim, photo, (face) => triedOn(face, 'makeup/evening'))
    return (share) => wiped(before!, after!, share)
  }),
  clip(
    'beauty3',
    3,
    async () => {
      // The face is prepared once, and `lit` then only needs the place of the lamp, in shares of
      // the picture.
      const lit = await lampBefore(await photographed({ who: 'zoe', pose: 'studio', face: 0.5, y: 0.46 }, slim))
      return async (share) => {
        const turn = share * 2 * Math.PI
        // One round on an ellipse: x is 0.1 at the start, 0.5 at a quarter with the lamp at its
        // highest, y 0.18, and 0.9 at half. The end meets the start.
        const [x, y] = [0.5 - Math.cos(turn) * 0.4, 0.38 - Math.sin(turn) * 0.2]
        // The drawing wants pixels where `lit` wants shares, hence the factors; glow and light
        // would part if only one of them changed.
        return stacked(await lit(x, y), [lamp(x * slim.width, y * slim.height)])
      }
    },
    0.05,
  ),
  clip('facesculpt', 3, async () => {
    // At the final size and not the finer one, since the arrows are laid over the result in
    // pixels.
    const work = await faceOf(await photographed({ who: 'finn', face: 0.56, y: 0.44 }, slim))
    return async (share) => {
      // One value drives both the face and the arrows, so they move together and come back
      // together.
      const step = thereAndBack(share, 0.1)
      const pull = 16 * step
      // Mirrored around 180: at rest they start at 28 and 332, and at the full pull at 44 and 316,
      // both pointing inwards.
      const arrows = [-1, 1]
        .map(
          (side) =>
            `<path d="M${180 + side * (152 - pull)} 322l${-side * 22} 0m${side * 9} -9l${-side * 9} 9l${side * 9} 9" />`,
        )
        .join('')
      // Starts at the full face, 1, and goes to the slender one, -1.
      return stacked(await work(shaped(mix(1, -1, step))), [
        `<g fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round" stroke-linejoin="round" opacity=".95">${arrows}</g>`,
      ])
    }
  }),
  clip(
    'eyes',
    3,
    async () => {
      const photo = await photographed({ who: 'anjali', pose: 'studio', face: 0.9, y: 0.4 }, fine(slim))
      const tones = ['#3f9ad8', '#3f9a5c', '#8a5fc0']
      // Four plates: the photo with its own brown eyes, then the three tones.
      const plates = await versions(slim, photo, ...tones.map((tone) => onFace(inColour(tone))))
      // The first dot, brown, stands for the untouched photo, so dots and plates have the same
      // order. The larger dot changes 0.05 early: at a share of 0.2 it is already the second, as
      // 0.25 × 4 is 1. That 4 is the number of plates and has to grow with the tones.
      return (share) =>
        stacked(inTurn(plates, share), [
          `<g>${['#3f2416', ...tones].map((tone, index) => `<circle cx="${84 + index * 64}" cy="400" r="${Math.floor(((share + 0.05) % 1) * 4) === index ? 24 : 17}" fill="${tone}" stroke="#fff" stroke-width="4"/>`).join('')}</g>`,
        ])
    },
    0.3,
  ),
  clip('teeth', 3, async () => {
    const photo = await photographed({ who: 'samira', face: 0.7 }, fine(slim))
    const [before, after] = await versions(slim, photo, onFace(whiterTeeth))
    return (share) => wiped(before!, after!, share)
  }),
]
