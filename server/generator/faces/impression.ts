/*
 * Guesses age and sex from a face by running a small convolutional network in plain loops. A
 * square around the face is cut out, shrunk and turned into a layer, which then passes through a
 * first filter, narrowing blocks and blocks that keep its size. The side goes from 112 to 56, 28,
 * 14 and at last 7, and the mean of each channel feeds two linear sums. Layers hold their channels
 * side by side for each pixel, row after row, and each step returns a new layer without writing to
 * its input. The weights are read once and shared by later calls.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { contentFolder } from '@server/generator/contentFolder'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { cropped, resized } from '@server/generator/pixels/picture'

/** What a stranger would guess. It only presets what a drawn person wears; nobody is told. */
export interface Impression {
  age: number
  /** 0 a woman, 1 a man. */
  male: number
}

interface Weights {
  shape: number[]
  values: Float32Array
}

/** Rows of pixels, each with all its channels. */
interface Layer {
  side: number
  channels: number
  values: Float32Array
}

let loaded: Map<string, Weights> | null = null

/** The file begins with one line that lists its parts: name, shape, and step and least value where it holds bytes. */
function loadedWeights(): Map<string, Weights> {
  // Reading is synchronous, so calls can't load twice side by side. The result is stored only at
  // the end: after a failed read the next call tries again.
  if (loaded) return loaded
  const file = readFileSync(join(contentFolder(), 'assets/models/face_impression.bin'))
  let at = file.indexOf(10) + 1
  const parts = JSON.parse(file.toString('utf8', 0, at)) as [string, number[], number?, number?][]
  const weights = new Map<string, Weights>()
  for (const [name, shape, step, least] of parts) {
    const count = shape.reduce((product, side) => product * side, 1)
    const values = new Float32Array(count)
    // Without a step the part holds floats of four bytes; with one, each byte is scaled: at step
    // 0.01 and least value −1, byte 150 becomes 0.5.
    for (let index = 0; index < count; index++)
      values[index] = step === undefined ? file.readFloatLE(at + index * 4) : file[at + index]! * step + least!
    // Parts lie back to back in the order of the list, so a wrong length here would shift all that
    // follow.
    at += count * (step === undefined ? 4 : 1)
    weights.set(name, { shape, values })
  }
  loaded = weights
  return weights
}

const inputSide = 112
const meanColour = [122.782, 117.001, 104.298] as const

export async function impressionOf({ picture }: Study, face: FaceStudy): Promise<Impression> {
  const weights = loadedWeights()
  const side = Math.round(face.size * 1.36)
  const left = Math.round(face.centre.x - side / 2)
  // The square sits a little high: for a face of size 100 the side is 136, with 72 pixels above
  // the centre and 64 below.
  const top = Math.round(face.centre.y - side * 0.53)
  const small = await resized(cropped({ ...picture, alpha: undefined }, left, top, side, side), inputSide, inputSide)
  const values = new Float32Array(inputSide * inputSide * 3)
  for (let at = 0; at < inputSide * inputSide; at++) {
    // Planes run from 0 to 1 while the means are on the scale to 255, hence the division.
    values[at * 3] = small.red[at]! - meanColour[0] / 255
    values[at * 3 + 1] = small.green[at]! - meanColour[1] / 255
    values[at * 3 + 2] = small.blue[at]! - meanColour[2] / 255
  }
  const of = (name: string) => weights.get(name)!
  const separable = (layer: Layer, name: string) =>
    mixedChannels(
      ownChannels(layer, of(`${name}/depthwise_filter`)),
      of(`${name}/pointwise_filter`),
      of(`${name}/bias`),
    )
  // Halves the side on two paths that are added: two filters with a pooling, and a shortcut that
  // takes each second pixel and mixes it to the same number of channels. The shortcut gets the
  // layer with its negative values. `first` skips a clipping that the caller has already done.
  const narrowed = (layer: Layer, name: string, first = false) => {
    const inner = separable(first ? layer : positive(layer), `${name}/separable_conv0`)
    const large = largest(separable(positive(inner), `${name}/separable_conv1`))
    return sum(
      large,
      mixedChannels(everySecond(layer), of(`${name}/expansion_conv/filters`), of(`${name}/expansion_conv/bias`)),
    )
  }
  let layer = positive(
    firstLayer(
      { side: inputSide, channels: 3, values },
      of('entry_flow/conv_in/filters'),
      of('entry_flow/conv_in/bias'),
    ),
  )
  layer = narrowed(layer, 'entry_flow/reduction_block_0', true)
  layer = narrowed(layer, 'entry_flow/reduction_block_1')
  for (const block of ['middle_flow/main_block_0', 'middle_flow/main_block_1']) {
    let inner = layer
    for (const step of [0, 1, 2]) inner = separable(positive(inner), `${block}/separable_conv${step}`)
    // Adding the input back requires that the three filters keep side and channels as they were.
    layer = sum(inner, layer)
  }
  layer = positive(separable(narrowed(layer, 'exit_flow/reduction_block'), 'exit_flow/separable_conv'))
  const means = new Float32Array(layer.channels)
  // The channel is the remainder of the index; dividing by the number of pixels, 49 at side 7,
  // makes the sum a mean.
  for (let at = 0; at < layer.values.length; at++) means[at % layer.channels]! += layer.values[at]! / layer.side ** 2
  const answer = (name: string, column: number) => {
    const { shape, values } = of(`${name}/weights`)
    return means.reduce(
      (total, value, at) => total + value * values[at * shape[1]! + column]!,
      of(`${name}/bias`).values[column]!,
    )
  }
  return {
    age: answer('fc/age', 0),
    male: 1 / (1 + Math.exp(answer('fc/gender', 1) - answer('fc/gender', 0))),
  }
}

