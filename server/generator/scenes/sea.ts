/*
 * Renders a frame of moving sea by painting the sky first and then replacing the rows from the
 * horizon down with water. Each water row is turned into a distance, a height field is sampled
 * there, and the differences between neighbouring heights give the slopes that steer reflection,
 * sparkle and foam. Nothing is kept between frames: the seed fixes the pattern and `seconds` alone
 * moves it, so frames can be drawn in any order.
 */
import { type Colour, emptyPicture } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import type { Daylight } from '@server/generator/scenes/daylight'
import { paintSky, type View } from '@server/generator/scenes/sky'
import type { Stage } from '@server/generator/scenes/stage'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Open water up to the horizon: every pixel is one slope of a wave that mirrors its own piece of the sky. */
export function seaStage(daylight: Daylight, seed: number): Stage {
  const rough = { clear: 1, cloudy: 1.15, fog: 0.6, rain: 1.5, snow: 1, storm: 2.3 }[daylight.weather]
  return {
    frame: (width, height, seconds) => {
      const view: View = { width, height, focal: Math.max(width, height) * 0.8, horizon: height * 0.5 }
      const picture = emptyPicture(width, height)
      paintSky(picture, view, daylight, seed, seconds)
      const noise = noiseFrom(seed + 1)
      const { focal, horizon } = view
      // Reflections read this copy because the loop overwrites the picture. With an odd height
      // such as 101 the horizon is 50.5, and the lowest mirrored row, 50, is also the first water
      // row.
      const sky = { red: picture.red.slice(), green: picture.green.slice(), blue: picture.blue.slice() }
      const deep: Colour = [daylight.ambient[0] * 0.05, daylight.ambient[1] * 0.24, daylight.ambient[2] * 0.32]
      const sunX = Math.sin(daylight.sunSide)
      const eyeHeight = 4.2
      // Long swell, waves across it, and ripples; far away only the larger ones are still to be seen.
      const surface = (x: number, y: number, far: number) => {
        const swell = Math.sin(y * 0.42 + noise(x * 0.05, y * 0.05) * 5 - seconds * 1.1) * 0.34
        const chop = layered(
          noise,
          x * 0.42 + seconds * 0.35,
          y * 0.62 - seconds * 0.8,
          far < 30 ? 6 : far < 120 ? 4 : 3,
          0.56,
        )
        // Folding the noise around 0.5 turns its middle values into sharp ridges. The sum is at
        // most 1.39 times `rough`.
        return (swell + (1 - Math.abs(chop * 2 - 1)) * 1.05) * rough
      }
      const { red, green, blue } = picture
      const { sun, ambient, haze } = daylight
      // Four extra columns let the last pixel still look four to its right for `slopeX`.
      const here = new Float32Array(width + 4)
      for (let row = Math.floor(horizon); row < height; row++) {
        // The floor of 0.4 keeps the row at the horizon from dividing by zero. At 1000 by 600,
        // distance runs from 6720 in the first row to about 11 in the last.
        const far = (eyeHeight * focal) / Math.max(0.4, row + 0.5 - horizon)
        const step = Math.max(0.05, far * 0.004)
        const pixel = far / focal
        for (let column = 0; column < width + 4; column++)
          here[column] = surface((column - width / 2) * pixel, far, far)
        const calm = 1 / (1 + far * 0.012)
        const down = (row - horizon) / focal
        const hazy = smoothStep(far, 60, 900) * 0.75
        for (let column = 0; column < width; column++) {
          const side = (column - width / 2) / focal
          const high = here[column]!
          const slopeX = ((here[column + 4]! - high) / (pixel * 4)) * 0.34 * calm
          // The third argument stays `far` so that both heights use equally many noise layers;
          // otherwise the change at 30 or 120 would look like a slope.
          const slopeY = ((surface(side * far, far + step, far) - high) / step) * 0.34 * calm
          // Looking along (side, 1, −down) at a surface tilted by the two slopes.
          const length = Math.sqrt((side * side + 1 + down * down) * (slopeX * slopeX + slopeY * slopeY + 1))
          const facing = clamp((side * slopeX + slopeY + down) / length, 0.02, 1)
          const away = (1 - facing) * (1 - facing)
          // Reflection rises from 0.03 looking straight down to about 0.92 at the grazing limit.
          const mirror = 0.03 + 0.97 * away * away * Math.sqrt(1 - facing)
          // The absolute value folds rays that would dip below the horizon back up into the sky.
          const up = Math.abs(down + 2 * slopeY * 0.9) + 0.02
          const fromY = Math.round(clamp(horizon - up * focal, 0, horizon - 1))
          const fromX = Math.round(clamp(column - slopeX * focal * 0.7, 0, width - 1))
          const from = fromY * width + fromX
          const through = clamp(high * 0.42 - 0.1) * calm
          // Dividing by `rough` gives foam the same threshold in all weathers. Ridges alone reach
          // 1.05, so the swell must lift them past 1.07.
          const crest = high / rough
          const foam =
            crest > 1.07
              ? smoothStep(crest + (noise(side * far * 3, far * 3) - 0.5) * 0.3, 1.22, 1.42) *
                calm *
                (rough > 1.1 ? 0.9 : 0.45)
              : 0
          const aside = (side - sunX - slopeX * 0.3) / 0.13
          // Flat water gives 0.3 and no sparkle; the surface must fall away from the viewer by
          // more than about 0.09.
          const glint = smoothStep(-slopeY * 1.3 + 0.3, 0.42, 0.75)
          const sparkle = glint > 0 ? glint * Math.exp(-aside * aside) * (daylight.clouds < 0.6 ? 1.1 : 0.1) : 0
          const body = 1 - mirror
          const r = (deep[0] + through * 0.05) * body + sky.red[from]! * mirror + sun[0] * sparkle
          const g = (deep[1] + through * 0.3 * ambient[1]) * body + sky.green[from]! * mirror + sun[1] * sparkle
          const b = (deep[2] + through * 0.26 * ambient[2]) * body + sky.blue[from]! * mirror + sun[2] * sparkle
          const at = row * width + column
          // Haze is mixed in last so that it also veils distant foam and sparkle.
          red[at] = mix(mix(r, ambient[0] * 0.8 + sun[0] * 0.25, foam), haze[0], hazy)
          green[at] = mix(mix(g, ambient[1] * 0.8 + sun[1] * 0.25, foam), haze[1], hazy)
          blue[at] = mix(mix(b, ambient[2] * 0.8 + sun[2] * 0.25, foam), haze[2], hazy)
        }
      }
      return picture
    },
  }
}
