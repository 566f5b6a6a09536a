// The network that fills holes, out of a package that holds a whole pipeline around it.
import { readFile } from 'node:fs/promises'
import { dropUnread, elements, floatsOf, halveWeights, inOrder, makersOf, onnx, type Tensor, value } from './format'

const [side, channelsIn, channelsOut] = [512, 4, 3]
/** Where the pipeline hands over to the network, and takes its answer. */
const [start, end] = ['/Concat_23_output_0', '/model/synthesis/b512/Add_1_output_0']

/**
 * The network alone, half as large and several times faster than it comes: what follows a layer as a factor goes into its
 * weights, limits that are never reached go, and its way to double a layer's size becomes the usual one, which is the same.
 */
export async function fillerModel(path: string): Promise<Uint8Array> {
  const model = onnx.ModelProto.decode(await readFile(path))
  const { graph } = model
  const makers = makersOf(graph)
  const constants = new Map(graph.initializer.map((tensor) => [tensor.name, tensor]))
  const maker = (name: string) => makers.get(name)!
  const sourceOf = (name: string): string => (makers.get(name)?.opType === 'Identity' ? maker(name).input[0]! : name)
  const added: Tensor[] = []
  const tensor = (name: string, dims: number[], data: Float32Array) => {
    if (!added.some((one) => one.name === name))
      added.push(
        onnx.TensorProto.create({ name, dims, dataType: elements.float, rawData: new Uint8Array(data.buffer) }),
      )
    return name
  }

  const numberIn = (name: string): number => {
    const [value] = maker(name).attribute as { t: Tensor }[]
    return floatsOf(value!.t)[0]!
  }
  const scale = (name: string, factor: number) => {
    const constant = constants.get(name)!
    constant.rawData = new Uint8Array(floatsOf(constant).map((value) => value * factor).buffer)
  }
  /** A layer's answer is multiplied at its beginning instead. */
  const scaleLayer = (name: string, factor: number): void => {
    const node = maker(name)
    if (node.opType === 'Add') {
      scale(node.input[1]!, factor)
      scaleLayer(node.input[0]!, factor)
    } else if (node.opType === 'Conv' && node.name.endsWith('/upsample/filter/Conv')) {
      scaleLayer(maker(maker(maker(node.input[0]!).input[0]!).input[0]!).input[0]!, factor)
    } else for (const weights of node.input.slice(1)) scale(weights, factor)
  }

  for (const node of graph.node) {
    if (!node.name.startsWith('/model/')) continue
    if (node.opType === 'Clip') {
      const factor = maker(node.input[0]!)
      const bend = maker(factor.input[0]!)
      scaleLayer(bend.input[0]!, numberIn(factor.input[1]!))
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
    makers.set(large, resize)
    Object.assign(node, {
      opType: 'Mul',
      input: [large, tensor(`border${size}`, [1, 1, size, size], border)],
      attribute: [],
    })
  }

  for (const node of graph.node) node.input = node.input.map((name) => (name === start ? 'x' : name))
  Object.assign(graph, {
    node: inOrder(maker(end), ({ input }) => input.flatMap((name) => makers.get(name) ?? []).reverse()),
    initializer: [...graph.initializer, ...added],
    input: [value('x', [1, channelsIn, side, side])],
    output: [value(end, [1, channelsOut, side, side])],
    valueInfo: [],
  })
  dropUnread(graph)
  halveWeights(graph, { half: '/half', step: '' })
  return onnx.ModelProto.encode(model).finish()
}
