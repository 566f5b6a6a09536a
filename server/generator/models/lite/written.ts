// Writes a network as the backend's runtime reads it. Each message of that format is a list of numbered fields.

export type Setting = number | string | readonly number[]

interface NativeStep {
  kind: string
  takes: string[]
  gives: string
  settings?: Record<string, Setting>
}

export interface Constant {
  name: string
  shape: readonly number[]
  type: keyof typeof elements
  data: Uint8Array
}

export interface Port {
  name: string
  shape: readonly number[]
}

export interface NativeNetwork {
  steps: NativeStep[]
  constants: Constant[]
  takes: Port[]
  gives: Port[]
}

const elements = { float: 1, int32: 6, int64: 7, half: 10 }

type Field = Uint8Array | string | number
const message = (...fields: (readonly [index: number, value: Field])[]): Uint8Array =>
  Buffer.concat(
    fields.flatMap(([index, value]) => {
      if (typeof value === 'number') return [varint(index * 8), varint(value)]
      const bytes = typeof value === 'string' ? Buffer.from(value) : value
      return [varint(index * 8 + 2), varint(bytes.length), bytes]
    }),
  )

/** Seven bits a byte, the lowest first; negative numbers fill all 64 bits. */
function varint(value: number): Uint8Array {
  const bytes: number[] = []
  let rest = BigInt.asUintN(64, BigInt(value))
  for (; rest > 127n; rest >>= 7n) bytes.push(Number(rest & 127n) | 128)
  return Uint8Array.from([...bytes, Number(rest)])
}

const settingOf = ([name, value]: [string, Setting]): Uint8Array =>
  typeof value === 'number'
    ? message([1, name], [3, value], [20, 2])
    : typeof value === 'string'
      ? message([1, name], [4, value], [20, 3])
      : message([1, name], ...value.map((one) => [8, one] as const), [20, 7])

const stepOf = ({ kind, takes, gives, settings = {} }: NativeStep): Uint8Array =>
  message(
    ...takes.map((name) => [1, name] as const),
    [2, gives],
    [3, gives],
    [4, kind],
    ...Object.entries(settings).map((setting) => [5, settingOf(setting)] as const),
  )

const constantOf = ({ name, shape, type, data }: Constant): Uint8Array =>
  message(...shape.map((length) => [1, length] as const), [2, elements[type]], [8, name], [9, data])

function portOf({ name, shape }: Port): Uint8Array {
  const sides = message(...shape.map((length) => [1, message([1, length])] as const))
  return message([1, name], [2, message([1, message([1, elements.float], [2, sides])])])
}

export function written({ steps, constants, takes, gives }: NativeNetwork): Uint8Array {
  const graph = message(
    ...steps.map((step) => [1, stepOf(step)] as const),
    [2, 'network'],
    ...constants.map((one) => [5, constantOf(one)] as const),
    ...takes.map((port) => [11, portOf(port)] as const),
    ...gives.map((port) => [12, portOf(port)] as const),
  )
  return message([1, 9], [7, graph], [8, message([1, ''], [2, 17])])
}
