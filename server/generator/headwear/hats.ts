// Hats for heads in photos: as wide as the hair that they press down, and of real cloth.

import { graduationCap, headgear } from '@server/generator/characters/costumes/headgear'
import type { HeadFit, Ring } from '@server/generator/headwear/headFit'
import type { Surroundings } from '@server/generator/headwear/materials'
import { helmet, toque } from '@server/generator/headwear/roleHats'
import { dome, tint, wall } from '@server/generator/headwear/walls'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { hex, type Light, scaled } from '@server/generator/render/colour'
import { type Mesh, moved, type Surface, sheet } from '@server/generator/render/mesh'
import { minus, plus, posed, times, type Vec } from '@server/generator/render/vector'
import { clamp, smoothStep } from '@/platform/numbers'

const noise = noiseFrom(31)

/** Felt has a nap: fine and uneven, and no shine. */
const felt = (colour: Light): Surface => ({
  paint(spot) {
    const [x, y] = [(spot.x + spot.z) * 14, spot.y * 14]
    const fine = noise(x, y) - 0.5
    spot.nx += fine * 0.3
    spot.ny += (noise(x + 90, y) - 0.5) * 0.3
    tint(spot, colour, 1 + fine * 0.2 + (noise((spot.x + spot.z) * 0.7, spot.y * 0.7) - 0.5) * 0.3)
    spot.soft = 0.2
  },
})

const leather = (colour: Light): Surface => ({
  paint(spot) {
    spot.ny += (noise(spot.x * 5 + spot.z * 5, spot.y * 5) - 0.5) * 0.12
    tint(spot, colour, 0.9 + noise(spot.x * 3, spot.y * 8) * 0.25)
    spot.gloss = 0.07
    spot.tight = 18
  },
})

/** Rows of stitches, each of two strands that lean against each other. */
const knitted = (colour: Light, columns: number, rows: number): Surface => ({
  paint(spot) {
    const across = (spot.u * columns) % 1
    const aside = across - 0.5
    const along = (spot.v * rows + Math.abs(aside) * 0.9) % 1
    const round = Math.sin(Math.PI * Math.min(1, Math.abs(aside) * 2)) ** 0.6
    const loop = 0.5 + 0.5 * Math.cos((along - 0.5) * 2 * Math.PI)
    const fuzz = noise(spot.u * columns * 6, spot.v * rows * 6) - 0.5
    spot.nx += aside * 0.9 + fuzz * 0.3
    spot.ny += (0.5 - along) * 0.7
    tint(spot, colour, 0.5 + 0.42 * round + 0.28 * loop + fuzz * 0.25)
    spot.soft = 0.4
  },
})

/** Fur and pompoms are tufts; their own depth makes their shade. */
const fleece = (colour: Light): Surface => ({
  paint(spot) {
    const fine = noise(spot.x * 11 + spot.z * 5, spot.y * 11) - 0.5
    spot.nx += fine * 0.5
    spot.ny += (noise(spot.x * 11 + 70, spot.y * 11 + spot.z * 5) - 0.5) * 0.5
    tint(spot, colour, 0.94 + fine * 0.16)
    spot.soft = 0.8
  },
})

/** How far tufts stand out at a place. */
const tuft = (x: number, y: number, z: number): number =>
  0.55 * (layered(noise, x * 2.1 + z * 1.3, y * 2.1 - z * 0.9, 3, 0.7) - 0.5)

export function pompom(place: Vec, size: number, colour: Light): Mesh {
  return sheet(
    90,
    60,
    (u, v) => {
      const [turn, tilt] = [u * 2 * Math.PI, v * Math.PI]
      const way: Vec = [Math.sin(tilt) * Math.sin(turn), Math.cos(tilt), Math.sin(tilt) * Math.cos(turn)]
      return plus(place, times(way, size + 1.3 * tuft(way[0] * size, way[1] * size, way[2] * size)))
    },
    fleece(colour),
    true,
  )
}

function beanie(ring: Ring, high: number, colour: Light): Mesh[] {
  const wool = scaled(colour, 1.05)
  return [
    wall(ring, [120, 40], (v) => [dome(ring, v, 2.1), 1.5 + v * (high + 1.4)], knitted(wool, 92, 24)),
    // The turned-up edge, in ribs.
    wall(
      ring,
      [240, 24],
      (v, turn) => [0.2 + 0.55 * Math.sin(v * Math.PI) ** 0.5 + 0.09 * Math.sin(turn * 62), v * 3.6],
      knitted(wool, 62, 9),
    ),
    pompom(ring.at(0, -ring.wide * 1.05, high + 4.2), 2, hex('#f1ece2')),
  ]
}

