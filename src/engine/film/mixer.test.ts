/*
 * Mixes a film of two minutes from made-up tones and measures the result. Sounds are written as
 * WAV files into a map, which stands in for the disk when the mixer opens a path. The left channel
 * of the mix is then gathered and run through filters sample by sample, to find its peak, its
 * clicks and the beginning of each note.
 */
import { ALL_FORMATS, BlobSource, Input } from 'mediabunny'
import { beforeAll, expect, test } from 'vitest'
import { inOrder } from '@/engine/audio/blocks'
import { equalizer } from '@/engine/audio/equalizer'
import { loudestPeak } from '@/engine/audio/limiter'
import { joined } from '@/engine/audio/resampler'
import { voiceEffects } from '@/engine/audio/voiceEffects'
import { wavWriter } from '@/engine/audio/wav'
import { newItem, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { sceneOf } from '@/engine/film/filmScene'
import { mixed } from '@/engine/film/mixer'

const rate = 48_000
const minutes = 2
const length = minutes * 60 * rate
const files = new Map<string, Blob>()

const sound = (seconds: number, at: (second: number) => number) =>
  Float32Array.from({ length: seconds * rate }, (_, index) => at(index / rate))
const sine = (hertz: number, second: number) => Math.sin(2 * Math.PI * hertz * second)

function write(path: string, channels: Float32Array[]): void {
  let file = new Uint8Array()
  const wav = wavWriter(
    {
      write(data, position = file.length) {
        // A write without a position appends; one with a position may go back over earlier bytes,
        // and the larger of the two lengths keeps what lies behind them.
        const longer = new Uint8Array(Math.max(file.length, position + data.length))
        longer.set(file)
        longer.set(data, position)
        file = longer
      },
    },
    rate,
  )
  wav.write(channels)
  wav.finish()
  files.set(path, new Blob([file]))
}

/** Tones without edges, so that every edge in the mix is a fault. */
beforeAll(async () => {
  // The clip's own sound: a soft high note on each second.
  const note = (second: number) => Math.sin(Math.PI * Math.min(1, (second % 1) * 10)) ** 2
  // The note lasts the first tenth of each second: at 2.05 s its share is sin²(π/2) = 1, from 2.1
  // s to 3 s it is silent.
  write('clips/clip_0/0/video.mp4', [sound(minutes * 60, (at) => 0.3 * note(at) * sine(6000, at))])
  write('audio/music.m4a', [sound(60, (at) => 0.9 * sine(220, at)), sound(60, (at) => 0.9 * sine(330, at))])
  const voice = sound(20, (at) => 0.5 * sine(150, at) * Math.sin(Math.PI * Math.min(1, at, 20 - at)) ** 2)
  for (const name of ['cave', 'chorus', 'bassBoost'] as const) {
    const step = inOrder(await voiceEffects[name].make(1))
    // The null makes the effect give out what it still holds back, which is joined behind the
    // head.
    const [head, tail] = [step([voice]), step(null)]
    write(
      `audio_filtered/${name}.wav`,
      head.map((samples, at) => joined(samples, tail[at] ?? new Float32Array())),
    )
  }
})

const item = (clipId: string, startSec: number, durationSec: number, more: Partial<TimelineItem> = {}) =>
  newItem({ clipId, label: '', startSec, durationSec, fps: 30, ...more })

// The music is cut at 59.999 s and goes on from 1.001 s of its source. There the 220 Hz tone
// stands at 0.78 and 0.22 of a wave, so a bare cut would leap from about -0.98 to 0.98 of its
// height. At volume 160 its 0.9 becomes 1.44, which gives the limiter work.
test('a film of two minutes with music, a voice and its effects has no click, fits, and keeps in step', async () => {
  const film = {
    videoClips: [item('clip_0', 0, minutes * 60)],
    audioClips: [
      item('audio_0', 0, 59.999, { audioFilePath: 'audio/music.m4a', audioVolume: 160, audioFadeInSec: 3 }),
      item('audio_1', 59.999, 58, {
        audioFilePath: 'audio/music.m4a',
        trimStartSec: 1.001,
        audioVolume: 160,
        audioFadeOutSec: 5,
      }),
      ...['cave', 'chorus', 'bassBoost'].map((name, at) =>
        item(`audio_${at + 2}`, 5 + at * 38, 20, { audioFilePath: `audio_filtered/${name}.wav`, audioFadeInSec: 1 }),
      ),
    ],
    textClips: [],
    effectClips: [],
    filterClips: [],
    videoOverlayClips: [],
  } as unknown as VideoProjectDocument
  const open = async (path: string) => new Input({ source: new BlobSource(files.get(path)!), formats: ALL_FORMATS })
  // Throwing ends the test at a file that cannot be read, where the mixer would otherwise go on
  // with silence.
  const failed = (path: string, error: unknown) => {
    throw new Error(path, { cause: error })
  }

  const left = new Float32Array(length)
  let count = 0
  for await (const block of mixed(sceneOf(film, { folder: '' }).voices, 0, minutes * 60, rate, { open, failed })) {
    // A block holds the left channel and then the right one, so its first half is enough. A mix
    // that is too long already throws here, as set does not write past the end.
    left.set(block.subarray(0, block.length / 2), count)
    count += block.length / 2
  }
  expect(count).toBe(length)

  const notes = equalizer('around', 6000, rate, { quality: 4 })
  // The written tones lie at 6000 Hz and below, while a click reaches far higher. Two filters in a
  // row cut more steeply; each needs its own state.
  const [steep, steeper] = [equalizer('above', 15_000, rate), equalizer('above', 15_000, rate)]
  let [loudest, sharpest] = [0, 0]
  const begins: number[] = []
  // Starts as if a second of silence had passed, or the note at 0 would not count.
  let quiet = rate
  for (const [at, sample] of left.entries()) {
    loudest = Math.max(loudest, Math.abs(sample))
    sharpest = Math.max(sharpest, Math.abs(steeper(steep(sample))))
    if (Math.abs(notes(sample)) < 0.05) quiet++
    else {
      // A wave passes through zero many times within a note; only half a second of quiet separates
      // two notes.
      if (quiet > rate / 2) begins.push(at / rate)
      quiet = 0
    }
  }
  expect(loudest).toBeCloseTo(loudestPeak, 3)
  expect(sharpest).toBeLessThan(0.03)
  expect(begins).toHaveLength(minutes * 60)
  // Only the spread counts: a delay that is the same for each note passes, a drift of 10 ms does
  // not.
  const late = begins.map((begin, second) => begin - second)
  expect(Math.max(...late) - Math.min(...late)).toBeLessThan(0.01)
})
