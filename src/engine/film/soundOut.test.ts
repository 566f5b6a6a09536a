/*
 * Runs the sound processor without an audio thread: the few worklet globals it needs are defined
 * here, and registering hands over its class. Blocks go straight into `take`, and `played` calls
 * `process` to read what it fills in. A processor keeps its position and waiting blocks between
 * calls, so each test makes its own.
 */
import { beforeAll, expect, test } from 'vitest'

interface SoundOut {
  take(message: { lap: number; at?: number; block?: Float32Array }): void
  process(inputs: unknown, outputs: Float32Array[][]): boolean
  worker: { postMessage(told: object): void }
}
let SoundOut: new () => SoundOut
const scope = globalThis as unknown as Record<string, unknown>

beforeAll(async () => {
  // These must be there before the import, which uses them while it loads. As `currentTime` stays
  // 0, only a start or stop is told.
  Object.assign(scope, {
    sampleRate: 1000,
    currentTime: 0,
    AudioWorkletProcessor: class {
      port = {}
    },
    registerProcessor: (_: string, made: typeof SoundOut) => {
      SoundOut = made
    },
  })
  // @ts-expect-error It runs beside the app and has no types.
  await import('@/engine/film/soundOut.js')
})

/** The same value on the left, and its opposite on the right. */
const block = (value: number, length: number) =>
  new Float32Array(length * 2).fill(value, 0, length).fill(-value, length)

function played(out: SoundOut, length: number): [left: number[], right: number[]] {
  const [left, right] = [new Float32Array(length), new Float32Array(length)]
  out.process([], [[left, right]])
  return [[...left], [...right]]
}

test('blocks follow each other without a gap; without one it is silent and its clock stands', () => {
  const out = new SoundOut()
  const told: object[] = []
  out.worker = { postMessage: (what) => told.push(what) }
  out.take({ lap: 1, at: 0, block: block(0.5, 3) })
  out.take({ lap: 1, at: 3, block: block(0.25, 3) })
  expect(played(out, 4)).toEqual([
    [0.5, 0.5, 0.5, 0.25],
    [-0.5, -0.5, -0.5, -0.25],
  ])
  expect(played(out, 4)[0]).toEqual([0.25, 0.25, 0, 0])
  expect(played(out, 4)[0]).toEqual([0, 0, 0, 0])
  // The second call still played two samples and counts as running; the third plays none and tells
  // the stop.
  expect(told).toMatchObject([
    { lap: 1, runs: true, played: 4, waiting: 2 },
    { runs: false, played: 6, waiting: 0 },
  ])
})

test('a change takes the place of what waits, softly; a new start silences the old one', () => {
  const out = new SoundOut()
  out.take({ lap: 1, at: 0, block: block(0.5, 1000) })
  out.take({ lap: 1, at: 1000, block: block(0.5, 1000) })
  out.take({ lap: 1, at: 500, block: block(0, 600) })
  const [left] = played(out, 1200)
  expect(left.slice(0, 501)).toEqual(Array(501).fill(0.5))
  // The blend covers 256 samples from 500 on. At 628 it is halfway: 0.5 + (0 - 0.5) * 128 / 256 =
  // 0.25.
  expect(left[628]).toBeCloseTo(0.25)
  expect(left.slice(756)).toEqual(Array(444).fill(0))
  out.take({ lap: 2 })
  out.take({ lap: 2, at: 0, block: block(0.125, 2) })
  expect(played(out, 3)[0]).toEqual([0.125, 0.125, 0])
})

test('a change that comes after all was played goes on from there', () => {
  const out = new SoundOut()
  out.take({ lap: 1, at: 0, block: block(0.5, 4) })
  played(out, 6)
  out.take({ lap: 1, at: 2, block: block(0.25, 4) })
  // Four samples were played, so the block that covers 2 to 6 is heard from its third sample on.
  expect(played(out, 3)[0]).toEqual([0.25, 0.25, 0])
})
