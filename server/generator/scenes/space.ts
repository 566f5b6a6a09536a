/*
 * Paints a space scene for a seed: gas, stars and, unless it is switched off, a planet. The
 * choices that make up the scene are drawn once, when the stage is built, and the frame function
 * keeps them, so seconds moves things without changing what they are. Within a frame the order
 * counts: the gas overwrites the empty planes, the stars add their light to it, and the planet,
 * its air and its rings are blended in last.
 */
import { hex } from '@server/generator/pixels/colour'
import { type Colour, emptyPicture, planesOf } from '@server/generator/pixels/picture'
import { layered, noiseFrom, pick, randomFrom } from '@server/generator/pixels/random'
import { stretchedValues } from '@server/generator/pixels/values'
import { addGlow } from '@server/generator/scenes/sky'
import type { Stage } from '@server/generator/scenes/stage'
import { clamp, mix, smoothStep } from '@/platform/numbers'

export interface SpaceWishes {
  colour?: Colour
  planet?: boolean
}

/** Three colours for the gas, then land, depth and light of the planet. */
const palettes = [
  ['#7a3fd0', '#e0509a', '#5fb4ff', '#c98a5c', '#5a3550', '#f0d2a8'],
  ['#1f6fd8', '#34c0c8', '#a8e0ff', '#4f9a68', '#1f4f8f', '#dfe8c8'],
  ['#d8503a', '#f09a3c', '#ffd08a', '#a85a3a', '#4a2430', '#eab884'],
  ['#2f9a8a', '#3f5fd0', '#8ff0d8', '#b0a0c8', '#3a3a70', '#f0e0ee'],
  ['#b03f8a', '#4a50d8', '#ff9ac0', '#6f9ab8', '#27486a', '#e6f0f4'],
]

