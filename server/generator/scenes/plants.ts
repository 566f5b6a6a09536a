import { hex, mixed } from '@server/generator/pixels/colour'
import { clearPicture, dab, strand } from '@server/generator/pixels/dabs'
import type { Colour, Picture } from '@server/generator/pixels/picture'
import type { Random } from '@server/generator/pixels/random'
import type { Daylight } from '@server/generator/scenes/daylight'
import { sunDirection } from '@server/generator/scenes/land'
import { clamp } from '@/platform/numbers'

export type PlantKind = 'fir' | 'tree' | 'palm' | 'cactus' | 'rock' | 'grass' | 'flower' | 'bush'

/** What a plant is painted with: its own colour under the light of the scene. */
type Shade = (colour: Colour, light: number) => Colour

/** One plant, painted dab by dab from the far side to the near one; its foot is at the bottom edge. */
export function paintPlant(kind: PlantKind, daylight: Daylight, random: Random, leaf?: Colour): Picture {
  const [sunX, , sunZ] = sunDirection(daylight)
  const power = { dawn: 1, day: 1.05, sunset: 1.1, dusk: 0.45, night: 0.4 }[daylight.time]
  const shade: Shade = (colour, light) =>
    colour.map(
      (value, index) => value * (daylight.ambient[index]! * 0.62 + daylight.sun[index]! * clamp(light) * power),
    ) as unknown as Colour
  return painters[kind](random, shade, [sunX, sunZ], leaf)
}

type Painter = (random: Random, shade: Shade, sun: [number, number], leaf?: Colour) => Picture

const spread = (random: Random) => random() + random() - 1

