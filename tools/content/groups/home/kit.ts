import sharp from 'sharp'
import { loop } from '../../film'
import { photographed } from '../../filmed'
import type { Model } from '../../people'
import { changedBy, drawn, masked, type Plate, stacked } from '../../plate'
import type { Task } from '../../task'

export const tall = { width: 360, height: 440 }
export const slim = { width: 360, height: 540 }
export const wide = { width: 540, height: 304 }

export interface Size {
  width: number
  height: number
}
/** The picture of a clip when so much of it has passed. */
export type Moment = (share: number) => Promise<Plate> | Plate

const videos = 'assets/home/videos/'
export const clip = (
  name: string,
  seconds: number,
  prepare: () => Promise<Moment>,
  poster = 0.5,
  quality?: number,
): Task => ({
  path: `${videos}${name}.mp4`,
  make: async (path) => {
    const frame = await prepare()
    await loop(path, { seconds, poster, quality }, async (share) => frame(share))
  },
})

/** What a banner is about stands at its right, and its words at the left. */
const shown = { width: 316, height: wide.height }
const left = wide.width - shown.width

/** A picture at the right, whose left border goes on behind the words. */
async function banner(picture: Plate): Promise<Plate> {
  const border = { left: 0, top: 0, width: 24, height: picture.height }
  const colours = await changedBy(picture, (image) => image.extract(border).resize(1, 6, { fit: 'fill' }))
  const back = await changedBy(colours, (image) => image.resize(wide.width, wide.height, { fit: 'fill' }))
  const edge = `<linearGradient id="e"><stop stop-color="#000"/><stop offset=".3" stop-color="#fff"/></linearGradient><rect x="${left}" width="${shown.width}" height="${shown.height}" fill="url(#e)"/>`
  return masked(back, await stacked(back, [layerAt(picture, left)]), edge)
}

/** The same twice: in a tall tile, and behind the words of a banner. */
export function featured(
  [portrait, landscape]: readonly [string, string],
  seconds: number,
  prepare: (size: Size) => Promise<Moment>,
  poster?: number,
  quality?: number,
): Task[] {
  return [
    clip(portrait, seconds, () => prepare(slim), poster, quality),
    clip(
      landscape,
      seconds,
      async () => {
        const moment = await prepare(shown)
        return async (share) => banner(await moment(share))
      },
      poster,
      quality,
    ),
  ]
}

export const layerAt = ({ width, height, data }: Plate, left = 0, top = 0) => ({
  input: data,
  raw: { width, height, channels: 3 as const },
  left,
  top,
})

/** Somebody's photo in a white ring, as a drawing that can lie anywhere. */
export async function badgeOf(who: Model, radius: number): Promise<(x: number, y: number) => string> {
  const side = radius * 2
  const { data } = await photographed({ who, face: 0.5, y: 0.46 }, { width: side, height: side })
  const png = await sharp(data, { raw: { width: side, height: side, channels: 3 } })
    .png()
    .toBuffer()
  return (x, y) =>
    `<clipPath id="${who}"><circle cx="${x}" cy="${y}" r="${radius}"/></clipPath><circle cx="${x}" cy="${y}" r="${radius * 1.07}" fill="#fff"/><image href="data:image/png;base64,${png.toString('base64')}" x="${x - radius}" y="${y - radius}" width="${side}" height="${side}" clip-path="url(#${who})"/>`
}

/** An old print: brown, pale, and folded in four. */
export async function aged(photo: Plate): Promise<Plate> {
  const { width: w, height: h } = photo
  const grey = await changedBy(photo, (image) => image.greyscale().linear(0.74, 40).blur(0.8))
  const folds = `M${w * 0.66} 0L${w * 0.64} ${h * 0.35}L${w * 0.67} ${h * 0.7}L${w * 0.65} ${h}M0 ${h * 0.65}L${w * 0.45} ${h * 0.67}L${w} ${h * 0.64}`
  return stacked(await changedBy(grey, (image) => image.tint('#c9a878')), [
    `<path d="${folds}" fill="none" stroke="#f6ead2" stroke-width="${w / 320}" opacity=".9"/>`,
  ])
}

/** A photo as an old phone or a chat leaves it: of so few pixels in its width. */
export const shrunk = (photo: Plate, width: number): Promise<Plate> => changedBy(photo, (image) => image.resize(width))

/** What stands for nothing in a picture that is partly clear. */
export const chequered = ({ width, height }: Size): Promise<Plate> =>
  drawn(
    width,
    height,
    '<defs><pattern id="p" width="24" height="24" patternUnits="userSpaceOnUse"><rect width="24" height="24" fill="#f4f4f6"/><path d="M0 0h12v12H0zM12 12h12v12H12z" fill="#d8dae2"/></pattern></defs><rect width="100%" height="100%" fill="url(#p)"/>',
  )
