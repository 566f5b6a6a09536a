// Networks for light, shake and noise, which their packages hold as graphs for TensorFlow.js: slow, and for pictures of any
// size. Here such a graph is written anew for one size. Whatever only follows from that size is worked out ahead.
import { elements, type Graph, halveWeights, inOrder, onnx, type Step, type Tensor, value } from './format'
import { type Options, readGraph } from './graphFile'
import { joinSteps } from './joinSteps'
import { arrays, count, isSame, type Numbers, over, picked, places, range, strides, type Type } from './shapes'

const elementOf: Record<Type, number> = { float32: elements.float, int32: elements.int32, bool: elements.bool }

/** What flows between two steps: numbers that are known ahead, or an answer of the new network. */
interface Value {
  shape: number[]
  type: Type
  /**
   * A value without these numbers has a name or a pending turn. nameOf relies on that when it
   * makes a constant of whatever is left.
   */
  data?: Numbers
  /** Its name in the new network, once something there reads it. */
  name?: string
  /** The same with its axes in another order. Most of these turns meet their opposite before anything needs them. */
  turned?: { source: Value; order: number[] }
  /** The same before its shape changed. */
  reshaped?: Value
  /** The shape that it counts as. Steps spread what is smaller by themselves. */
  spread?: number[]
  /** What it was combined of. */
  parts?: Value[]
}

/** The first of several stages is as good as all of them here, and several times as fast. */
const answer = 'stage_0_supervised_attention_module_0/jit_fn_/AddV2'

/**
 * An entry without a step can be worked out ahead but not written into the network, so combined
 * throws when one of its inputs is unknown. The type is set where the result is a bool whatever
 * the inputs were. FloorMod takes the sign of the divisor: -1 by 3 gives ((-1) + 3) % 3 = 2.
 */
const binary: Record<string, { step?: string; of(a: number, b: number): number; type?: Type }> = {
  AddV2: { step: 'Add', of: (a, b) => a + b },
  Sub: { step: 'Sub', of: (a, b) => a - b },
  Mul: { step: 'Mul', of: (a, b) => a * b },
  RealDiv: { step: 'Div', of: (a, b) => a / b },
  Maximum: { step: 'Max', of: Math.max },
  Minimum: { step: 'Min', of: Math.min },
  FloorDiv: { of: (a, b) => Math.floor(a / b) },
  FloorMod: { of: (a, b) => ((a % b) + b) % b },
  NotEqual: { of: (a, b) => Number(a !== b), type: 'bool' },
  GreaterEqual: { step: 'GreaterOrEqual', of: (a, b) => Number(a >= b), type: 'bool' },
  Greater: { of: (a, b) => Number(a > b), type: 'bool' },
  Less: { of: (a, b) => Number(a < b), type: 'bool' },
  LessEqual: { of: (a, b) => Number(a <= b), type: 'bool' },
  LogicalAnd: { of: (a, b) => a & b, type: 'bool' },
}
/**
 * The keys serve as names of ONNX steps too, because single passes them on unchanged when the
 * numbers are unknown.
 */
const unary: Record<string, (a: number) => number> = {
  Abs: Math.abs,
  Exp: Math.exp,
  Floor: Math.floor,
  Neg: (a) => -a,
  Reciprocal: (a) => 1 / a,
  Sign: Math.sign,
  Tanh: Math.tanh,
}

/**
 * The shape that a value counts as may be larger than the one its numbers have. Shapes of steps
 * come from the real one, answers to Shape from this one.
 */
const spreadOf = ({ spread, shape }: Value) => spread ?? shape

