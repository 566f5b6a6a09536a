/*
 * Builds a person as a small glossy figure from a portrait head, a body of simple forms and a
 * round stand. Body and stand share one space with y pointing up and their axis at z -4. The head
 * is shrunk to fit the body, then all parts shift together and get their surface wrapped by
 * moulded.
 */
import { hex, type Light, scaled } from '../render/colour'
import { ball, type Mesh, moved, type Surface, sheet, tube } from '../render/mesh'
import { plus, times, type Vec } from '../render/vector'
import { solid } from './extras'
import type { Person } from './person'
import { partsOf } from './portrait'

/** Everything is made of the same shiny stuff. */
const moulded = (surface: Surface): Surface => ({
  ...surface,
  paint(spot) {
    // Has to run first: the lines below adjust what it writes to the spot.
    surface.paint(spot)
    spot.soft *= 0.4
    if (!surface.light) {
      spot.gloss = Math.max(spot.gloss, surface.strands ? 0.5 : 0.3)
      spot.tight = surface.strands ? 30 : 26
    }
  },
})

/** A little figure with a big head on a stand, around the origin. */
export async function figure(person: Person): Promise<Mesh[]> {
  const { head } = await partsOf({ ...person, turn: { yaw: 0, pitch: 2, roll: 0 }, costume: null })
  const [main, second] = person.clothes.map(hex) as [Light, Light]
  const skin = solid(hex(person.skin), 0.3, 26)
  const top = solid(main, 0.3, 26)
  const trousers = solid(scaled(hex('#2b3550'), 1), 0.3, 26)
  const shoe = solid(second, 0.4, 26)
  // Builds limbs twice, with -1 and 1 as the factor on x.
  const side = (build: (side: number) => Mesh[]) => [-1, 1].flatMap(build)
  const body: Mesh[] = [
    // Chest and belly in one drop.
    sheet(
      40,
      24,
      (u, v) => {
        // The radius is about 2 at the neck, 4.4 near v 0.49 and 2.4 at the bottom.
        const [turn, size] = [u * 2 * Math.PI, 4.1 * Math.sin(Math.min(1, v * 0.82 + 0.1) * Math.PI) ** 0.6 + 0.6 * v]
        return [Math.sin(turn) * size, -8 - v * 11.5, Math.cos(turn) * size * 0.78 - 4]
      },
      top,
      true,
    ),
    ball([0, -19.4, -4], [4.5, 2.5, 3.6], trousers),
    ...side((at) => [
      tube(
        [
          [at * 3.2, -10, -4],
          [at * 6, -12.4, -3.6],
          [at * 7.2, -15.6, -2.6],
          [at * 7, -17.4, -1.6],
        ],
        () => 1.5,
        top,
        14,
      ),
      ball([at * 7, -18.6, -1.2], [1.5, 1.6, 1.5], skin),
      tube(
        [
          [at * 2.3, -19.6, -4],
          [at * 2.7, -24, -4],
          [at * 2.8, -27.6, -4],
        ],
        (share) => 2 - share * 0.3,
        trousers,
        14,
      ),
      ball([at * 3, -28.6, -2.7], [2.2, 1.6, 3.3], shoe),
    ]),
  ]
  const stand = solid(hex('#f4efe6'), 0.3, 30)
  const base: Mesh[] = [
    sheet(
      80,
      10,
      (u, v) => {
        const turn = u * 2 * Math.PI
        // Both tables hold 11 entries for v in tenths, so they must change together with the 10
        // rows. Radius 0 at either end closes the stand.
        const [size, y] = [
          [0, 9, 10.4, 11, 11.2, 11.2, 11.2, 11.2, 11, 10.6, 0][Math.round(v * 10)]!,
          [-30, -30, -30, -30.2, -30.6, -31.2, -31.8, -32.3, -32.6, -32.8, -32.8][Math.round(v * 10)]!,
        ]
        return [Math.sin(turn) * size, y, Math.cos(turn) * size - 4]
      },
      stand,
      true,
    ),
  ]
  // Shrinks around [0, -9, -4] and sets that point at y -7.4, just above the torso's top at -8.
  const small = (place: Vec): Vec => plus(times(plus(place, [0, 9, 4]), 0.78), [0, -7.4, -4])
  // The shift brings the axis from z -4 to 0 and the stand's underside from -32.8 to -23.8.
  return [...head.map((mesh) => moved(mesh, small, true)), ...body, ...base].map((mesh) => ({
    ...moved(mesh, (place) => plus(place, [0, 9, 4]), true),
    surface: moulded(mesh.surface),
  }))
}
