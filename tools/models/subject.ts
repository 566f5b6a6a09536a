// The networks that find what a photo is of, in two sizes: for the device and for the backend.
import { readFile } from 'node:fs/promises'
import { elements, floatsOf, type Graph, halveWeights, onnx, type Step, type Tensor } from './format'

/** Weights of more numbers may lose digits. */
const smallBlock = 1024

/**
 * The network alone, for pictures of any size whose sides are multiples of 32. The large one's weights stand being bytes;
 * the small one's edges would fall apart, and get half floats.
 */
export async function subjectModel(path: string, size: 'small' | 'large'): Promise<Uint8Array> {
  const model = onnx.ModelProto.decode(await readFile(path))
  const { graph } = model
  const constants = new Set(graph.initializer.map(({ name }) => name))
  // The file lists its weights among what it takes, and its drafts among what it answers.
  const [taken] = graph.input.filter(({ name }) => !constants.has(name))
  const answer = (graph.output as { name: string }[])[0]!
  rename(graph, taken!.name, 'picture')
  rename(graph, answer.name, 'subject')
  Object.assign(graph, {
    input: [picture('picture', 3)],
    output: [picture('subject', 1)],
    valueInfo: [],
  })
  for (const tensor of graph.initializer) tensor.rawData = bytesOf(tensor)
  if (size === 'small') halveWeights(graph)
  else narrowWeights(graph)
  return onnx.ModelProto.encode(model).finish()
}

const picture = (name: string, channels: number) =>
  onnx.ValueInfoProto.create({
    name,
    type: {
      tensorType: {
        elemType: elements.float,
        shape: { dim: [{ dimValue: 1 }, { dimValue: channels }, { dimParam: 'height' }, { dimParam: 'width' }] },
      },
    },
  })

function rename(graph: Graph, from: string, to: string): void {
  const renamed = (names: string[]) => names.map((name) => (name === from ? to : name))
  for (const step of graph.node) Object.assign(step, { input: renamed(step.input), output: renamed(step.output) })
}

/** Files may keep numbers as a list instead of as bytes. */
const bytesOf = (tensor: Tensor & { floatData?: number[] }): Uint8Array => {
  if (tensor.rawData.length || !tensor.floatData?.length) return tensor.rawData
  const bytes = new Uint8Array(Float32Array.from(tensor.floatData).buffer)
  tensor.floatData = []
  return bytes
}

/** A quarter of the size: whole numbers from -127 to 127, with a factor for each channel that the first steps apply. */
export function narrowWeights(graph: Graph): void {
  const widen: Step[] = []
  const added: Tensor[] = []
  for (const tensor of graph.initializer) {
    if (tensor.dataType !== elements.float || tensor.rawData.length / 4 <= smallBlock) continue
    const { name, dims } = tensor
    const values = floatsOf(tensor)
    const channels = Number(dims[0])
    const length = values.length / channels
    const factors = new Float32Array(channels)
    const small = new Int8Array(values.length)
    for (let channel = 0; channel < channels; channel++) {
      const own = values.subarray(channel * length, (channel + 1) * length)
      const factor = own.reduce((most, value) => Math.max(most, Math.abs(value)), 1e-10) / 127
      factors[channel] = factor
      for (const [at, value] of own.entries()) small[channel * length + at] = Math.round(value / factor)
    }
    Object.assign(tensor, { name: `${name}_b`, dataType: elements.byte, rawData: new Uint8Array(small.buffer) })
    added.push(
      onnx.TensorProto.create({
        name: `${name}_f`,
        dims: dims.map((length, axis) => (axis ? 1 : length)),
        dataType: elements.float,
        rawData: new Uint8Array(factors.buffer),
      }),
    )
    const step = (opType: string, input: string[], output: string, attribute: object[] = []) =>
      onnx.NodeProto.create({ opType, name: output, input, output: [output], attribute })
    widen.push(
      step('Cast', [`${name}_b`], `${name}_w`, [{ name: 'to', type: 2, i: elements.float }]),
      step('Mul', [`${name}_w`, `${name}_f`], name),
    )
  }
  graph.initializer.push(...added)
  graph.node = [...widen, ...graph.node]
}
