import { type AudioSample, AudioSampleSink, type Input } from 'mediabunny'
import { filtered } from '@/engine/audio/filterChain'
import { resampled, type Sound, toInt16, wavFile } from '@/engine/audio/sound'
import type { AudioJob } from '@/engine/audio/types'
import { channelsOf, convert, soundOf, withMedia } from '@/engine/media/mediaFile'
import { bitrate, soundCodec } from '@/platform/browser/encoders'
import { writeFile } from '@/platform/browser/workerFiles'
import type { Watch } from '@/platform/errors'

/** Filters are written for this rate. */
const filterRate = 44_100

/** Runs a sound job in a worker; only the waveform answers samples. */
export function runSoundJob(job: AudioJob, watch: Watch): Promise<Int16Array<ArrayBuffer>> {
  return withMedia(job.inPath, async (input) => {
    const track = await soundOf(input)
    switch (job.op) {
      case 'extract': {
        const audio = { codec: await soundCodec(), quality: bitrate(job.bitrate), forceTranscode: true }
        await convert(input, job.outPath, { video: { discard: true }, audio }, watch)
        break
      }
      case 'denoise': {
        // Five megabytes, while most questions to this worker are about a clip's length.
        const { denoiser } = await import('@/engine/audio/denoiser')
        const { process, rate, close } = await denoiser()
        const audio = { codec: await soundCodec(), quality: bitrate(job.bitrate), sampleRate: rate, process }
        try {
          await convert(input, job.outPath, { video: { discard: !job.hasVideo }, audio }, watch)
        } finally {
          close()
        }
        break
      }
      case 'filter': {
        const sound = resampled(await decoded(input, watch), filterRate)
        await writeFile(job.outPath, wavFile(filtered(sound, job.filterChain)))
        break
      }
      case 'waveform': {
        const start = job.startSec ?? 0
        return extremes(new AudioSampleSink(track).samples(start, start + (job.durationSec ?? Infinity)), start, watch)
      }
    }
    return new Int16Array()
  })
}

async function decoded(input: Input, { signal, onProgress }: Watch): Promise<Sound> {
  const track = await soundOf(input)
  const [rate, count, duration] = await Promise.all([
    track.getSampleRate(),
    track.getNumberOfChannels(),
    track.computeDuration(),
  ])
  const parts: Float32Array[][] = []
  for await (const sample of new AudioSampleSink(track).samples()) {
    signal?.throwIfAborted()
    parts.push(channelsOf(sample))
    onProgress?.(Math.min(1, sample.timestamp / duration))
    sample.close()
  }
  const length = parts.reduce((sum, [first]) => sum + first!.length, 0)
  const channels = Array.from({ length: count }, (_, channel) => {
    const whole = new Float32Array(length)
    let at = 0
    for (const part of parts) {
      whole.set(part[channel]!, at)
      at += part[channel]!.length
    }
    return whole
  })
  return { rate, channels }
}

/** The largest and the smallest sample of each millisecond, over all channels. */
async function extremes(
  samples: AsyncIterable<AudioSample>,
  start: number,
  { signal }: Watch,
): Promise<Int16Array<ArrayBuffer>> {
  const highs: number[] = []
  const lows: number[] = []
  for await (const sample of samples) {
    signal?.throwIfAborted()
    for (const values of channelsOf(sample)) {
      for (let at = 0; at < values.length; at++) {
        const ms = Math.floor((sample.timestamp - start + at / sample.sampleRate) * 1000 + 1e-6)
        if (ms < 0) continue
        highs[ms] = Math.max(highs[ms] ?? -1, values[at]!)
        lows[ms] = Math.min(lows[ms] ?? 1, values[at]!)
      }
    }
    sample.close()
  }
  const result = new Int16Array(highs.length * 2)
  for (let ms = 0; ms < highs.length; ms++) {
    result[ms * 2] = toInt16(highs[ms] ?? 0)
    result[ms * 2 + 1] = toInt16(lows[ms] ?? 0)
  }
  return result
}
