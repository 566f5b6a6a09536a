import { hanging } from '@server/generator/characters/sculptedHair'
import type { Vec } from '@server/generator/render/vector'
import { expect, it } from 'vitest'

it.each([1, -1])(
  'lets long hair hang from a head that was bent to side %i, and lie on the chest on the other',
  (side) => {
    const [cos, sin] = [Math.cos(0.4), side * Math.sin(0.4)]
    /** The photo's place for one of the upright head. */
    const bent = (x: number, y: number): [number, number] => [x * cos - y * sin, x * sin + y * cos]
    const corners: Vec[] = [
      [-7, 5, 0],
      [7, 5, 0],
      [-5, -7, 0],
      [5, -7, 0],
    ]
    const from = hanging(
      corners.map((drawn) => [drawn, [...bent(drawn[0], drawn[1]), 0]] as const),
      bent,
      -8,
    )
    // Towards that side the whole photo turns outwards, and with it what hangs down there.
    const out = -side * 10
    expect(from(out, -10)[0]).toBeCloseTo(from(out, 0)[0], 5)
    expect(from(-out, -10)).toEqual(bent(-out, -10))
    expect(from(out, 5)).toEqual(bent(out, 5))
  },
)
