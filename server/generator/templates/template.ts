import { join } from 'node:path'
import { contentFolder } from '@server/generator/contentFolder'
import { type Letters, lettersOf } from '@server/generator/logos/lettering'
import { copyOf, type Picture, type Values } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import { drawn } from '@server/generator/pixels/svg'
import type { Reach } from '@server/generator/templates/reel'
import type { Shot } from '@server/generator/templates/shot'
import { clamp } from '@/platform/numbers'

/** What a clip must show, or the look is spoilt. */
export interface Needs {
  /** How high the people stand, in shares of the picture. */
  height?: number
  /** Free room beside them. */
  room?: boolean
  /** One person alone. */
  alone?: boolean
  seconds?: number
}

/** A look around the people in a film. */
export interface Template {
  needs?: Needs
  reach?: Reach
  /** What it writes when nobody wrote anything. */
  words?: string
  /** Makes the place that stands behind the people out of the filmed one without them. It is done once for a film. */
  place?: (filmed: Picture) => Picture
  /** The frame that shows after so many seconds. */
  draw(shot: Shot, seconds: number): Picture | Promise<Picture>
}

export const noise = noiseFrom(7)

/** Comes in fast and slows down at its end. */
export const arriving = (share: number): number => 1 - (1 - clamp(share)) ** 3

export const ownFrame = (shot: Shot, seconds: number): Picture => copyOf(shot.frame(seconds))

/** Puts the people as they were filmed onto a new place. */
export function inFront(place: Picture, shot: Shot, seconds: number): Picture {
  const { picture, person } = shot.cutOut(seconds)
  for (const [plane, own] of [
    [place.red, picture.red],
    [place.green, picture.green],
    [place.blue, picture.blue],
  ] as const)
    for (let at = 0; at < plane.length; at++) if (person[at]) plane[at]! += (own[at]! - plane[at]!) * person[at]!
  return place
}

/** Where they stand, or where the picture cuts them. */
export function feetOf(shot: Shot, seconds: number): { x: number; y: number } {
  const { x, y, width, height } = shot.where(seconds)
  return { x: x + width / 2, y: Math.min(shot.height, y + height) }
}

/** Whether the picture's lower edge cuts them. */
export function isCut(shot: Shot, seconds: number): boolean {
  const { y, height } = shot.where(seconds)
  return y + height > shot.height * 0.97
}

/** Tells for each pixel in which direction from the people it lies: a whole turn is 1. */
export function wayAround(shot: Shot, seconds: number): (x: number, y: number) => number {
  const box = shot.where(seconds)
  const [x, y] = [box.x + box.width / 2, box.y + box.height * 0.45]
  return (column, row) => Math.atan2(row - y, column - x) / (2 * Math.PI) + 0.5
}

/** Drawn shapes as a mask over the whole frame. */
export const shapesOn = async ({ width, height }: Shot, shapes: string): Promise<Values> =>
  (await drawn(width, height, `0 0 ${width} ${height}`, shapes)).alpha!

export const letters = (name: Parameters<typeof lettersOf>[0]): Promise<Letters> =>
  lettersOf(name, join(contentFolder(), 'packages/funnel_logomaker/assets/logo_maker'))
