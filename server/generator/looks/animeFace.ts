// The face of somebody in a drawn film: large eyes, a hint of a nose and a simple mouth, where the photo has them.
import { leftBrow, lips, mouth, pointsAt, rightBrow } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { css, mixed, scaled } from '@server/generator/pixels/colour'
import type { Colour } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { clamp } from '@/platform/numbers'

/**
 * The tones come ready from `withPerson`, and the functions here darken them by their own factors:
 * brows take 0.6 of `hair`, the nose 0.7 of `shade`, the pupil 0.14 of `iris`.
 */
interface DrawnFace {
  skin: Colour
  shade: Colour
  hair: Colour
  iris: Colour
  isMan: boolean
}

const ink: Colour = [0.16, 0.09, 0.11]
/**
 * `side` mirrors what is drawn once for both eyes. `name` ends up in the ids of the clip path and
 * the gradient, so it must differ between the two.
 */
const eyes = [
  { name: 'a', outer: 33, inner: 133, upper: 159, lower: 145, iris: 468, side: -1 },
  { name: 'b', outer: 263, inner: 362, upper: 386, lower: 374, iris: 473, side: 1 },
] as const

const apart = (one: Point, other: Point): number => Math.hypot(one.x - other.x, one.y - other.y)
const line = (points: readonly Point[]) => points.map(({ x, y }) => `${x.toFixed(1)} ${y.toFixed(1)}`)

/** A soft line through all of the points. */
function smooth(points: readonly Point[], closed = false): string {
  // A closed line wraps round, so -1 is the last point; an open one repeats its end points, which
  // then serve as their own neighbours. Either way there must be at least one point.
  const at = (index: number) =>
    closed ? points[(index + points.length) % points.length]! : points[clamp(index, 0, points.length - 1)]!
  const parts = [`M${line([at(0)])}`]
  for (let index = 0; index < points.length - (closed ? 0 : 1); index++) {
    const [before, from, to, after] = [-1, 0, 1, 2].map((step) => at(index + step)) as [Point, Point, Point, Point]
    // Each control point lies a sixth of the way along the chord between the neighbours, so
    // adjoining curves share a direction. On an open line with x at 0, 30 and 60, the second curve
    // has its controls at 30 + 60 / 6 = 40 and 60 - 30 / 6 = 55.
    const controls = [
      { x: from.x + (to.x - before.x) / 6, y: from.y + (to.y - before.y) / 6 },
      { x: to.x - (after.x - from.x) / 6, y: to.y - (after.y - from.y) / 6 },
      to,
    ]
    parts.push(`C${line(controls).join(' ')}`)
  }
  return parts.join('') + (closed ? 'Z' : '')
}

/** Shapes in the pixels of the picture. */
export const faceOf = (face: FaceStudy, look: DrawnFace): string =>
  [
    blushOn(face),
    ...eyes.map((eye) => eyeOf(face, look, eye)),
    browsOf(face, look),
    noseOf(face, look),
    lipsOf(face, look),
    mouthOf(face),
  ].join('')

/** Below this share of their width eyes laugh, or sleep: both do, as far as a drawing goes. */
const narrow = 0.19
/**
 * Both eyes are judged together, so they are always drawn alike. A wink with 0.05 and 0.3 sums to
 * 0.35, below 0.38, and closes both.
 */
const isLaughing = ({ at }: FaceStudy): boolean =>
  eyes.reduce(
    (sum, { outer, inner, upper, lower }) => sum + apart(at(upper), at(lower)) / apart(at(outer), at(inner)),
    0,
  ) <
  2 * narrow

