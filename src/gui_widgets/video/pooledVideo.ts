import { logDebug, logWarning } from '@/app/logging/log'
import { type VideoPlayerPool, videoPlayerPool } from '@/gui_widgets/video/playerPool'
import { type Stop, ValueNotifier } from '@/platform/notifier'
import type { Player } from '@/platform/player'

export interface VideoSettings {
  /** False plays with sound. Default true. */
  muted?: boolean
  /** Shows a button instead of starting by itself. */
  showPlayButton?: boolean
  autoPlay?: boolean
  looping?: boolean
  /** Stays on the last frame instead of starting over. */
  pauseAtEnd?: boolean
  /** At the end of every pass; once with `pauseAtEnd`. */
  onEnd?: () => void
  /** Receives the player once it is ready, and null when it goes away. */
  onReady?: (player: Player | null) => void
}

/** `waiting` for a player or for being seen; `slow` after half a second of that; `failed` for good or until seen again. */
export type VideoPhase = 'waiting' | 'slow' | 'ready' | 'failed'

const slowMs = 500
/** A load that failed is tried again after one, two and three seconds; a place that becomes free tries it at once. */
const retries = 3
const endMarginSeconds = 0.1

/**
 * What one place on the screen does with a pooled player: borrows it when somebody can see it, plays only then, keeps it
 * paused while it is scrolled away, and lets it go when its page is covered or another place needs it more.
 */
export class PooledVideo {
  readonly player = new ValueNotifier<Player | null>(null)
  readonly phase = new ValueNotifier<VideoPhase>('waiting')
  readonly playing = new ValueNotifier(false)
  #shown = { onScreen: false, pageCurrent: true, foreground: true, hasPoster: true }
  #active = false
  #resumeWhenActive = false
  #loading = false
  #disposed = false
  #endReached = false
  #failures = 0
  #slowTimer: ReturnType<typeof setTimeout> | undefined
  #retryTimer: ReturnType<typeof setTimeout> | undefined
  #detach: Stop | undefined
  readonly #unwatchEvictions: Stop

  constructor(
    readonly src: string,
    public settings: VideoSettings,
    private readonly pool: VideoPlayerPool = videoPlayerPool(),
  ) {
    this.#unwatchEvictions = pool.evictedKeys.listen((key) => key === src && this.#onEvicted())
    const existing = pool.tryRetainExisting(src)
    if (existing) void this.#attach(existing)
  }

