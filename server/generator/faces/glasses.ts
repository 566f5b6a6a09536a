/*
 * Puts drawn glasses on a face in a photo. Eyewear already there is taken off first, then frame,
 * temples and lenses are laid out in the head's own centimetres, projected into photo pixels and
 * written as SVG. The three drawings are rendered separately and blended over a copy of the
 * picture, after their shadow has darkened the skin. `withGlasses` prepares a studied photo, while
 * `glassesOn` needs just a picture, a face and the masks around it.
 */
import { eyeWearOf, withoutFrame } from '@server/generator/faces/bareEyes'
import { type Frame, frameForms } from '@server/generator/faces/frames'
import { leftEye, rightEye } from '@server/generator/faces/landmarks'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { softnessOf } from '@server/generator/faces/softness'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { css, mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { drawn } from '@server/generator/pixels/svg'
import { blurred } from '@server/generator/pixels/values'
import { type Pose, placesOn, poseOf, toPhoto } from '@server/generator/portraits/pose'
import { plus, times, type Vec } from '@server/generator/render/vector'
import { isGrey } from '@server/generator/repair/colourise'
import { GenerationError } from '@server/jobs/generator'
import { clamp } from '@/platform/numbers'

export type { Frame }

export interface Glasses {
  frame: Frame
  colour: Colour
  /** Dark or coloured lenses; none are clear. */
  lens: Colour | null
}

/**
 * Glasses with depth on the nose of a head in any turn: each point of frame, lenses and temples lies at its place on the
 * head and is seen from where the photo was taken.
 */
export async function withGlasses(study: Study, face: FaceStudy, parts: SeenParts, glasses: Glasses): Promise<Picture> {
  const worn = eyeWearOf(study, face, parts)
  // Clear lenses would need eyes that the photo does not show, so this stops before any picture
  // work. New dark lenses cover the same place and may go on.
  if (worn?.isDark && !glasses.lens)
    throw new GenerationError(
      422,
      'eyes_hidden',
      'Dark glasses hide the eyes; only other dark ones can take their place.',
    )
  const picture = worn ? await withoutFrame(study, face, worn, parts) : study.picture
  // The drawing is blurred by this much, or its crisp edges would stand out from a soft photo.
  const soft = softnessOf(study.light, parts.face, picture.width, picture.height) * 0.8
  return glassesOn(picture, face, { hair: parts.hair, skin: parts.allSkin, soft }, glasses)
}

/** What lies over the glasses and under their shadow, and how soft the picture is, in pixels. */
interface AroundGlasses {
  hair: Values
  /**
   * Weighs the shadow, so that none falls on hair or background.
   */
  skin: Values
  soft: number
}

/** The glasses alone, on whatever is there. */
export async function glassesOn(
  picture: Picture,
  face: FaceStudy,
  { hair, skin, soft }: AroundGlasses,
  glasses: Glasses,
): Promise<Picture> {
  const { size, centre } = face
  // Only this window around the face is drawn, and whatever reaches beyond it is cut off. For size
  // 200 and centre (400, 300) it starts at (200, 140) and is 400 wide and 260 high.
  const [left, top] = [Math.round(centre.x - size), Math.round(centre.y - size * 0.8)]
  const [width, height] = [Math.round(size * 2), Math.round(size * 1.3)]
  const art = drawnGlasses(face, isGrey(picture) ? inGrey(glasses) : glasses)
  // The view box is the window in photo coordinates, one unit to a pixel, so the shapes can be
  // written in photo pixels.
  const draw = (shapes: string) => drawn(width, height, `${left} ${top} ${width} ${height}`, shapes)
  const [front, temples, lenses] = [await draw(art.front), await draw(art.temples), await draw(art.lenses)]
  // From the lowest layer to the topmost. The temples must stay at index 1, where the blending
  // below looks for them.
  const layers = [lenses, temples, front].map((layer) => premultiplied(layer, soft))
  const shadow = blurred(front.alpha!, width, height, size * 0.016)
  // Coloured lenses cast a wider, fainter shadow of their own. With clear ones the frame's shadow
  // counts twice, 0.34 + 0.12 = 0.46 at its darkest.
  const dim = glasses.lens ? blurred(lenses.alpha!, width, height, size * 0.03) : shadow
  // The shadow slides along the face's own downward direction, so it follows a tilted head. On an
  // upright face of size 200 it moves 5 pixels.
  const [across, down] = [Math.round(face.down.x * size * 0.026), Math.round(face.down.y * size * 0.026)]
  const result = { ...copyOf(picture), alpha: picture.alpha?.slice() }
  for (const [channel, plane] of planesOf(result).entries()) {
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const [column, row] = [left + x, top + y]
        // The window may stick out of the photo; without this check a column past the edge would
        // land in a neighbouring row.
        if (column < 0 || row < 0 || column >= picture.width || row >= picture.height) continue
        const [at, from] = [row * picture.width + column, y * width + x]
        // Locks fall over the frame, and what is behind the face cannot be seen.
        const free = 1 - hair[at]! * 0.94
        let value = plane[at]!
        const above = clamp(y - down, 0, height - 1) * width + clamp(x - across, 0, width - 1)
        // The shadow comes before the layers, so it darkens the skin and not the glasses.
        value *= 1 - (0.34 * shadow[above]! + 0.12 * dim[above]!) * skin[at]!
        for (const [index, { colours, alpha }] of layers.entries()) {
          const share = index === 1 ? (art.isFar(column, row) ? 0 : free) : free
          // The colours already carry their alpha, so they are added without multiplying by it
          // again. Under full hair `free` is 0.06: an opaque 0.1 over 0.6 gives 0.6 × 0.94 + 0.1 ×
          // 0.06 = 0.57.
          value = value * (1 - alpha[from]! * share) + colours[channel]![from]! * share
        }
        plane[at] = clamp(value)
      }
    }
  }
  if (!result.alpha) return result
  // On somebody cut out a frame may reach beyond the head.
  for (let y = Math.max(0, -top); y < Math.min(height, picture.height - top); y++) {
    for (let x = Math.max(0, -left); x < Math.min(width, picture.width - left); x++) {
      const at = (top + y) * picture.width + left + x
      // The larger value wins, so the cut-out can grow here but never lose anything. Rims and
      // bridge count, lenses and temples do not.
      result.alpha[at] = Math.max(result.alpha[at]!, front.alpha![y * width + x]! * (1 - hair[at]!))
    }
  }
  return result
}

