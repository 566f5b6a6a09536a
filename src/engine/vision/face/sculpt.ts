import type { faceCodes } from '@/engine/vision/codes'
import { reliefOf } from '@/engine/vision/face/depth'
import { type Eye, eyesOf } from '@/engine/vision/face/eyes'
import {
  between,
  distanceOf,
  FaceFrame,
  type MeasuredFace,
  type Point,
  roomAround,
  type Side,
  valueAt,
} from '@/engine/vision/face/geometry'
import { blurred } from '@/engine/vision/face/softMask'
import { uncovered } from '@/engine/vision/face/surface'
import { type Move, warped } from '@/engine/vision/face/warp'
import type { Surface } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep } from '@/platform/numbers'

/** How much each part of a face changes, from -50 to 50; what is absent stays. */
export type FaceShape = { readonly [code in (typeof faceCodes)[number]]?: number }

/** A round part of the picture that is moved, stretched or turned, all the less the further from its middle. */
interface Push {
  readonly at: Point
  /** How far it reaches, in shares of the face's width and height; upwards as far as down, unless it says so. */
  readonly reach: readonly [across: number, down: number, up?: number]
  /** In the same shares. */
  readonly move?: readonly [across: number, down: number]
  /** 0.1 makes it a tenth larger. */
  readonly grow?: readonly [across: number, down: number]
  /** In radians, clockwise. */
  readonly turn?: number
}

interface Parts {
  readonly frame: FaceFrame
  readonly eyes: readonly Eye[]
}

/** The landmark of one side and its twin, and the way to the outside of the face. */
const twins = (right: number, left: number) =>
  [
    { side: 'right', landmark: right, out: -1 },
    { side: 'left', landmark: left, out: 1 },
  ] as const

/** The same push on both sides of a face, as far as they show. */
const both = (
  { frame }: Parts,
  [right, left]: readonly [number, number],
  push: (at: Point, out: number, side: Side) => Push,
): Push[] =>
  twins(right, left)
    .filter(({ side }) => frame.shows(side))
    .map(({ side, landmark, out }) => push(frame.at(landmark), out, side))

const eyeMiddle = (frame: FaceFrame, side: Side): Point =>
  side === 'right' ? between(frame.at(33), frame.at(133)) : between(frame.at(263), frame.at(362))

const eyes = (parts: Parts, push: (at: Point, out: number) => Push): Push[] =>
  both(parts, [33, 263], (_at, out, side) => push(eyeMiddle(parts.frame, side), out))

/** An ear lies outside of the landmarks, beside the last ones. It shows only where the head does not hide it. */
const ears = ({ frame }: Parts, push: (at: Point, out: number) => Push): Push[] =>
  twins(234, 454)
    .filter(({ side }) => frame.seen[side] > 0.34)
    .map(({ landmark, out }) => push(frame.moved(frame.at(landmark), 0.05 * out, 0.04), out))

