import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { type FaceParts, type FaceStudy, partsOf, type Study } from '@server/generator/faces/study'
import { joined } from '@server/generator/pixels/blend'
import { colourMatched } from '@server/generator/pixels/colour'
import { meshed } from '@server/generator/pixels/mesh'
import { cropped, cutValues, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, clamp, luminanceOf, mix, smooth } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'

/** Puts the face of one picture onto one person of another; shape, light and colour are those of the new place. */
export function swapped(source: Study, sourceFace: FaceStudy, target: Study, targetFace: FaceStudy): Picture {
  const part = around(target, targetFace)
  const { study, face, left, top } = part
  const worn = wornFace(source, sourceFace, study, face, partsOf(study, face))
  const result = {
    ...target.picture,
    red: target.picture.red.slice(),
    green: target.picture.green.slice(),
    blue: target.picture.blue.slice(),
  }
  const width = target.picture.width
  for (const name of ['red', 'green', 'blue'] as const) {
    for (let y = 0; y < worn.height; y++) {
      result[name].set(worn[name].subarray(y * worn.width, (y + 1) * worn.width), (top + y) * width + left)
    }
  }
  return result
}

/** Only the head and a little around it: a group photo has many faces, and most of it stays as it is. */
function around(target: Study, face: FaceStudy): { study: Study; face: FaceStudy; left: number; top: number } {
  const { picture } = target
  const left = Math.max(0, Math.floor(face.centre.x - face.size * 1.1))
  const top = Math.max(0, Math.floor(face.centre.y - face.size * 1.2))
  const width = Math.min(picture.width, Math.ceil(face.centre.x + face.size * 1.1)) - left
  const height = Math.min(picture.height, Math.ceil(face.centre.y + face.size * 1.2)) - top
  const cut = (values: Values) => cutValues(values, picture.width, picture.height, left, top, width, height)
  const moved: FaceStudy = {
    ...face,
    centre: { x: face.centre.x - left, y: face.centre.y - top },
    landmarks: face.landmarks.map((value, index) =>
      index % 3 === 0 ? value - left : index % 3 === 1 ? value - top : value,
    ),
    at: (index) => ({ x: face.at(index).x - left, y: face.at(index).y - top }),
    from: (start, right, down) => {
      const point = face.from(typeof start === 'number' ? start : { x: start.x + left, y: start.y + top }, right, down)
      return { x: point.x - left, y: point.y - top }
    },
  }
  const study = {
    ...target,
    picture: cropped(picture, left, top, width, height),
    person: cut(target.person),
    light: cut(target.light),
  }
  return { study, face: moved, left, top }
}

function wornFace(source: Study, sourceFace: FaceStudy, target: Study, face: FaceStudy, parts: FaceParts): Picture {
  const { width, height } = target.picture
  // Hair over the forehead stays behind: its alpha is 0, and the new place shows its own forehead there.
  const hair = blurred(
    partsOf(source, sourceFace).hair,
    source.picture.width,
    source.picture.height,
    sourceFace.size * 0.02,
  )
  const worn = { ...source.picture, alpha: hair.map((value) => smooth(0.3, 0.04, value)) }
  const laid = meshed(worn, meshPoints(sourceFace), meshPoints(face), width, height)
  const cover = blurred(laid.alpha!, width, height, face.size * 0.02)
  const mask = faceMask(target, face, parts).map((value, at) => value * smooth(0.55, 1, cover[at]!))
  const inner = filled(width, height, grown(pointsAt(face.landmarks, oval), 0.8), face.size * 0.01).map(
    (value, at) => value * clamp(laid.alpha![at]!),
  )
  const matched = colourMatched(laid, inner, target.picture, inner, 0.9)
  return joined(target.picture, filledAround(relit(matched, target.picture, inner, face.size), target.picture), mask)
}

/** The mesh and a ring outside it, so that there is something left to blend with. */
function meshPoints(face: FaceStudy): Point[] {
  const outline = pointsAt(face.landmarks, oval)
  const points = Array.from({ length: 468 }, (_, index) => face.at(index))
  return [...points, ...grown(outline, 1.16).filter((_, index) => index % 2 === 0)]
}

/** What of the face may change: not where hair or a hand lies over it. */
function faceMask(target: Study, face: FaceStudy, parts: FaceParts): Values {
  const { width, height } = target.picture
  const outline = grown(pointsAt(face.landmarks, oval), 0.93)
  const mask = filled(width, height, outline, face.size * 0.025)
  for (let at = 0; at < mask.length; at++) mask[at]! *= 1 - parts.hair[at]!
  return blurred(mask, width, height, face.size * 0.008)
}

/** The coarse light of the new place over the fine shape of the face. */
function relit(picture: Picture, like: Picture, mask: Values, size: number): Picture {
  const { width, height } = picture
  const spread = size * 0.16
  const weight = blurred(mask, width, height, spread)
  const coarse = (plane: Values) => {
    const soft = blurred(
      plane.map((value, at) => value * mask[at]!),
      width,
      height,
      spread,
    )
    return soft.map((value, at) => value / (weight[at]! + 0.02))
  }
  const [here, there] = [coarse(luminanceOf(picture)), coarse(luminanceOf(like))]
  const gain = here.map((value, at) =>
    mix(1, clamp((there[at]! + 0.03) / (value + 0.03), 0.55, 1.8), 0.7 * Math.min(1, weight[at]! * 2.5)),
  )
  return mapPlanes(picture, (plane) => plane.map((value, at) => clamp(value * gain[at]!)))
}

function filledAround(top: Picture, bottom: Picture): Picture {
  const alpha = top.alpha!
  const fill = (plane: Values, other: Values) => plane.map((value, at) => mix(other[at]!, value, clamp(alpha[at]!)))
  return {
    ...bottom,
    red: fill(top.red, bottom.red),
    green: fill(top.green, bottom.green),
    blue: fill(top.blue, bottom.blue),
  }
}

/** The face at a point of the picture, or the nearest one within about a face's length. */
export function faceAt(study: Study, point: Point): FaceStudy | undefined {
  return study.faces
    .map((face) => ({ face, away: Math.hypot(face.centre.x - point.x, face.centre.y - point.y) / face.size }))
    .filter(({ away }) => away < 1.2)
    .sort((one, other) => one.away - other.away)[0]?.face
}
