// Numbers that lie row by row, and their shapes: the length along each axis.
export type Type = 'float32' | 'int32' | 'bool'
export type Numbers = Float32Array | Int32Array | Uint8Array
export const arrays = { float32: Float32Array, int32: Int32Array, bool: Uint8Array }

export const count = (shape: readonly number[]) => shape.reduce((all, length) => all * length, 1)
export const isSame = (one: readonly number[], other: readonly number[]) => one.join() === other.join()
export const range = (length: number) => Array.from({ length }, (_, at) => at)

/** The shape of two values that are spread over each other. */
export function over(one: readonly number[], other: readonly number[]): number[] {
  const length = Math.max(one.length, other.length)
  const sides = [one, other].map((shape) => [...Array(length - shape.length).fill(1), ...shape])
  return range(length).map((axis) => (sides[0]![axis] === 1 ? sides[1]![axis]! : sides[0]![axis]!))
}

/** How far apart neighbours along each axis of `to` lie in numbers of the shape `from`: 0 where one is spread. */
export function strides(from: readonly number[], to: readonly number[]): number[] {
  const result = Array(to.length).fill(0)
  let stride = 1
  for (let back = 1; back <= from.length; back++) {
    if (from.at(-back) !== 1) result[to.length - back] = stride
    stride *= from.at(-back)!
  }
  return result
}

/** Where the numbers of a shape lie, row by row. */
export function places(shape: readonly number[], steps: readonly number[], start = 0): number[] {
  return shape.reduce(
    (found, length, axis) => found.flatMap((place) => range(length).map((at) => place + at * steps[axis]!)),
    [start],
  )
}

export const picked = (data: Numbers, where: readonly number[], type: Type): Numbers =>
  arrays[type].from(where.map((place) => data[place]!))
