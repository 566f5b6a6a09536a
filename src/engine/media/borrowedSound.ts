/*
 * Gives mediabunny a sound decoder that has small files decoded elsewhere, by default by the page
 * that owns this worker. Packets gather into pieces; each piece is wrapped as an ADTS or MP3 file,
 * decoded, trimmed and passed on through `onSample`. The last packets of a piece also lead the
 * next one, and a flush ends that chain.
 */
import {
  AdtsOutputFormat,
  type AudioCodec,
  AudioSample,
  BufferTarget,
  CustomAudioDecoder,
  EncodedAudioPacketSource,
  type EncodedPacket,
  Mp3OutputFormat,
  Output,
  registerDecoder,
} from 'mediabunny'
import type { Decode, SoundQuestion } from '@/engine/media/pageSound'

/** Packets in a piece: two seconds of most films. */
const pieceLength = 90
/** A decoder finds into the sound only after the first packets. */
const leadLength = 2

/**
 * The keys also decide what `supports` answers, so a codec without an entry here is not taken.
 */
const formats: { readonly [codec in AudioCodec]?: () => AdtsOutputFormat | Mp3OutputFormat } = {
  aac: () => new AdtsOutputFormat(),
  mp3: () => new Mp3OutputFormat({ xingHeader: false }),
}

/** Asks the page that started this worker. */
const askPage: Decode = (soundFile, rate) =>
  new Promise((resolve, reject) => {
    // Each question gets a channel of its own, so answers cannot be mixed up. A string as the
    // answer means failure. The file's buffer is transferred and is no longer usable here.
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }: MessageEvent<Float32Array[] | string>) => {
      port1.close()
      if (typeof data === 'string') reject(new Error(data))
      else resolve(data)
    }
    const question: SoundQuestion = { soundFile, rate, answer: port2 }
    self.postMessage(question, { transfer: [soundFile, port2] })
  })

/** Sound is decoded by the page from now on, if there is no other way. */
export function borrowPageSound(decode = askPage, isNeeded = typeof AudioDecoder === 'undefined'): void {
  if (!isNeeded) return
  registerDecoder(
    class extends CustomAudioDecoder {
      #lead: EncodedPacket[] = []
      #piece: EncodedPacket[] = []

      static override supports = (codec: AudioCodec): boolean => codec in formats

      init(): void {}

      async decode(packet: EncodedPacket): Promise<void> {
        this.#piece.push(packet)
        if (this.#piece.length >= pieceLength) await this.#hand()
      }

      async flush(): Promise<void> {
        if (this.#piece.length) await this.#hand()
        // What comes after a flush need not follow the last packets, so they must not lead it.
        this.#lead = []
      }

      close(): void {
        this.#piece = this.#lead = []
      }

      /**
       * Decodes lead and piece together and keeps only the end. With 2 + 90 AAC packets of 1024
       * frames at 48 kHz, 94,208 frames may come back, of which the last 92,160 (1.92 s) are the
       * piece. If fewer come than the piece lasts, the timestamp moves later by what is missing.
       */
      async #hand(): Promise<void> {
        const piece = this.#piece
        const { sampleRate, numberOfChannels } = this.config
        const channels = await decode(await this.#file([...this.#lead, ...piece]), sampleRate)
        this.#lead = piece.slice(-leadLength)
        this.#piece = []
        // Some decoders leave out what they need to find in: the end is where it should be.
        const seconds = piece.reduce((sum, { duration }) => sum + duration, 0)
        const length = Math.min(channels[0]!.length, Math.round(seconds * sampleRate))
        const data = new Float32Array(length * numberOfChannels)
        // The data is planar, one channel after the other; a channel missing from the answer is
        // filled with the first.
        for (let at = 0; at < numberOfChannels; at++)
          data.set((channels[at] ?? channels[0]!).subarray(-length), at * length)
        this.onSample(
          new AudioSample({
            ...{ data, format: 'f32-planar', numberOfChannels, sampleRate },
            timestamp: piece[0]!.timestamp + seconds - length / sampleRate,
          }),
        )
      }

      async #file(packets: EncodedPacket[]): Promise<ArrayBuffer> {
        const target = new BufferTarget()
        const output = new Output({ format: formats[this.codec]!(), target })
        const source = new EncodedAudioPacketSource(this.codec)
        output.addAudioTrack(source)
        await output.start()
        // The small file starts at 0 wherever its packets lie in the film; `#hand` takes the true
        // time from the piece.
        const begin = packets[0]!.timestamp
        for (const packet of packets)
          await source.add(packet.clone({ timestamp: packet.timestamp - begin }), { decoderConfig: this.config })
        await output.finalize()
        return target.buffer!
      }
    },
  )
}
