import { modelInput, reduced } from '@/engine/vision/sampling'
import type { Box } from '@/engine/vision/seen'
import { colourWindows, fittedMask, planesOf, stretched, windowMeans } from '@/engine/vision/trained/colourFit'
import { filledHoles, pieceAt } from '@/engine/vision/trained/pieces'
import type { Sessions } from '@/engine/vision/trained/session'
import {
  answerSide,
  answersFrom,
  featuresOf,
  type NetworkAnswer,
  seenColour,
  seenSide,
} from '@/engine/vision/trained/tapNetwork'
import type { Pixels } from '@/platform/codec'
import { sumOf } from '@/platform/numbers'

/** What the model has seen in a picture: made once, then every tap is quick. Plain data, to keep and to post. */
export interface SeenPicture {
  width: number
  height: number
  features: Float32Array
}

export interface TapPoint {
  x: number // in pixels of the picture
  y: number
  inside: boolean // false: the thing is not here
}

export interface FoundObject {
  /** One value per pixel of the picture: 0 outside, 255 inside, soft at the edges. */
  mask: Uint8ClampedArray
  /** How much of the picture it covers, from 0 to 1. */
  share: number
}

/** A coarse answer over the whole picture. */
export interface Answer extends NetworkAnswer {
  width: number
  height: number
}

/** Other readings of a tap that the model itself hardly believes in are not offered. */
const leastWorth = 0.5

export async function seen(picture: Pixels, sessions: Sessions): Promise<SeenPicture> {
  const { width, height } = picture
  const size = Math.max(width, height)
  const colours = modelInput(picture, { x: size / 2, y: size / 2, size, angle: 0 }, seenSide, 0, 255)
  const data = new Float32Array(colours.length)
  const [columns, rows] = [width, height].map((side) => Math.round((side * seenSide) / size)) as [number, number]
  for (let channel = 0; channel < 3; channel++) {
    for (let y = 0; y < rows; y++) {
      for (let x = 0, at = y * seenSide; x < columns; x++, at++) {
        data[channel * seenSide * seenSide + at] = seenColour(colours[at * 3 + channel]!, channel)
      }
    }
  }
  return { width, height, features: await featuresOf(data, sessions) }
}

/** The model answers in this size, about a quarter of what it has seen. */
export function answerSizeOf({ width, height }: { width: number; height: number }) {
  const scale = answerSide / Math.max(width, height)
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** The model's four guesses at how large the meant thing is; the first one counts most when the question is precise. */
export async function answersTo(
  { width, height, features }: SeenPicture,
  points: TapPoint[],
  sessions: Sessions,
  box?: Box,
  before?: Answer,
): Promise<Answer[]> {
  const size = answerSizeOf({ width, height })
  const scale = seenSide / Math.max(width, height)
  const answers = await answersFrom(
    features,
    {
      points: points.map(({ x, y, inside }) => ({ x: x * scale, y: y * scale, inside })),
      box: box && {
        left: box.x * scale,
        top: box.y * scale,
        right: (box.x + box.width) * scale,
        bottom: (box.y + box.height) * scale,
      },
      before: before?.values,
    },
    { x: 0, y: 0, ...size },
    sessions,
  )
  return answers.map((answer) => ({ ...size, ...answer }))
}

/**
 * What lies under the points: the likeliest thing first, then other readings of the same tap, such as the dress instead
 * of the person.
 */
export async function objectAt(
  picture: Pixels,
  seenPicture: SeenPicture,
  points: TapPoint[],
  sessions: Sessions,
  box?: Box,
): Promise<FoundObject[]> {
  const answers = await answersTo(seenPicture, points, sessions, box)
  // The first answer is for questions that leave no doubt about the size: one tap leaves it open.
  const readings = (points.length === 1 && !box ? answers.slice(1) : answers)
    // From a part to the whole thing: of equally good readings the larger one is meant.
    .map((answer, size) => ({ answer, worth: worthOf(answer) * 1.03 ** size }))
    .sort((one, other) => other.worth - one.worth)
  const best = readings[0]!
  const second = await answersTo(seenPicture, points, sessions, box, best.answer)
  best.answer = second[answers.indexOf(best.answer)]!

  const edges = edgesOf(picture)
  const found: { inside: Uint8Array; object: FoundObject }[] = []
  for (const { answer, worth } of readings) {
    const inside = pieceUnder(answer, seenPicture, points)
    const area = sumOf(inside)
    if (!area || found.some((other) => overlap(inside, other.inside) > 0.85)) continue
    if (found.length && worth < leastWorth) continue
    const mask = edges(shareOf(answer.values, inside), answer.width, answer.height)
    found.push({ inside, object: { mask, share: area / inside.length } })
  }
  return found.map(({ object }) => object)
}

/** A good answer is one that hardly changes when the border between inside and outside is drawn elsewhere. */
export const worthOf = (answer: Answer): number => answer.quality * steadinessOf(answer) ** 0.7

/** From 0 to 1: how little an answer changes when the border between inside and outside is drawn elsewhere. */
export function steadinessOf({ values }: Answer): number {
  let [sure, possible] = [0, 0]
  for (const value of values) {
    if (value > 1) sure++
    if (value > -1) possible++
  }
  return possible ? sure / possible : 0
}

/** One piece under each tap, without small holes. */
export function pieceUnder(
  { values, width, height }: Answer,
  seenPicture: SeenPicture,
  points: TapPoint[],
): Uint8Array {
  const smooth = windowMeans(values, width, height, 1)
  const inside = Uint8Array.from(smooth, (value) => (value > 0 ? 1 : 0))
  const taps = points
    .filter((point) => point.inside)
    .map(({ x, y }) => ({ x: (x * width) / seenPicture.width, y: (y * height) / seenPicture.height }))
  return filledHoles(taps.length ? pieceAt(inside, width, height, taps) : inside, width, height, inside.length / 500)
}

/** How much two shapes share of what both of them cover. */
export function overlap(one: Uint8Array, other: Uint8Array): number {
  let [both, either] = [0, 0]
  for (let at = 0; at < one.length; at++) {
    both += one[at]! & other[at]!
    either += one[at]! | other[at]!
  }
  return both / Math.max(1, either)
}

/** From 0 to 1: as soft as the answer was unsure, but never against the cleaned shape. */
export function shareOf(values: Float32Array, inside: Uint8Array): Float32Array {
  return values.map((value, at) => {
    const share = 1 / (1 + Math.exp(-2 * value))
    return inside[at] ? Math.max(0.75, share) : Math.min(0.25, share)
  })
}

/** Edges are fitted at this size, and the fit is then applied to every pixel. */
const guideSide = 800
/** How far a coarse edge may lie from the real one, in pixels of the guide. */
const reach = 8
/** Where the picture shows no edge the fit fades out over the whole reach: only its middle is kept. */
const faded = 0.25

/** A function that brings coarse values from 0 to 1 to the picture's own edges. */
export function edgesOf(picture: Pixels): (values: Float32Array, width: number, height: number) => Uint8ClampedArray {
  const guide = planesOf(reduced(picture, guideSide))
  const fitted = colourWindows(guide, reach, 1e-4)
  return (values, width, height) =>
    fittedMask(picture, fitted(stretched(values, width, height, guide.width, guide.height)), faded, 1 - faded)
}