/** What the full value of each code does; below 0 it does the opposite. */
const pushes: { readonly [code in keyof FaceShape]: (parts: Parts, share: number) => Push[] } = {
  // The hairline moves, and the brows stay.
  faceForeheadSize: ({ frame }, k) => [
    { at: frame.moved(frame.at(10), 0, -0.03), reach: [0.8, 0.27, 0.18], move: [0, -0.062 * k] },
  ],
  faceCheekboneSize: (parts, k) =>
    both(parts, [116, 345], (at, out) => ({
      at: parts.frame.moved(at, 0.05 * out, 0.03),
      reach: [0.3, 0.36],
      move: [0.038 * k * out, 0],
    })),
  faceHorSize: (parts, k) => [
    ...both(parts, [93, 323], (at, out) => ({ at, reach: [0.36, 0.4], move: [0.05 * k * out, 0] })),
    ...both(parts, [172, 397], (at, out) => ({ at, reach: [0.32, 0.32], move: [0.035 * k * out, 0] })),
  ],
  faceChinVerSize: ({ frame }, k) => [{ at: frame.at(152), reach: [0.45, 0.26], move: [0, 0.055 * k] }],
  faceChinSize: (parts, k) =>
    both(parts, [149, 378], (at, out) => ({ at, reach: [0.25, 0.21], move: [0.06 * k * out, 0] })),

  eyebrowVerPos: (parts, k) => both(parts, [105, 334], (at) => ({ at, reach: [0.3, 0.13], move: [0, -0.03 * k] })),
  eyebrowSeperation: (parts, k) =>
    both(parts, [105, 334], (at, out) => ({ at, reach: [0.3, 0.12], move: [0.03 * k * out, 0] })),
  eyebrowAngle: (parts, k) => both(parts, [105, 334], (at, out) => ({ at, reach: [0.3, 0.15], turn: -0.2 * k * out })),
  eyebrowVerSize: (parts, k) =>
    both(parts, [105, 334], (at) => ({
      at: parts.frame.moved(at, 0, 0.012),
      reach: [0.28, 0.075],
      grow: [0, 0.42 * k],
    })),
  eyebrowMidPos: (parts, k) => both(parts, [105, 334], (at) => ({ at, reach: [0.14, 0.1], move: [0, -0.024 * k] })),

  noseHorSize: ({ frame }, k) => [{ at: between(frame.at(5), frame.at(4)), reach: [0.27, 0.24], grow: [0.36 * k, 0] }],
  noseVerSize: ({ frame }, k) => [{ at: frame.at(1), reach: [0.24, 0.17], move: [0, 0.035 * k] }],
  noseBridgeHorSize: ({ frame }, k) => [{ at: frame.at(197), reach: [0.16, 0.14], grow: [0.45 * k, 0] }],
  noseTipHorSize: ({ frame }, k) => [{ at: frame.at(4), reach: [0.17, 0.11], grow: [0.45 * k, 0] }],
  noseTipVerSize: ({ frame }, k) => [{ at: frame.at(4), reach: [0.16, 0.11], move: [0, -0.034 * k] }],
  noseHoleHorSize: (parts, k) =>
    both(parts, [98, 327], (at, out) => ({ at, reach: [0.09, 0.07], move: [0.018 * k * out, 0] })),
  noseHoleSize: (parts, k) => both(parts, [64, 294], (at) => ({ at, reach: [0.11, 0.09], grow: [0.42 * k, 0.42 * k] })),

  eyesSize: (parts, k) => eyes(parts, (at) => ({ at, reach: [0.26, 0.16], grow: [0.32 * k, 0.32 * k] })),
  eyesVerSize: (parts, k) => eyes(parts, (at) => ({ at, reach: [0.24, 0.12], grow: [0, 0.36 * k] })),
  eyesSeperation: (parts, k) => eyes(parts, (at, out) => ({ at, reach: [0.25, 0.16], move: [0.03 * k * out, 0] })),
  eyesAngle: (parts, k) => eyes(parts, (at, out) => ({ at, reach: [0.26, 0.17], turn: -0.17 * k * out })),

  lipsVerPos: ({ frame }, k) => [
    { at: between(frame.at(13), frame.at(14)), reach: [0.42, 0.2], move: [0, -0.032 * k] },
  ],
  lipsSize: ({ frame }, k) => [
    { at: between(frame.at(13), frame.at(14)), reach: [0.4, 0.19], grow: [0.32 * k, 0.42 * k] },
  ],
  lipsUpperSize: ({ frame }, k) => [{ at: frame.at(0), reach: [0.3, 0.08], move: [0, -0.026 * k] }],
  lipsLowerSize: ({ frame }, k) => [{ at: frame.at(17), reach: [0.28, 0.095], move: [0, 0.03 * k] }],
  lipsSmile: (parts, k) =>
    both(parts, [61, 291], (at, out) => ({ at, reach: [0.2, 0.14], move: [0.014 * k * out, -0.034 * k] })),

  earsSize: (parts, k) => ears(parts, (at) => ({ at, reach: [0.19, 0.3], grow: [0.32 * k, 0.32 * k] })),
  earsRotation: (parts, k) => ears(parts, (at, out) => ({ at, reach: [0.19, 0.3], turn: 0.24 * k * out })),
}

/** Full pull of a push at its middle, nothing at its rim, and no edge in between. */
function moveOf(
  { at, reach, move = [0, 0], grow = [0, 0], turn = 0 }: Push,
  { across, down, width, height }: FaceFrame,
): Move {
  const [reachAcross, reachDown, reachUp] = [reach[0] * width, reach[1] * height, (reach[2] ?? reach[1]) * height]
  const [moveAcross, moveDown] = [move[0] * width, move[1] * height]
  const [cos, sin] = [Math.cos(turn) - 1, Math.sin(turn)]
  return (x, y, shift) => {
    const u = (x - at.x) * across.x + (y - at.y) * across.y
    const v = (x - at.x) * down.x + (y - at.y) * down.y
    const away = (u / reachAcross) ** 2 + (v / (v > 0 ? reachDown : reachUp)) ** 2
    if (away >= 1) return
    const pull = (1 - away) ** 2
    const du = pull * (moveAcross + grow[0] * u + cos * u - sin * v)
    const dv = pull * (moveDown + grow[1] * v + sin * u + cos * v)
    shift.x += du * across.x + dv * down.x
    shift.y += du * across.y + dv * down.y
  }
}

/** Moves the irises between the lids, which stay. */
const gaze = ({ frame, eyes: open }: Parts, across: number, down: number): Move[] =>
  open.map(({ iris, inside }) => {
    const [u, v] = [across * iris.radius * 0.45, down * iris.radius * 0.35]
    const [moveX, moveY] = [u * frame.across.x + v * frame.down.x, u * frame.across.y + v * frame.down.y]
    return (x, y, shift) => {
      const away = Math.hypot(x - iris.x, y - iris.y) / (iris.radius * 2.1)
      if (away >= 1) return
      const pull = (1 - away ** 4) ** 2 * inside(x, y)
      shift.x += moveX * pull
      shift.y += moveY * pull
    }
  })