/**
 * Colours are multiplied by alpha before the blur; otherwise the colour of fully transparent
 * pixels would bleed into the edges. The layer must have an alpha plane.
 */
function premultiplied(layer: Picture, soft: number): { colours: Values[]; alpha: Values } {
  const { width, height } = layer
  const alpha = layer.alpha!
  const calm = (values: Values) => blurred(values, width, height, soft)
  return {
    colours: planesOf(layer).map((plane) => calm(plane.map((value, at) => value * alpha[at]!))),
    alpha: calm(alpha),
  }
}

interface Art {
  front: string
  temples: string
  lenses: string
  /** Beyond the nose of a turned head no temple is seen. */
  isFar(x: number, y: number): boolean
}

function inGrey({ frame, colour, lens }: Glasses): Glasses {
  const grey = ([red, green, blue]: Colour): Colour => {
    // The weights add up to 1, so white stays white and pure red becomes 0.3.
    const light = 0.3 * red + 0.59 * green + 0.11 * blue
    return [light, light, light]
  }
  return { frame, colour: grey(colour), lens: lens && grey(lens) }
}

function drawnGlasses(face: FaceStudy, { frame, colour, lens }: Glasses): Art {
  const pose = poseOf(face.landmarks)
  const form = frameForms[frame]
  const seat = seatOf(face, pose)
  // In the head's space y grows upwards, in the photo downwards, hence the minus signs.
  const seen = (place: Vec): [number, number] => {
    const [x, y] = toPhoto(pose, place)
    return [pose.middle[0] + x * pose.scale, -pose.middle[1] - y * pose.scale]
  }
  const path = (places: Vec[], closed = true) =>
    `M${places
      .map((place) =>
        seen(place)
          .map((value) => value.toFixed(2))
          .join(' '),
      )
      .join('L')}${closed ? 'Z' : ''}`
  // The front curves back with the square of the distance from the nose: with a wrap of 0.034, a
  // point 6 cm out lies 1.22 cm further back.
  const frontAt = (x: number, y: number, back = 0): Vec => [x, y, seat.front - form.wrap * x * x - back]
  // `side` mirrors the outline, whose x grows away from the nose, and `grown` widens or shrinks it
  // by centimetres on every side.
  const loop = (side: number, grown: number, back = 0) =>
    form.outline.map(({ x, y }) =>
      frontAt(side * (seat.apart + x * (form.wide + grown)), seat.height - form.below - y * (form.tall + grown), back),
    )
  const sides = [-1, 1]
  const [dark, bright] = [css(scaled(colour, 0.55)), css(mixed(colour, [1, 1, 1], 0.5))]
  const line = form.rim * pose.scale
  /** The upper part of a rim catches the light. */
  const shine = (ring: Vec[]) =>
    ring
      .map((place, index) => [place, ring[(index + 1) % ring.length]!])
      .filter((_, index) => form.outline[index]!.y < -0.4)
      .map((pair) => path(pair, false))
      .join('')
  const rims = sides
    .map((side) => {
      // Two loops filled by the even-odd rule leave just the band between them. Rings are painted
      // from the back forwards, which makes the rim look thick.
      const ring = (back: number) => `${path(loop(side, form.rim / 2, back))}${path(loop(side, -form.rim / 2, back))}`
      return `<path fill-rule="evenodd" fill="${dark}" d="${ring(form.deep)}"/><path fill-rule="evenodd" fill="${dark}" d="${ring(form.deep / 2)}"/>
        <path fill-rule="evenodd" fill="url(#f)" d="${ring(0)}"/>
        <path fill="none" stroke="${bright}" stroke-opacity="0.5" stroke-width="${line * 0.2}" d="${shine(loop(side, form.rim * 0.15))}"/>`
    })
    .join('')
  // The bridge starts slightly inside the lens edge, so it meets the rim without a gap. Its middle
  // arches 0.28 cm up and 0.12 cm forward.
  const inner = seat.apart - form.wide * 0.93
  const rise = seat.height - form.below + form.tall * 0.42
  const bridges = frame === 'aviator' ? [0.1, 0.85] : [frame === 'heart' ? -0.2 : 0]
  const bridge = bridges
    .map((lift) =>
      path(
        [-1, -0.6, 0, 0.6, 1].map((share) =>
          frontAt(share * inner, rise + lift + (1 - share * share) * 0.28, -0.12 * (1 - share * share)),
        ),
        false,
      ),
    )
    .map(
      (way) => `<path fill="none" stroke="url(#f)" stroke-linecap="round" stroke-width="${line * 1.05}" d="${way}"/>`,
    )
    .join('')
  const hinge = (side: number) => frontAt(side * (seat.apart + form.wide * 0.98), rise + 0.1, form.deep / 2)
  const temples = sides
    .map((side) => {
      const ear = seat.ears[side < 0 ? 0 : 1]!
      const [x, y, z] = hinge(side)
      const bend: Vec = [side * (Math.abs(ear[0]) + 0.25), y - 0.05, z - 1.9]
      // From the hinge the temple runs back at the ear's width, passes just above the ear and
      // drops behind it.
      const way = path([[x, y, z], bend, plus(ear, [side * 0.3, 0.45, 0]), plus(ear, [side * 0.25, 0.1, -1.6])], false)
      return `<path fill="none" stroke="${dark}" stroke-linejoin="round" stroke-width="${line * 1.25 + pose.scale * 0.06}" d="${way}"/><path fill="none" stroke="url(#f)" stroke-linejoin="round" stroke-width="${line * 0.95}" d="${way}"/>`
    })
    .join('')
  const lenses = sides
    .map((side) => {
      // The lens ends beneath the rim: for a rim of 0.3 cm it stops 0.1 cm inside the outline,
      // while the rim reaches 0.15 cm inside.
      const shape = path(loop(side, -form.rim / 3))
      // Here x is not mirrored, so the gleams slant the same way on both lenses. They overshoot to
      // 1.2 and are clipped to the lens.
      const at = (x: number, y: number) =>
        frontAt(side * seat.apart + x * form.wide, seat.height - form.below - y * form.tall)
      const gleam = (from: number, to: number, strength: number) =>
        `<path clip-path="url(#l${side})" fill="#fff" fill-opacity="${strength}" d="${path([at(from, -1.2), at(to, -1.2), at(to - 1, 1.2), at(from - 1, 1.2)])}"/>`
      return `<clipPath id="l${side}"><path d="${shape}"/></clipPath><path fill="url(#g)" d="${shape}"/>${gleam(0.35, 0.85, lens ? 0.1 : 0.07)}${gleam(1, 1.12, lens ? 0.08 : 0.05)}`
    })
    .join('')
  const glass = lens
    ? `<stop offset="0" stop-color="${css(scaled(lens, 0.8))}" stop-opacity="0.96"/><stop offset="1" stop-color="${css(mixed(lens, [1, 1, 1], 0.16))}" stop-opacity="0.84"/>`
    : '<stop offset="0" stop-color="#e8f2ff" stop-opacity="0.1"/><stop offset="1" stop-color="#e8f2ff" stop-opacity="0.03"/>'
  const defs = `<defs><linearGradient id="g" x1="0" y1="0" x2="0.1" y2="1">${glass}</linearGradient><linearGradient id="f" x1="0" y1="0" x2="0.2" y2="1"><stop offset="0" stop-color="${css(mixed(colour, [1, 1, 1], 0.16))}"/><stop offset="0.5" stop-color="${css(colour)}"/><stop offset="1" stop-color="${css(scaled(colour, 0.72))}"/></linearGradient></defs>`
  // Of the two sides of a turned head the photo shows one.
  const turn = pose.axes[0][2]
  const [noseX, noseY] = seen([0, seat.height, seat.front])
  // Each drawing is rendered on its own, so each needs its own copy of the gradients.
  return {
    front: `${defs}${rims}${bridge}`,
    temples: `${defs}${temples}`,
    lenses: `${defs}${lenses}`,
    // The sign tells on which side of the nose a pixel lies. With a turn of 0.3, 40 pixels to the
    // face's right gives 12 and is seen, 40 to the left gives −12 and is hidden. Up to a turn of
    // 0.12 both temples show.
    isFar: (x, y) => ((x - noseX) * face.right.x + (y - noseY) * face.right.y) * turn < 0 && Math.abs(turn) > 0.12,
  }
}