  get #autoPlay(): boolean {
    return this.settings.autoPlay ?? !this.settings.showPlayButton
  }
  get #looping(): boolean {
    return this.settings.looping ?? !(this.settings.pauseAtEnd || this.settings.showPlayButton)
  }
  get #isMutedPreview(): boolean {
    return this.settings.muted !== false && !this.settings.showPlayButton && this.settings.autoPlay !== false
  }

  /**
   * An example that its page or the whole app hides keeps no player. Without a poster it would leave a hole behind a
   * popup, so there it stays, paused.
   */
  get #isUnwanted(): boolean {
    const { pageCurrent, foreground, hasPoster } = this.#shown
    return this.#isMutedPreview && !(foreground && (pageCurrent || !hasPoster))
  }

  /** Tells where the view stands; it plays while it is on the screen, on the current page and in the foreground. */
  show(change: Partial<{ onScreen: boolean; pageCurrent: boolean; foreground: boolean; hasPoster: boolean }>): void {
    this.#shown = { ...this.#shown, ...change }
    const { onScreen, pageCurrent, foreground } = this.#shown
    const active = onScreen && pageCurrent && foreground
    const before = this.#active
    this.#active = active
    this.pool.reportViewVisibility(this.src, this, active ? 1 : 0)
    if (!active) {
      if (this.#isUnwanted) this.#release()
      else this.#pauseOffscreen()
    } else if (!before) {
      this.#failures = 0
      if (!this.player.value) this.#load()
      else if (this.#resumeWhenActive) void this.#play(this.player.value)
    }
  }

  /** New settings act on the player at once. */
  update(settings: VideoSettings): void {
    const old = { muted: this.settings.muted, looping: this.#looping }
    this.settings = settings
    const player = this.player.value
    if (!player) return
    if (settings.muted !== old.muted) player.setVolume(settings.muted === false ? 1 : 0)
    if (this.#looping !== old.looping) player.setLooping(this.#looping)
  }

  async toggle(): Promise<void> {
    const player = this.player.value
    if (!player) return
    if (player.state.value.playing) player.pause()
    else await this.#play(player)
  }

  dispose(): void {
    this.#disposed = true
    this.#unwatchEvictions()
    this.#stopWaiting()
    this.#release()
    this.pool.forgetViewVisibility(this)
  }

  #stopWaiting(): void {
    clearTimeout(this.#slowTimer)
    clearTimeout(this.#retryTimer)
    this.pool.removeCapacityWaiter(this.#tryAgain)
  }

  #load(): void {
    if (this.#loading || this.#disposed) return
    this.#stopWaiting()
    this.phase.value = 'waiting'
    this.#slowTimer = setTimeout(() => {
      if (this.phase.value === 'waiting') this.phase.value = 'slow'
    }, slowMs)
    void this.#acquire()
  }

  async #acquire(): Promise<void> {
    this.#loading = true
    const player = await this.pool.acquireVideoPlayer(this.src, {
      // The view starts it itself, once it knows that somebody still looks.
      autoplay: false,
      looping: this.#looping,
      muted: this.settings.muted !== false,
    })
    this.#loading = false
    if (player && (this.#disposed || this.#isUnwanted)) {
      this.#stopWaiting()
      return void this.pool.releasePooledController(this.src)
    }
    if (player) return this.#attach(player)
    if (this.#disposed) return
    logWarning(`Video pool exhausted, showing placeholder for ${this.src}`)
    this.#stopWaiting()
    this.phase.value = 'failed'
    this.pool.addCapacityWaiter(this.#tryAgain)
    if (++this.#failures <= retries) this.#retryTimer = setTimeout(this.#tryAgain, this.#failures * 1000)
  }

  readonly #tryAgain = () => {
    if (this.#active && !this.player.value) this.#load()
  }

  async #attach(player: Player): Promise<void> {
    this.#stopWaiting()
    this.#failures = 0
    this.player.value = player
    this.#endReached = false
    this.#detach = player.state.listen(() => this.#onPlayerState(player))
    this.pool.reportViewVisibility(this.src, this, this.#active ? 1 : 0)
    player.setLooping(this.#looping)
    if (this.settings.muted === false) player.setVolume(1)
    if (this.#autoPlay) {
      if (this.#active) await this.#play(player)
      else this.#resumeWhenActive = true
    } else if (this.settings.showPlayButton) {
      player.pause()
      await player
        .seek(0)
        .catch((error) => logWarning(`Controller setup failed (likely evicted) for ${this.src}`, error))
    }
    // Another view may have taken the player's place while this one waited.
    if (this.player.value !== player) return
    this.phase.value = 'ready'
    this.playing.value = player.state.value.playing
    this.settings.onReady?.(player)
  }

  async #play(player: Player): Promise<void> {
    this.#resumeWhenActive = false
    try {
      await player.play()
      if (!this.#active && this.player.value === player) this.#pauseOffscreen()
    } catch (error) {
      logWarning(`Failed to resume on-screen video for ${this.src}`, error)
    }
  }

  #pauseOffscreen(): void {
    const player = this.player.value
    if (!player?.state.value.playing) return
    // A player that another place still shows goes on playing there.
    if (this.pool.isSeenElsewhere(this.src, this)) return
    this.#resumeWhenActive = true
    player.pause()
  }

  #onPlayerState(player: Player): void {
    const { playing, ended, position, duration } = player.state.value
    this.playing.value = playing
    const atEnd = ended || (duration >= 0.001 && position >= duration - endMarginSeconds)
    if (atEnd && !this.#endReached) {
      this.#endReached = true
      if (this.settings.pauseAtEnd) player.pause()
      this.settings.onEnd?.()
    } else if (!atEnd && this.#endReached && !(this.settings.pauseAtEnd && !playing)) this.#endReached = false
  }

  #forget(): void {
    this.#detach?.()
    this.#detach = undefined
    this.player.value = null
    this.playing.value = false
    this.phase.value = 'waiting'
    this.settings.onReady?.(null)
  }

  #release(): void {
    if (!this.player.value) return
    this.#forget()
    void this.pool.releasePooledController(this.src)
  }

  #onEvicted(): void {
    if (!this.player.value) return
    logDebug(`Handling eviction for video: ${this.src}`)
    this.#forget()
    if (this.#active) this.#load()
  }
}
