import { EncodedPacketSink, type Input, type InputVideoTrack, type VideoSample, VideoSampleSink } from 'mediabunny'
import { PlatformError } from '@/platform/errors'

/** So much is decoded ahead already. */
const nearSec = 0.3
/** Clocks and files round their times differently. */
const tinySec = 1e-4
/** So long a part of a file is left out that no decoder takes. */
const brokenSec = 1
/** Some devices take more work than they can do and never answer. */
const patienceMs = 15_000

/** A new decoder goes on where one was lost; after the second the processor decodes. */
const attempts = ['no-preference', 'no-preference', 'prefer-software'] as const

/** Somebody who waits for a frame, sees some that are passed on the way there, and may not want it any more. */
export interface Waiting<T> {
  isOver(): boolean
  see(passed: T): Promise<void>
}
/** So long nobody misses a picture, and each that is shown takes time from the one that was asked for. */
const passedMs = 50

/**
 * The frames of one clip, with one decoder that works only while it is needed. It owns the frame that it answers: valid
 * until the next call.
 */
export class ClipFrames {
  readonly #file: Promise<{ input: Input; track: InputVideoTrack; packets: EncodedPacketSink }>
  #attempt = 0
  #ahead: AsyncGenerator<VideoSample, void, unknown> | null = null
  #now: VideoSample | null = null
  #next: VideoSample | null = null
  /** When `now` begins to show. */
  #nowFrom = 0
  /** Where nobody could decode it. */
  #brokenAt = Number.NEGATIVE_INFINITY
  #last: Promise<unknown> = Promise.resolve()

  constructor(open: () => Promise<Input>) {
    this.#file = open().then(async (input) => {
      const track = await input.getPrimaryVideoTrack()
      if (track && (await track.canDecode())) return { input, track, packets: new EncodedPacketSink(track) }
      input.dispose()
      if (!track) throw new PlatformError('bad-media', 'This file has no picture')
      throw new PlatformError('unsupported', 'The browser cannot decode the picture')
    })
    // Whoever asks for a frame is told.
    this.#file.catch(() => {})
  }

  /**
   * The frame that shows at this second of the file, or one before it for somebody who does not wait any longer.
   */
  at(seconds: number, waiting?: Waiting<VideoSample>): Promise<VideoSample | null> {
    return this.#inTurn(async () => {
      await this.#file
      if (Math.abs(seconds - this.#brokenAt) < brokenSec) return null
      for (;;) {
        try {
          const frame = await this.#reach(seconds, waiting)
          if (attempts[this.#attempt] !== 'prefer-software') this.#attempt = 0
          return frame
        } catch (error) {
          await this.#end()
          if (this.#attempt === attempts.length - 1) {
            this.#brokenAt = seconds
            throw error
          }
          this.#attempt++
          console.warn('A decoder was lost; another one goes on', error)
        }
      }
    })
  }

  /** Opens the decoder before its first frame is wanted: it works up to there, keeps a few frames and waits. */
  warm(seconds: number): void {
    if (!this.#ahead) this.at(seconds).catch(() => {})
  }

  close(): Promise<void> {
    return this.#inTurn(async () => {
      await this.#end()
      const file = await this.#file.catch(() => null)
      file?.input.dispose()
    })
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const result = this.#last.then(work)
    this.#last = result.catch(() => {})
    return result
  }

  async #reach(seconds: number, waiting?: Waiting<VideoSample>): Promise<VideoSample | null> {
    const { packets } = await this.#file
    if (await this.#isElsewhere(seconds)) {
      const key = waiting && (await packets.getKeyPacket(seconds, { metadataOnly: true }))
      await this.#restart(key?.timestamp ?? seconds)
    }
    let shownMs = performance.now()
    while (this.#next && this.#next.timestamp <= seconds + tinySec) {
      if (waiting?.isOver()) break
      if (waiting && performance.now() - shownMs > passedMs) {
        await waiting.see(this.#now!)
        shownMs = performance.now()
      }
      this.#now?.close()
      this.#now = this.#next
      this.#nowFrom = this.#now.timestamp
      this.#next = null
      this.#next = (await this.#ahead!.next()).value ?? null
    }
    return this.#now
  }

  /** Whether a new start at a key frame gets there sooner than decoding on. */
  async #isElsewhere(seconds: number): Promise<boolean> {
    const [now, next] = [this.#now, this.#next]
    if (!now || seconds < this.#nowFrom - tinySec) return true
    if (!next || seconds < next.timestamp + nearSec) return false
    const key = await (await this.#file).packets.getKeyPacket(seconds, { metadataOnly: true })
    return key !== null && key.timestamp > next.timestamp + nearSec
  }

  async #restart(seconds: number): Promise<void> {
    // Ended before the new one begins: decoders are few, and each holds a dozen frames.
    await this.#end()
    const { track } = await this.#file
    const hardwareAcceleration = attempts[this.#attempt]
    this.#ahead = new VideoSampleSink(track, { hardwareAcceleration }).samples(seconds)
    this.#now = (await this.#firstOf(this.#ahead)) ?? null
    this.#next = this.#now && ((await this.#ahead.next()).value ?? null)
    // A file may begin after zero: its first frame shows earlier, too, without a new start each time.
    this.#nowFrom = Math.min(seconds, this.#now?.timestamp ?? 0)
  }

  async #firstOf(frames: AsyncGenerator<VideoSample, void, unknown>): Promise<VideoSample | undefined> {
    const first = frames.next().then(({ value }) => value ?? undefined)
    // The processor is slow, but always answers.
    if (attempts[this.#attempt] === 'prefer-software') return first
    let timer: ReturnType<typeof setTimeout> | undefined
    const late = new Promise<never>((_, fail) => {
      timer = setTimeout(() => fail(new PlatformError('failed', 'The decoder does not answer')), patienceMs)
    })
    try {
      return await Promise.race([first, late])
    } finally {
      clearTimeout(timer)
    }
  }

  async #end(): Promise<void> {
    this.#now?.close()
    this.#next?.close()
    this.#now = this.#next = null
    const ahead = this.#ahead
    this.#ahead = null
    await ahead?.return()
  }
}
