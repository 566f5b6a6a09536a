// Plays the blocks that a worker mixes and tells how far it is. While none is there it is silent, and its clock stands.
const blendedSamples = 256

class SoundOut extends AudioWorkletProcessor {
  /** Each start has a lap of its own: what was still on its way from an older one is not heard and not counted. */
  lap = 0
  /** Blocks of two channels, one after the other; `at` counts samples from the start. */
  blocks = []
  end = 0
  played = 0
  toldSec = 0
  runs = false

  constructor() {
    super()
    this.port.onmessage = ({ data }) => {
      this.worker = data
      this.worker.onmessage = ({ data }) => this.take(data)
    }
  }

  take({ lap, at, block }) {
    if (lap !== this.lap) Object.assign(this, { lap, blocks: [], end: 0, played: 0, runs: false })
    if (!block) return
    // What comes late may find that everything before it was played.
    if (at < this.end && this.blocks.length) this.replace(at, block)
    this.blocks.push({ at, block, length: block.length / 2 })
    this.end = at + block.length / 2
  }

  /** From there on the film sounds different now: one goes softly into the other. */
  replace(at, block) {
    const old = this.blocks.find((one) => at < one.at + one.length)
    const count = Math.min(blendedSamples, block.length / 2, old.at + old.length - at)
    for (const side of [0, 1])
      for (let index = 0; index < count; index++) {
        const place = side * (block.length / 2) + index
        const before = old.block[side * (old.block.length / 2) + at - old.at + index]
        block[place] = before + ((block[place] - before) * index) / count
      }
    this.blocks = this.blocks.filter((one) => one.at < at)
    if (old.at < at) old.length = at - old.at
  }

  process(_, [[left, right]]) {
    const before = this.played
    for (let frame = 0; frame < left.length; frame++) {
      while (this.blocks.length && this.played >= this.blocks[0].at + this.blocks[0].length) this.blocks.shift()
      if (!this.blocks.length) break
      const { at, block } = this.blocks[0]
      left[frame] = block[this.played - at]
      if (right) right[frame] = block[block.length / 2 + this.played - at]
      this.played++
    }
    // Told at each start and stop at once, else ten times a second: in between the worker counts on by itself.
    const runs = this.played > before
    if (runs !== this.runs || (runs && currentTime - this.toldSec > 0.1)) {
      this.toldSec = currentTime
      this.runs = runs
      this.worker?.postMessage({
        lap: this.lap,
        runs,
        played: this.played,
        waiting: this.end - this.played,
        contextSec: currentTime + (runs ? left.length / sampleRate : 0),
      })
    }
    return true
  }
}

registerProcessor('sound-out', SoundOut)
