import { type AudioSample, AudioSampleSink, type Input, type InputAudioTrack } from 'mediabunny'
import { inOrder, stereo } from '@/engine/audio/blocks'
import { gainOf } from '@/engine/audio/dynamics'
import { limiter } from '@/engine/audio/limiter'
import { loudnessMeter } from '@/engine/audio/loudness'
import { type Blocks, resampler } from '@/engine/audio/resampler'
import { levelMeter, levelRate, type SoundLevels } from '@/engine/audio/soundLevels'
import type { AudioJob } from '@/engine/audio/types'
import type { VoiceEffectName } from '@/engine/audio/voiceEffects'
import { wavWriter } from '@/engine/audio/wav'
import { channelsOf, convert, soundOf, withMedia } from '@/engine/media/mediaFile'
import { pause } from '@/engine/pause'
import { bitrate, soundCodec } from '@/platform/browser/encoders'
import { createFile } from '@/platform/browser/workerFiles'
import type { Watch } from '@/platform/errors'

/** Runs a sound job in a worker, in pieces: an hour takes as much memory as a minute. */
export function runSoundJob(job: AudioJob, watch: Watch): Promise<void> {
  return withMedia(job.inPath, async (input) => {
    const track = await soundOf(input)
    switch (job.op) {
      case 'extract': {
        const codec = await soundCodec()
        // Sound that suits the file already is copied as it is.
        const audio = { codec, quality: bitrate(job.bitrate), forceTranscode: (await track.getCodec()) !== codec }
        return convert(input, job.outPath, { video: { discard: true }, audio }, watch)
      }
      case 'denoise':
        return denoise(input, job, watch)
      case 'effect':
        return applyEffect(track, job.effect, job.outPath, watch)
    }
  })
}

async function denoise(input: Input, job: AudioJob & { op: 'denoise' }, watch: Watch): Promise<void> {
  // Five megabytes, while most questions to this worker are about a clip's length.
  const { denoiser } = await import('@/engine/audio/denoiser')
  const { process, rate, close } = await denoiser()
  const audio = { codec: await soundCodec(), quality: bitrate(job.bitrate), sampleRate: rate, process }
  try {
    await convert(input, job.outPath, { video: { discard: !job.hasVideo }, audio }, watch)
  } finally {
    close()
  }
}

/** A sound from second 0 of its file on, in blocks. */
async function* blocksOf(track: InputAudioTrack, { signal, onProgress }: Watch): AsyncGenerator<Float32Array[]> {
  const duration = await track.computeDuration()
  let early: number | null = null
  for await (const sample of new AudioSampleSink(track).samples(0)) {
    const { timestamp, sampleRate } = sample
    const channels = channelsOf(sample)
    sample.close()
    // Sound that needs no decoder would let nobody have a word until its end.
    await pause()
    signal?.throwIfAborted()
    if (early === null) {
      early = Math.round(-timestamp * sampleRate)
      // Some begin later than their picture, and some with samples that only the decoder needs.
      if (early < 0) yield channels.map(() => new Float32Array(-early!))
      yield channels.map((samples) => samples.subarray(Math.max(0, early!)))
    } else yield channels
    onProgress?.(Math.min(1, timestamp / duration))
  }
}

/** What still echoes when a recording is over fades: cut off, it is heard as a knock. */
const endSec = 0.05

