/** A picture as it lies in memory: three planes of their own, or views into one that hold every `step`th value. */
export interface Surface {
  readonly width: number
  readonly height: number
  readonly planes: readonly [red: Channel, green: Channel, blue: Channel]
  readonly step: number
  /** The value of full light. */
  readonly most: number
}

type Channel = Float32Array | Uint8ClampedArray

export type Colours = readonly [red: Float32Array, green: Float32Array, blue: Float32Array]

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

/** `hole` and `avoid` are 1 where something is to be filled, and where nothing may be copied from. */
export function groundOf(
  surface: Surface,
  hole: Uint8Array,
  avoid: Uint8Array | undefined,
  part: Part,
  width: number,
  height: number,
): Ground {
  const share = (marks: Uint8Array) => reducedPart(marks, 1, surface.width, part, width, height)
  const small = Uint8Array.from(share(hole), (value) => (value > 0.01 ? 1 : 0))
  const others = avoid && share(avoid)
  return {
    width,
    height,
    colours: coloursOf(surface, part, width, height),
    hole: small,
    closed: small.map((value, at) => value || (others && others[at]! > 0.12 ? 1 : 0)),
  }
}

export const coloursOf = ({ planes, step, most, width: across }: Surface, part: Part, width: number, height: number) =>
  planes.map((plane) =>
    reducedPart(plane, step, across, part, width, height).map((value) => value / most),
  ) as unknown as Colours

/** Each pixel is the mean of those it stands for. Cutting the part out first would copy a large photo in vain. */
function reducedPart(
  plane: Channel | Uint8Array,
  step: number,
  across: number,
  part: Part,
  width: number,
  height: number,
): Float32Array {
  const result = new Float32Array(width * height)
  for (let y = 0; y < height; y++) {
    const from = part.top + Math.floor((y * part.height) / height)
    const until = Math.max(from + 1, part.top + Math.floor(((y + 1) * part.height) / height))
    for (let x = 0; x < width; x++) {
      const start = part.left + Math.floor((x * part.width) / width)
      const end = Math.max(start + 1, part.left + Math.floor(((x + 1) * part.width) / width))
      let sum = 0
      for (let row = from; row < until; row++)
        for (let at = row * across + start; at < row * across + end; at++) sum += plane[at * step]!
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
