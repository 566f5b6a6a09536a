// A model for phones keeps the channels of a place together; the backend's runtime wants each channel as a picture of its
// own. Steps that need that get their numbers turned, and back: the runtime drops the turns that cancel out.
import { type LiteNetwork, type LiteStep, type LiteTensor, readLite } from '@server/generator/models/lite/file'
import { type NativeNetwork, type Setting, written } from '@server/generator/models/lite/written'

const kinds = {
  0: add('Add'),
  1: pooled('AveragePool'),
  2: joined,
  3: convolved,
  4: convolvedEach,
  5: spreadOut,
  6: widened,
  9: multiplied,
  14: simple('Sigmoid'),
  17: pooled('MaxPool'),
  18: add('Mul'),
  19: simple('Relu'),
  22: reshaped,
  23: resized('linear'),
  25: simple('Softmax', { axis: -1 }),
  28: simple('Tanh'),
  34: padded,
  39: turned,
  40: reduced('ReduceMean'),
  54: bent,
  67: grown,
  74: reduced('ReduceSum'),
  97: resized('nearest'),
  117: simple('HardSwish'),
  Convolution2DTransposeBias: grownWithBase,
} as const satisfies Record<number | string, Translate>

/** What a step of one kind becomes; answers the name of what it makes. */
type Translate = (network: Translation, step: LiteStep) => string

class Translation {
  readonly result: NativeNetwork = { steps: [], constants: [], takes: [], gives: [] }
  readonly #names = new Map<number, string>()
  #named = 0

  constructor(readonly lite: LiteNetwork) {}

  shape = (tensor: number): number[] => this.lite.tensors[tensor]!.shape

  name(tensor: number): string {
    const known = this.#names.get(tensor)
    if (known) return known
    const { data, shape, type } = this.lite.tensors[tensor]!
    const name = data ? this.constant(data, shape, type) : `t${tensor}`
    this.#names.set(tensor, name)
    return name
  }

  call(tensor: number, name: string): void {
    this.#names.set(tensor, name)
  }

  constant(data: Uint8Array, shape: readonly number[], type: LiteTensor['type'] | 'int64' = 'float'): string {
    const name = `c${this.#named++}`
    this.result.constants.push({ name, shape, type, data })
    return name
  }

  floats = (values: readonly number[]): string =>
    this.constant(new Uint8Array(Float32Array.from(values).buffer), values.length > 1 ? [values.length] : [])

  list = (values: readonly number[]): string =>
    this.constant(new Uint8Array(BigInt64Array.from(values, BigInt).buffer), [values.length], 'int64')

  numbers(tensor: number): number[] {
    const { data } = this.lite.tensors[tensor]!
    return [...new Int32Array(data!.slice().buffer)]
  }

  add(kind: string, takes: string[], settings?: Record<string, Setting>): string {
    const gives = `s${this.#named++}`
    this.result.steps.push({ kind, takes, gives, settings })
    return gives
  }

  /** The order that a tensor has here, and the runtime's own. */
  pictures = (tensor: number): string => this.add('Transpose', [this.name(tensor)], { perm: [0, 3, 1, 2] })
  places = (name: string): string => this.add('Transpose', [name], { perm: [0, 2, 3, 1] })

  /** Steps can end in a bend of their own. */
  ended(name: string, bend: number): string {
    if (bend === 0) return name
    if (bend === 1) return this.add('Relu', [name])
    if (bend === 3) return this.add('Clip', [name, this.floats([0]), this.floats([6])])
    throw new Error(`A step of a model ends in a way that is unknown: ${bend}`)
  }

  run(): NativeNetwork {
    const { steps, takes, gives } = this.lite
    const port = (tensor: number) => ({ name: `t${tensor}`, shape: this.shape(tensor) })
    for (const step of steps) {
      const translate = (kinds as Record<number | string, Translate>)[step.kind]
      if (!translate) throw new Error(`A model has a step of an unknown kind: ${step.kind}`)
      this.call(step.gives[0]!, translate(this, step))
    }
    for (const tensor of gives)
      this.result.steps.push({ kind: 'Identity', takes: [this.name(tensor)], gives: `t${tensor}` })
    return Object.assign(this.result, { takes: takes.map(port), gives: gives.map(port) })
  }
}

/** The same network for the backend's runtime, several times as fast there. */
export const translated = (bytes: Uint8Array): Uint8Array => written(new Translation(readLite(bytes)).run())

function simple(kind: string, settings?: Record<string, Setting>): Translate {
  return (network, { takes }) => network.add(kind, [network.name(takes[0]!)], settings)
}

function add(kind: string): Translate {
  return (network, { takes, option }) =>
    network.ended(network.add(kind, [network.name(takes[0]!), network.name(takes[1]!)]), option(0, 'byte'))
}

function widened(network: Translation, { takes }: LiteStep): string {
  return network.add('Cast', [network.name(takes[0]!)], { to: 1 })
}

function bent(network: Translation, { takes }: LiteStep): string {
  return network.add('PRelu', [network.name(takes[0]!), network.name(takes[1]!)])
}

function joined(network: Translation, { takes, option }: LiteStep): string {
  const axis = option(0)
  return network.ended(network.add('Concat', takes.map(network.name, network), { axis }), option(1, 'byte'))
}

function reshaped(network: Translation, { takes, gives }: LiteStep): string {
  return network.add('Reshape', [network.name(takes[0]!), network.list(network.shape(gives[0]!))])
}

function turned(network: Translation, { takes }: LiteStep): string {
  return network.add('Transpose', [network.name(takes[0]!)], { perm: network.numbers(takes[1]!) })
}

