/**
 * The cheapest cut through a grid of places between two sides. Each place pays for the side it ends on, and neighbours
 * pay when they end on different ones. Two trees grow from the sides until they meet; what they carry is taken off, and
 * branches that broke away look for a new parent.
 */
export class GridCut {
  /** Neighbours of each place in four directions, −1 where there is none; a direction's opposite is its number ^ 1. */
  readonly #beside: Int32Array
  readonly #room: Float32Array
  readonly #own: Float32Array
  readonly #parent: Int8Array
  readonly #far: Uint8Array
  readonly #seen: Int32Array
  readonly #depth: Int32Array
  readonly #waiting: Uint8Array
  #queue: number[] = []
  #queueStart = 0
  #orphans: number[] = []
  #time = 0

  constructor(beside: Int32Array) {
    const count = beside.length / 4
    this.#beside = beside
    this.#room = new Float32Array(beside.length)
    this.#own = new Float32Array(count)
    this.#parent = new Int8Array(count)
    this.#far = new Uint8Array(count)
    this.#seen = new Int32Array(count)
    this.#depth = new Int32Array(count)
    this.#waiting = new Uint8Array(count)
  }

  clear(): void {
    this.#room.fill(0)
    this.#own.fill(0)
  }

  /** What a place pays on the near side and on the far one. */
  pay(at: number, near: number, far: number): void {
    this.#own[at]! += far - near
  }

  /** What two neighbours pay when the first ends on the near side and the other on the far one. */
  part(at: number, direction: number, cost: number): void {
    this.#room[at * 4 + direction]! += cost
  }