const positive = (layer: Layer): Layer => ({ ...layer, values: layer.values.map((value) => Math.max(0, value)) })

/**
 * Both layers must have the same side and channels; nothing checks it, and a shorter second one
 * would give NaN.
 */
const sum = (one: Layer, other: Layer): Layer => ({
  ...one,
  values: one.values.map((value, at) => value + other.values[at]!),
})

/** Each second pixel of each second row. */
function everySecond({ side, channels, values }: Layer): Layer {
  const half = Math.ceil(side / 2)
  const result = new Float32Array(half * half * channels)
  for (let y = 0; y < half; y++)
    for (let x = 0; x < half; x++) {
      const from = (y * 2 * side + x * 2) * channels
      result.set(values.subarray(from, from + channels), (y * half + x) * channels)
    }
  return { side: half, channels, values: result }
}

/** Visits the 3 × 3 neighbours of each place; at even sides and a step of two the window begins on the place itself. */
function windows(side: number, step: number, visit: (to: number, from: number, place: number) => void): number {
  // Callers size their results with the same rounding up, so the two must stay alike.
  const next = Math.ceil(side / step)
  // Side 112 at step two gives floor(0.5) = 0, so the last window covers 110 to 112 and 112 is
  // skipped as outside. Side 7 gives 1.
  const before = step === 1 ? 1 : Math.floor(((next - 1) * step + 3 - side) / 2)
  for (let y = 0; y < next; y++)
    for (let x = 0; x < next; x++)
      for (let dy = 0; dy < 3; dy++)
        for (let dx = 0; dx < 3; dx++) {
          const [row, column] = [y * step + dy - before, x * step + dx - before]
          if (row >= 0 && column >= 0 && row < side && column < side)
            visit(y * next + x, row * side + column, dy * 3 + dx)
        }
  return next
}

function largest({ side, channels, values }: Layer): Layer {
  const half = Math.ceil(side / 2)
  // Values may be negative here, and a start at zero would swallow them.
  const result = new Float32Array(half * half * channels).fill(Number.NEGATIVE_INFINITY)
  windows(side, 2, (to, from) => {
    for (let channel = 0; channel < channels; channel++) {
      const value = values[from * channels + channel]!
      if (value > result[to * channels + channel]!) result[to * channels + channel] = value
    }
  })
  return { side: half, channels, values: result }
}

function firstLayer({ side, channels, values }: Layer, filter: Weights, bias: Weights): Layer {
  const wide = filter.shape[3]!
  const half = Math.ceil(side / 2)
  const result = new Float32Array(half * half * wide)
  // The bias goes in once beforehand, since each result is added to over up to nine visits.
  for (let at = 0; at < result.length; at++) result[at] = bias.values[at % wide]!
  windows(side, 2, (to, from, place) => {
    for (let channel = 0; channel < channels; channel++) {
      const value = values[from * channels + channel]!
      // Weights are ordered by place, then input channel, then output: with 3 channels and 8
      // outputs, place 4 and channel 1 begin at (4 · 3 + 1) · 8 = 104.
      const row = (place * channels + channel) * wide
      for (let out = 0; out < wide; out++) result[to * wide + out]! += value * filter.values[row + out]!
    }
  })
  return { side: half, channels: wide, values: result }
}

/** Every channel looks at its own neighbourhood. */
function ownChannels({ side, channels, values }: Layer, filter: Weights): Layer {
  const result = new Float32Array(values.length)
  windows(side, 1, (to, from, place) => {
    for (let channel = 0; channel < channels; channel++)
      result[to * channels + channel]! +=
        values[from * channels + channel]! * filter.values[place * channels + channel]!
  })
  return { side, channels, values: result }
}

/**
 * Each pixel is worked out from its own channels alone, so this is where channels meet and their
 * number may change.
 */
function mixedChannels({ side, channels, values }: Layer, filter: Weights, bias: Weights): Layer {
  const wide = filter.shape[3]!
  const result = new Float32Array(side * side * wide)
  for (let place = 0; place < side * side; place++) {
    const to = place * wide
    for (let out = 0; out < wide; out++) result[to + out] = bias.values[out]!
    for (let channel = 0; channel < channels; channel++) {
      const value = values[place * channels + channel]!
      // A zero adds nothing to any output, so its whole row of weights can be left out.
      if (!value) continue
      const row = channel * wide
      for (let out = 0; out < wide; out++) result[to + out]! += value * filter.values[row + out]!
    }
  }
  return { side, channels: wide, values: result }
}
