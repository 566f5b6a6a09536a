/*
 * Makes the backgrounds that people and films stand before, each as a Plate of three bytes a
 * pixel. A flat ground is written as SVG from two colours and handed to drawn, while scenery has
 * stageOf choose a stage, takes one frame of it, finishes that and may blur it. plateFrom and
 * pictureFrom carry pixels between the generator's Picture and the Plate. The discs of lights come
 * back as markup alone, for a caller to place in a drawing.
 */
import { fromPixels, interleaved, type Picture } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { cityStage } from '@server/generator/scenes/city'
import { daylightOf, type TimeOfDay, type Weather } from '@server/generator/scenes/daylight'
import { finished } from '@server/generator/scenes/finish'
import type { LandKind } from '@server/generator/scenes/land'
import { landscapeStage } from '@server/generator/scenes/landscape'
import { seaStage } from '@server/generator/scenes/sea'
import { spaceStage } from '@server/generator/scenes/space'
import type { Stage } from '@server/generator/scenes/stage'
import { changedBy, drawn, type Plate } from './plate'

/** The shape that stands behind a person in the second colour. */
export type Form = 'disc' | 'arch' | 'rays' | 'hill' | 'rings' | 'window' | 'plain'

/** A ground of two colours, lighter at the upper left. */
export function ground(
  [light, shade]: readonly [string, string],
  width: number,
  height: number,
  form: Form = 'disc',
): Promise<Plate> {
  // The centre lies a little right of and above the middle, and the shorter side sets the radius.
  // At 1000 by 800 this gives x 560, y 368 and size 352, so a disc reaches from 16 to 720 down and
  // stays inside.
  const [x, y, size] = [width * 0.56, height * 0.46, Math.min(width, height) * 0.44]
  const shapes: Record<Form, string> = {
    plain: '',
    disc: `<circle cx="${x}" cy="${y}" r="${size}" fill="url(#s)" opacity=".7"/>`,
    arch: `<path d="M${x - size} ${height}V${y}a${size} ${size} 0 0 1 ${size * 2} 0V${height}z" fill="url(#s)" opacity=".7"/>`,
    hill: `<ellipse cx="${width * 0.7}" cy="${height}" rx="${width * 0.95}" ry="${height * 0.52}" fill="url(#s)" opacity=".6"/>`,
    rings: [1.15, 0.88, 0.6]
      .map(
        (part, index) =>
          `<circle cx="${x}" cy="${y}" r="${size * part}" fill="${shade}" opacity="${0.22 + index * 0.08}"/>`,
      )
      .join(''),
    window: `<path d="M${width * 0.12} 0L${width * 0.5} 0L${width * 0.95} ${height}L${width * 0.42} ${height}z" fill="#fff" opacity=".16"/><path d="M${width * 0.58} 0L${width * 0.72} 0L${width * 1.2} ${height}L${width * 1.04} ${height}z" fill="#fff" opacity=".12"/>`,
    rays: `<g fill="${shade}" opacity=".5">${Array.from({ length: 14 }, (_, index) => {
      const [a, b] = [(index / 14) * 6.283, ((index + 0.5) / 14) * 6.283]
      const far = width + height
      return `<path d="M${x} ${y}L${x + Math.cos(a) * far} ${y + Math.sin(a) * far}L${x + Math.cos(b) * far} ${y + Math.sin(b) * far}z"/>`
    }).join('')}</g>`,
  }
  // Order matters: the gradient lies lowest, the shape above it, and the white glow from the upper
  // left covers both. The shapes refer to the gradient "s" by its id, so it must stay defined
  // here.
  return drawn(
    width,
    height,
    `<defs><linearGradient id="g" x1=".05" y1="0" x2=".85" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${shade}"/></linearGradient>
    <linearGradient id="s" x1="0" y1="0" x2=".7" y2="1"><stop stop-color="${shade}" stop-opacity=".45"/><stop offset="1" stop-color="${shade}"/></linearGradient>
    <radialGradient id="l" cx=".1" cy=".05" r=".75"><stop stop-color="#fff" stop-opacity=".35"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient></defs>
    <rect width="${width}" height="${height}" fill="url(#g)"/>${shapes[form]}<rect width="${width}" height="${height}" fill="url(#l)"/>`,
  )
}

export type Place = LandKind | 'sea' | 'city' | 'space'

export interface View {
  place: Place
  time?: TimeOfDay
  weather?: Weather
  sun?: number
  seed?: number
}

/**
 * Space returns without the daylight, so time, weather and sun change nothing there. The three
 * comparisons must come before the last line, as they narrow place to a LandKind.
 */
export function stageOf({ place, time = 'day', weather = 'clear', sun = -0.4, seed = 5 }: View): Stage {
  const daylight = daylightOf(time, weather, sun)
  if (place === 'sea') return seaStage(daylight, seed)
  if (place === 'city') return cityStage(daylight, seed)
  if (place === 'space') return spaceStage(seed)
  return landscapeStage(place, daylight, seed)
}

export async function scenery(view: View, width: number, height: number, soft = 0, seconds = 0): Promise<Plate> {
  // The fallback 5 repeats the default of stageOf, so that stage and finish run on the same seed;
  // change both together.
  const picture = finished(await stageOf(view).frame(width, height, seconds), view.seed ?? 5)
  const plate = plateFrom(picture)
  return soft ? changedBy(plate, (image) => image.blur(soft)) : plate
}

/**
 * Buffer.from shares the memory of an ArrayBuffer and takes all of it, so the interleaved array
 * has to fill its buffer exactly.
 */
export const plateFrom = (picture: Picture): Plate => ({
  width: picture.width,
  height: picture.height,
  data: Buffer.from(interleaved(picture, 3).buffer),
})

export function pictureFrom({ width, height, data }: Plate): Picture {
  // Alpha is filled in advance, so the loop copies colours only: the third pixel goes from bytes 6
  // to 8 into 8 to 10, and 11 stays 255.
  const pixels = new Uint8ClampedArray(width * height * 4).fill(255)
  for (let from = 0, to = 0; to < pixels.length; from += 3, to += 4)
    for (let part = 0; part < 3; part++) pixels[to + part] = data[from + part]!
  return fromPixels({ width, height, data: pixels })
}

/** Soft discs of light, as a lens draws far lamps. */
export function lights(width: number, height: number, seed: number, colours: readonly string[], count = 26): string {
  // Each disc draws five numbers in a fixed order: size, x, y, colour, opacity. One more call in
  // between changes the later discs, while a higher count only appends some.
  const random = randomFrom(seed)
  return Array.from({ length: count }, () => {
    const size = width * (0.02 + random() * 0.06)
    return `<circle cx="${(random() * width).toFixed(1)}" cy="${(random() * height * 0.85).toFixed(1)}" r="${size.toFixed(1)}" fill="${colours[Math.floor(random() * colours.length)]}" opacity="${(0.12 + random() * 0.4).toFixed(2)}"/>`
  }).join('')
}