  /** 1 for the places on the far side. */
  solve(): Uint8Array {
    this.#queue = []
    this.#queueStart = 0
    this.#time = 0
    this.#waiting.fill(0)
    this.#seen.fill(0)
    for (let at = 0; at < this.#own.length; at++) {
      this.#parent[at] = none
      if (!this.#own[at]) continue
      this.#far[at] = this.#own[at]! < 0 ? 1 : 0
      this.#parent[at] = root
      this.#depth[at] = 1
      this.#wait(at)
    }
    let current = -1
    for (;;) {
      if (current < 0 || this.#parent[current] === none) {
        current = this.#next()
        if (current < 0) break
      }
      const meeting = this.#grow(current)
      this.#time++
      if (meeting < 0) {
        current = -1
        continue
      }
      this.#carry(meeting)
      while (this.#orphans.length) this.#adopt(this.#orphans.pop()!)
    }
    const result = new Uint8Array(this.#own.length)
    for (let at = 0; at < result.length; at++) result[at] = this.#parent[at] !== none && this.#far[at] ? 1 : 0
    return result
  }

  #wait(at: number): void {
    if (this.#waiting[at]) return
    this.#waiting[at] = 1
    this.#queue.push(at)
  }

  #next(): number {
    while (this.#queueStart < this.#queue.length) {
      const at = this.#queue[this.#queueStart++]!
      this.#waiting[at] = 0
      if (this.#parent[at] !== none) return at
    }
    return -1
  }

  /** The room from the near side's tree towards the far side's, seen from either end. */
  #roomAway(at: number, direction: number): number {
    return this.#far[at]
      ? this.#room[this.#beside[at * 4 + direction]! * 4 + (direction ^ 1)]!
      : this.#room[at * 4 + direction]!
  }

  /** Takes in free neighbours. Answers the way on which the two trees meet, or −1. */
  #grow(at: number): number {
    for (let direction = 0; direction < 4; direction++) {
      const other = this.#beside[at * 4 + direction]!
      if (other < 0 || this.#roomAway(at, direction) <= 0) continue
      if (this.#parent[other] === none) {
        this.#far[other] = this.#far[at]!
        this.#parent[other] = direction ^ 1
        this.#seen[other] = this.#seen[at]!
        this.#depth[other] = this.#depth[at]! + 1
        this.#wait(other)
      } else if (this.#far[other] !== this.#far[at]) {
        return this.#far[at] ? other * 4 + (direction ^ 1) : at * 4 + direction
      } else if (this.#seen[other]! <= this.#seen[at]! && this.#depth[other]! > this.#depth[at]!) {
        this.#parent[other] = direction ^ 1
        this.#seen[other] = this.#seen[at]!
        this.#depth[other] = this.#depth[at]! + 1
      }
    }
    return -1
  }

  #carry(meeting: number): void {
    const [start, end] = [meeting >> 2, this.#beside[meeting]!]
    let most = this.#room[meeting]!
    for (const first of [start, end]) {
      let at = first
      while (this.#parent[at] !== root) {
        most = Math.min(most, this.#roomToParent(at))
        at = this.#beside[at * 4 + this.#parent[at]!]!
      }
      most = Math.min(most, Math.abs(this.#own[at]!))
    }
    this.#room[meeting]! -= most
    this.#room[end * 4 + ((meeting & 3) ^ 1)]! += most
    for (const first of [start, end]) {
      let at = first
      while (this.#parent[at] !== root) {
        const direction = this.#parent[at]!
        const up = this.#beside[at * 4 + direction]!
        const [inwards, outwards] = this.#far[at]
          ? [at * 4 + direction, up * 4 + (direction ^ 1)]
          : [up * 4 + (direction ^ 1), at * 4 + direction]
        this.#room[inwards]! -= most
        this.#room[outwards]! += most
        if (this.#room[inwards]! <= smallest) {
          this.#room[inwards] = 0
          this.#orphan(at)
        }
        at = up
      }
      this.#own[at]! -= this.#far[at] ? -most : most
      if (Math.abs(this.#own[at]!) <= smallest) {
        this.#own[at] = 0
        this.#orphan(at)
      }
    }
  }

  #roomToParent(at: number): number {
    const direction = this.#parent[at]!
    return this.#far[at]
      ? this.#room[at * 4 + direction]!
      : this.#room[this.#beside[at * 4 + direction]! * 4 + (direction ^ 1)]!
  }

  #orphan(at: number): void {
    this.#parent[at] = orphan
    this.#orphans.push(at)
  }

  #adopt(at: number): void {
    let [best, nearest] = [none, Infinity]
    for (let direction = 0; direction < 4; direction++) {
      const other = this.#beside[at * 4 + direction]!
      if (other < 0 || this.#parent[other] === none || this.#far[other] !== this.#far[at]) continue
      const room = this.#far[at] ? this.#room[at * 4 + direction]! : this.#room[other * 4 + (direction ^ 1)]!
      if (room <= 0) continue
      const depth = this.#depthOf(other)
      if (depth < nearest) [best, nearest] = [direction, depth]
    }
    if (best !== none) {
      this.#parent[at] = best
      this.#seen[at] = this.#time
      this.#depth[at] = nearest + 1
      return
    }
    for (let direction = 0; direction < 4; direction++) {
      const other = this.#beside[at * 4 + direction]!
      if (other < 0 || this.#parent[other] === none || this.#far[other] !== this.#far[at]) continue
      if (this.#roomAway(other, direction ^ 1) > 0) this.#wait(other)
      if (this.#parent[other] === (direction ^ 1)) this.#orphan(other)
    }
    this.#parent[at] = none
  }

  /** Steps to the side this branch hangs on; endless when it hangs in the air. */
  #depthOf(from: number): number {
    let [at, steps] = [from, 0]
    for (;;) {
      if (this.#seen[at] === this.#time) {
        steps += this.#depth[at]!
        break
      }
      const direction = this.#parent[at]!
      steps++
      if (direction === root) {
        this.#seen[at] = this.#time
        this.#depth[at] = 1
        break
      }
      if (direction === orphan || direction === none) return Infinity
      at = this.#beside[at * 4 + direction]!
    }
    const depth = steps
    for (at = from; this.#seen[at] !== this.#time; at = this.#beside[at * 4 + this.#parent[at]!]!) {
      this.#seen[at] = this.#time
      this.#depth[at] = steps--
    }
    return depth
  }
}

const none = -1
const root = 4
const orphan = 5
/** What is left of a capacity by rounding. */
const smallest = 1e-7