function eyeOf(face: FaceStudy, { iris, isMan, shade }: DrawnFace, eye: (typeof eyes)[number]): string {
  const [outer, inner, upper, lower] = [eye.outer, eye.inner, eye.upper, eye.lower].map(face.at) as [
    Point,
    Point,
    Point,
    Point,
  ]
  const own = apart(outer, inner)
  // The share of the face size is a floor for eyes that look short in the photo: with 50 pixels in
  // a face of 400, 50 * 1.58 = 79 gives way to 88.
  const wide = Math.max(own * (isMan ? 1.42 : 1.58), face.size * 0.22)
  // Narrow eyes stay narrower than round ones.
  const open = clamp(apart(upper, lower) / own / 0.3, 0.78, 1.12)
  const tall = wide * (isMan ? 0.64 : 0.84) * open
  const middle = { x: (outer.x + inner.x) / 2, y: (outer.y + inner.y) / 2 }
  const { x, y } = face.from(middle, eye.side * 0.012, isMan ? 0.005 : 0.02)
  // Multiplying by `side` inside keeps the angle near zero for both eyes instead of near a half
  // turn; multiplying again outside gives it back its direction. A left-hand outer corner 60
  // pixels out and 6 higher turns the drawing by 5.7 degrees.
  const lift = Math.atan2(outer.y - inner.y, (outer.x - inner.x) * eye.side) * eye.side
  const turn = (lift * 180) / Math.PI
  // Drawn 100 wide, the outer corner to the left; the other eye is its mirror image.
  const place = `translate(${x.toFixed(1)} ${y.toFixed(1)}) rotate(${turn.toFixed(1)}) scale(${((-eye.side * wide) / 100).toFixed(4)} ${(tall / 78).toFixed(4)})`
  const dark = css(ink)
  if (isLaughing(face))
    return `<g transform="${place}"><path d="M-48 14Q-30 -26 4 -24Q34 -22 46 8" fill="none" stroke="${dark}" stroke-width="8" stroke-linecap="round"/>${isMan ? '' : `<path d="M-47 12L-60 16M-42 2L-57 1" stroke="${dark}" stroke-width="5" stroke-linecap="round"/>`}</g>`
  // Landmarks hold three numbers a point, so iris 468 needs 1407 of them. A list of only 468
  // points has 1404, and the eye then looks straight ahead.
  const seen = face.landmarks.length >= (eye.iris + 1) * 3 ? face.at(eye.iris) : middle
  // Measured along the face's own right, so a tilted head is not taken for a glance. The unit is a
  // hundredth of the eye's width, as in the drawing: 4 pixels of 50 give 8, while 10 give 20 and
  // stop at 16.
  const aside = clamp((((seen.x - middle.x) * face.right.x + (seen.y - middle.y) * face.right.y) / own) * 100, -16, 16)
  const gaze = -eye.side * aside
  const [deep, bright] = [scaled(iris, 0.32), mixed(iris, [1, 1, 1], 0.45)].map(css)
  const white = 'M-46 8Q-34 -34 6 -37Q38 -34 46 6Q36 33 4 36Q-30 36 -46 8Z'
  const lashes = isMan
    ? ''
    : `<path d="M-45 6Q-56 -2 -62 -13Q-50 -8 -42 -8ZM-38 -14Q-46 -22 -50 -33Q-40 -25 -31 -23Z" fill="${dark}"/>`
  // The highlights come after the clipped group, so they lie over the iris uncut. Their offsets
  // change sign with `side` to undo the mirroring: with `aside` at 8 the large one lands at 8 - 9
  // = -1 in both eyes, as if from one light.
  return `<defs><clipPath id="eye${eye.name}"><path d="${white}"/></clipPath><linearGradient id="iris${eye.name}" x2="0" y2="1"><stop offset="0" stop-color="${deep}"/><stop offset=".42" stop-color="${css(scaled(iris, 0.8))}"/><stop offset="1" stop-color="${bright}"/></linearGradient></defs>
<g transform="${place}"><path d="${white}" fill="#fdfcfd"/><g clip-path="url(#eye${eye.name})"><path d="M-50 -40H50V-16Q0 -30 -50 -6Z" fill="#b9bdd6" opacity=".75"/><g transform="translate(${gaze.toFixed(1)} 0)"><ellipse cx="1" cy="-2" rx="32" ry="42" fill="${css(scaled(iris, 0.25))}"/><ellipse cx="1" cy="-1" rx="28.500" ry="38" fill="url(#iris${eye.name})"/><ellipse cx="1" cy="-4" rx="12" ry="18" fill="${css(scaled(iris, 0.14))}"/><path d="M-20 17Q1 35 22 17Q15 31 1 33Q-13 31 -20 17Z" fill="#fff" opacity=".35"/><path d="M-31 -40H33V-17Q1 -27 -31 -17Z" fill="${dark}" opacity=".45"/></g></g>
<ellipse cx="${(gaze - eye.side * -9).toFixed(1)}" cy="-15" rx="9.500" ry="11" fill="#fff"/><ellipse cx="${(gaze + eye.side * -10).toFixed(1)}" cy="14" rx="4" ry="5" fill="#fff" opacity=".9"/>
<path d="M-50 10Q-38 -37 6 -43Q42 -40 49 8Q36 -27 6 -32Q-28 -29 -44 10Z" fill="${dark}"/>${lashes}<path d="M-26 32Q2 41 28 31" fill="none" stroke="${dark}" stroke-width="3" stroke-linecap="round" opacity=".7"/><path d="M-36 -38Q-8 -58 32 -46" fill="none" stroke="${css(scaled(shade, 0.75))}" stroke-width="3" stroke-linecap="round"/></g>`
}

/** In their own form, which tells people apart as much as their eyes. */
function browsOf(face: FaceStudy, { hair, isMan }: DrawnFace): string {
  return [leftBrow, rightBrow]
    .map((brow) => {
      // The step runs opposite to the one `eyeOf` gives the eyes, which leaves the enlarged eyes
      // some room below the brows.
      const shape = pointsAt(face.landmarks, brow).map((point) => face.from(point, 0, isMan ? -0.005 : -0.02))
      return `<path d="${smooth(shape, true)}" fill="${css(scaled(hair, 0.6))}"/>`
    })
    .join('')
}

