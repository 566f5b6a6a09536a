// Makes pictures of what was drawn: bodies get light and shadows, the country behind them goes out of focus.
import type { Creature } from '@server/generator/illustrated/fur'
import type { Fur } from '@server/generator/illustrated/kinds'
import { outOfFocus } from '@server/generator/illustrated/lens'
import { type Forms, type Lamps, lit } from '@server/generator/illustrated/lighting'
import type { Size } from '@server/generator/illustrated/pen'
import { modelled } from '@server/generator/illustrated/people/model'
import { stamp } from '@server/generator/pixels/blend'
import { emptyPicture, fromPixels, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, stretchedValues } from '@server/generator/pixels/values'
import sharp from 'sharp'
import { clamp, smoothStep } from '@/platform/numbers'

/** One step of a picture, from back to front. */
export interface Part {
  svg?: string | false
  paint?(): Promise<Picture>
  /** Where that is laid, from the upper left corner. */
  at?: { left: number; top: number }
  /** Bodies are lit, light is added; all that lies behind the focus is blurred. */
  kind?: 'body' | 'light' | 'focus'
  /** Pixels for each length of the people in it, who are 100 tall. */
  detail?: number
  /** The height at which it stands; its shadow falls from there on. */
  feet?: number
}

export interface Studio extends Size {
  defs: string
  lamps: Lamps
  /** Where the ground begins, and where what is sharp stands. */
  horizon: number
  floor: number
  /** The lens's blur far away, in pixels. */
  softness: number
  /** Behind everybody a wall takes their shadows from here up. */
  wall?: number
}

/** What was drawn as one, with its bodies by themselves. The country lies behind all, or where a window shows it. */
export function partsOf(drawing: string, country: Part[] = []): Part[] {
  // Colours that are defined in one part are used in others.
  const defs = (drawing.match(/<defs>.*?<\/defs>/gs) ?? []).join('')
  const parts = drawing.split(/<!--(?=solid|flat|view)/).flatMap((svg): Part[] => {
    const [, kind = 'flat', body] = /^(?:(solid|flat|view)-->)?(.*)$/s.exec(svg)!
    return [
      ...(kind === 'view' ? country : []),
      { svg: body && defs + body, kind: kind === 'solid' ? 'body' : undefined },
    ]
  })
  return drawing.includes('<!--view-->') ? parts : [...country, ...parts]
}

interface Cut {
  picture: Picture
  creature?: Creature
  forms?: Forms
  left: number
  top: number
}

export async function painted(parts: readonly Part[], studio: Studio, width: number): Promise<Picture> {
  const { height } = studio
  const canvas: Picture = { ...emptyPicture(width, height), alpha: new Float32Array(width * height) }
  const cuts = await Promise.all(parts.map((part) => cutOut(part, studio, width)))
  for (const [index, { kind, feet }] of parts.entries()) {
    const cut = cuts[index]
    if (kind === 'focus') Object.assign(canvas, outOfFocus(canvas, softnessIn(studio)))
    if (!cut) continue
    if (kind === 'body') {
      if (feet !== undefined) stamp(canvas, shadowOf(cut, feet, studio, width), 0, 0)
      cut.picture = lit(cut.picture, studio.lamps, Math.min(studio.width, height) / 100, cut)
    }
    if (kind === 'light') shine(canvas, cut)
    else stamp(canvas, cut.picture, cut.left, cut.top)
  }
  if (canvas.alpha!.every((value) => value > 0.996)) canvas.alpha = undefined
  return canvas
}

/** Sharp is the ground around those who stand on it. */
function softnessIn({ horizon, floor, softness, height }: Studio): (y: number) => number {
  return (y) => {
    const at = y / height
    return (
      softness * (at < floor ? Math.min(1, Math.max(0, (floor - 0.03 - at) / (floor - horizon))) : (at - floor) * 1.5)
    )
  }
}

