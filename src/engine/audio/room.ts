import type { Step } from '@/engine/audio/blocks'
import { equalizer } from '@/engine/audio/equalizer'

/** Ways of the echoes in samples; no two meet often. */
const ways = [1103, 1361, 1613, 1877, 2129, 2411, 2711, 3001]
const smears = [
  [113, 199, 337, 557],
  [127, 211, 359, 541],
]
/** So long the first echo takes, in samples. */
const firstWay = 1024
/** What each echo keeps of its highs. */
const bright = 0.62

/** Smears a stroke into many small ones without a colour of its own. */
function smear(lengths: readonly number[]): Step {
  const lines = lengths.map((length) => new Float32Array(length))
  let turn = 0
  return (sample) => {
    let value = sample
    for (const line of lines) {
      const at = turn % line.length
      const old = line[at]!
      const fed = value + old * 0.62
      line[at] = fed
      value = old - fed * 0.62
    }
    turn++
    return value
  }
}

/**
 * The echoes of a room that falls silent after so many seconds: eight that feed each other, darker with each round. Each
 * call takes a sample of both sides and puts the room's answer into `answer`.
 */
export function room(rate: number, seconds: number): (left: number, right: number, answer: Float32Array) => void {
  const lines = ways.map((length) => new Float32Array(length))
  const keep = ways.map((length) => 10 ** ((-3 * length) / (seconds * rate)))
  const dark = new Float64Array(ways.length)
  const out = new Float64Array(ways.length)
  const clear = smears.map(() => equalizer('above', 220, rate))
  const smeared = smears.map(smear)
  const waiting = new Float32Array(2 * firstWay)
  const inputs = [0, 0]
  let turn = 0
  return (left, right, answer) => {
    const place = (turn % firstWay) * 2
    inputs[0] = smeared[0]!(waiting[place]!)
    inputs[1] = smeared[1]!(waiting[place + 1]!)
    waiting[place] = clear[0]!(left)
    waiting[place + 1] = clear[1]!(right)
    let shared = 0
    for (let at = 0; at < lines.length; at++) {
      const line = lines[at]!
      dark[at] = line[turn % line.length]! * bright + dark[at]! * (1 - bright)
      out[at] = dark[at]! * keep[at]!
      shared += out[at]! / 4
    }
    for (let at = 0; at < lines.length; at++) lines[at]![turn % lines[at]!.length] = out[at]! - shared + inputs[at % 2]!
    turn++
    answer[0] = (out[0]! - out[2]! + out[4]! - out[6]!) * 0.8
    answer[1] = (out[1]! - out[3]! + out[5]! - out[7]!) * 0.8
  }
}
