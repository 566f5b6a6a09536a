/*
 * Finds the colour of a headscarf in a photo and builds the cloth for the figure. The two halves
 * share no state: one answers a colour or null, and the other takes a light with the width and
 * height at which the cloth ends. The cloth is two meshes of one material, a cover over the skull
 * and a closed sheet that hangs from around the face down over the neck.
 */
import { cover } from '@server/generator/characters/extras'
import { solid } from '@server/generator/characters/surfaces'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import type { FaceParts } from '@server/generator/faces/study'
import { type FaceStudy, medianOf, type Study } from '@server/generator/faces/study'
import type { Sculpture } from '@server/generator/heads/sculpture'
import type { Colour } from '@server/generator/pixels/picture'
import { noiseFrom } from '@server/generator/pixels/random'
import type { Light } from '@server/generator/render/colour'
import { type Mesh, sheet } from '@server/generator/render/mesh'
import type { Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

/** The colour of a scarf that frames the whole face, above the forehead as well as below the chin; null where there is none. */
export function headscarfIn(
  { picture, person }: Pick<Study, 'picture' | 'person'>,
  { landmarks, centre }: Pick<FaceStudy, 'landmarks' | 'centre'>,
  { allSkin, hair }: Pick<FaceParts, 'allSkin' | 'hair'>,
): Colour | null {
  const { width, height, red, green, blue } = picture
  const ring = pointsAt(landmarks, oval)
  const cloth: Colour[] = []
  for (const { x, y } of ring) {
    // Each point of the face's outline moves outwards from the centre by 22%: one 100 pixels away
    // is looked up at 122.
    const [column, row] = [centre.x + (x - centre.x) * 1.22, centre.y + (y - centre.y) * 1.22].map(Math.round) as [
      number,
      number,
    ]
    if (column < 0 || row < 0 || column >= width || row >= height) continue
    const at = row * width + column
    if (person[at]! > 0.5 && allSkin[at]! < 0.4 && hair[at]! < 0.4) cloth.push([red[at]!, green[at]!, blue[at]!])
  }
  // Points beyond the photo's edge still count in the ring, so a tightly cut face gives null. Of
  // 40 points, 32 must show cloth.
  if (cloth.length < ring.length * 0.8) return null
  const main = medianOf(cloth)
  const alike = cloth.filter((colour) => Math.hypot(...colour.map((value, at) => value - main[at]!)) < 0.3)
  return alike.length > cloth.length * 0.8 ? main : null
}

/** Cloth over the skull, around the cheeks and under the chin; it ends at a width and a height. */
export function headscarf({ chin }: Sculpture, colour: Light, [wide, low]: readonly [number, number]): Mesh[] {
  const noise = noiseFrom(7)
  const silk = solid(colour, 0.06, 10, (spot) => {
    const fold = noise(spot.u * 26, spot.v * 5) - 0.5
    spot.ny += fold * 0.7
    spot.nx += fold * 0.3
  })
  // 1 straight ahead, 0 at the back of the head.
  const ahead = (turn: number) => 0.5 + 0.5 * Math.cos(turn)
  return [
    cover(
      (turn) => mix(-0.95, 0.36, smoothStep(ahead(turn), 0.66, 0.9)),
      (high, turn) => 0.7 + 0.5 * Math.sin(high * Math.PI) + (1 - ahead(turn)) * 0.4,
      silk,
    ),
    sheet(
      90,
      34,
      (u, v): Vec => {
        const turn = (u - 0.5) * 2 * Math.PI
        const front = ahead(turn)
        // Its edge follows the jaw and closes under the chin.
        const top = mix(6, chin - 0.2, front ** 2.2)
        const y = mix(top, low - 0.6 * front, v)
        // Falls from 8.9 wide at the cheeks to 6.6 at the neck, then goes to the given width;
        // `low` has to lie below `chin - 2` for that.
        const neck = smoothStep(y, -2, chin - 2)
        const spread = smoothStep(y, chin - 2, low)
        const across = mix(mix(8.9, 6.6, neck), wide, spread)
        const deep = mix(mix(9.6, 6.6, neck), wide * 0.72, spread)
        return [
          Math.sin(turn) * across,
          y,
          Math.cos(turn) * deep - mix(4, 4.4, v) + front * smoothStep(y, chin - 4, chin + 1) * 1.6,
        ]
      },
      silk,
      true,
    ),
  ]
}
