import { measuredFace } from '@server/generator/faces/measured'
import { type FaceStudy, type Study, turnOf } from '@server/generator/faces/study'
import { copyOf, type Picture, planesOf, toPixels } from '@server/generator/pixels/picture'
import { type Point, readSoft } from '@server/generator/pixels/warp'
import { poseOf } from '@server/generator/portraits/pose'
import { GenerationError } from '@server/jobs/generator'
import { type Eye, eyesOf, lids } from '@/engine/vision/face/eyes'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** How high an eye is for its width: so narrow it counts as half closed, and so high it gets. */
const opening = { narrow: 0.215, wished: 0.3, most: 1.45 }

/**
 * So far from where it would look into the camera may an iris be, in widths of the eye, and so far can it be moved. Nobody
 * looks at a friend out of the corners of the eyes.
 */
const aside = { least: 0.085, most: 0.34, corner: 0.2 }

/** The moment after the photo: half-closed eyes are open, and a look aside goes into the camera. Nothing else changes. */
export async function retaken(study: Study, face: FaceStudy): Promise<Picture> {
  const eyes = eyesOf(toPixels(study.picture), await measuredFace(study, face)).map((eye) => placed(eye, face))
  // Behind closed lids there is nothing that could be shown.
  if (!eyes.length || (eyes.length < 2 && Math.abs(turnOf(face)) < mostTurned))
    throw new GenerationError(422, 'eyes_closed', 'Closed eyes cannot be opened in a photo.')
  const meanOf = (share: (eye: PlacedEye) => number) => eyes.reduce((sum, eye) => sum + share(eye), 0) / eyes.length
  const looksAside = eyes.length > 1 && canLookAhead(eyes, face)
  const isNarrow = meanOf(({ open }) => open) <= opening.narrow
  if (!looksAside && !isNarrow) throw new GenerationError(422, 'nothing_to_retake', 'The eyes in this photo are open.')
  const ahead = looksAside
    ? eyes.reduce((picture, eye) => lookingAhead(picture, eye, awayFromCamera(eye, face)), study.picture)
    : study.picture
  return isNarrow ? eyes.reduce(opened, ahead) : ahead
}

function canLookAhead(eyes: readonly PlacedEye[], face: FaceStudy): boolean {
  const ways = eyes.map((eye) => awayFromCamera(eye, face))
  const [least, most] = [Math.min(...ways), Math.max(...ways)]
  const isAside = Math.abs(least + most) / 2 > aside.least && Math.max(-least, most) < aside.most
  // Both eyes look the same way, or they were not seen well.
  return isAside && most - least < 0.12 && eyes.every((eye, at) => Math.abs(alongIn(eye) - ways[at]!) < aside.corner)
}

/** Where between the corners the iris lies: 0 in the middle. */
const alongIn = ({ iris, width, placeOf }: PlacedEye) => placeOf(iris.x, iris.y)[0] / width

/** How far the iris lies to the right of where it would look into the camera, in widths of the eye. */
function awayFromCamera(eye: PlacedEye, { landmarks, right }: FaceStudy): number {
  // The middle of an eyeball lies behind the lids: in a turned head it shows nearer to the far corner.
  const [x, y] = poseOf(landmarks).axes[2]
  const turned = x * right.x - y * right.y
  const outwards = eye.side === 'right' ? -0.045 : 0.045
  return alongIn(eye) - outwards + 0.35 * turned
}

/** Moves the iris between the lids. The white changes its side with it. */
function lookingAhead(picture: Picture, eye: PlacedEye, away: number): Picture {
  const { iris, inside, width: size, placeOf, at: placeAt } = eye
  const [old, level] = placeOf(iris.x, iris.y)
  const wished = old - away * size
  const reach = iris.radius * 1.12
  const end = size / 2
  const result = copyOf(picture)
  const planes = planesOf(result)
  const sources = planesOf(picture)
  eachAround(picture, eye, (at, x, y, along, below) => {
    const share = smoothStep(inside(x, y), 0, 0.6)
    if (!share) return
    const half = Math.sqrt(Math.max(0, reach ** 2 - (below - level) ** 2))
    const beside = along - wished
    const way = Math.sign(beside)
    let source = placeAt(old + beside, below)
    let kept = 0
    if (Math.abs(beside) <= half) {
      // What a corner hid of the iris is like its other half.
      if (!inside(source.x, source.y)) source = placeAt(old - beside, below)
    } else if (way === Math.sign(away)) {
      // Beside an iris that was in a corner there is no white to draw out, but enough on its other side.
      source = placeAt(old - beside, below)
      kept = smoothStep(way * along, end * 0.66, end * 0.9)
    } else {
      const [rim, oldRim] = [wished + way * half, old + way * half]
      source = placeAt(mix(oldRim, way * end, clamp((along - rim) / (way * end - rim || 1))), below)
    }
    for (const [channel, plane] of sources.entries())
      planes[channel]![at] = mix(
        plane[at]!,
        readSoft(plane, picture.width, picture.height, source.x, source.y),
        share * (1 - kept),
      )
  })
  return result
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