function santa(ring: Ring, high: number, room: number, colour: Light): Mesh[] {
  const white = hex('#f4f1ea')
  const cloth = felt(colour)
  // Where the photo ends above the head, the tip hangs down beside it.
  const tall = clamp(room - 3.5, 3.5, high + 2)
  const hangs = 5 + (high + 2 - tall) * 0.7
  const lean = (share: number): Vec => [
    11.5 * smoothStep(share, 0.3, 1.05) ** 1.2,
    2.2 + tall * Math.sin(Math.min(1.95, share * 2.25)) - hangs * smoothStep(share, 0.72, 1),
    -1.5 * share,
  ]
  const seat = ring.at(0, 0, 0)
  return [
    sheet(
      120,
      60,
      (u, v) => {
        const turn = (u - 0.5) * 2 * Math.PI
        const size = Math.max(0.06, (1 - v) ** 0.75)
        const fold = 1 + 0.07 * v * Math.sin(turn * 5 + v * 7) + 0.05 * (noise(u * 9, v * 5) - 0.5)
        const [x, y, z] = ring.at(turn, 0.3, 0)
        const middle = [ring.middle, seat[1], -4] as const
        const [dx, dy, dz] = lean(v)
        return [middle[0] + (x - middle[0]) * size * fold + dx, y + dy, middle[2] + (z - middle[2]) * size * fold + dz]
      },
      cloth,
      true,
    ),
    sheet(
      260,
      44,
      (u, v) => {
        const turn = (u - 0.5) * 2 * Math.PI
        const round = v * 2 * Math.PI
        const place = ring.at(turn, 0.75 + Math.cos(round) * 1.05, 1.3 + Math.sin(round) * 1.65)
        const more = tuft(...place) * 1.3
        return ring.at(turn, 0.75 + Math.cos(round) * (1.05 + more), 1.3 + Math.sin(round) * (1.65 + more))
      },
      fleece(white),
      true,
    ),
    pompom(plus([ring.middle, seat[1], -4], plus(lean(1), [0.6, -0.9, 0])), 1.9, white),
  ]
}

interface Brim {
  tall: number
  /** How far the brim reaches, and how much it turns up at the sides. */
  wide: number
  curl: number
  /** How much narrower the crown is on top, and its dent. */
  narrow: number
  dent: number
  /** How round its upper edge is. */
  round: number
}

function brimmed(ring: Ring, form: Brim, cloth: (colour: Light) => Surface, colour: Light, band: Surface): Mesh[] {
  const { tall, wide, curl, narrow, dent, round } = form
  const crownAt = (share: number, turn: number): readonly [number, number] => {
    const tilt = share * (Math.PI / 2)
    const [out, rise] = [Math.cos(tilt) ** round, Math.sin(tilt) ** 0.85]
    // Two fingers pinch it in front.
    const pinched = dent * 0.55 * smoothStep(Math.cos(turn), 0.35, 0.8) * Math.abs(Math.sin(turn * 1.6)) * rise
    const slim = 1 - narrow * rise
    const right = Math.sin(turn) * out * slim * ring.wide
    const hollow = dent * Math.exp(-((right / 2.3) ** 2)) * smoothStep(rise, 0.75, 1)
    return [ring.wide * (out * slim - 1) + 0.35 * out - pinched, tall * rise - hollow]
  }
  const brimAt = (share: number, turn: number, above: number): readonly [number, number] => {
    const aside = Math.sin(turn) ** 2
    return [share * wide * (1 - 0.12 * aside), above + share ** 2 * (curl * aside - 0.9 * (1 - aside))]
  }
  const edge = 0.16
  return [
    wall(ring, [140, 60], crownAt, cloth(colour)),
    wall(ring, [140, 6], (v, turn) => [crownAt(v * 0.16, turn)[0] + 0.16, v * 1.9 + 0.15], band),
    wall(ring, [140, 16], (v, turn) => brimAt(v, turn, edge), cloth(colour)),
    wall(ring, [140, 16], (v, turn) => brimAt(v, turn, -edge), cloth(scaled(colour, 0.75))),
    wall(
      ring,
      [140, 6],
      (v, turn) => {
        const [out, up] = brimAt(1, turn, 0)
        return [out + edge * Math.sin(v * Math.PI), up - edge * Math.cos(v * Math.PI)]
      },
      cloth(scaled(colour, 1.1)),
    ),
  ]
}

/** Straw is plaited in a spiral. */
const straw = (colour: Light): Surface => ({
  paint(spot) {
    const away = Math.hypot(spot.x, spot.z + 4)
    const row = (away + spot.y) * 2.4
    const way = Math.atan2(spot.x, spot.z + 4) * away * 3.2 + Math.floor(row) * 0.5
    const strand = Math.abs((row % 1) - 0.5)
    const plait = Math.abs((way % 1) - 0.5)
    spot.ny += (strand - 0.25) * 0.8
    spot.nx += (plait - 0.25) * 0.6
    tint(spot, colour, 0.72 + 0.5 * (0.5 - strand) + 0.3 * plait + (noise(way, row) - 0.5) * 0.3)
    spot.soft = 0.3
  },
})

