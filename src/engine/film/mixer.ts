import { type AudioSample, AudioSampleSink, type Input } from 'mediabunny'
import { stereo } from '@/engine/audio/blocks'
import { limiter } from '@/engine/audio/limiter'
import { type Blocks, joined, resampler } from '@/engine/audio/resampler'
import { stretcher } from '@/engine/audio/stretcher'
import { between } from '@/engine/film/keyframes'
import type { Loudness, Voice } from '@/engine/film/scene'
import type { SceneFiles } from '@/engine/film/sources'
import { channelsOf } from '@/engine/media/mediaFile'
import { clamp, mix } from '@/platform/numbers'

const blockSec = 0.25
/** Even a plain cut fades so long, or it clicks. */
const softSec = 0.005
/** Sound that goes on at another volume behind a cut glides there, on the quieter side: a word on the other one stays whole. */
const glideSec = 0.15
/** A changed speed sounds right only after so much of its source. */
const leadSec = 0.2
/** Samples from one exact value of the loudness to the next. */
const loudnessStep = 64

/** All that is heard from one second to another: two channels, one after the other, in blocks of any length. */
export async function* mixed(
  voices: readonly Voice[],
  fromSec: number,
  toSec: number,
  rate: number,
  files: SceneFiles,
): AsyncGenerator<Float32Array<ArrayBuffer>> {
  const limit = limiter(rate)
  const whole = ([left, right]: Float32Array[]) => joined(left, right!) as Float32Array<ArrayBuffer>
  for await (const block of summed(voices, fromSec, toSec, rate, files)) {
    const made = limit(block)
    if (made[0]!.length) yield whole(made)
  }
  const rest = limit(null)
  if (rest[0]?.length) yield whole(rest)
}

async function* summed(
  voices: readonly Voice[],
  fromSec: number,
  toSec: number,
  rate: number,
  files: SceneFiles,
): AsyncGenerator<[Float32Array, Float32Array]> {
  const [begin, end] = [Math.round(fromSec * rate), Math.round(toSec * rate)]
  const size = Math.round(blockSec * rate)
  // Open from their first block to their last: a film of many clips has few decoders.
  const heard = new Map<Voice, VoiceSound>()
  try {
    for (let first = begin; first < end; first += size) {
      const last = Math.min(first + size, end)
      const block: [Float32Array, Float32Array] = [new Float32Array(last - first), new Float32Array(last - first)]
      const active = voices.filter(({ startSec, endSec }) => startSec * rate < last && endSec * rate > first)
      await Promise.all(
        active.map(async (voice) => {
          const from = Math.max(first, Math.round(voice.startSec * rate))
          const to = Math.min(last, Math.round(voice.endSec * rate))
          if (to <= from) return
          const sound = heard.get(voice) ?? new VoiceSound(voice, from / rate, rate, files)
          heard.set(voice, sound)
          add(block, await sound.read(to - from), voice, first, from, rate)
        }),
      )
      for (const [voice, sound] of heard) {
        if (voice.endSec * rate > last) continue
        heard.delete(voice)
        await sound.close()
      }
      yield block
    }
  } finally {
    for (const sound of heard.values()) await sound.close()
  }
}

function add(
  block: readonly Float32Array[],
  channels: readonly Float32Array[],
  voice: Voice,
  first: number,
  from: number,
  rate: number,
): void {
  const length = channels[0]!.length
  const before = from - first
  let next = loudnessAt(voice, from / rate)
  for (let start = 0; start < length; start += loudnessStep) {
    const loud = next
    next = loudnessAt(voice, (from + start + loudnessStep) / rate)
    const grows = (next - loud) / loudnessStep
    const end = Math.min(length, start + loudnessStep)
    for (const [side, sum] of block.entries()) {
      const values = channels[side] ?? channels[0]!
      for (let at = start; at < end; at++) sum[before + at]! += values[at]! * (loud + grows * (at - start))
    }
  }
}

