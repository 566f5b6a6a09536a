import type { Moment, Scene } from '@/engine/film/scene'
import { nowMs, SoundClock } from '@/engine/film/soundClock'
import type { SceneFiles } from '@/engine/film/sources'
import { type Loaded, Stage } from '@/engine/film/stage'
import type { PlayerState } from '@/engine/film/types'
import { whenCardIsBack } from '@/engine/gpu/gpu'
import type { Size } from '@/engine/media/frameSize'
import { clamp } from '@/platform/numbers'

/** From the end of a drawing until it is seen a screen takes two steps, which are longer where there is much to do. */
const [stepMs, longestStepMs] = [17.5, 70]
/** A card that was taken away is mostly given back within a moment. */
const lostMs = 3000
/** At its very end a film shows nothing any more: it stands at its last picture. */
const lastSec = 0.001

export interface PlayRange {
  readonly from: number
  readonly to: number
  readonly loop?: boolean
}

export interface PlayerNews {
  /** The number of the last wish that it knows. */
  readonly wish: number
  readonly state: PlayerState
  readonly position: number
  /** When the picture of that position is seen, as `nowMs` counts. */
  readonly seenMs: number
}

/** Shows a scene on a canvas and plays it: the sound that is heard is the clock, the picture follows. */
export class Player {
  readonly clock: SoundClock
  wish = 0
  #stage: Stage
  #scene: Scene | null = null
  /** How many pixels may be drawn. */
  #room: Size = { width: 0, height: 0 }
  #state: PlayerState = 'opening'
  #position = 0
  #range: PlayRange | null = null
  #rate = 0
  /** Something was asked for that is not on the canvas yet. */
  #isStale = false
  #isWorking = false
  #drawn: { view: string; loaded: Loaded } | null = null
  /** Which second of which file is on the canvas. */
  #seen: Seen | null = null
  /** How long after its drawing began a picture is seen. */
  #delayMs = 2 * stepMs + 10
  /** When the last drawing ended; 0 before the first one. */
  #drawnMs = 0

