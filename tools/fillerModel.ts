// The network that fills holes, out of a package that holds a whole pipeline around it.
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { resolve } from 'node:path'

/**
 * Weights are read from `rawData` alone, four bytes to a number as long as `dataType` is `float`.
 * Large dimensions may arrive as objects instead of plain numbers, hence the two forms in `dims`.
 */
interface Tensor {
  name: string
  dims: (number | { toNumber(): number })[]
  dataType: number
  rawData: Uint8Array
}
/**
 * Nodes are linked by names only: an input is the output name of another node, a constant or an
 * input of the graph. Whoever keeps a node's output name can replace its inside without touching
 * its readers.
 */
interface Node {
  opType: string
  name: string
  input: string[]
  output: string[]
  attribute: object[]
}
interface Graph {
  node: Node[]
  initializer: Tensor[]
  input: object[]
  output: object[]
  valueInfo: object[]
}
interface Kind {
  decode(bytes: Uint8Array): { graph: Graph }
  encode(message: object): { finish(): Uint8Array }
  create<T>(fields: T): T
}
/** The runtime carries the file format, but doesn't list it among its modules. */
const { onnx } = createRequire(import.meta.url)(
  resolve('node_modules/onnxruntime-web/lib/onnxjs/ort-schema/protobuf/onnx.js'),
) as { onnx: Record<'ModelProto' | 'TensorProto' | 'NodeProto' | 'ValueInfoProto', Kind> }

const [float, half] = [1, 10]
const [side, channelsIn, channelsOut] = [512, 4, 3]
/** Where the pipeline hands over to the network, and takes its answer. */
const [start, end] = ['/Concat_23_output_0', '/model/synthesis/b512/Add_1_output_0']
/** Constants of more numbers are kept as half floats. */
const smallConstant = 1024

/**
 * The network alone, half as large and several times faster than it comes: what follows a layer as a factor goes into its
 * weights, limits that are never reached go, and its way to double a layer's size becomes the usual one, which is the same.
 */
