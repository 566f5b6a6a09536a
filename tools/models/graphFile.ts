// Reads a network in the format of TensorFlow.js: its steps, and the numbers that are known.
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { arrays, count, type Numbers, type Type } from './shapes'

/**
 * Whole numbers arrive as text in i and in list, so readers pass them through Number, and s holds
 * base64, which Einsum decodes before it compares.
 */
export interface Options {
  [name: string]: { s?: string; i?: string; b?: boolean; type?: string; list?: { i: string[] } }
}
interface GraphStep {
  name: string
  op: string
  input?: string[]
  attr?: Options
}
interface GraphFile {
  modelTopology: { node: GraphStep[] }
  weightsManifest: { paths: string[]; weights: { name: string; shape: number[]; dtype: Type }[] }[]
}

interface Constant {
  shape: number[]
  type: Type
  data: Numbers
}

export async function readGraph(path: string) {
  const { modelTopology, weightsManifest } = JSON.parse(await readFile(path, 'utf8')) as GraphFile
  const known = new Map<string, Constant>()
  for (const { paths, weights } of weightsManifest) {
    // The parts are joined before anything is cut out, so an array may begin in one part and end
    // in the next. Promise.all keeps the listed order, on which the offsets below depend.
    const bytes = Buffer.concat(await Promise.all(paths.map((name) => readFile(join(dirname(path), name)))))
    let at = 0
    for (const { name, shape, dtype: type } of weights) {
      const end = at + count(shape) * arrays[type].BYTES_PER_ELEMENT
      // The copy gives the array a buffer of its own that begins at 0. A view into the joined
      // bytes could begin at an offset that is no multiple of 4, which Float32Array and Int32Array
      // refuse.
      known.set(name, { shape, type, data: new arrays[type](new Uint8Array(bytes.subarray(at, end)).buffer) })
      at = end
    }
  }
  return { steps: modelTopology.node, known }
}