/** Effects work on any recording alike: it is brought to the loudness that they are made for, and afterwards back. */
async function applyEffect(track: InputAudioTrack, name: VoiceEffectName, path: string, watch: Watch): Promise<void> {
  const { effectLoudness, effectRate, voiceEffects } = await import('@/engine/audio/voiceEffects')
  const { make, lost = 0, endsAt } = voiceEffects[name]
  const rate = await track.getSampleRate()
  const onProgress = (from: number) => (share: number) => watch.onProgress?.(from + share / 2)

  const meter = loudnessMeter(rate)
  let samples = 0
  for await (const channels of blocksOf(track, { ...watch, onProgress: onProgress(0) })) {
    // A single channel is heard from both sides.
    meter.add(channels.length === 1 ? [channels[0]!, channels[0]!] : channels)
    samples += channels[0]!.length
  }
  const end = Math.round((samples * effectRate) / rate)
  const own = meter.value() ?? effectLoudness
  const louder = gainOf(effectLoudness - own)
  const back = gainOf((endsAt ?? own) - effectLoudness + lost)

  const file = await createFile(path)
  try {
    const wav = wavWriter(file, effectRate)
    let [steps, written] = [null as Blocks | null, 0]
    const write = (channels: Float32Array[]) => {
      const length = Math.min(channels[0]?.length ?? 0, end - written)
      const shareAt = (at: number) => Math.min(1, (end - written - at) / (endSec * effectRate))
      wav.write(channels.map((samples) => samples.subarray(0, length).map((sample, at) => sample * shareAt(at))))
      written += length
    }
    const gain = (by: number) => (channels: readonly Float32Array[] | null) =>
      (channels ?? []).map((samples) => samples.map((sample) => sample * by))
    for await (const channels of blocksOf(track, { ...watch, onProgress: onProgress(0.5) })) {
      steps ??= inOrder(
        ...(rate === effectRate ? [] : [resampler(rate, effectRate)]),
        gain(louder),
        await make(Math.min(2, channels.length)),
        gain(back),
        limiter(effectRate),
      )
      write(steps(stereo(channels)))
    }
    write(steps?.(null) ?? [])
    wav.finish()
  } catch (error) {
    await file.discard()
    throw error
  }
  await file.finish()
}

/** Longer sounds are looked at in so many places first. */
const places = 400
const shortSec = 20
const tellMs = 150

/** How loud a sound is all along. `show` gets the levels on their way: rough ones for all of it, then more and more exact. */
export function readSoundLevels(path: string, show: (levels: SoundLevels) => void, watch: Watch): Promise<SoundLevels> {
  return withMedia(path, async (input) => {
    const track = await soundOf(input)
    const rough = (await track.computeDuration()) > shortSec ? await roughLevels(track, watch) : null
    if (rough) show(rough)
    const meter = levelMeter(await track.getSampleRate())
    let told = performance.now()
    for await (const channels of blocksOf(track, watch)) {
      meter.add(channels)
      if (performance.now() - told < tellMs) continue
      const { values, peak } = meter.levels()
      const all = new Uint8Array(Math.max(values.length, rough?.values.length ?? 0))
      if (rough) all.set(rough.values)
      all.set(values)
      show({ values: all, peak: Math.max(peak, rough?.peak ?? 0) })
      told = performance.now()
    }
    return meter.levels()
  })
}

async function roughLevels(track: InputAudioTrack, { signal }: Watch): Promise<SoundLevels> {
  const duration = await track.computeDuration()
  const rate = await track.getSampleRate()
  const values = new Uint8Array(Math.ceil(duration * levelRate) * 2)
  const times = Array.from({ length: places }, (_, at) => (at / places) * duration)
  let [place, peak] = [0, 0]
  for await (const sample of new AudioSampleSink(track).samplesAtTimestamps(times)) {
    const extremes = sample && extremesOf(sample, rate)
    sample?.close()
    signal?.throwIfAborted()
    const [from, to] = [place, place + 1].map((at) => Math.floor((at / places) * (values.length / 2)) * 2) as [
      number,
      number,
    ]
    place++
    if (!extremes) continue
    const [up, down, loudest] = extremes
    for (let at = from; at < to; at += 2) values.set([up, down], at)
    peak = Math.max(peak, loudest)
  }
  return { values, peak }
}

function extremesOf(sample: AudioSample, rate: number): [up: number, down: number, peak: number] {
  const meter = levelMeter(rate)
  meter.add(channelsOf(sample))
  const { values, peak } = meter.levels()
  const most = (from: number) => values.reduce((max, value, at) => (at % 2 === from ? Math.max(max, value) : max), 0)
  return [most(0), most(1), peak]
}
