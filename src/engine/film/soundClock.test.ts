/*
 * Runs the clock on WAV bytes that mediabunny reads back, with a port that collects the blocks it
 * is sent. `opened` shows which files were opened and disposed, `sent` what would reach the
 * player. The port never answers, so time moves on only after `runSilently`. Clock and lists are
 * new before each test.
 */
import { ALL_FORMATS, BlobSource, Input } from 'mediabunny'
import { beforeEach, expect, test, vi } from 'vitest'
import { wavWriter } from '@/engine/audio/wav'
import type { Voice } from '@/engine/film/scene'
import { nowMs, SoundClock } from '@/engine/film/soundClock'

vi.mock('@/engine/audio/stretcher', () => ({ stretcher: () => Promise.reject(new Error('Its code is out of reach')) }))

const rate = 8000
const seconds = 8

function tone(): Blob {
  const parts: Uint8Array<ArrayBuffer>[] = []
  // A write at 0 is inserted and overwrites nothing: a newer head pushes the older one back, so
  // the first and last parts are the final head and the samples.
  const wav = wavWriter({ write: (data, at = parts.length) => parts.splice(at, 0, data.slice()) }, rate)
  wav.write([new Float32Array(seconds * rate).fill(0.5)])
  wav.finish()
  // The last head tells the length.
  return new Blob([parts[0]!, parts.at(-1)!])
}

const voice = (volume: number, speed = 1): Voice => ({
  ...{ path: 'tone.wav', startSec: 0, endSec: seconds, fromSec: 0, speed },
  loudness: [{ startSec: 0, endSec: seconds, volume, fadeInSec: 0, fadeOutSec: 0 }],
})

const opened: Input[] = []
const failed = vi.fn()
let clock: SoundClock
let sent: { lap: number; at: number; block: Float32Array }[]

/**
 * Messages that carry only a lap are not collected. `close` is needed because a second `connect`
 * closes the first port.
 */
const connect = () =>
  clock.connect({ postMessage: (one: (typeof sent)[0]) => one.block && sent.push(one), close() {} } as never)
const start = (...voices: Voice[]) => clock.start(voices, 2, seconds, rate)

beforeEach(() => {
  opened.length = 0
  sent = []
  clock = new SoundClock({
    async open() {
      const input = new Input({ source: new BlobSource(tone()), formats: ALL_FORMATS })
      opened.push(input)
      return input
    },
    failed,
  })
  connect()
})

test('whoever stops before the first picture leaves no file open', async () => {
  // The second one comes with the last block that is mixed before there is a picture.
  start(voice(100), { ...voice(100), startSec: 2.9 })
  await vi.waitFor(() => expect(opened).toHaveLength(2))
  clock.stop()
  await vi.waitFor(() => expect(opened.map(({ disposed }) => disposed)).toEqual([true, true]))
  expect(sent).toEqual([])
})

test('a change before anything was heard leaves no hole at the start', async () => {
  start(voice(100))
  clock.change([voice(50)])
  await vi.waitFor(() => expect(opened).toHaveLength(2))
  clock.release()
  await vi.waitFor(() => expect(sent.length).toBeGreaterThan(0))
  // Placed 0.3 seconds after the start, the new mix would begin at sample 2400, and the old mix is
  // dropped with all it held before that.
  expect(sent[0]!.at).toBe(0)
  clock.stop()
})

test('without a sound device time runs from each start on, until there is one again', async () => {
  start()
  clock.release()
  clock.runSilently()
  expect(clock.timeAt(nowMs() + 1000)).toBeGreaterThan(2.99)
  start()
  expect(clock.timeAt(nowMs() + 1000)).toBe(2)
  clock.release()
  expect(clock.timeAt(nowMs() + 1000)).toBeGreaterThan(2.99)
  connect()
  start()
  clock.release()
  // The new port ended the silent count, and it tells nothing: time stays at the start.
  expect(clock.timeAt(nowMs() + 1000)).toBe(2)
  clock.stop()
})

test('a sound that cannot be made faster is silent, and the film goes on', async () => {
  start(voice(100, 2))
  clock.release()
  // With nothing told as played, blocks go out until more than 2.5 seconds, 20000 samples, lie
  // ahead.
  await vi.waitFor(() => expect(sent.length).toBeGreaterThan(3))
  expect(failed).toHaveBeenCalledWith('tone.wav', expect.any(Error))
  expect(sent.every(({ block }) => block.every((value) => value === 0))).toBe(true)
  clock.stop()
})
