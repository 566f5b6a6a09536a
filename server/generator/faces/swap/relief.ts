import { canon } from '@server/generator/characters/face'
import type { FaceStudy } from '@server/generator/faces/study'
import { eachWithin } from '@server/generator/pixels/mesh'
import type { Values } from '@server/generator/pixels/picture'
import type { Point } from '@server/generator/pixels/warp'
import { type Net, rounder } from '@server/generator/render/subdivide'
import { cross, minus, plus, unit, type Vec } from '@server/generator/render/vector'

/** A face as a surface in space, in the pixels of its photo: y down, and z away from the viewer. */
type Surface = Pick<Net, 'points' | 'triangles'>

const surfaceThrough = (points: Vec[]): Surface => {
  const uv = points.map((): [number, number] => [0, 0])
  return rounder(rounder({ points, uv, triangles: canon.triangles.slice() }))
}

const surfaceOf = ({ landmarks }: FaceStudy): Surface =>
  surfaceThrough(canon.points.map((_, at) => [landmarks[at * 3]!, landmarks[at * 3 + 1]!, landmarks[at * 3 + 2]!]))

/** What belongs to each corner of a surface, drawn where it is seen; `known` is 1 there. */
interface Drawn {
  planes: [Values, Values, Values]
  known: Values
}

function drawn({ points, triangles }: Surface, carried: readonly Vec[], width: number, height: number): Drawn {
  const [one, two, three, known] = [0, 1, 2, 3].map(() => new Float32Array(width * height)) as Values[] as Planes
  const nearest = new Float32Array(width * height).fill(Infinity)
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [triangles[at]!, triangles[at + 1]!, triangles[at + 2]!]
    const corners = [a, b, c].map((index) => ({ x: points[index]![0], y: points[index]![1] })) as [Point, Point, Point]
    eachWithin(corners, width, height, 0.02, (pixel, second, third) => {
      const read = (values: readonly Vec[], axis: 0 | 1 | 2) =>
        values[a]![axis] * (1 - second - third) + values[b]![axis] * second + values[c]![axis] * third
      const away = read(points, 2)
      if (away >= nearest[pixel]!) return
      nearest[pixel] = away
      one[pixel] = read(carried, 0)
      two[pixel] = read(carried, 1)
      three[pixel] = read(carried, 2)
      known[pixel] = 1
    })
  }
  return { planes: [one, two, three], known }
}
type Planes = [Values, Values, Values, Values]

/** Where the colour of each place comes from once a face is turned as `to`: what its nose hides there stays hidden. */
export const turnedOnto = (from: FaceStudy, to: FaceStudy, width: number, height: number): Drawn =>
  drawn(surfaceOf(to), surfaceOf(from).points, width, height)

/** Which way the skin looks at each place. */
export function slopesOf(face: FaceStudy, width: number, height: number): Drawn {
  const surface = surfaceOf(face)
  const { points, triangles } = surface
  const ways = points.map((): Vec => [0, 0, 0])
  for (let at = 0; at < triangles.length; at += 3) {
    const corners = triangles.slice(at, at + 3)
    const [a, b, c] = corners.map((index) => points[index]!) as [Vec, Vec, Vec]
    const way = cross(minus(b, a), minus(c, a))
    for (const index of corners) ways[index] = plus(ways[index]!, way)
  }
  return drawn(surface, ways.map(unit), width, height)
}
