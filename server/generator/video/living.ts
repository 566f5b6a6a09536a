import { type Expression, moodRule, openedMouth } from '@server/generator/faces/expressions'
import { place } from '@server/generator/faces/landmarks'
import { lidded } from '@server/generator/faces/lids'
import { reshaped, together } from '@server/generator/faces/reshape'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { copyOf, cropped, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { type Point, shiftAt, type Warp, warped, warpFrom } from '@server/generator/pixels/warp'
import { type ActName, type Pose, poseOf } from '@server/generator/video/acting'
import { clamp, smoothStep } from '@/platform/numbers'

/** A face in a photo, and what it does. Plain data: it travels to other threads. */
export interface Actor {
  landmarks: Float32Array
  act: ActName
  /** Two people don't do the same at the same moment. */
  shift: number
  /** The whole photo with this face as it can become. */
  other?: Picture
}

/** A head reaches about so far around the middle of its face, in face sizes; its neck follows it a little. */
const [reachSide, reachUp, reachDown] = [1.45, 1.5, 1.35]

/** The photo, or a layer of it, at a moment of the film: heads and faces move, all else stays as it is. */
export function playedBy(picture: Picture, actors: readonly Actor[], share: number): Picture {
  if (!actors.length) return picture
  const result = copyOf(picture)
  if (picture.alpha) result.alpha = picture.alpha.slice()
  for (const actor of actors) {
    const pose = poseOf(actor.act, (share + actor.shift) % 1, actor.shift)
    const face = faceStudy(actor.landmarks)
    const { x, y } = face.centre
    const [left, top] = [
      Math.max(0, Math.floor(x - face.size * reachSide)),
      Math.max(0, Math.floor(y - face.size * reachUp)),
    ]
    const width = Math.min(picture.width, Math.ceil(x + face.size * reachSide)) - left
    const height = Math.min(picture.height, Math.ceil(y + face.size * reachDown)) - top
    if (width < 8 || height < 8) continue
    const cut = (source: Picture) => cropped(source, left, top, width, height)
    const own = cut(result)
    const part = actor.other && pose.other > 0 ? mixed(own, cut(actor.other), pose.other) : own
    stamped(result, posed(part, moved(actor.landmarks, -left, -top), pose), left, top)
  }
  return result
}

function moved(landmarks: Float32Array, x: number, y: number): FaceStudy {
  const own = landmarks.slice()
  for (let at = 0; at < own.length; at += 3) {
    own[at]! += x
    own[at + 1]! += y
  }
  return faceStudy(own)
}

function posed(picture: Picture, face: FaceStudy, pose: Pose): Picture {
  const { width, height } = picture
  const lids = lidded(lidded(picture, face, 'left', pose.left), face, 'right', pose.right)
  const cheerful = smileOf(face)
  const moods = (Object.entries(pose.moods) as [Expression, number][]).map(
    ([mood, strength]) => [mood, mood === 'smile' ? strength * (1 - 0.7 * cheerful) : strength] as const,
  )
  const mimic = reshaped(
    face,
    width,
    height,
    together(...moods.map(([mood, strength]) => moodRule(face, mood, strength))),
    0.055,
    // Half as fine as for a single picture: in a film nobody sees it, and every frame needs it.
    Math.max(3, Math.round(face.size * 0.026)),
  )
  const turn = headTurn(face, pose)
  const warp = warpFrom(width, height, mimic.step, (x, y) => {
    const head = turn(x, y)
    const [fromX, fromY] = [x - head.x, y - head.y]
    const skin = shiftAt(mimic, fromX, fromY)
    return { x: fromX + skin.x, y: fromY + skin.y }
  })
  const result = warped(lids, heldAtEdges(warp, width, height))
  const open = Math.max(pose.moods.laugh ?? 0, pose.moods.surprise ?? 0)
  return open > 0.02 ? openedMouth(result, face, warp, 1) : result
}

/** 0 for a straight mouth, 1 for one that smiles broadly already: a second smile on top of it would be a grimace. */
function smileOf(face: FaceStudy): number {
  const height = (index: number) => {
    const { x, y } = face.at(index)
    return ((x - face.centre.x) * face.down.x + (y - face.centre.y) * face.down.y) / face.size
  }
  const corners = (height(place.leftCorner) + height(place.rightCorner)) / 2
  return smoothStep((height(13) + height(14)) / 2 - corners, 0, 0.05)
}

/** What reaches the border of its part would tear there. */
function heldAtEdges(warp: Warp, width: number, height: number): Warp {
  const [across, down] = [warp.across.slice(), warp.down.slice()]
  const margin = Math.min(width, height) * 0.07
  for (let row = 0; row < warp.rows; row++) {
    for (let column = 0; column < warp.columns; column++) {
      const [x, y] = [column * warp.step, row * warp.step]
      const hold = smoothStep(Math.min(x, y, width - 1 - x, height - 1 - y), 0, margin)
      across[row * warp.columns + column]! *= hold
      down[row * warp.columns + column]! *= hold
    }
  }
  return { ...warp, across, down }
}

/**
 * A head is round: when it turns, what stands out most travels farthest. Hair goes with it, the neck follows a little, and
 * the shoulders stay.
 */
function headTurn(face: FaceStudy, { yaw, pitch, roll }: Pose): (x: number, y: number) => Point {
  const { centre, right, down, size } = face
  return (x, y) => {
    const [dx, dy] = [(x - centre.x) / size, (y - centre.y) / size]
    const u = dx * right.x + dy * right.y
    const v = dx * down.x + dy * down.y
    const follows = smoothStep(v, 1.18, 0.42) * smoothStep(Math.abs(u), 1.32, 0.8) * smoothStep(v, -1.4, -1)
    if (follows <= 0) return nowhere
    const round = 0.46 * Math.exp(-((u / 0.62) ** 2) - ((v + 0.05) / 0.85) ** 2)
    const nose = 0.13 * Math.exp(-((u / 0.1) ** 2) - ((v - 0.04) / 0.15) ** 2)
    const depth = round + nose + 0.1
    const across = (yaw * depth - roll * (v - 0.72)) * follows * size
    const along = (pitch * depth + roll * u) * follows * size
    return { x: right.x * across + down.x * along, y: right.y * across + down.y * along }
  }
}

const nowhere: Point = { x: 0, y: 0 }

function mixed(one: Picture, other: Picture, share: number): Picture {
  const others = planesOf(other)
  const blend = (plane: Values, index: number) =>
    plane.map((value, at) => value + (others[index]![at]! - value) * clamp(share))
  return { ...one, red: blend(one.red, 0), green: blend(one.green, 1), blue: blend(one.blue, 2) }
}

/** Puts a part back into its place, transparency and all. */
function stamped(whole: Picture, part: Picture, left: number, top: number): void {
  const planes = [...planesOf(whole), ...(whole.alpha ? [whole.alpha] : [])]
  const parts = [...planesOf(part), ...(part.alpha ? [part.alpha] : [])]
  for (const [index, plane] of planes.entries())
    for (let row = 0; row < part.height; row++)
      plane.set(parts[index]!.subarray(row * part.width, (row + 1) * part.width), (row + top) * whole.width + left)
}
