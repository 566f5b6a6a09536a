import type { Crop } from '@/engine/vision/crop'
import { clamp } from '@/platform/numbers'

/** A picture's width and height in shares of its longer side. */
export interface Sides {
  readonly width: number
  readonly height: number
}

/** An upright part of the turned picture: its middle, from the picture's middle, and its sides; in shares of the longer side. */
export interface Frame extends Sides {
  readonly x: number
  readonly y: number
}

/** What the tool does to a picture. The frame is the one that a person wants; a turned picture may have less room for it. */
export interface Cut {
  readonly frame: Frame
  /** Quarter turns to the right, from 0 to 3. */
  readonly turns: number
  /** The free turn, from -45 to 45 degrees. */
  readonly tilt: number
  readonly mirrored: boolean
}

export const wholePicture = (sides: Sides): Cut => ({
  frame: { x: 0, y: 0, ...sides },
  turns: 0,
  tilt: 0,
  mirrored: false,
})

export const angleOf = ({ turns, tilt }: Cut): number => ((turns * 90 + tilt) * Math.PI) / 180

/** How far the frame reaches along the picture's own sides, and how far from its middle the frame's middle may lie there. */
function room(sides: Sides, { width, height }: Sides, angle: number) {
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const [across, down] = [width * cos + height * sin, width * sin + height * cos]
  return { across, down, x: (sides.width - across) / 2, y: (sides.height - down) / 2 }
}

const turned = (x: number, y: number, angle: number): [number, number] => [
  x * Math.cos(angle) - y * Math.sin(angle),
  x * Math.sin(angle) + y * Math.cos(angle),
]

/** The frame as large as wanted, or as the picture allows, without an empty corner. */
export function fitted(sides: Sides, frame: Frame, angle: number): Frame {
  const { across, down } = room(sides, frame, angle)
  const scale = Math.min(1, sides.width / across, sides.height / down)
  const size = { width: frame.width * scale, height: frame.height * scale }
  const free = room(sides, size, angle)
  const [x, y] = turned(frame.x, frame.y, -angle)
  const [left, top] = turned(
    clamp(x, -Math.max(0, free.x), Math.max(0, free.x)),
    clamp(y, -Math.max(0, free.y), Math.max(0, free.y)),
    angle,
  )
  return { ...size, x: left, y: top }
}

const tolerance = 1e-9

/** As far from one frame towards another as the picture goes. All frames between two that fit do so as well. */
function reached(sides: Sides, from: Frame, to: Frame, angle: number): Frame {
  const between = (share: number): Frame => ({
    x: from.x + (to.x - from.x) * share,
    y: from.y + (to.y - from.y) * share,
    width: from.width + (to.width - from.width) * share,
    height: from.height + (to.height - from.height) * share,
  })
  const fits = (frame: Frame) => {
    const free = room(sides, frame, angle)
    const [x, y] = turned(frame.x, frame.y, -angle)
    return Math.abs(x) <= free.x + tolerance && Math.abs(y) <= free.y + tolerance
  }
  if (fits(to)) return to
  let [least, most] = [0, 1]
  for (let step = 0; step < 30; step++) {
    const middle = (least + most) / 2
    if (fits(between(middle))) least = middle
    else most = middle
  }
  return between(least)
}

/** Moves the frame over the picture; along an edge it slides on. */
export function moved(sides: Sides, frame: Frame, x: number, y: number, angle: number): Frame {
  const first = reached(sides, frame, { ...frame, x: frame.x + x }, angle)
  return reached(sides, first, { ...first, y: first.y + y }, angle)
}

/** A corner or a side of the frame: -1 is left or top, 1 right or bottom, 0 neither. */
export interface Handle {
  readonly x: -1 | 0 | 1
  readonly y: -1 | 0 | 1
}

/** Drags a corner or side by so much; the opposite one stays. `least` is the shortest side. */
export function dragged(
  sides: Sides,
  frame: Frame,
  handle: Handle,
  by: { readonly x: number; readonly y: number },
  { angle, ratio, least }: { angle: number; ratio: number | null; least: number },
): Frame {
  const sized = (from: Frame, width: number, height: number): Frame => ({
    width,
    height,
    x: from.x + (handle.x * (width - from.width)) / 2,
    y: from.y + (handle.y * (height - from.height)) / 2,
  })
  const [width, height] = [frame.width + by.x * handle.x, frame.height + by.y * handle.y]
  if (ratio !== null) {
    const byWidth = handle.y === 0 || (handle.x !== 0 && Math.abs(by.x) >= Math.abs(by.y * ratio))
    const wanted = byWidth ? width : height * ratio
    const wide = Math.max(wanted, least, least * ratio)
    return reached(sides, frame, sized(frame, wide, wide / ratio), angle)
  }
  // One side after the other: where one is at the edge already, the other one still follows.
  const first = reached(sides, frame, sized(frame, Math.max(width, Math.min(least, frame.width)), frame.height), angle)
  return reached(sides, first, sized(first, first.width, Math.max(height, Math.min(least, frame.height))), angle)
}

/** Makes the frame smaller or larger around its middle. */
export function scaled(sides: Sides, frame: Frame, by: number, angle: number, least: number): Frame {
  const scale = Math.max(by, Math.min(1, least / Math.min(frame.width, frame.height)))
  return reached(sides, frame, { ...frame, width: frame.width * scale, height: frame.height * scale }, angle)
}

/** The largest frame of a shape, as near to the old one as it can be. */
export function shaped(sides: Sides, { frame, ...others }: Cut, ratio: number): Cut {
  const cut = { frame, ...others }
  return { ...cut, frame: fitted(sides, { ...frame, width: 2 * ratio, height: 2 }, angleOf(cut)) }
}

export const turnedRight = (cut: Cut): Cut => ({
  ...cut,
  turns: (cut.turns + 1) % 4,
  frame: { x: -cut.frame.y, y: cut.frame.x, width: cut.frame.height, height: cut.frame.width },
})

/** Left becomes right as it shows, however the picture is turned. */
export const mirroredCut = (cut: Cut): Cut => ({
  mirrored: !cut.mirrored,
  turns: (4 - cut.turns) % 4,
  tilt: -cut.tilt,
  frame: { ...cut.frame, x: -cut.frame.x },
})

export const cropOf = (sides: Sides, cut: Cut): Crop => {
  const angle = angleOf(cut)
  return { mirrored: cut.mirrored, angle, ...fitted(sides, cut.frame, angle) }
}

export function changesNothing(sides: Sides, { frame, turns, tilt, mirrored }: Cut): boolean {
  const whole = Math.abs(frame.width - sides.width) < 1e-6 && Math.abs(frame.height - sides.height) < 1e-6
  return whole && turns === 0 && tilt === 0 && !mirrored
}
