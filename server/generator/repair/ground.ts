import { type Picture, planesOf, type Values } from '@server/generator/pixels/picture'

export type Colours = readonly [red: Values, green: Values, blue: Values]

/** A part of a picture, in pixels. */
export interface Part {
  left: number
  top: number
  width: number
  height: number
}

/** A small copy of a picture with a hole, on which is decided what goes where. */
export interface Ground {
  width: number
  height: number
  colours: Colours
  hole: Uint8Array
  /** Nothing is copied from here, and nothing has to fit to it: other people, and the hole itself. */
  closed: Uint8Array
}

export function groundOf(
  picture: Picture,
  mask: Values,
  avoid: Values | undefined,
  part: Part,
  width: number,
  height: number,
): Ground {
  const reduced = (plane: Values) => reducedPart(plane, picture.width, part, width, height)
  const hole = Uint8Array.from(reduced(mask), (value) => (value > 0.01 ? 1 : 0))
  const others = avoid && reduced(avoid)
  return {
    width,
    height,
    colours: coloursOf(picture, part, width, height),
    hole,
    closed: hole.map((value, at) => value || (others && others[at]! > 0.12 ? 1 : 0)),
  }
}

export const coloursOf = (picture: Picture, part: Part, width: number, height: number): Colours =>
  planesOf(picture).map((plane) => reducedPart(plane, picture.width, part, width, height)) as unknown as Colours

/** Each pixel is the mean of those it stands for. Cutting the part out first would copy a large photo in vain. */
function reducedPart(plane: Values, across: number, part: Part, width: number, height: number): Values {
  const result = new Float32Array(width * height)
  for (let y = 0; y < height; y++) {
    const from = part.top + Math.floor((y * part.height) / height)
    const until = Math.max(from + 1, part.top + Math.floor(((y + 1) * part.height) / height))
    for (let x = 0; x < width; x++) {
      const start = part.left + Math.floor((x * part.width) / width)
      const end = Math.max(start + 1, part.left + Math.floor(((x + 1) * part.width) / width))
      let sum = 0
      for (let row = from; row < until; row++)
        for (let at = row * across + start; at < row * across + end; at++) sum += plane[at]!
      result[y * width + x] = sum / ((until - from) * (end - start))
    }
  }
  return result
}

/** How much the colours of two places differ. */
export function differenceOf([red, green, blue]: Colours, one: number, other: number): number {
  const [r, g, b] = [red[one]! - red[other]!, green[one]! - green[other]!, blue[one]! - blue[other]!]
  return r * r + g * g + b * b
}
