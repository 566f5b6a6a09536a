/*
 * Paints moving folds of colour that look like lit cloth. The seed and the colours settle the
 * palette and the shape of the folds once; after that a frame depends on nothing but its size and
 * its seconds. It first works out two maps at half size, the height of the folds and their shade.
 * Both are stretched to full size, where the slope of the heights gives the light and the shade
 * picks a place in the palette.
 */
import { fromHsl, hex, mixed } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture } from '@server/generator/pixels/picture'
import { layered, noiseFrom, pick, randomFrom } from '@server/generator/pixels/random'
import { blurred, stretchedValues } from '@server/generator/pixels/values'
import type { Stage } from '@server/generator/scenes/stage'
import { clamp, smoothStep } from '@/platform/numbers'

const palettes = [
  ['#12102e', '#4a2f8f', '#d84f8a', '#ffb37a', '#fff0d0'],
  ['#06202e', '#0f5f74', '#2fb0a0', '#f0d88a', '#fff8e4'],
  ['#1c0f14', '#8a2433', '#e0643c', '#f6b85c', '#fdeed0'],
  ['#0c1430', '#2450a8', '#5fa8e8', '#f0a8c0', '#fff0f2'],
  ['#101c16', '#2c6048', '#90b060', '#f0dc9a', '#fffbea'],
]

/** Folds of silk-like colour: noise bent by noise, lit from the upper left. */
export function abstractStage(seed: number, colours: Colour[]): Stage {
  const random = randomFrom(seed)
  const hue = random()
  const palette =
    colours.length > 1
      ? colours
      : colours.length === 1
        ? [
            mixed(colours[0]!, [0.02, 0.02, 0.06], 0.75),
            colours[0]!,
            mixed(colours[0]!, [1, 1, 1], 0.6),
            mixed(colours[0]!, fromHsl(hue, 0.8, 0.5), 0.5),
          ]
        : pick(random, palettes).map(hex)
  const [stretch, folds, turn] = [0.7 + random() * 0.8, 3 + random() * 4, random() * 3]
  return {
    frame: (width, height, seconds) => {
      const noise = noiseFrom(seed)
      const picture = emptyPicture(width, height)
      const unit = Math.max(width, height)
      // The folds are soft: half the size is enough for their shape, light is added at full size.
      const [w, h] = [Math.ceil(width / 2), Math.ceil(height / 2)]
      const [folded, shades] = [new Float32Array(w * h), new Float32Array(w * h)]
      const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
      for (let y = 0; y < h; y++) {
        for (let x = 0; x < w; x++) {
          // x and y count in half size while unit is the longer side at full size, so the longer
          // side spans 2.2 units of noise at any size, and a small picture shows the same folds as
          // a large one.
          const [a, b] = [(x / unit) * 4.4, (y / unit) * 4.4]
          const [u, v] = [(a * cos - b * sin) * stretch, a * sin + b * cos]
          const p = layered(noise, u + seconds * 0.05, v, 3, 0.4)
          const q = layered(noise, u + 5.2, v + 1.3 - seconds * 0.04, 3, 0.4)
          const fold = layered(noise, u + p * folds, v + q * folds, 3, 0.38)
          folded[y * w + x] = fold
          shades[y * w + x] = clamp(fold * 1.5 - 0.25 + (p - q) * 0.9)
        }
      }
      const relief = blurred(stretchedValues(folded, w, h, width, height), width, height, 1.2)
      const tone = stretchedValues(shades, w, h, width, height)
      for (let y = 0; y < height; y++) {
        for (let x = 0; x < width; x++) {
          const at = y * width + x
          const slopeX = (relief[x ? at - 1 : at]! - relief[x < width - 1 ? at + 1 : at]!) * unit
          const slopeY = (relief[y ? at - width : at]! - relief[y < height - 1 ? at + width : at]!) * unit
          // The 81 is 9 squared, the part of the surface normal that faces the viewer. A flat spot
          // has no slope and gets 5.4 / 9 = 0.6 of the light; a smaller number than 9 would make
          // the same folds look steeper.
          const length = Math.sqrt(slopeX * slopeX + slopeY * slopeY + 81)
          const light = clamp((-slopeX * 0.5 - slopeY * 0.62 + 9 * 0.6) / length)
          const gloss = smoothStep(light, 0.9, 1) * 0.5
          const place = tone[at]! * (palette.length - 1)
          // A tone of 1 would otherwise point past the last pair: with five colours place is 4,
          // index stays 3 and the share of the upper colour becomes 1.
          const index = Math.min(palette.length - 2, Math.floor(place))
          const colour = mixed(palette[index]!, palette[index + 1]!, place - index)
          picture.red[at] = colour[0] * (0.3 + light * 0.95) + gloss
          picture.green[at] = colour[1] * (0.3 + light * 0.95) + gloss
          picture.blue[at] = colour[2] * (0.3 + light * 0.95) + gloss
        }
      }
      return picture
    },
  }
}
