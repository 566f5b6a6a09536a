import { lips, oval, place, pointsAt } from '@server/generator/faces/landmarks'
import { peopleSeen } from '@server/generator/faces/seenPeople'
import { type FaceStudy, outlinesOf, type Study } from '@server/generator/faces/study'
import { joined } from '@server/generator/pixels/blend'
import { colourMatched } from '@server/generator/pixels/colour'
import { meshed } from '@server/generator/pixels/mesh'
import { cropped, cutValues, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { randomFrom } from '@server/generator/pixels/random'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, combine, luminanceOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import type { BodyKinds } from '@/engine/vision/bodyKinds'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Puts the face of one picture onto one person of another; shape, light and colour are those of the new place. */
export async function swapped(
  source: Study,
  sourceFace: FaceStudy,
  target: Study,
  targetFace: FaceStudy,
): Promise<Picture> {
  const part = around(target, targetFace)
  const { study, face, left, top } = part
  const [hair, covered] = [
    overFace(await peopleSeen(source), source, sourceFace).loose,
    overFace(await peopleSeen(target), target, targetFace).all,
  ]
  const { width: w, height: h } = study.picture
  const kept = cutValues(covered, target.picture.width, target.picture.height, left, top, w, h)
  const worn = wornFace(source, sourceFace, hair, study, face, kept)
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

/** What lies over a face, such as hair, glasses, hands and leaves; a beard belongs to it. */
function overFace({ hair, things, body, background }: BodyKinds, { picture }: Study, face: FaceStudy) {
  const { width, height } = picture
  const outline = pointsAt(face.landmarks, oval)
  const [whole, middle] = [1.05, 1].map((by) => filled(width, height, grown(outline, by), face.size * 0.02)) as [
    Values,
    Values,
  ]
  const nose = face.at(place.noseBase)
  const loose = hair.map((value, at) => {
    const leaf = background[at]! * middle[at]!
    if (!value || !whole[at]) return Math.max(value, leaf)
    const below = ((at % width) - nose.x) * face.down.x + (Math.floor(at / width) - nose.y) * face.down.y
    return Math.max(leaf, value * (1 - whole[at]! * smoothStep(below / face.size, -0.08, 0.02)))
  })
  return { loose, all: loose.map((value, at) => Math.min(1, value + things[at]! + body[at]!)) }
}

/** `hair` is what hangs over the face that is taken, `covered` what lies over the one that it comes onto. */
function wornFace(
  source: Study,
  sourceFace: FaceStudy,
  hair: Values,
  target: Study,
  face: FaceStudy,
  covered: Values,
): Picture {
  const { width, height } = target.picture
  // Hair over the forehead stays behind: its alpha is 0, and the new place shows its own forehead there.
  const hidden = blurred(hair, source.picture.width, source.picture.height, sourceFace.size * 0.05)
  const bare = bareForehead(source, sourceFace)
  const worn = {
    ...source.picture,
    alpha: combine(hidden, bare, (value, open) => smoothStep(value, 0.14, 0.01) * open),
  }
  const laid = meshed(worn, meshPoints(sourceFace), meshPoints(face), width, height)
  const cover = blurred(laid.alpha!, width, height, face.size * 0.02)
  // A mouth opens and closes with the cheeks around it: where the two differ, the place keeps its own expression.
  const [laughs, laughed] = [isMouthOpen(face), isMouthOpen(sourceFace)]
  const kept =
    laughs === laughed
      ? outlinesOf(face, width, height).mouth
      : filled(width, height, grown(pointsAt(face.landmarks, lips), 2.05), 1)
  const open = laughs || laughed ? blurred(kept, width, height, face.size * (laughs === laughed ? 0.006 : 0.06)) : null
  const mask = faceMask(target, face, covered).map(
    (value, at) => value * smoothStep(cover[at]!, 0.55, 1) * (1 - (open ? smoothStep(open[at]!, 0.2, 0.7) : 0)),
  )
  const inner = filled(width, height, grown(pointsAt(face.landmarks, oval), 0.8), face.size * 0.01).map(
    (value, at) => value * clamp(laid.alpha![at]!),
  )
  const matched = colourMatched(laid, inner, target.picture, inner, 0.9)
  const { picture: lit, seen } = relit(matched, target.picture, inner, face.size)
  return joined(
    target.picture,
    filledAround(asFine(lit, target.picture, inner), target.picture),
    combine(mask, seen, (value, share) => value * share),
  )
}

/** 0 where a hat or its shadow lies on the forehead: there is no skin to take along. */
function bareForehead({ picture, light }: Study, face: FaceStudy): Values {
  const { width, height } = picture
  const even = blurred(light, width, height, face.size * 0.025)
  const start = face.at(9)
  // Of a face at the border this place can lie outside.
  const usual = even[Math.round(clamp(start.y, 0, height - 1)) * width + Math.round(clamp(start.x, 0, width - 1))]!
  const open = new Float32Array(light.length).fill(1)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const above = -((x - start.x) * face.down.x + (y - start.y) * face.down.y) / face.size
      const at = y * width + x
      if (above > 0.03)
        open[at] = mix(1, smoothStep(even[at]! / (usual + 0.01), 0.6, 0.82), smoothStep(above, 0.03, 0.12))
    }
  }
  return blurred(open, width, height, face.size * 0.03)
}