function noseOf(face: FaceStudy, { shade }: DrawnFace): string {
  const dark = css(scaled(shade, 0.7))
  const wings = [
    [face.from(129, 0.004, -0.03), face.at(129), face.from(98, 0, 0.002)],
    [face.from(358, -0.004, -0.03), face.at(358), face.from(327, 0, 0.002)],
    [face.from(2, -0.025, -0.006), face.from(2, 0, 0.006), face.from(2, 0.025, -0.006)],
  ]
  const lines = wings.map((points) => `<path d="${smooth(points)}"/>`).join('')
  const ridge = [face.from(6, 0.035, 0.02), face.from(197, 0.038, 0), face.from(4, 0.045, -0.03)]
  return `<g fill="none" stroke="${dark}" stroke-width="${face.size * 0.01}" stroke-linecap="round">${lines}<path d="${smooth(ridge)}" opacity=".45"/></g>`
}

/** Lips in their own form, a little redder than the skin. */
function lipsOf(face: FaceStudy, { shade, isMan }: DrawnFace): string {
  const tone = mixed(shade, [0.82, 0.32, 0.36], isMan ? 0.2 : 0.5)
  return `<path d="${smooth(pointsAt(face.landmarks, lips), true)}" fill="${css(tone)}" opacity="${isMan ? 0.55 : 0.8}"/>`
}

function mouthOf(face: FaceStudy): string {
  const [left, right, upper, lower] = [78, 308, 13, 14].map(face.at) as [Point, Point, Point, Point]
  const wide = apart(left, right)
  const open = apart(upper, lower) / wide
  const dark = css([0.42, 0.13, 0.15])
  const stroke = `stroke="${dark}" stroke-width="${face.size * 0.013}" stroke-linecap="round" stroke-linejoin="round"`
  const [low, line] = [face.at(17), [left, face.at(81), upper, face.at(311), right]]
  // A gap under 6 percent of the mouth's width counts as closed: one line between the lips and a
  // faint shadow below them, with no teeth or clip path.
  if (open < 0.06) {
    const shadow = [face.from(low, -0.05, 0.012), face.from(low, 0, 0.02), face.from(low, 0.05, 0.012)]
    return `<path d="${smooth(line)}" fill="none" ${stroke}/><path d="${smooth(shadow)}" fill="none" stroke="${dark}" stroke-width="${face.size * 0.008}" opacity=".35" stroke-linecap="round"/>`
  }
  const shape = smooth(pointsAt(face.landmarks, mouth), true)
  const down = (share: number) => ({
    x: upper.x + (lower.x - upper.x) * share,
    y: upper.y + (lower.y - upper.y) * share,
  })
  // A share above 1 puts the edge beyond the lower lip, so teeth fill a small opening. With a
  // width of 100, a gap of 20 puts it 24 down; a gap of 30 puts it 12.6 down and leaves the tongue
  // in sight.
  const teeth = open < 0.24 ? 1.2 : 0.42
  const edge = [left, face.from(down(teeth), -0.1, -0.012), down(teeth), face.from(down(teeth), 0.1, -0.012), right]
  const tongue = down(0.98)
  // The teeth start a whole mouth's width above the corners, and the clip path trims the surplus.
  // The edge is reversed to run on from the right corner, and `slice(1)` drops its "M", which
  // would begin a separate shape.
  return `<defs><clipPath id="mouth"><path d="${shape}"/></clipPath></defs><path d="${shape}" fill="#8c2a35"/><g clip-path="url(#mouth)"><ellipse cx="${tongue.x}" cy="${tongue.y}" rx="${wide * 0.27}" ry="${wide * open * 0.32}" fill="#e8808a"/><path d="M${left.x} ${left.y - wide}L${right.x} ${right.y - wide}L${smooth(edge.toReversed()).slice(1)}Z" fill="#fffdfb"/></g><path d="${shape}" fill="none" ${stroke}/>`
}

function blushOn(face: FaceStudy): string {
  const cheeks = [205, 425].map((index) => face.from(index, index === 205 ? -0.06 : 0.06, -0.06))
  const spots = cheeks.map(
    ({ x, y }) =>
      `<ellipse cx="${x}" cy="${y}" rx="${face.size * 0.085}" ry="${face.size * 0.045}" fill="url(#blush)"/>`,
  )
  // The ids `blush` and `mouth` are fixed, so each face needs an SVG of its own, as `withPerson`
  // gives it.
  return `<radialGradient id="blush"><stop offset="0" stop-color="#f0707a" stop-opacity=".42"/><stop offset="1" stop-color="#f0707a" stop-opacity="0"/></radialGradient>${spots.join('')}`
}
