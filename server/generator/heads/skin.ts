/*
 * Paints skin place by place. `skinPaint` works out colours and measures of a head once, and the
 * surface it returns keeps them for each call of `paint`, which changes the spot it is given.
 * Colour is built up in layers, each blended over the last: blush, freckles, nostrils, folds,
 * stubble, hair, lids and mouth, so their order decides what hides what. Some layers also turn the
 * normal of the spot, and hair and stubble take away its gloss. Most shapes are soft spots from
 * `spotAt` or lines from `crease`.
 */
import { hash } from '@server/generator/characters/hash'
import { openingOf, type Sculpture } from '@server/generator/heads/sculpture'
import { blend, type Light } from '@server/generator/render/colour'
import type { Surface } from '@server/generator/render/mesh'
import { unit } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** A soft spot around a place: 1 in its middle. */
const spotAt = (x: number, y: number, wide: number, tall: number) => Math.exp(-((x / wide) ** 2) - (y / tall) ** 2)

interface Complexion {
  tone: Light
  lips: Light
  /** From 0 to 1. */
  freckles: number
  /** What is seen of hair through its strands, and where: from 0 to 1. */
  hair: { colour: Light; at(x: number, y: number): number }
  /** The shade of a beard that is shaven or short. */
  stubble: { colour: Light; at(x: number, y: number): number } | null
}

/** A line on the skin: how near a place is to a bow between two others, from 0 to 1. */
function crease(x: number, y: number, [ax, ay]: Place, [bx, by]: Place, bow: number, wide: number): number {
  // The two ends must differ, for their distance is a divisor below.
  const [dx, dy] = [bx - ax, by - ay]
  const long = Math.hypot(dx, dy)
  const along = ((x - ax) * dx + (y - ay) * dy) / long ** 2
  // The fades at the end are already 0 at -0.05 and 1.05, so this cut leaves no edge.
  if (along < -0.1 || along > 1.1) return 0
  // The distance from the straight line, less a parabola that is 0 at both ends and `bow` in the
  // middle. On a line towards larger x a positive bow sags: from (0, 0) to (4, 0) with a bow of
  // 0.3 the crease runs through (2, -0.3), where `along` is 0.5 and `away` 0.3 - 0.3 = 0.
  const away = ((x - ax) * dy - (y - ay) * dx) / long - bow * 4 * along * (1 - along)
  return Math.exp(-((away / wide) ** 2)) * smoothStep(along, -0.05, 0.2) * smoothStep(along, 1.05, 0.75)
}

type Place = readonly [x: number, y: number]