/** As sharp and as grainy as the photo that it comes into. */
function asFine(picture: Picture, like: Picture, mask: Values): Picture {
  const { width, height } = picture
  const detailOf = (one: Picture) => {
    const light = luminanceOf(one)
    const even = blurred(light, width, height, 1)
    const fine = combine(light, even, (value, soft) => value - soft)
    // The middle one: brows and lashes are sharp in any photo.
    const some = fine
      .filter((_, at) => mask[at]! > 0.9 && at % 3 === 0)
      .map(Math.abs)
      .sort()
    return { fine, amount: some[some.length >> 1] ?? 0 }
  }
  const [here, there] = [detailOf(picture), detailOf(like)]
  if (here.amount > there.amount * 1.25) {
    const share = clamp(1 - there.amount / here.amount, 0, 0.6)
    return mapPlanes(picture, (plane) => combine(plane, here.fine, (value, fine) => value - fine * share))
  }
  if (there.amount < 0.004 || there.amount < here.amount * 1.25) return picture
  const missing = Math.sqrt(there.amount ** 2 - here.amount ** 2) * 1.5
  const random = randomFrom(7)
  const noise = Float32Array.from(here.fine, () => (random() + random() + random() - 1.5) * 2 * missing)
  const soft = blurred(noise, width, height, 0.5)
  return mapPlanes(picture, (plane) => combine(plane, soft, (value, grain) => clamp(value + grain)))
}

/** How far a head is turned: 0 seen from the front, 0.5 and −0.5 where one cheek is hidden. */
function turnOf(face: FaceStudy): number {
  const along = (from: number, to: number) => {
    const [one, other] = [face.at(from), face.at(to)]
    return (other.x - one.x) * face.right.x + (other.y - one.y) * face.right.y
  }
  const left = along(place.leftSide, 1)
  return left / (left + along(1, place.rightSide)) - 0.5
}

/** A hidden cheek cannot be worn, and what is seen from one side does not fit a head that looks to the other. */
export function canWear(source: FaceStudy, target: FaceStudy): boolean {
  const [from, to] = [turnOf(source), turnOf(target)]
  return Math.abs(from) < 0.38 && Math.abs(to) < 0.45 && Math.abs(from - to) < 0.5
}

const isMouthOpen = (face: FaceStudy): boolean => {
  const [upper, lower] = [face.at(13), face.at(14)]
  return Math.hypot(upper.x - lower.x, upper.y - lower.y) > face.size * 0.03
}

/** The mesh and a ring outside it, so that there is something left to blend with. */
function meshPoints(face: FaceStudy): Point[] {
  const outline = pointsAt(face.landmarks, oval)
  const points = Array.from({ length: 468 }, (_, index) => face.at(index))
  return [...points, ...grown(outline, 1.16).filter((_, index) => index % 2 === 0)]
}

/** What of the face may change: not where hair or a hand lies over it. */
function faceMask(target: Study, face: FaceStudy, covered: Values): Values {
  const { width, height } = target.picture
  const outline = grown(pointsAt(face.landmarks, oval), 0.93)
  const mask = filled(width, height, outline, face.size * 0.025)
  for (let at = 0; at < mask.length; at++) mask[at]! *= 1 - covered[at]!
  return blurred(mask, width, height, face.size * 0.008)
}

/**
 * The coarse light of the new place over the fine shape of the face. What lay in deep shadow shows nothing of the person:
 * `seen` is 0 there.
 */
function relit(picture: Picture, like: Picture, mask: Values, size: number): { picture: Picture; seen: Values } {
  const { width, height } = picture
  const spread = size * 0.13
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
  const wanted = combine(there, here, (value, own) => (value + 0.03) / (own + 0.03))
  const gain = combine(wanted, weight, (value, share) =>
    mix(1, clamp(value, 0.45, 2.1), 0.84 * Math.min(1, share * 2.5)),
  )
  return {
    picture: mapPlanes(picture, (plane) => combine(plane, gain, (value, by) => clamp(value * by))),
    seen: combine(wanted, weight, (value, share) => (share < 0.1 ? 1 : smoothStep(value, 2.1, 1.45))),
  }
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
