import type { Span } from '@server/generator/speech/voice'
import { decoderOf, openSoundOf, packetsOf, Stages, unreadable } from '@server/generator/video/clipFile'
import { FilterAPI } from 'node-av'

/** Values a second, as the networks take them. */
export const soundRate = 16_000
/** The writer only knows windows of this length. */
export const windowSeconds = 30

/** The sound of any film on one channel, block by block. */
export async function* voicesIn(file: string): AsyncGenerator<Float32Array> {
  const stages = new Stages()
  try {
    const { input, sound } = await openSoundOf(file)
    stages.add(input)
    const decoder = stages.add(await decoderOf(sound))
    const format = `aresample=${soundRate},aformat=sample_fmts=flt:channel_layouts=mono`
    const filter = stages.add(FilterAPI.create(format, {}))
    for await (const frame of filter.frames(decoder.frames(packetsOf(input, sound)))) {
      if (!frame) break
      const bytes = new Uint8Array(frame.toBuffer())
      frame.free()
      yield new Float32Array(bytes.buffer, 0, Math.floor(bytes.length / 4))
    }
  } catch (error) {
    throw unreadable(error)
  } finally {
    await stages.close()
  }
}

/** Only the wanted passages, which follow each other; no more than one is held in memory. */
export async function* passagesOf(
  sound: AsyncIterable<Float32Array>,
  wanted: readonly Span[],
): AsyncGenerator<Float32Array> {
  const ends = wanted.map(({ from, to }) => [Math.round(from * soundRate), Math.round(to * soundRate)] as const)
  let [at, next, held] = [0, 0, [] as Float32Array[]]
  for await (const block of sound) {
    const after = at + block.length
    while (next < ends.length && ends[next]![0] < after) {
      const [from, to] = ends[next]!
      held.push(block.slice(Math.max(0, from - at), Math.min(block.length, to - at)))
      if (to > after) break
      yield joined(held)
      ;[next, held] = [next + 1, []]
    }
    at = after
  }
  // The last one may end a moment after the sound.
  if (held.length) yield joined(held)
}

function joined(blocks: readonly Float32Array[]): Float32Array {
  const whole = new Float32Array(blocks.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const block of blocks) {
    whole.set(block, at)
    at += block.length
  }
  return whole
}