function padded(network: Translation, { takes }: LiteStep): string {
  const borders = network.numbers(takes[1]!)
  const sides = [0, 1].flatMap((side) => borders.filter((_, at) => at % 2 === side))
  return network.add('Pad', [network.name(takes[0]!), network.list(sides)])
}

function reduced(kind: string): Translate {
  return (network, { takes, option }) => {
    const [picture, axes] = [network.name(takes[0]!), network.numbers(takes[1]!)]
    const keepdims = option(0, 'byte')
    return kind === 'ReduceSum'
      ? network.add(kind, [picture, network.list(axes)], { keepdims })
      : network.add(kind, [picture], { axes, keepdims })
  }
}

function multiplied(network: Translation, { takes, gives, option }: LiteStep): string {
  const [given, taken] = network.shape(takes[1]!) as [number, number]
  const flat = network.add('Reshape', [network.name(takes[0]!), network.list([-1, taken])])
  const base = takes[2] !== undefined && takes[2] >= 0 ? [network.name(takes[2])] : []
  const made = network.add('Gemm', [flat, network.name(takes[1]!), ...base], { transB: 1 })
  const shape = network.shape(gives[0]!)
  const whole = shape.length === 2 && shape[1] === given ? made : network.add('Reshape', [made, network.list(shape)])
  return network.ended(whole, option(0, 'byte'))
}

/** How many places are added around a picture so that `length` becomes `made`. */
function bordersOf(
  lengths: readonly number[],
  made: readonly number[],
  windows: readonly number[],
  steps: readonly number[],
) {
  const missing = lengths.map((length, at) => Math.max(0, (made[at]! - 1) * steps[at]! + windows[at]! - length))
  const before = missing.map((count) => count >> 1)
  return [...before, ...missing.map((count, at) => count - before[at]!)]
}
const sidesOf = (shape: readonly number[]) => shape.slice(1, 3)

function pooled(kind: string): Translate {
  return (network, { takes, gives, option }) => {
    const [strides, window] = [
      [option(2), option(1)],
      [option(4), option(3)],
    ]
    const pads = bordersOf(sidesOf(network.shape(takes[0]!)), sidesOf(network.shape(gives[0]!)), window, strides)
    const made = network.add(kind, [network.pictures(takes[0]!)], { kernel_shape: window, strides, pads })
    return network.places(network.ended(made, option(5, 'byte')))
  }
}

function convolved(network: Translation, step: LiteStep): string {
  const weights = network.add('Transpose', [network.name(step.takes[1]!)], { perm: [0, 3, 1, 2] })
  return convolvedWith(network, step, weights, 1, step.option(3, 'byte'))
}

function convolvedEach(network: Translation, step: LiteStep): string {
  const weights = network.add('Transpose', [network.name(step.takes[1]!)], { perm: [3, 0, 1, 2] })
  return convolvedWith(network, step, weights, network.shape(step.takes[0]!)[3]!, step.option(4, 'byte'))
}

function convolvedWith(network: Translation, step: LiteStep, weights: string, group: number, bend: number): string {
  const { takes, gives, option } = step
  const [strides, window] = [[option(2), option(1)], sidesOf(network.shape(takes[1]!))]
  const pads = bordersOf(sidesOf(network.shape(takes[0]!)), sidesOf(network.shape(gives[0]!)), window, strides)
  const base = takes[2] === undefined ? [] : [network.name(takes[2])]
  const settings = { kernel_shape: window, strides, pads, group }
  const made = network.add('Conv', [network.pictures(takes[0]!), weights, ...base], settings)
  return network.places(network.ended(made, bend))
}

function grown(network: Translation, { takes, gives, option }: LiteStep): string {
  return grownWith(network, gives, [takes[2]!, takes[1]!, takes[3]], [option(2), option(1)], option(3, 'byte'))
}

/** Its settings are three whole numbers: how it treats the border, then its steps across and down. */
function grownWithBase(network: Translation, { takes, gives, own }: LiteStep): string {
  const [, across, down] = new Int32Array(own.slice(0, 12).buffer)
  return grownWith(network, gives, [takes[0]!, takes[1]!, takes[2]], [down!, across!], 0)
}

function grownWith(
  network: Translation,
  gives: number[],
  [picture, weights, base]: [number, number, number | undefined],
  strides: number[],
  bend: number,
): string {
  const window = sidesOf(network.shape(weights))
  // What grows is made as the opposite step would take it apart.
  const pads = bordersOf(sidesOf(network.shape(gives[0]!)), sidesOf(network.shape(picture)), window, strides)
  const turnedWeights = network.add('Transpose', [network.name(weights)], { perm: [3, 0, 1, 2] })
  const bases = base === undefined ? [] : [network.name(base)]
  const settings = { kernel_shape: window, strides, pads }
  const made = network.add('ConvTranspose', [network.pictures(picture), turnedWeights, ...bases], settings)
  return network.places(network.ended(made, bend))
}

function spreadOut(network: Translation, { takes, option }: LiteStep): string {
  return network.places(network.add('DepthToSpace', [network.pictures(takes[0]!)], { blocksize: option(0) }))
}

function resized(mode: 'linear' | 'nearest'): Translate {
  return (network, { takes, gives, option }) => {
    const [n, height, width, channels] = network.shape(gives[0]!) as [number, number, number, number]
    const [byCorners, byMiddles] = mode === 'linear' ? [option(2, 'byte'), option(3, 'byte')] : [option(0, 'byte'), 0]
    const settings = {
      mode,
      nearest_mode: 'floor',
      coordinate_transformation_mode: byCorners ? 'align_corners' : byMiddles ? 'half_pixel' : 'asymmetric',
    }
    const size = network.list([n, channels, height, width])
    return network.places(network.add('Resize', [network.pictures(takes[0]!), '', '', size], settings))
  }
}
