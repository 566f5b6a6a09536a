/*
 * Redraws a source head in the picture of a target head so that its landmarks land on given
 * places. The warp runs backwards: for a pixel of the target it tells where in the source to read,
 * bent through pairs of landmarks that are neither folded nor crowded by the outline. Where parts
 * of the face are folded and no look ahead is asked for, a relief is blended in to supply reading
 * places inside the face. Colours, free skin, beard and glasses are read from the same spot, so
 * they stay aligned.
 */
import { canon } from '@server/generator/characters/face'
import { bent } from '@server/generator/faces/bend'
import { leftBrow, leftEye, lips, mouth, oval, pointsAt, rightBrow, rightEye } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import { areaOf } from '@server/generator/faces/swap/areas'
import { lookingAhead } from '@server/generator/faces/swap/gaze'
import type { Head } from '@server/generator/faces/swap/head'
import { turnedOnto } from '@server/generator/faces/swap/relief'
import { areaOf as areaOfTriangle } from '@server/generator/pixels/mesh'
import { planesOf, type Values } from '@server/generator/pixels/picture'
import { product } from '@server/generator/pixels/values'
import { type Point, readSharp, shiftAt, type Warp, warpFrom } from '@server/generator/pixels/warp'
import { clamp, mix } from '@/platform/numbers'

interface Pair {
  from: Point
  to: Point
}

/** Lets each landmark come from another place, and everything between follow. */
function warpOnto(width: number, height: number, { centre, size }: FaceStudy, pairs: readonly Pair[]): Warp {
  // `to` is measured from the target's centre in face sizes while `from` stays in source pixels,
  // so `bend` takes u and v and gives a place in the source.
  const bend = bent(
    pairs.map(({ to: { x, y } }) => ({ x: (x - centre.x) / size, y: (y - centre.y) / size })),
    pairs.map(({ from }) => from),
    0.0005,
  )
  return warpFrom(width, height, Math.max(4, Math.round(size / 80)), (x, y) => {
    const [u, v] = [(x - centre.x) / size, (y - centre.y) / size]
    // Far from the face the bend isn't asked; -1e5 lies outside the source, so `laidOnto` skips
    // those pixels.
    return Math.abs(u) > 0.9 || Math.abs(v) > 1.1 ? { x: -1e5, y: -1e5 } : bend(u, v)
  })
}

const outlines = new Set([...leftEye, ...rightEye, ...lips, ...mouth, ...leftBrow, ...rightBrow, ...oval])
/** Every place would take four times as long to bend and look the same. */
const anchors = Array.from({ length: 468 }, (_, index) => index).filter(
  (index) => index % 3 === 0 || outlines.has(index),
)

/** Places that the nose or a cheek hides on either head: whatever lies there belongs to something nearer. */
function foldedIn(places: readonly Point[], from: (index: number) => Point): Set<number> {
  const result = new Set<number>()
  for (let at = 0; at < canon.triangles.length; at += 3) {
    const corners = canon.triangles.slice(at, at + 3) as [number, number, number]
    const [there, here] = [corners.map((index) => places[index]!), corners.map(from)] as [Triangle, Triangle]
    const plain = corners.map((index) => ({ x: canon.points[index]![0], y: -canon.points[index]![1] })) as Triangle
    const way = Math.sign(areaOfTriangle(...plain))
    // A triangle that has turned over or shrunk to nothing on either head no longer has the sign
    // of its plain shape. All three corners go then, even if a neighbouring triangle still shows
    // them.
    if (areaOfTriangle(...there) * way <= 0 || areaOfTriangle(...here) * way <= 0)
      for (const index of corners) result.add(index)
  }
  return result
}

type Triangle = [Point, Point, Point]

/** A face bent onto another head. In a mirror a look aside would become a squint: such a face `looksAhead`. */
export function laidOnto(source: Head, target: Head, places: Point[], looksAhead = false): Head {
  const { width, height } = target.picture
  const { size } = target.face
  const outline = pointsAt(target.face.landmarks, oval)
  const folded = foldedIn(places, source.face.at)
  // Right beside the outline, which moves less, the plate would fold.
  const isFree = (index: number) => {
    const { x, y } = target.face.at(index)
    return (
      !folded.has(index) &&
      (oval.includes(index) || outline.every((one) => Math.hypot(one.x - x, one.y - y) > size * 0.08))
    )
  }
  const pairs = anchors.filter(isFree).map((index) => ({ from: source.face.at(index), to: places[index]! }))
  const looks = looksAhead ? lookingAhead(source.face, places) : []
  const warp = warpOnto(width, height, target.face, [...pairs, ...looks])
  const { width: lastX, height: lastY } = source.picture
  // Skin is read as free rather than covered, so that a pixel never written, which stays 0, comes
  // out as covered 1. The order must match the names taken from `results` below.
  const planes = [
    ...planesOf(source.picture),
    source.covered.map((value) => 1 - value),
    ...[source.beard, source.glasses],
  ]
  const results = planes.map(() => new Float32Array(width * height))
  const [red, green, blue, free, beard, glasses] = results as [Values, Values, Values, Values, Values, Values]
  // Only x and y move to `places`; depth, and landmarks beyond the end of `places`, stay those of
  // the target.
  const landmarks = target.face.landmarks.slice()
  for (const [index, { x, y }] of places.entries()) landmarks.set([x, y], index * 3)
  const face = faceStudy(landmarks)
  const hides = !looksAhead && folded.size > 0
  const relief = hides ? turnedOnto(source.face, face, width, height) : undefined
  const drawn = relief && product(relief.known, areaOf(target.face, width, height)(oval, 0.86, 0.05))
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const shift = shiftAt(warp, x, y)
      const at = y * width + x
      const share = drawn?.[at] ?? 0
      // With a share of 0.5, a bend to 100 and a relief at 110 read at 105; without a relief the
      // share is 0 and the bend alone counts.
      const fromX = mix(x + shift.x, relief?.planes[0][at] ?? 0, share)
      const fromY = mix(y + shift.y, relief?.planes[1][at] ?? 0, share)
      if (fromX < 0 || fromY < 0 || fromX > lastX - 1 || fromY > lastY - 1) continue
      readSharp(planes, lastX, lastY, fromX, fromY, results, at)
    }
  }
  return {
    picture: { width, height, red, green, blue },
    face,
    covered: free.map((value) => clamp(1 - value)),
    beard: beard.map((value) => clamp(value)),
    glasses: glasses.map((value) => clamp(value)),
  }
}