const painters: Record<PlantKind, Painter> = {
  fir: (random, shade, [sunX], leaf) => {
    const [width, height] = [132, 280]
    const picture = clearPicture(width, height)
    const green = mixed(hex('#2f4d33'), leaf ?? hex('#3f5f36'), leaf ? 0.7 : random())
    strand(picture, { x: 66, y: 279 }, { x: 66, y: 16 }, 0, 9, shade(hex('#5a4434'), 0.3), 1, 0.1)
    const floors = 17 + Math.floor(random() * 4)
    for (let floor = floors; floor >= 0; floor--) {
      const share = floor / floors
      const y = 14 + share * 244
      const reach = 5 + share ** 0.85 * (52 + spread(random) * 8)
      const twigs = 7 + Math.round(share * 22)
      for (let twig = 0; twig < twigs; twig++) {
        const side = Math.sin((twig / twigs) * Math.PI * 2 + random()) // −1 to 1, seen from the side
        const tip = side * reach * (0.75 + random() * 0.35)
        const droop = 8 + Math.abs(tip) * 0.42 + random() * 6
        const light = 0.34 + side * sunX * 0.5 + random() * 0.28 - (1 - share) * 0.05
        for (let step = 0; step < 7; step++) {
          const along = step / 6
          dab(
            picture,
            66 + tip * along,
            y + droop * along * along,
            5.4 - along * 3,
            3 - along * 1.3,
            Math.atan2(droop * 0.9, tip),
            shade(green, light + along * 0.22 - 0.12),
            0.95,
          )
        }
      }
    }
    return picture
  },
  tree: (random, shade, [sunX, sunZ], leaf) => {
    const [width, height] = [240, 280]
    const picture = clearPicture(width, height)
    const green = leaf ?? mixed(hex('#55773a'), hex('#7c9440'), random())
    const bark = hex('#6b5442')
    strand(picture, { x: 120, y: 279 }, { x: 122, y: 110 }, spread(random) * 10, 19, shade(bark, 0.4), 1, 0.4)
    const clumps = Array.from({ length: 24 }, (_, index) => {
      // Evenly turned, so that no side of the crown stays bare.
      const angle = index * 2.4 + random() * 0.5
      const away = Math.sqrt((index + 0.5) / 24)
      return { x: 120 + Math.cos(angle) * away * 80, y: 108 + Math.sin(angle) * away * 70, size: 25 + random() * 14 }
    })
    for (const clump of clumps)
      strand(picture, { x: 121, y: 190 }, clump, spread(random) * 12, 7, shade(bark, 0.3), 1, 0.2)
    for (let depth = 0; depth < 3; depth++) {
      for (const clump of clumps) {
        for (let touch = 0; touch < 52; touch++) {
          const angle = random() * Math.PI * 2
          const away = Math.sqrt(random()) * (1 - depth * 0.12)
          const [u, v] = [Math.cos(angle) * away, Math.sin(angle) * away]
          const [x, y] = [clump.x + u * clump.size, clump.y + v * clump.size * 0.86]
          // Each clump is round, and so is the whole crown: both decide how much sun a leaf gets.
          const facing = (u * sunX - v * sunZ) * 0.34 + ((x - 120) / 110) * sunX * 0.24 + ((110 - y) / 90) * 0.26
          const tone = mixed(green, hex('#c9c05a'), random() * 0.16)
          dab(
            picture,
            x,
            y,
            3 + random() * 2.4,
            1.8 + random(),
            random() * 3,
            shade(tone, 0.22 + depth * 0.13 + facing + random() * 0.14),
            0.96,
          )
        }
      }
    }
    return picture
  },
  bush: (random, shade, [sunX, sunZ], leaf) => {
    const [width, height] = [160, 90]
    const picture = clearPicture(width, height)
    const green = leaf ?? mixed(hex('#4f6c38'), hex('#83904a'), random())
    for (let depth = 0; depth < 3; depth++) {
      for (let touch = 0; touch < 380; touch++) {
        const angle = random() * Math.PI
        const away = Math.sqrt(random())
        const [u, v] = [Math.cos(angle) * away, -Math.sin(angle) * away]
        const light = 0.2 + depth * 0.14 + u * sunX * 0.3 - v * sunZ * 0.34 + random() * 0.12
        dab(picture, 80 + u * 70, 88 + v * 72, 3.6, 2, random() * 3, shade(green, light), 0.96)
      }
    }
    return picture
  },
  palm: (random, shade, [sunX], leaf) => {
    const [width, height] = [250, 320]
    const picture = clearPicture(width, height)
    const lean = spread(random) * 34
    const top = { x: 125 + lean, y: 92 }
    const trunk = hex('#8a705a')
    for (let step = 0; step <= 90; step++) {
      const share = step / 90
      const x = 125 + lean * share ** 1.7
      dab(
        picture,
        x,
        318 - share * 226,
        7 - share * 2.4,
        2.8,
        0.06 * (step % 2 ? 1 : -1),
        shade(trunk, 0.3 + (step % 3) * 0.1),
        1,
      )
    }
    const green = leaf ?? hex('#5d8040')
    for (let frond = 0; frond < 17; frond++) {
      const angle = (frond / 17) * Math.PI * 2 + random() * 0.3
      const [reach, lift] = [(74 + random() * 26) * Math.cos(angle), 26 + Math.sin(angle) * 22]
      for (let step = 0; step < 34; step++) {
        const share = step / 33
        const x = top.x + reach * share
        const y = top.y - lift * Math.sin(share * 2.3) + share ** 2.4 * (62 + random() * 3)
        const hang = 15 * Math.sin(Math.min(1, share * 1.5 + 0.12) * Math.PI * 0.86)
        const light = 0.4 + Math.cos(angle) * sunX * 0.25 + random() * 0.2
        strand(
          picture,
          { x, y },
          { x: x + Math.sign(reach) * hang * 0.55, y: y + hang },
          0,
          2.5,
          shade(green, light),
          0.95,
        )
        strand(
          picture,
          { x, y },
          { x: x - Math.sign(reach) * hang * 0.1, y: y + hang * 0.8 },
          0,
          2.1,
          shade(green, light - 0.2),
          0.9,
        )
      }
    }
    return picture
  },
  cactus: (random, shade, [sunX]) => {
    const [width, height] = [150, 260]
    const picture = clearPicture(width, height)
    const green = hex('#6f8f58')
    const column = (x: number, from: number, to: number, wide: number) => {
      for (let y = from; y >= to; y -= 1.5) {
        const size = wide * Math.min(1, Math.sqrt(Math.max(0.02, (y - to) / wide)))
        for (let rib = -4; rib <= 4; rib++) {
          const side = rib / 4.4
          dab(
            picture,
            x + side * size,
            y,
            wide * 0.16,
            2,
            0,
            shade(green, 0.34 + side * sunX * 0.5 + (rib % 2 ? 0.13 : -0.06)),
            1,
          )
        }
      }
    }
    column(75, 258, 20 + random() * 20, 19)
    for (const side of [-1, 1]) {
      const elbow = 120 + random() * 50
      for (let x = 0; x < 40; x += 2) column(75 + side * x, elbow + 6, elbow - 8, 9)
      column(75 + side * 42, elbow, elbow - 50 - random() * 30, 11)
    }
    return picture
  },
  rock: (random, shade, [sunX, sunZ]) => {
    // A lump cut by flat faces: each pixel shows the face that lies lowest there.
    const [width, height] = [150, 90]
    const picture = clearPicture(width, height)
    const stone = mixed(hex('#857b70'), hex('#a39c92'), random())
    const faces = Array.from({ length: 22 }, () => {
      const [x, y, z] = [spread(random), random() * 1.5 - 0.35, random() * 0.9 + 0.12]
      const length = Math.hypot(x, y, z)
      return { x: x / length, y: y / length, z: z / length, far: 0.7 + random() * 0.28, tone: random() * 0.08 }
    })
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const [u, v] = [(x - 75) / 74, (86 - y) / 80]
        let [depth, face] = [9, faces[0]!]
        for (const other of faces) {
          const at = (other.far - other.x * u - other.y * v) / other.z
          if (at < depth) [depth, face] = [at, other]
        }
        if (depth < 0) continue
        const light = 0.2 + face.x * sunX * 0.5 + face.y * sunZ * 0.5 + face.tone + random() * 0.07
        const at = y * width + x
        ;[picture.red[at], picture.green[at], picture.blue[at]] = shade(stone, light)
        picture.alpha![at] = clamp(depth * 14)
      }
    }
    return picture
  },
  grass: (random, shade, _sun, leaf) => {
    const picture = clearPicture(130, 84)
    const green = leaf ?? mixed(hex('#6d8f3c'), hex('#a3ab56'), random())
    for (let blade = 0; blade < 64; blade++) {
      const x = 65 + spread(random) * 46
      const tall = 34 + random() * 46
      const lean = spread(random) * 26
      strand(
        picture,
        { x, y: 83 },
        { x: x + lean, y: 83 - tall },
        lean * 0.3,
        2.6,
        shade(green, 0.3 + random() * 0.5),
        0.95,
        0.1,
      )
    }
    return picture
  },
  flower: (random, shade, _sun, leaf) => {
    const picture = clearPicture(120, 130)
    const petals =
      leaf ?? hex(['#e8526a', '#f2b632', '#f7f2ea', '#9a6ad0', '#e87db0', '#e8622f'][Math.floor(random() * 6)]!)
    for (let blade = 0; blade < 26; blade++) {
      const x = 60 + spread(random) * 40
      strand(
        picture,
        { x, y: 129 },
        { x: x + spread(random) * 20, y: 84 + random() * 26 },
        3,
        2.6,
        shade(hex('#6d8f3c'), 0.25 + random() * 0.4),
        0.95,
      )
    }
    for (let stem = 0; stem < 5; stem++) {
      const foot = 60 + spread(random) * 22
      const head = { x: 60 + spread(random) * 44, y: 18 + random() * 50 }
      strand(picture, { x: foot, y: 129 }, head, spread(random) * 8, 2.6, shade(hex('#5f8238'), 0.5), 1, 0.7)
      const size = 8 + random() * 5
      const turn = random()
      for (let petal = 0; petal < 8; petal++) {
        const angle = turn + (petal / 8) * Math.PI * 2
        const x = head.x + Math.cos(angle) * size * 0.72
        const y = head.y + Math.sin(angle) * size * 0.5
        dab(
          picture,
          x,
          y,
          size * 0.6,
          size * 0.32,
          Math.atan2(Math.sin(angle) * 0.7, Math.cos(angle)),
          shade(petals, 0.62 + random() * 0.3 - Math.sin(angle) * 0.12),
          1,
        )
      }
      dab(picture, head.x, head.y, size * 0.32, size * 0.24, 0, shade(hex('#f0c040'), 0.8), 1)
    }
    return picture
  },
}
