// The small models lie in files that are made for phones. This reads one of them as it stands.

/** A block of numbers of a network: one that the file holds, or one that a step makes. */
export interface LiteTensor {
  shape: number[]
  /** Whole floats, half floats and whole numbers are all that these models use. */
  type: 'float' | 'half' | 'int32'
  data?: Uint8Array
}

export interface LiteStep {
  /** Its number in the format, or its name where somebody added it to the format. */
  kind: number | string
  takes: number[]
  gives: number[]
  /** A setting by its place in the step's own list. */
  option(index: number, size?: 'byte' | 'number', usual?: number): number
  /** The settings of an added step. */
  own: Uint8Array
}

export interface LiteNetwork {
  tensors: LiteTensor[]
  steps: LiteStep[]
  takes: number[]
  gives: number[]
}

const types: Readonly<Record<number, LiteTensor['type']>> = { 0: 'float', 1: 'half', 2: 'int32' }
/** Kinds that fit no byte stand elsewhere, and added ones have a name. */
const addedKind = 32

export function readLite(bytes: Uint8Array): LiteNetwork {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const number = (at: number) => view.getUint32(at, true)
  const follow = (at: number) => at + number(at)
  /** Where a field of a table stands, or null where it keeps its usual value. */
  const field = (table: number, index: number): number | null => {
    const list = table - view.getInt32(table, true)
    const place = 4 + 2 * index
    const offset = place < view.getUint16(list, true) ? view.getUint16(list + place, true) : 0
    return offset ? table + offset : null
  }
  const byte = (table: number, index: number) => {
    const at = field(table, index)
    return at === null ? 0 : view.getUint8(at)
  }
  const whole = (table: number, index: number) => {
    const at = field(table, index)
    return at === null ? 0 : view.getInt32(at, true)
  }
  const places = (table: number, index: number): number[] => {
    const at = field(table, index)
    if (at === null) return []
    const list = follow(at)
    return Array.from({ length: number(list) }, (_, entry) => list + 4 + 4 * entry)
  }
  const tables = (table: number, index: number) => places(table, index).map(follow)
  const numbers = (table: number, index: number) => places(table, index).map((at) => view.getInt32(at, true))
  const block = (table: number, index: number): Uint8Array => {
    const at = field(table, index)
    if (at === null) return new Uint8Array()
    const start = follow(at)
    return bytes.subarray(start + 4, start + 4 + number(start))
  }

  const model = follow(0)
  const kinds = tables(model, 1).map((code) => {
    const kind = Math.max(byte(code, 0), whole(code, 3))
    return kind === addedKind ? new TextDecoder().decode(block(code, 1)) : kind
  })
  const [graph] = tables(model, 2) as [number]
  const buffers = tables(model, 4)
  const tensors = tables(graph, 0).map((tensor): LiteTensor => {
    const type = types[byte(tensor, 1)]
    if (!type) throw new Error('Numbers of an unknown type in a model')
    const data = block(buffers[whole(tensor, 2)]!, 0)
    return { shape: numbers(tensor, 0), type, ...(data.length > 0 && { data }) }
  })
  const steps = tables(graph, 3).map((step): LiteStep => {
    const at = field(step, 4)
    const options = at === null ? null : follow(at)
    return {
      kind: kinds[whole(step, 0)]!,
      takes: numbers(step, 1),
      gives: numbers(step, 2),
      option(index, size = 'number', usual = 0) {
        const place = options === null ? null : field(options, index)
        return place === null ? usual : size === 'byte' ? view.getUint8(place) : view.getInt32(place, true)
      },
      own: block(step, 5),
    }
  })
  return { tensors, steps, takes: numbers(graph, 1), gives: numbers(graph, 2) }
}