/** How loud a voice is at a second of the film: 1 as it was recorded. */
export function loudnessAt({ startSec, endSec, loudness }: Voice, seconds: number): number {
  const at = loudness.findIndex((span) => seconds < span.endSec)
  const one = loudness.at(at)!
  const [before, next] = at < 0 ? [] : [loudness[at - 1], loudness[at + 1]]
  const own = volumeOf(one, seconds)
  const from = (volume: number, since: number) => mix(volume, own, clamp(since / glideSec))
  const volume = Math.max(
    own,
    before ? from(volumeOf(before, before.endSec), seconds - one.startSec) : 0,
    next ? from(volumeOf(next, next.startSec), one.endSec - seconds) : 0,
  )
  const share = Math.min(
    (seconds - startSec) / softSec,
    (endSec - seconds) / softSec,
    one.fadeInSec > 0 ? (seconds - one.startSec) / one.fadeInSec : 1,
    one.fadeOutSec > 0 ? (one.endSec - seconds) / one.fadeOutSec : 1,
  )
  // Two voices that cross keep their loudness: the squares of their shares add up to one.
  return (volume / 100) * Math.sin((Math.PI / 2) * clamp(share))
}

const volumeOf = ({ keyframes, startSec, volume }: Loudness, seconds: number): number =>
  between(keyframes, seconds - startSec, [0, 200]) ?? volume

/** One voice from a moment of the film on, at the mix's rate and its own speed. */
class VoiceSound {
  readonly #beginSec: number
  readonly #speed: number
  readonly #rate: number
  readonly #failed: (error: unknown) => void
  readonly #file: Promise<{ input: Input; samples: AsyncGenerator<AudioSample, void, unknown> } | null>
  #rest: Float32Array[] = []
  #steps: Blocks[] | null = null
  /** Samples of the result that lie before the beginning. */
  #early = 0
  #ended = false

  constructor({ path, startSec, fromSec, speed }: Voice, seconds: number, rate: number, files: SceneFiles) {
    this.#failed = (error) => files.failed(path, error)
    this.#speed = speed
    this.#rate = rate
    this.#beginSec = fromSec + (seconds - startSec) * speed
    this.#file = this.#open(files.open(path))
    // Whoever reads is told.
    this.#file.catch(() => {})
  }

  async #open(opening: Promise<Input>) {
    const input = await opening
    const track = await input.getPrimaryAudioTrack()
    if (!track) {
      input.dispose()
      return null
    }
    const lead = this.#speed === 1 ? 0 : leadSec
    return { input, samples: new AudioSampleSink(track).samples(Math.max(0, this.#beginSec - lead)) }
  }

  async read(count: number): Promise<Float32Array[]> {
    while (!this.#ended && (this.#rest[0]?.length ?? 0) < count) {
      if (await this.#take()) continue
      this.#ended = true
      for (const [at, step] of (this.#steps ?? []).entries()) this.#pass(step(null), at + 1)
    }
    const result = this.#rest.map((values) =>
      values.length < count ? joined(values, new Float32Array(count - values.length)) : values.subarray(0, count),
    )
    this.#rest = this.#rest.map((values) => values.subarray(count))
    return result.length ? result : [new Float32Array(count)]
  }

  /** Reads on; false at the end. Sound that breaks off is silent from there on, unless somebody minds. */
  async #take(): Promise<boolean> {
    let sample: AudioSample | undefined
    try {
      sample = (await (await this.#file)?.samples.next())?.value ?? undefined
      if (!sample) return false
      this.#steps ??= await this.#begin(sample)
      this.#pass(stereo(channelsOf(sample)))
      return true
    } catch (error) {
      this.#failed(error)
      return false
    } finally {
      sample?.close()
    }
  }

  #pass(channels: Float32Array[], first = 0): void {
    for (const step of this.#steps!.slice(first)) channels = step(channels)
    const drop = Math.min(this.#early, channels[0]!.length)
    this.#early -= drop
    this.#rest = channels.map((values, channel) => joined(this.#rest[channel], values.subarray(drop)))
  }

  async #begin({ sampleRate, numberOfChannels, timestamp }: AudioSample): Promise<Blocks[]> {
    const channels = Math.min(2, numberOfChannels)
    const early = Math.round(((this.#beginSec - timestamp) / this.#speed) * this.#rate)
    this.#early = Math.max(0, early)
    // Sound that begins later than its picture.
    if (early < 0) this.#rest = Array.from({ length: channels }, () => new Float32Array(-early))
    const steps: Blocks[] = []
    if (sampleRate !== this.#rate) steps.push(resampler(sampleRate, this.#rate))
    if (this.#speed !== 1) steps.push(await stretcher(this.#rate, channels, this.#speed))
    return steps
  }

  async close(): Promise<void> {
    const file = await this.#file.catch(() => null)
    await file?.samples.return()
    file?.input.dispose()
  }
}
