/** Nodes have a neighbour to each side; -1 stands for none. The way back from a neighbour is `way ^ 1`. */
export const ways = 4

const [free, first, second] = [0, 1, 2]
/** Instead of the way to a parent. */
const [root, none] = [4, 5]

/**
 * Parts nodes in two where the least of what holds them together is cut. `ties[node * ways + way]` is what it costs to leave a
 * node with the first part when that neighbour goes to the second one; `pulls` are positive towards the first part. Both are
 * whole numbers and are used up. Answers 1 for the second part.
 */
export function leastCut(neighbours: Int32Array, ties: Int32Array, pulls: Int32Array): Uint8Array {
  const count = pulls.length
  const tree = new Uint8Array(count)
  const parent = new Uint8Array(count).fill(none)
  const far = new Int32Array(count)
  const seen = new Int32Array(count)
  const isQueued = new Uint8Array(count)
  // Each node waits at most once.
  const queue = new Int32Array(count + 1)
  let [head, tail, time] = [0, 0, 0]
  const wait = (node: number) => {
    if (isQueued[node]) return
    isQueued[node] = 1
    queue[tail] = node
    tail = tail === count ? 0 : tail + 1
  }
  const orphans: number[] = []

  for (let node = 0; node < count; node++) {
    if (!pulls[node]) continue
    tree[node] = pulls[node]! > 0 ? first : second
    parent[node] = root
    far[node] = 1
    wait(node)
  }

  /** What still fits through between a parent in one tree and the node below it. */
  const room = (node: number, way: number, side: number) =>
    side === first ? ties[neighbours[node * ways + way]! * ways + (way ^ 1)]! : ties[node * ways + way]!

  const pushThrough = (from: number, way: number) => {
    const to = neighbours[from * ways + way]!
    let least = ties[from * ways + way]!
    let node = from
    for (; parent[node] !== root; node = neighbours[node * ways + parent[node]!]!)
      least = Math.min(least, room(node, parent[node]!, first))
    least = Math.min(least, pulls[node]!)
    for (node = to; parent[node] !== root; node = neighbours[node * ways + parent[node]!]!)
      least = Math.min(least, room(node, parent[node]!, second))
    least = Math.min(least, -pulls[node]!)

    ties[from * ways + way]! -= least
    ties[to * ways + (way ^ 1)]! += least
    for (node = from; parent[node] !== root; ) {
      const up = parent[node]!
      const next = neighbours[node * ways + up]!
      ties[node * ways + up]! += least
      ties[next * ways + (up ^ 1)]! -= least
      if (!ties[next * ways + (up ^ 1)]) {
        parent[node] = none
        orphans.push(node)
      }
      node = next
    }
    pulls[node]! -= least
    if (!pulls[node]) {
      parent[node] = none
      orphans.push(node)
    }
    for (node = to; parent[node] !== root; ) {
      const up = parent[node]!
      const next = neighbours[node * ways + up]!
      ties[next * ways + (up ^ 1)]! += least
      ties[node * ways + up]! -= least
      if (!ties[node * ways + up]) {
        parent[node] = none
        orphans.push(node)
      }
      node = next
    }
    pulls[node]! += least
    if (!pulls[node]) {
      parent[node] = none
      orphans.push(node)
    }
  }

  /** How far a node is from the root of its tree; Infinity when it hangs on an orphan. */
  const depthOf = (node: number): number => {
    let depth = 0
    let at = node
    for (;;) {
      if (seen[at] === time) {
        depth += far[at]!
        break
      }
      depth++
      if (parent[at] === root) {
        seen[at] = time
        far[at] = 1
        break
      }
      if (parent[at] === none) return Infinity
      at = neighbours[at * ways + parent[at]!]!
    }
    for (let place = node, left = depth; seen[place] !== time; left--) {
      seen[place] = time
      far[place] = left
      place = neighbours[place * ways + parent[place]!]!
    }
    return depth
  }

  const adopt = (node: number) => {
    const side = tree[node]!
    let [best, least] = [none, Infinity]
    for (let way = 0; way < ways; way++) {
      const other = neighbours[node * ways + way]!
      if (other < 0 || tree[other] !== side || parent[other] === none || room(node, way, side) <= 0) continue
      const depth = depthOf(other)
      if (depth < least) [best, least] = [way, depth]
    }
    parent[node] = best
    if (best !== none) {
      seen[node] = time
      far[node] = least + 1
      return
    }
    for (let way = 0; way < ways; way++) {
      const other = neighbours[node * ways + way]!
      if (other < 0 || tree[other] !== side) continue
      if (room(node, way, side) > 0) wait(other)
      const up = parent[other]!
      if (up < ways && neighbours[other * ways + up] === node) {
        parent[other] = none
        orphans.push(other)
      }
    }
    tree[node] = free
  }

  while (head !== tail) {
    const node = queue[head]!
    const side = tree[node]!
    let meeting = -1
    if (side !== free)
      for (let way = 0; way < ways; way++) {
        const other = neighbours[node * ways + way]!
        if (other < 0) continue
        const through = side === first ? ties[node * ways + way]! : ties[other * ways + (way ^ 1)]!
        if (through <= 0 || tree[other] === side) continue
        if (tree[other] !== free) {
          meeting = way
          break
        }
        tree[other] = side
        parent[other] = way ^ 1
        seen[other] = seen[node]!
        far[other] = far[node]! + 1
        wait(other)
      }
    if (meeting < 0) {
      isQueued[node] = 0
      head = head === count ? 0 : head + 1
      continue
    }
    time++
    if (side === first) pushThrough(node, meeting)
    else pushThrough(neighbours[node * ways + meeting]!, meeting ^ 1)
    while (orphans.length) adopt(orphans.pop()!)
  }
  return tree.map((side) => (side === second ? 1 : 0))
}
