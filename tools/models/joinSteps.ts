/*
 * Searches the graph for two patterns, one around each Tanh and one around each Sqrt, and turns
 * the last step of a pattern into a single Gelu or LayerNormalization. That step is changed in
 * place and keeps its output name, so its readers stay as they are. A neighbour of an unexpected
 * type stops the run with an error. In the end the list is gathered anew from its last step, which
 * must therefore be the one that gives the answer.
 */
import { dropUnread, floatsOf, type Graph, inOrder, makersOf, onnx, type Step, type Tensor } from './format'

/** The runtime has one quick step where these networks take ten: for evening out the channels, and for their soft bend. */
export function joinSteps(graph: Graph): void {
  const makers = makersOf(graph)
  const constants = new Map(graph.initializer.map((tensor) => [tensor.name, tensor]))
  // Holds one reader for each name, the last in the list, so the lookups suit results that a
  // single step reads.
  const readers = new Map<string, Step>()
  for (const step of graph.node) for (const name of step.input) readers.set(name, step)

  const maker = (name: string, type: string) => expected(makers.get(name), type)
  const reader = ({ output: [name] }: Step, type: string) => expected(readers.get(name!), type)
  const other = ({ input }: Step, known: Step) => input.find((name) => name !== known.output[0])!
  const changing = ({ input }: Step) => input.find((name) => !constants.has(name))!
  /** The runtime wants the factors of the channels as a plain list. */
  const flat = (name: string) => {
    const list = `${name}_1d`
    if (!constants.has(list)) {
      const tensor = constants.get(name)!
      constants.set(list, onnx.TensorProto.create<Tensor>({ ...tensor, name: list, dims: [floatsOf(tensor).length] }))
      graph.initializer.push(constants.get(list)!)
    }
    return list
  }

  for (const step of graph.node) {
    if (step.opType === 'Tanh') {
      const sum = reader(step, 'Add')
      const last = reader(sum, 'Mul')
      const attribute = [{ name: 'approximate', type: 3, s: Buffer.from('tanh') }]
      // The pattern is a product of x times a constant with tanh(...) plus a constant. The maker
      // of the side without the tanh leads back to x, its one input that is no constant.
      Object.assign(last, { opType: 'Gelu', input: [changing(maker(other(last, sum), 'Mul'))], attribute })
    }
    if (step.opType === 'Sqrt') {
      const least = maker(step.input[0]!, 'Add').input.find((name) => constants.has(name))!
      const divided = reader(step, 'Reciprocal')
      const scaled = reader(divided, 'Mul')
      const product = reader(scaled, 'Mul')
      const last = reader(product, 'Add')
      const centred = maker(other(product, scaled), 'Sub')
      const attribute = [
        { name: 'axis', type: 2, i: -1 },
        { name: 'epsilon', type: 1, f: floatsOf(constants.get(least)!)[0] },
      ]
      const input = [centred.input[0]!, flat(other(scaled, divided)), flat(other(last, product))]
      Object.assign(last, { opType: 'LayerNormalization', input, attribute })
    }
  }
  // The makers point to the same objects that were changed above, so the walk sees the new inputs
  // and passes by the steps that were replaced.
  graph.node = inOrder(graph.node.at(-1)!, ({ input }) => input.flatMap((name) => makers.get(name) ?? []))
  dropUnread(graph)
}

function expected(step: Step | undefined, type: string): Step {
  if (step?.opType !== type) throw new Error(`The network has ${step?.opType} where ${type} was`)
  return step
}
