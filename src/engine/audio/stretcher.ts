import { type Blocks, joined } from '@/engine/audio/resampler'

/** The package's own functions, as far as blocks need them. Buffers lie in its memory, one channel after the other. */
interface Native {
  _presetDefault(channels: number, rate: number): void
  _setBuffers(channels: number, length: number): number
  _inputLatency(): number
  _outputLatency(): number
  _process(samplesIn: number, samplesOut: number): void
  _reset(): void
  _setTransposeSemitones(semitones: number, upTo: number): void
  readonly HEAP8: Int8Array<ArrayBuffer>
}

/** Samples that go through at once. */
const step = 2048

type Processor = new (options: object) => { wasmModule: Native; port: { ready: Promise<void> } }
let processor: Promise<Processor> | undefined

/**
 * The package is made for an audio worklet: it registers a class there that builds its functions. Where the names that it
 * looks for exist while it is loaded, it does the same in any worker.
 */
async function load(): Promise<Processor> {
  const scope = globalThis as unknown as Record<string, unknown>
  class Host {
    port = (() => {
      let tell = () => {}
      const ready = new Promise<void>((resolve) => {
        tell = resolve
      })
      return { ready, postMessage: ([what]: unknown[]) => what === 'ready' && tell() }
    })()
  }
  try {
    return await new Promise((registerProcessor, fail) => {
      Object.assign(scope, {
        AudioWorkletProcessor: Host,
        registerProcessor: (_: string, made: Processor) => registerProcessor(made),
      })
      // @ts-expect-error The package has no types.
      import('signalsmith-stretch').catch(fail)
    })
  } finally {
    delete scope.AudioWorkletProcessor
    delete scope.registerProcessor
  }
}

async function open(rate: number, channels: number): Promise<Native> {
  processor ??= load()
  // Loading failed, perhaps without a network: the next one tries again.
  processor.catch(() => {
    processor = undefined
  })
  const made = await processor
  Object.assign(globalThis, { sampleRate: rate })
  const one = new made({ numberOfOutputs: 1, outputChannelCount: [channels] })
  await one.port.ready
  return one.wasmModule
}

/** Above this, in Hz, a voice is breath and hiss, which sound wrong at another pitch. */
const highestTone = 8000

/** Makes sound faster or slower at the same pitch, or moves that by half-tones. */
export async function stretcher(rate: number, channels: number, speed: number, halfTones = 0): Promise<Blocks> {
  const native = await open(rate, channels)
  native._presetDefault(channels, rate)
  native._reset()
  native._setTransposeSemitones(halfTones, highestTone / rate)
  const room = Math.ceil(step * Math.max(1, speed)) + 1
  const at = native._setBuffers(channels, room)
  // What comes out first belongs to the time before the first sample.
  let skip = Math.round(native._outputLatency() + native._inputLatency() / speed)
  const tail = Math.ceil(skip * speed + native._inputLatency() + native._outputLatency() * speed + room)
  let [taken, made] = [0, 0]
  let rest: Float32Array[] = Array.from({ length: channels }, () => new Float32Array())

  return (block) => {
    const fresh = block ?? rest.map(() => new Float32Array(tail))
    rest = rest.map((values, channel) => joined(values, fresh[channel] ?? fresh[0]!))
    const out: Float32Array[][] = rest.map(() => [])
    for (;;) {
      // Whole samples on both sides; over time they keep the speed exactly.
      const wanted = Math.round((made + step) * speed) - taken
      if (wanted > rest[0]!.length) break
      for (const [channel, values] of rest.entries())
        new Float32Array(native.HEAP8.buffer, at + channel * room * 4, wanted).set(values.subarray(0, wanted))
      native._process(wanted, step)
      const drop = Math.min(skip, step)
      for (const [channel, parts] of out.entries())
        parts.push(new Float32Array(native.HEAP8.buffer, at + (channels + channel) * room * 4, step).slice(drop))
      rest = rest.map((values) => values.subarray(wanted))
      skip -= drop
      taken += wanted
      made += step
    }
    return out.map((parts) => parts.reduce(joined, new Float32Array()))
  }
}
