import { area, cell, cellAt, columns, read, skull } from '@server/generator/heads/cells'
import type { Fur } from '@server/generator/heads/fur'
import type { HairTone } from '@server/generator/heads/groom'
import { randomFrom } from '@server/generator/pixels/random'
import { blend, scaled } from '@server/generator/render/colour'
import { type Mesh, tube } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

const thick = 0.46
const step = 0.4
/** Cells that a rope leaves no room in for the start of another one. */
const around = [-1, 0, 1].flatMap((aside) => [-1, 0, 1].map((down) => [aside, down] as const))

/** Braids and dreadlocks: ropes that hang beside each other from the scalp to their tips. */
export function ropesOf({ cover, height }: Fur, tone: HairTone, seed: number): Mesh[] {
  const random = randomFrom(seed)
  const taken = new Uint8Array(cover.length)
  const ropes: Mesh[] = []
  // From the parting outwards, so that those of both sides meet there; beside the neck none begins.
  for (let y0 = area.top; y0 > 3; y0 -= 0.25)
    for (let start = 0; start < -2 * area.left; start += 0.25) {
      const side = (start / 0.25) % 2 ? 1 : -1
      let [x, y] = [side * (start / 2 + 0.05), y0]
      const path: Vec[] = []
      const own = random()
      const most = 60 + 30 * random()
      while (read(cover, x, y) > 0.5 && path.length < most && (path.length > 5 || !taken[cellAt(x, y)])) {
        const swing = 0.07 * Math.sin(path.length * 0.55 + own * 40) * smoothStep(y, 9, 2)
        path.push([x + swing, y, read(height, x, y) + 0.4 * own])
        // Over the skull, then straight down.
        const way = [side * Math.max(0, y - skull.y), -Math.max(x * side, 0.5)] as const
        const long = Math.hypot(...way)
        ;[x, y] = [x + (way[0] / long) * step, y + (way[1] / long) * step]
      }
      if (path.length < 7) continue
      // Across the parting there is room for its neighbour.
      for (const [px, py] of path)
        for (const [aside, down] of around)
          if ((px + aside * cell) * side > 0) taken[cellAt(px, py) + down * columns + aside] = 1
      const light = blend(scaled(tone.dark, 0.7), tone.light, 0.25 + 0.45 * own)
      const long = path.length * step
      ropes.push(
        tube(
          path,
          (share) =>
            thick *
            (0.8 + 0.3 * own) *
            (0.9 + 0.14 * Math.sin(share * long * 5.97)) *
            smoothStep(share, -0.1, 0.02) *
            mix(0.5, 1, smoothStep(share, 1, 0.6)),
          {
            paint(spot) {
              // Plaited: on both sides strands run to the middle, and each dives under the next.
              const turn = (spot.v * long * 0.95 + Math.abs(((spot.u * 2) % 1) - 0.5)) % 1
              const lit = 0.3 + 1.2 * Math.sin(Math.PI * turn) ** 0.7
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
