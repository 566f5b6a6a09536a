// Hands the samples of a microphone to the page, 20 ms at a time.
class SoundCatcher extends AudioWorkletProcessor {
  /**
   * At 48,000 Hz this makes 960 frames.
   */
  length = Math.round(sampleRate * 0.02)
  channels = []
  filled = 0

  process([input]) {
    const frames = input[0]?.length ?? 0
    // One input can end a block and begin the next: with blocks of 960 and inputs of 128, the
    // eighth gives 64 frames to each.
    for (let done = 0; done < frames; ) {
      if (!this.filled) this.channels = input.map(() => new Float32Array(this.length))
      const count = Math.min(frames - done, this.length - this.filled)
      for (const [index, channel] of this.channels.entries())
        channel.set((input[index] ?? input[0]).subarray(done, done + count), this.filled)
      this.filled += count
      done += count
      if (this.filled < this.length) continue
      this.port.postMessage(this.channels)
      this.filled = 0
    }
    // Keeps the processor alive even while no input arrives.
    return true
  }
}

registerProcessor('sound-catcher', SoundCatcher)