interface Seat {
  /** From the middle of the nose to the middle of a lens. */
  apart: number
  height: number
  front: number
  /**
   * In the order of `sides`: first the ear for −1, then the one for 1.
   */
  ears: [Vec, Vec]
}

/** Where this person's eyes, nose and ears hold glasses, in the head's own centimetres. */
function seatOf(face: FaceStudy, pose: Pose): Seat {
  const places = placesOn(pose, face.landmarks)
  const local = (index: number): Vec => places[index]!
  const eyes = [leftEye, rightEye].map((ring) => times(ring.map(local).reduce(plus), 1 / ring.length))
  const [one, other] = eyes as [Vec, Vec]
  const bridge = local(6)
  const lids = Math.max(...[159, 386, 145, 374].map((index) => local(index)[2]))
  // Half the distance between the eyes is kept from 2.7 to 3.7 cm, so 2.5 gives 2.78 in the end.
  // The front clears both nose and lids: with the bridge at 1 and the lids at 0.6 it stands at
  // 1.5, not 1.25.
  return {
    apart: clamp((other[0] - one[0]) / 2, 2.7, 3.7) + 0.08,
    height: (one[1] + other[1]) / 2,
    front: Math.max(bridge[2] + 0.25, lids + 0.9),
    ears: [local(127), local(356)],
  }
}
