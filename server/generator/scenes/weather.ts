import { copyOf, type Picture, planesOf } from '@server/generator/pixels/picture'
import { layered, noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { clamp, mix, smooth } from '@server/generator/pixels/values'
import type { Weather } from '@server/generator/scenes/daylight'
import { addGlow } from '@server/generator/scenes/sky'

/** Rain, snow, fog or lightning in front of a picture; `seconds` moves what falls. */
export function withWeather(picture: Picture, weather: Weather, seed: number, seconds: number): Picture {
  const { width, height } = picture
  const result = copyOf(picture)
  const random = randomFrom(seed)
  const unit = Math.max(width, height) / 1000
  const planes = planesOf(result)
  if (weather === 'snow') {
    for (let flake = 0; flake < 900; flake++) {
      const near = random() ** 3
      const fall = (60 + near * 260) * unit
      const sway = Math.sin(seconds * (0.8 + random()) + random() * 6) * 14 * unit * (0.4 + near)
      const [x, y] = [random() * width + sway, (random() * (height + 80) + seconds * fall) % (height + 80)]
      addGlow(result, x, y - 40, (0.8 + near * 6) * unit, [0.97, 0.98, 1], 0.9 - near * 0.55)
    }
  } else if (weather === 'rain' || weather === 'storm') {
    for (let drop = 0; drop < 1300; drop++) {
      const near = random() ** 2
      const long = (14 + near * 46) * unit
      const x = random() * (width + 200 * unit)
      const y = (random() * height + seconds * (900 + near * 900) * unit) % (height + long)
      for (let step = 0; step < long; step++) {
        const [column, row] = [Math.round(x - step * 0.16), Math.round(y - step)]
        if (column < 0 || row < 0 || column >= width || row >= height) continue
        const at = row * width + column
        const light = (0.1 + near * 0.2) * Math.sin((step / long) * Math.PI)
        for (const plane of planes) plane[at] = clamp(plane[at]! + light)
      }
    }
    for (const plane of planes) for (let at = 0; at < plane.length; at++) plane[at] = clamp(mix(plane[at]!, 0.42, 0.1))
  } else if (weather === 'fog') {
    const noise = noiseFrom(seed)
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const bank = layered(noise, x / (260 * unit) + seconds * 0.12, y / (120 * unit), 4)
        const cover = smooth(0.3, 0.75, bank) * 0.55 + 0.14 + (y / height) * 0.12
        for (const plane of planes) plane[y * width + x] = mix(plane[y * width + x]!, 0.82, cover)
      }
    }
  }
  return result
}