export async function fillerModel(path: string): Promise<Uint8Array> {
  const model = onnx.ModelProto.decode(await readFile(path))
  const { graph } = model
  // Only outputs of nodes are in here. Constants and graph inputs have no maker, which is what
  // ends the walk in `take`.
  const makers = new Map(graph.node.flatMap((node) => node.output.map((name) => [name, node] as const)))
  const constants = new Map(graph.initializer.map((tensor) => [tensor.name, tensor]))
  const maker = (name: string) => makers.get(name)!
  // Looks through one Identity, behind which a shared constant may stand.
  const sourceOf = (name: string): string => (makers.get(name)?.opType === 'Identity' ? maker(name).input[0]! : name)
  const added: Tensor[] = []
  const tensor = (name: string, dims: number[], data: Float32Array) => {
    // A name that exists already keeps its first data, so the name must tell the content apart, as
    // `border${size}` does.
    if (!added.some((one) => one.name === name))
      added.push(onnx.TensorProto.create({ name, dims, dataType: float, rawData: new Uint8Array(data.buffer) }))
    return name
  }

  const numberIn = (name: string): number => {
    const [value] = maker(name).attribute as { t: Tensor }[]
    return floatsOf(value!.t)[0]!
  }
  // Multiplies on every call, so a constant must be reached once per factor. It reads full floats
  // and therefore has to run before the constants are halved.
  const scale = (name: string, factor: number) => {
    const constant = constants.get(name)!
    constant.rawData = new Uint8Array(floatsOf(constant).map((value) => value * factor).buffer)
  }
  /** A layer's answer is multiplied at its beginning instead. */
  const scaleLayer = (name: string, factor: number): void => {
    const node = maker(name)
    // A factor on a sum goes to both sides: k(a + b) = ka + kb.
    if (node.opType === 'Add') {
      scale(node.input[1]!, factor)
      scaleLayer(node.input[0]!, factor)
    } else if (node.opType === 'Conv' && node.name.endsWith('/upsample/filter/Conv')) {
      // Doubling the size is linear, so the factor may pass to the layer before it. The four steps
      // back fit the original wiring only, which is why this must happen before the next loop
      // rewrites these nodes.
      scaleLayer(maker(maker(maker(node.input[0]!).input[0]!).input[0]!).input[0]!, factor)
    } else for (const weights of node.input.slice(1)) scale(weights, factor)
  }

  for (const node of graph.node) {
    if (!node.name.startsWith('/model/')) continue
    if (node.opType === 'Clip') {
      const factor = maker(node.input[0]!)
      const bend = maker(factor.input[0]!)
      // The chain is layer, bend, factor, limit. Moving the factor ahead of the bend is right only
      // where the bend keeps positive factors, as a leaky ReLU does. With a factor of 1.5, a
      // weight of 2 and a bias of 1 become 3 and 1.5.
      scaleLayer(bend.input[0]!, numberIn(factor.input[1]!))
      // The output name stays, so readers notice nothing, and the factor's node is left out later
      // if nobody else reads it.
      Object.assign(node, { opType: 'Identity', input: [bend.output[0]!] })
    }
  }
  for (const node of graph.node) {
    if (!node.name.endsWith('/upsample/filter/Conv')) continue
    const spread = maker(maker(node.input[0]!).input[0]!)
    const small = maker(spread.input[0]!).input[0]!
    const size = Number(constants.get(sourceOf(spread.input[1]!))!.dims.at(-1))
    // Beyond the border there was nothing, where the usual way goes on with the last value.
    const border = Float32Array.from({ length: size * size }, (_, at) => {
      // The outermost new value lies a quarter step beyond the last old one, so with zeros outside
      // it would be 0.75 of that one. Corners get 0.75 × 0.75 = 0.5625.
      const atEdge = (place: number) => (place === 0 || place === size - 1 ? 0.75 : 1)
      return atEdge(at % size) * atEdge(Math.floor(at / size))
    })
    const large = `${node.name}/large`
    const resize = onnx.NodeProto.create({
      opType: 'Resize',
      name: large,
      input: [small, '', tensor('twice', [4], new Float32Array([1, 1, 2, 2]))],
      output: [large],
      attribute: [
        { name: 'mode', type: 3, s: Buffer.from('linear') },
        { name: 'coordinate_transformation_mode', type: 3, s: Buffer.from('half_pixel') },
      ],
    })
    // The new node isn't in `graph.node`; `take` finds it through this map only.
    makers.set(large, resize)
    Object.assign(node, {
      opType: 'Mul',
      input: [large, tensor(`border${size}`, [1, 1, size, size], border)],
      attribute: [],
    })
  }

  // Nothing makes `x`, so the walk back from the end stops here and the pipeline before it falls
  // away.
  for (const node of graph.node) node.input = node.input.map((name) => (name === start ? 'x' : name))
  const kept = new Set<Node>()
  const take = (name: string): void => {
    const node = makers.get(name)
    if (!node || kept.has(node)) return
    for (const input of node.input) take(input)
    // Added after its inputs, so the set is in the order that the format demands: makers before
    // readers.
    kept.add(node)
  }
  take(end)
  const used = new Set([...kept].flatMap(({ input }) => input))
  const casts: Node[] = []
  graph.initializer = [...graph.initializer, ...added].filter(({ name }) => used.has(name))
  for (const constant of graph.initializer) {
    if (constant.dataType !== float || constant.rawData.length / 4 <= smallConstant) continue
    const whole = constant.name
    // The stored constant takes a new name and a Cast gives out the old one, so readers still get
    // full floats. A border of 64 × 64 has 4096 numbers and is halved, one of 16 × 16 stays.
    constant.name = `${whole}/half`
    constant.rawData = halves(floatsOf(constant))
    constant.dataType = half
    const attribute = [{ name: 'to', type: 2, i: float }]
    casts.push(
      onnx.NodeProto.create({ opType: 'Cast', name: whole, input: [constant.name], output: [whole], attribute }),
    )
  }
  const values = (name: string, channels: number) => {
    const dim = [1, channels, side, side].map((dimValue) => ({ dimValue }))
    return onnx.ValueInfoProto.create({ name, type: { tensorType: { elemType: float, shape: { dim } } } })
  }
  Object.assign(graph, {
    node: [...casts, ...kept],
    input: [values('x', channelsIn)],
    output: [values(end, channelsOut)],
    valueInfo: [],
  })
  return onnx.ModelProto.encode(model).finish()
}

/**
 * Copies the bytes first: `rawData` may be a view at an offset that isn't a multiple of four,
 * which a Float32Array refuses. Changes to the result don't reach the tensor.
 */
const floatsOf = ({ rawData }: Tensor) => new Float32Array(new Uint8Array(rawData).buffer)

function halves(values: Float32Array): Uint8Array {
  const bits = new Uint32Array(values.buffer)
  const result = new Uint16Array(values.length)
  for (const [at, whole] of bits.entries()) {
    const sign = (whole >>> 16) & 0x8000
    // Moves the exponent from a bias of 127 to one of 15. For 1.0 it is 127 - 112 = 15, which
    // gives 0x3c00.
    const exponent = ((whole >>> 23) & 255) - 112
    const digits = whole & 0x7fffff
    // Infinity and NaN end here too.
    if (exponent >= 31) throw new Error('A weight is too large for a half float')
    // Adds the highest dropped bit to round. A carry may run into the exponent, which is right:
    // 1.99999 goes from 0x3fff to 0x4000, which is 2.
    if (exponent > 0) result[at] = sign | (((exponent << 10) | (digits >> 13)) + ((digits >> 12) & 1))
    else if (exponent < -10) result[at] = sign
    else result[at] = sign | (((digits | 0x800000) + (1 << (13 - exponent))) >> (14 - exponent))
  }
  return new Uint8Array(result.buffer)
}