/** Rosy on cheeks, nose, ears and lips, most of all where children are; the years draw their lines. */
export function skinPaint(head: Sculpture, { tone, lips, freckles, hair, stubble }: Complexion): Surface {
  const { mouth, eye, nose, cheek, chin, age } = head
  const { grown, old, strong } = age
  // 1 for a child; for a grown head 0.5 down to 0.3, the less the stronger it is.
  const rose = mix(1, 0.5 - 0.2 * strong, grown)
  // Red is capped at 1 and green and blue drop, so blush reddens skin more than it lightens it.
  const warm: Light = [Math.min(1, tone[0] * 1.04), tone[1] * 0.66, tone[2] * 0.62]
  const deep: Light = [tone[0] * 0.5, tone[1] * 0.34, tone[2] * 0.3]
  const opening = openingOf(eye)
  const lineColour: Light = [tone[0] * 0.58, tone[1] * 0.4, tone[2] * 0.36]
  const corner = eye.centre[0] + eye.wide
  /** Where the skin folds, on one half of the face. */
  const folds = (x: number, y: number): number => {
    const smile: [Place, Place] = [
      [1.75, nose + 0.45],
      [mouth.half + 0.85, mouth.line(mouth.half) - 0.3],
    ]
    // A number that hides the colour `deep` in here. Young faces keep 0.14 of this fold from nose
    // to mouth, the only one they have.
    let deep = mix(0.14, 1, old) * crease(x, y, ...smile, -0.2, 0.14 + 0.08 * old)
    if (old < 0.1) return deep
    const [, high] = eye.centre
    deep +=
      old *
      0.9 *
      crease(
        x,
        y,
        [eye.centre[0] - eye.wide * 0.8, high - eye.lower - 0.45],
        [corner, high - eye.lower * 0.7 - 0.3],
        0.3,
        0.13,
      )
    // Three lines fan out from the outer corner of the eye: they start close together, and `way`
    // spreads their far ends from 0.72 above its middle to 0.6 below.
    for (const way of [0.6, 0.05, -0.5])
      deep += old * 0.8 * crease(x, y, [corner + 0.25, high + way * 0.3], [corner + 1.5, high + way * 1.2], 0.05, 0.08)
    // The lines start at -1, across the middle of the forehead, because x is 0 or more here. At 0
    // they are then 0.19 along and almost at full strength; starting at 0 would leave a gap
    // between the halves.
    for (const up of [0, 0.75, 1.5])
      deep += old * 0.7 * crease(x, y, [-1, high + 3.9 + up], [4.2, high + 3.8 + up], -0.15, 0.11)
    return deep
  }
  /** Where shadows make young people tired: below the eyes, and between nose and mouth. */
  const bags = (x: number, y: number): number =>
    spotAt(x - eye.centre[0] + 0.3, y - eye.centre[1] + eye.lower + 1, 2.2, 0.8) +
    spotAt(x - mouth.half - 0.1, y - (nose + mouth.line(mouth.half)) / 2, 1.3, 1.3)
  return {
    paint(spot) {
      // `side` mirrors what both halves share. `x` keeps its sign for what may differ between
      // them, such as freckles, hair and the line of the mouth.
      const [side, x, y] = [Math.abs(spot.u), spot.u, spot.v]
      let rosy = 0.62 * rose * spotAt(side - cheek[0] - 0.7, y - cheek[1] + 0.2, 1.9, 1.5)
      rosy += 0.3 * rose * spotAt(x, y - nose, 1.3, 0.8)
      // Ears do without `rose`, so they stay as red on grown people as on children.
      rosy += 0.55 * smoothStep(side, 7.5, 8.3) * spotAt(0, y - 0.6, 1, 2.4)
      rosy += 0.22 * rose * spotAt(x, y - chin - 0.4, 2, 0.9)
      // The spots overlap and can add up to more than 1.
      let colour = blend(tone, warm, clamp(rosy))
      if (freckles > 0.3 && side < 6.5 && y < 1.5 && y > nose - 2.6) {
        const cell = 0.44
        // One possible freckle to a cell. At x = 1, 1 / 0.44 = 2.27 gives column 2, 0.27 of the
        // way in. Rounding down, not towards 0, keeps cells equally wide on both sides of the
        // middle.
        const [column, row] = [Math.floor(x / cell), Math.floor(y / cell)]
        const own = hash(column * 17.3 + row * 91.7)
        // For a hash from 0 to 1 the freckle's middle stays between 0.25 and 0.75 of the cell. Its
        // radius is at most 0.26, so it hardly reaches past the cell and neighbours need no look.
        const [dx, dy] = [x / cell - column - 0.25 - 0.5 * hash(own * 71), y / cell - row - 0.25 - 0.5 * hash(own * 37)]
        const much = freckles * spotAt(side - 2.9, y - cheek[1] - 0.4, 2.5, 1.3)
        // The cell's own hash is held against the density here, so freckles thin out away from the
        // cheeks rather than fade.
        const there = own < much ? smoothStep(Math.hypot(dx, dy), 0.12 + 0.14 * hash(own * 53), 0.06) : 0
        colour = blend(colour, [tone[0] * 0.62, tone[1] * 0.42, tone[2] * 0.32], there * 0.5)
      }
      const nostril = spotAt(side - mix(0.42, 0.52, grown), y - nose + 0.64, 0.26, 0.13)
      if (nostril > 0.02) colour = blend(colour, deep, 0.6 * nostril)
      if (grown && side < 7 && spot.z > -1) {
        // Folds that cross add up, hence the limit of 1.
        const fold = Math.min(1, folds(side, y)) * grown
        if (fold > 0.01) colour = blend(colour, lineColour, (0.55 + 0.3 * old) * fold)
      }
      // Undefined without stubble: the blend is then skipped, and the gloss below counts it as 0.
      const shade = stubble?.at(x, y)
      // Short hairs are seen one by one.
      if (shade)
        colour = blend(
          colour,
          stubble!.colour,
          shade * (0.74 + 0.26 * hash(Math.floor(x * 17) * 17.3 + Math.floor(y * 9) * 91.7)),
        )
      // Changes no colour: it turns the normal towards that of a gently curved surface, so that
      // hollows catch less shadow. Age takes this away.
      const smooth = 0.8 * (1 - old) * clamp(bags(side, y))
      if (smooth > 0.01) {
        const even = unit([0.11 * x, 0.05 * (y - nose), 1])
        spot.nx = mix(spot.nx, even[0], smooth)
        spot.ny = mix(spot.ny, even[1], smooth)
        spot.nz = mix(spot.nz, even[2], smooth)
      }
      // Comes after the layers of bare skin, to hide them. Lids and mouth follow and are painted
      // over it.
      const covered = hair.at(x, y)
      if (covered) {
        colour = blend(colour, hair.colour, covered)
        // No lamp from behind shines on what lies under hair.
        spot.nz += 2 * covered
      }
      // The lid is a little darker, and has a fine fold.
      const [out, up] = [side - eye.centre[0], y - eye.centre[1]]
      const beside = opening(out, up)
      if (beside < 1.2 && up > -0.2) {
        // A thin ring where `beside` is 0.5, faded in with height so that it stays on the upper
        // lid.
        const fold = Math.exp(-(((beside - 0.5) / 0.1) ** 2)) * smoothStep(up, 0.2, 0.9)
        colour = blend(colour, deep, 0.28 * eye.fold * fold + 0.16 * smoothStep(beside, 0.75, 0))
      }
      if (beside < 0.06) colour = blend(colour, deep, 0.5 * smoothStep(beside, 0.06, -0.05))
      if (side < mouth.half + 0.3) {
        const line = mouth.line(x)
        const gap = mouth.gap(x)
        const [top, low] = [mouth.upper(x) * 1.5, mouth.lower(x) * 1.65]
        // 0 at the inner edge of a lip, about 1 at its outer edge, and negative between parted
        // lips. With the line at -5 and a gap of 0.4, y = -5.2 gives -0.2 before the division:
        // inside the mouth. The added 0.05 keeps the divisor above 0 where a lip has no height.
        const share = y > line ? (y - line) / (top + 0.05) : (line - gap - y) / (low + 0.05)
        if (share >= 0)
          colour = blend(
            colour,
            lips,
            smoothStep(share, 1.12, 0.8) * smoothStep(side, mouth.half + 0.15, mouth.half - 0.2),
          )
        else if (gap > 0.1) colour = blend([0.12, 0.015, 0.015], colour, smoothStep(-share, 0.12, 0))
        // Closed lips get a thin dark line where they meet; a gap over 0.1 has its own dark inside
        // instead.
        const between =
          gap > 0.1 ? 0 : spotAt(0, y - line, 1, 0.07) * smoothStep(side, mouth.half + 0.2, mouth.half - 0.1)
        colour = blend(colour, [lips[0] * 0.3, lips[1] * 0.2, lips[2] * 0.2], 0.75 * between)
      }
      ;[spot.red, spot.green, spot.blue] = colour
      // Neither hair nor stubble lets skin shine.
      const bare = (1 - covered) * (1 - 0.9 * (shade ?? 0))
      spot.soft = 1 - covered
      spot.gloss = 0.09 * bare
      spot.tight = 13
    },
  }
}