  constructor(
    readonly canvas: OffscreenCanvas,
    readonly files: SceneFiles,
    readonly tell: (news: PlayerNews) => void,
  ) {
    this.#stage = new Stage(canvas, files)
    // Mostly the person still chooses the clips.
    setTimeout(() => this.#drawn || this.#stage.gpu.isLost || this.#stage.prepare())
    this.clock = new SoundClock(files)
    canvas.addEventListener('webglcontextlost', () =>
      setTimeout(() => this.#stage.gpu.isLost && this.#say('error'), lostMs),
    )
    whenCardIsBack(canvas, () => {
      void this.#stage.close()
      this.#stage = new Stage(canvas, files)
      this.#drawn = this.#seen = null
      this.#drawAnew()
    })
  }

  show(scene: Scene, room: Size): void {
    const before = this.#scene?.seconds
    this.#scene = scene
    this.#room = room
    const range = this.#range
    if (range) {
      const to = range.to === before ? scene.seconds : Math.min(range.to, scene.seconds)
      if (to === range.to) this.clock.change(scene.voices)
      else this.play({ ...range, to }, this.#rate, this.clock.timeAt(nowMs()))
    }
    this.#drawAnew()
  }

  /** Plays the whole film from where it stands, or a part of it, which may begin in its midst. */
  play(range: PlayRange | undefined, rate: number, begin = range?.from): void {
    const seconds = this.#scene?.seconds ?? 0
    const from = begin ?? (this.#position >= seconds - lastSec ? 0 : this.#position)
    const to = clamp(range?.to ?? seconds, 0, seconds)
    if (to - from < lastSec) {
      this.pause()
      this.#say('paused')
      return
    }
    this.#rate = rate
    this.#begin({ from, ...range, to }, from)
  }

  pause(position?: number): void {
    if (!this.#range) return
    this.#range = null
    this.clock.stop()
    this.#say('paused', position)
  }

  seek(seconds: number): void {
    const to = clamp(seconds, 0, this.#scene?.seconds ?? seconds)
    if (this.#range) {
      this.#begin(this.#range, to)
      return
    }
    this.#say(this.#state === 'opening' ? 'opening' : 'seeking', to)
    this.#drawAnew()
  }

  /** Stands still with as few decoders as it can. */
  rest(): void {
    this.pause()
    const moment = this.#momentAt(this.#position)
    if (moment) this.#stage.rest(moment)
  }

  /** While a film is written, its worker needs the decoders. */
  share(isWriting: boolean): void {
    this.#stage.share(isWriting)
    if (isWriting) this.rest()
  }

  async forget(path: string): Promise<void> {
    await this.#stage.forget(path)
    this.#drawAnew()
  }

  #say(state: PlayerState, position = this.#position, screenMs = stepMs): void {
    this.#state = state
    this.#position = position
    this.tell({ wish: this.wish, state, position, seenMs: nowMs() + 2 * screenMs })
  }

  #begin(range: PlayRange, fromSec: number): void {
    // A record of its own: a picture on its way for an earlier start is none of this one.
    this.#range = { ...range }
    this.#say('playing', fromSec)
    this.#drawnMs = 0
    this.clock.start(this.#scene!.voices, fromSec, range.to, this.#rate)
    this.#drawAnew()
  }

  #drawAnew(): void {
    this.#isStale = true
    void this.#work()
  }

  /** One picture after the other, as long as there is something new to show. */
  async #work(): Promise<void> {
    if (this.#isWorking) return
    this.#isWorking = true
    try {
      while (this.#scene && (this.#range || this.#isStale)) {
        if (this.#range) await this.#playOn(this.#range)
        else await this.#drawStill()
      }
    } catch (error) {
      console.error('The film cannot be shown', error)
      this.clock.stop()
      this.#range = null
      this.#say('error')
    } finally {
      this.#isWorking = false
    }
    // Asked for while another picture failed.
    if (this.#scene && this.#isStale) void this.#work()
  }

  async #drawStill(): Promise<void> {
    this.#isStale = false
    const seconds = this.#position
    await this.#draw(seconds, true)
    if (this.#isStale || this.#range) return
    if (this.#state === 'opening') {
      // The first picture takes the card a while, and black is seen until then.
      this.#stage.gpu.settle()
      await new Promise(requestAnimationFrame)
      if (this.#isStale || this.#range) return
      this.#say('ready')
    } else if (this.#state !== 'ready') this.#say('paused')
  }

  async #playOn(range: PlayRange): Promise<void> {
    await new Promise(requestAnimationFrame)
    // Whoever has stopped it meanwhile may have asked for another picture.
    if (range !== this.#range) return
    const begun = nowMs()
    const step = clamp(begun - this.#drawnMs, stepMs, this.#drawnMs ? longestStepMs : stepMs)
    // What the sound device tells of its time is not exact: the picture rather waits for it than goes back.
    const seconds = Math.max(this.#position, this.clock.timeAt(begun + this.#delayMs))
    if (seconds >= range.to - lastSec) {
      // The sound ends a moment after the picture that was drawn for later.
      if (this.clock.timeAt(begun) < range.to - lastSec) return
      if (range.loop) this.#begin(range, range.from)
      else {
        this.pause(range.to)
        this.#drawAnew()
      }
      return
    }
    const wasStale = this.#isStale
    this.#isStale = false
    await this.#draw(seconds, false)
    // Stopped meanwhile: what shows is still the picture before this one.
    if (!this.#range && wasStale) this.#isStale = true
    if (range !== this.#range) return
    this.clock.release()
    this.#say('playing', seconds, step)
    // A screen's step is waited for in any case; single slow frames, such as the first of a clip, do not count.
    this.#drawnMs = nowMs()
    this.#delayMs += (Math.min(this.#drawnMs - begun, 60) + 2 * step - this.#delayMs) * 0.1
  }

  #momentAt(seconds: number): Moment | null {
    const scene = this.#scene
    return scene ? scene.at(clamp(seconds, 0, Math.max(0, scene.seconds - lastSec))) : null
  }

  async #draw(seconds: number, mayWait: boolean): Promise<void> {
    const [scene, range, found] = [this.#scene, this.#range, this.#momentAt(seconds)]
    const stage = this.#stage
    if (!scene || !found || stage.gpu.isLost) return
    // While somebody searches, or waits for the sound, decoders for what comes later would only take time.
    const moment = this.clock.runs ? found : { ...found, next: [] }
    const size = fitted(scene, this.#room)
    const view = `${size.width} ${size.height} ${viewOf(moment)}`
    const put = (loaded: Loaded) => {
      const { gpu } = stage
      if (gpu.isLost || (this.#drawn?.view === view && isSame(this.#drawn.loaded, loaded))) return
      const picture = stage.draw(moment, loaded, size)
      gpu.show(picture)
      gpu.release(picture)
      this.#drawn = { view, loaded }
      this.#seen = seenIn(moment, loaded)
    }
    // Who searches backwards would see the film run on from a key frame before.
    const leadsThere = (loaded: Loaded) => isNearer(seenIn(moment, loaded), this.#seen, moment)
    const waiting = {
      isOver: () => this.#isStale,
      see: async (loaded: Loaded) => {
        if (leadsThere(loaded)) put(loaded)
      },
    }
    const loaded = await stage.load(moment, size, mayWait ? waiting : undefined)
    // Somebody has stopped the film at what they saw, or gone elsewhere: a later picture would not be that of the playhead.
    if (mayWait ? !this.#isStale || leadsThere(loaded) : range === this.#range) put(loaded)
  }
}

/** As large as there is room, but no larger than the film. */
function fitted({ width, height }: Size, room: Size): Size {
  const scale = Math.min(1, room.width / width, room.height / height) || 1
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}

/** All that tells one picture from the next but the frames themselves. */
const viewOf = (moment: Moment): string =>
  JSON.stringify(moment, (key, value) => (key === 'second' || key === 'next' ? undefined : value))

interface Seen {
  readonly path: string
  readonly second: number
}

/** What shows of the clip behind everything else, where that is a film. */
function seenIn({ clips: [clip] }: Moment, loaded: Loaded): Seen | null {
  const second = clip && loaded.get(clip)?.picture.second
  return clip?.medium.kind === 'film' && second !== undefined ? { path: clip.medium.path, second } : null
}

/** Whether a picture is nearer to what was asked for than the one that shows. */
function isNearer(one: Seen | null, shown: Seen | null, { clips: [clip] }: Moment): boolean {
  if (!one || one.path !== shown?.path || !clip) return true
  const { second } = clip.medium
  return Math.abs(one.second - second) <= Math.abs(shown.second - second)
}

function isSame(one: Loaded, other: Loaded): boolean {
  const [old, fresh] = [[...one.values()], [...other.values()]]
  return (
    old.length === fresh.length &&
    old.every(({ picture, matte, faces }, at) => {
      const other = fresh[at]!
      return picture === other.picture && matte === other.matte && faces === other.faces
    })
  )
}
