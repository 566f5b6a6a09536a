// The file format of trained networks, and what all of them need.
import { createRequire } from 'node:module'
import { resolve } from 'node:path'

export interface Tensor {
  name: string
  dims: (number | { toNumber(): number })[]
  dataType: number
  rawData: Uint8Array
}
export interface Step {
  opType: string
  name: string
  input: string[]
  output: string[]
  attribute: object[]
}
export interface Graph {
  node: Step[]
  initializer: Tensor[]
  input: { name: string }[]
  output: object[]
  valueInfo: object[]
}
interface Kind {
  decode(bytes: Uint8Array): { graph: Graph }
  encode(message: object): { finish(): Uint8Array }
  create<T>(fields: T): T
}
/** The runtime carries the file format, but doesn't list it among its modules. */
export const { onnx } = createRequire(import.meta.url)(
  resolve('node_modules/onnxruntime-web/lib/onnxjs/ort-schema/protobuf/onnx.js'),
) as { onnx: Record<'ModelProto' | 'GraphProto' | 'TensorProto' | 'NodeProto' | 'ValueInfoProto', Kind> }

export const elements = { float: 1, byte: 3, int32: 6, int64: 7, bool: 9, half: 10 }
/** Constants of more numbers are kept as half floats. */
const smallConstant = 1024

/** What a network takes or gives. */
export function value(name: string, shape: readonly number[]): { name: string } {
  const dim = shape.map((dimValue) => ({ dimValue }))
  return onnx.ValueInfoProto.create({ name, type: { tensorType: { elemType: elements.float, shape: { dim } } } })
}

export const floatsOf = ({ rawData }: Tensor) => new Float32Array(new Uint8Array(rawData).buffer)

/** The step that makes each value. */
export const makersOf = ({ node }: Graph) =>
  new Map(node.flatMap((step) => step.output.map((name) => [name, step] as const)))

/** All that leads to `last`, each after its sources. Networks are too deep for a function that calls itself. */
export function inOrder<T>(last: T, sourcesOf: (one: T) => T[]): T[] {
  const done = new Set<T>()
  const waiting = [last]
  while (waiting.length) {
    const one = waiting.at(-1)!
    const missing = done.has(one) ? [] : sourcesOf(one).filter((source) => !done.has(source))
    if (missing.length) waiting.push(...missing)
    else done.add(waiting.pop()!)
  }
  return [...done]
}

/** Drops the constants that no step reads. */
export function dropUnread(graph: Graph): void {
  const read = new Set(graph.node.flatMap(({ input }) => input))
  graph.initializer = graph.initializer.filter(({ name }) => read.has(name))
}

/**
 * Makes a file half as large: its weights are kept as half floats, which its first steps widen again. The runtime does that
 * once, when it loads the file.
 */
export function halveWeights(graph: Graph, suffixes = { half: '_h', step: '_w' }): void {
  const widen: Step[] = []
  const halve = (tensor: Tensor, name: string) => {
    tensor.rawData = halves(floatsOf(tensor))
    tensor.dataType = elements.half
    widen.push(
      onnx.NodeProto.create({
        opType: 'Cast',
        name: name + suffixes.step,
        input: [name + suffixes.half],
        output: [name],
        attribute: [{ name: 'to', type: 2, i: elements.float }],
      }),
    )
    return name + suffixes.half
  }
  const isLarge = ({ dataType, rawData }: Tensor) => dataType === elements.float && rawData.length / 4 > smallConstant
  for (const tensor of graph.initializer) if (isLarge(tensor)) tensor.name = halve(tensor, tensor.name)
  const first = graph.node.filter((step) => {
    const [constant] = step.opType === 'Constant' ? (step.attribute as { t?: Tensor }[]) : []
    if (!constant?.t || !isLarge(constant.t)) return false
    step.output = [halve(constant.t, step.output[0]!)]
    return true
  })
  graph.node = [...first, ...widen, ...graph.node.filter((step) => !first.includes(step))]
}

function halves(values: Float32Array): Uint8Array {
  const bits = new Uint32Array(values.buffer)
  const result = new Uint16Array(values.length)
  for (const [at, whole] of bits.entries()) {
    const sign = (whole >>> 16) & 0x8000
    const exponent = ((whole >>> 23) & 255) - 112
    const digits = whole & 0x7fffff
    if (exponent >= 31) throw new Error('A weight is too large for a half float')
    if (exponent > 0) result[at] = sign | (((exponent << 10) | (digits >> 13)) + ((digits >> 12) & 1))
    else if (exponent < -10) result[at] = sign
    else result[at] = sign | (((digits | 0x800000) + (1 << (13 - exponent))) >> (14 - exponent))
  }
  return new Uint8Array(result.buffer)
}
