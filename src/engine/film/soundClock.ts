import { mixed } from '@/engine/film/mixer'
import type { Voice } from '@/engine/film/scene'
import type { SceneFiles } from '@/engine/film/sources'

/** So much sound waits to be played, and so much at least before it begins: a late block stops the film. */
const aheadSec = 2.5
const firstSec = 1
/** A change is heard so soon. Less, and the new sound would come too late. */
const changeSec = 0.3

/** What the sound's player tells; samples count from the start. */
interface Told {
  readonly lap: number
  readonly runs: boolean
  readonly played: number
  readonly waiting: number
  readonly contextSec: number
}

interface Lap {
  readonly number: number
  readonly fromSec: number
  readonly toSec: number
  readonly rate: number
  voices: readonly Voice[]
  /** Its first picture is there. */
  isSeen: boolean
}

/** Milliseconds that page and worker agree upon. */
export const nowMs = (): number => performance.timeOrigin + performance.now()

/** Sends the sound of a scene to be played. What is heard is the clock of everything that is seen. */
export class SoundClock {
  #lap: Lap | null = null
  #lastLap = 0
  #told: Told | null = null
  /** Which moment of the sound device is heard when; the page tells. */
  #heard = { contextSec: 0, atMs: 0 }
  /** Counts the mixes of a lap: a change begins a new one. */
  #mix = 0
  #wake = () => {}
  #changing: ReturnType<typeof setTimeout> | undefined
  #sound: MessagePort | null = null
  #isSilent = false

  constructor(readonly files: SceneFiles) {}

  /** Another device plays from now on. */
  connect(sound: MessagePort): void {
    this.#sound?.close()
    this.#sound = sound
    this.#isSilent = false
    sound.onmessage = ({ data }: MessageEvent<Told>) => {
      if (data.lap !== this.#lap?.number) return
      this.#told = data
      this.#wake()
    }
  }

  /** Whether something is heard. */
  get runs(): boolean {
    return this.#lap !== null && this.#told?.runs === true
  }

  hear(contextSec: number, atMs: number): void {
    this.#heard = { contextSec, atMs }
  }

  /** Begins to mix at once, and to play when it is released. */
  start(voices: readonly Voice[], fromSec: number, toSec: number, rate: number): void {
    const lap = { number: ++this.#lastLap, fromSec, toSec, rate, voices, isSeen: false }
    this.#lap = lap
    this.#told = null
    this.#sound?.postMessage({ lap: lap.number })
    void this.#send(lap, 0)
  }

  /** The first picture is there. */
  release(): void {
    const lap = this.#lap
    if (!lap || lap.isSeen) return
    lap.isSeen = true
    if (this.#isSilent) this.#countOn(lap)
    this.#wake()
  }

  /** The same film sounds different from now on. */
  change(voices: readonly Voice[]): void {
    const lap = this.#lap
    if (!lap || JSON.stringify(voices) === JSON.stringify(lap.voices)) return
    lap.voices = voices
    // A finger on a slider asks for more than can be mixed: the newest counts.
    this.#changing ??= setTimeout(() => {
      this.#changing = undefined
      const lap = this.#lap
      if (!lap) return
      const heard = this.timeAt(nowMs()) - lap.fromSec
      // Before anything is heard there is nothing that the new sound could go on from.
      void this.#send(lap, this.#told ? Math.round((heard + changeSec) * lap.rate) : 0)
    }, 100)
  }

  stop(): void {
    this.#lap = null
    this.#sound?.postMessage({ lap: ++this.#lastLap })
    this.#wake()
  }

  /** Without a sound device time runs by itself, until another one is there. */
  runSilently(): void {
    this.#isSilent = true
    this.#wake()
    if (this.#lap?.isSeen) this.#countOn(this.#lap)
  }

  #countOn(lap: Lap): void {
    const played = (this.timeAt(nowMs()) - lap.fromSec) * lap.rate
    this.#told = { lap: lap.number, runs: true, played, waiting: Number.POSITIVE_INFINITY, contextSec: 0 }
    this.#heard = { contextSec: 0, atMs: nowMs() }
  }

  /** The second of the film that is heard at a moment. */
  timeAt(ms: number): number {
    const [lap, told] = [this.#lap, this.#told]
    if (!lap) return 0
    if (!told) return lap.fromSec
    const { contextSec, atMs } = this.#heard
    const since = told.runs && atMs ? contextSec + (ms - atMs) / 1000 - told.contextSec : 0
    return lap.fromSec + Math.max(0, told.played / lap.rate + Math.min(since, told.waiting / lap.rate))
  }

  async #send(lap: Lap, at: number): Promise<void> {
    const { number, fromSec, toSec, rate, voices } = lap
    const mix = ++this.#mix
    // Whoever mixed until now ends and closes what it has open.
    this.#wake()
    const isOver = () => lap !== this.#lap || mix !== this.#mix || this.#isSilent
    const until = async (isTrue: () => boolean) => {
      while (!isOver() && !isTrue())
        await new Promise<void>((resolve) => {
          this.#wake = resolve
        })
    }
    const first: { at: number; block: Float32Array<ArrayBuffer> }[] = []
    const isFirst = at === 0
    try {
      for await (const block of mixed(voices, fromSec + at / rate, toSec, rate, this.files)) {
        if (isOver()) return
        first.push({ at, block })
        at += block.length / 2
        if (isFirst && at < firstSec * rate && fromSec + at / rate < toSec - 0.001) continue
        await until(() => lap.isSeen)
        if (isOver()) return
        for (const one of first.splice(0)) this.#sound?.postMessage({ lap: number, ...one }, [one.block.buffer])
        await until(() => (at - (this.#told?.played ?? 0)) / rate <= aheadSec)
      }
    } catch (error) {
      console.error('The sound of the film broke off', error)
    }
  }
}
