import { Notifier, type Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'
import type { Player } from '@/platform/player'

/** Positions this close before the trimmed end count as the end. */
const endMarginMs = 50

/** Where a clip's preview stands, in milliseconds. */
export interface PlaybackState {
  durationMs: number
  positionMs: number
  playing: boolean
}

/** Holds the player of a clip's preview, and what the preview wants while it has none. */
export class ClipPreviewSlot extends Notifier {
  wantsPlaying = false
  storedPositionMs = 0
  #player: Player | null = null
  #stop: Stop | undefined
  #disposed = false

  constructor(
    readonly clipKey: number,
    readonly fallbackDurationMs = 0,
  ) {
    super()
  }

  get player(): Player | null {
    return this.#player
  }

  /** The player goes on where the preview stood. */
  attach(player: Player | null): void {
    if (this.#disposed || player === this.#player) return
    if (this.#player) {
      const { positionMs, playing } = this.state
      this.storedPositionMs = positionMs
      this.wantsPlaying = playing
    }
    this.#stop?.()
    this.#player = player
    this.#stop = player?.state.listen(() => this.notify())
    if (player && this.storedPositionMs > 0) void player.seek(this.storedPositionMs / 1000)
    if (player && this.wantsPlaying) void player.play()
    this.notify()
  }

  get state(): PlaybackState {
    if (!this.#player)
      return { durationMs: this.fallbackDurationMs, positionMs: this.storedPositionMs, playing: this.wantsPlaying }
    const { duration, position, playing } = this.#player.state.value
    return {
      durationMs: duration > 0 ? duration * 1000 : this.fallbackDurationMs,
      positionMs: position * 1000,
      playing,
    }
  }

  dispose(): void {
    this.#disposed = true
    this.#stop?.()
    this.#player = null
  }

  override notify(): void {
    if (!this.#disposed) super.notify()
  }
}

/** The clip's length by its metadata, else by what plays. */
export const clipDurationMs = (metadataSeconds: number, state: PlaybackState): number =>
  metadataSeconds > 0 ? Math.round(metadataSeconds * 1000) : state.durationMs

export const trimEndPointMs = (trimEnd: number, durationMs: number): number => Math.round(clamp(trimEnd) * durationMs)

export const isAtPlaybackEnd = (positionMs: number, trimEnd: number, durationMs: number): boolean =>
  durationMs > 0 && positionMs + endMarginMs >= trimEndPointMs(trimEnd, durationMs)
