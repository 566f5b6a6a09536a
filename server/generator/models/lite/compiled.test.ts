/*
 * Runs the same model bytes through two runtimes with the same input and compares their outputs
 * value by value.
 */
import { compileNative } from '@server/generator/models/lite/compiled'
import { expect, test } from 'vitest'
import { modelPart } from '@/engine/vision/modelPart'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import { compileModel } from '@/engine/vision/runtime'

const load = visionFilesIn('public')

// Entries with a part run only a slice of the model, which takes its own input shape, channels
// last.
test.for<[name: string, side: number, part?: { from: number; to: number[]; shape: number[] }]>([
  ['blaze_face.onnx', 128],
  ['face_mesh.onnx', 192],
  ['selfie_segmenter.onnx', 256],
  ['body_parts.tflite', 256],
  ['palm_finder.tflite', 192],
  ['hand_joints.tflite', 224],
  ['nail_finder.tflite', 256],
  ['nail_cutter.tflite', 96],
  ['face_details.onnx', 192, { from: 0, to: [35], shape: [1, 192, 192, 3] }],
  ['face_details.onnx', 16, { from: 200, to: [700, 703], shape: [1, 16, 16, 32] }],
])('%s answers as it does on a phone', async ([name, side, part]) => {
  const whole = await load(name)
  const bytes = part ? modelPart(whole, part.from, part.to) : whole
  const shape = part?.shape ?? [1, side, side, 3]
  // A fixed wave between 0 and 1 instead of random numbers, so a failure can be repeated.
  const input = Float32Array.from(
    { length: shape.reduce((all, length) => all * length) },
    (_, at) => 0.5 + 0.5 * Math.sin(at * 0.013) * Math.cos(at * 0.00071),
  )
  const [phone, native] = [await compileModel(bytes, load), await compileNative(bytes)]
  const [expected, answers] = [await phone(input, shape), await native(input, shape)]
  // The loop below follows the expected outputs and would not notice a surplus one.
  expect(answers).toHaveLength(expected.length)
  for (const [index, values] of expected.entries()) {
    // The error is measured against the largest value: 20 allows less than 0.002. The floor avoids
    // dividing by zero when an output is all zeros.
    const most = values.reduce((largest, value) => Math.max(largest, Math.abs(value)), 1e-3)
    const off = values.reduce((worst, value, at) => Math.max(worst, Math.abs(value - answers[index]![at]!)), 0)
    expect(off / most).toBeLessThan(1e-4)
  }
})
