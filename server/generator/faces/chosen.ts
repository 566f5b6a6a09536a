import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { type FaceStudy, type Heads, mainFace, type Study, type Wearer } from '@server/generator/faces/study'
import type { Point } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'
import type { Box } from '@/engine/vision/seen'
import { clamp } from '@/platform/numbers'

/** The face that was tapped, in shares of the picture, or else the largest one. */
export function chosenFace(study: Study, point: Point | undefined): FaceStudy | undefined {
  const { width, height } = study.picture
  return point ? faceAt(study, { x: point.x * width, y: point.y * height }) : mainFace(study)
}

/** Whose clothes are meant: also somebody's who is seen from the side. */
export function chosenWearer(study: Study, point: Point | undefined): Wearer | undefined {
  const { width, height } = study.picture
  const isMeant = (box: Box) =>
    !point ||
    (Math.abs(point.x * width - box.x - box.width / 2) < box.width &&
      Math.abs(point.y * height - box.y - box.height / 2) < box.height)
  const [side] = (study.profiles ?? []).filter(isMeant).sort((one, other) => other.height - one.height)
  const middle = side && side.x + side.width / 2
  return (
    chosenFace(study, point) ??
    (side && {
      size: side.height,
      centre: { x: middle!, y: side.y + side.height / 2 },
      chin: { x: middle!, y: side.y + side.height },
    })
  )
}

export const noFace = (): GenerationError =>
  new GenerationError(
    415,
    'no_face',
    'No face can be seen in this photo; use one that shows the face closely and from the front.',
  )

/**
 * The face at a point of the picture, or else the nearest one within about a face's length. Cheek to cheek the one whose
 * outline holds the point is meant, however large its neighbour is.
 */
export function faceAt({ faces, profiles = [] }: Heads, point: Point): FaceStudy | undefined {
  const found = [
    ...faces.map((face) => {
      const outline = pointsAt(face.landmarks, oval)
      return { face, size: face.size, away: awayFrom(outline, point) }
    }),
    ...profiles.map(({ x, y, width, height }) => {
      const corners = [
        { x, y },
        { x: x + width, y },
        { x: x + width, y: y + height },
        { x, y: y + height },
      ]
      return { face: undefined, size: height, away: awayFrom(corners, point) }
    }),
  ].sort((one, other) => one.away - other.away)[0]
  return found && found.away < found.size * 0.6 ? found.face : undefined
}

/** From the point to the outline; below 0 inside of it, where the middle is furthest. */
function awayFrom(outline: Point[], { x, y }: Point): number {
  let [inside, nearest] = [false, Infinity]
  for (const [index, one] of outline.entries()) {
    const other = outline[(index + 1) % outline.length]!
    if (one.y > y !== other.y > y && x < one.x + ((y - one.y) / (other.y - one.y)) * (other.x - one.x)) inside = !inside
    const along = (x - one.x) * (other.x - one.x) + (y - one.y) * (other.y - one.y)
    const share = clamp(along / Math.max(1e-6, (other.x - one.x) ** 2 + (other.y - one.y) ** 2))
    nearest = Math.min(
      nearest,
      Math.hypot(one.x + (other.x - one.x) * share - x, one.y + (other.y - one.y) * share - y),
    )
  }
  return inside ? -nearest : nearest
}
