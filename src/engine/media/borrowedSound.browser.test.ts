/*
 * Checks that sound decoded through `borrowPageSound` matches what is decoded without it. The clip
 * is read once before the decoder is registered, and that reading is the measure for the later
 * ones. The registration stays in force, so this order must not change.
 */
import {
  ALL_FORMATS,
  AudioSample,
  AudioSampleSink,
  AudioSampleSource,
  BufferSource,
  BufferTarget,
  Input,
  Mp4OutputFormat,
  Output,
} from 'mediabunny'
import { expect, test } from 'vitest'
import { joined } from '@/engine/audio/resampler'
import { borrowPageSound } from '@/engine/media/borrowedSound'
import { channelsOf } from '@/engine/media/mediaFile'
import { decodedFile } from '@/engine/media/pageSound'
import { bitrate, soundCodec } from '@/platform/browser/encoders'

const rate = 48_000

/** Five seconds of a tone that rises and pauses. */
async function clip(): Promise<ArrayBuffer> {
  const target = new BufferTarget()
  const output = new Output({ format: new Mp4OutputFormat(), target })
  const source = new AudioSampleSource({ codec: await soundCodec(), quality: bitrate(192_000) })
  output.addAudioTrack(source)
  await output.start()
  // Each second holds 0.7 s of tone, 33,600 samples, then 0.3 s of silence. The pauses and the
  // rising pitch make a piece that lands in the wrong place differ from the original.
  const data = Float32Array.from({ length: 5 * rate }, (_, at) =>
    at % rate < 0.7 * rate ? 0.5 * Math.sin((at / rate) * (1000 + at / 100)) : 0,
  )
  const sample = new AudioSample({ data, format: 'f32', numberOfChannels: 1, sampleRate: rate, timestamp: 0 })
  await source.add(sample)
  sample.close()
  await output.finalize()
  return target.buffer!
}

async function heard(file: ArrayBuffer, from: number): Promise<{ begin: number; values: Float32Array }> {
  const input = new Input({ source: new BufferSource(file), formats: ALL_FORMATS })
  let values = new Float32Array()
  let begin: number | undefined
  for await (const sample of new AudioSampleSink((await input.getPrimaryAudioTrack())!).samples(from)) {
    // Only the first timestamp is kept; a first timestamp of 0 counts as well, since `??=`
    // replaces nothing but null and undefined.
    begin ??= sample.timestamp
    values = joined(values, channelsOf(sample)[0]!) as Float32Array<ArrayBuffer>
    sample.close()
  }
  input.dispose()
  return { begin: begin!, values }
}

test('sound that the page decodes in pieces is the same and in its place', async () => {
  const file = await clip()
  const own = await heard(file, 0)
  // `true` registers the decoder even where the browser has an AudioDecoder.
  borrowPageSound(decodedFile, true)
  for (const from of [0, 2.3]) {
    const { begin, values } = await heard(file, from)
    // A reading from 2.3 s begins at the packet around that time, so its index 0 corresponds to
    // index `shift` of the full reading.
    const shift = Math.round((begin - own.begin) * rate)
    expect(begin).toBeLessThanOrEqual(from)
    expect(Math.abs(values.length + shift - own.values.length)).toBeLessThan(100)
    // A decoder that begins in the midst needs a moment.
    const differences = values
      .subarray(4096, -4096)
      .map((value, at) => Math.abs(value - own.values[at + 4096 + shift]!))
    expect(differences.reduce((most, one) => Math.max(most, one), 0)).toBeLessThan(0.02)
  }
})
