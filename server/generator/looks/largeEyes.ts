/*
 * Swells both eyes of each known face, then sets a white glint on the irises that are open enough.
 * The faces take turns on one shared picture, so each warp and glint builds on what the face
 * before left behind. Landmarks go through the same rule as the pixels, which keeps the returned
 * faces in line with the returned picture. Without faces the picture passes through as it is.
 */
import { movesOf, type Rule, reshaped, swell, together } from '@server/generator/faces/reshape'
import { type FaceStudy, faceStudy } from '@server/generator/faces/study'
import type { Subject } from '@server/generator/looks/subject'
import { copyOf, type Picture, planesOf } from '@server/generator/pixels/picture'
import { type Point, warped } from '@server/generator/pixels/warp'
import { irises } from '@/engine/vision/faceDetails'
import { mix, smoothStep } from '@/platform/numbers'

/** Landmarks around each eye: its lids in the middle, and its corners. */
const eyes = [
  { upper: 159, lower: 145, corners: [33, 133], iris: irises.right },
  { upper: 386, lower: 374, corners: [362, 263], iris: irises.left },
] as const

/** People as drawn films show them: with large eyes in which a light stands. */
export function withLargeEyes(subject: Subject): Subject {
  let { picture } = subject
  const faces = subject.faces?.map((face) => {
    const grow = together(
      ...eyes.flatMap(({ upper, lower }) => [
        swell(face, upper, 0.15, 0.11, 1.14, 1.3),
        swell(face, lower, 0.15, 0.11, 1.14, 1.3),
      ]),
    )
    picture = warped(picture, reshaped(face, picture.width, picture.height, grow))
    const grown = moved(face, grow)
    picture = withLights(picture, grown)
    return grown
  })
  return { ...subject, picture, faces }
}

/**
 * Works on a copy of the landmarks, three numbers apiece: x and y are replaced, the depth stays.
 * The moves must come in landmark order, as their index finds the place to write to.
 */
function moved(face: FaceStudy, rule: Rule): FaceStudy {
  const landmarks = face.landmarks.slice()
  for (const [index, { to }] of movesOf(face, rule).entries()) landmarks.set([to.x, to.y], index * 3)
  return faceStudy(landmarks, face.clear)
}

const between = (one: Point, other: Point): number => Math.hypot(one.x - other.x, one.y - other.y)

function withLights(picture: Picture, face: FaceStudy): Picture {
  const result = copyOf(picture)
  for (const { upper, lower, corners, iris } of eyes) {
    // Opening by width, so the size of the face does not matter: 40 wide and 9 open gives 0.225
    // and is passed over, 10 open gives 0.25 and gets its light.
    const open = between(face.at(upper), face.at(lower)) / between(face.at(corners[0]), face.at(corners[1]))
    // Laughing eyes are a line, and need no light.
    if (open < 0.24 || face.landmarks.length < irises.left[4] * 3) continue
    const [middle, rim] = [face.at(iris[0]), face.at(iris[1])]
    const radius = between(middle, rim)
    const light = face.from(middle, (-0.34 * radius) / face.size, (-0.34 * radius) / face.size)
    for (let y = Math.floor(light.y - radius); y <= light.y + radius; y++) {
      for (let x = Math.floor(light.x - radius); x <= light.x + radius; x++) {
        if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) continue
        // Fully white up to 0.24 of the iris radius and gone at 0.36: with a radius of 10 that is
        // 2.4 and 3.6 pixels.
        const share = smoothStep(between({ x, y }, light) / radius, 0.36, 0.24)
        for (const plane of planesOf(result))
          plane[y * picture.width + x] = mix(plane[y * picture.width + x]!, 1, share)
      }
    }
  }
  return result
}
