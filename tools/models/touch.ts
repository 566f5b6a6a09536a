// The networks that find the thing under a touch: one studies a picture, the other answers for a place in it.
import { readFile } from 'node:fs/promises'
import { dropUnread, halveWeights, onnx, value } from './format'

/** Four outlines of the thing and how good each of them is. What comes behind them picks one, often the wrong one. */
const [outlines, scores] = ['/Reshape_9_output_0', '/iou_prediction_head/layers.2/Gemm_output_0']

export async function studyModel(path: string): Promise<Uint8Array> {
  const model = onnx.ModelProto.decode(await readFile(path))
  halveWeights(model.graph)
  return onnx.ModelProto.encode(model).finish()
}

export async function touchModel(path: string): Promise<Uint8Array> {
  const model = onnx.ModelProto.decode(await readFile(path))
  const { graph } = model
  const needed = new Set([outlines, scores])
  const kept = graph.node.reverse().filter(({ input, output }) => {
    const isNeeded = output.some((name) => needed.has(name))
    if (isNeeded) for (const name of input) needed.add(name)
    return isNeeded
  })
  Object.assign(graph, {
    node: kept.reverse(),
    input: graph.input.filter(({ name }) => needed.has(name)),
    output: [value(outlines, [1, 4, 256, 256]), value(scores, [1, 4])],
    valueInfo: [],
  })
  dropUnread(graph)
  halveWeights(graph)
  return onnx.ModelProto.encode(model).finish()
}
