/*
 * Turns blocks of float samples into a 16-bit PCM WAV file. A head with no frames goes out before
 * the first block to hold its place, and `finish` writes it again at the start once the length is
 * known. Without `finish` the file claims to be empty.
 */
import type { FileWriter } from '@/platform/browser/workerFiles'
import { clamp } from '@/platform/numbers'

const headLength = 44

function head(rate: number, channels: number, frames: number): Uint8Array {
  const view = new DataView(new ArrayBuffer(headLength))
  const text = (at: number, value: string) => {
    for (let index = 0; index < 4; index++) view.setUint8(at + index, value.charCodeAt(index))
  }
  const frame = channels * 2
  text(0, 'RIFF')
  // This size leaves out the first 8 bytes: one second of stereo at 48 000 Hz has 192 000 bytes of
  // samples, so 192 036 stands here.
  view.setUint32(4, headLength - 8 + frames * frame, true)
  text(8, 'WAVE')
  text(12, 'fmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, channels, true)
  view.setUint32(24, rate, true)
  view.setUint32(28, rate * frame, true)
  view.setUint16(32, frame, true)
  view.setUint16(34, 16, true)
  text(36, 'data')
  view.setUint32(40, frames * frame, true)
  return new Uint8Array(view.buffer)
}

/** Writes a 16-bit WAV file block by block. */
export function wavWriter(file: Pick<FileWriter, 'write'>, rate: number) {
  let [count, frames] = [0, 0]
  return {
    write(channels: readonly Float32Array[]): void {
      const length = channels[0]?.length ?? 0
      if (!length) return
      if (!frames) file.write(head(rate, channels.length, 0))
      count = channels.length
      const samples = new Int16Array(length * count)
      // Channels are interleaved frame by frame. Values beyond ±1 are clamped, as an `Int16Array`
      // would wrap them round into loud clicks.
      for (const [channel, values] of channels.entries())
        for (let at = 0; at < length; at++)
          samples[at * count + channel] = clamp(Math.round(values[at]! * 32_767), -32_768, 32_767)
      file.write(new Uint8Array(samples.buffer))
      frames += length
    },
    /** The head says how long the file became. */
    finish: (): void => file.write(head(rate, count || 1, frames), 0),
  }
}
