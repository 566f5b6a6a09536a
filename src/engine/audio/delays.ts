import type { Step } from '@/engine/audio/blocks'
import type { Blocks } from '@/engine/audio/resampler'
import { room } from '@/engine/audio/room'
import { clamp } from '@/platform/numbers'

/** Remembers what went through, a little longer than the longest way back. */
function memory(longest: number) {
  const line = new Float32Array(2 ** Math.ceil(Math.log2(longest + 2)))
  const mask = line.length - 1
  let turn = 0
  return {
    /** What went in so many samples ago, also between two of them. */
    before(samples: number): number {
      const place = turn - clamp(samples, 1, longest)
      const whole = Math.floor(place)
      const part = place - whole
      return line[whole & mask]! * (1 - part) + line[(whole + 1) & mask]! * part
    },
    put(sample: number): void {
      line[turn++ & mask] = sample
    },
  }
}

/** From −1 to 1 and back, so often a second; `shift` in turns. */
function wave(hertz: number, rate: number, shift = 0): () => number {
  let turn = shift
  return () => {
    turn += hertz / rate
    return Math.sin(2 * Math.PI * turn)
  }
}

interface Voice {
  /** How far behind it is, and how far it wavers about that. */
  readonly ms: number
  readonly wavers: number
  readonly hertz: number
}

/** Further voices sing along, a little behind and never quite in tune. Each side has its own. */
export function choir(rate: number, voices: readonly Voice[], share: number, channel: number): Step {
  const line = memory(0.1 * rate)
  const others = voices.map(({ ms, wavers, hertz }, at) => {
    const turn = wave(hertz, rate, at / voices.length + channel / 4)
    return () => line.before(((ms + wavers * turn()) * rate) / 1000)
  })
  return (sample) => {
    line.put(sample)
    return (
      sample * (1 - share / 2) + (others.reduce((sum, other) => sum + other(), 0) * share) / Math.sqrt(voices.length)
    )
  }
}

/** The sound beside itself, a few thousandths of a second apart: a comb that wanders through it. */
export function flanger(rate: number, hertz: number, back: number, channel: number): Step {
  const line = memory(0.02 * rate)
  const turn = wave(hertz, rate, channel / 4)
  return (sample) => {
    const late = line.before((rate * (3.2 + 2.8 * turn())) / 1000)
    line.put(sample + late * back)
    return (sample + late) * 0.7
  }
}

/** Dips that wander through a sound. */
export function phaser(rate: number, hertz: number, back: number, channel: number): Step {
  const turn = wave(hertz, rate, channel / 8)
  const memories = new Float64Array(6)
  let [last, turned, count] = [0, 0, 0]
  return (sample) => {
    if (count++ % 32 === 0) {
      const place = Math.tan((Math.PI * 250 * 12 ** (0.5 + 0.5 * turn())) / rate)
      turned = (place - 1) / (place + 1)
    } else turn()
    let value = sample + last * back
    for (let at = 0; at < memories.length; at++) {
      const passed = turned * value + memories[at]!
      memories[at] = value - turned * passed
      value = passed
    }
    last = value
    return (sample + value) * 0.7
  }
}

/** Comes back after so many milliseconds, again and again, each time quieter by `back` and duller. */
export function echo(rate: number, ms: number, back: number, share: number): Step {
  const length = Math.round((ms * rate) / 1000)
  const line = memory(length)
  let dull = 0
  return (sample) => {
    const late = line.before(length)
    dull += (late - dull) * 0.4
    line.put(sample + dull * back)
    return sample + late * share
  }
}

/** Puts a sound into a room; both sides get one, also of a single channel. */
export function inRoom(rate: number, seconds: number, share: number, own = 1): Blocks {
  const echoes = room(rate, seconds)
  const answer = new Float32Array(2)
  return (channels) => {
    const [left, right = left] = channels ?? []
    if (!left || !right) return []
    const made = [new Float32Array(left.length), new Float32Array(left.length)]
    for (let at = 0; at < left.length; at++) {
      echoes(left[at]!, right[at]!, answer)
      made[0]![at] = left[at]! * own + answer[0]! * share
      made[1]![at] = right[at]! * own + answer[1]! * share
    }
    return made
  }
}
