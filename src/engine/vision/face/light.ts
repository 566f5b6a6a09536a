import { reliefOf } from '@/engine/vision/face/depth'
import { FaceFrame, type MeasuredFace, type Point, roomAround } from '@/engine/vision/face/geometry'
import { blendRow, eachPixel } from '@/engine/vision/face/softMask'
import type { VisionModels } from '@/engine/vision/models'
import { resized } from '@/engine/vision/sampling'
import type { Box, Breathe } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep } from '@/platform/numbers'

/** The lamp hangs so far before the face, and its light reaches so far, in widths of the face. */
const lamp = { before: 0.6, reach: 1.25, end: 2.2 }
/** What the lamp adds where it shines straight on skin, and what the rest loses. */
const gains = { lit: 0.95, dark: 0.34 }
/** The light of a warm bulb. */
const warmth = [1.05, 1, 0.93] as const
/** Shades are so soft that a coarse grid holds them. */
const cells = 96
const maskSide = 640

/** A face with its head and shoulders, and where in there the person is. */
export interface Bust {
  readonly box: Box
  readonly width: number
  readonly height: number
  /** From 0, the background, to 255. */
  readonly person: Uint8ClampedArray
}

export async function bustOf(
  picture: Pixels,
  face: MeasuredFace,
  models: VisionModels,
  breathe: Breathe,
): Promise<Bust> {
  const frame = new FaceFrame(face.landmarks)
  const end = lamp.end * frame.width
  const middle = frame.at(5)
  const box = roomAround({ ...middle, width: 0, height: 0 }, { left: end, top: end, right: end, bottom: end }, picture)
  const scale = Math.min(1, maskSide / Math.max(box.width, box.height))
  const [width, height] = [Math.max(1, Math.round(box.width * scale)), Math.max(1, Math.round(box.height * scale))]
  const there = {
    x: (face.box.x - box.x) * scale,
    y: (face.box.y - box.y) * scale,
    width: face.box.width * scale,
    height: face.box.height * scale,
  }
  const small = resized(picture, width, height, box)
  return { box, width, height, person: await models.findPerson(small, [{ ...face, box: there }], breathe) }
}

/**
 * The picture with a lamp before one face: what turns towards it becomes lighter, the far side falls into shade. The
 * background stays.
 */
export async function relit(
  picture: Pixels,
  face: MeasuredFace,
  { box, width, height, person }: Bust,
  light: Point,
  strength: number,
  breathe: Breathe,
): Promise<Pixels> {
  const cell = Math.max(1, Math.max(width, height) / cells)
  const [columns, rows] = [Math.ceil(width / cell) + 1, Math.ceil(height / cell) + 1]
  const shadeAt = shadesOf(new FaceFrame(face.landmarks), light)
  const coarse = Float32Array.from({ length: columns * rows }, (_, at) =>
    shadeAt(
      box.x + ((at % columns) * cell * box.width) / width,
      box.y + (Math.floor(at / columns) * cell * box.height) / height,
    ),
  )
  const shades = new Float32Array(width * height)
  const row = new Float32Array(columns + 1)
  for (let y = 0; y < height; y++) {
    blendRow(coarse, columns, rows, y / cell, row)
    for (let x = 0; x < width; x++) {
      const left = Math.floor(x / cell)
      const shade = row[left]! + (row[left + 1]! - row[left]!) * (x / cell - left)
      shades[y * width + x] = (strength * shade * person[y * width + x]!) / 255
    }
  }
  await breathe()
  const result = { width: picture.width, height: picture.height, data: picture.data.slice() }
  const { data } = result
  eachPixel({ box, width, height, data: shades }, picture, (at, shade) => {
    const strongest = Math.max(data[at]!, data[at + 1]!, data[at + 2]!)
    for (let channel = 0; channel < 3; channel++) {
      const value = data[at + channel]!
      // What is bright already gains little, so that no skin burns out; mostly alike in all colours, or it would turn grey.
      const room = 1 - (0.75 * strongest + 0.25 * value) / 262
      // Skin in the shade has more colour.
      data[at + channel] =
        shade > 0
          ? value * (1 + 1.3 * shade * warmth[channel]! * room)
          : value * (1 + shade) * (value / Math.max(1, strongest)) ** (-1.4 * shade)
    }
  })
  return result
}

/** How much each place gains under the lamp: above 0 it is lit, below it lies in shade. */
function shadesOf(frame: FaceFrame, light: Point): (x: number, y: number) => number {
  const relief = reliefOf(frame)
  const { width, height, across, down } = frame
  const middle = frame.at(5)
  const step = width * 0.04
  const nearness = lamp.before * width
  return (x, y) => {
    const [u, v] = [x - middle.x, y - middle.y]
    const [along, below] = [(u * across.x + v * across.y) / (width * 0.72), (u * down.x + v * down.y) / (height * 0.78)]
    const away = Math.hypot(along, below)
    // The head is round, hair included; the nose and the cheeks stand out of it.
    const round = away < 1 ? 1.1 : 1.1 / away ** 3
    const detail = 0.75 * (1 - smoothStep(away, 0.35, 0.75))
    const slope = (one: number, other: number) => clamp((detail * (one - other)) / (2 * step), -0.8, 0.8)
    const slopeX =
      along * round * across.x +
      below * round * down.x +
      slope(relief.heightAt(x - step, y), relief.heightAt(x + step, y))
    const slopeY =
      along * round * across.y +
      below * round * down.y +
      slope(relief.heightAt(x, y - step), relief.heightAt(x, y + step))
    const [toX, toY] = [light.x - x, light.y - y]
    const facing =
      (slopeX * toX + slopeY * toY + nearness) / (Math.hypot(slopeX, slopeY, 1) * Math.hypot(toX, toY, nearness))
    const shade = Math.max(0, facing) / (1 + (Math.hypot(toX, toY) / (lamp.reach * width)) ** 2)
    const end = 1 - smoothStep(Math.hypot(u, v) / (lamp.end * width), 0.4, 0.95)
    return (gains.lit * shade - gains.dark * (1 - shade)) * end
  }
}
