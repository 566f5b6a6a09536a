/*
 * Models a ball fused with a thin rod and checks that the mesh reaches the rod's tip, lies close
 * to the surface and has outward normals.
 */
import { type Clay, modelled, pressed, rod } from '@server/generator/render/clay'
import { expect, it } from 'vitest'

it('finds all of a thing, also what is thinner than the steps it looks in', () => {
  // Equal ends make a ball; the rod is 0.5 across, while blocks are 0.8 wide.
  const thing: Clay = pressed(0.2, rod([0, 0, 0], [0, 0, 0], 2), rod([0, 0, 0], [7.3, 1.1, 0.4], 0.25))
  const { points, normals } = modelled(thing, [-3, -3, -3], [9, 4, 3], 0.2, { paint() {} })
  let [farthest, worst] = [0, 0]
  for (let at = 0; at < points.length; at += 3) {
    const [x, y, z] = points.subarray(at, at + 3) as unknown as [number, number, number]
    const step = [0, 1, 2].map((axis) => normals[at + axis]! * 0.1) as [number, number, number]
    worst = Math.max(worst, Math.abs(thing(x, y, z)))
    farthest = Math.max(farthest, x)
    // Its skin looks outwards.
    expect(thing(x + step[0], y + step[1], z + step[2])).toBeGreaterThan(thing(x, y, z))
  }
  // The rod ends at 7.3 with radius 0.25, so its skin reaches about 7.55.
  expect(farthest).toBeGreaterThan(7.4)
  expect(worst).toBeLessThan(0.06)
})