/** The network of a package's `model.json`, for pictures of `side` × `side` with values from 0 to 1. */
export async function graphModel(path: string, side: number): Promise<Uint8Array> {
  const { steps, known } = await readGraph(path)
  const graph: Graph = { node: [], initializer: [], input: [], output: [], valueInfo: [] }
  const constants = new Map<string, string>()
  let named = 0

  // Up to 64 numbers are stored once: element type, shape and numbers form the key, so a list of
  // axes that many steps need gets one entry. Longer data has no key and gets a new entry at each
  // call. Offset and length are passed along because data may be a view into a larger buffer.
  function constant(data: Numbers | BigInt64Array, shape: number[], dataType: number): string {
    const key = data.length <= 64 ? `${dataType} ${shape} ${data}` : null
    const same = key && constants.get(key)
    if (same) return same
    const name = `c${named++}`
    const rawData = new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    graph.initializer.push(onnx.TensorProto.create<Tensor>({ name, dims: shape, dataType, rawData }))
    if (key) constants.set(key, name)
    return name
  }
  const list = (values: readonly number[]) =>
    constant(BigInt64Array.from(values, BigInt), [values.length], elements.int64)

  // Appends a step and returns its result, which counts as float32 unless the caller sets another
  // type. The kind of an attribute follows from the value alone: 7 for a list of whole numbers, 2
  // for a whole number, 1 for a fraction.
  function add(opType: string, input: string[], shape: number[], options: Record<string, unknown> = {}): Value {
    const name = `t${named++}`
    const attribute = Object.entries(options).map(([option, set]) =>
      Array.isArray(set)
        ? { name: option, type: 7, ints: set }
        : Number.isInteger(set)
          ? { name: option, type: 2, i: set }
          : { name: option, type: 1, f: set },
    )
    graph.node.push(onnx.NodeProto.create<Step>({ opType, input, output: [name], name: opType + name, attribute }))
    return { name, shape, type: 'float32' }
  }

  // Here a value that was put off becomes real: a pending turn is written as a Transpose, and
  // known numbers become a constant. The name is kept in the value, so later readers share that
  // one step. Calling this too early costs a Transpose that a later turn might have cancelled.
  function nameOf(one: Value): string {
    if (!one.name && one.turned) {
      const { source, order } = one.turned
      one.name = add('Transpose', [nameOf(source)], one.shape, { perm: order }).name
    }
    one.name ??= constant(one.data!, one.shape, elementOf[one.type])
    return one.name!
  }

  // Changing the shape leaves the order of the numbers as it is, so known data is shared and not
  // copied. Its name is kept only for the same shape, since a stored constant carries its dims.
  function reshaped(one: Value, shape: number[]): Value {
    if (one.data)
      return { shape, type: one.type, data: one.data, name: isSame(shape, one.shape) ? one.name : undefined }
    if (isSame(one.shape, shape)) return one
    // A chain of reshapes goes back to the first value: [1, 4, 4, 3] to [16, 3] to [48] becomes
    // one step from the first shape. If the chain returns to the shape it began with, the first
    // value itself comes back.
    if (one.reshaped) return reshaped(one.reshaped, shape)
    return { ...add('Reshape', [nameOf(one), list(shape)], shape), reshaped: one }
  }

  // Axis i of the result is axis order[i] of the input. Known numbers are moved at once; for
  // others the turn is only noted, and nameOf writes it if something needs it.
  function turned(one: Value, order: readonly number[]): Value {
    const shape = order.map((axis) => one.shape[axis]!)
    const { type, data } = one
    if (data) {
      // The distances are those of the old layout, listed in the new order. For shape [2, 3] and
      // order [1, 0] they go from [3, 1] to [1, 3], and the numbers are picked from 0, 3, 1, 4, 2,
      // 5.
      const steps = strides(one.shape, one.shape)
      const where = places(
        shape,
        order.map((axis) => steps[axis]!),
      )
      return { shape, type, data: picked(data, where, type) }
    }
    // Axes of length 1 don't affect where numbers lie. If the others keep their rising order, a
    // reshape is enough: [1, 1, 8, 8] in the order [0, 2, 3, 1] leaves axes 2 and 3 in sequence.
    const long = order.filter((axis) => one.shape[axis] !== 1)
    if (long.every((axis, at) => at === 0 || axis > long[at - 1]!)) return reshaped(one, shape)
    // Two turns become one from the first source. After [0, 2, 3, 1], the order [0, 3, 1, 2] picks
    // its entries 0, 1, 2, 3, which the check above then resolves to the source without any step.
    const { turned: before } = one
    if (before)
      return turned(
        before.source,
        order.map((axis) => before.order[axis]!),
      )
    return { shape, type, turned: { source: one, order: [...order] } }
  }
  // Once named, a value has its Transpose in the network, so it is treated like any other value.
  const isPending = (one: Value): one is Value & Required<Pick<Value, 'turned'>> => !!one.turned && !one.name

  /** Each pixel's channels times a matrix; where the picture lies turned, the matrix is turned instead. */
  function timesMatrix(one: Value, matrix: Value): Value {
    // Stays a function so that the turned matrix is stored only on the paths that use it.
    const across = () => nameOf(turned(matrix, [1, 0]))
    if (isPending(one) && one.shape.length === 4 && matrix.data) {
      const { source, order } = one.turned
      const [n, a, b, c] = source.shape as [number, number, number, number]
      const channels = matrix.shape[1]!
      // The source is [n, a, b, c] with the channels in b. The turned matrix [channels, b]
      // multiplies from the left and gives [n, a, channels, c]; the pending turn puts the channels
      // last again.
      if (order.join('') === '0132')
        return turned(add('MatMul', [across(), nameOf(source)], [n, a, channels, c]), [0, 1, 3, 2])
      // Here the channels are axis a. The two axes behind it are merged to b * c so that a plain
      // product reaches a, and split again afterwards. Pending turns of other orders go to the
      // general case below, where nameOf writes their Transpose.
      if (order.join('') === '0321') {
        const flat = add('MatMul', [across(), nameOf(reshaped(source, [n, a, b * c]))], [n, channels, b * c])
        return turned(reshaped(flat, [n, channels, b, c]), [0, 3, 2, 1])
      }
    }
    return add('MatMul', [nameOf(one), nameOf(matrix)], [...one.shape.slice(0, -1), matrix.shape.at(-1)!])
  }

  // Has three ways: fold two known inputs, move the step in front of a pending turn, or write it
  // as it stands. Each result keeps its inputs in parts, which SelectV2 needs to recognise a bend.
  function combined(op: string, inputs: Value[]): Value {
    const [one, other] = inputs as [Value, Value]
    const { step, of, type = one.type } = binary[op]!
    const spread = over(spreadOf(one), spreadOf(other))
    const shape = over(one.shape, other.shape)
    if (one.data && other.data) {
      const [a, b] = [one, other].map(({ data, shape: own }) =>
        picked(data!, places(shape, strides(own, shape)), one.type),
      )
      return {
        shape,
        type,
        data: arrays[type].from(Array.from(a!, (number, at) => of(number, b![at]!))),
        spread,
        parts: inputs,
      }
    }
    if (!step) throw new Error(`${op} is known for numbers only`)
    // Tries both inputs as the turned picture. The shape must stay that of the picture, because
    // the answer below is given the shape of its source; a constant that would enlarge it falls
    // through.
    for (const [picture, fixed] of [inputs, [other, one]] as [Value, Value][]) {
      if (!isPending(picture) || !fixed.data || !isSame(shape, picture.shape)) continue
      const { source, order } = picture.turned
      // The constant gets leading ones up to the rank of the result, then the inverse order. With
      // order [0, 2, 3, 1] the inverse is [0, 3, 1, 2], so factors of shape [32] become [1, 1, 1,
      // 32] and then [1, 32, 1, 1], in line with the unturned source.
      const whole = reshaped(fixed, [...Array(shape.length - fixed.shape.length).fill(1), ...fixed.shape])
      const back = turned(
        whole,
        range(order.length).map((axis) => order.indexOf(axis)),
      )
      // The sides keep their places, as Sub, Div and GreaterOrEqual depend on them.
      const names = picture === one ? [nameOf(source), nameOf(back)] : [nameOf(back), nameOf(source)]
      return { shape, type, turned: { source: add(step, names, source.shape), order }, spread, parts: inputs }
    }
    return { ...add(step, [nameOf(one), nameOf(other)], shape), type, spread, parts: inputs }
  }

  const translate: Record<string, (inputs: Value[], options: Options, name: string) => Value> = {
    // A shallow copy, so that the name which nameOf sets later stays out of the map of known
    // numbers.
    Const: (_inputs, _options, name) => ({ ...known.get(name)! }),
    Placeholder() {
      graph.input.push(value('x', [1, side, side, 3]))
      return { name: 'x', shape: [1, side, side, 3], type: 'float32' }
    },
    // Since shapes are known for the chosen side, this gives plain numbers, and sums over shapes
    // fold in combined instead of reaching the network.
    Shape: ([one]) => ({ shape: [spreadOf(one!).length], type: 'int32', data: Int32Array.from(spreadOf(one!)) }),
    Square: ([one]) => ({ ...add('Mul', [nameOf(one!), nameOf(one!)], one!.shape), spread: one!.spread }),
    // Written as Sqrt and Reciprocal, the pair that joinSteps looks for when it gathers a
    // LayerNormalization.
    Rsqrt([one]) {
      const root = add('Sqrt', [nameOf(one!)], one!.shape)
      return { ...add('Reciprocal', [root.name!], one!.shape), spread: one!.spread }
    },
    // Works on known numbers alone and cuts towards zero: 2.7 becomes 2 and -2.7 becomes -2.
    Cast([one], { DstT }) {
      const type = ({ DT_FLOAT: 'float32', DT_INT32: 'int32', DT_BOOL: 'bool' } as const)[DstT!.type as 'DT_FLOAT']
      return { shape: one!.shape, type, data: arrays[type].from(one!.data!, Math.trunc), spread: one!.spread }
    },
    SelectV2([condition, one, other]) {
      const spread = over(spreadOf(condition!), over(spreadOf(one!), spreadOf(other!)))
      if (condition!.data) {
        // A known condition picks one whole branch, so its numbers must all agree.
        if (new Set(condition!.data).size > 1) throw new Error('A choice differs from place to place')
        return { ...(condition!.data[0] ? one! : other!), spread }
      }
      // What is below zero grows by a factor.
      const factor = other!.parts?.find((part) => part !== one)
      // Matches a choice between x and x times a factor, where the condition compares x. The parts
      // are compared as objects, not by content, so a copied value on the way would no longer be
      // recognised. With a factor of 0.2, LeakyRelu turns -5 into -1 and leaves 3 alone.
      if (condition!.parts?.[0] !== one || !factor?.data || !isPending(one!)) throw new Error('An unknown choice')
      const { source, order } = one.turned
      const bent = add('LeakyRelu', [nameOf(source)], source.shape, { alpha: factor.data[0] })
      return { shape: one.shape, type: one.type, turned: { source: bent, order }, spread }
    },
    BroadcastTo([one, to]) {
      const shape = [...to!.data!]
      const { type, data } = one!
      // Up to 4096 known numbers are written out in full. Beyond that, and for unknown values,
      // only the larger shape is noted, and the steps that follow do the spreading.
      if (!data || count(shape) > 4096) return { ...one!, spread: shape }
      return { shape, type, data: picked(data, places(shape, strides(one!.shape, shape)), type) }
    },
    Reshape: ([one, shape]) => reshaped(one!, [...shape!.data!]),
    ExpandDims: ([one, axis]) => reshaped(one!, one!.shape.toSpliced(axis!.data![0]!, 0, 1)),
    Squeeze([one], { squeeze_dims }) {
      // Negative axes count from the end: -1 with four axes becomes (-1 + 4) % 4 = 3.
      const gone = squeeze_dims!.list!.i.map((axis) => (Number(axis) + one!.shape.length) % one!.shape.length)
      return reshaped(
        one!,
        one!.shape.filter((_, axis) => !gone.includes(axis)),
      )
    },
    // Takes known numbers only and lays them one after the other along a new first axis, as when
    // single lengths are gathered into a shape.
    Pack(inputs) {
      const [{ shape, type }] = inputs as [Value]
      return {
        shape: [inputs.length, ...shape],
        type,
        data: arrays[type].from(inputs.flatMap(({ data }) => [...data!])),
      }
    },
    Range(inputs) {
      const [from, to, step] = inputs.map(({ data }) => data![0]!) as [number, number, number]
      // The end is left out: from 0 to 5 by 2 gives ceil(2.5) = 3 numbers, namely 0, 2 and 4.
      const data = Int32Array.from(range(Math.ceil((to - from) / step)), (at) => from + at * step)
      return { shape: [data.length], type: 'int32', data }
    },
    Transpose: ([one, order]) => turned(one!, [...order!.data!]),
    ConcatV2(inputs) {
      // The axis comes as the last input; those before it are what gets joined.
      const axis = inputs.at(-1)!.data![0]!
      const parts = inputs.slice(0, -1)
      const length = parts.reduce((sum, { shape }) => sum + shape[axis]!, 0)
      return add('Concat', parts.map(nameOf), parts[0]!.shape.with(axis, length), { axis })
    },
    StridedSlice([one, begin, end, step], options) {
      // A mask holds one bit for each axis, the lowest for axis 0: a begin_mask of 5 makes axes 0
      // and 2 start at 0.
      const has = (mask: string, axis: number) => (Number(options[mask]!.i ?? 0) >> axis) % 2 === 1
      const parts = one!.shape.map((length, axis) => {
        const from = has('begin_mask', axis) ? 0 : Math.min(begin!.data![axis]!, length)
        if (has('shrink_axis_mask', axis)) return { from, to: from + 1, by: 1, length: 1 }
        const to = has('end_mask', axis) ? length : Math.min(end!.data![axis]!, length)
        const by = step!.data![axis]!
        // Rounded up, because a last stride that is cut short still gives a number: from 1 to 8 by
        // 2 takes 1, 3, 5 and 7, so ceil(7 / 2) = 4.
        return { from, to, by, length: Math.ceil((to - from) / by) }
      })
      const shape = parts.map(({ length }) => length)
      const left = shape.filter((_, axis) => !has('shrink_axis_mask', axis))
      if (one!.data) {
        const steps = strides(one!.shape, one!.shape)
        const start = parts.reduce((sum, { from }, axis) => sum + from * steps[axis]!, 0)
        const where = places(
          shape,
          parts.map(({ by }, axis) => by * steps[axis]!),
          start,
        )
        return { shape: left, type: one!.type, data: picked(one!.data, where, one!.type) }
      }
      // Names just the axes where something is cut or skipped. Those marked by shrink_axis_mask
      // are cut to length 1 here and dropped by the reshape that follows.
      const axes = range(shape.length).filter((axis) => shape[axis] !== one!.shape[axis] || parts[axis]!.by !== 1)
      const lists = [
        axes.map((axis) => parts[axis]!.from),
        axes.map((axis) => parts[axis]!.to),
        axes,
        axes.map((axis) => parts[axis]!.by),
      ]
      return reshaped(add('Slice', [nameOf(one!), ...lists.map(list)], shape), left)
    },
    GatherV2([one, which, along]) {
      const axis = along!.data![0]!
      // The gathered axis gives way to the shape of the indices, so a single index without axes
      // removes it.
      return add('Gather', [nameOf(one!), nameOf(which!)], one!.shape.toSpliced(axis, 1, ...which!.shape), { axis })
    },
    Sum([one, along]) {
      const axes = [...along!.data!].sort((a, b) => a - b)
      const shape = one!.shape.filter((_, axis) => !axes.includes(axis))
      if (!one!.data) return add('ReduceSum', [nameOf(one!), list(axes)], shape, { keepdims: 0 })
      // Summed axes get length 1, for which strides returns 0, so all numbers along them land in
      // one place. For [2, 3] summed over axis 1, the places are 0, 0, 0, 1, 1, 1.
      const kept = one!.shape.map((length, axis) => (axes.includes(axis) ? 1 : length))
      const data = new Float32Array(count(kept))
      for (const [at, place] of places(one!.shape, strides(kept, one!.shape)).entries()) data[place]! += one!.data[at]!
      return { shape, type: one!.type, data }
    },
    Einsum([one, other], { equation }) {
      const across = (matrix: Value) => turned(matrix, [1, 0])
      switch (Buffer.from(equation!.s!, 'base64').toString()) {
        case 'abcg,gf->abcf':
          return timesMatrix(one!, other!)
        // The summed axis g is the second last, so the turned matrix multiplies from the left and
        // gives [a, b, f, d]; a pending turn then puts f last.
        case 'abgd,gf->abdf': {
          const [a, b, , d] = one!.shape as [number, number, number, number]
          const matrix = across(other!)
          return turned(add('MatMul', [nameOf(matrix), nameOf(one!)], [a, b, matrix.shape[0]!, d]), [0, 1, 3, 2])
        }
        // Axis g lies in front of e and f, so these two are merged for the product, which gives
        // [c, b, e * f], and split again once b has moved to the front.
        case 'gb,cgef->bcef': {
          const [c, g, e, f] = other!.shape as [number, number, number, number]
          const matrix = across(one!)
          const b = matrix.shape[0]!
          const flat = add('MatMul', [nameOf(matrix), nameOf(reshaped(other!, [c, g, e * f]))], [c, b, e * f])
          return reshaped(turned(flat, [1, 0, 2]), [b, c, e, f])
        }
      }
      throw new Error('An unknown product')
    },
    Conv2D([one, kernel], options) {
      const [n, height, width, channels] = one!.shape as [number, number, number, number]
      const [down, across, taken, given] = kernel!.shape as [number, number, number, number]
      const by = options.strides!.list!.i.map(Number).slice(1, 3) as [number, number]
      // A kernel of one pixel without strides mixes nothing but channels, so it is a matrix of
      // taken by given.
      if (down === 1 && across === 1 && isSame(by, [1, 1])) return timesMatrix(one!, reshaped(kernel!, [taken, given]))
      const sides = [Math.ceil(height / by[0]), Math.ceil(width / by[1])] as const
      // The border is whatever the last window reaches beyond the picture. For 256 pixels, a
      // kernel of 3 and strides of 2 there are 128 windows: 127 * 2 + 3 - 256 = 1. Halving rounds
      // down, so 0 goes before and 1 after; a negative border counts as 0.
      const border = [(sides[0] - 1) * by[0] + down - height, (sides[1] - 1) * by[1] + across - width]
      const before = border.map((length) => Math.max(0, length) >> 1)
      const pads = [...before, ...border.map((length, at) => Math.max(0, length) - before[at]!)]
      const made = add(
        'Conv',
        [nameOf(turned(one!, [0, 3, 1, 2])), nameOf(turned(kernel!, [3, 2, 0, 1]))],
        [n, given, ...sides],
        { kernel_shape: [down, across], strides: by, pads, group: channels / taken },
      )
      return turned(made, [0, 2, 3, 1])
    },
    Conv2DBackpropInput([size, kernel, one], options) {
      // The first input holds the shape of the answer. No padding is set, so that shape has to fit
      // the step's own result: 16 rows with strides of 2 and a kernel of 2 give 15 * 2 + 2 = 32.
      const [n, height, width, channels] = size!.data as unknown as [number, number, number, number]
      const names = [nameOf(turned(one!, [0, 3, 1, 2])), nameOf(turned(kernel!, [3, 2, 0, 1]))]
      const made = add('ConvTranspose', names, [n, channels, height, width], {
        kernel_shape: kernel!.shape.slice(0, 2),
        strides: options.strides!.list!.i.map(Number).slice(1, 3),
      })
      return turned(made, [0, 2, 3, 1])
    },
  }

  function single(op: string, one: Value): Value {
    const { shape, type, data, spread } = one
    if (data) return { shape, type, data: arrays[type].from(Array.from(data, (number) => unary[op]!(number))), spread }
    return { ...add(op, [nameOf(one)], shape), spread }
  }

  const byName = new Map(steps.map((step) => [step.name, step]))
  const values = new Map<string, Value>()
  const last = steps.find(({ name }) => name.endsWith(answer))!.name
  // Names that begin with ^ only demand an order of work and carry no numbers. The ending :0 means
  // the first output, which is filed under the bare name.
  const sourcesOf = (name: string) =>
    (byName.get(name)!.input ?? []).filter((one) => !one.startsWith('^')).map((one) => one.replace(/:0$/, ''))
  // Sources must come before their readers, since values.get is asked for finished inputs. Steps
  // that don't lead to the answer are not translated, so their kinds need no entry above.
  for (const name of inOrder(last, sourcesOf)) {
    const { op, attr = {} } = byName.get(name)!
    const inputs = sourcesOf(name).map((one) => values.get(one)!)
    if (binary[op]) values.set(name, combined(op, inputs))
    else if (unary[op]) values.set(name, single(op, inputs[0]!))
    else values.set(name, translate[op]!(inputs, attr, name))
  }
  const result = values.get(last)!
  // Gives the answer the fixed name y. nameOf runs before the push, so a pending turn is written
  // first and this step stays last in the list, where joinSteps begins its walk back.
  graph.node.push(
    onnx.NodeProto.create<Step>({
      opType: 'Identity',
      input: [nameOf(result)],
      output: ['y'],
      name: 'out',
      attribute: [],
    }),
  )
  graph.output.push(value('y', result.shape))
  joinSteps(graph)
  halveWeights(graph)
  const opsetImport = [{ domain: '', version: 20 }]
  const model = {
    irVersion: 9,
    producerName: 'tfjs2onnx',
    opsetImport,
    graph: onnx.GraphProto.create({ name: 'g', ...graph }),
  }
  return onnx.ModelProto.encode(onnx.ModelProto.create(model)).finish()
}
