import { nostrils, oval } from '@server/generator/faces/landmarks'
import { type FaceStudy, faceStudy, outlinesOf } from '@server/generator/faces/study'
import { blended } from '@server/generator/pixels/blend'
import { cropped, cutValues, type Picture, type Values } from '@server/generator/pixels/picture'
import { filled, grown } from '@server/generator/pixels/shapes'
import { blurred, merged } from '@server/generator/pixels/values'
import { clamp, smoothStep } from '@/platform/numbers'

/** What a look is drawn from. */
export interface Subject {
  picture: Picture
  /** Pens and brushes are sized by it: a thousandth of the longer side, or less for the small face of a group. */
  unit: number
  /** Decides grain and paper; in a film it stays the same for every frame. */
  seed: number
  /** Whose likeness counts; each is drawn by itself. */
  faces?: readonly FaceStudy[] | undefined
  /** Where people are, if that is known: what is behind them is drawn with less. */
  person?: Values | undefined
  marks?: Marks
}

/** What a hand that draws people knows of a face. */
export interface Marks {
  /** Folds and soft shadows stay away from here. */
  skin: Values
  /** The same and the forehead above it, up into the hair. */
  face: Values
  /** Eyes, brows, nostrils and lips: they make the likeness. */
  features: Values
  /** One light place, however many teeth are seen. */
  teeth: Values
}

/** A thinner pen would leave nothing but grey. */
const finest = 0.6

export const unitOf = ({ width, height }: Picture): number => Math.max(finest, Math.max(width, height) / 1000)

/** The whole picture, and then each face by itself, with finer tools the smaller it is. */
export function withFaces(subject: Subject, draw: (subject: Subject) => Picture): Picture {
  const { picture, unit, faces = [], person } = subject
  let result = draw(subject)
  for (const face of faces) {
    const { centre, size } = face
    const [x, y] = [Math.max(0, Math.floor(centre.x - size * 1.3)), Math.max(0, Math.floor(centre.y - size * 1.5))]
    const width = Math.min(picture.width, Math.ceil(centre.x + size * 1.3)) - x
    const height = Math.min(picture.height, Math.ceil(centre.y + size * 1.4)) - y
    if (width < 8 || height < 8) continue
    const own = faceStudy(face.landmarks.map((value, index) => value - [x, y, 0][index % 3]!))
    const drawn = draw({
      ...subject,
      picture: cropped(picture, x, y, width, height),
      person: person && cutValues(person, picture.width, picture.height, x, y, width, height),
      unit: Math.min(unit, Math.max(finest, size / 320)),
      marks: marksOf(own, width, height),
    })
    const head = new Float32Array(width * height)
    for (let at = 0; at < head.length; at++) {
      const [right, down] = [(at % width) - own.centre.x, Math.floor(at / width) - own.centre.y]
      head[at] = smoothStep(Math.hypot(right / 0.95, down / 1.1) / size, 1.1, 0.8)
    }
    result = pasted(result, blended(cropped(result, x, y, width, height), drawn, head), x, y)
  }
  return result
}

function pasted(picture: Picture, part: Picture, x: number, y: number): Picture {
  for (const name of ['red', 'green', 'blue'] as const)
    for (let row = 0; row < part.height; row++)
      picture[name].set(part[name].subarray(row * part.width, (row + 1) * part.width), (y + row) * picture.width + x)
  return picture
}

function marksOf(face: FaceStudy, width: number, height: number): Marks {
  const { eyes, brows, lips, mouth } = outlinesOf(face, width, height)
  // The line of the jaw is drawn, and the one where hair begins.
  const skin = filled(width, height, grown(oval.map(face.at), 0.94), face.size * 0.02)
  const nose = filled(width, height, grown(nostrils.map(face.at), 1.3), face.size * 0.01)
  const near = blurred(merged(eyes, brows, lips, nose), width, height, face.size * 0.015)
  const forehead = filled(
    width,
    height,
    oval.map((index) => face.from(index, 0, -0.17)),
    face.size * 0.03,
  )
  return { skin, face: merged(skin, forehead), features: near.map((value) => clamp(value * 1.8)), teeth: mouth }
}
