// What a sentence puts into a marked place of a photo: a thing on the photo's own ground, or water.

import { studied } from '@server/generator/faces/study'
import { subjectOf } from '@server/generator/found'
import { actorsOf, measured } from '@server/generator/illustrated/actors'
import { modelled as peopled } from '@server/generator/illustrated/people/model'
import { asked } from '@server/generator/illustrated/sentence'
import { over } from '@server/generator/pixels/blend'
import { brightness, graded, hex, mixed, scaled, tintOf } from '@server/generator/pixels/colour'
import {
  type Colour,
  copyOf,
  mapPlanes,
  openPicture,
  type Picture,
  planesOf,
  type Values,
} from '@server/generator/pixels/picture'
import { noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { blurred } from '@server/generator/pixels/values'
import { without } from '@server/generator/repair/inpaint'
import { skyOf } from '@server/generator/repair/sky'
import { modelled, stoodIn } from '@server/generator/solids/stood'
import type { Edited } from '@server/generator/workshop'
import sharp from 'sharp'
import { clamp, smoothStep } from '@/platform/numbers'

interface Box {
  left: number
  right: number
  top: number
  bottom: number
}

function boxOf(mask: Values, width: number): Box | undefined {
  const box = { left: width, right: -1, top: -1, bottom: -1 }
  for (let at = 0; at < mask.length; at++) {
    if (mask[at]! < 0.5) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    if (box.top < 0) box.top = y
    box.bottom = y
    box.left = Math.min(box.left, x)
    box.right = Math.max(box.right, x)
  }
  return box.right < 0 ? undefined : box
}

/** The light that lies on the photo around a place. */
function lightAround(picture: Picture, mask: Values, { left, right }: Box): Colour {
  const near = blurred(mask, picture.width, picture.height, Math.max(4, (right - left) / 3))
  let total = 1e-6
  const sums = [0, 0, 0]
  for (let at = 0; at < mask.length; at += 3) {
    const share = near[at]! * (1 - mask[at]!)
    total += share
    for (const [index, plane] of planesOf(picture).entries()) sums[index]! += plane[at]! * share
  }
  return sums.map((sum) => sum / total) as unknown as Colour
}

/** The things that the words name, standing where the brush ends; undefined when they name none that can be drawn. */
export async function withThings(
  picture: Picture,
  mask: Values,
  words: string,
  seed: number,
  avoid?: Values,
): Promise<Edited | undefined> {
  const { width, height } = picture
  const wish = asked(words)
  const box = boxOf(mask, width)
  if (!wish.nouns.length || wish.misses || !box) return undefined
  const { actors, missing } = actorsOf({ wish, place: 'meadow', random: randomFrom(seed), lit: false })
  const standing = await Promise.all(actors.map(measured))
  if (!standing.length) return undefined
  // Bare ground stays as it is; what stood there makes room.
  const subject = await subjectOf(picture)
  const marked = mask.reduce((sum, value) => sum + value, 1e-6)
  const taken = subject ? subject.reduce((sum, value, at) => sum + value * mask[at]!, 0) / marked : 0
  const ground = taken > 0.25 ? await without(picture, mask, { avoid }) : picture
  const light = lightAround(ground, mask, box)
  // Models stand side by side; who rides, holds or sleeps is drawn.
  const models = wish.nouns.map(({ name, colour, many, relation }, index) => {
    const subject = many === 1 && (!index || relation === 'and') ? modelled[name] : undefined
    return subject && { subject, colour: colour === undefined ? undefined : hex(colour) }
  })
  if (models.length < 4 && !wish.doing.size && models.every((model) => model !== undefined))
    return { picture: await stoodIn(ground, box, models, light), missing, drawing: true }
  const wide = standing.reduce((sum, { left, right }) => sum + right - left, 0)
  const tall = Math.max(...standing.map(({ top }) => -top))
  const scale = Math.min((box.right - box.left) / wide, (box.bottom - box.top) / tall)
  let x = (box.left + box.right - wide * scale) / 2
  const [bodies, shadows] = [[] as string[], [] as string[]]
  for (const { svg, left, right, feet } of standing) {
    const foot = x - left * scale
    bodies.push(`<g transform="translate(${foot} ${box.bottom}) scale(${scale})">${svg}</g>`)
    const [from, to] = feet.map((side) => foot + side * scale) as [number, number]
    const reach = (to - from) / 2
    shadows.push(
      `<ellipse cx="${(from + to) / 2 + reach * 0.15}" cy="${box.bottom}" rx="${reach * 1.15}" ry="${Math.max(2, reach * 0.16)}"/>`,
    )
    x += (right - left) * scale
  }
  const drawn = async (content: string) => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="${width}" height="${height}">${(await peopled(content, scale))?.colours ?? content}</svg>`
    return openPicture(await sharp(Buffer.from(svg), { unlimited: true }).png().toBuffer())
  }
  const soft = Math.max(1.5, (wide * scale) / 40)
  const shadow = await drawn(
    `<filter id="soft" x="-50%" y="-200%" width="200%" height="500%"><feGaussianBlur stdDeviation="${soft} ${soft / 2}"/></filter><g filter="url(#soft)" opacity=".55">${shadows.join('')}</g>`,
  )
  const thing = await drawn(bodies.join(''))
  const tint = scaled(tintOf(light), 0.5)
  const lit = graded(thing, {
    exposure: clamp(Math.log2((brightness(light) + 0.12) / 0.55), -1.4, 0.15),
    saturation: 0.88,
    tint: 0.35,
    shadows: mixed([0.5, 0.5, 0.5], tint, 0.6),
    lights: mixed([0.5, 0.5, 0.5], tint, 0.4),
  })
  return { picture: over(over(ground, shadow), rounded(lit, box)), missing, drawing: true }
}

/** A flat drawing looks like a sticker on a photo: with light from above and shade below it has a body. */
function rounded(drawing: Picture, { left, right, top, bottom }: Box): Picture {
  const { width, height, alpha } = drawing
  const size = Math.min(right - left, bottom - top)
  const swell = blurred(alpha!, width, height, Math.max(1, size / 9))
  const step = Math.max(1, Math.round(size / 24))
  const light = swell.map((_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const across = swell[y * width + Math.min(width - 1, x + step)]! - swell[y * width + Math.max(0, x - step)]!
    const down = swell[Math.min(height - 1, y + step) * width + x]! - swell[Math.max(0, y - step) * width + x]!
    return 1 + clamp(across * 0.5 + down * 0.9, -0.45, 0.3)
  })
  return mapPlanes(drawing, (plane) => plane.map((value, at) => clamp(value * light[at]!)))
}

/** The row in which the sky ends; undefined where none is seen. */
async function horizonOf(picture: Picture): Promise<number | undefined> {
  const sky = await skyOf(await studied(picture))
  if (!sky) return undefined
  const { width, height } = picture
  for (let y = height - 1; y > 0; y--) {
    let open = 0
    for (let x = 0; x < width; x++) open += sky[y * width + x]!
    if (open > width * 0.2) return y
  }
  return undefined
}

/** Still water in the marked place: it mirrors what lies behind it, and whoever stands there stays. */
export async function withWater(picture: Picture, mask: Values): Promise<Picture> {
  const { width, height } = picture
  const subject = await subjectOf(picture)
  const box = boxOf(mask, width)
  if (!box) return picture
  const horizon = await horizonOf(picture)
  // The far shore is a calm line, whatever the brush did.
  const shore = new Float32Array(width).fill(box.top)
  for (let x = box.left; x <= box.right; x++)
    for (let y = box.top; y <= box.bottom; y++)
      if (mask[y * width + x]! > 0.5) {
        shore[x] = y
        break
      }
  const calm = blurred(shore, width, 1, (box.right - box.left) / 12)
  const noise = noiseFrom(11)
  // No shore is as round as a brush.
  const wide = (box.right - box.left) / 9
  const near = blurred(mask, width, height, wide / 2)
  const shoreline = (x: number, y: number) => {
    const bays = noise((x / wide) * 1.1, (y / wide) * 3.2) * 0.7 + noise((x / wide) * 4, (y / wide) * 9) * 0.3
    return smoothStep(near[y * width + x]! - bays * 0.5, 0.18, 0.24)
  }
  // Far things are mirrored below the horizon, but whoever stands in the water below their own feet.
  const feet = subject ? Math.floor(subject.findLastIndex((value) => value > 0.5) / width) : height
  const isSubject = (at: number) => subject !== null && subject[at]! > 0.3
  const behind = planesOf(picture).map((plane) =>
    Float32Array.from({ length: height }, (_, y) => {
      let [sum, count] = [0, 1e-6]
      for (let at = y * width; at < (y + 1) * width; at++)
        if (!isSubject(at)) [sum, count] = [sum + plane[at]!, count + 1]
      return sum / count
    }),
  )
  const result = copyOf(picture)
  const tall = Math.max(1, box.bottom - box.top)
  const deep: Colour = [0.09, 0.2, 0.26]
  for (let y = box.top; y <= box.bottom; y++)
    for (let x = box.left; x <= box.right; x++) {
      const at = y * width + x
      const share = mask[at]! * shoreline(x, y) * (1 - (subject?.[at] ?? 0))
      if (share < 0.01) continue
      const away = Math.max(0, y - calm[x]!)
      // Waves look flat far away and higher near by.
      const far = away / tall
      const wave = noise((x / width) * (14 + 20 * (1 - far)), (y / (1 + away * 0.12)) * 1.4) - 0.5
      // Below the sky water shows what is far away, and most of it is sky; without one it shows what stands behind it.
      const mirror = horizon && y > horizon ? horizon - (y - horizon) * 0.9 : calm[x]! - away * 0.85
      const from = clamp(Math.round(mirror - wave * tall * 0.16 * (0.25 + far)), 0, height - 1)
      const side = clamp(Math.round(x + wave * width * 0.012), 0, width - 1)
      const source = from * width + side
      const below = clamp(Math.round(2 * feet - y - wave * tall * 0.1), 0, height - 1) * width + side
      const isOwn = horizon !== undefined && y > feet && isSubject(below)
      const own = (horizon ? 0.12 : 0.22) + 0.3 * far
      const gleam = 1 + wave * 0.28
      const edge = 1 - 0.35 * smoothStep(away, tall * 0.03, 0)
      for (const [index, plane] of planesOf(result).entries()) {
        const seen = planesOf(picture)[index]!
        const mirrored =
          0.86 * (isOwn ? seen[below]! : horizon && isSubject(source) ? behind[index]![from]! : seen[source]!)
        const value = clamp((mirrored * (1 - own) + deep[index]! * own) * gleam * edge)
        plane[at]! += (value - plane[at]!) * share
      }
    }
  return result
}
