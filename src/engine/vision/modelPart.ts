/**
 * A model that holds only a piece of another one: the steps that lead from one of its tensors to some others. Both are
 * named by their numbers in the file. The answer is a copy of the whole file in which the list of steps is shorter.
 */
export function modelPart(model: Uint8Array, from: number, to: readonly number[]): Uint8Array {
  const bytes = model.slice()
  const view = new DataView(bytes.buffer)
  const number = (at: number) => view.getUint32(at, true)
  const follow = (at: number) => at + number(at)
  /** Where a field of a table stands; tables list their fields in front of them. */
  const field = (table: number, index: number) => {
    const list = table - view.getInt32(table, true)
    return table + view.getUint16(list + 4 + 2 * index, true)
  }
  const entries = (list: number) => Array.from({ length: number(list) }, (_, index) => list + 4 + 4 * index)
  const [graph] = entries(follow(field(follow(0), 2))).map(follow) as [number]
  const [inputs, outputs, steps] = [1, 2, 3].map((index) => follow(field(graph, index))) as [number, number, number]

  const needed = new Set(to)
  const kept: number[] = []
  for (const step of entries(steps).map(follow).reverse()) {
    const [takes, gives] = [1, 2].map((index) => entries(follow(field(step, index))).map(number)) as [
      number[],
      number[],
    ]
    if (!gives.some((tensor) => tensor !== from && needed.has(tensor))) continue
    for (const tensor of takes) needed.add(tensor)
    kept.unshift(step)
  }
  const write = (list: number, values: readonly number[]) =>
    [values.length, ...values].forEach((value, index) => void view.setUint32(list + 4 * index, value, true))
  write(inputs, [from])
  write(outputs, to)
  write(
    steps,
    kept.map((step, index) => step - (steps + 4 + 4 * index)),
  )
  return bytes
}
