import { brightness, middleOf, untinted } from '@server/generator/characters/colours'
import type { BeardShape } from '@server/generator/characters/extras'
import { place } from '@server/generator/faces/landmarks'
import { type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { scaled } from '@server/generator/pixels/colour'
import type { Colour, Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'

interface Patch {
  colour: Colour
  light: number
  /** Differences within hair's breadth, in shares of the light there: skin is smooth, hair is not. */
  rough: number
}

/** What the places of a face look like, each as the middle of all that lie in the picture. */
function patchesOf({ picture, light, person }: Study, size: number): (points: readonly Point[]) => Patch | undefined {
  const { width, height } = picture
  const fine = blurred(light, width, height, size * 0.006)
  const wide = blurred(light, width, height, size * 0.03)
  const rough = blurred(
    fine.map((value, at) => ((value - wide[at]!) / (wide[at]! + 0.06)) ** 2),
    width,
    height,
    size * 0.03,
  )
  const planes = [picture.red, picture.green, picture.blue].map((plane) => blurred(plane, width, height, size * 0.02))
  return (points) => {
    const places = points.flatMap(({ x, y }) => {
      const [column, row] = [Math.round(x), Math.round(y)]
      const at = row * width + column
      return column < 0 || row < 0 || column >= width || row >= height || person[at]! < 0.8 ? [] : at
    })
    if (places.length < 3) return undefined
    const of = (values: Values) => middleOf(places.map((at) => values[at]!))
    const [red, green, blue] = planes as [Values, Values, Values]
    return { colour: [of(red), of(green), of(blue)], light: of(wide), rough: Math.sqrt(of(rough)) }
  }
}

export interface Growth {
  beard: BeardShape | null
  stubble: boolean
  greyBeard: boolean
  bald: boolean
  /** Rough from near as only curls are. */
  curly: boolean
  hairColour: Colour
  /** The colour of a cap, which hides the hair. */
  cap: Colour | null
}

/** What grows on a head, and whether a cap hides it. */
export function growthOf(study: Study, face: FaceStudy, man: boolean): Growth {
  const { skinColour, hairColour } = partsOf(study, face)
  const patch = patchesOf(study, face.size)
  const above = patch(
    [-0.2, -0.1, 0, 0.1, 0.2].flatMap((right) =>
      [-0.12, -0.18, -0.24, -0.3].map((down) => face.from(place.top, right, down)),
    ),
  )
  const skinLight = brightness(skinColour)
  const bald =
    man && above !== undefined && above.rough < 0.06 && above.light > skinLight * 0.7 && above.light < skinLight * 1.4
  const cap = above && isCloth(untinted(above.colour, skinColour)) ? above.colour : null
  const brows = (bald || cap) && patch([105, 66, 107, 63, 336, 296, 334, 293].map(face.at))
  return {
    ...(man ? beardOf(patch, face) : shaven),
    bald,
    curly: (above?.rough ?? 0) > 0.18,
    cap,
    hairColour: brows ? scaled(brows.colour, 0.5) : hairColour,
  }
}

/** Colours that no hair has: yellow, blue or green. Red hair is seen more often than red caps. */
const isCloth = ([red, green, blue]: Colour): boolean => {
  const most = Math.max(red, green, blue)
  const yellow = most > 0.8 && green > red * 0.78 && blue < most * 0.62
  return yellow || (most > 0.3 && Math.max(green, blue) > red * 1.1)
}

const shaven = { beard: null, stubble: false, greyBeard: false } as const

/** Beards are darker, rougher or greyer than the cheeks; a shadow alone is only darker. */
function beardOf(
  patch: ReturnType<typeof patchesOf>,
  face: FaceStudy,
): Pick<Growth, 'beard' | 'stubble' | 'greyBeard'> {
  const [cheeks, lip, chin, jaw] = [
    [50, 280, 101, 330, 117, 346, 205, 425],
    [164, 167, 393, 165, 391],
    [199, 200, 201, 421, 208, 428, 175],
    [214, 434, 210, 430, 211, 431, 135, 364, 138, 367],
  ].map((places) => patch(places.map(face.at)))
  if (!cheeks || !lip || !chin || !jaw) return shaven
  const warmth = ({ colour: [red, , blue] }: Patch) => red / (blue + 0.02)
  const tint = warmth(chin) / warmth(cheeks)
  const [above, below] = [lip.light / cheeks.light, chin.light / cheeks.light]
  if (above > 0.87 || (jaw.rough < 0.08 && tint > 0.84 && tint < 1.25)) return shaven
  if (above > 0.72 && below > 0.8) return { ...shaven, stubble: true }
  return { beard: above < 0.5 && below < 0.5 ? 'full' : 'short', stubble: true, greyBeard: below > 0.85 && tint < 0.84 }
}