function cap(ring: Ring, high: number, colour: Light): Mesh[] {
  const cloth: Surface = {
    paint(spot) {
      felt(colour).paint(spot)
      // Six panels are sewn together.
      const seam = Math.abs(((spot.u * 6 + 0.5) % 1) - 0.5)
      const dark = 1 - 0.35 * smoothStep(seam, 0.022, 0.008)
      spot.nx += smoothStep(seam, 0.05, 0) * 0.2
      tint(spot, [spot.red, spot.green, spot.blue], dark)
    },
  }
  const visor = (above: number, surface: Surface) =>
    sheet(
      60,
      16,
      (u, v) => {
        const turn = (u - 0.5) * 2.1
        const reach = v * 6.6 * Math.cos((u - 0.5) * Math.PI) ** 0.45
        const [x, y, z] = ring.at(turn, 0.45, 0.25)
        return [x, y + above - 0.032 * x * x * v - reach * 0.14, z + reach]
      },
      surface,
    )
  return [
    wall(ring, [120, 40], (v) => [dome(ring, v, 2), v * (high + 1.5)], cloth),
    visor(0.12, felt(scaled(colour, 0.95))),
    visor(-0.12, felt(scaled(colour, 0.55))),
  ]
}

/** Those that the costumes have, for the drawn heads. */
async function ofCostume(name: 'wizard' | 'graduate' | 'pirate', colour: Light, fit: HeadFit, ring: Ring) {
  const head = await (name === 'graduate' ? graduationCap(colour, hex('#f3ede2')) : headgear[name](colour))
  const size = clamp(ring.wide / 8, 0.9, 1.18)
  const seat: Vec = [0, 8, -4]
  const nap = felt([1, 1, 1])
  const napped = (surface: Surface): Surface => ({
    ...surface,
    paint(spot) {
      surface.paint(spot)
      const { red, green, blue } = spot
      nap.paint(spot)
      tint(spot, [red, green, blue], spot.red)
    },
  })
  const lift: Vec = [ring.middle, clamp((fit.top - 13.6) * 0.15, 0, 0.6) - (name === 'pirate' ? 1.6 : 0), 0]
  // Its brim is seen from above.
  const { to } = posed({ yaw: 0, pitch: name === 'wizard' ? -5 : 0, roll: 0 }, seat, lift)
  return head.map((mesh) => ({
    ...moved(mesh, (place) => to(plus(times(minus(place, seat), size), seat)), true),
    surface: napped(mesh.surface),
  }))
}

const usual = {
  viking: '#8e959e',
  chef: '#e4e1da',
  beanie: '#b3262c',
  santa: '#b01c22',
  cowboy: '#7d5636',
  straw: '#d9b877',
  top: '#1d1c1f',
  felt: '#54463c',
  cap: '#27406e',
  wizard: '#34308a',
  graduate: '#1b2440',
  pirate: '#2a2326',
}
export type HatName = keyof typeof usual

export async function hat(name: HatName, fit: HeadFit, ring: Ring, around: Surroundings, own?: Light): Promise<Mesh[]> {
  const colour = own ?? hex(usual[name])
  // Hair below a hat lies flat.
  const high = clamp(fit.top - ring.front - 0.6, 5.6, 8)
  switch (name) {
    case 'beanie':
      return beanie(ring, high, colour)
    case 'santa':
      return santa(ring, high, fit.end - ring.front, colour)
    case 'viking':
      return helmet(ring, high, colour, around)
    case 'chef':
      return toque(ring, high, colour)
    case 'cap':
      return cap(ring, high, colour)
    case 'cowboy': {
      const form = { tall: high + 4.4, wide: 8, curl: 4.6, narrow: 0.16, dent: 2, round: 0.5 }
      return brimmed(ring, form, felt, colour, leather(scaled(colour, 0.35)))
    }
    case 'felt': {
      const form = { tall: high + 3.2, wide: 5.2, curl: 1.4, narrow: 0.14, dent: 1.8, round: 0.5 }
      return brimmed(ring, form, felt, colour, felt(scaled(colour, 0.35)))
    }
    case 'straw': {
      const form = { tall: high + 2.2, wide: 8.5, curl: -1.2, narrow: 0.1, dent: 0, round: 0.6 }
      return brimmed(ring, form, straw, colour, felt(hex('#2b2a30')))
    }
    case 'top': {
      const form = { tall: high + 6.5, wide: 4, curl: 1.8, narrow: 0.02, dent: 0, round: 0.12 }
      return brimmed(ring, form, felt, colour, leather(hex('#3a3640')))
    }
    default:
      return ofCostume(name, colour, fit, ring)
  }
}
