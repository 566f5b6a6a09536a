import { measuredFace } from '@server/generator/faces/measured'
import { type FaceStudy, type Study, turnOf } from '@server/generator/faces/study'
import { copyOf, type Picture, planesOf, toPixels } from '@server/generator/pixels/picture'
import { type Point, readSoft } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'
import { type Eye, eyesOf, lids } from '@/engine/vision/face/eyes'
import { clamp, mix } from '@/platform/numbers'

/** How high an eye is for its width: so narrow it counts as half closed, and so high it gets. */
const opening = { narrow: 0.215, wished: 0.3, most: 1.45 }

/** The moment after the photo: half-closed eyes are open. Nothing else changes. */
export async function retaken(study: Study, face: FaceStudy): Promise<Picture> {
  const eyes = eyesOf(toPixels(study.picture), await measuredFace(study, face)).map((eye) => placed(eye, face))
  // Behind closed lids there is nothing that could be shown.
  if (!eyes.length || (eyes.length < 2 && Math.abs(turnOf(face)) < mostTurned))
    throw new GenerationError(422, 'eyes_closed', 'Closed eyes cannot be opened in a photo.')
  if (eyes.reduce((sum, { open }) => sum + open, 0) / eyes.length > opening.narrow)
    throw new GenerationError(422, 'nothing_to_retake', 'The eyes in this photo are open.')
  return eyes.reduce(opened, study.picture)
}

/** More turned heads show one eye only. */
const mostTurned = 0.36

interface PlacedEye extends Eye {
  middle: Point
  width: number
  /** How high the eye is for its width. */
  open: number
  /** A place by its way from the middle, along the line from the left corner to the right one, in pixels. */
  at(along: number, below: number): Point
  placeOf(x: number, y: number): [along: number, below: number]
  /** The lids' edges at a place along that line. */
  upper(along: number): number
  lower(along: number): number
}

function placed(eye: Eye, face: FaceStudy): PlacedEye {
  const { upper, lower } = lids[eye.side]
  const corners = [face.at(upper[0]), face.at(upper[8])].sort((one, other) => one.x - other.x) as [Point, Point]
  const [left, right] = corners
  const width = Math.hypot(right.x - left.x, right.y - left.y)
  const [dx, dy] = [(right.x - left.x) / width, (right.y - left.y) / width]
  const middle = { x: (left.x + right.x) / 2, y: (left.y + right.y) / 2 }
  const placeOf = (x: number, y: number): [number, number] => [
    (x - middle.x) * dx + (y - middle.y) * dy,
    (y - middle.y) * dx - (x - middle.x) * dy,
  ]
  const lineOf = (landmarks: readonly number[]) => {
    const line = landmarks
      .map((landmark) => face.at(landmark))
      .map(({ x, y }) => placeOf(x, y))
      .sort((one, other) => one[0] - other[0])
    return (along: number) => {
      const next = line.findIndex((point) => point[0] >= along)
      if (next <= 0) return 0
      const [from, to] = [line[next - 1]!, line[next]!]
      return mix(from[1], to[1], (along - from[0]) / Math.max(1e-3, to[0] - from[0]))
    }
  }
  const [top, bottom] = [lineOf(upper), lineOf(lower)]
  return {
    ...eye,
    ...{ middle, width, placeOf, upper: top, lower: bottom },
    open: (bottom(0) - top(0)) / width,
    at: (along, below) => ({ x: middle.x + along * dx - below * dy, y: middle.y + along * dy + below * dx }),
  }
}

/** The pixels around an eye, each with its place. */
function eachAround(
  { width, height }: Picture,
  { middle, width: size, placeOf }: PlacedEye,
  use: (at: number, x: number, y: number, along: number, below: number) => void,
): void {
  const reach = size * 0.8
  for (let y = Math.max(0, Math.floor(middle.y - reach)); y < Math.min(height, middle.y + reach); y++)
    for (let x = Math.max(0, Math.floor(middle.x - reach)); x < Math.min(width, middle.x + reach); x++)
      use(y * width + x, x, y, ...placeOf(x, y))
}

/** Lifts the upper lid: the eye behind it is drawn out, and the skin above it is folded together up to the brow. */
function opened(picture: Picture, eye: PlacedEye): Picture {
  const { width, height } = picture
  const { upper, lower, at: placeAt, width: size } = eye
  const taller = clamp(opening.wished / eye.open, 1, opening.most)
  const room = size * 0.42
  const result = copyOf(picture)
  const planes = planesOf(result)
  const sources = planesOf(picture)
  eachAround(picture, eye, (at, _x, _y, along, below) => {
    const [top, bottom] = [upper(along), lower(along)]
    const lid = bottom - (bottom - top) * taller
    if (below >= bottom || below <= top - room || lid >= top) return
    const from =
      below > lid
        ? bottom - (bottom - below) / taller
        : top - room + ((below - top + room) * room) / Math.max(1, lid - top + room)
    const source = placeAt(along, from)
    for (const [channel, plane] of sources.entries())
      planes[channel]![at] = readSoft(plane, width, height, source.x, source.y)
  })
  return result
}
