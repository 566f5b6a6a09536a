/**
 * The cheapest cut between two ends of a grid, found by flooding it: nodes are cells, each joined to its right and its lower
 * neighbour. Trees grow from both ends; where they meet, the way between them is filled.
 */
export class GridFlow {
  readonly #wide: number
  readonly #steps: readonly number[]
  /** What still fits from each node to its right, left, lower and upper neighbour. */
  readonly #rest: Float32Array
  /** What still fits from the first end, when above 0, or into the second, when below. */
  readonly #ends: Float32Array
  readonly #tree: Int8Array
  /** By which of its four ways a node hangs on its tree; 4 at an end itself, -1 nowhere. */
  readonly #parent: Int8Array

  constructor(wide: number, count: number) {
    this.#wide = wide
    this.#steps = [1, -1, this.#wide, -this.#wide]
    this.#rest = new Float32Array(count * 4)
    this.#ends = new Float32Array(count)
    this.#tree = new Int8Array(count)
    this.#parent = new Int8Array(count)
  }

  clear(): void {
    this.#rest.fill(0)
    this.#ends.fill(0)
  }

  /** `value` is paid when the node ends up on the second side, minus it on the first. */
  addEnd(node: number, value: number): void {
    this.#ends[node]! += value
  }

  /** Between a node and its right neighbour (`way` 0) or its lower one (2). */
  addEdge(node: number, way: 0 | 2, room: number): void {
    this.#rest[node * 4 + way]! += room
  }

  /** Which nodes are on the first side. */
  cut(nodes: readonly number[]): (node: number) => boolean {
    const [rest, ends, tree, parent, steps] = [this.#rest, this.#ends, this.#tree, this.#parent, this.#steps]
    const active: number[] = []
    for (const node of nodes) {
      tree[node] = Math.sign(ends[node]!)
      parent[node] = tree[node] ? 4 : -1
      if (tree[node]) active.push(node)
    }
    const isRooted = (start: number): boolean => {
      let node = start
      for (;;) {
        const way = parent[node]!
        if (way === 4) return true
        if (way < 0) return false
        node += steps[way]!
      }
    }
    /** What fits through a node's way, along the flow that its tree is for. */
    const room = (node: number, way: number, side: number) =>
      side > 0 ? rest[node * 4 + way]! : rest[(node + steps[way]!) * 4 + (way ^ 1)]!
    for (let head = 0; head < active.length; ) {
      const node = active[head]!
      const side = tree[node]!
      if (!side) {
        head++
        continue
      }
      let [meeting, through] = [-1, -1]
      for (let way = 0; way < 4; way++) {
        if (room(node, way, side) <= 1e-6) continue
        const other = node + steps[way]!
        if (!tree[other]) {
          tree[other] = side
          parent[other] = way ^ 1
          active.push(other)
        } else if (tree[other] === -side) {
          ;[meeting, through] = [other, way]
          break
        }
      }
      if (meeting < 0) {
        head++
        continue
      }
      const [from, to, over] = side > 0 ? [node, meeting, through] : [meeting, node, through ^ 1]
      let least = rest[from * 4 + over]!
      let at = from
      for (; parent[at] !== 4; at += steps[parent[at]!]!)
        least = Math.min(least, rest[(at + steps[parent[at]!]!) * 4 + (parent[at]! ^ 1)]!)
      least = Math.min(least, ends[at]!)
      for (at = to; parent[at] !== 4; at += steps[parent[at]!]!) least = Math.min(least, rest[at * 4 + parent[at]!]!)
      least = Math.min(least, -ends[at]!)

      const orphans: number[] = []
      rest[from * 4 + over]! -= least
      rest[to * 4 + (over ^ 1)]! += least
      for (at = from; parent[at] !== 4; ) {
        const way = parent[at]!
        const next = at + steps[way]!
        rest[at * 4 + way]! += least
        rest[next * 4 + (way ^ 1)]! -= least
        if (rest[next * 4 + (way ^ 1)]! <= 1e-6) {
          parent[at] = -1
          orphans.push(at)
        }
        at = next
      }
      ends[at]! -= least
      if (ends[at]! <= 1e-6) {
        parent[at] = -1
        orphans.push(at)
      }
      for (at = to; parent[at] !== 4; ) {
        const way = parent[at]!
        const next = at + steps[way]!
        rest[at * 4 + way]! -= least
        rest[next * 4 + (way ^ 1)]! += least
        if (rest[at * 4 + way]! <= 1e-6) {
          parent[at] = -1
          orphans.push(at)
        }
        at = next
      }
      ends[at]! += least
      if (ends[at]! >= -1e-6) {
        parent[at] = -1
        orphans.push(at)
      }

      // Whoever lost its parent looks for another one, or leaves the tree, and its own children look for theirs.
      while (orphans.length) {
        const orphan = orphans.pop()!
        const own = tree[orphan]!
        if (!own || parent[orphan] !== -1) continue
        for (let way = 0; way < 4; way++) {
          const other = orphan + steps[way]!
          if (tree[other] !== own || room(other, way ^ 1, own) <= 1e-6) continue
          if (!isRooted(other)) continue
          parent[orphan] = way
          break
        }
        if (parent[orphan] !== -1) continue
        tree[orphan] = 0
        for (let way = 0; way < 4; way++) {
          const other = orphan + steps[way]!
          if (tree[other] !== own) continue
          if (room(other, way ^ 1, own) > 1e-6) active.push(other)
          if (parent[other] === (way ^ 1)) {
            parent[other] = -1
            orphans.push(other)
          }
        }
      }
    }
    return (node) => tree[node]! > 0
  }
}
