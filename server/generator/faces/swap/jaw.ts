import { oval } from '@server/generator/faces/landmarks'
import type { FaceStudy } from '@server/generator/faces/study'
import { shapedAs } from '@server/generator/faces/swap/fit'
import { bentBy, type Head } from '@server/generator/faces/swap/head'
import { warpByPoints } from '@server/generator/pixels/warp'
import { smoothStep } from '@/platform/numbers'

/** So much of the way goes a head's outline to that of the new face. */
const wayThere = 0.8
const wayAside = 0.6
/** No neck and no hair follows farther, in shares of the face. */
const farthest = 0.11

/**
 * A head with the cheeks and the chin of another one. Half of what makes a face known is its outline; and whoever laughs has
 * a long one, into which no closed mouth fits.
 */
export function withJawOf(target: Head, from: FaceStudy): Head {
  const { picture, face } = target
  const { width, height } = picture
  const wished = shapedAs(from, face)
  const nose = face.at(1)
  const moves = oval.map((index) => {
    const point = face.at(index)
    const place = wished[index]!
    const below = ((point.x - nose.x) * face.down.x + (point.y - nose.y) * face.down.y) / face.size
    const [wayX, wayY] = [place.x - point.x, place.y - point.y]
    // Under the same hair a much broader face would look flat.
    const aside = (wayX * face.right.x + wayY * face.right.y) * (1 - wayAside)
    const [x, y] = [wayX - face.right.x * aside, wayY - face.right.y * aside]
    const away = Math.hypot(x, y) / face.size + 1e-6
    const share = (wayThere * smoothStep(below, -0.12, 0.15) * farthest * Math.tanh(away / farthest)) / away
    return { from: point, to: { x: point.x + x * share, y: point.y + y * share } }
  })
  const warp = warpByPoints(width, height, moves, face.size * 0.085)
  return bentBy(target, warp)
}
