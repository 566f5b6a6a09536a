/** So long a device may take to begin. */
const patienceMs = 700
/** Device and worker agree on the time so often: their clocks drift apart. */
const tellMs = 200
/** A device that rests lets other apps play, and saves energy. */
const restMs = 5000

interface Listener {
  /** Blocks of sound go into this port from now on. */
  connect(port: MessagePort): void
  /** Which moment of the device is heard when, on the page's clock. */
  hear(contextSec: number, atMs: number): void
  /** A call, another app or the lock screen took the sound away. */
  interrupted(): void
  /** There is no sound here, or the page may not make any yet. */
  silent(): void
}

/** An iPhone whose ringer is off keeps web pages silent, too, unless they say that they play something. */
function setSession(type: 'playback' | 'auto'): void {
  const { audioSession } = navigator as Navigator & { audioSession?: { type: string } }
  if (audioSession) audioSession.type = type
}

/** Where a film's sound comes out. */
export class SoundDevice {
  #context: AudioContext | null = null
  #telling: ReturnType<typeof setInterval> | undefined
  #resting: ReturnType<typeof setTimeout> | undefined

  constructor(readonly listener: Listener) {
    this.#open()
    // Where sound is allowed already it would run until somebody plays.
    this.stop()
  }

  /** Begins to play, which a phone allows only in a tap, and answers the samples of a second. */
  start(): number {
    clearTimeout(this.#resting)
    setSession('playback')
    // After an interruption some contexts never run again, though they say so.
    if (this.#context?.state !== 'running' && this.#context?.state !== 'suspended') this.#open()
    const context = this.#context
    if (!context) {
      // Told once the film has begun.
      setTimeout(() => this.listener.silent())
      return 48_000
    }
    const begun = context.currentTime
    const tell = () => this.#tell(context)
    // While it rested its time stood still: what it told before would put the picture ahead of the sound.
    if (context.state !== 'running') this.listener.hear(0, 0)
    context.resume().then(tell, () => {})
    clearInterval(this.#telling)
    this.#telling = setInterval(tell, tellMs)
    setTimeout(() => context.currentTime === begun && this.#giveUp(context), patienceMs)
    return context.sampleRate
  }

  stop(): void {
    clearInterval(this.#telling)
    this.#telling = undefined
    const context = this.#context
    clearTimeout(this.#resting)
    this.#resting = setTimeout(() => {
      setSession('auto')
      context?.suspend().catch(() => {})
    }, restMs)
  }

  close(): void {
    this.stop()
    clearTimeout(this.#resting)
    this.#close()
  }

  /** The film goes on without sound. The next start tries again. */
  #giveUp(context: AudioContext): void {
    if (context !== this.#context) return
    this.#close()
    if (this.#telling) this.listener.silent()
  }

  #close(): void {
    const context = this.#context
    this.#context = null
    void context?.close().catch(() => {})
  }

  #open(): void {
    this.#close()
    try {
      const context = new AudioContext()
      const { port1, port2 } = new MessageChannel()
      context.addEventListener('statechange', () => {
        // A device that was going to rest may be on its way back.
        const isStill = () => context === this.#context && this.#telling && context.state !== 'running'
        if (isStill()) setTimeout(() => isStill() && this.listener.interrupted(), patienceMs)
      })
      context.audioWorklet.addModule(new URL('./soundOut.js', import.meta.url)).then(
        () => {
          if (context !== this.#context) return
          const node = new AudioWorkletNode(context, 'sound-out', { numberOfInputs: 0, outputChannelCount: [2] })
          node.port.postMessage(port1, [port1])
          node.connect(context.destination)
        },
        (error) => {
          console.warn('The film plays without sound', error)
          this.#giveUp(context)
        },
      )
      this.#context = context
      this.listener.connect(port2)
    } catch (error) {
      console.warn('This device plays no sound', error)
    }
  }

  #tell(context: AudioContext): void {
    const { contextTime = 0, performanceTime = 0 } = context.getOutputTimestamp()
    // Right after its start a device does not know it yet, or tells what was before its rest.
    const isKnown = performanceTime > 0 && performance.now() - performanceTime < 2 * tellMs
    if (isKnown) this.listener.hear(contextTime, performance.timeOrigin + performanceTime)
  }
}
