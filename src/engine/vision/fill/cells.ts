import { windowMeans } from '@/engine/vision/trained/colourFit'

/** So often open cells are evened out between those around. */
const relaxations = 150

/** The gently bent surfaces that come closest to the values on the ground. */
export function surfacesOn(planes: Float32Array[], ground: Float32Array, across: number): Float32Array[] {
  const shared = (one: Float32Array, other: Float32Array) =>
    ground.reduce((sum, value, cell) => sum + value * one[cell]! * other[cell]!, 0)
  const bends: Float32Array[] = []
  for (const [right, below] of [
    [0, 0],
    [1, 0],
    [0, 1],
    [2, 0],
    [1, 1],
    [0, 2],
  ] as const) {
    const bend = ground.map(
      (_, cell) => ((cell % across) / across) ** right * (Math.floor(cell / across) / across) ** below,
    )
    for (const one of bends) {
      const share = shared(bend, one)
      for (let cell = 0; cell < bend.length; cell++) bend[cell]! -= share * one[cell]!
    }
    const length = Math.sqrt(shared(bend, bend))
    if (length > 1e-3) bends.push(bend.map((value) => value / length))
  }
  return planes.map((plane) => {
    const shares = bends.map((bend) => shared(plane, bend))
    return plane.map((_, cell) => shares.reduce((sum, share, index) => sum + share * bends[index]![cell]!, 0))
  })
}

/** Means of what lies on the ground alone. */
export function meansOn(plane: Float32Array, ground: Float32Array, across: number, down: number, reach: number) {
  const share = windowMeans(ground, across, down, reach)
  const sums = windowMeans(
    plane.map((value, cell) => value * ground[cell]!),
    across,
    down,
    reach,
  )
  return sums.map((sum, cell) => (share[cell]! > 1e-4 ? sum / share[cell]! : plane[cell]!))
}

/** Values of the ground, and between them what lies evenly between those around. */
export function goneOn(plane: Float32Array, ground: Float32Array, across: number, down: number): Float32Array {
  const result = plane.slice()
  const open = Array.from(ground.keys()).filter((cell) => !ground[cell])
  // From afar first, so that the middle of a large hole is near its end already.
  for (let reach = Math.max(across, down); reach >= 1; reach >>= 1) {
    const near = meansOn(plane, ground, across, down, reach)
    const share = windowMeans(ground, across, down, reach)
    for (const cell of open) if (share[cell]! > 1e-4) result[cell] = near[cell]!
  }
  for (let round = 0; round < relaxations; round++)
    for (const cell of open) {
      const [x, y] = [cell % across, Math.floor(cell / across)]
      const left = result[x ? cell - 1 : cell]!
      const right = result[x < across - 1 ? cell + 1 : cell]!
      const above = result[y ? cell - across : cell]!
      const below = result[y < down - 1 ? cell + across : cell]!
      result[cell] = (left + right + above + below) / 4
    }
  return result
}

/** Reads the plane of cells as evenly as its pixels lie between them. */
export function between(plane: Float32Array, across: number, down: number, width: number, height: number) {
  return (x: number, y: number): number => {
    const column = Math.max(0, Math.min(across - 1, ((x + 0.5) * across) / width - 0.5))
    const row = Math.max(0, Math.min(down - 1, ((y + 0.5) * down) / height - 0.5))
    const [left, top] = [Math.floor(column), Math.floor(row)]
    const [right, below] = [Math.min(across - 1, left + 1), Math.min(down - 1, top + 1) * across]
    const upper =
      plane[top * across + left]! + (plane[top * across + right]! - plane[top * across + left]!) * (column - left)
    const lower = plane[below + left]! + (plane[below + right]! - plane[below + left]!) * (column - left)
    return upper + (lower - upper) * (row - top)
  }
}
