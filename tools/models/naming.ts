// The network that tells what a thing is, out of weights alone: its shape is written down here.
import { readFile } from 'node:fs/promises'
import { elements, type Graph, onnx, type Step, type Tensor } from './format'
import { narrowWeights } from './subject'

/** How many blocks follow each other, and how much smaller the first of them makes the picture. */
const stages = [
  ...[
    { blocks: 1, step: 1 },
    { blocks: 3, step: 2 },
    { blocks: 3, step: 2 },
    { blocks: 4, step: 2 },
  ],
  ...[
    { blocks: 4, step: 1 },
    { blocks: 5, step: 2 },
    { blocks: 1, step: 1 },
  ],
]
const kinds = 1000
/** What the layers' spreads were kept away from nothing by. */
const least = 1e-3

/** `path` holds one line that lists the weights, then all their numbers. */
export async function namingModel(path: string): Promise<Uint8Array> {
  const file = await readFile(path)
  // Byte 10 ends the line of the list; the numbers begin right behind it.
  const end = file.indexOf(10) + 1
  const weights = new Map<string, { shape: number[]; data: Float32Array }>()
  let from = end
  for (const [name, shape, steps] of JSON.parse(file.toString('utf8', 0, end)) as [string, number[], number[]][]) {
    const length = 4 * shape.reduce((product, side) => product * side, 1)
    // Copied into a buffer of its own, since the list may have any length and Float32Array needs
    // an offset that is a multiple of 4.
    const data = new Float32Array(new Uint8Array(file.subarray(from, from + length)).buffer)
    weights.set(name, { shape, data: inRows(data, shape, steps) })
    from += length
  }
  const node: Step[] = []
  const initializer: Tensor[] = []
  const constant = (name: string, dims: number[], data: Float32Array) => {
    // Takes the whole buffer, so data must own it and not be a view into a larger one.
    const rawData = new Uint8Array(data.buffer)
    initializer.push(onnx.TensorProto.create<Tensor>({ name, dims, dataType: elements.float, rawData }))
    return name
  }
  const add = (opType: string, input: string[], attribute: object[] = []) => {
    const name = `t${node.length}`
    node.push(onnx.NodeProto.create<Step>({ opType, name, input, output: [name], attribute }))
    return name
  }
  const numbers = (name: string, ints: number[]) => ({ name, type: 7, ints })
  const number = (name: string, i: number) => ({ name, type: 2, i })
  const limits = [constant('none', [], Float32Array.of(0)), constant('most', [], Float32Array.of(6))]

  /** A layer whose answers were brought to a usual range afterwards: here its weights do that. */
  const layer = (input: string, name: string, norm: string, { step = 1, bends = true } = {}) => {
    const { shape, data } = weights.get(`${name}.weight`)!
    const part = (what: string) => weights.get(`${norm}.${what}`)!.data
    // Folds (x - mean) * weight / sqrt(variance + least) + bias into the convolution. With weight
    // 2, variance 3.999, mean 0.5 and bias 0.25 the factor is 2 / 2 = 1, and the new bias is 0.25
    // - 0.5 * 1 = -0.25.
    const factors = part('weight').map((value, at) => value / Math.sqrt(part('running_var')[at]! + least))
    const bias = part('bias').map((value, at) => value - part('running_mean')[at]! * factors[at]!)
    // Weights that belong to one output channel lie together. For a shape of [32, 3, 3, 3] that is
    // 27 each, so number 30 takes the factor of channel 1.
    const each = data.length / shape[0]!
    const own = data.map((value, at) => value * factors[Math.floor(at / each)]!)
    // In these layers a kernel sees one channel, so there are as many groups as channels.
    const isOneByOne = name.endsWith('depthwise_conv')
    const found = add(
      'Conv',
      [input, constant(name, shape, own), constant(`${name}.bias`, [shape[0]!], bias)],
      [
        numbers('strides', [step, step]),
        number('group', isOneByOne ? shape[0]! : 1),
        { name: 'auto_pad', type: 3, s: Buffer.from('SAME_UPPER') },
      ],
    )
    // Clip holds the answers between 0 and 6, the two limits that all such layers share.
    return bends ? add('Clip', [found, ...limits]) : found
  }

  let value = layer('picture', '_conv_stem', '_bn0', { step: 2 })
  let block = 0
  // The block number runs on through all stages, because the weights are named by it, while index
  // starts anew in each stage.
  for (const { blocks, step } of stages)
    for (let index = 0; index < blocks; index++, block++) {
      const before = value
      const name = `_blocks.${block}`
      // A block without weights for widening goes straight to its next layer.
      if (weights.has(`${name}._expand_conv.weight`)) value = layer(value, `${name}._expand_conv`, `${name}._bn0`)
      value = layer(value, `${name}._depthwise_conv`, `${name}._bn1`, { step: index ? 1 : step })
      value = layer(value, `${name}._project_conv`, `${name}._bn2`, { bends: false })
      // From the second block of a stage on, nothing shrinks, so what came in can be added to what
      // goes out. The first block may change size or channels and has no such sum.
      if (index) value = add('Add', [value, before])
    }
  value = add('Flatten', [add('GlobalAveragePool', [layer(value, '_conv_head', '_bn1')])])
  const [last, bias] = ['weight', 'bias'].map((what) => weights.get(`_fc.${what}`)!)
  const read = [value, constant('kinds', last!.shape, last!.data), constant('kinds.bias', [kinds], bias!.data)]
  // The table is stored as kinds by features, so it is turned for the product.
  const answer = add('Gemm', read, [number('transB', 1)])
  const graph: Graph = {
    node,
    initializer,
    input: [shaped('picture', [3, 'height', 'width'])],
    output: [shaped(answer, [kinds])],
    valueInfo: [],
  }
  narrowWeights(graph)
  const opsetImport = [{ domain: '', version: 20 }]
  const model = { irVersion: 9, opsetImport, graph: onnx.GraphProto.create({ name: 'g', ...graph }) }
  return onnx.ModelProto.encode(onnx.ModelProto.create(model)).finish()
}

/** Numbers may lie in another order, with such steps from one to the next along each side. */
function inRows(data: Float32Array, shape: number[], steps: number[]): Float32Array {
  // Builds the source places axis by axis, the last one moving fastest. For shape [2, 3] with
  // steps [1, 2] they grow from [0] to [0, 1] and then to [0, 2, 4, 1, 3, 5].
  let places = [0]
  for (const [axis, side] of shape.entries())
    places = places.flatMap((place) => Array.from({ length: side }, (_, index) => place + index * steps[axis]!))
  return Float32Array.from(places, (place) => data[place]!)
}

/** Takes and gives several at once. */
function shaped(name: string, shape: (number | string)[]): { name: string } {
  // A side given as text stays open until the network runs; a number is fixed. The first side, the
  // count of pictures, is open too.
  const dim = ['pictures', ...shape].map((side) => (typeof side === 'string' ? { dimParam: side } : { dimValue: side }))
  return onnx.ValueInfoProto.create({ name, type: { tensorType: { elemType: elements.float, shape: { dim } } } })
}
