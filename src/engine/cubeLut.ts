import { clamp } from '@/platform/numbers'

/** Four rows of five columns: red, green, blue and alpha out of red, green, blue, alpha and an offset up to 255. */
export type ColorMatrix = number[]

export const identityMatrix: ColorMatrix = [1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0]

type Row = [number, number, number]

/** Reads a ".cube" colour table for drawing: three values from 0 to 1 per colour, red changing fastest. */
export function readCubeLut(text: string): { size: number; values: Float32Array } | null {
  const table = readRows(text)
  if (!table) return null
  const values = table.rows.flat().map((value) => (Number.isNaN(value) ? 1 : clamp(value)))
  return { size: table.size, values: Float32Array.from(values) }
}

/** The table's size and colours as they stand there; lines that mean nothing are passed over. */
function readRows(text: string): { size: number; rows: Row[] } | null {
  let size = 0
  const rows: Row[] = []
  for (const line of text.split('\n')) {
    const words = line.trim().split(/\s+/)
    if (line.trim().startsWith('LUT_3D_SIZE')) size = /^[+-]?\d+$/.test(words.at(-1)!) ? Number(words.at(-1)) : 0
    else if (words.length >= 3 && words.slice(0, 3).every(isNumber)) rows.push(words.slice(0, 3).map(Number) as Row)
  }
  return size > 0 && rows.length === size ** 3 ? { size, rows } : null
}

const isNumber = (word: string): boolean => /^nan$/i.test(word) || !Number.isNaN(Number(word))

/** The colour matrix that comes closest to a ".cube" table; null when there is no table or no single answer. */
export function fitCubeLutToMatrix(text: string): ColorMatrix | null {
  const table = readRows(text)
  if (!table || table.size < 2) return null
  const { size, rows } = table
  // Least squares: one equation per input channel and offset, with the three output channels as right-hand sides.
  const equations = Array.from({ length: 4 }, () => new Array<number>(7).fill(0))
  for (const [index, output] of rows.entries()) {
    const place = [index % size, Math.floor(index / size) % size, Math.floor(index / size ** 2)]
    const input = [...place.map((step) => step / (size - 1)), 1]
    for (let row = 0; row < 4; row++) {
      for (let column = 0; column < 7; column++) {
        equations[row]![column]! += input[row]! * (column < 4 ? input[column]! : output[column - 4]!)
      }
    }
  }
  const solved = solve(equations)
  if (!solved) return null
  const channel = (at: number) => [solved[0]![at]!, solved[1]![at]!, solved[2]![at]!, 0, solved[3]![at]! * 255]
  return [...channel(4), ...channel(5), ...channel(6), 0, 0, 0, 1, 0]
}

/** Gauss-Jordan elimination in place; null for equations that depend on each other. */
export function solve(rows: number[][]): number[][] | null {
  for (let column = 0; column < rows.length; column++) {
    let pivot = column
    for (let row = column + 1; row < rows.length; row++) {
      if (Math.abs(rows[row]![column]!) > Math.abs(rows[pivot]![column]!)) pivot = row
    }
    const top = rows[pivot]!
    // The comparison is this way round so that a value that is no number fails too.
    if (!(Math.abs(top[column]!) >= 1e-12)) return null
    rows[pivot] = rows[column]!
    rows[column] = top.map((value) => value / top[column]!)
    for (let row = 0; row < rows.length; row++) {
      const factor = rows[row]![column]!
      if (row !== column) rows[row] = rows[row]!.map((value, at) => value - factor * rows[column]![at]!)
    }
  }
  return rows
}

/** The matrix at a strength in percent. */
export function lerpColorMatrix(matrix: ColorMatrix, percent: number): ColorMatrix {
  const share = clamp(percent / 100)
  return matrix.map((value, at) => identityMatrix[at]! + (value - identityMatrix[at]!) * share)
}

/** What makes `target` out of a picture that `base` was already applied to; null when `base` cannot be undone. */
export function relativeColorMatrix(base: ColorMatrix, target: ColorMatrix): ColorMatrix | null {
  const m = (row: number, column: number) => base[(row % 3) * 5 + (column % 3)]!
  const cofactor = (row: number, column: number) =>
    m(row + 1, column + 1) * m(row + 2, column + 2) - m(row + 1, column + 2) * m(row + 2, column + 1)
  const determinant = m(0, 0) * cofactor(0, 0) + m(0, 1) * cofactor(0, 1) + m(0, 2) * cofactor(0, 2)
  if (!(Math.abs(determinant) >= 1e-9)) return null
  const row = (output: number) => {
    const colours = [0, 1, 2].map((column) =>
      [0, 1, 2].reduce((sum, k) => sum + (target[output * 5 + k]! * cofactor(column, k)) / determinant, 0),
    )
    const offset = colours.reduce((rest, value, input) => rest - value * base[input * 5 + 4]!, target[output * 5 + 4]!)
    return [...colours, 0, offset]
  }
  return [...row(0), ...row(1), ...row(2), 0, 0, 0, 1, 0]
}