/** A part as a picture, no larger than what is drawn on it. */
async function cutOut(
  { svg, paint, at, detail = 4 }: Part,
  { defs, height }: Studio,
  width: number,
): Promise<Cut | undefined> {
  if (paint) {
    const picture = await paint()
    const alpha = picture.alpha ?? new Float32Array(picture.red.length).fill(1)
    return { left: 0, top: 0, ...at, picture: { ...picture, alpha } }
  }
  if (!svg) return undefined
  const people = await modelled(svg, Math.min(24, detail * 1.4))
  const shown = (style: string, drawing = people?.colours ?? svg) => {
    const text = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="${width}" height="${height}"><style>${style}</style><defs>${defs}</defs>${drawing}</svg>`
    return sharp(Buffer.from(text), { unlimited: true }).ensureAlpha().raw().toBuffer()
  }
  const [length, other] = lengths.filter((one) => svg.includes(`class="${one} fur"`))
  const [data, facing, black, without, shaved] = await Promise.all([
    shown(''),
    people && shown('', people.facing),
    people && shown('', people.black),
    length && shown('.fur{display:none}'),
    other && shown(`.${length}{display:none}`),
  ])
  const box = boxOf(data, width, height)
  if (!box) return undefined
  const { left, top, wide, tall } = box
  const cutFrom = (pixels: Buffer) => {
    const cut = new Uint8ClampedArray(wide * tall * 4)
    for (let y = 0; y < tall; y++) {
      const from = ((y + top) * width + left) * 4
      cut.set(pixels.subarray(from, from + wide * 4), y * wide * 4)
    }
    return cut
  }
  const cut = cutFrom(data)
  const picture = fromPixels({ width: wide, height: tall, data: cut })
  const where = without && changesBetween(cut, cutFrom(without))
  const creature = length &&
    where && { fur: length, where, hairy: shaved ? changesBetween(cut, cutFrom(shaved)) : where }
  const forms = facing && black && formsIn(cutFrom(facing), cutFrom(black), wide)
  return {
    left,
    top,
    creature,
    forms,
    picture: { ...picture, alpha: picture.alpha ?? new Float32Array(wide * tall).fill(1) },
  }
}

/** The ways in which people face differ from black by just what is seen of them. */
function formsIn(facing: Uint8ClampedArray, black: Uint8ClampedArray, width: number): Forms {
  const [x, y, where] = [0, 1, 2].map(() => new Float32Array(facing.length / 4)) as [Values, Values, Values]
  let sides = 0
  for (let at = 0; at < where.length; at++) {
    const [right, down, seen] = [0, 1, 2].map((part) => facing[at * 4 + part]! - black[at * 4 + part]!)
    if (seen! < 8) continue
    where[at] = seen! / 255
    x[at] = clamp((right! / seen!) * 2 - 1, -1, 1)
    y[at] = clamp((down! / seen!) * 2 - 1, -1, 1)
    if (at % width && where[at - 1]!) sides += x[at]! - x[at - 1]!
  }
  const soft = (values: Values) => blurred(values, width, values.length / width, 0.9)
  // Whoever was drawn mirrored seems hollow.
  return { x: soft(sides < 0 ? x.map((value) => -value) : x), y: soft(y), where }
}

/** Somebody with a dog in his arms has the dog's. */
const lengths: readonly Fur[] = ['long', 'short', 'no']
/** Hair stands out over the edge, and needs room. */
const room = 12

function boxOf(data: Buffer, width: number, height: number) {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0, at = 3; y < height; y++)
    for (let x = 0; x < width; x++, at += 4)
      if (data[at]!) {
        if (x < left) left = x
        if (x > right) right = x
        if (y < top) top = y
        bottom = y
      }
  if (right < 0) return undefined
  ;[left, top] = [Math.max(0, left - room), Math.max(0, top - room)]
  return {
    left,
    top,
    wide: Math.min(width - left, right + room - left),
    tall: Math.min(height - top, bottom + room - top),
  }
}

function changesBetween(one: Uint8ClampedArray, other: Uint8ClampedArray): Values {
  const changes = new Float32Array(one.length / 4)
  for (let at = 0, from = 0; at < changes.length; at++, from += 4)
    for (let part = 0; part < 4; part++) if (Math.abs(one[from + part]! - other[from + part]!) > 6) changes[at] = 1
  return changes
}

/** Light only adds to what is there. */
function shine(bottom: Picture, { picture, left, top }: Cut): void {
  const [planes, others] = [planesOf(bottom), planesOf(picture)]
  for (let y = 0; y < picture.height; y++)
    for (let x = 0; x < picture.width; x++) {
      const from = y * picture.width + x
      const at = (y + top) * bottom.width + x + left
      const share = picture.alpha![from]!
      for (let one = 0; one < 3; one++) planes[one]![at]! += (1 - planes[one]![at]!) * others[one]![from]! * share
    }
}

/** Laid down on the ground away from the light, and up the wall behind it. */
function shadowOf(
  { picture, left, top }: Cut,
  feet: number,
  { height, horizon, wall, lamps }: Studio,
  width: number,
): Picture {
  const step = 4
  const [w, h] = [Math.ceil(width / step), Math.ceil(height / step)]
  const shadow = new Float32Array(w * h)
  const edge = height * (wall ?? horizon)
  const slant = lamps.way[0] * 0.9
  const flat = 0.34
  const tall = feet - top
  for (let row = 0; row < h; row++) {
    const y = row * step
    if (y > feet || (y < edge && wall === undefined)) continue
    const up = y < edge ? (feet - edge) / flat + (edge - y) : (feet - y) / flat
    const fromY = Math.round(feet - up - top)
    if (fromY < 0 || fromY >= picture.height) continue
    const strength = 1 - 0.75 * smoothStep(up, 0, tall)
    for (let column = 0; column < w; column++) {
      const fromX = Math.round(column * step + slant * up - left)
      if (fromX >= 0 && fromX < picture.width)
        shadow[row * w + column] = picture.alpha![fromY * picture.width + fromX]! * strength
    }
  }
  const near = blurred(shadow, w, h, 1.3)
  const far = blurred(shadow, w, h, 5)
  for (let row = 0; row < h; row++) {
    const share = smoothStep(feet - row * step, 0, tall * 0.3)
    for (let at = row * w; at < (row + 1) * w; at++) near[at] = (near[at]! + (far[at]! - near[at]!) * share) * 0.5
  }
  return { ...emptyPicture(width, height, [0.07, 0.07, 0.2]), alpha: stretchedValues(near, w, h, width, height) }
}
