import type { Box, Face } from '@/engine/vision/models'
import { filledOutline, outlines } from '@/engine/vision/outlines'
import { resized } from '@/engine/vision/sampling'
import type { Pixels } from '@/platform/codec'
import { smoothStep } from '@/platform/numbers'

/** Masks of `width` × `height` values from 0 to 255 that cover `box`, which is in whole pixels of the picture. */
export interface FaceParts {
  box: Box
  width: number
  height: number
  skin: Uint8ClampedArray
  hair: Uint8ClampedArray
  brows: Uint8ClampedArray
  eyes: Uint8ClampedArray
  lips: Uint8ClampedArray
  teeth: Uint8ClampedArray
}

/** Large faces are looked at in this size: soft edges need no more. */
const longestSide = 384
/** Room around the face in which hair is looked for, as shares of the face. */
const hairRoom = { above: 0.7, beside: 0.6, below: 0.5 }

type Color = [number, number, number]

/** The parts of a face: outlines between its landmarks, and colours where no landmark tells, as for hair and teeth. */
export function facePartsOf(picture: Pixels, face: Face, person: Uint8ClampedArray): FaceParts | null {
  const { landmarks } = face
  if (!landmarks) return null
  const box = roomAround(face.box, picture)
  const scale = Math.min(1, longestSide / Math.max(box.width, box.height))
  const [width, height] = [Math.max(1, Math.round(box.width * scale)), Math.max(1, Math.round(box.height * scale))]
  const { data } = resized(picture, width, height, box)

  const fill = (name: keyof typeof outlines) => filledOutline(landmarks, outlines[name], box, width, height)
  const both = (one: Uint8ClampedArray, other: Uint8ClampedArray) => one.map((value, at) => Math.max(value, other[at]!))
  const oval = fill('face')
  const mouth = fill('mouth')
  const eyes = both(fill('rightEye'), fill('leftEye'))
  const brows = both(fill('rightBrow'), fill('leftBrow'))
  const lips = fill('lips').map((value, at) => value - mouth[at]!)
  const bare = oval.map((value, at) => value - Math.max(eyes[at]!, brows[at]!, lips[at]!, mouth[at]!))
  const skinColor = meanColor(data, bare)

  // Beside and above the face a person is hair, as far as it is no skin.
  const heights = heightsOver(landmarks, box, width, height)
  const around = oval.map((value, at) => {
    const x = box.x + Math.floor(((at % width) + 0.5) / scale)
    const y = box.y + Math.floor((Math.floor(at / width) + 0.5) / scale)
    const here = person[Math.min(picture.height - 1, y) * picture.width + Math.min(picture.width - 1, x)]!
    return ((255 - value) * here) / 255
  })
  const crown = around.map((value, at) =>
    heights[at]! > eyeHeight ? value * smoothStep(distance(data, at * 4, skinColor) / 100) : 0,
  )
  const hairColor = meanColor(data, crown)
  const hairShare = (at: number) => {
    const toSkin = distance(data, at * 4, skinColor)
    const toHair = distance(data, at * 4, hairColor)
    return smoothStep((toSkin - toHair) / (toSkin + toHair + 1) + 0.5)
  }

  const mouthColor = meanColor(data, mouth)
  const mouthLight = (mouthColor[0] + mouthColor[1] + mouthColor[2]) / 3
  return {
    box,
    width,
    height,
    eyes,
    brows,
    lips,
    skin: bare.map((value, at) => (value ? value * (1 - hairShare(at)) : 0)),
    // Clothes begin somewhere below the chin: hair is believed there less and less.
    hair: around.map((value, at) => (value ? value * hairShare(at) * smoothStep(heights[at]! / 0.3 + 1) : 0)),
    // Teeth are the bright and nearly colourless part of an open mouth.
    teeth: mouth.map((value, at) => {
      if (!value) return 0
      const [red, green, blue] = [data[at * 4]!, data[at * 4 + 1]!, data[at * 4 + 2]!]
      const paleness = Math.min(red, green, blue) / Math.max(1, red, green, blue)
      const light = (red + green + blue) / 3
      return value * smoothStep((paleness - 0.45) / 0.2) * smoothStep((light - mouthLight * 0.6) / 40)
    }),
  }
}

function roomAround(face: Box, picture: Pixels): Box {
  const x = Math.max(0, Math.floor(face.x - face.width * hairRoom.beside))
  const y = Math.max(0, Math.floor(face.y - face.height * hairRoom.above))
  return {
    x,
    y,
    width: Math.min(picture.width, Math.ceil(face.x + face.width * (1 + hairRoom.beside))) - x,
    height: Math.min(picture.height, Math.ceil(face.y + face.height * (1 + hairRoom.below))) - y,
  }
}

const eyeHeight = 0.6

/** How high each pixel lies along the face: 0 at the chin, 1 at the top of the forehead. */
function heightsOver(landmarks: Float32Array, box: Box, width: number, height: number): Float32Array {
  const [chin, top] = [152 * 3, 10 * 3]
  const up = { x: landmarks[top]! - landmarks[chin]!, y: landmarks[top + 1]! - landmarks[chin + 1]! }
  const length = up.x ** 2 + up.y ** 2
  const heights = new Float32Array(width * height)
  for (let at = 0; at < heights.length; at++) {
    const x = box.x + ((at % width) * box.width) / width - landmarks[chin]!
    const y = box.y + (Math.floor(at / width) * box.height) / height - landmarks[chin + 1]!
    heights[at] = (x * up.x + y * up.y) / length
  }
  return heights
}

function meanColor(data: Uint8ClampedArray, mask: Uint8ClampedArray): Color {
  let [red, green, blue, weight] = [0, 0, 0, 1e-6]
  for (let at = 0; at < mask.length; at++) {
    red += data[at * 4]! * mask[at]!
    green += data[at * 4 + 1]! * mask[at]!
    blue += data[at * 4 + 2]! * mask[at]!
    weight += mask[at]!
  }
  return [red / weight, green / weight, blue / weight]
}

const distance = (data: Uint8ClampedArray, at: number, [red, green, blue]: Color): number =>
  Math.sqrt((data[at]! - red) ** 2 + (data[at + 1]! - green) ** 2 + (data[at + 2]! - blue) ** 2)
