/*
 * Turns drawings and sharp pipelines into raw pictures of three bytes a pixel, combines them and
 * writes them to disk. Work that sharp does goes in through `raw` and comes back through
 * `plateOf`, which settles the channels; `masked` and `faded` instead calculate on the bytes
 * themselves. Those two walk both pictures by the same index, so the pictures have to be of one
 * size.
 */
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import type { Shot } from '@server/generator/render/picture'
import sharp, { type OverlayOptions, type Sharp } from 'sharp'

/** A finished picture without transparency: three bytes a pixel. */
export interface Plate {
  width: number
  height: number
  /**
   * Rows follow each other without padding, so the length is width × height × 3 and the pixel at
   * x, y starts at (y × width + x) × 3.
   */
  data: Buffer
}

/**
 * Bare pixels have no header, so sharp has to be told their size and channels.
 */
const raw = ({ width, height, data }: Plate) => sharp(data, { raw: { width, height, channels: 3 } })

export async function plateOf(image: Sharp): Promise<Plate> {
  const { data, info } = await image.removeAlpha().toColourspace('srgb').raw().toBuffer({ resolveWithObject: true })
  const { width, height } = info
  if (info.channels === 3) return { width, height, data }
  // A grey picture has one channel; the others are the same.
  const all = Buffer.allocUnsafe(width * height * 3)
  // One grey byte fills the three of its pixel: a 200 at index 2 goes to bytes 6, 7 and 8.
  for (let at = 0; at < data.length; at++) all.fill(data[at]!, at * 3, at * 3 + 3)
  return { width, height, data: all }
}

/**
 * `box` lets shapes keep their own units: with `0 0 96 96` they are stretched to the asked size,
 * even out of proportion.
 */
export const drawn = (width: number, height: number, shapes: string, box = `0 0 ${width} ${height}`): Promise<Plate> =>
  plateOf(sharp(svgOf(width, height, shapes, box)).resize(width, height, { fit: 'fill' }))

const svgOf = (width: number, height: number, shapes: string, box = `0 0 ${width} ${height}`) =>
  Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="${width}" height="${height}" viewBox="${box}" preserveAspectRatio="none">${shapes}</svg>`,
  )

/**
 * The buffer is a view on the memory of the shot, not a copy. Offset and length matter because the
 * array may be a window on a larger one.
 */
export const layerOf = ({ width, height, data }: Shot, left = 0, top = 0): OverlayOptions => ({
  input: Buffer.from(data.buffer, data.byteOffset, data.length),
  raw: { width, height, channels: 4 },
  left,
  top,
})

/** Layers on a ground, in order; texts are drawings of the same size. */
export async function stacked(ground: Plate, layers: readonly (OverlayOptions | Shot | string)[]): Promise<Plate> {
  const { width, height } = ground
  return plateOf(
    raw(ground).composite(
      layers.map((layer) =>
        typeof layer === 'string' ? { input: svgOf(width, height, layer) } : 'data' in layer ? layerOf(layer) : layer,
      ),
    ),
  )
}

/** What a mask shows of `over`, on `under`; the mask is drawn in white. */
export async function masked(under: Plate, over: Plate, mask: string): Promise<Plate> {
  const { width, height } = under
  // The black ground makes whatever the mask leaves undrawn count as 0. Black, white and grey are
  // equal in every channel, so the first is enough.
  const cover = await sharp(svgOf(width, height, `<rect width="${width}" height="${height}"/>${mask}`))
    .resize(width, height)
    .removeAlpha()
    .extractChannel(0)
    .raw()
    .toBuffer()
  const data = Buffer.allocUnsafe(under.data.length)
  for (let at = 0, pixel = 0; at < data.length; at += 3, pixel++) {
    // Soft edges give shares in between: with a cover of 51 the share is 0.2, and 100 under 200
    // becomes 120.
    const share = cover[pixel]! / 255
    for (let channel = 0; channel < 3; channel++)
      data[at + channel] = under.data[at + channel]! + (over.data[at + channel]! - under.data[at + channel]!) * share
  }
  return { width, height, data }
}

/** `share` of 1 shows only the second picture. */
export function faded(one: Plate, other: Plate, share: number): Plate {
  // At either end the given plate itself comes back, not a copy, so writing into the result would
  // change the input.
  if (share <= 0) return one
  if (share >= 1) return other
  const data = Buffer.allocUnsafe(one.data.length)
  for (let at = 0; at < data.length; at++) data[at] = one.data[at]! + (other.data[at]! - one.data[at]!) * share
  return { ...one, data }
}

export const changedBy = (plate: Plate, work: (image: Sharp) => Sharp): Promise<Plate> => plateOf(work(raw(plate)))

/** Written as the path says: .webp, .jpg or .png. */
export async function save(plate: Plate, path: string, quality = 80): Promise<void> {
  mkdirSync(dirname(path), { recursive: true })
  const image = raw(plate)
  // `quality` counts for .webp and for JPEG, which also takes every other ending; .png has fixed
  // settings.
  if (path.endsWith('.webp')) await image.webp({ quality, effort: 6 }).toFile(path)
  else if (path.endsWith('.png')) await image.png({ palette: true, quality: 92, effort: 9, dither: 0.6 }).toFile(path)
  else await image.jpeg({ quality, mozjpeg: true }).toFile(path)
}
