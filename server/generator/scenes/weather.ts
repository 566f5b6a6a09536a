/*
 * Lays weather over a finished picture and hands back a copy, except for clear and cloudy, where
 * the same picture comes back. Snow and rain restart their random stream from the seed in each
 * call, so flakes and drops keep their identity between frames and seconds alone moves them. A
 * storm is lightning followed by the same rain, and each piece of the lightning is laid down as a
 * row of small glows.
 */
import { copyOf, type Picture, planesOf } from '@server/generator/pixels/picture'
import { layered, noiseFrom, randomFrom } from '@server/generator/pixels/random'
import { stretchedValues } from '@server/generator/pixels/values'
import type { Weather } from '@server/generator/scenes/daylight'
import { addGlow } from '@server/generator/scenes/sky'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Rain, snow, fog or lightning in front of a picture; `seconds` moves what falls. */
export function withWeather(picture: Picture, weather: Weather, seed: number, seconds: number): Picture {
  if (weather === 'clear' || weather === 'cloudy') return picture
  const { width, height } = picture
  const result = copyOf(picture)
  const random = randomFrom(seed)
  const unit = Math.max(width, height) / 1000
  const planes = planesOf(result)
  if (weather === 'snow') {
    for (let flake = 0; flake < 1200; flake++) {
      const near = random() ** 3
      const fall = (60 + near * 260) * unit
      const sway = Math.sin(seconds * (0.8 + random()) + random() * 6) * 14 * unit * (0.4 + near)
      // A flake wraps over the height plus 80 and is drawn 40 higher, so its centre enters and
      // leaves outside the picture instead of popping up within it.
      const [x, y] = [random() * width + sway, (random() * (height + 80) + seconds * fall) % (height + 80)]
      // A few fall right before the lens, large and out of focus.
      const isClose = flake % 24 === 0
      const size = isClose ? 3 + near * 5 : 0.9 + near * 2.4
      addGlow(result, x, y - 40, size * unit, [0.97, 0.98, 1], isClose ? 0.5 : 0.9 - near * 0.4)
    }
  } else if (weather === 'rain' || weather === 'storm') {
    if (weather === 'storm') strike(result, seed, seconds)
    for (let drop = 0; drop < 1300; drop++) {
      const near = random() ** 2
      const long = (14 + near * 46) * unit
      const x = random() * (width + 200 * unit)
      // Wrapping at the height plus the drop's own length lets the streak, which reaches upward
      // from y, leave the bottom before it starts again at the top.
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
    const [w, h] = [Math.ceil(width / 4), Math.ceil(height / 4)]
    const banks = new Float32Array(w * h)
    for (let y = 0; y < h; y++) {
      for (let x = 0; x < w; x++) {
        const bank = layered(noise, x / (110 * unit) + seconds * 0.08, y / (60 * unit), 3)
        // What is far away lies higher up in a picture, and in more fog.
        banks[y * w + x] = mix(0.5, 0.12, smoothStep(y / h, 0.42, 1)) * (0.75 + 0.5 * smoothStep(bank, 0.25, 0.8))
      }
    }
    // The fog was worked out at a quarter of the size. Its cover lies between 0.375 and 0.625 at
    // the top and between about 0.09 and 0.15 near the bottom.
    const cover = stretchedValues(banks, w, h, width, height)
    for (const plane of planes) for (let at = 0; at < plane.length; at++) plane[at]! += (0.82 - plane[at]!) * cover[at]!
  }
  return result
}

/** Every few seconds a flash of lightning, which lights the clouds for a moment longer than it stands. */
function strike(picture: Picture, seed: number, seconds: number): void {
  // count numbers the flash and since is its age: at 5 seconds they are 2 and 0.4, which leaves a
  // strength of about 0.06. After half a second it falls below 0.03 and the picture is left alone.
  const [count, since] = [Math.floor(seconds / 2.3), seconds % 2.3]
  const strength = Math.exp(-since * 7)
  if (strength < 0.03) return
  const { width, height } = picture
  // Seeding by flash keeps the bolt's shape steady while it fades, and gives the next flash
  // another one.
  const random = randomFrom(seed + count * 31)
  const unit = Math.max(width, height)
  let [x, y] = [width * (0.2 + random() * 0.6), 0]
  addGlow(picture, x, height * 0.12, unit * 0.3, [0.62, 0.7, 1], strength * 0.5)
  const ground = height * 0.48
  let drift = 0
  while (y < ground) {
    // It goes on in short straight pieces, and thin branches leave it.
    drift = drift * 0.4 + (random() - 0.5) * unit * 0.045
    const long = unit * (0.012 + random() * 0.02)
    bolt(picture, x, y, x + drift, y + long, unit * 0.0016, strength)
    if (random() < 0.16) {
      let [branchX, branchY] = [x, y]
      for (let piece = 0; piece < 5; piece++) {
        const [nextX, nextY] = [branchX + (drift + (random() - 0.3) * unit * 0.03) * 0.8, branchY + long * 0.8]
        bolt(picture, branchX, branchY, nextX, nextY, unit * 0.0008, strength * (0.7 - piece * 0.12))
        branchX = nextX
        branchY = nextY
      }
    }
    x += drift
    y += long
  }
}

function bolt(
  picture: Picture,
  x: number,
  y: number,
  toX: number,
  toY: number,
  radius: number,
  strength: number,
): void {
  // Glows lie at most one radius apart, so the line has no gaps. The end point is left out; where
  // a further piece follows, it begins there.
  const steps = Math.ceil(Math.hypot(toX - x, toY - y) / radius)
  for (let step = 0; step < steps; step++) {
    const [atX, atY] = [x + ((toX - x) * step) / steps, y + ((toY - y) * step) / steps]
    addGlow(picture, atX, atY, radius, [0.9, 0.94, 1], strength)
    if (step % 4 === 0) addGlow(picture, atX, atY, radius * 9, [0.5, 0.6, 1], strength * 0.1)
  }
}
