import { oval, pointsAt } from '@server/generator/faces/landmarks'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { SeenParts } from '@server/generator/faces/seenParts'
import { shaved } from '@server/generator/faces/shaving'
import { type FaceStudy, type Study, turnOf } from '@server/generator/faces/study'
import { copyOf, mapPlanes, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { blurred, merged } from '@server/generator/pixels/values'
import { type Point, readSoft } from '@server/generator/pixels/warp'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** On a head turned by more, the neck is hidden on one side and the beard stands out on the other. */
export const hiddenNeck = 0.17

/** A head without its beard, and as slim as its jaw. `toned` shows all that was skin or beard in another colour. */
export function beardless(
  study: Study,
  face: FaceStudy,
  parts: SeenParts,
  beard: OwnBeard,
  toned: (picture: Picture) => Picture,
): Picture {
  const bare = toned(shaved(study, face, parts, 1, beard))
  if (Math.abs(turnOf(face)) > hiddenNeck) return bare
  const slim = slimmed(bare, face, merged(beard.hairs, beard.mask))
  return withJawShade(slim, face, parts.clothes)
}

/** So much of each colour a jaw takes from the neck right below it: on skin shades are warm. */
const jawShade = [0.26, 0.34, 0.38]

/** Without a beard a jaw ends where its shade on the neck begins. */
function withJawShade(picture: Picture, face: FaceStudy, clothes: Values): Picture {
  const { width, height } = picture
  const { size, down } = face
  const outline = pointsAt(face.landmarks, oval)
  const lower = outline.map(({ x, y }) => ({ x: x + down.x * size * 0.05, y: y + down.y * size * 0.05 }))
  const jaw = filled(width, height, outline, size * 0.008)
  const shade = blurred(filled(width, height, lower, 1), width, height, size * 0.035)
  const along = alongHead(face)
  const middle = (along(face.at(172)).u + along(face.at(397)).u) / 2
  const share = shade.map((value, at) => {
    if (!value || jaw[at] === 1) return 0
    const { u, v } = along({ x: at % width, y: Math.floor(at / width) })
    const onNeck = smoothStep(Math.abs(u - middle), neck, neck - 0.03) * smoothStep(v, 0.1, 0.25)
    return value * (1 - jaw[at]!) * (1 - clothes[at]!) * onNeck
  })
  const shades = jawShade.values()
  return mapPlanes(picture, (plane) => {
    const most = shades.next().value!
    return plane.map((value, at) => value * (1 - most * share[at]!))
  })
}

/** Half a neck, in shares of the face, as are all ways here. */
const neck = 0.36
/** Hairs stand out by as much beyond those that are found. */
const loose = 0.07
/** So far beside the jaw the place behind moves. */
const reach = 0.4
/** From the ears down a beard is measured in such steps. */
const step = 0.01
const steps = 81

/** What lies behind a head closes up to jaw and neck from both sides, where `hairs` stood out before it. */
export function slimmed(picture: Picture, face: FaceStudy, hairs: Values): Picture {
  const { width, height } = picture
  const { centre } = face
  const along = alongHead(face)
  const outline = oval.map((index) => along(face.at(index)))
  const middle = (along(face.at(172)).u + along(face.at(397)).u) / 2
  const result = copyOf(picture)
  for (const side of [-1, 1]) {
    const top = along(face.at(side < 0 ? 93 : 323)).v - 0.06
    const rows = Array.from({ length: steps }, (_, row) => top + row * step)
    const edges = rows.map((v) => Math.max(reachOf(outline, v, side), neck + side * middle))
    const standsOut = rows.map((v, row) => {
      let out = 0
      for (let away = -0.05; away < 0.2; away += step) {
        const { x, y } = face.from(centre, side * (edges[row]! + away), v)
        if (readSoft(hairs, width, height, x, y) > 0.15) out = Math.max(0, away) + loose
      }
      return out
    })
    const ways = evened(evened(standsOut)).map(
      (way, row) => way * smoothStep(row, 0, 6) * smoothStep(steps - row, 5, 25),
    )
    for (let at = 0; at < width * height; at++) {
      const place = { x: at % width, y: Math.floor(at / width) }
      const { u, v } = along(place)
      const row = (v - top) / step
      if (u * side < 0 || row < 0 || row >= steps - 1) continue
      const read = (values: readonly number[]) => mix(values[Math.floor(row)]!, values[Math.floor(row) + 1]!, row % 1)
      const [way, away] = [read(ways), u * side - read(edges)]
      if (way < 0.002 || away < -0.01 || away > reach) continue
      const { x, y } = face.from(place, side * way * (1 - clamp(away / reach)), 0)
      const share = smoothStep(away, -0.008, 0.004)
      for (const [channel, plane] of planesOf(result).entries())
        plane[at] = mix(plane[at]!, readSoft(planesOf(picture)[channel]!, width, height, x, y), share)
    }
  }
  return result
}

/** A place by its way from the middle of a face along the head's own directions. */
interface Place {
  u: number
  v: number
}

const alongHead =
  ({ centre, size, right, down }: FaceStudy) =>
  ({ x, y }: Point): Place => {
    const [dx, dy] = [(x - centre.x) / size, (y - centre.y) / size]
    return { u: dx * right.x + dy * right.y, v: dx * down.x + dy * down.y }
  }

/** How far an outline reaches to one side at a height; below 0 above and below it. */
const reachOf = (outline: readonly Place[], v: number, side: number): number =>
  Math.max(
    -1,
    ...outline.flatMap((one, index) => {
      const other = outline[(index + 1) % outline.length]!
      return one.v <= v === other.v <= v ? [] : [side * mix(one.u, other.u, (v - one.v) / (other.v - one.v))]
    }),
  )

const evened = (values: readonly number[]): number[] =>
  values.map((_, at) => {
    const near = values.slice(Math.max(0, at - 7), at + 8)
    return near.reduce((sum, value) => sum + value, 0) / near.length
  })
