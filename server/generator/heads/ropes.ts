import { area, cellAt, columns, read, skull } from '@server/generator/heads/cells'
import type { Fur } from '@server/generator/heads/fur'
import type { HairTone } from '@server/generator/heads/groom'
import { randomFrom } from '@server/generator/pixels/random'
import { blend, scaled } from '@server/generator/render/colour'
import { type Mesh, tube } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { smoothStep } from '@/platform/numbers'

/** Half as thick as a finger. */
const thick = 0.46
const step = 0.4
/** Cells that a rope leaves no room in for the start of another one. */
const around = [-2, -1, 0, 1, 2].flatMap((aside) => [-1, 0, 1].map((down) => [aside, down] as const))

/** Braids and dreadlocks: ropes that hang beside each other from the scalp to their tips. */
export function ropesOf({ cover, height }: Fur, tone: HairTone, seed: number): Mesh[] {
  const random = randomFrom(seed)
  const taken = new Uint8Array(cover.length)
  const ropes: Mesh[] = []
  for (let y0 = area.top; y0 > area.low; y0 -= 0.5)
    for (let x0 = area.left; x0 < -area.left; x0 += 0.5) {
      let [x, y] = [x0 + random() * 0.5, y0 + random() * 0.5]
      // From the other side of the parting, which would be bare.
      const side = x < 0 ? -1 : 1
      if (y > skull.y && x * side < 1) x -= side * 0.7
      const path: Vec[] = []
      const own = random()
      const most = 45 + 45 * random()
      while (read(cover, x, y) > 0.5 && path.length < most && (path.length > 5 || !taken[cellAt(x, y)])) {
        const swing = 0.22 * Math.sin(path.length * 0.55 + own * 40) * smoothStep(y, 9, 2)
        path.push([x + swing, y, read(height, x, y) + 0.4 * own])
        // Over the skull, then straight down.
        const way = [side * Math.max(0, y - skull.y), -Math.max(x * side, 0.5)] as const
        const long = Math.hypot(...way)
        ;[x, y] = [x + (way[0] / long) * step, y + (way[1] / long) * step]
      }
      if (path.length < 7) continue
      for (const [px, py] of path)
        for (const [aside, down] of around) taken[cellAt(px, py) + down * columns + aside] = 1
      const light = blend(scaled(tone.dark, 0.7), tone.light, 0.25 + 0.45 * own)
      const long = path.length * step
      ropes.push(
        tube(
          path,
          (share) => thick * (0.8 + 0.3 * own) * smoothStep(share, -0.1, 0.02) * smoothStep(share, 1.04, 0.94),
          {
            paint(spot) {
              // Wound, with a soft edge where each turn meets the next.
              const turn = (spot.v * long * 0.9 + spot.u) % 1
              const lit = 0.25 + 1.1 * Math.sin(Math.PI * turn)
              ;[spot.red, spot.green, spot.blue] = scaled(light, lit)
              spot.gloss = 0.12
              spot.tight = 12
            },
          },
          8,
        ),
      )
    }
  return ropes
}
