/** Integers from 0 up to below a limit, in an order without a pattern that is the same each time. */
export function randomIntegers(): (below: number) => number {
  let state = 1
  return (below) => {
    state ^= state << 13
    state ^= state >>> 17
    state ^= state << 5
    return (((state >>> 0) * below) / 4_294_967_296) | 0
  }
}
