import { type CutFace, cutFace } from '@server/generator/faces/cutFace'
import { laidFace } from '@server/generator/faces/laidFace'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { type FaceStudy, type Study, turnOf } from '@server/generator/faces/study'
import { joined } from '@server/generator/pixels/blend'
import { copyOf, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, merged } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'

/** Puts the face of one picture onto one person of another; shape, light and colour are those of the new place. */
export async function swapped(
  source: Study,
  sourceFace: FaceStudy,
  target: Study,
  targetFace: FaceStudy,
): Promise<Picture> {
  const [taken, there] = [await cutFace(source, sourceFace, false), await cutFace(target, targetFace, true)]
  const worn = wornFace(taken, there)
  const result = copyOf(target.picture)
  for (const [channel, plane] of planesOf(result).entries()) {
    const part = planesOf(worn)[channel]!
    for (let y = 0; y < worn.height; y++)
      plane.set(part.subarray(y * worn.width, (y + 1) * worn.width), (there.top + y) * result.width + there.left)
  }
  return result
}

function wornFace(taken: CutFace, place: CutFace): Picture {
  const { picture: like, face } = place
  const { width, height } = like
  // Dark glasses stay, as nobody knows what is behind them; clear ones make room for those of the taken face.
  const stays = place.glasses && (place.isDark || !taken.glasses) ? place.glasses : undefined
  const covered = stays ? merged(place.covered, stays) : place.covered
  const laid = laidFace(taken, place, covered)
  const own = keptExpression(taken.face, place)
  const mask = faceMask(taken.face, face, covered, width, height).map(
    (value, at) => value * laid.shown[at]! * (1 - own[at]!),
  )
  const glasses = laid.glasses && !place.isDark ? laid.glasses : undefined
  const all = glasses ? mask.map((value, at) => Math.max(value, glasses[at]! * (1 - place.covered[at]!))) : mask
  return joined(like, laid.picture, all)
}

/** What of the face may change: not where hair or a hand lies over it. */
function faceMask(taken: FaceStudy, face: FaceStudy, covered: Values, width: number, height: number): Values {
  // Of a cheek that turns away only the front is seen, and from the front there is an ear behind it.
  const share = 0.93 - 0.25 * Math.min(0.4, Math.abs(Math.abs(turnOf(taken)) - Math.abs(turnOf(face))))
  const mask = filled(width, height, grown(pointsAt(face.landmarks, oval), share), face.size * 0.025)
  for (let at = 0; at < mask.length; at++) mask[at]! *= 1 - covered[at]!
  return blurred(mask, width, height, face.size * 0.008)
}

/** The hollows of the eyes below the brows, with the shade that lies in them. */
const hollows = [
  [226, 31, 228, 229, 230, 231, 232, 233, 244, 189, 221, 222, 223, 224, 225, 113],
  [446, 261, 448, 449, 450, 451, 452, 453, 464, 413, 441, 442, 443, 444, 445, 342],
]
/** The mouth with chin, cheeks and their folds as far as they move with it, but not the nose. */
const aroundMouth = [
  164, 391, 423, 266, 425, 411, 434, 430, 431, 262, 428, 199, 208, 32, 211, 210, 214, 187, 205, 36, 203, 165,
]

/**
 * Lids and lips open and close with the skin around them: where two faces differ in that, the place keeps its own
 * expression. Teeth are always its own.
 */
function keptExpression(taken: FaceStudy, { picture: { width, height }, face, outlines }: CutFace): Values {
  const soft = (outline: Point[], feather: number) => filled(width, height, outline, face.size * feather)
  const [from, to] = [opennessOf(taken), opennessOf(face)]
  const mouth =
    Math.abs(from.mouth - to.mouth) > 0.05 || from.mouth > 0.03 !== to.mouth > 0.03
      ? soft(pointsAt(face.landmarks, aroundMouth), 0.035)
      : outlines.mouth
  if (Math.min(from.eyes, to.eyes) > 0.15 || Math.abs(from.eyes - to.eyes) < 0.07) return mouth
  return merged(mouth, ...hollows.map((outline) => soft(pointsAt(face.landmarks, outline), 0.025)))
}

function opennessOf(face: FaceStudy): { mouth: number; eyes: number } {
  const away = (one: number, other: number) => {
    const [from, to] = [face.at(one), face.at(other)]
    return Math.hypot(from.x - to.x, from.y - to.y)
  }
  return { mouth: away(13, 14) / face.size, eyes: (away(159, 145) + away(386, 374)) / (away(33, 133) + away(263, 362)) }
}

/**
 * A hidden cheek cannot be worn, and what is seen from one side does not fit a head that looks to the other. Eyes that are
 * closed or in the dark would leave two hollows.
 */
export function canWear(source: FaceStudy, target: FaceStudy): boolean {
  const [from, to] = [turnOf(source), turnOf(target)]
  const { left, right } = source.clear ?? { left: 1, right: 1 }
  return left + right > 1.2 && Math.abs(from) < 0.38 && Math.abs(to) < 0.45 && Math.abs(from - to) < 0.5
}