/** Clouds of glowing gas, stars, and mostly a planet in the light of a near sun. */
export function spaceStage(seed: number, { colour, planet = true }: SpaceWishes = {}): Stage {
  // The choices come from one stream, so their order is part of what a seed means: a draw added in
  // between would shift every later choice.
  const random = randomFrom(seed)
  const set = pick(random, palettes).map(hex) as [Colour, Colour, Colour, Colour, Colour, Colour]
  const gas: [Colour, Colour, Colour] = [colour ?? set[0], set[1], set[2]]
  const ground: [Colour, Colour, Colour] = [set[3], set[4], set[5]]
  const place = { x: 0.3 + random() * 0.45, y: 0.38 + random() * 0.3, size: 0.17 + random() * 0.13 }
  const light = random() < 0.5 ? { x: -0.66, y: -0.46, z: 0.59 } : { x: 0.66, y: -0.5, z: 0.56 }
  const [rings, banded, tilt] = [random() < 0.5, random() < 0.5, random() * 0.7 - 0.35]
  return {
    frame: (width, height, seconds) => {
      const picture = emptyPicture(width, height)
      const noise = noiseFrom(seed + 1)
      const unit = Math.max(width, height)
      // The gas is soft: it is painted at a third of the size and spread out.
      const [half, low] = [Math.ceil(width / 3), Math.ceil(height / 3)]
      const glows = [0, 0, 0].map(() => new Float32Array(half * low))
      for (let y = 0; y < low; y++) {
        for (let x = 0; x < half; x++) {
          // Back to full-size pixels and then to shares of the longer side, so the clouds keep
          // their shape at any resolution: pixel 960 of a 1920 wide frame gives u = 1.3 at second
          // 0.
          const [u, v] = [((x * 3) / unit) * 2.6 + seconds * 0.012, ((y * 3) / unit) * 2.6]
          const [bendX, bendY] = [layered(noise, u * 1.3, v * 1.3, 4), layered(noise, u * 1.3 + 9, v * 1.3 + 4, 4)]
          const cloud = layered(noise, u * 1.5 + bendX * 2.4, v * 1.5 + bendY * 2.4, 6, 0.55)
          const veil = layered(noise, u * 0.8 + bendY * 1.7 + 20, v * 0.8 + bendX * 1.7, 5, 0.55)
          const bright = smoothStep(cloud, 0.42, 0.82) ** 1.4
          const second = smoothStep(veil, 0.46, 0.86) ** 1.3
          const dust = smoothStep(layered(noise, u * 2.6 + bendX * 3, v * 2.6 - bendY * 2, 5, 0.55), 0.42, 0.66)
          const core = bright * second * 2.2
          for (let index = 0; index < 3; index++) {
            const glow = gas[0][index]! * bright * 0.85 + gas[1][index]! * second * 0.62 + gas[2][index]! * core
            glows[index]![y * half + x] = [0.012, 0.016, 0.034][index]! + glow * (1 - dust * 0.72)
          }
        }
      }
      for (const [index, plane] of planesOf(picture).entries())
        plane.set(stretchedValues(glows[index]!, half, low, width, height))
      const stars = randomFrom(seed + 2)
      for (let star = 0; star < (width * height) / 1500; star++) {
        const depth = stars()
        // The remainder keeps the sign of its left side, so width is added and the remainder taken
        // again; x then stays within the picture for negative seconds too.
        const x = (((stars() * width + seconds * depth * 9) % width) + width) % width
        // The ninth power leaves most stars faint: a draw of 0.5 gives 0.002, and a draw has to
        // pass about 0.948 to reach the 0.62 that earns the wide second glow.
        const strength = stars() ** 9
        const tone: Colour = stars() < 0.4 ? [0.78, 0.87, 1] : [1, 0.93, 0.83]
        const y = stars() * height
        addGlow(picture, x, y, (unit / 1300) * (0.7 + strength * 2.2), tone, 0.18 + strength * 1.6)
        if (strength > 0.62) addGlow(picture, x, y, unit / 90, tone, 0.2)
      }
      if (!planet) return picture
      const radius = place.size * unit
      const [centreX, centreY] = [place.x * width - seconds * unit * 0.004, place.y * height]
      const [cos, sin] = [Math.cos(tilt), Math.sin(tilt)]
      const planes = [picture.red, picture.green, picture.blue]
      for (let y = 0; y < height; y++) {
        for (let x = 0; x < width; x++) {
          const dx = (x - centreX) / radius
          const dy = (y - centreY) / radius
          const away = Math.sqrt(dx * dx + dy * dy)
          // Distances are in planet radii. At 1.6 the air has faded to less than a ten-thousandth,
          // and the rings end at 2.35, so nothing visible is cut off.
          if (away > (rings ? 2.7 : 1.6)) continue
          const at = y * width + x
          const sunny = clamp(((dx * light.x + dy * light.y) / Math.max(0.2, away)) * 0.5 + 0.55)
          if (away < 1.02) {
            // z is the height of the sphere towards the viewer. Just past the edge the root would
            // be of a negative number, hence the floor of 0; cover fades that narrow band into the
            // sky behind.
            const z = Math.sqrt(Math.max(0, 1 - away * away))
            const [p, q] = [dx * cos + dy * sin, dy * cos - dx * sin]
            // The angle around the planet's axis, with 0.05 radians a second of spin, so one turn
            // takes about 126 seconds.
            const turn = Math.atan2(p, z) + seconds * 0.05
            const bend = layered(noise, turn * 2 + 5, q * 3, 4)
            const pattern = banded
              ? layered(noise, turn * 0.8 + 40, q * 7 + bend * 1.6, 5)
              : layered(noise, turn * 1.9 + bend, q * 1.9 + bend + 30, 7, 0.56)
            const land = smoothStep(pattern, 0.44, 0.56)
            const cap = banded ? 0 : smoothStep(Math.abs(q) + bend * 0.12, 0.78, 0.92)
            const clouds = banded
              ? 0
              : smoothStep(layered(noise, turn * 2.4 + 70 + seconds * 0.02, q * 4 + bend * 2, 6, 0.55), 0.54, 0.74) *
                0.85
            const day = smoothStep(dx * light.x + dy * light.y + z * light.z, -0.12, 0.55)
            const rim = (1 - z) ** 2.6
            const cover = smoothStep(away, 1.005, 0.992)
            for (let index = 0; index < 3; index++) {
              let tone = mix(
                mix(ground[1][index]!, ground[0][index]!, land),
                ground[2][index]!,
                smoothStep(pattern, 0.56, 0.74) * 0.6,
              )
              tone = mix(tone, 0.95, Math.max(cap, clouds))
              const air = gas[2][index]! * rim * (0.1 + day) * 1.1
              const value = tone * (day * 1.08 + 0.012) + air
              planes[index]![at]! += (value - planes[index]![at]!) * cover
            }
          }
          if (away >= 0.99) {
            const air = Math.exp(-(away - 1) * 15) * sunny ** 2 * 0.6
            for (let index = 0; index < 3; index++) planes[index]![at]! += gas[2][index]! * air
          }
          if (rings) {
            // Stretching q by 4.2 turns a flat circle into an ellipse seen nearly edge on, so ring
            // is the distance from the centre within the ring's own plane.
            const [p, q] = [dx * cos + dy * sin, (dy * cos - dx * sin) * 4.2]
            const ring = Math.hypot(p, q)
            // The far half of the ring goes behind the planet.
            if (ring > 1.35 && ring < 2.35 && (q > 0 || away > 1)) {
              // The noise depends on ring alone, so a stripe keeps its tone all the way round;
              // near 1.94 a gap leaves 15 percent of it.
              const stripes =
                layered(noise, ring * 26, 3, 3) *
                smoothStep(ring, 1.35, 1.42) *
                smoothStep(ring, 2.35, 2.2) *
                (Math.abs(ring - 1.94) < 0.035 ? 0.15 : 1)
              const shade = p * light.x < -0.3 && Math.abs(q) < 1.2 ? 0.3 : 1
              for (let index = 0; index < 3; index++) {
                planes[index]![at]! += (ground[2][index]! * 1.05 * shade - planes[index]![at]!) * stripes * 0.85
              }
            }
          }
        }
      }
      return picture
    },
  }
}