/** The furthest that a head turns, in radians. */
const furthestTurn = 0.3

/** Turns the head: what is near moves further than what is far, and the outline stays where it meets hair and neck. */
function turned({ frame }: Parts, right: number, up: number): Move {
  const { across, down } = frame
  const relief = reliefOf(frame)
  const [u, v] = [Math.sin(furthestTurn * right), -Math.sin(furthestTurn * up)]
  return (x, y, shift) => {
    const height = relief.heightAt(x, y)
    shift.x += height * (u * across.x + v * down.x)
    shift.y += height * (u * across.y + v * down.y)
  }
}

/** How far glasses and hats hold what is around them, in widths of the face. */
const holdSoftness = 0.045
const holdCells = 96

/** The same moves for skin only: glasses keep their shape. */
function besideWorn(moves: readonly Move[], { frame }: Parts, surface: Surface = uncovered): Move {
  const middle = frame.at(5)
  const size = 2 * Math.max(frame.width, frame.height)
  const worn = Float32Array.from({ length: holdCells ** 2 }, (_, cell) => {
    const u = ((cell % holdCells) / (holdCells - 1) - 0.5) * size
    const v = (Math.floor(cell / holdCells) / (holdCells - 1) - 0.5) * size
    // An earring goes along with the cheek.
    const below = (u * frame.down.x + v * frame.down.y) / frame.height
    return surface.wornAt(middle.x + u, middle.y + v) * (1 - smoothStep(below, 0.08, 0.16))
  })
  const reach = Math.max(1, Math.round((holdSoftness * frame.width * holdCells) / size))
  const held = blurred(blurred(worn, holdCells, holdCells, reach), holdCells, holdCells, reach)
  const cellOf = (away: number) => (away / size + 0.5) * (holdCells - 1)
  const own = { x: 0, y: 0 }
  return (x, y, shift) => {
    own.x = own.y = 0
    for (const move of moves) move(x, y, own)
    if (own.x === 0 && own.y === 0) return
    const free = 1 - smoothStep(valueAt(held, holdCells, cellOf(x - middle.x), cellOf(y - middle.y)), 0, 0.1)
    shift.x += own.x * free
    shift.y += own.y * free
  }
}

/** The picture with one face in another shape. Hair, neck and background stay where they are. */
export async function sculpted(
  picture: Pixels,
  face: MeasuredFace,
  shape: FaceShape,
  breathe: () => Promise<void>,
): Promise<Pixels> {
  const frame = new FaceFrame(face.landmarks)
  const share = (code: keyof FaceShape) => clamp((shape[code] ?? 0) / 50, -1, 1)
  const looks = share('eyesBallHor') !== 0 || share('eyesBallVer') !== 0
  const parts = { frame, eyes: looks ? eyesOf(picture, face) : [] }
  const movesOf = (codes: readonly (keyof FaceShape)[]) =>
    codes.flatMap((code) => {
      const k = share(code)
      return k === 0 ? [] : pushes[code]!(parts, k).map((one) => moveOf(one, frame))
    })
  // Glasses are as wide as the face.
  const moves = movesOf(['faceHorSize'])
  const onSkin = movesOf((Object.keys(pushes) as (keyof FaceShape)[]).filter((code) => code !== 'faceHorSize'))
  if (onSkin.length) moves.push(besideWorn(onSkin, parts, face.surface))
  if (looks) moves.push(...gaze(parts, share('eyesBallHor'), -share('eyesBallVer')))
  const [right, up] = [share('rotationHorizontal'), share('rotationVertical')]
  if (right !== 0 || up !== 0) moves.push(turned(parts, right, up))
  if (!moves.length) return picture
  const [beside, above] = [frame.width * 0.5, frame.height * 0.5]
  return warped(
    picture,
    roomAround(face.box, { left: beside, top: above, right: beside, bottom: above }, picture),
    moves,
    breathe,
  )
}

/** The picture with larger irises; 1 is the largest. The lids stay. */
export function withLargerIrises(
  picture: Pixels,
  face: MeasuredFace,
  strength: number,
  breathe: () => Promise<void>,
): Promise<Pixels> {
  const frame = new FaceFrame(face.landmarks)
  const moves = eyesOf(picture, face).map(({ iris, inside }): Move => {
    return (x, y, shift) => {
      const [u, v] = [x - iris.x, y - iris.y]
      const away = Math.hypot(u, v) / (iris.radius * 2)
      if (away >= 1) return
      const pull = 0.32 * strength * (1 - away * away) ** 2 * inside(x, y)
      shift.x += u * pull
      shift.y += v * pull
    }
  })
  const room = distanceOf(frame.at(33), frame.at(133))
  return warped(
    picture,
    roomAround(face.box, { left: room, top: room, right: room, bottom: room }, picture),
    moves,
    breathe,
  )
}
