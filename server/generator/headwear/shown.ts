import { headMesh } from '@server/generator/characters/head'
import { skull } from '@server/generator/characters/skull'
import { solid } from '@server/generator/characters/surfaces'
import { fromPixels, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import type { SceneLight } from '@server/generator/portraits/light'
import { type Pose, placesOn, toPhoto } from '@server/generator/portraits/pose'
import type { Sitter } from '@server/generator/portraits/sitter'
import { ball, type Mesh, moved } from '@server/generator/render/mesh'
import { type Lamps, photographed } from '@server/generator/render/picture'
import { type Camera, traced, viewOf } from '@server/generator/render/raster'
import { times, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/**
 * Drawn things as the photo's camera would see them around somebody's head. `covered` has how much of each pixel the
 * things of each list hide; `view` is what is drawn, in centimetres above the middle of the face and from side to side.
 * Whoever makes things larger for much hair says where the head under them is then.
 */
export function shotBeside(
  { width, height }: Picture,
  face: Sitter['face'],
  pose: Pose,
  things: readonly (readonly Mesh[])[],
  view: { up: number; span: number },
  light: SceneLight,
  hairAt = (place: Vec): Vec => place,
): { shot: Picture; left: number; top: number; covered: Values[] } {
  const { up, span } = view
  const dummy = solid([0.5, 0.33, 0.24])
  const head = [
    headMesh(placesOn(pose, face.landmarks), dummy),
    moved(ball(skull.centre, times(skull.radii, 0.99), dummy), hairAt, true),
  ].map((mesh) => moved(mesh, (place) => toPhoto(pose, place), true))
  const side = Math.round(span * pose.scale)
  const camera: Camera = { eye: [0, up, 110], target: [0, up, 0], opening: side / pose.scale }
  const all = [...head, ...things.flat()]
  const owners = [...head.map(() => -1), ...things.flatMap((list, index) => list.map(() => index))]
  const shot = fromPixels(photographed({ meshes: all, camera, lamps: lampsOf(light) }, side, side))
  const hits = traced(all, viewOf(camera, side * 2), side * 2, side * 2)
  const left = Math.round(pose.middle[0] - side / 2)
  const top = Math.round(-pose.middle[1] - up * pose.scale - side / 2)
  const covered = things.map(() => new Float32Array(width * height))
  for (let y = Math.max(0, top); y < Math.min(height, top + side); y++)
    for (let x = Math.max(0, left); x < Math.min(width, left + side); x++)
      for (const [u, v] of quarters) {
        const owner = owners[hits.mesh[((y - top) * 2 + v) * side * 2 + (x - left) * 2 + u]!] ?? -1
        if (owner >= 0) covered[owner]![y * width + x]! += 0.25
      }
  return { shot, left, top, covered }
}

function lampsOf({ fill, lamps }: SceneLight): Lamps {
  const [key, rim = { ...key!, from: [-key!.from[0], 0.3, -0.6] as const }] = lamps
  return {
    key: { from: key!.from, colour: times(key!.colour, key!.power * 1.5) },
    rim: { from: rim.from, colour: times(rim.colour, 0.6) },
    above: times(fill, 0.6),
    below: times(fill, 0.3),
  }
}

const quarters = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
] as const

/** With the shadow that the things throw on whoever wears them. */
export function laidOver(
  person: Picture,
  shot: Picture,
  left: number,
  top: number,
  cover: Values,
  scale: number,
  light: SceneLight,
): Picture {
  const { width, height } = person
  const soft = blurred(cover, width, height, scale * 0.55)
  // Whoever wears a hat has a forehead in its shade.
  const wide = blurred(cover, width, height, scale * 2.2)
  const across = Math.round(-light.lamps[0]!.from[0] * scale * 0.7)
  const down = Math.round(scale * 1.1)
  // Light from all sides fills the shadows.
  const deep = mix(0.62, 0.25, smoothStep(Math.min(...light.fill), 0.7, 1))
  const result = {
    ...person,
    red: person.red.slice(),
    green: person.green.slice(),
    blue: person.blue.slice(),
    alpha: person.alpha!.slice(),
  }
  const [planes, colours] = [planesOf(result), planesOf(shot)]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const share = cover[at]!
      const from = Math.max(0, y - down) * width + clamp(x - across, 0, width - 1)
      const under = Math.max(0, y - 2 * down) * width + x
      const shade = 1 - (1 - (1 - deep * soft[from]!) * (1 - (deep - 0.25) * wide[under]!)) * (1 - share)
      const inside = (y - top) * shot.width + x - left
      for (const [index, plane] of planes.entries()) {
        // Red light wanders under the skin: shadows on it are never grey.
        const own = plane[at]! * (index ? shade : shade ** 0.85)
        plane[at] = share ? mix(own, colours[index]![inside]!, share) : own
      }
      result.alpha[at] = Math.max(result.alpha[at]!, share)
    }
  }
  return result
}
